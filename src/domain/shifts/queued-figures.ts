import { useAppStore } from '#src/core/app-store.ts'
import { toNumber } from '#src/core/numbers.ts'
import type { QueuedSale } from '#src/core/sync-status.ts'
import { isOfflineDbAvailable, openOfflineDb } from '#src/offline/database.ts'
import { byTime, type OutboxOp } from '#src/offline/outbox-op.ts'
import { type PaidSale, saleTenders } from '../sales/sale-tenders.ts'
import { expectedCash, type Shift, type ShiftLiveStats } from './shift.ts'

/** What one document has changed in a drawer. */
export type Moved = { id: string; changes: Partial<ShiftLiveStats> }

/** What still waits on this device; the documents oldest first. */
export type QueuedWork = { sales: readonly QueuedSale[]; ops: readonly OutboxOp[] }

const noWork: QueuedWork = { sales: [], ops: [] }

/** Without those that the server has already. The openings and closings stay: they say how a shift stands. */
export const withoutDocuments = ({ sales, ops }: QueuedWork, ids: readonly string[]): QueuedWork => ({
  sales: sales.filter(({ id }) => !ids.includes(id)),
  ops: ops.filter(({ id }) => !ids.includes(id)),
})

export const baseShiftStats = (shift: Shift): ShiftLiveStats => ({
  total_sales: shift.total_sales,
  total_refunds: shift.total_refunds,
  total_expenses: shift.total_expenses,
  cash_sales: shift.cash_sales,
  cash_refunds: shift.cash_refunds,
  cash_customer_payments: shift.cash_customer_payments,
  cash_supplier_payments: shift.cash_supplier_payments,
  expected_cash: expectedCash(shift),
})

/** Figures with what documents have changed since. */
export function withChanges(
  figures: ShiftLiveStats,
  changes: readonly Partial<ShiftLiveStats>[],
): ShiftLiveStats {
  const sums = { ...figures }
  for (const change of changes) {
    for (const name of Object.keys(change) as (keyof ShiftLiveStats)[]) sums[name] += change[name] ?? 0
  }
  return sums
}

/** The server's figures, as far as it knows them, with what still waits on this device. */
export const shiftStatsWithQueues = (
  shift: Shift,
  sales: readonly QueuedSale[],
  ops: readonly OutboxOp[],
  base: ShiftLiveStats = baseShiftStats(shift),
): ShiftLiveStats =>
  withChanges(
    base,
    movedIn(shift, sales, ops).map(({ changes }) => changes),
  )

/** What waits here and has changed this drawer. */
export function movedIn(shift: Shift, sales: readonly QueuedSale[], ops: readonly OutboxOp[]): Moved[] {
  const bySales = sales.flatMap((queued) => {
    const { id, sale, userId, createdAt: at } = queued
    const owner = { shiftId: queued.shiftId ?? textOrNull(sale.shift_id), userId, at }
    return queued.status !== 'synced' && belongsTo(shift, owner) ? movedBySale(id, sale) : []
  })
  const byOthers = ops.flatMap((op) => {
    const { shiftId, payload, createdAt: at } = op
    const owner = { shiftId, userId: op.userId ?? textOrNull(payload.user_id), at }
    return (op.status as string) !== 'synced' && belongsTo(shift, owner) ? movedByDocument(op) : []
  })
  return [...bySales, ...byOthers]
}

/** By the shift that a document names, else by its cashier and its time. */
function belongsTo(
  shift: Shift,
  { shiftId, userId, at }: { shiftId: string | null; userId: string | null; at: string },
): boolean {
  if (shiftId) return shiftId === shift.id
  if (!shift.user_id || userId !== shift.user_id) return false
  const time = Date.parse(at)
  return time >= Date.parse(shift.opened_at) && !(shift.closed_at && time > Date.parse(shift.closed_at))
}

/** What a posted sale has changed in its drawer. */
export function movedBySale(id: string, sale: Record<string, unknown>): Moved {
  const cash = cashOf(sale)
  return { id, changes: { total_sales: amount(sale.total), cash_sales: cash, expected_cash: cash } }
}

/** The same for what isn't a sale: an expense, a payment, a voucher. */
export function movedByDocument({ id, kind, payload }: Pick<OutboxOp, 'id' | 'kind' | 'payload'>): Moved {
  const value = amount(payload.amount)
  const cash = (method: unknown) => ((method ?? 'cash') === 'cash' ? value : 0)
  const received = (sum: number) => ({ cash_customer_payments: sum, expected_cash: sum })
  const paidOut = (sum: number) => ({ cash_supplier_payments: sum, expected_cash: -sum })
  const changes =
    kind === 'expense_create'
      ? { total_expenses: value, expected_cash: -cash(payload.payment_method) }
      : kind === 'customer_payment'
        ? received(cash(payload.payment_method))
        : kind === 'voucher_create' && payload.type === 'receipt'
          ? received(cash(payload.method))
          : kind === 'voucher_create' && payload.type === 'payment'
            ? paidOut(cash(payload.method))
            : {}
  return { id, changes }
}

/** What the server will count into the drawer: no share of another party, nothing that is still owed. */
function cashOf(sale: Record<string, unknown>): number {
  const total = amount(sale.total)
  const paid: PaidSale = {
    total,
    paid: sale.paid === undefined ? total : amount(sale.paid),
    credit_party_amount: amount(sale.credit_party_amount),
    payment_method: (sale.payment_method ?? 'cash') as PaidSale['payment_method'],
    payment_details: (sale.payment_details ?? null) as PaidSale['payment_details'],
  }
  const { decimals } = useAppStore.getState().currency
  return saleTenders(paid, decimals).reduce(
    (cash, tender) => cash + (tender.method === 'cash' ? tender.amount : 0),
    0,
  )
}

const amount = (value: unknown) => toNumber(value as number)
const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

/** Everything that waits for the store; nothing when it cannot be read. */
export async function readQueuedWork(tenantId = useAppStore.getState().tenant?.id): Promise<QueuedWork> {
  if (!tenantId || !isOfflineDbAvailable()) return noWork
  try {
    const db = await openOfflineDb()
    // Sales that have been posted stay for a week, and the server counts them.
    const waiting = ['pending', 'posting', 'failed'].map((status) => [tenantId, status])
    const [sales, ops] = await Promise.all([
      db.sale_queue.where('[tenantId+status]').anyOf(waiting).toArray(),
      db.ops_queue.where('tenantId').equals(tenantId).toArray(),
    ])
    return { sales, ops: ops.sort(byTime) }
  } catch (failure) {
    console.warn('The queued documents could not be read', failure)
    return noWork
  }
}
