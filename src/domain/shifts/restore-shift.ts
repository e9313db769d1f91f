import type { ApiClient } from '#src/core/api-client.ts'
import { type CurrentShift, readPersistedShift, useAppStore } from '#src/core/app-store.ts'
import { toNumber } from '#src/core/numbers.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { listPendingOutboxOps } from '#src/offline/outbox-counts.ts'
import { isShiftOpen, toCurrentShift } from './shift.ts'
import { closedShiftId } from './shift-list.ts'
import { shiftsApi } from './shifts.ts'

/**
 * Finds the shift that the signed-in user left open, before the till sells. What this user opened or closed without a
 * connection counts, although the server has not heard of it yet.
 */
export async function restoreCurrentShift(api: ApiClient): Promise<CurrentShift | null> {
  const { setShift } = useAppStore.getState()
  try {
    const [running, queued] = await Promise.all([shiftsApi.current(api), queuedShifts()])
    const isRunning = running && isShiftOpen(running) && !queued.closed.has(running.id)
    const shift = isRunning ? toCurrentShift(running) : queued.open
    setShift(shift)
    return shift
  } catch (error) {
    if (!isConnectivityError(error)) return useAppStore.getState().shift
    const { shift, session, tenant } = useAppStore.getState()
    if (shift) return shift
    const persisted = readPersistedShift(session, tenant)
    if (persisted) {
      useAppStore.setState({ shift: persisted })
      return persisted
    }
    const { open } = await queuedShifts()
    if (open) setShift(open)
    return open
  }
}

/** Closings that wait on this device, and the oldest opening of this user that has none. */
async function queuedShifts(): Promise<{ closed: ReadonlySet<string>; open: CurrentShift | null }> {
  const { session, tenant } = useAppStore.getState()
  const ops = await listPendingOutboxOps(tenant?.id)
  const closed = new Set(ops.filter((op) => op.kind === 'shift_close').map(closedShiftId))
  const opening = ops.find(
    ({ id, kind, userId, payload }) =>
      kind === 'shift_open' &&
      !closed.has(id) &&
      session !== null &&
      (userId ?? payload.user_id) === session.user.id,
  )
  const open = opening && {
    id: opening.id,
    openedAt: opening.createdAt,
    openingCash: toNumber(opening.payload.opening_balance as number),
  }
  return { closed, open: open ?? null }
}
