/*
 * Checks which drawer cash belongs to when openings, counts and documents reach the server late,
 * in either order, and from tills whose clocks disagree. The tests stamp calls with times in the
 * past, send them in a chosen sequence and read back each shift's difference, the notices about
 * cash that lies in no drawer, and the log. One cashier works at two tills and a manager at a
 * third client; all share the store that is created anew before each test. The result must depend
 * on when things happened and at which till, not on when they arrived. Quantities of milk, at
 * 11.50 each, are chosen so that a misplaced sale shows in the sums.
 */
import { randomUUID } from 'node:crypto'
import { beforeEach, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { meeting } from '#tests/harness/meeting.ts'
import { atAnotherTill, newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let milk: TestProduct
/** One person at two tills, and somebody else. */
let first: ApiClient
let second: ApiClient
let manager: ApiClient

// Shortages are deducted from pay automatically in this store, so a wrong difference could also
// end up in somebody's pay.
beforeEach(async () => {
  shop = await newStore({ type: 'grocery' })
  await shop.owner.rpc('set_hr_auto_deduct_shortage', { p_enabled: true })
  milk = await newProduct(shop)
  manager = await shop.as('manager', { vouchers: true })
  first = await shop.as('cashier', { expenses: true, vouchers: true, refunds: true, void_sale: true })
  second = await atAnotherTill(shop, first)
  // Vitest runs a function returned from `beforeEach` after the test, so the books are checked at
  // the end of each one.
  return async () => expect(await faultsInBooks(shop.id)).toEqual([])
})

type Shift = {
  id: string
  expected_balance: number
  closing_balance: number | null
  difference: number | null
}
const minute = 60_000
/**
 * `more` carries the time of opening and the clock's lag where the opening is sent late.
 */
const open = (till: ApiClient, p_opening: number, more: object = {}) =>
  till.rpc('open_shift', { p_shift_id: randomUUID(), p_opening, ...more }) as Promise<Shift>
/** As a till says that it was so many minutes ago, whose clock is `behind` by others. */
const ago = (minutes: number, behind = 0) => new Date(Date.now() - (minutes + behind) * minute).toISOString()
/**
 * The lag goes to the server in milliseconds. A negative one means a clock that runs ahead: with
 * -7, what happened 5 minutes ago is stamped 2 minutes into the future.
 */
const waited = (behind: number) => ({ clock_behind: behind * minute })
const milks = (quantity: number, header: object) => saleOf([{ product: milk, quantity }], { ...header })
const shifts = async () =>
  Object.fromEntries(((await shop.owner.rpc('shifts_list', {})) as Shift[]).map((s) => [s.id, s]))
/**
 * The texts of the notices about cash that was taken outside a drawer, without the other kinds of
 * notice.
 */
const loose = async () =>
  ((await shop.owner.select('merchant_notifications', {})) as { kind: string; body: string }[]).flatMap(
    ({ kind, body }) => (kind === 'loose_cash' ? body : []),
  )
const logged = async (action: string) =>
  ((await shop.owner.rpc('activity_search', { p_action: action })) as { details: string }[]).map(
    ({ details }) => details,
  )

/** Runs the steps as they come: the closing before the others, or after them. */
async function inOrder(arrives: string, closing: () => Promise<unknown>, others: () => Promise<unknown>) {
  // Just one of the two conditions holds for 'first' or 'last', so the closing is sent once. Each
  // step is awaited, which makes the order of arrival certain.
  if (arrives === 'first') await closing()
  await others()
  if (arrives === 'last') await closing()
}

const orders = ['first', 'last']
const lags = [-7, 0, 7]
/**
 * Both orders with each of the three lags: six runs of every test in the block below.
 */
const cases = orders.flatMap((arrives) => lags.map((behind) => ({ arrives, behind })))

describe.each(cases)(
  'a count without a line that arrives $arrives, by a clock $behind minutes behind',
  ({ arrives, behind }) => {
    // By default the count was made three minutes ago, between the 5 minutes of `before` and the 1
    // minute of `later`. The stamp is shifted by the lag, and the lag is sent along so that the
    // server can undo the shift.
    const close = (shift: Shift, p_closing: number, p_closed_at = ago(3, behind)) =>
      first.rpc('close_shift', {
        p_shift_id: shift.id,
        p_closing,
        p_closed_at,
        p_clock_behind: behind * minute,
      })

    it('holds what was made before it at another till, and nothing that came later', async () => {
      const shift = await open(first, 100, { p_opened_at: ago(60) })
      const named = { shift_id: shift.id }
      const { id: customer_id } = await newCustomer(shop)
      const payment = () => ({ id: randomUUID(), customer_id, amount: 20, payment_method: 'cash', ...named })
      // The other till's clock is off the other way.
      const before = { created_at: ago(5, -behind), rung_at: ago(5, -behind), ...waited(-behind) }
      // Carries no lag of its own; the one sale below that waited in the queue adds it.
      const later = { created_at: ago(1, -behind), rung_at: ago(1, -behind) }
      await sell(first, milks(1, named))
      await inOrder(
        arrives,
        () => close(shift, 100 + 11.5 + 34.5 + 23 + 20),
        async () => {
          // What its own till has let wait is in it, whatever its clock shows.
          await sell(first, milks(3, { ...named, rung_at: ago(0, -7), ...waited(0), offline_synced: true }))
          // Made two minutes before the count at the other till, so these 23.00 and the payment of
          // 20 belong to the drawer, even where they arrive after its closing.
          await sell(second, milks(2, { ...named, ...before, offline_synced: true }))
          await second.rpc('post_customer_payment', { p_payment: { ...payment(), ...before } })
          await sell(second, milks(20, { ...named, ...later }))
          await sell(second, milks(10, { ...named, ...later, ...waited(-behind), offline_synced: true }))
          await second.rpc('post_customer_payment', { p_payment: { ...payment(), ...later } })
          const p_expense = { id: randomUUID(), title: 'ثلج', amount: 7, ...named, ...later }
          await second.rpc('post_expense', { p_expense })
          await second.rpc('post_voucher', {
            p_voucher: {
              id: randomUUID(),
              type: 'receipt',
              account_code: '5201',
              amount: 9,
              ...named,
              ...later,
            },
          })
        },
      )
      // 100 + 11.50 + 34.50 + 23 + 20 = 189: the opening, the three sales that belong here and the
      // earlier payment.
      expect((await shifts())[shift.id]).toMatchObject({ expected_balance: 189, difference: 0 })
      // 230 + 115 for the later sales, 20 for the payment and 9 for the receipt make 374. The
      // later expense of 7 does not lower the sum.
      expect(await loose()).toEqual(['cashier: 374.00'])
    })

    it('leaves to the next drawer what was taken once that was opened, wherever', async () => {
      const shift = await open(first, 100, { p_opened_at: ago(60) })
      // This closing arrives before everything else in both orders; what varies is when the
      // opening of the next drawer arrives.
      await close(shift, 100, ago(30, behind))
      const next = randomUUID()
      const opening = { p_shift_id: next, p_opened_at: ago(10, behind), p_clock_behind: behind * minute }
      // `minutes` decides on which side of the opening, 10 minutes ago, a sale falls; `shift_id`
      // is only what the other till believed.
      const atOther = async (minutes: number, quantity: number, shift_id: string | null) => {
        const made = { shift_id, rung_at: ago(minutes, -behind), ...waited(-behind), offline_synced: true }
        await sell(second, milks(quantity, made))
      }
      await inOrder(
        arrives,
        () => open(first, 200, opening),
        async () => {
          // The other till still shows the last drawer, or none.
          await atOther(11, 10, shift.id)
          await atOther(11, 20, null)
          await atOther(9, 1, shift.id)
          await atOther(9, 2, null)
        },
      )
      // 200 + 11.50 + 23 = 234.50: the two sales of 9 minutes ago, one of which named the old
      // drawer and one none. The 10 and 20 milks of 11 minutes ago stay out of both drawers.
      await first.rpc('close_shift', { p_shift_id: next, p_closing: 234.5 })
      expect(await shifts()).toMatchObject({ [shift.id]: { difference: 0 }, [next]: { difference: 0 } })
    })

    it('leaves what somebody else gives back to their own drawer: a void, a refund, what is deleted', async () => {
      const [shift, other] = [await open(first, 100, { p_opened_at: ago(60) }), await open(manager, 500)]
      const named = { shift_id: shift.id }
      const [voided, refunded] = [await sell(first, milks(8, named)), await sell(first, milks(2, named))]
      const filters = { sale_id: `eq.${refunded.id}` }
      // A refund names the line of the sale that it takes back, so its identifier has to be looked
      // up first.
      const [line] = (await shop.owner.select('sale_items', { filters })) as { id: string }[]
      const p_expense = { id: randomUUID(), title: 'ثلج', amount: 50, ...named }
      await first.rpc('post_expense', { p_expense })
      const receipt = { id: randomUUID(), type: 'receipt', account_code: '5201', amount: 17 } as const
      await first.rpc('post_voucher', { p_voucher: { ...receipt, ...named } })
      // Taken before the manager's steps, so the count precedes them in time even where it arrives
      // after them. In that case they are posted while the drawer still looks open, and the
      // closing has to leave them out of it.
      const countedAt = ago(0, behind)
      // 182 is 100 + 92 + 23 for the sales, less the expense of 50, plus the receipt of 17.
      await inOrder(
        arrives,
        () => close(shift, 182, countedAt),
        async () => {
          await manager.rpc('void_sale', { p_sale_id: voided.id, p_till: { shift_id: other.id } })
          await manager.rpc('post_refund', {
            p_refund: { sale_id: refunded.id, shift_id: other.id },
            p_items: [{ sale_item_id: String(line?.id), quantity: 1 }],
          })
          await manager.rpc('delete_expense', { p_expense_id: p_expense.id })
          await manager.rpc('cancel_voucher', { p_voucher_id: receipt.id })
        },
      )
      // The manager's drawer bears all four: 500 − 92 for the void, − 11.50 for one refunded milk,
      // + 50 for the expense, − 17 for the receipt = 429.50.
      expect(await shifts()).toMatchObject({
        [shift.id]: { difference: 0 },
        [other.id]: { expected_balance: 429.5 },
      })
    })
  },
)

it('what was undone before the opening of its drawer arrived is missing in none', async () => {
  const outside = { id: randomUUID(), title: 'ثلج', amount: 14, shift_id: null }
  await second.rpc('post_expense', { p_expense: outside })
  // Lies between the expense and its deletion: the expense precedes the drawer, its return follows
  // the opening. Neither may change what is expected in there.
  const p_opened_at = ago(0)
  await second.rpc('delete_expense', { p_expense_id: outside.id })
  // Only the first sale is kept for voiding. The single milk stands and is the 11.50 in the count
  // of 111.50.
  const [voided] = [await sell(second, milks(8, { shift_id: null })), await sell(second, milks(1, {}))]
  await manager.rpc('void_sale', { p_sale_id: voided.id })
  const shift = await open(first, 100, { p_opened_at, p_clock_behind: 0 })
  await first.rpc('close_shift', { p_shift_id: shift.id, p_closing: 111.5 })
  expect((await shifts())[shift.id]).toMatchObject({ difference: 0 })
})

// Both sales name no shift but were made after the opening, so the drawer must take in the one
// already posted as well as the one that arrives together with it.
it('what one till sends while another sends the opening of its drawer lies in there', async () => {
  const sale = () => sell(second, milks(1, { shift_id: null }))
  const { id } = await sale()
  const shiftId = randomUUID()
  const opening = { p_shift_id: shiftId, p_opened_at: ago(1), p_clock_behind: 0 }
  // The lock on the first sale's tenders is what the two calls meet at, so that neither is simply
  // finished before the other begins.
  await meeting<unknown>(
    (db) => db.rows`select from store.tenders where source_id = ${id} for update`,
    [() => open(first, 100, opening), sale],
  )
  // 100 and two milks of 11.50; had either sale been left outside, the difference would be 11.50.
  await first.rpc('close_shift', { p_shift_id: shiftId, p_closing: 123 })
  expect((await shifts())[shiftId]).toMatchObject({ difference: 0 })
})

it('a till whose clock is set back after a count puts nothing more into that drawer', async () => {
  const shift = await open(first, 100, { p_opened_at: ago(60) })
  await first.rpc('close_shift', { p_shift_id: shift.id, p_closing: 100, p_closed_at: ago(0) })
  const { id: customer_id } = await newCustomer(shop)
  const payment = { id: randomUUID(), customer_id, amount: 20, payment_method: 'cash', shift_id: null }
  // Stamped five minutes before the count, though sent after it by the same till. Going by the
  // stamp would put 20 into the counted drawer and leave it short by as much.
  await first.rpc('post_customer_payment', { p_payment: { ...payment, created_at: ago(5) } })
  expect((await shifts())[shift.id]).toMatchObject({ difference: 0 })
  expect(await loose()).toEqual(['cashier: 20.00'])
})

// No call here tells a lag. The count was made 50 minutes ago: a sale at the other till stamped 45
// minutes ago is 5 minutes after it and still goes in, one of 20 minutes ago is 30 minutes after
// it and does not.
it('a till that cannot tell how far its clock is off, or an older page, has ten minutes', async () => {
  const shift = await open(first, 100, { p_opened_at: ago(200) })
  const named = { shift_id: shift.id }
  await sell(first, milks(1, named))
  await sell(second, milks(2, { ...named, rung_at: ago(45), offline_synced: true }))
  await sell(second, milks(4, { ...named, rung_at: ago(20), offline_synced: true }))
  await sell(second, milks(8, named))
  // 100 + 11.50 + 23 = 134.50. The sale of 11.50 was made at the counting till itself and stays
  // in, although it was posted after the time given for the count.
  await first.rpc('close_shift', { p_shift_id: shift.id, p_closing: 134.5, p_closed_at: ago(50) })
  expect((await shifts())[shift.id]).toMatchObject({ difference: 0 })
  // The 4 and 8 milks that stay outside: 46 + 92.
  expect(await loose()).toEqual(['cashier: 138.00'])
  // Each line for the log bears the number of its own invoice.
  const sales = (await shop.owner.select('sales', { select: 'invoice_number,total,shift_id' })) as {
    invoice_number: string
    total: number
    shift_id: string | null
  }[]
  const outside = sales.filter((sale) => sale.shift_id === null)
  expect((await logged('cash_without_shift')).sort()).toEqual(
    outside.map((sale) => `${sale.invoice_number} — ${sale.total}`).sort(),
  )
})

it.each(orders)(
  'what such a till sells minutes after its count, without a shift, arrives %s of both',
  async (arrives) => {
    const shift = await open(first, 100, { p_opened_at: ago(60) })
    // The title speaks of the sale, `inOrder` of the closing, hence the reversal. The sale is two
    // minutes after the count, within the ten minutes allowed above, but it names no shift and
    // comes from the till that counted; taking it in would leave the drawer 11.50 short.
    await inOrder(
      arrives === 'first' ? 'last' : 'first',
      () => first.rpc('close_shift', { p_shift_id: shift.id, p_closing: 100, p_closed_at: ago(5) }),
      () => sell(first, milks(1, { shift_id: null, rung_at: ago(3), offline_synced: true })),
    )
    expect((await shifts())[shift.id]).toMatchObject({ difference: 0 })
  },
)

it('a closing with a line lets go of nothing, also at a computer whose clock is five minutes behind', async () => {
  const shift = await open(first, 100)
  await sell(first, milks(1, {}))
  await sell(second, milks(2, { shift_id: shift.id }))
  // The stamp lies five minutes before sales that were already posted and counted. Both must stay
  // in: 100 + 11.50 + 23.
  await manager.rpc('close_shift', { p_shift_id: shift.id, p_closing: 134.5, p_closed_at: ago(0, 5) })
  expect((await shifts())[shift.id]).toMatchObject({ difference: 0 })
})

describe.each(orders)(
  'who sells at two tills and counts at both, the earlier count arriving %s',
  (arrives) => {
    const at = (till: ApiClient, shift: Shift, p_closing: number, minutes: number) =>
      till.rpc('close_shift', {
        p_shift_id: shift.id,
        p_closing,
        p_closed_at: ago(minutes),
        p_clock_behind: 0,
      })
    // 11.50 at the first till 40 minutes ago and 23 at the second 10 minutes ago, so a count made
    // 30 minutes ago lies between them.
    const sales = async (shift: Shift) => {
      const header = { shift_id: shift.id, clock_behind: 0, offline_synced: true }
      await sell(first, milks(1, { ...header, rung_at: ago(40) }))
      await sell(second, milks(2, { ...header, rung_at: ago(10) }))
    }

    it('has the earlier one, and the log names both', async () => {
      const shift = await open(first, 100, { p_opened_at: ago(60) })
      await sales(shift)
      await inOrder(
        arrives,
        () => at(first, shift, 111.5, 30),
        () => at(second, shift, 23, 5),
      )
      // The count of 30 minutes ago stands whichever arrives first: 100 + 11.50. The 23 taken at
      // the other till afterwards become loose cash.
      expect((await shifts())[shift.id]).toMatchObject({ closing_balance: 111.5, difference: 0 })
      // One single entry that names both counts; the pattern accepts 111.5 as well as 111.50.
      expect(await logged('sync')).toEqual([expect.stringMatching(/111\.50?\D.*23/)])
      expect(await loose()).toEqual(['cashier: 23.00'])
      // Where the count of 23 arrives first, it stands against 134.50 expected. No deduction for
      // that apparent shortage may be left once the earlier count is there.
      expect(await shop.owner.rpc('hr_ledger', {})).toEqual([])
    })

    it('has that of a manager where he has counted', async () => {
      const shift = await open(first, 100, { p_opened_at: ago(60) })
      await sales(shift)
      // The manager's count covers both tills and is in before either of the cashier's. Neither of
      // those replaces it, though both bear earlier times.
      await manager.rpc('close_shift', { p_shift_id: shift.id, p_closing: 134.5 })
      await inOrder(
        arrives,
        () => at(first, shift, 111.5, 30),
        () => at(second, shift, 23, 5),
      )
      expect((await shifts())[shift.id]).toMatchObject({ closing_balance: 134.5, difference: 0 })
    })
  },
)
