/*
 * Checks that a cashier's shift ends up with the right cash, in whatever order its opening, sales
 * and closing arrive and however wrong the till's clock is. Most cases open shifts with keys and
 * times made on the device, sell milk at 11.5 into them, close them and compare the list with sums
 * done by hand. The store and the milk are shared, while most cases bring a cashier of their own,
 * so that their lists hold only their own shifts. The last case reads the books that the others
 * leave behind, so it has to stay last.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks, lockUntil } from '#tests/harness/books.ts'
import { waitingFor } from '#tests/harness/meeting.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let milk: TestProduct

beforeAll(async () => {
  shop = await newStore({ type: 'grocery' })
  milk = await newProduct(shop)
})

type Shift = { id: string; opening_balance: number; expected_balance: number; total_sales: number }
/**
 * Opens with an empty drawer unless the caller's fields, spread last, say otherwise.
 */
const open = (till: ApiClient, more: object = {}) =>
  till.rpc('open_shift', { p_opening: 0, ...more }) as Promise<Shift>
const close = (till: ApiClient, id: string, closing: number) =>
  till.rpc('close_shift', { p_shift_id: id, p_closing: closing })
const list = (till: ApiClient) => till.rpc('shifts_list', {}) as Promise<Shift[]>
/**
 * Marks a sale as one that has waited on a device. Several sales here share this reference and are
 * still counted one by one, so it does not tell a repeated sale from a new one.
 */
const queued = { offline_synced: true, offline_ref: 'OFF-K7M-270101-009' }
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()

it('expects its cash, books the difference, and is corrected by a sale that arrives late', async () => {
  const cashier = await shop.as('cashier')
  // 50 in the drawer and two milks in cash make 73 expected. The card sale adds to the total of
  // 34.5 but not to the cash, so a count of 70 is 3 short.
  const shift = (await cashier.rpc('open_shift', { p_opening: 50 })) as { id: string }
  await sell(cashier, saleOf([{ product: milk, quantity: 2 }]))
  await sell(cashier, saleOf([{ product: milk, quantity: 1 }], { payment_method: 'card' }))
  const closed = await cashier.rpc('close_shift', { p_shift_id: shift.id, p_closing: 70, p_notes: null })
  expect(closed).toMatchObject({
    status: 'closed',
    total_sales: 34.5,
    expected_balance: 73,
    difference: -3,
  })
  // A second count changes nothing: the first one stands.
  expect(await cashier.rpc('close_shift', { p_shift_id: shift.id, p_closing: 1 })).toMatchObject({
    difference: -3,
  })
  await sell(
    cashier,
    saleOf([{ product: milk, quantity: 1 }], {
      shift_id: shift.id,
      offline_synced: true,
      offline_ref: 'OFF-K7M-270101-009',
    }),
  )
  // The late milk raises what was expected to 84.5, and the count of 70 is measured against it
  // again: 14.5 short.
  const [late] = (await cashier.rpc('shifts_list', {})) as object[]
  expect(late).toMatchObject({ total_sales: 46, expected_balance: 84.5, difference: -14.5 })
})

it('is one by its device’s key alone: the same opening again is the same shift, any other is another', async () => {
  const cashier = await shop.as('cashier', {})
  const opening = { p_shift_id: randomUUID(), p_opening: 25 }
  // Hides the shared constant of the same name. This one makes an opening, and its p_opened_at
  // marks it as having waited on a device.
  const queued = (id: string) => ({ p_shift_id: id, p_opening: 40, p_opened_at: new Date().toISOString() })
  // Both requests run at once. The lock on the user makes one wait for the other, and it then
  // finds the shift by its key and returns it.
  const [first, second] = await Promise.all([open(cashier, opening), open(cashier, opening)])
  expect([first, second]).toMatchObject([{ id: opening.p_shift_id }, { id: opening.p_shift_id }])
  // The key is known, so the new sum of 40 is ignored and the drawer keeps its 25.
  expect(await open(cashier, queued(opening.p_shift_id))).toMatchObject({ opening_balance: 25 })
  // A new key without a time is an opening made now, and that is refused while another shift is
  // open. With a time, as in the next case, the opening has already happened and is accepted.
  await expect(open(cashier, { p_shift_id: randomUUID() })).rejects.toMatchObject({ code: 'shift_open' })
  const other = randomUUID()
  expect(await open(cashier, queued(other))).toMatchObject({ id: other, opening_balance: 40 })
  expect(await list(cashier)).toHaveLength(2)
  await expect(open(await shop.as('cashier', {}), opening)).rejects.toMatchObject({ status: 403 })
})

// The hours say how long ago the sale was made; the shift ended 2 hours ago. At 1.9 the sale is 6
// minutes past the end, which still counts as before it.
it.each([
  ['made online', {}, 0, 'the open one'],
  ['from a queue, made before its end', queued, 2.5, 'the closed one'],
  ['from a queue, by a clock that is a little late', queued, 1.9, 'the closed one'],
  ['from a queue, made after its end', queued, 0.5, 'the open one'],
])('that was closed elsewhere has been counted: a sale %s', async (_case, header, hours, place) => {
  const cashier = await shop.as('cashier', {})
  const closed = await open(cashier, { p_shift_id: randomUUID(), p_opened_at: hoursAgo(8) })
  // The owner closes it, not the cashier's own till, so the sale's time has to show whether its
  // money was in that count.
  await shop.owner.rpc('close_shift', { p_shift_id: closed.id, p_closing: 0, p_closed_at: hoursAgo(2) })
  const next = await open(cashier, { p_shift_id: randomUUID(), p_opened_at: hoursAgo(1) })
  const sale = saleOf([{ product: milk, quantity: 1 }], {
    shift_id: closed.id,
    created_at: hoursAgo(hours),
    ...header,
  })
  const isNext = place === 'the open one'
  expect(await sell(cashier, sale)).toMatchObject({
    shift_id: isNext ? next.id : closed.id,
    warnings: isNext ? [expect.stringMatching(/أُغلقت/)] : [],
  })
  // The count was 0, so a milk that belongs to the closed shift leaves it 11.5 short. Otherwise
  // the open one expects the 11.5.
  expect(await list(cashier)).toMatchObject([
    { id: next.id, expected_balance: isNext ? 11.5 : 0 },
    { id: closed.id, difference: isNext ? 0 : -11.5 },
  ])
})

it.each([
  ['seven minutes behind', -7],
  ['seven minutes ahead', 7],
])('has what its own till sold into it, by a clock that is %s', async (_clock, minutes) => {
  const cashier = await shop.as('cashier', {})
  const rung_at = new Date(Date.now() + minutes * 60_000).toISOString()
  const milkFor = ({ id }: Shift, header: object = {}) =>
    sell(cashier, saleOf([{ product: milk, quantity: 1 }], { shift_id: id, rung_at, ...header }))
  const first = await open(cashier, { p_shift_id: randomUUID(), p_opened_at: hoursAgo(3) })
  await milkFor(first)
  // The count of 23 already holds two milks, though only one has arrived. The other comes after
  // the second shift has opened and must still go to the first, or one drawer would be 11.5 over
  // and the other 11.5 short.
  await close(cashier, first.id, 23)
  const second = await open(cashier, { p_shift_id: randomUUID() })
  await milkFor(second)
  // It had no answer at first, and waited.
  await milkFor(first, queued)
  await close(cashier, second.id, 11.5)
  expect(await list(cashier)).toMatchObject([{ difference: 0 }, { difference: 0 }])
})

it('has what its own till sold into it, also where a wrong clock has closed it a day ago', async () => {
  const cashier = await shop.as('cashier', {})
  const shift = await open(cashier, { p_shift_id: randomUUID(), p_opened_at: hoursAgo(3) })
  // This end lies 23 hours before the opening, so it cannot be true. Taken at its word, it would
  // put the sale of an hour ago after the count and into the new shift.
  await cashier.rpc('close_shift', { p_shift_id: shift.id, p_closing: 11.5, p_closed_at: hoursAgo(26) })
  await open(cashier, { p_shift_id: randomUUID() })
  const sale = { shift_id: shift.id, rung_at: hoursAgo(1), ...queued }
  await sell(cashier, saleOf([{ product: milk, quantity: 1 }], sale))
  expect(await list(cashier)).toMatchObject([{ expected_balance: 0 }, { difference: 0 }])
})

it('named by a sale before its own opening arrived is filled by that opening', async () => {
  const cashier = await shop.as('cashier', {})
  const id = randomUUID()
  // The sale leaves a placeholder under this key, which the cashier's list hides while it is open.
  // The opening then fills it in: 5 + 11.5 = 16.5.
  await sell(cashier, saleOf([{ product: milk, quantity: 1 }], { shift_id: id, offline_synced: true }))
  expect(await cashier.rpc('shifts_list', {})).toHaveLength(0)
  const shift = await cashier.rpc('open_shift', {
    p_opening: 5,
    p_shift_id: id,
    p_opened_at: new Date().toISOString(),
  })
  expect(shift).toMatchObject({ id, opening_balance: 5, expected_balance: 16.5 })
})

it('two shifts of a day without a connection arrive as two: openings first, then sales, closings last', async () => {
  const cashier = await shop.as('cashier', {})
  const [morning, evening] = [randomUUID(), randomUUID()]
  await open(cashier, { p_shift_id: morning, p_opening: 100, p_opened_at: hoursAgo(9) })
  // Accepted while the morning shift is still open, because it carries its own time.
  await open(cashier, { p_shift_id: evening, p_opening: 200, p_opened_at: hoursAgo(4) })
  // One milk for the morning and two for the evening: 100 + 11.5 and 200 + 23.
  for (const shift_id of [morning, evening, evening]) {
    await sell(cashier, saleOf([{ product: milk, quantity: 1 }], { shift_id, ...queued }))
  }
  await close(cashier, morning, 111.5)
  await close(cashier, evening, 223)
  expect(await list(cashier)).toMatchObject([
    { id: evening, opening_balance: 200, expected_balance: 223, difference: 0 },
    { id: morning, opening_balance: 100, expected_balance: 111.5, difference: 0 },
  ])
})

it('an empty shift of this morning is no lost answer: its sales still wait on the device', async () => {
  const cashier = await shop.as('cashier', {})
  const morning = await open(cashier, { p_opening: 100 })
  // An opening made online gets the server's time, so it is moved back here to make it this
  // morning's.
  await database().platform((db) =>
    db.query(`update store.shifts set opened_at = now() - interval '8 hours' where id = $1`, [morning.id]),
  )
  const evening = randomUUID()
  // The morning shift has no sales yet, but must not be taken for this opening under another key.
  // Its milk arrives next and needs it.
  await open(cashier, { p_shift_id: evening, p_opening: 50, p_opened_at: hoursAgo(1) })
  await sell(cashier, saleOf([{ product: milk, quantity: 1 }], { shift_id: morning.id, ...queued }))
  await close(cashier, morning.id, 111.5)
  expect(await list(cashier)).toMatchObject([
    { id: evening, opening_balance: 50 },
    { id: morning.id, opening_balance: 100, expected_balance: 111.5 },
  ])
})

it('that was closed before its opening arrived is seen at once, and completed by the opening', async () => {
  const cashier = await shop.as('cashier', {})
  const id = randomUUID()
  await sell(cashier, saleOf([{ product: milk, quantity: 1 }], { shift_id: id, ...queued }))
  await close(cashier, id, 111.5)
  // Closing ends the hiding of the placeholder. Its opening sum is still 0, so 111.5 counted
  // against 11.5 is 100 over until the opening brings the 100.
  expect(await list(cashier)).toMatchObject([{ id, difference: 100 }])
  await open(cashier, { p_shift_id: id, p_opening: 100, p_opened_at: hoursAgo(3) })
  expect(await list(cashier)).toMatchObject([{ id, opening_balance: 100, difference: 0 }])
})

it('takes no money that somebody else brings under its name', async () => {
  const [victim, thief] = [await shop.as('cashier', {}), await shop.as('cashier', {})]
  const [drawer, own] = [await open(victim), await open(thief)]
  // The sale names the other cashier's drawer, but the 23 goes to the shift of whoever made it.
  await sell(thief, saleOf([{ product: milk, quantity: 2 }], { shift_id: drawer.id }))
  expect(await list(victim)).toMatchObject([{ id: drawer.id, expected_balance: 0 }])
  expect(await list(thief)).toMatchObject([{ id: own.id, expected_balance: 23 }])
})

it('is closed with the sale that is just being posted', async () => {
  const cashier = await shop.as('cashier', {})
  const { id } = await open(cashier)
  // Only a row to copy: the insert below takes its columns from it and changes the id and the
  // number.
  const [cart] = (await cashier.insert('sales', { invoice_number: 'HOLD-9', held_items: [] })) as Shift[]
  const work = await database().platform(async (db) => {
    const posted = saleOf([{ product: milk, quantity: 1 }], { shift_id: id })
    // The sale stops where it is written, until this is over: by then it has looked whether its shift is closed.
    await db.rows`
      insert into store.sales
      select (jsonb_populate_record(s, jsonb_build_object('id', ${posted.p_sale.id}::text, 'invoice_number', 'HOLD-10'))).*
        from store.sales s where id = ${cart?.id}`
    // The deleted row still holds its key until this transaction ends, so the sale with the same
    // id has to wait. After that no row is left in its way.
    await db.rows`delete from store.sales where id = ${posted.p_sale.id}`
    const sale = sell(cashier, posted)
    // The closing may start only once the sale is really waiting; otherwise it could finish before
    // the sale has begun.
    while ((await waitingFor(db)) < 1);
    let isClosed = false
    const closing = close(cashier, id, 11.5).finally(() => {
      isClosed = true
    })
    // Goes on when the closing waits too, or has finished. Without the second condition, a closing
    // that does not wait would keep this loop running for good.
    while (!isClosed && (await waitingFor(db)) < 2);
    // The promises are returned inside an object, so they are not awaited here. Both need this
    // transaction to end first, and awaiting them inside it would never finish.
    return { sale, closing }
  })
  await Promise.all([work.sale, work.closing])
  expect(await list(cashier)).toMatchObject([{ id, expected_balance: 11.5, difference: 0 }])
})

it('ends also when today is locked already, and so does a sale that still corrects it', async () => {
  // A store of its own, because the lock would stop the other cases from posting in the shared
  // one.
  const locked = await newStore()
  const product = await newProduct(locked)
  const shift = await open(locked.owner)
  // 27 hours from now is always a later date in UTC, so the lock covers today as well.
  const tomorrow = new Date(Date.now() + 27 * 3_600_000).toISOString().slice(0, 10)
  await lockUntil(locked.id, tomorrow)
  expect(await close(locked.owner, shift.id, 7)).toMatchObject({ difference: 7 })
  // 7 was counted in an empty drawer; the milk's 11.5 turns that into 4.5 short.
  await sell(locked.owner, saleOf([{ product, quantity: 1 }], { shift_id: shift.id, ...queued }))
  expect(await list(locked.owner)).toMatchObject([{ difference: -4.5 }])
  expect(await faultsInBooks(locked.id)).toEqual([])
})

it('the books agree after all of this', async () => {
  expect(await faultsInBooks(shop.id)).toEqual([])
})
