/*
 * Follows a bank transfer from the sale that waits for it to the decision on it. Each test opens a
 * store of its own; the first three sell with part or all of the price paid by bank, take the id
 * of the transfer from the list and decide by that id. What came of it is then read from the
 * drawer, the sales, the stock and the ledger lines, so that a decision is judged by its traces as
 * well as by its answer. The last test sells nothing and asks only who may read the list.
 */
import { expect, it } from 'vitest'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

interface Transfers {
  summary: Record<string, number>
  rows: { id: string; sale_id: string; amount: number; status: string; cashier_name: string }[]
}
/**
 * `args` is spread last, so a test that passes a status of its own wins over 'all'.
 */
const transfers = (store: TestStore, args: ProcedureArgs['list_transfer_reconciliations'] = {}) =>
  store.owner.rpc('list_transfer_reconciliations', { p_status: 'all', ...args }) as Promise<Transfers>

/** 23 in all: 10 in cash, the rest through the bank. */
const splitSale = (product: TestProduct, digits: string, more: object = {}) =>
  saleOf([{ product, quantity: 2 }], {
    payment_method: 'split',
    payment_details: { cash: 10, bankak: 13 },
    meta: { trx_last4: digits },
    ...more,
  })

it('a transfer that is found brings its sale into the books; one that is not gives goods and cash back', async () => {
  const store = await newStore({ country: 'SD' })
  const product = await newProduct(store, { stock_qty: 10 })
  const shift = (await store.owner.rpc('open_shift', { p_opening: 100 })) as { id: string }
  const drawer = () => store.owner.rpc('shift_live_stats', { p_shift_id: shift.id })
  const [found, missing] = [splitSale(product, '1234'), splitSale(product, '9876')]
  for (const sale of [found, missing]) {
    expect(await sell(store.owner, sale)).toMatchObject({ status: 'pending' })
  }
  // Both sales still wait, so neither counts as sold, but their cash is in the drawer already: 100
  // from the opening and twice 10.
  expect(await drawer()).toMatchObject({ total_sales: 0, expected_cash: 120 })

  // Two transfers wait and one is counted: the search narrows the summary as well as the rows, and
  // it finds the digits in spite of the blank and the `#` before them.
  const { summary, rows } = await transfers(store, { p_search: ' #1234' })
  expect(summary).toMatchObject({ pending_count: 1, pending_amount: 13 })
  expect(rows).toMatchObject([{ sale_id: found.p_sale.id, amount: 13, cashier_name: 'المالك' }])
  const decide = (id: string | undefined, p_decision: 'match' | 'reject') =>
    store.owner.rpc('reconcile_transfer_payment', { p_id: id ?? '', p_decision, p_note: ' رُوجع ' })
  const decisions = ['match', 'match', 'reject'] as const
  // The three are sent without waiting for each other and meet at the row lock in
  // `decideTransfer`. One finds the transfer pending, the other two find it decided. Which one
  // comes first is open, so the statuses are sorted before they are compared and the winner may be
  // a match or a reject.
  const answers = await Promise.allSettled(decisions.map((decision) => decide(rows[0]?.id, decision)))
  expect(answers.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected', 'rejected'])
  const first = (answers.find(({ status }) => status === 'fulfilled') as PromiseFulfilledResult<object>).value
  // `amount` is the part that went through the bank, `sale_total` the whole price. The note comes
  // back without the blanks that were sent around it.
  expect(first).toMatchObject({ amount: 13, sale_total: 23, decision_note: 'رُوجع' })
})

it('what was decided stands in drawer, stock, sale and ledger, also of a shift that is closed by then', async () => {
  const store = await newStore({ country: 'SD' })
  const product = await newProduct(store, { stock_qty: 10 })
  const shift = (await store.owner.rpc('open_shift', { p_opening: 100 })) as { id: string }
  const [found, missing] = [splitSale(product, '1234'), splitSale(product, '9876')]
  for (const sale of [found, missing]) await sell(store.owner, sale)
  // The count agrees with what the drawer should hold, 100 and twice 10, so later changes to this
  // shift can come only from the decisions.
  await store.owner.rpc('close_shift', { p_shift_id: shift.id, p_closing: 120 })
  const next = (await store.owner.rpc('open_shift', { p_opening: 50 })) as { id: string }

  const { rows } = await transfers(store)
  const idOf = (sale: typeof found) => rows.find((row) => row.sale_id === sale.p_sale.id)?.id ?? ''
  await store.owner.rpc('reconcile_transfer_payment', { p_id: idOf(found), p_decision: 'match' })
  await store.owner.rpc('reconcile_transfer_payment', {
    p_id: idOf(missing),
    p_decision: 'reject',
    p_note: 'لم يصل',
  })
  // Sorted by status, 'completed' comes before 'voided', which gives the two rows a fixed order.
  const decided = await store.owner.select('sales', { select: 'status,meta', order: 'status' })
  expect(decided).toMatchObject([
    { status: 'completed', meta: { trx_last4: '1234', matched_by_name: 'المالك' } },
    { status: 'voided', meta: { trx_last4: '9876', reconciliation_note: 'لم يصل' } },
  ])
  expect((await transfers(store)).summary).toEqual({
    pending_count: 0,
    pending_amount: 0,
    matched_count: 1,
    matched_amount: 13,
    rejected_count: 1,
    rejected_amount: 13,
  })
  // Two sales of 2 leave 6 of the 10, and the rejected one puts its 2 back.
  expect(await store.owner.select('products', { select: 'stock_qty' })).toEqual([{ stock_qty: 8 }])
  // The found sale brings its whole 23 into the shift that rang it, though that is closed. The
  // expected cash stays at 120: the 13 came through the bank, and the 10 handed back leave the
  // next drawer, which goes from 50 to 40.
  const closed = (await shiftsApi.list(store.owner)).find(({ id }) => id === shift.id)
  expect(closed).toMatchObject({ total_sales: 23, expected_balance: 120 })
  // The cash goes back from the drawer that is open by then.
  expect(await store.owner.rpc('shift_live_stats', { p_shift_id: next.id })).toMatchObject({
    expected_cash: 40,
  })
  expect(await faultsInBooks(store.id)).toEqual([])
})

it('the sale keeps the tax rate of its own day, also for its fee', async () => {
  const store = await newStore({ country: 'SD' })
  const rate = (value: string) => store.owner.insert('settings', { key: 'tax_rate', value }, { upsert: true })
  await rate('15')
  const product = await newProduct(store)
  const bank = { payment_method: 'bankak', meta: { trx_last4: '1234' }, extra_fee: 4 }
  await sell(store.owner, saleOf([{ product, quantity: 2 }], bank))
  // Changed while the sale waits. A booking at the rate of the moment would give 1.2 instead of
  // 3.6.
  await rate('5')
  const [waiting] = (await transfers(store)).rows
  await store.owner.rpc('reconcile_transfer_payment', { p_id: waiting?.id ?? '', p_decision: 'match' })
  const taxes = { select: 'tax_rate,taxed,credit', filters: { account_code: 'eq.2103' } }
  // The goods make 20 and the fee 4, and 15 percent of 24 is 3.6. A single row is expected, so
  // goods and fee share one tax line.
  expect(await store.owner.select('journal_entry_lines', taxes)).toEqual([
    { tax_rate: 15, taxed: 24, credit: 3.6 },
  ])
})

it('is for managers who may see payments', async () => {
  const store = await newStore({ country: 'SD' })
  const ask = async (role: string, permissions?: Record<string, boolean>) =>
    (await store.as(role, permissions)).rpc('list_transfer_reconciliations', {})
  // Each of the two callers lacks one thing: the cashier has the permission without the role, the
  // manager the role without the permission.
  await expect(ask('cashier', { payments: true })).rejects.toMatchObject({ status: 403 })
  await expect(ask('manager', { payments: false })).rejects.toMatchObject({ status: 403 })
  expect(await ask('manager', { payments: true })).toMatchObject({ rows: [] })
})
