import { type Activity, recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { invoiceMark } from '../books/numbers.ts'

/**
 * Money that no counted drawer answers for. Each case leaves a line of its own in the activity log; those who manage get
 * one notice for a person's day, which grows with it.
 */

/** Whoever manages the store does not hear of their own: `merchant_notifications` in `server/access.ts` says so. */
export const looseCashKinds = { own: 'loose_cash', claimed: 'claimed_cash' }

/** What a sale brings of it, as lines for the log. */
export async function looseCashOfSale(
  db: Db,
  sale: {
    userId: string
    /** The sale only says that it was this person's. */
    isClaimed: boolean
    shiftId: string | null
    cash: number
    /** Paid by nobody, and owed by nobody. */
    unpaid: number
  },
): Promise<Activity[]> {
  const { userId, isClaimed } = sale
  const unpaid = Math.max(0, sale.unpaid)
  const cash = sale.shiftId === null ? Math.max(0, sale.cash) : 0
  if (cash + unpaid <= 0 || (unpaid <= 0 && !(await opensShifts(db)))) return []
  await tellOfLooseCash(db, { userId, isClaimed, amount: cash + unpaid })
  const line = (action: Activity['action'], amount: number): Activity[] =>
    amount > 0 ? [{ action, details: `${invoiceMark} — ${amount}` }] : []
  return [...line('cash_without_shift', cash), ...line('sale_underpaid', unpaid)]
}

/** Cash that somebody brings to a cashier who has no drawer open: a payment, a receipt, or a sale that has its number. */
export async function recordLooseCash(
  db: Db,
  {
    userId,
    amount,
    documentId,
    sourceType,
    invoice = null,
  }: { userId: string; amount: number; documentId: string; sourceType: string; invoice?: string | null },
): Promise<void> {
  if (amount <= 0 || !(await opensShifts(db))) return
  await tellOfLooseCash(db, { userId, amount })
  await recordActivity(db, {
    action: 'cash_without_shift',
    entityType: sourceType === 'receipt_voucher' ? 'voucher' : sourceType,
    entityId: documentId,
    details: invoice ? `${invoice} — ${amount}` : String(amount),
  })
}

/** In a shop without drawers there is nothing to compare. */
const opensShifts = (db: Db) =>
  db.value<boolean>`
    select exists (select from shifts where opened_at > app.now() - interval '30 days' and not is_placeholder)`

/** Until it comes to more than small change nobody is shown it. */
export async function tellOfLooseCash(
  db: Db,
  { userId, amount, isClaimed = false }: { userId: string; amount: number; isClaimed?: boolean },
): Promise<void> {
  const kind = isClaimed ? looseCashKinds.claimed : looseCashKinds.own
  await db.rows`
    insert into merchant_notifications as known (kind, severity, title, body, about, day, amount)
    select ${kind}, 'warning', 'نقد لم يُعدّ في أي درج', display_name || ': ' || app.money(${amount}::numeric), user_id, app.today(), ${amount}::numeric
      from staff where user_id = ${userId} and exists (select from shifts where opened_at > app.now() - interval '30 days')
    on conflict (tenant_id, kind, about, day) where about is not null do update
      set amount = known.amount + excluded.amount,
          body = (select display_name from staff where user_id = known.about) || ': ' || app.money(known.amount + excluded.amount)`
}
