import { round4 } from '#src/core/rounding.ts'
import { recordActivity } from '../../activity.ts'
import { toleratedMs } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { account, firstOpenDay, postEntry } from '../books/ledger.ts'
import { tellOfLooseCash } from './loose-cash.ts'
import { followShortage } from './shortages.ts'
import { type Made, type MovedTender, moneyAccounts, moveTenders, type TillShift } from './tenders.ts'

/** Two clocks a few minutes apart must not lose the drawer. */
export const clockTolerance = '10 minutes'

/**
 * When the money of a till's document changed hands. Of what has waited there the till says how far its clock is off; one that
 * can't tell may be ten minutes ahead, and what it names is believed to have been in that drawer.
 */
export function madeAtTill(till: TillShift, at: string, hasWaited: boolean): Made {
  if (!hasWaited) return { tillAt: at, waitedSince: null }
  const behind = till.clock_behind ?? (till.shift_id ? -toleratedMs : 0)
  return { tillAt: at, waitedSince: byServerClock(at, behind) }
}

/** What a till dated by a clock that is `behind` by so many milliseconds. Nothing was made after it arrived. */
export const byServerClock = (at: string, behind: number): string =>
  new Date(Math.min(Date.parse(at) + behind, Date.now())).toISOString()

/**
 * The shift whose drawer took the money of a document: the one that its till names, as long as it is its cashier's own and
 * open. A till names the drawer that it has, whatever its clock shows. A closed one has been counted, and holds what was made
 * before that: `app.was_in_count`. Whatever else comes lies in the one that its cashier had open by then, or in none.
 *
 * One that a sale names before its own opening has arrived gets a placeholder, which the opening then fills. Money never
 * counts in somebody else's drawer, whatever the document says.
 *
 * The shift can't be closed before this posting has ended: what it brings would be missing in the expected cash.
 */
export async function shiftFor(
  db: Db,
  document: {
    userId: string | null
    at: string
    till?: TillShift | undefined
    made: Made
    /** It may arrive before the opening of its shift. */
    isSale?: boolean
  },
): Promise<string | null> {
  const { userId, at, till, made, isSale = false } = document
  const shiftId = till?.shift_id
  const hasWaited = made.waitedSince !== null
  const isEarly = isSale && hasWaited
  if (shiftId && userId) {
    // One that is closed already gets corrected, by one posting at a time.
    const named =
      (await db.row<{ user_id: string; takes: boolean }>`
        select user_id, true as takes from shifts
         where id = ${shiftId} and status = 'open' and (${hasWaited} or not is_placeholder) for share`) ??
      (await db.row<{ user_id: string; takes: boolean }>`
        select user_id, app.was_in_count(s, current_setting('vantu.device', true), ${hasWaited ? null : made.tillAt},
                 coalesce(${made.waitedSince}::timestamptz, app.clock())) as takes
          from shifts s where id = ${shiftId} and status = 'closed' for update`)
    if (!named && isEarly) {
      await db.query(
        `insert into shifts (id, user_id, opened_at, is_placeholder) values ($1, $2, $3, true)
         on conflict (tenant_id, id) do nothing`,
        [shiftId, userId, at],
      )
    }
    if (named ? named.user_id === userId && named.takes : isEarly) return shiftId
  }
  const isExact = hasWaited && (shiftId === null || typeof till?.clock_behind === 'number')
  return shiftAt(db, { userId, at, made, isExact })
}

/** The shift that somebody had open when money changed hands, or null. */
export async function shiftAt(
  db: Db,
  document: {
    userId: string | null
    at: string
    made: Made
    /**
     * A shift that was opened minutes later has begun with this money: it was in no drawer that its till knew, or that can tell
     * when it was made.
     */
    isExact: boolean
    /** Its count has not found the money. */
    besides?: string
  },
): Promise<string | null> {
  const { userId, at, made, isExact, besides = null } = document
  const isNow = made.waitedSince === null
  const latest = isNow ? 'infinity' : isExact ? made.waitedSince : at
  const tolerance = isExact ? '0' : clockTolerance
  // An opening that arrives at this moment from another till ends first, or finds this money outside.
  const opened = db.row`select pg_advisory_xact_lock_shared(hashtextextended(${userId}, 1))`
  const found = db.value<string>`
    select id from shifts s
     where user_id = ${userId} and id is distinct from ${besides} and not is_placeholder
       and opened_at <= ${latest}::timestamptz + ${tolerance}::interval
       and (status = 'open'
            or ${!isNow} and app.was_in_count(s, case when ${made.tillAt !== null} then current_setting('vantu.device', true) end,
                               ${made.tillAt}, ${made.waitedSince}))
     order by opened_at <= ${latest} desc, opened_at desc limit 1 for share`
  const [, shift] = await Promise.all([opened, found])
  return shift ?? null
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
  /** Those of the documents asked about that the books hold at the very moment of these figures. */
  known: string[]
}

/** The figures of a shift, from its documents and the money that changed hands in it. */
export async function shiftFigures(
  db: Db,
  shiftId: string,
  documents: readonly string[] = [],
): Promise<ShiftFigures | undefined> {
  return db.row<ShiftFigures>`
    with money as (
      select coalesce(sum(amount) filter (where method = 'cash' and source_type in ('sale', 'void')), 0) as sales,
             coalesce(-sum(amount) filter (where method = 'cash' and source_type = 'refund'), 0) as refunds,
             coalesce(-sum(amount) filter (where source_type = 'expense'), 0) as expenses,
             coalesce(sum(amount) filter (where method = 'cash' and source_type in ('customer_payment', 'receipt_voucher')), 0)
               as received,
             coalesce(-sum(amount) filter (where method = 'cash' and source_type in ('supplier_payment', 'payment_voucher',
               'salary', 'employee_advance', 'other')), 0) as paid_out,
             coalesce(sum(amount) filter (where method = 'cash'), 0) as cash
        from tenders where shift_id = ${shiftId}
    )
    select (select coalesce(sum(total), 0) from sales where shift_id = s.id and status = 'completed') as total_sales,
           (select coalesce(sum(total), 0) from refunds where shift_id = s.id) as total_refunds,
           money.expenses as total_expenses, money.sales as cash_sales, money.refunds as cash_refunds,
           money.received as cash_customer_payments, money.paid_out as cash_supplier_payments,
           s.opening_balance + money.cash as expected_cash,
           (select coalesce(array_agg(id), '{}') from unnest(${documents}::uuid[]) id
             where exists (select from sales where sales.id = id.id)
                or exists (select from tenders where source_id = id.id)) as known
      from shifts s cross join money where s.id = ${shiftId}`
}

/** Writes the totals of a shift that ends, or of one that a late document has changed after its end. */
export async function settleShift(db: Db, shiftId: string): Promise<{ isShorter: boolean }> {
  // Locked before it is counted: another late document may be correcting it at this moment.
  const before = await db.row<{
    difference: number | null
    expected_balance: number | null
    user_id: string
  }>`
    select difference, expected_balance, user_id from shifts where id = ${shiftId} for update`
  const others = await explainDifference(db, shiftId)
  const figures = before && (await shiftFigures(db, shiftId))
  if (!figures) return { isShorter: false }
  const shift = await db.row<{ difference: number | null; is_counted: boolean }>`
    update shifts
       set total_sales = ${figures.total_sales}, total_refunds = ${figures.total_refunds},
           total_expenses = ${figures.total_expenses}, expected_balance = ${figures.expected_cash},
           difference = closing_balance - ${figures.expected_cash}::numeric
     where id = ${shiftId}
    returning difference, closing_balance is not null as is_counted`
  if (!shift?.is_counted) {
    const amount = round4(figures.expected_cash - (before.expected_balance ?? 0))
    if (amount > 0) await tellOfLooseCash(db, { userId: before.user_id, amount })
  }
  await bookDifference(
    db,
    { id: shiftId, userId: before.user_id },
    before.difference ?? 0,
    shift?.difference ?? 0,
  )
  await followShortage(db, shiftId)
  for (const other of others) await correctClosedShift(db, other)
  return { isShorter: (shift?.difference ?? 0) < (before.difference ?? 0) }
}

/**
 * What was deleted after a count came back into another drawer (`unbookMoney`), but for money that never moved: that leaves the
 * counted one, whose difference it explains. An expense that nobody paid out is a surplus, a receipt that nobody took in a
 * shortage. Asked anew whenever a late document changes the difference; answers the other drawers that this has changed.
 */
async function explainDifference(db: Db, shiftId: string): Promise<string[]> {
  const deleted = await db.rows<{
    sourceType: string
    sourceId: string
    account: string
    /** As it was counted, and what has left that drawer since. */
    amount: number
    withdrawn: number
    userId: string | null
    at: string
    difference: number
  }>`
    with counted as (
      select s, closing_balance - opening_balance
               - (select coalesce(sum(amount), 0) from tenders where shift_id = ${shiftId} and method = 'cash') as difference
        from shifts s where id = ${shiftId} and status = 'closed' and closing_balance is not null
    ), documents as (
      select t.*, app.was_in_count(s, device, coalesce(unnamed_at, case when made_at is null then created_at end), made_at)
               as is_counted
        from counted cross join (
          select distinct source_id as id from tenders
           where shift_id = ${shiftId} and method = 'cash' and source_type not in ('sale', 'refund', 'void')) d
        cross join lateral (select * from tenders where source_id = d.id and method = 'cash' offset 0) t
    ), recorded as (
      select source_type, source_id, account_code, sum(amount) filter (where is_counted) as amount,
             coalesce(sum(amount) filter (where not is_counted), 0) as withdrawn
        from documents where shift_id = ${shiftId}
       group by source_type, source_id, account_code
    )
    select source_type as "sourceType", source_id as "sourceId", account_code as account, amount, withdrawn, "userId", at, difference
      from counted cross join recorded r cross join lateral (
        select (array_agg(user_id order by created_at) filter (where not is_counted))[1] as "userId",
               min(created_at) filter (where not is_counted) as at, sum(t.amount) as left_of_it,
               sum(t.amount) filter (where is_counted) as before
          from documents t where t.source_id = r.source_id) d
     where r.amount <> 0 and before = r.amount and left_of_it = 0 order by at, source_id`
  let open = deleted.reduce((sum, { withdrawn }) => sum + withdrawn, deleted[0]?.difference ?? 0)
  const moved: MovedTender[] = []
  for (const { userId, at, amount, withdrawn, difference: _, ...document } of deleted) {
    const sign = Math.sign(amount)
    const neverMoved = -sign * Math.max(0, Math.min(Math.abs(amount), -sign * open))
    open -= neverMoved
    const part = round4(neverMoved - withdrawn)
    if (part === 0) continue
    const drawer = await shiftAt(db, {
      userId,
      at,
      made: { tillAt: null, waitedSince: at },
      isExact: true,
    })
    const cash = { ...document, userId, method: 'cash' } as const
    moved.push({ ...cash, shiftId, amount: part }, { ...cash, shiftId: drawer, amount: -part })
  }
  if (moved.length > 0) await moveTenders(db, moved)
  return moved.flatMap((one) => (one.shiftId && one.shiftId !== shiftId ? one.shiftId : []))
}

/**
 * Tells those who manage what a drawer lacks. Small change either way is counted as right, unless its cashier is
 * charged for it.
 */
export async function tellShortage(db: Db, shiftId: string): Promise<void> {
  const short = await db.row<{ name: string; missing: number; isCharged: boolean }>`
    select coalesce(u.display_name, s.user_name, '') as name, app.money(-s.difference) as missing, l.id is not null as "isCharged"
      from shifts s left join staff u on u.user_id = s.user_id left join employee_ledger l on l.shift_id = s.id
     where s.id = ${shiftId} and (app.money(-s.difference) > app.small_change() or l.id is not null)`
  if (!short) return
  const { name, missing, isCharged } = short
  await recordActivity(db, {
    action: 'shift_shortage',
    entityType: 'shift',
    entityId: shiftId,
    details: `${name} — عجز: ${missing}`,
  })
  await db.rows`
    insert into merchant_notifications (kind, source, severity, title, body)
    values ('shift_shortage', 'system', 'warning', 'عجز في وردية', ${isCharged ? `${name}: ${missing} — خُصم من مستحقاته` : `${name}: ${missing}`})`
}

/** Books only what has changed since the last time, so that the entries always add up to the difference. */
async function bookDifference(
  db: Db,
  shift: { id: string; userId: string },
  before: number,
  after: number,
): Promise<void> {
  const change = round4(after - before)
  if (change === 0) return
  const shortage = (difference: number) => Math.max(0, -difference)
  const surplus = (difference: number) => Math.max(0, difference)
  const cash = (await moneyAccounts(db)).get('cash') ?? account.cash
  await postEntry(db, {
    sourceType: 'shift_difference',
    sourceId: shift.id,
    // The drawer has been counted: a locked day must not keep the shift open.
    date: await firstOpenDay(db),
    description: change < 0 ? 'عجز وردية' : 'زيادة وردية',
    journalType: 'cash',
    userId: shift.userId,
    lines: [
      { account: cash, balances: true },
      { account: account.operatingExpenses, debit: shortage(after) - shortage(before) },
      { account: account.otherRevenue, credit: surplus(after) - surplus(before) },
    ],
  })
}

/** A closed shift that a late document has touched gets its totals and its difference corrected. */
export async function correctClosedShift(db: Db, shiftId: string | null): Promise<void> {
  if (!shiftId) return
  const closed = await db.value<boolean>`select status = 'closed' from shifts where id = ${shiftId}`
  if (closed && (await settleShift(db, shiftId)).isShorter) await tellShortage(db, shiftId)
}
