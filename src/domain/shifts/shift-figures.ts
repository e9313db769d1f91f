import type { ApiClient } from '#src/core/api-client.ts'
import {
  documentsUnderway,
  keepFigures,
  knowsCash,
  localShiftStats,
  readWaitingAndSent,
} from './device-shifts.ts'
import { type QueuedWork, shiftStatsWithQueues, withoutDocuments } from './queued-figures.ts'
import type { ShiftFigures, ShiftLiveStats } from './shift.ts'
import type { ListedShift } from './shift-list.ts'
import { readLiveStats } from './shifts.ts'

/** The server's figures of this moment, with what waits here and isn't in them. They stay on the device for later. */
async function liveFigures(
  api: ApiClient,
  shiftId: string,
  tries = 3,
): Promise<{ stats: ShiftLiveStats; work: QueuedWork }> {
  const underway = documentsUnderway()
  const { work, sent } = await readWaitingAndSent()
  const waiting = [...work.sales, ...work.ops].map(({ id }) => id)
  const { stats, counted } = await readLiveStats(api, shiftId, [...new Set([...waiting, ...underway.ids])])
  // What was sent meanwhile may be in these figures or not.
  if (documentsUnderway().begun !== underway.begun && tries > 1) return liveFigures(api, shiftId, tries - 1)
  await keepFigures(shiftId, stats, { sent, counted })
  return { stats, work: withoutDocuments(work, counted) }
}

/**
 * What should be in the drawer at this moment, or should have been at its end. The shift can be counted without the server,
 * too; null is a closed one of which this device knows only the sums.
 */
export async function readShiftFigures(
  api: ApiClient,
  shift: ListedShift,
  online: boolean,
): Promise<ShiftFigures | null> {
  const live = online ? await liveFigures(api, shift.id).catch(() => null) : null
  if (!live && !(await knowsCash(shift))) return null
  if (!live) return { ...(await localShiftStats(shift)), isComplete: false }
  const { stats, work } = live
  return { ...shiftStatsWithQueues(shift, work.sales, work.ops, stats), isComplete: true }
}

/** For the time when the line is gone. Never fails. */
export async function renewShiftFigures(api: ApiClient, shiftId: string | undefined): Promise<void> {
  if (!shiftId) return
  await liveFigures(api.behind, shiftId).catch((failure) =>
    console.warn('The figures of the shift were not renewed', failure),
  )
}
