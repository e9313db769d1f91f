import type { ApiClient } from '#src/core/api-client.ts'
import { type CurrentShift, useAppStore } from '#src/core/app-store.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { forgetOpenShifts, keepShifts, readRunningShift } from './device-shifts.ts'
import { takeUpClosings } from './interrupted-closings.ts'
import { isShiftOpen, toCurrentShift } from './shift.ts'
import { renewShiftFigures } from './shift-figures.ts'
import { closedShiftId } from './shift-list.ts'
import { readWithCounted, shiftsApi } from './shifts.ts'

/** The running shift, as this device knows it: what the till sells into before the server has answered. */
export async function recallShift(): Promise<CurrentShift | null> {
  const { session, tenant } = useAppStore.getState()
  const userId = session?.user.id
  await takeUpClosings(tenant?.id ?? '').catch((failure) =>
    console.warn('The closings that were cut off could not be read', failure),
  )
  const shift = await readRunningShift(userId)
  if (useAppStore.getState().session?.user.id === userId) useAppStore.getState().setShift(shift)
  return shift
}

/**
 * Finds the shift that the signed-in user left open, before the till sells. What this user opened or closed without a
 * connection counts, although the server has not heard of it yet.
 */
export async function restoreCurrentShift(api: ApiClient): Promise<CurrentShift | null> {
  const userId = useAppStore.getState().session?.user.id
  const before = await readRunningShift(userId)
  try {
    const { rows, work, shifts, ...known } = await readWithCounted(api, async () => {
      const shift = await shiftsApi.current(api)
      return shift ? [shift] : []
    })
    const [running] = rows
    const { ops } = work
    // Opened or closed here while the server was being asked: its answer is older.
    if ((await readRunningShift(userId))?.id !== before?.id) return await restoreCurrentShift(api)
    if (running && isShiftOpen(running)) {
      await keepShifts([running], ops, known)
      const others = shifts.filter((id) => id !== running.id)
      if (userId) await forgetOpenShifts(userId, others, ops)
      // Closed at this very moment.
      if (before && !(await readRunningShift(userId))) return await recallShift()
      void renewShiftFigures(api, running.id)
      const isClosedHere = ops.some((op) => op.kind === 'shift_close' && closedShiftId(op) === running.id)
      if (!isClosedHere && useAppStore.getState().session?.user.id === userId) {
        const shift = toCurrentShift(running)
        useAppStore.getState().setShift(shift)
        return shift
      }
    } else if (userId) await forgetOpenShifts(userId, shifts, ops)
  } catch (error) {
    if (!isConnectivityError(error)) return useAppStore.getState().shift
  }
  return recallShift()
}
