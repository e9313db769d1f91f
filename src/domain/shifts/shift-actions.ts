import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { sessionDisplayName } from '#src/core/session.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { journal, keepOnScreen } from '#src/offline/journal.ts'
import { enqueueOutboxOp, flushOutbox, newOutboxOp, putOutboxOp } from '#src/offline/outbox.ts'
import { toast } from '#src/ui/toast.tsx'
import { endShift, hasWaitingWork, keepShift, localShiftStats, readRunningShift } from './device-shifts.ts'
import { closingEntry } from './interrupted-closings.ts'
import { cashDifference, isShiftOpen, noCash, type Shift, toCurrentShift } from './shift.ts'
import type { ListedShift } from './shift-list.ts'
import { shiftsApi } from './shifts.ts'

/** Answers what the server did; undefined when it is out of reach and the device has to do it. */
async function online<T>(call: () => Promise<T>): Promise<{ answer: T } | undefined> {
  if (!useAppStore.getState().online) return undefined
  try {
    return { answer: await call() }
  } catch (error) {
    if (isConnectivityError(error)) return undefined
    throw error
  }
}

/** The opening that the server may have heard of without our knowing: pressed again, it is still the same one. */
let unanswered: { id: string; userId: string | null } | null = null

const alreadyOpen = 'لديك وردية مفتوحة بالفعل — أغلقها أولاً'

/** Answers the server's shift, or one with `posted` null that waits on this device. */
export async function openShift(api: ApiClient, opening: number): Promise<ListedShift> {
  const userId = useAppStore.getState().session?.user.id ?? null
  if (unanswered?.userId !== userId) unanswered = null
  unanswered ??= { id: newId(), userId }
  const { id } = unanswered
  const posted = await online(async () => {
    // The last shift may have been closed without a connection, and the server would still take it for open.
    await flushOutbox(api, useAppStore.getState().tenant?.id ?? '')
    return shiftsApi.open(api, id, opening)
  })
  if (posted) {
    unanswered = null
    // Somebody has closed it before its answer was known.
    if (!isShiftOpen(posted.answer)) return openShift(api, opening)
    await keepShift(posted.answer)
    useAppStore.getState().setShift(toCurrentShift(posted.answer))
    return posted.answer
  }
  const { session, setShift } = useAppStore.getState()
  const running = await readRunningShift(userId ?? undefined)
  if (running) {
    setShift(running)
    throw new ApiError(alreadyOpen, 409, 'shift_open')
  }
  const shift: ListedShift = {
    id,
    user_id: userId,
    user_name: session && sessionDisplayName(session),
    opening_balance: opening,
    closing_balance: null,
    total_sales: 0,
    total_refunds: 0,
    total_expenses: 0,
    expected_balance: opening,
    actual_balance: null,
    difference: null,
    ...noCash,
    status: 'open',
    opened_at: presentTime().toISOString(),
    closed_at: null,
    notes: null,
    posted: null,
  }
  const { offlineRef } = await enqueueOutboxOp({
    id: shift.id,
    kind: 'shift_open',
    refPrefix: 'SHF',
    payload: { opening_balance: opening, user_id: shift.user_id, user_name: shift.user_name },
    shiftId: shift.id,
    createdAt: shift.opened_at,
  })
  unanswered = null
  await keepShift(shift)
  setShift(toCurrentShift(shift))
  toast.info(`تم فتح الوردية محلياً بلا إنترنت (${offlineRef}) — ستُربط مبيعاتك بها وتُزامَن تلقائياً`)
  return shift
}

export type ShiftClosing = {
  shift: Shift
  /** The cash that was counted; null when nobody counted. */
  closing: number | null
  notes: string | null
}

/**
 * Null when the shift is closed but its figures could not be read. One that was closed before answers with the count that
 * stands. Whoever calls this shows the outcome at once.
 */
export async function closeShift(
  api: ApiClient,
  { shift, closing, notes }: ShiftClosing,
): Promise<Shift | null> {
  const closedAt = presentTime().toISOString()
  const ended = { closed_at: closedAt, closing_balance: closing, notes: notes ?? shift.notes ?? null }
  // A device that can keep nothing closes online.
  const { op, obstacle } = await newOutboxOp({
    kind: 'shift_close',
    refPrefix: 'SHC',
    payload: { shift_id: shift.id, closing_balance: closing, notes, closed_at: closedAt },
    shiftId: shift.id,
    createdAt: closedAt,
  }).then(
    (made) => ({ op: made, obstacle: null }),
    (failure: unknown) => ({ op: null, obstacle: failure }),
  )
  const entry = op && closingEntry(op)
  if (entry) {
    keepOnScreen(entry.id)
    await journal.write(entry)
  }
  let posted: { answer: Shift | null } | undefined
  // What still waits here has to arrive before the drawer is counted, and its opening before it can be closed at all.
  const mustWait = op !== null && (await hasWaitingWork(shift))
  try {
    posted = mustWait
      ? undefined
      : await online(() => shiftsApi.close(api, shift.id, closing, notes, closedAt))
  } catch (error) {
    if (entry) await journal.drop(entry).catch(() => undefined) // The next start sends it again, and hears the same.
    throw error
  }
  if (posted) {
    if (entry) journal.readSoon(entry)
    await (posted.answer ? keepShift(posted.answer) : endShift(shift, ended))
    leaveShift(shift.id)
    return posted.answer
  }
  if (!op) throw obstacle
  const stats = await localShiftStats(shift)
  await putOutboxOp(op)
  if (entry) journal.readSoon(entry)
  await endShift(shift, ended)
  leaveShift(shift.id)
  if (mustWait && useAppStore.getState().online) void postWaiting(api)
  toast.info(`تم إغلاق الوردية محلياً (${op.offlineRef}) — سيُرحَّل الإغلاق بعد مزامنة كافة مبيعات الوردية`)
  return {
    ...shift,
    status: 'closed',
    closed_at: closedAt,
    closing_balance: closing,
    actual_balance: closing,
    total_sales: stats.total_sales,
    total_refunds: stats.total_refunds,
    total_expenses: stats.total_expenses,
    expected_balance: stats.expected_cash,
    difference: closing === null ? null : cashDifference(closing, stats.expected_cash),
    notes: notes ?? shift.notes,
  }
}

/** The sales of the shift, then its closing. */
async function postWaiting(api: ApiClient): Promise<void> {
  const engine = getSyncEngine()
  try {
    await engine?.queue.flush(true)
    await flushOutbox(api, engine?.tenantId ?? '')
  } catch (failure) {
    console.warn('The closing waits for the next connection', failure)
  }
}

function leaveShift(shiftId: string): void {
  const { shift, setShift } = useAppStore.getState()
  if (shift?.id === shiftId) setShift(null)
}
