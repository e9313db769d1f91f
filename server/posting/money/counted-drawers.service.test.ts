/*
 * Checks where money goes when a document that moved cash is deleted, above all once the drawer it
 * moved through has been counted. The tests open shifts, post, count and delete through remote
 * calls, then compare two figures: the stored difference of a closed drawer and the live expected
 * cash of an open one. What the count shows to have really moved must turn up in the drawer of
 * whoever deletes, while the closed drawer keeps only its own error. The order of the calls is the
 * subject here: the same deletion has another effect before and after `close_shift`.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

async function drawer(by: ApiClient, opening: number) {
  const id = randomUUID()
  await by.rpc('open_shift', { p_opening: opening, p_shift_id: id })
  return {
    id,
    close: (counted: number) => by.rpc('close_shift', { p_shift_id: id, p_closing: counted }),
    // Read from the stored row after the deletion, because a deletion may still change the
    // difference that the closing had left.
    difference: () =>
      database().platform((db) => db.value<number>`select difference from store.shifts where id = ${id}`),
    expected: async () =>
      ((await by.rpc('shift_live_stats', { p_shift_id: id })) as { expected_cash: number }).expected_cash,
  }
}

const pay = (by: ApiClient, amount: number, id = randomUUID()) =>
  by.rpc('post_expense', { p_expense: { id, title: 'صيانة', amount } }).then(() => id)

// In the second row 3,000 − 100 leaves 2,900 expected, but 2,960 were counted: 60 too much.
// Deleting the 100 shows that only 40 had left, so the difference falls to 0 and 40 go to the
// owner's drawer. Paying 40 anew brings that back to 1,000.
it.each([
  // What was recorded in the manager's drawer of 3,000, what was counted there, and what is entered anew.
  ['counted right stays so', 2600, 400, 2600, { counted: 0, present: 1000 }],
  ['that only came down to a typing error, is right now', 100, 2960, 40, { counted: 0, present: 1000 }],
  ['from which nobody had taken the money, is right now', 50, 3000, 0, { counted: 0, present: 1000 }],
  ['lacks what it lacked', 2600, 390, 2600, { counted: -10, present: 1000 }],
  ['has what it had too much beside that', 50, 3010, 0, { counted: 10, present: 1000 }],
])('a drawer %s when an expense is deleted', async (_rule, recorded, counted, anew, expected) => {
  const shop = await newStore()
  const manager = await shop.as('manager')
  const closed = await drawer(manager, 3000)
  const id = await pay(manager, recorded)
  await closed.close(counted)
  // Opened before the deletion, so that the owner has a drawer into which the returned money can
  // go.
  const present = await drawer(shop.owner, 1000)
  await shop.owner.rpc('delete_expense', { p_expense_id: id })
  if (anew > 0) await pay(shop.owner, anew)
  expect({ counted: await closed.difference(), present: await present.expected() }).toEqual(expected)
  expect(await faultsInBooks(shop.id)).toEqual([])
})

// Unlike the counted drawers above, the paying drawer is still open: the 120 lift it from 880 back
// to 1,000, and the deleter's 500 stay untouched.
it('an expense that somebody else deletes comes back into the drawer that paid it, while that is open', async () => {
  const shop = await newStore()
  const manager = await shop.as('manager')
  const [payer, other] = [await drawer(manager, 1000), await drawer(shop.owner, 500)]
  const id = await pay(manager, 120)
  expect(await payer.expected()).toBe(880)
  await shop.owner.rpc('delete_expense', { p_expense_id: id })
  expect([await payer.expected(), await other.expected()]).toEqual([1000, 500])
})

it('a salary that is paid anew costs nobody anything, whoever has a drawer open', async () => {
  const shop = await newStore()
  await shop.owner.rpc('set_hr_auto_deduct_shortage', { p_enabled: true })
  const manager = await shop.as('manager', { payroll: true })
  const [person] = (await shop.owner.select('staff', { filters: { role: 'eq.manager' } })) as {
    user_id: string
  }[]
  const salary = (by: ApiClient, id: string) => {
    const month = { period: '2026-01', period_label: 'يناير' }
    return by.rpc('post_salary_payment', {
      p_pay: { id, user_id: String(person?.user_id), amount: 2600, ...month },
    })
  }
  const closed = await drawer(manager, 3000)
  const id = randomUUID()
  await salary(manager, id)
  // 3,000 − 2,600 = 400, so this count is exact. Deleting the salary must not turn it into a
  // shortage of 2,600.
  await closed.close(400)
  await shop.owner.rpc('delete_employee_ledger', { p_id: id })
  await salary(shop.owner, randomUUID())
  expect(await closed.difference()).toBe(0)
  const movements = (await shop.owner.rpc('hr_ledger', {})) as { type: string }[]
  // With automatic deduction switched on, a shortage charged to the manager would stand here
  // beside the new salary.
  expect(movements.map(({ type }) => type)).toEqual(['salary'])
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it.each([
  // What a document had put into the counted drawer, and what that lacks beside it once the queue has arrived.
  ['an expense', -50, 0],
  ['a receipt', 30, -4],
])(
  'what waits in a queue explains no count: %s that was deleted meanwhile',
  async (_kind, amount, missing) => {
    const shop = await newStore()
    const manager = await shop.as('manager', { vouchers: true })
    const counted = await drawer(manager, 1000)
    const p_voucher = { id: randomUUID(), account_code: '5201', amount: Math.abs(amount) }
    await manager.rpc('post_voucher', {
      p_voucher: { ...p_voucher, type: amount < 0 ? 'payment' : 'receipt' },
    })
    const product = await newProduct(shop, { sell_price: 100 })
    // Built before the count but sent after it, as a till does that had no connection.
    const sale = saleOf([{ product, quantity: 1 }], { offline_synced: true, shift_id: counted.id })
    // The sale comes to 115 with tax. For the expense 1,065 are counted while only 950 are
    // expected so far; that surplus of 115 belongs to the waiting sale and must not pass for an
    // expense that was never paid.
    await shop.owner.rpc('close_shift', { p_shift_id: counted.id, p_closing: 1115 + amount + missing })
    const other = await drawer(shop.owner, 1000)
    await shop.owner.rpc('cancel_voucher', { p_voucher_id: p_voucher.id })
    // The expense gives back 50, which makes 1,050. Of the receipt of 30 the count lacked 4, so
    // only 26 leave this drawer: 974.
    const expected = 1000 - amount - missing
    await other.close(expected)
    await sell(manager, sale)
    expect([await counted.difference(), await other.difference()]).toEqual([0, 0])
    expect(await faultsInBooks(shop.id)).toEqual([])
  },
)

it('what was deleted while a late sale arrived comes back to whoever deleted it', async () => {
  const shop = await newStore()
  const manager = await shop.as('manager')
  const counted = await drawer(manager, 1000)
  const id = await pay(manager, 50)
  const product = await newProduct(shop, { sell_price: 100 })
  const named = { shift_id: counted.id }
  const sale = saleOf([{ product, quantity: 1 }], { ...named, offline_synced: true })
  // The same expense under another identifier, stamped before the count, so that it belongs to the
  // counted drawer although it is sent much later.
  const again = {
    id: randomUUID(),
    title: 'صيانة',
    amount: 50,
    ...named,
    created_at: new Date().toISOString(),
  }
  await counted.close(1065)
  const [present, other] = [await drawer(manager, 200), await drawer(shop.owner, 1000)]
  const arriving = await database().platform(async (db) => {
    await db.rows`select from store.products where id = ${product.id} for update`
    const posting = sell(manager, sale)
    // True once some session waits for a lock that this transaction holds, which shows that the
    // sale has got as far as the product's row.
    const isWaiting = () => db.value<boolean>`
      select exists (select from pg_locks where not granted and pg_backend_pid() = any (pg_blocking_pids(pid)))`
    while (!(await isWaiting()));
    await shop.owner.rpc('delete_expense', { p_expense_id: id })
    // Wrapped in an object because an async function would otherwise await the promise itself: the
    // sale waits for this transaction to end, and the transaction would wait for the sale.
    return { posting }
  })
  await arriving.posting
  expect([await counted.difference(), await other.expected()]).toEqual([0, 1050])
  // It had been recorded twice: nobody took that money.
  await manager.rpc('post_expense', { p_expense: { ...again, clock_behind: 0 } })
  // The second copy accounts for the 50 that the counted drawer lacks, so the owner's drawer gives
  // them up again: 1,050 becomes 1,000.
  expect([await counted.difference(), await other.expected(), await present.expected()]).toEqual([
    0, 1000, 200,
  ])
  expect(await faultsInBooks(shop.id)).toEqual([])
})
