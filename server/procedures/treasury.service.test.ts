/*
 * Follows expenses and vouchers from posting to removal and checks what they leave behind in the
 * drawer, the party's balance and the books. The voucher refusals, the kept parties and the salary
 * share one store made up front; the other tests open their own, because they count rows, lock
 * days or need a shift to themselves. The refusal test expects the shared store to hold no
 * vouchers, so it has to run before those that post some. Where a test asks for faults in the
 * books, an empty list means that none were found.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { faultsInBooks, lockUntil } from '#tests/harness/books.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'

let store: TestStore

beforeAll(async () => {
  store = await newStore()
})

/**
 * Pays 50 in cash unless told otherwise. The fresh identifier matters: with a repeated one the
 * procedure would return the earlier voucher instead of posting.
 */
const pay = (voucher: Partial<ProcedureArgs['post_voucher']['p_voucher']>) =>
  store.owner.rpc('post_voucher', {
    p_voucher: { id: randomUUID(), type: 'payment', amount: 50, account_code: '5201', ...voucher },
  })

it('refuses a voucher that would take money without saying what for', async () => {
  // The method defaults to cash, and the refusal's code tells that 1101 would then stand on both
  // sides of the entry.
  await expect(pay({ account_code: '1101' })).rejects.toMatchObject({ code: 'same_account' })
  // A barcode that was scanned into the amount.
  await expect(pay({ amount: 6281007012345 })).rejects.toMatchObject({ status: 400 })
  expect(await store.owner.select('vouchers')).toEqual([])
})

it.each(['customer', 'supplier'] as const)('keeps a %s whom the books name', async (party_type) => {
  const table = `${party_type}s`
  // Two parties, so that the refusal can be traced to the booking: the first gets a voucher, the
  // second stays out of the books and can be deleted.
  const [party, other] = (await store.owner.insert(table, [{ name: 'سعد' }, { name: 'منى' }])) as {
    id: string
  }[]
  await pay({ account_code: party_type === 'customer' ? '1103' : '2101', party_type, party_id: party?.id })
  const remove = (id: string | undefined) => store.owner.delete(table, { id: `eq.${id}` })
  await expect(remove(party?.id)).rejects.toMatchObject({ status: 409 })
  expect(await remove(other?.id)).toBe(1)
  expect(await faultsInBooks(store.id)).toEqual([])
})

it('cancels a voucher with all that it did, and takes no late copy of it', async () => {
  const shop = await newStore()
  const [customer] = (await shop.owner.insert('customers', { name: 'هند' })) as { id: string }[]
  const shift = randomUUID()
  await shop.owner.rpc('open_shift', { p_opening: 100, p_shift_id: shift })
  const p_voucher = {
    id: randomUUID(),
    type: 'receipt' as const,
    amount: 60.25,
    account_code: '1103',
    party_type: 'customer' as const,
    party_id: customer?.id,
    voucher_date: '2199-01-01',
  }
  // Reads the three places that a voucher touches, so the same check serves after posting, after
  // cancelling and after the late copy.
  const state = async () => ({
    ...((await shop.owner.rpc('shift_live_stats', { p_shift_id: shift })) as { expected_cash: number }),
    balance: ((await shop.owner.select('customers', { select: 'balance' })) as { balance: number }[])[0]
      ?.balance,
    vouchers: await shop.owner.count('vouchers'),
  })
  const posted = (await shop.owner.rpc('post_voucher', { p_voucher })) as { voucher_date: string }
  // Nothing is dated ahead of today, whatever a device's calendar says.
  expect(posted.voucher_date < '2199').toBe(true)
  // The drawer opened with 100 and took in 60.25, which makes 160.25; the customer's balance falls
  // from 0 by the same amount.
  expect(await state()).toMatchObject({ expected_cash: 160.25, balance: -60.25, vouchers: 1 })
  // The second press finds no voucher but a record of the deleted one, and returns without
  // reversing anything again.
  for (const _press of [1, 2]) await shop.owner.rpc('cancel_voucher', { p_voucher_id: p_voucher.id })
  expect(await state()).toMatchObject({ expected_cash: 100, balance: 0, vouchers: 0 })
  // The identifier stays taken after cancelling: the late copy gets the answer of the first
  // posting, and the state below shows that no money moved.
  expect(await shop.owner.rpc('post_voucher', { p_voucher })).toEqual(posted)
  expect(await state()).toMatchObject({ expected_cash: 100, balance: 0, vouchers: 0 })

  // A drawer that was counted meanwhile had never held the money.
  const late = { ...p_voucher, id: randomUUID() }
  // A new identifier makes this a new voucher. The drawer should then hold 160.25 but is counted
  // at 100; cancelling afterwards takes the 60.25 off the closed shift too, so what was expected
  // meets what was counted.
  await shop.owner.rpc('post_voucher', { p_voucher: late })
  await shop.owner.rpc('close_shift', { p_shift_id: shift, p_closing: 100 })
  await shop.owner.rpc('cancel_voucher', { p_voucher_id: late.id })
  const counted = database().platform(
    (db) => db.row`select expected_balance, difference from store.shifts where id = ${shift}`,
  )
  expect(await counted).toEqual({ expected_balance: 100, difference: 0 })
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('deletes an expense with all that it did, and leaves a counted drawer as it was', async () => {
  const shop = await newStore()
  const shift = randomUUID()
  await shop.owner.rpc('open_shift', { p_opening: 100, p_shift_id: shift })
  const p_expense = {
    id: randomUUID(),
    title: 'ماء',
    amount: 30,
    category: 'مياه',
    expense_date: '2020-01-05',
  }
  const post = (changes = {}) => shop.owner.rpc('post_expense', { p_expense: { ...p_expense, ...changes } })
  const posted = await post()
  // The same identifier with the same amount is taken as a repeat and answered as before; with 31
  // instead of 30 it is a conflict.
  expect(await post()).toEqual(posted)
  await expect(post({ amount: 31 })).rejects.toMatchObject({ code: 'already_recorded' })

  // Counted at 100 - 30 = 70, so the drawer closes without a difference. Deleting the expense
  // later must not turn that count into a shortage.
  await shop.owner.rpc('close_shift', { p_shift_id: shift, p_closing: 70 })
  const remove = (id = p_expense.id) => shop.owner.rpc('delete_expense', { p_expense_id: id })
  const answer = await remove()
  expect(answer).toEqual({ reversed: true, reversal_entry_number: expect.any(String) })
  // The second call no longer has the expense to go by; it looks up the reversing entry by its
  // source and has to arrive at the same number.
  expect(await remove()).toEqual(answer)
  const counted = database().platform(
    (db) => db.row`select expected_balance, difference, total_expenses from store.shifts where id = ${shift}`,
  )
  // Unlike the cancelled voucher above, the closed shift keeps its figures, the 30 of expenses
  // included, because the count already agreed with them.
  expect(await counted).toEqual({ expected_balance: 70, difference: 0, total_expenses: 30 })

  // A copy that comes late from a device's queue.
  expect(await post()).toEqual(posted)
  expect(await shop.owner.count('expenses')).toBe(0)
  await expect(remove(randomUUID())).rejects.toMatchObject({ status: 404 })
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('books on a closed day only what a device has kept, on the next open one', async () => {
  const shop = await newStore()
  await lockUntil(shop.id, '2026-03-31')
  const [customer] = (await shop.owner.insert('customers', { name: 'هند' })) as { id: string }[]
  const expense = { title: 'ماء', amount: 30, expense_date: '2026-03-05' }
  const voucher = { type: 'receipt' as const, amount: 5, account_code: '4102', voucher_date: '2026-03-05' }
  const p_cheque = {
    customer_id: String(customer?.id),
    cheque_number: '7',
    amount: 9,
    cheque_date: '2026-05-05',
    received_date: '2026-03-05',
  }
  const isClosed = { code: 'period_locked' }
  const id = randomUUID
  // Moving to an open day is allowed by default, so the expense and the voucher must rule it out
  // to be refused. The cheque is refused without any such argument.
  for (const post of [
    () => shop.owner.rpc('post_expense', { p_expense: { ...expense, id: id() }, p_may_move: false }),
    () => shop.owner.rpc('post_voucher', { p_voucher: { ...voucher, id: id() }, p_may_move: false }),
    () => shop.owner.rpc('cheque_receive', { p_cheque }),
  ])
    await expect(post()).rejects.toMatchObject(isClosed)
  // The expense row is written before the day is checked, so a refusal has to undo work already
  // begun; no entry may remain.
  expect(await shop.owner.count('journal_entries')).toBe(0)
  await shop.owner.rpc('post_expense', { p_expense: { ...expense, id: id() } })
  await shop.owner.rpc('post_voucher', { p_voucher: { ...voucher, id: id() } })
  const booked = await shop.owner.select('journal_entries', { select: 'posting_date' })
  // The books are locked through 31 March, so both documents dated 5 March land on 1 April, the
  // first open day.
  expect(booked).toEqual([{ posting_date: '2026-04-01' }, { posting_date: '2026-04-01' }])
})

it('leaves a salary among the expenses that payroll has booked', async () => {
  const [person] = (await store.owner.select('staff', { select: 'user_id' })) as { user_id: string }[]
  const id = randomUUID()
  await store.owner.rpc('post_expense', { p_expense: { id, title: 'راتب', amount: 900 } })
  // The shared identifier is what marks the expense as pay: deletion looks for a ledger row with
  // the same one, not at the title or category.
  await store.owner.insert('employee_ledger', { id, user_id: person?.user_id, type: 'bonus', amount: 900 })
  await expect(store.owner.rpc('delete_expense', { p_expense_id: id })).rejects.toMatchObject({
    code: 'salary_expense',
  })
})

it('lists and adds up the same expenses', async () => {
  const shop = await newStore()
  // The titles and notes hold characters that a search could misread: a percent sign beside a
  // similar "500", brackets, commas and capitals. One category is null and has to form a group of
  // its own in the sums.
  const rows = [
    ['إيجار، الفرع', 100, 'إيجار', null],
    ['خصم 50%', 20, 'أخرى', 'ورق (A4), أقلام'],
    ['خصم 500', 7.5, null, null],
    ['Cleaning', 12.5, 'أخرى', null],
  ] as const
  // Posted one after another, because the list is ordered by the time of recording, newest first,
  // and the expectations below rely on it.
  for (const [title, amount, category, notes] of rows) {
    await shop.owner.rpc('post_expense', {
      p_expense: { id: randomUUID(), title, amount, category, notes },
    })
  }
  // Puts the same filter to both procedures and requires equal sums and counts. The halves among
  // the amounts are exact in binary, so `toBe` can compare the sums without rounding.
  const found = async (filter: ProcedureArgs['list_expenses']) => {
    const listed = (await shop.owner.rpc('list_expenses', filter)) as { amount: number }[]
    const sums = (await shop.owner.rpc('expenses_by_category', filter)) as { total: number; count: number }[]
    expect(sums.reduce((sum, { total }) => sum + total, 0)).toBe(
      listed.reduce((sum, { amount }) => sum + amount, 0),
    )
    expect(sums.reduce((sum, { count }) => sum + count, 0)).toBe(listed.length)
    return listed.map(({ amount }) => amount)
  }
  expect(await found({})).toEqual([12.5, 7.5, 20, 100])
  // The percent sign counts as itself; as a wildcard it would also find "خصم 500".
  expect(await found({ p_search: '50%' })).toEqual([20])
  // Matches in the notes, whatever the case of the letters, and takes the brackets literally.
  expect(await found({ p_search: '(a4), ' })).toEqual([20])
  expect(await found({ p_category: 'أخرى' })).toEqual([12.5, 20])
  // The period goes by when an expense was recorded, which is now, so nothing falls before 2020
  // and both sums are 0.
  expect(await found({ p_to: '2020-01-01' })).toEqual([])
})
