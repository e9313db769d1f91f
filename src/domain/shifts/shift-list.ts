/*
 * Merges the server's shift rows with the work queued on this device. A queued opening that the
 * server doesn't list becomes a row of its own. Then each row that is open or has a queued closing
 * gets its sums from the queued sales and documents on top of its own, and a closing turns it into
 * a closed one. The given rows stay untouched.
 */
import type { OutboxOp } from '#src/offline/outbox-op.ts'
import { type QueuedWork, shiftStatsWithQueues } from './queued-figures.ts'
import { cashDifference, isShiftOpen, noCash, type Shift } from './shift.ts'

const text = (value: unknown) => (typeof value === 'string' && value !== '' ? value : null)
const amountOrNull = (value: unknown) => {
  // Number(null) is 0, which would turn a drawer that nobody counted into one counted as empty.
  const number = value === null || value === undefined ? Number.NaN : Number(value)
  return Number.isFinite(number) ? number : null
}

/** The shift that a queued closing is for. */
export const closedShiftId = ({ payload, shiftId }: OutboxOp): string =>
  text(payload.shift_id) ?? shiftId ?? ''

/** A shift as lists show it, with what still waits on this device. */
export type ListedShift = Shift & {
  /** The server's own row behind changed figures; null when it has none yet. */
  posted?: Shift | null
}

/** The server's shifts, with the openings and closings that it has not heard of yet; the newest of those first. */
export function shiftsWithQueued(rows: readonly Shift[], work: QueuedWork): ListedShift[] {
  const closings = new Map(
    work.ops.filter((op) => op.kind === 'shift_close').map((op) => [closedShiftId(op), op] as const),
  )
  const known = new Set(rows.map((row) => row.id))
  // An opening's id becomes the shift's id, so one that the server already lists would show twice
  // without this check.
  const opened = work.ops
    .filter((op) => op.kind === 'shift_open' && !known.has(op.id))
    .map(openedShift)
    .sort((a, b) => Date.parse(b.opened_at) - Date.parse(a.opened_at))
  return [...opened, ...rows].map((row) => {
    const closing = closings.get(row.id)
    if (!closing && !isShiftOpen(row)) return row
    return { ...withQueuedFigures(row, closing, work), posted: known.has(row.id) ? row : null }
  })
}

function withQueuedFigures(row: Shift, closing: OutboxOp | undefined, work: QueuedWork): Shift {
  // Documents that name no shift are matched by cashier and time, so the sums need this end: a
  // later sale stays out.
  const closedAt = closing ? (text(closing.payload.closed_at) ?? closing.createdAt) : row.closed_at
  const stats = shiftStatsWithQueues({ ...row, closed_at: closedAt }, work.sales, work.ops)
  const open = {
    ...row,
    total_sales: stats.total_sales,
    total_expenses: stats.total_expenses,
    expected_balance: stats.expected_cash,
  }
  if (!closing) return open
  const counted = amountOrNull(closing.payload.closing_balance)
  return {
    ...open,
    status: 'closed',
    closed_at: closedAt,
    closing_balance: counted,
    actual_balance: counted,
    difference: counted === null ? null : cashDifference(counted, stats.expected_cash),
    notes: text(closing.payload.notes) ?? row.notes,
  }
}

/**
 * With no expected balance, the sum starts from the opening: 100 and a queued cash sale of 50 make
 * 150, and a count of 145 gives −5.
 */
function openedShift({ id, userId, actorName, payload, createdAt }: OutboxOp): Shift {
  return {
    id,
    user_id: userId ?? text(payload.user_id),
    user_name: actorName ?? text(payload.user_name),
    opening_balance: amountOrNull(payload.opening_balance) ?? 0,
    closing_balance: null,
    total_sales: 0,
    total_refunds: 0,
    total_expenses: 0,
    expected_balance: null,
    actual_balance: null,
    difference: null,
    ...noCash,
    status: 'open',
    opened_at: createdAt,
    closed_at: null,
    notes: null,
  }
}
