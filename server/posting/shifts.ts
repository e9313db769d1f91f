import type { Db } from '../database/connection.ts'
import { account, postEntry } from './ledger.ts'

/**
 * The shift that a document belongs to: the one it names, else the one its cashier had open at that moment. A shift
 * that is named before its own opening has arrived gets a placeholder, which the opening then fills.
 */
export async function shiftFor(
  db: Db,
  document: { shiftId: string | null; userId: string | null; at: string },
): Promise<string | null> {
  if (document.shiftId && document.userId) {
    await db.query(
      `insert into shifts (id, user_id, opened_at, is_placeholder) values ($1, $2, $3, true)
       on conflict (tenant_id, id) do nothing`,
      [document.shiftId, document.userId, document.at],
    )
    return document.shiftId
  }
  const open = await db.value<string>`
    select id from shifts
     where user_id = ${document.userId} and opened_at <= ${document.at}
       and (status = 'open' or closed_at >= ${document.at}) and not is_placeholder
     order by opened_at desc limit 1`
  return open ?? null
}

export interface ShiftFigures {
  total_sales: number
  total_refunds: number
  total_expenses: number
  cash_sales: number
  cash_refunds: number
  cash_customer_payments: number
  cash_supplier_payments: number
  expected_cash: number
}

/** The figures of a shift, from its documents and the money that changed hands in it. */
export async function shiftFigures(db: Db, shiftId: string): Promise<ShiftFigures | undefined> {
  return db.row<ShiftFigures>`
    with cash as (
      select coalesce(sum(amount) filter (where source_type in ('sale', 'void')), 0) as sales,
             coalesce(-sum(amount) filter (where source_type = 'refund'), 0) as refunds,
             coalesce(-sum(amount) filter (where source_type = 'expense'), 0) as expenses,
             coalesce(sum(amount) filter (where source_type in ('customer_payment', 'receipt_voucher')), 0) as received,
             coalesce(-sum(amount) filter (where source_type in ('supplier_payment', 'payment_voucher', 'salary',
               'employee_advance', 'other')), 0) as paid_out,
             coalesce(sum(amount), 0) as total
        from tenders where shift_id = ${shiftId} and method = 'cash'
    )
    select (select coalesce(sum(total), 0) from sales where shift_id = s.id and status = 'completed') as total_sales,
           (select coalesce(sum(total), 0) from refunds where shift_id = s.id) as total_refunds,
           (select coalesce(sum(amount), 0) from expenses where shift_id = s.id) as total_expenses,
           cash.sales as cash_sales, cash.refunds as cash_refunds, cash.received as cash_customer_payments,
           cash.paid_out as cash_supplier_payments, s.opening_balance + cash.total as expected_cash
      from shifts s cross join cash where s.id = ${shiftId}`
}

/** Writes the totals of a shift that ends, or of one that a late document has changed after its end. */
export async function settleShift(db: Db, shiftId: string): Promise<void> {
  const figures = await shiftFigures(db, shiftId)
  if (!figures) return
  const before = await db.row<{ closing_balance: number | null; difference: number | null; user_id: string }>`
    select closing_balance, difference, user_id from shifts where id = ${shiftId} for update`
  if (!before) return
  const shift = await db.row<{ difference: number | null }>`
    update shifts
       set total_sales = ${figures.total_sales}, total_refunds = ${figures.total_refunds},
           total_expenses = ${figures.total_expenses}, expected_balance = ${figures.expected_cash},
           difference = closing_balance - ${figures.expected_cash}::numeric
     where id = ${shiftId}
    returning difference`
  // Only what has changed since the last time is booked, so that the entries always add up to the difference.
  const change = Math.round(((shift?.difference ?? 0) - (before.difference ?? 0)) * 10_000) / 10_000
  if (change === 0) return
  await postEntry(db, {
    sourceType: 'shift_difference',
    sourceId: shiftId,
    description: change < 0 ? 'عجز وردية' : 'زيادة وردية',
    journalType: 'cash',
    userId: before.user_id,
    lines: [
      { account: account.cash, debit: change },
      { account: change < 0 ? account.operatingExpenses : account.otherRevenue, balances: true },
    ],
  })
}

/** A closed shift that a late document has touched gets its totals and its difference corrected. */
export async function correctClosedShift(db: Db, shiftId: string | null): Promise<void> {
  if (!shiftId) return
  const closed = await db.value<boolean>`select status = 'closed' from shifts where id = ${shiftId}`
  if (closed) await settleShift(db, shiftId)
}
