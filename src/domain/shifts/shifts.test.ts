/*
 * Checks the shift arithmetic on plain values first, then the behaviour on the device with a
 * scripted client in place of a server. In the second half `reachable` decides whether a call
 * fails as a lost connection, while `serverShift` and `replies` decide what is answered. The
 * device side is real code over `fake-indexeddb`, so tests can put sales in the queue or remove
 * records to imitate lost answers and killed pages. Held promises make stale answers arrive after
 * a newer change.
 */
import 'fake-indexeddb/auto'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { currencyByCode } from '#src/core/money.ts'
import type { QueuedSale } from '#src/core/sync-status.ts'
import { openOfflineDb } from '#src/offline/database.ts'
import { localShiftStats } from './device-shifts.ts'
import { shiftStatsWithQueues } from './queued-figures.ts'
import { recallShift, restoreCurrentShift } from './restore-shift.ts'
import { cashDifference, type Shift, shift, shiftDifferenceClass, shiftDuration } from './shift.ts'
import { closeShift, openShift } from './shift-actions.ts'
import { shiftsApi } from './shifts.ts'

const opened = '2026-03-10T08:00:00.000Z'
/**
 * Parsed by the schema like the rows `shiftsApi` reads, so fields left out here get the same
 * treatment. The server's figure of 150 is the base for the sums below: what waits is added to it,
 * not to the opening 100.
 */
const own = shift.parse({
  id: 's1',
  user_id: 'u1',
  opening_balance: 100,
  expected_balance: 150,
  opened_at: opened,
})

/**
 * A waiting sale of shift `s1` with its own random id, so that two of them count as two documents.
 * The cast allows a test to give only the fields its rule looks at.
 */
const sale = (fields: Partial<QueuedSale>): QueuedSale =>
  ({
    id: crypto.randomUUID(),
    tenantId: 'store',
    status: 'pending',
    shiftId: 's1',
    items: [],
    ...fields,
  }) as QueuedSale

describe('the figures of a drawer with what waits on the device', () => {
  // Each row names a rule, the queued sales and the result. Cash grows by what was really put in
  // the drawer: 4 of a split 10 makes 154, and payments of 4 and 3 make 157 although total sales
  // rise by 20. In the last row only the first sale counts; the second was made one second before
  // the opening and the third by another user.
  const cash = { total: 10, payment_method: 'cash' }
  it.each([
    ['a cash sale', [sale({ sale: cash })], { total_sales: 10, expected_cash: 160 }],
    [
      'only the cash of a split sale',
      [sale({ sale: { total: 10, payment_method: 'split', payment_details: { cash: 4 } } })],
      { total_sales: 10, expected_cash: 154 },
    ],
    [
      'neither another party’s share nor what the customer still owes',
      [
        sale({ sale: { ...cash, paid: 4, credit_party_amount: 6 } }),
        sale({ sale: { ...cash, paid: 3, payment_method: 'credit' } }),
      ],
      { total_sales: 20, expected_cash: 157 },
    ],
    [
      'a sale that the server has',
      [sale({ status: 'synced', sale: cash })],
      { total_sales: 0, expected_cash: 150 },
    ],
    [
      'a sale without a shift, by its cashier and time',
      [
        sale({ shiftId: null, userId: 'u1', createdAt: '2026-03-10T08:00:01.000Z', sale: cash }),
        sale({ shiftId: null, userId: 'u1', createdAt: '2026-03-10T07:59:59.000Z', sale: cash }),
        sale({ shiftId: null, userId: 'u2', createdAt: '2026-03-10T08:00:01.000Z', sale: cash }),
      ],
      { total_sales: 10, expected_cash: 160 },
    ],
  ])('%s', (_rule, sales, expected) => {
    // The empty list stands for no other queued work, so the sales alone move the figures.
    expect(shiftStatsWithQueues(own, sales, [])).toMatchObject(expected)
  })
})

// Small differences pass, by a margin that depends on the currency. In SAR a difference of 1 is
// balanced and 1.01 is not, in either direction; 0.101 KWD is already a shortage, while 250 IQD
// still passes.
it.each([
  ['SAR', 99.3, 100.3, 'balanced'],
  ['SAR', 99.29, 100.3, 'shortage'],
  ['SAR', 101.31, 100.3, 'surplus'],
  ['KWD', 99.899, 100, 'shortage'],
  ['IQD', 99_750, 100_000, 'balanced'],
])('%s: counted %d of %d is %s', (currency, counted, expected, verdict) => {
  expect(shiftDifferenceClass(cashDifference(counted, expected), currencyByCode(currency))).toBe(verdict)
})

// Started minutes are dropped, not rounded up: 59 minutes and 59 seconds reads as 59 minutes. From
// an hour on, hours and minutes are both named.
it.each([
  ['2026-03-10T08:59:59.000Z', '59 دقيقة'],
  ['2026-03-10T10:05:00.000Z', '2 ساعة و 5 دقيقة'],
])('until %s lasts %s', (end, text) => {
  expect(shiftDuration(opened, end)).toBe(text)
})

describe('without a connection', () => {
  // Read at the moment of each call, so a test can cut or restore the line between two steps.
  let reachable = false
  let serverShift: Shift | null = null
  // Answers by call name; a name without an entry answers undefined. The object is shared by the
  // tests and not rebuilt in `beforeEach`, so an answer added by one test is still there in the
  // next unless removed.
  const replies: Record<string, () => unknown> = {
    shifts_list: () => [own],
    current_shift: () => serverShift,
  }
  const api = {
    rpc: async (name: string) => {
      if (!reachable) throw new ApiError('لا اتصال', null, 'network')
      return replies[name]?.()
    },
  } as unknown as ApiClient

  // The database outlives a test, so all its tables are emptied. Tenant `store` and user `u1`
  // match those in `sale` and `own`. `online` is true although calls fail at first: the device has
  // to notice the lost line from the failed call itself.
  beforeEach(async () => {
    reachable = false
    serverShift = null
    const db = await openOfflineDb()
    await Promise.all(db.tables.map((table) => table.clear()))
    useAppStore.setState({
      online: true,
      shift: null,
      tenant: {
        id: 'store',
        slug: '',
        name: '',
        businessType: '',
        country: 'SA',
        currency: 'SAR',
        logoUrl: null,
      },
      session: {
        accessToken: '',
        refreshToken: '',
        expiresAt: 0,
        user: { id: 'u1', user_metadata: { name: 'سارة' } },
        claims: {},
      },
    })
  })

  it('a shift is opened, sold in and closed on the device, and is listed once', async () => {
    const shift = await openShift(api, 50)
    expect(useAppStore.getState().shift?.id).toBe(shift.id)
    const db = await openOfflineDb()
    // Without a payment method the sale counts as cash, so 50 + 30 = 80 is expected and a count of
    // 79 is one short.
    await db.sale_queue.put(sale({ shiftId: shift.id, sale: { total: 30 } }))
    const closed = await closeShift(api, { shift, closing: 79, notes: null })
    expect(closed).toMatchObject({ status: 'closed', total_sales: 30, expected_balance: 80, difference: -1 })
    expect(useAppStore.getState().shift).toBeNull()
    // The opening and the closing both happened on the device, yet they must merge into one row.
    expect(await shiftsApi.list(api)).toEqual([
      expect.objectContaining({
        id: shift.id,
        user_name: 'سارة',
        status: 'closed',
        closing_balance: 79,
        difference: -1,
      }),
    ])
  })

  it('a list that is read again and again counts a waiting sale once', async () => {
    const db = await openOfflineDb()
    await db.sale_queue.put(sale({ sale: { total: 30 } }))
    reachable = true
    // The first round reads the server's 150 and adds the waiting 30 for the caller only; the rows
    // that are kept do not include it. Had the sum been kept, each offline round would add 30
    // again: 210, then 240.
    let listed = await shiftsApi.list(api)
    reachable = false
    for (let round = 0; round < 3; round += 1) listed = await shiftsApi.list(api)
    expect(listed).toEqual([expect.objectContaining({ total_sales: 30, expected_balance: 180 })])
  })

  it('a right count is right, also when the page was killed before it had written the shift down', async () => {
    const { id } = await openShift(api, 50)
    const db = await openOfflineDb()
    // Removes the shift's own record as if the page had died before writing it. The list then has
    // to recover the shift from what else the device holds, including the opening of 50, or the
    // count of 80 would not come out even.
    await db.kv.delete(`store:shift:${id}`)
    await db.sale_queue.put(sale({ shiftId: id, sale: { total: 30 } }))
    const [listed] = await shiftsApi.list(api)
    expect(listed).toMatchObject({ id, total_sales: 30 })
    const closed = await closeShift(api, { shift: listed as Shift, closing: 80, notes: null })
    expect(closed).toMatchObject({ total_sales: 30, difference: 0 })
  })

  it('a list that was asked for before a closing does not open the shift again', async () => {
    reachable = true
    await shiftsApi.list(api)
    // Holds back the answer to the next list request, so that the closing can happen while it is
    // on its way.
    const answer = Promise.withResolvers<unknown>()
    vi.spyOn(api, 'rpc').mockReturnValueOnce(answer.promise)
    const listing = shiftsApi.list(api)
    // Waits until the request has really gone out. Closing earlier would let the list start with
    // the closing known, and there would be no stale answer to test.
    await vi.waitFor(() => expect(api.rpc).toHaveBeenCalled())
    useAppStore.setState({ online: false })
    await closeShift(api, { shift: own, closing: 150, notes: null })
    // Posted, and the line is gone before anything was read again.
    await (await openOfflineDb()).ops_queue.clear()
    // The row delivered now dates from before the closing, and no queued operation is left to
    // contradict it. The device must remember the closing by other means.
    answer.resolve([own])
    await listing
    reachable = false
    expect(await shiftsApi.list(api)).toMatchObject([{ id: own.id, status: 'closed' }])
    // An opening succeeds only if the old shift is no longer taken for running.
    expect(await openShift(api, 20)).toMatchObject({ opening_balance: 20 })
  })

  it('an answer from before a shift was opened or closed changes nothing of it', async () => {
    reachable = true
    const opened = { ...own, id: 's2' }
    const closed = { ...opened, status: 'closed', closing_balance: 150 }
    // The scripted server changes its state when called, so `current_shift` answers differently
    // before and after.
    replies.open_shift = () => (serverShift = opened)
    replies.close_shift = () => {
      serverShift = null
      return closed
    }
    // Runs `change` while a restore is waiting for its answer, then delivers the state from before
    // the change. The result is the id the restore settles on, or undefined for no shift.
    const restoreBehind = async (change: () => Promise<unknown>) => {
      const stale = serverShift
      const asked = Promise.withResolvers<void>()
      const answer = Promise.withResolvers<unknown>()
      // Only the first question gets the held answer. The entry replaces itself before that, so a
      // repeated question sees the current state.
      replies.current_shift = () => {
        replies.current_shift = () => serverShift
        asked.resolve()
        return answer.promise
      }
      const restoring = restoreCurrentShift(api)
      // Ensures the question was asked before the change; otherwise the answer would not be
      // outdated.
      await asked.promise
      await change()
      answer.resolve(stale)
      return (await restoring)?.id
    }
    // The stale answer is null here, and must not wipe out the shift just opened.
    expect(await restoreBehind(() => openShift(api, 100))).toBe('s2')
    expect(useAppStore.getState().shift?.id).toBe('s2')
    const close = () => closeShift(api, { shift: opened, closing: 150, notes: null })
    // Now the stale answer is the open shift, and must not revive it after the closing.
    expect(await restoreBehind(close)).toBeUndefined()
    expect(useAppStore.getState().shift).toBeNull()
  })

  it('of two shifts that were opened elsewhere only the last one runs', async () => {
    reachable = true
    // The device comes to know both shifts, and neither was closed here. When `s4` is closed, `s3`
    // must not step forward as the running one.
    for (const id of ['s3', 's4']) {
      serverShift = { ...own, id }
      expect((await restoreCurrentShift(api))?.id).toBe(id)
    }
    useAppStore.setState({ online: false })
    await closeShift(api, { shift: { ...own, id: 's4' }, closing: 150, notes: null })
    expect(await recallShift()).toBeNull()
  })

  it('a sale whose answer was lost is in the drawer once when the line goes while its fate is asked', async () => {
    const db = await openOfflineDb()
    const lost = sale({ sale: { total: 30 } })
    await db.sale_queue.put(lost)
    reachable = true
    serverShift = own
    // The server names the queued sale as known, so the 150 in its row includes it already. `list`
    // reads twice here: the first round discovers the id, the second confirms that the rows were
    // read after the server had it.
    replies.shift_live_stats = () => ({ known: [lost.id], total_sales: 30, expected_cash: 150 })
    await shiftsApi.list(api)
    // The rows still arrive, but the question which sales they contain fails. Using them with the
    // queue would give 180, so both ways of reading must keep to what the device had established.
    replies.shift_live_stats = () => Promise.reject(new ApiError('لا اتصال', null, 'network'))
    for (const read of [() => shiftsApi.list(api), () => restoreCurrentShift(api)]) {
      await read()
      expect(await localShiftStats(own)).toMatchObject({ expected_cash: 150 })
    }
    // Later tests share `replies` and would otherwise inherit the failing answer.
    delete replies.shift_live_stats
  })

  it('says so when there is nothing to show', async () => {
    // An empty device cannot tell "no shifts" from "not known", so the connection error is passed
    // on instead of an empty list.
    await expect(shiftsApi.list(api)).rejects.toThrow('لا اتصال')
  })

  it('at the next start the shift of the device counts, whether the server has heard of it or not', async () => {
    const shift = await openShift(api, 50)
    // In the second round the server answers but names no current shift, since it has not heard of
    // the opening. That must not count as closed.
    for (const online of [false, true]) {
      reachable = online
      useAppStore.setState({ shift: null })
      expect((await restoreCurrentShift(api))?.id).toBe(shift.id)
    }
    reachable = false
    // A null `closing` closes without a counted amount.
    await closeShift(api, { shift, closing: null, notes: null })
    reachable = true
    // The server still reports the shift as running because the closing has not reached it; the
    // device's closing wins.
    serverShift = { ...own, id: shift.id }
    expect(await restoreCurrentShift(api)).toBeNull()
  })
})
