import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { addDays, type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { optionalText } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { allPages } from '../sales/all-pages.ts'
import {
  type DeviceWork,
  documentsUnderway,
  hasListedShifts,
  keepShifts,
  readWaitingAndSent,
  shownShifts,
} from './device-shifts.ts'
import { type QueuedWork, withoutDocuments } from './queued-figures.ts'
import { isShiftOpen, type Shift, type ShiftLiveStats, shift, shiftLiveStats } from './shift.ts'
import { type ListedShift, shiftsWithQueued } from './shift-list.ts'

const openShift = rpcObject('open_shift', shift, 'رد غير متوقع من الخادم عند فتح الوردية')

const firstOf = (reply: unknown): unknown => (Array.isArray(reply) ? reply[0] : reply)

/** Cash shifts. Opening and closing without a connection is in `use-shifts.ts`. */
export const shiftsApi = {
  /**
   * With what still waits on this device. While the server is out of reach, what this device knows serves; it fails only
   * when there is nothing at all to show.
   */
  async list(api: ApiClient, limit = 200, offset = 0): Promise<ListedShift[]> {
    try {
      const { rows, work, ...known } = await readWithCounted(api, async () => {
        const reply = await api.rpc('shifts_list', { p_limit: limit, p_offset: offset })
        return validateRows(shift, Array.isArray(reply) ? reply : [])
      })
      await keepShifts(rows, work.ops, known)
      return shiftsWithQueued(rows, withoutDocuments(work, known.counted))
    } catch (error) {
      if (!isConnectivityError(error)) throw error
      const listed = await shownShifts()
      if (listed.length === 0 && !(await hasListedShifts())) throw error
      return listed
    }
  },

  /**
   * All that were opened in a period, however long ago, as the server has them: the device keeps only the newest. Others are
   * among them: the store's days may begin hours before or after those of this device, and an older server knows no periods.
   */
  ofPeriod(api: ApiClient, range: DateRange): Promise<Shift[]> {
    const { p_from, p_to } = dateRangeParams(range)
    const days = { p_from: p_from && todayIso(addDays(p_from, -1)), p_to: p_to && todayIso(addDays(p_to, 1)) }
    return allPages(async (page, pageSize) => {
      const paging = { p_limit: pageSize, p_offset: page * pageSize }
      const reply = await api.rpc('shifts_list', { ...days, ...paging })
      return validateRows(shift, Array.isArray(reply) ? reply : [])
    })
  },

  async current(api: ApiClient): Promise<Shift | null> {
    return shift.safeParse(firstOf(await api.rpc('current_shift'))).data ?? null
  },

  /** The id is the device's own: the same opening again answers the first one. */
  open: (api: ApiClient, id: string, opening: number): Promise<Shift> =>
    openShift(api, { p_shift_id: id, p_opening: opening }),

  /** Null when the answer cannot be read: the shift is closed all the same. */
  async close(
    api: ApiClient,
    shiftId: string,
    closing: number | null,
    notes: string | null,
    /** By this device's clock, as its sales are dated. */
    closedAt?: string,
  ): Promise<Shift | null> {
    const reply = await api.rpc('close_shift', {
      p_shift_id: shiftId,
      p_closing: closing,
      p_notes: notes,
      p_closed_at: closedAt,
    })
    return shift.safeParse(firstOf(reply)).data ?? null
  },

  async liveStats(api: ApiClient, shiftId: string): Promise<ShiftLiveStats> {
    return (await readLiveStats(api, shiftId)).stats
  },
}

/** `counted` are those of the `waiting` documents that the server has already: their answers were lost. */
export async function readLiveStats(
  api: ApiClient,
  shiftId: string,
  waiting: readonly string[] = [],
): Promise<{ stats: ShiftLiveStats; counted: string[] }> {
  const reply = firstOf(await api.rpc('shift_live_stats', { p_shift_id: shiftId, p_waiting: [...waiting] }))
  const { known, ...stats } = shiftLiveStats
    .extend({ known: z.array(z.string()).default([]) })
    .parse(reply ?? {})
  return { stats, counted: known }
}

/**
 * The server's shifts with what waits on this device, and which of that their sums hold already. `held` are those documents
 * that the server had before these rows are read.
 */
export async function readWithCounted(
  api: ApiClient,
  read: () => Promise<Shift[]>,
  tries = 3,
  held: readonly string[] = [],
): Promise<DeviceWork & { rows: Shift[]; counted: string[] }> {
  // First: what is posted meanwhile would be counted nowhere.
  const underway = documentsUnderway()
  const device = await readWaitingAndSent()
  const rows = await read()
  const counted = await countedOf(api, rows, device.work, underway.ids)
  // What was sent or came there meanwhile may be in these rows or not.
  const isSure = documentsUnderway().begun === underway.begun && counted.every((id) => held.includes(id))
  return isSure || tries === 1 ? { ...device, rows, counted } : readWithCounted(api, read, tries - 1, counted)
}

/** What waits here and is in the server's figures already. */
async function countedOf(
  api: ApiClient,
  rows: readonly Shift[],
  work: QueuedWork,
  underway: readonly string[],
): Promise<string[]> {
  const waiting = [...new Set([...work.sales, ...work.ops].map(({ id }) => id).concat(underway))]
  const asked = rows.find(isShiftOpen) ?? rows[0]
  if (waiting.length === 0 || !asked) return []
  return readLiveStats(api, asked.id, waiting).then(
    ({ counted }) => counted,
    (failure) => {
      // What this device knows is right then; these rows may count a sale that would be added again.
      if (isConnectivityError(failure)) throw failure
      return []
    },
  )
}

const posShift = z.object({
  id: z.string(),
  opened_at: z.string(),
  opening_balance: z.number().default(0),
  status: optionalText,
})
export type PosShiftRow = z.output<typeof posShift>

/** The till's own light look at the open shift. */
export const posShiftApi = {
  async current(api: ApiClient): Promise<PosShiftRow | null> {
    return posShift.safeParse(firstOf(await api.rpc('current_shift', {}))).data ?? null
  },
}
