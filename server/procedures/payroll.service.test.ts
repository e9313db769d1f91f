/*
 * Checks through the API how advances, salaries and charged shift shortages move an employee's pay
 * for the month and the books, and who may see or change them. Each test opens its own shop with a
 * cashier on 3000, so the sums it expects are absolute. Within the first two tests the order of
 * steps matters, since every expected sum builds on the movements before it. The last two set what
 * the owner gets against what staff without the payroll permission get.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

/** The store is in Riyadh, three hours ahead. */
const period = new Date(Date.now() + 3 * 3_600_000).toISOString().slice(0, 7)

async function shopWithCashier() {
  const shop = await newStore({ type: 'grocery' })
  const cashier = await shop.as('cashier')
  const { id } = (await cashier.auth('/user', undefined, { method: 'GET' })) as { id: string }
  await shop.owner.rpc('update_staff_member', {
    p_user_id: id,
    p_display_name: 'سعاد',
    p_role: 'cashier',
    p_salary: 3000,
  })
  // Asks the server anew at each call, so an assertion sees the state after the step just before
  // it.
  const pay = async () => {
    const [found] = (await shop.owner.rpc('month_pay', { p_period: period, p_user_id: id })) as object[]
    return found
  }
  return { shop, cashier, id, pay }
}

/**
 * An account that the trial balance does not list counts as 0.
 */
const balanceOf = async (shop: TestStore, code: string) => {
  const rows = (await shop.owner.rpc('trial_balance', { p_roll_up: true })) as {
    code: string
    balance: number
  }[]
  return rows.find((row) => row.code === code)?.balance ?? 0
}

type Movement = { id: string; type: string; amount: number; shift_id: string | null }
const movements = (by: ApiClient) => by.rpc('hr_ledger', { p_from: null, p_to: null }) as Promise<Movement[]>

it('an advance stands under its employee until a salary covers it, and goes only after that', async () => {
  const { shop, id, pay } = await shopWithCashier()
  const p_ledger = { id: randomUUID(), user_id: id, amount: 400, period, note: 'طارئ', seen: 0 }
  // Both requests carry the same id, like a repeat after a lost answer, and must make one advance:
  // 400, not 800.
  await Promise.all([1, 2].map(() => shop.owner.rpc('post_employee_advance', { p_ledger })))
  expect(await pay()).toMatchObject({ advances: 400, remaining: 2600 })
  expect(await balanceOf(shop, '1107')).toBe(400)
  // The new id makes this a second advance, but its `seen` still says 0 when 400 is already
  // advanced, so it is refused.
  const other = { ...p_ledger, id: randomUUID() }
  await expect(shop.owner.rpc('post_employee_advance', { p_ledger: other })).rejects.toMatchObject({
    code: 'pay_changed',
  })

  // Here `seen` agrees with the 400 advanced. Paying 2600 also settles that advance: 1107 falls
  // from 400 to 0, and 5202 bears 2600 + 400 = 3000.
  const salary = { id: randomUUID(), user_id: id, amount: 2600, period, period_label: period, seen: 400 }
  await shop.owner.rpc('post_salary_payment', { p_pay: salary })
  expect([await balanceOf(shop, '1107'), await balanceOf(shop, '5202')]).toEqual([0, 3000])
  const remove = (p_id: string) => shop.owner.rpc('delete_employee_ledger', { p_id })
  await expect(remove(p_ledger.id)).rejects.toMatchObject({ code: 'advance_settled' })
  // Two deletions at once must both succeed yet undo the salary only once, which leaves the
  // advance open again at 400.
  await Promise.all([remove(salary.id), remove(salary.id)])
  expect([await balanceOf(shop, '1107'), await balanceOf(shop, '5202')]).toEqual([400, 0])
  expect(await shop.owner.select('expenses', {})).toEqual([])
  // Nobody pays it again who never saw that it was deleted.
  await expect(shop.owner.rpc('post_salary_payment', { p_pay: salary })).rejects.toMatchObject({
    code: 'already_paid',
  })
  // The same call was refused above; it passes now because the salary that covered the advance is
  // gone.
  await remove(p_ledger.id)
  expect([await balanceOf(shop, '1107'), await balanceOf(shop, '1101')]).toEqual([0, 0])
  expect(await pay()).toMatchObject({ advances: 0, paid: 0, remaining: 3000 })
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('a charged shortage follows its shift, and one that was forgiven stays so', async () => {
  const { shop, cashier, pay } = await shopWithCashier()
  const milk = await newProduct(shop)
  // Nothing is sold while the shift is open, so the drawer should still hold the opening 50 and
  // `missing` is exactly the shortage.
  const closeWith = async (missing: number) => {
    const shift = (await cashier.rpc('open_shift', { p_opening: 50 })) as { id: string }
    await cashier.rpc('close_shift', { p_shift_id: shift.id, p_closing: 50 - missing })
    return shift.id
  }
  // A sale that arrives after its shift was closed raises what the drawer should have held, here
  // by 11.5, and so the shortage too.
  const sellLate = (shift_id: string) =>
    sell(
      cashier,
      saleOf([{ product: milk, quantity: 1 }], {
        shift_id,
        offline_synced: true,
        offline_ref: `OFF-${randomUUID().slice(0, 8)}`,
      }),
    )
  const charge = (p_shift_id: string) => shop.owner.rpc('charge_shift_shortage', { p_shift_id })

  await expect(charge(await closeWith(0.5))).rejects.toMatchObject({ code: 'no_shortage' })
  const byHand = await closeWith(5)
  expect(await pay()).toMatchObject({ deductions: 0 })
  expect(await charge(byHand)).toEqual({ ok: true, shift_id: byHand, amount: 5, already_charged: false })
  expect(await charge(byHand)).toMatchObject({ amount: 5, already_charged: true })
  await sellLate(byHand)
  // The charge grew with the shortage, 5 + 11.5, without being charged again.
  expect(await pay()).toMatchObject({ deductions: 16.5 })

  await shop.owner.rpc('set_hr_auto_deduct_shortage', { p_enabled: true })
  const byItself = await closeWith(2)
  expect(await pay()).toMatchObject({ deductions: 18.5 })
  const charged = (await movements(shop.owner)).find(({ shift_id }) => shift_id === byItself)
  // Deleting the movement forgives the 2. The late sale must not bring it back, so deductions stay
  // at the first shift's 16.5; only an explicit charge takes the whole 2 + 11.5 = 13.5.
  await shop.owner.rpc('delete_employee_ledger', { p_id: charged?.id as string })
  await sellLate(byItself)
  expect(await pay()).toMatchObject({ deductions: 16.5 })
  expect(await charge(byItself)).toMatchObject({ amount: 13.5 })
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('nobody else hears or changes what people are paid', async () => {
  const { shop, id } = await shopWithCashier()
  const auditor = await shop.as('manager', { payroll: false, employee_performance: true })
  const p_ledger = { user_id: id, amount: 5, period }
  // Functions rather than promises, so that each request starts in its turn and its rejection is
  // awaited. The random ids match nothing: permission has to be refused before anything is looked
  // up.
  for (const attempt of [
    () => movements(auditor),
    () => auditor.rpc('post_employee_advance', { p_ledger }),
    () => auditor.rpc('delete_employee_ledger', { p_id: randomUUID() }),
    () => auditor.rpc('charge_shift_shortage', { p_shift_id: randomUUID() }),
    () => auditor.rpc('set_hr_auto_deduct_shortage', { p_enabled: true }),
    () => auditor.insert('employee_ledger', { user_id: id, type: 'bonus', amount: 5 }),
    () => shop.owner.insert('settings', { key: 'hr_auto_deduct_shortage', value: '1' }),
  ]) {
    await expect(attempt()).rejects.toMatchObject({ status: 403 })
  }
  // The name has to appear, or the absence of pay figures would prove nothing.
  const audit = JSON.stringify(await auditor.rpc('hr_comprehensive_audit', {}))
  expect(audit).toContain('سعاد')
  expect(audit).not.toMatch(/base_salary"|net_due"|3000/)
})

it('hides what people are paid from those who may not know it', async () => {
  const { shop, id } = await shopWithCashier()
  const p_ledger = { id: randomUUID(), user_id: id, amount: 400, period }
  await shop.owner.rpc('post_employee_advance', { p_ledger })
  await shop.owner.rpc('post_salary_payment', {
    p_pay: { user_id: id, amount: 900, period, period_label: period },
  })
  await shop.owner.rpc('post_expense', { p_expense: { id: randomUUID(), title: 'ماء', amount: 7 } })
  const logged = async (by: ApiClient) => {
    const asked = { p_accounting_only: false }
    const rows = (await by.rpc('audit_trail', asked)) as { action: string }[]
    const listed = (await by.rpc('audit_trail_actions', asked)) as { action: string }[]
    return [rows, listed].map((some) => some.some(({ action }) => action === 'advance_paid'))
  }
  expect(await logged(shop.owner)).toEqual([true, true])
  expect(await logged(await shop.as('manager', { payroll: false }))).toEqual([false, false])

  const spent = async (by: ApiClient) => {
    const [listed, sums, rows, entries, lines] = (await Promise.all([
      by.rpc('list_expenses', {}),
      by.rpc('expenses_by_category', {}),
      by.select('expenses'),
      by.select('journal_entries'),
      by.select('journal_entry_lines', { filters: { party_id: `eq.${id}` } }),
    ])) as unknown[][]
    return [listed, sums, rows, entries, lines].map((some) => some?.length)
  }
  // The salary and the water are expenses, the advance is not, but all three have journal entries.
  // Without payroll only the water remains, and no line that names the employee.
  expect(await spent(shop.owner)).toEqual([2, 2, 2, 3, 3])
  expect(await spent(await shop.as('cashier', { expenses: true }))).toEqual([1, 1, 1, 1, 0])
})
