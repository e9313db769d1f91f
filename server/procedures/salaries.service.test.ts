/*
 * Pays one cashier's salary through the same calls a client makes, then checks the month's
 * figures, the journal and the expenses. The steps build on each other in one new store, so their
 * order matters: each payment must carry what was already paid and advanced at that moment.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { faultsInBooks } from '#tests/harness/books.ts'
import { database, newStore } from '#tests/harness/store.ts'

it('a salary is paid once, by who may, on the figures that they saw', async () => {
  const shop = await newStore()
  const today = new Date().toISOString()
  const period = today.slice(0, 7)
  const person = (await shop.owner.rpc('create_staff_member', {
    p_email: `suad@${shop.slug}.test`,
    p_password: 'first-password',
    p_display_name: 'سعاد',
    p_role: 'cashier',
    p_salary: 3000,
  })) as { user_id: string }
  const figures = async () => {
    const [pay] = (await shop.owner.rpc('month_pay', {
      p_period: period,
      p_user_id: person.user_id,
    })) as object[]
    return pay
  }
  // The advance goes straight into the ledger table, so tenant_id has to be given by hand.
  await database().platform(
    (db) => db.rows`
      insert into employee_ledger (tenant_id, user_id, type, amount, period)
      values (${shop.id}, ${person.user_id}, 'advance', 500, ${period})`,
  )
  expect(await figures()).toMatchObject({ base_salary: 3000, advances: 500, due: 2500, remaining: 2500 })

  // The default seen of 500 is nothing paid plus the 500 advance. It holds only until the first
  // payment.
  const pay = (amount: number, more: object = {}) => ({
    p_pay: { user_id: person.user_id, amount, period, period_label: 'هذا الشهر', seen: 500, ...more },
  })
  const manager = await shop.as('manager', { payroll: false })
  await expect(manager.rpc('post_salary_payment', pay(2000))).rejects.toMatchObject({ status: 403 })
  await expect(manager.rpc('month_pay', { p_period: period })).rejects.toMatchObject({ status: 403 })

  // Sending the same id twice must pay once: paid stays 2000, not 4000.
  const first = pay(2000, { id: randomUUID() })
  await shop.owner.rpc('post_salary_payment', first)
  await shop.owner.rpc('post_salary_payment', first)
  // Seen is still 500 here, but paid and advanced now come to 2500, so the payment is refused.
  await expect(shop.owner.rpc('post_salary_payment', pay(500))).rejects.toMatchObject({ code: 'pay_changed' })
  expect(await figures()).toMatchObject({ paid: 2000, remaining: 500 })

  // Somebody enters a deduction while the dialog is open.
  const late = pay(500, { seen: 2500, seen_extras: 0 })
  await shop.owner.insert('employee_ledger', {
    user_id: person.user_id,
    type: 'deduction',
    amount: 100,
    period,
  })
  // Seen matches at 2500, but the deduction moved the extras from 0 to -100, which alone must
  // refuse it.
  await expect(shop.owner.rpc('post_salary_payment', late)).rejects.toMatchObject({ code: 'pay_changed' })

  const lines = (await shop.owner.select('journal_entry_lines', {
    select: 'account_code,debit,credit',
    order: 'account_code',
  })) as unknown[]
  // The debit of 2500 equals the 2000 paid out plus the 500 advance now settled.
  expect(lines).toEqual([
    { account_code: '1101', debit: 0, credit: 2000 },
    { account_code: '1107', debit: 0, credit: 500 },
    { account_code: '5202', debit: 2500, credit: 0 },
  ])
  expect(await shop.owner.select('expenses', { select: 'amount,category' })).toEqual([
    { amount: 2000, category: 'رواتب' },
  ])
  expect(await faultsInBooks(shop.id)).toEqual([])
})
