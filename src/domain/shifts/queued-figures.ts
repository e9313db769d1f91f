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
  cash_sales: 0,
  cash_refunds: 0,
  cash_customer_payments: 0,
  cash_supplier_payments: 0,
  expected_cash: expectedCash(shift),
})

/** The server's figures, as far as it knows them, with what still waits on this device. */
export function shiftStatsWithQueues(
  shift: Shift,
  sales: readonly QueuedSale[],
  ops: readonly OutboxOp[],
  base: ShiftLiveStats = baseShiftStats(shift),
): ShiftLiveStats {
  const sum = { sales: 0, cashSales: 0, expenses: 0, cashExpenses: 0, received: 0, paidOut: 0 }
  for (const queued of sales) {
    if (queued.status === 'synced') continue
    const { sale } = queued
    const owner = {
      shiftId: queued.shiftId ?? textOrNull(sale.shift_id),
      userId: queued.userId,
      at: queued.createdAt,
    }
    if (!belongsTo(shift, owner)) continue
    sum.sales += amount(sale.total)
    sum.cashSales += cashOf(sale)
  }
  for (const { status, kind, payload, shiftId, userId, createdAt } of ops) {
    const owner = { shiftId, userId: userId ?? textOrNull(payload.user_id), at: createdAt }
    if ((status as string) === 'synced' || !belongsTo(shift, owner)) continue
    const value = amount(payload.amount)
    const isCash = (method: unknown) => (method ?? 'cash') === 'cash'
    if (kind === 'expense_create') {
      sum.expenses += value
      if (isCash(payload.payment_method)) sum.cashExpenses += value
    } else if (kind === 'customer_payment' && isCash(payload.payment_method)) {
      sum.received += value
    } else if (kind === 'voucher_create' && isCash(payload.method)) {
      if (payload.type === 'receipt') sum.received += value
      if (payload.type === 'payment') sum.paidOut += value
    }
  }
  return {
    total_sales: base.total_sales + sum.sales,
    total_refunds: base.total_refunds,
    total_expenses: base.total_expenses + sum.expenses,
    cash_sales: base.cash_sales + sum.cashSales,
    cash_refunds: base.cash_refunds,
    cash_customer_payments: base.cash_customer_payments + sum.received,
    cash_supplier_payments: base.cash_supplier_payments + sum.paidOut,
    expected_cash: base.expected_cash + sum.cashSales - sum.cashExpenses + sum.received - sum.paidOut,
  }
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
