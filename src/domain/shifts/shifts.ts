import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { optionalText } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { readQueuedWork } from './queued-figures.ts'
import { type Shift, type ShiftLiveStats, shift, shiftLiveStats } from './shift.ts'
import { type ListedShift, postedShifts, shiftsWithQueued } from './shift-list.ts'

const openShift = rpcObject('open_shift', shift, 'رد غير متوقع من الخادم عند فتح الوردية')

const firstOf = (reply: unknown): unknown => (Array.isArray(reply) ? reply[0] : reply)

/** Cash shifts. Opening and closing without a connection is in `use-shifts.ts`. */
export const shiftsApi = {
  /**
   * With what still waits on this device. While the server is out of reach an earlier list serves, `cached`; it fails
   * only when there is nothing at all to show.
   */
  async list(
    api: ApiClient,
    limit = 200,
    offset = 0,
    cached?: readonly ListedShift[],
  ): Promise<ListedShift[]> {
    const work = readQueuedWork()
    try {
      const reply = await api.rpc('shifts_list', { p_limit: limit, p_offset: offset })
      return shiftsWithQueued(validateRows(shift, Array.isArray(reply) ? reply : []), await work)
    } catch (error) {
      if (!isConnectivityError(error)) throw error
      const listed = shiftsWithQueued(postedShifts(cached ?? []), await work)
      if (listed.length === 0 && !cached) throw error
      return listed
    }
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
  ): Promise<Shift | null> {
    const reply = await api.rpc('close_shift', { p_shift_id: shiftId, p_closing: closing, p_notes: notes })
    return shift.safeParse(firstOf(reply)).data ?? null
  },

  async liveStats(api: ApiClient, shiftId: string): Promise<ShiftLiveStats> {
    return shiftLiveStats.parse(firstOf(await api.rpc('shift_live_stats', { p_shift_id: shiftId })) ?? {})
  },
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
