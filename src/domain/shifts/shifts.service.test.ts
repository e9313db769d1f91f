/*
 * Runs a cash shift's life through the real shift and sale calls: open, sell, read the drawer,
 * close, restore and list. `fake-indexeddb/auto` supplies the browser database the device side
 * writes to. A fresh store and cashier precede every test, and the `shift` and `online` fields of
 * the app store are the state shared between the calls. Most expectations are drawer sums in which
 * one tea adds 11.5, so a sale that is missed or counted twice shows up as a wrong amount.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { addDays, dayRange, inDateRange } from '#src/core/date-presets.ts'
import type { Session } from '#src/core/session.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { salePostingApi } from '../sales/sale-posting.ts'
import { documentsUnderway } from './device-shifts.ts'
import { restoreCurrentShift } from './restore-shift.ts'
import { closeShift, openShift } from './shift-actions.ts'
import { readShiftFigures } from './shift-figures.ts'
import { posShiftApi, readLiveStats, shiftsApi } from './shifts.ts'

/**
 * Both are replaced before every test, so shifts and sales of one test cannot enter the sums of
 * another.
 */
let shop: TestStore
let cashier: ApiClient

beforeEach(async () => {
  shop = await newStore()
  cashier = await shop.as('cashier')
  // The app store is a module-wide singleton: a shift left in it, or an `online: false` set by an
  // earlier test, would otherwise carry over. The session and tenant are not reset here; tests
  // that depend on them set their own.
  useAppStore.setState({ online: true, shift: null })
})

it('a shift is opened, restored at the next start, sold in and closed with its shortage', async () => {
  const shift = await openShift(cashier, 100)
  expect(useAppStore.getState().shift).toMatchObject({ id: shift.id, openingCash: 100 })
  // Emptying the field imitates a fresh page, so the id that comes back must have been looked up
  // again and not merely read from memory.
  useAppStore.setState({ shift: null })
  expect((await restoreCurrentShift(cashier))?.id).toBe(shift.id)
  expect(await posShiftApi.current(cashier)).toMatchObject({
    id: shift.id,
    opening_balance: 100,
    status: 'open',
  })

  const tea = await newProduct(shop)
  await sell(cashier, saleOf([{ product: tea, quantity: 2 }], { shift_id: shift.id }))
  // Two teas at 11.5 make 23 in cash sales, and the opening 100 brings the expected cash to 123.
  expect(await shiftsApi.liveStats(cashier, shift.id)).toMatchObject({ cash_sales: 23, expected_cash: 123 })
  // What the device still takes for waiting is in the drawer already.
  const lost = saleOf([{ product: tea, quantity: 1 }], { shift_id: shift.id })
  await sell(cashier, lost)
  // One id the server has and one it has never seen: only the first may come back as `counted`.
  // The third tea lifts the expected cash from 123 to 134.5.
  const waiting = [lost.p_sale.id, crypto.randomUUID()]
  const live = await readLiveStats(cashier, shift.id, waiting)
  expect(live).toMatchObject({ stats: { expected_cash: 134.5 }, counted: [lost.p_sale.id] })
  // One cashier cannot have two shifts running, so this opening must fail with a code the caller
  // can recognise.
  await expect(openShift(cashier, 0)).rejects.toMatchObject({ code: 'shift_open' })

  // Counting 131.5 against an expected 134.5 gives the difference of -3 below.
  const closing = { shift, closing: 131.5, notes: 'باقٍ زائد' }
  const closed = await closeShift(cashier, closing)
  expect(closed).toMatchObject({
    status: 'closed',
    difference: -3,
    expected_balance: 134.5,
    notes: 'باقٍ زائد',
  })
  expect(useAppStore.getState().shift).toBeNull()
  // The answer was lost and the cashier pressed again, with another amount by now.
  expect(await closeShift(cashier, { ...closing, closing: 0 })).toEqual(closed)
  // The repeated closing must not have brought the shift back either.
  expect(await restoreCurrentShift(cashier)).toBeNull()
})

it('a shift that was closed without a connection does not stand in the way of the next', async () => {
  const { id: tenantId, slug } = shop
  const { id } = (await cashier.auth('/user', undefined, { method: 'GET' })) as { id: string }
  // Only the parts of a session that this test relies on are filled in, hence the double cast. The
  // user id is the one the server knows the cashier by, so what the device writes down belongs to
  // the same person.
  const session = { accessToken: '', user: { id, user_metadata: {} }, claims: {} } as unknown as Session
  useAppStore.setState({ session, tenant: { id: tenantId, slug } as TenantInfo })
  const shift = await openShift(cashier, 10)
  useAppStore.setState({ online: false })
  // With `online` false this closing is taken without the server being told at once.
  await closeShift(cashier, { shift, closing: 10, notes: null })
  useAppStore.setState({ online: true })
  // A non-null `posted` tells an opening the server has taken from one that only exists on the
  // device. It has to succeed although the server may not have heard of the earlier closing before
  // this call.
  expect((await openShift(cashier, 20)).posted).not.toBeNull()
  const shifts = await shiftsApi.list(cashier)
  expect(shifts.map(({ status, opening_balance }) => [status, opening_balance])).toEqual([
    ['open', 20],
    ['closed', 10],
  ])
})

it('without a line the drawer is what the server counted last, with what a queue has sent since', async () => {
  const { id: tenantId, slug } = shop
  const { id } = (await cashier.auth('/user', undefined, { method: 'GET' })) as { id: string }
  const session = { accessToken: '', user: { id, user_metadata: {} }, claims: {} } as unknown as Session
  useAppStore.setState({ session, tenant: { id: tenantId, slug } as TenantInfo })
  const tea = await newProduct(shop)
  const shift = await openShift(cashier, 100)
  // Every call makes a new one-tea sale in the shift; `header` is spread last, so a test can
  // override even `shift_id`.
  const sale = (header: object = {}) =>
    saleOf([{ product: tea, quantity: 1 }], { shift_id: shift.id, ...header })
  await sell(cashier, sale())
  // Listing leaves the server's rows on the device. They hold one sale by now, so the kept drawer
  // stands at 111.5.
  await shiftsApi.list(cashier)
  const late = sale({ offline_synced: true })
  // This sale is posted after that listing, so the kept rows lack it and the device has to add it:
  // 111.5 + 11.5 = 123. The next check polls because the device may note the sale a moment after
  // the post has returned.
  await salePostingApi.postSale(cashier, late.p_sale, late.p_items)
  const drawer = { cash_sales: 23, expected_cash: 123, isComplete: false }
  await vi.waitFor(async () => expect(await readShiftFigures(cashier, shift, false)).toMatchObject(drawer))
  // Sent again after a lost answer it is still one, also once the server's figures hold it.
  await salePostingApi.postSale(cashier, late.p_sale, late.p_items)
  // Reading and listing again brings in server figures that already include the late sale. The
  // drawer must stay at 123; adding the noted sale on top would give 134.5.
  await readShiftFigures(cashier, shift, true)
  await shiftsApi.list(cashier)
  expect(await readShiftFigures(cashier, shift, false)).toMatchObject(drawer)

  // Figures that are read right after a sale hold it already, before this device has counted it.
  const last = sale()
  // The third sale makes 134.5. The first reading below follows at once, while the sale may still
  // be underway on this device; the second waits until nothing is underway, to show that the
  // settled figure is the same.
  await salePostingApi.postSale(cashier, last.p_sale, last.p_items)
  expect(await readShiftFigures(cashier, shift, true)).toMatchObject({ expected_cash: 134.5 })
  await vi.waitFor(() => expect(documentsUnderway().ids).toEqual([]))
  expect(await readShiftFigures(cashier, shift, false)).toMatchObject({ expected_cash: 134.5 })

  // The answer was lost on its way, and the browser itself has sent the sale again.
  const repeated = sale()
  // `sell` plays the first attempt and `postSale` the repeat with the same id. One more tea makes
  // 146, where a double count would make 157.5.
  await sell(cashier, repeated)
  await salePostingApi.postSale(cashier, repeated.p_sale, repeated.p_items)
  await vi.waitFor(async () =>
    expect(await readShiftFigures(cashier, shift, false)).toMatchObject({ expected_cash: 146 }),
  )

  // The closing stays on the device from here on, which is why the server can still attach the
  // later sale to this shift.
  useAppStore.setState({ online: false })
  expect(await closeShift(cashier, { shift, closing: 146, notes: null })).toMatchObject({ difference: 0 })
  // A late customer: until the closing arrives, the server takes the shift for open.
  const afterwards = sale({ shift_id: null, offline_synced: true })
  expect(await salePostingApi.postSale(cashier, afterwards.p_sale, afterwards.p_items)).toMatchObject({
    shiftId: shift.id,
  })
  // Only the next call fails, and that is the `shifts_list` request, so `list` falls back to what
  // the device knows. The difference stays 0: the sale made after the count does not alter the
  // closed drawer.
  vi.spyOn(cashier, 'rpc').mockRejectedValueOnce(new ApiError('لا اتصال', null, 'network'))
  expect(await shiftsApi.list(cashier)).toMatchObject([{ id: shift.id, status: 'closed', difference: 0 }])
})

it('a cashier sees and closes only the own drawer, a manager every one', async () => {
  const own = await openShift(cashier, 10)
  // A second cashier of the same store, whose open shift must neither collide with nor expose the
  // first one.
  const other = await shop.as('cashier', {})
  await openShift(other, 20)
  const listed = async (api: ApiClient) => (await shiftsApi.list(api)).map((shift) => shift.opening_balance)
  // The manager gets both shifts, the later opening first.
  expect(await listed(await shop.as('manager'))).toEqual([20, 10])
  expect(await posShiftApi.current(other)).toMatchObject({ opening_balance: 20 })
  await expect(shiftsApi.close(other, own.id, 0, null)).rejects.toMatchObject({ status: 403 })
  await expect(shiftsApi.liveStats(other, own.id)).rejects.toMatchObject({ status: 403 })
})

it('a till learns from its next sale that its shift was closed elsewhere', async () => {
  const shift = await openShift(cashier, 0)
  // The manager closes it through the API directly, so nothing on the till has touched its own
  // `shift` state yet.
  await shiftsApi.close(await shop.as('manager'), shift.id, 0, null)
  const { p_sale, p_items } = saleOf([{ product: await newProduct(shop), quantity: 1 }], {
    shift_id: shift.id,
  })
  expect(await salePostingApi.postSale(cashier, p_sale, p_items)).toMatchObject({
    shiftId: null,
    warnings: [expect.stringContaining('افتح وردية جديدة')],
  })
  // The answer to the sale is what clears the shift on the till. Were it left in place, the
  // opening below would meet a shift that no longer runs.
  expect(useAppStore.getState().shift).toBeNull()
  expect((await openShift(cashier, 5)).id).not.toBe(shift.id)
})

it('an opening that is pressed again after an unreadable answer is the same one', async () => {
  // The mock removes itself before calling `cashier.rpc` again; otherwise the inner call would not
  // clearly reach the real one. The server therefore does open the shift, and only the answer is
  // replaced by an error.
  const lost = vi.spyOn(cashier, 'rpc').mockImplementationOnce(async (name, args) => {
    lost.mockRestore()
    await cashier.rpc(name, args)
    throw new ApiError('خطأ في الخادم', 500)
  })
  // A 500 is an answer, not a lost connection, so the opening is reported as failed and does not
  // continue on the device.
  await expect(openShift(cashier, 30)).rejects.toThrow()
  expect(await openShift(cashier, 30)).toMatchObject({ opening_balance: 30 })
  // A single row shows that the second press landed on the first opening.
  expect(await shiftsApi.list(cashier)).toHaveLength(1)
})

it.each(['EG', 'AE'])(
  'a day has the shifts that were opened on it by the clock of whoever asks, of a store in %s too',
  async (country) => {
    const { owner } = await newStore({ country })
    const midnight = addDays(new Date(), -3).getTime()
    // Minutes from midnight: 23:30 the evening before, 00:30 and 23:30 on the day itself, and
    // 00:30 on the day after. Only the middle two belong to it.
    const opened = [-30, 30, 23.5 * 60, 24.5 * 60].map((minutes) => new Date(midnight + minutes * 60_000))
    for (const moment of opened) {
      const p_shift_id = crypto.randomUUID()
      await owner.rpc('open_shift', { p_shift_id, p_opened_at: moment.toISOString() })
    }
    const day = dayRange(new Date(midnight))
    // `ofPeriod` asks for one day more at each end, because the store's days may be shifted
    // against the device's, so its rows can include neighbours. `inDateRange` then cuts them to
    // the exact day, leaving 23:30 before 00:30, newest first.
    const found = (await shiftsApi.ofPeriod(owner, day)).filter((shift) => inDateRange(day, shift.opened_at))
    expect(found.map((shift) => Date.parse(shift.opened_at))).toEqual([Number(opened[2]), Number(opened[1])])
  },
)

it('a sale that is posted while the list is on its way is in the drawer once', async () => {
  const tea = await newProduct(shop)
  const shift = await openShift(cashier, 100)
  const { p_sale, p_items } = saleOf([{ product: tea, quantity: 1 }], { shift_id: shift.id })
  // Resolved once the server has answered the list, which fixes the order: list read, sale posted,
  // list delivered.
  const listed = Promise.withResolvers<void>()
  // `Object.create` gives a client that inherits everything from `cashier` but has its own `rpc`,
  // so the plain client stays undelayed.
  const selling = Object.create(cashier) as ApiClient
  selling.rpc = async (...call: Parameters<ApiClient['rpc']>) => {
    await listed.promise
    return cashier.rpc(...call)
  }
  // Started before the list and deliberately not awaited: it is held until `listed` resolves, so
  // awaiting it here would never end.
  const posting = salePostingApi.postSale(selling, p_sale, p_items)
  const reading = Object.create(cashier) as ApiClient
  reading.rpc = async (...call: Parameters<ApiClient['rpc']>) => {
    // The first answer is taken while the sale is still held back, so its rows lack it. They are
    // handed over only after the posting is done, when the server reports the sale as counted.
    // `readWithCounted` sees that mismatch and reads the rows again.
    const answer = await cashier.rpc(...call)
    listed.resolve()
    await posting
    return answer
  }
  await shiftsApi.list(reading)
  await vi.waitFor(() => expect(documentsUnderway().ids).toEqual([]))
  // 100 + 11.5: neither left out at 100 nor added twice at 123.
  expect(await readShiftFigures(cashier, shift, false)).toMatchObject({ expected_cash: 111.5 })
})
