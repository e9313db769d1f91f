/*
 * Adds up in the database what each person of the staff did in a period. spanOf comes first: it
 * turns two optional days into the Span from which both queries take their bounds. staffWork
 * groups each source by person before joining it to staff, so people without any work stay in the
 * list and no join multiplies another's sums. staffTasks stacks rows of person, task and amount
 * and folds them into one object for each person; whoever has no such row is left out of its
 * result, so a caller has to supply the noughts.
 */
import type { Db } from '../database/connection.ts'

/**
 * One till shift whose count came out short or over; shifts that balanced are left out. The query
 * builds it as JSON by key, and the type is only asserted, so a field renamed here must be renamed
 * in jsonb_build_object too.
 */
export interface ShortageShift {
  shift_id: string
  /**
   * The list is ordered by this, newest first.
   */
  opened_at: string | null
  closed_at: string | null
  expected_balance: number
  actual_balance: number
  /**
   * Above 0 the drawer held too much, and the amount goes into surplus_total.
   */
  difference: number
  shortage_amount: number
  notes: string | null
  /**
   * Derived from ledger_id being set, so the two cannot disagree.
   */
  is_charged: boolean
  ledger_id: string | null
}

/** What one person did in a period. Sales and what came back of them count for who sold, each on its own day. */
export interface StaffWork {
  /**
   * Rows start from staff and each source is left joined on this, hence the coalesce to 0 around
   * the figures.
   */
  user_id: string
  name: string
  email: string | null
  role: string
  is_active: boolean
  /**
   * Summed from the daily rows of seller_days, whereas the split by payment method below is read
   * from the sales themselves.
   */
  sales_count: number
  sales_total: number
  discount_total: number
  /**
   * Counts what was kept, not what was handed over: the lesser of paid and the total without the
   * credit party's part. Of 115 with 92 on an insurer, a customer who hands over 50 adds 23. The
   * money paid at once on a 'credit' sale counts as cash too, and the cash parts of split sales
   * are added from tenders.
   */
  cash_total: number
  card_total: number
  /**
   * With a customer on the sale this is the total less what was taken, which already includes the
   * credit party's part; without one it is that part alone. Split sales are kept out of that sum
   * and add their total less all their tenders instead, so that none is counted twice.
   */
  credit_total: number
  /**
   * Taken from the payment method alone; whether the transfer was matched, is pending or was
   * rejected does not change it.
   */
  bankak_total: number
  /**
   * The full total of the largest completed sale, including what went on an account.
   */
  biggest_sale: number
  /**
   * Looks only at completed sales within the period, so null means none in it, not that the person
   * has never sold.
   */
  last_sale_at: string | null
  /**
   * Goes to whoever made the original sale, on the day of the refund: a sale of March returned in
   * April counts in April, even if a colleague handled the return.
   */
  refund_count: number
  refund_total: number
  /**
   * Summed from the net of seller_days, not worked out here from the totals above. The list is
   * sorted by it, then by name and user_id so that ties keep a fixed order.
   */
  net_sales: number
  /**
   * Placed by the day of voiding but under the user of the sale, so a sale made before the period
   * counts if it was voided within it.
   */
  void_count: number
  /**
   * Leaves out each expense whose id also stands in employee_ledger; otherwise paying out wages
   * would look like spending by whoever recorded it.
   */
  expense_total: number
  /**
   * Transfers are counted on their own day and for the seller of the sale they belong to.
   */
  bankak_matched_count: number
  bankak_pending_count: number
  bankak_pending_total: number
  bankak_rejected_count: number
  bankak_rejected_total: number
  /**
   * A shift belongs to the period in which it was opened, even if it closed after the end.
   * Placeholder shifts are left out.
   */
  shift_count: number
  open_shifts_count: number
  /**
   * An open shift runs up to now, so the figure grows between calls. Rounding comes after the sum:
   * three shifts of 20 minutes give 1.00, where rounding each to 0.33 would give 0.99.
   */
  shift_hours: number
  /**
   * Only shifts with a closing balance add to it. The sum of actual cash skips the same uncounted
   * shifts, so the two totals can be compared.
   */
  expected_cash_total: number
  actual_cash_total: number
  shortage_shifts_count: number
  /**
   * Equals settled plus unsettled, as a shortage falls in one or the other by whether it has a
   * ledger entry: 30 with one and 20 without give 50, 30 and 20.
   */
  shortage_total: number
  shortage_settled_total: number
  shortage_unsettled_total: number
  surplus_shifts_count: number
  /**
   * Never set off against shortages: one shift 50 short and another 20 over show as 50 and 20, not
   * as 30.
   */
  surplus_total: number
  /**
   * Holds the shifts with a surplus as well, despite the name; an empty list when there are none.
   */
  shortage_shifts: ShortageShift[]
  /**
   * Counts different dates, so checking in twice on one day makes one day. A day counts even if
   * its check-out was forgotten.
   */
  attendance_days: number
  /**
   * Each presence is cut to whole minutes before adding: 8:50 and 10:40 give 18, not 19. One
   * without a check-out runs up to now if it began less than 18 hours ago, and otherwise adds
   * nothing.
   */
  attendance_minutes: number
  /**
   * The minutes above divided by 60 and rounded to one decimal, so 125 minutes show as 2.1; add up
   * minutes, not these, across people.
   */
  attendance_hours: number
  /**
   * Tells of this moment whatever the period asked for, and is false for anybody inactive.
   */
  is_checked_in_now: boolean
}

/** A period as statements take it: known values let the database find its rows by their index. */
export interface Span {
  /**
   * The days are for columns that hold a date, compared with between, so both ends count.
   */
  first: string
  last: string
  /**
   * The moments are for columns that hold a time, from here up to but not including until.
   */
  since: string
  /**
   * The start of the day after the last one. For a period of 3 January alone it is the start of
   * the 4th, so work late on the 3rd still counts; comparing with <= would let in the first
   * instant of the 4th.
   */
  until: string
}

/** Both days are included; null leaves the period open. */
export const spanOf = async (db: Db, from: string | null, to: string | null): Promise<Span> =>
  (await db.row<Span & object>`
    select coalesce(${from}, '-infinity') as first, coalesce(${to}, 'infinity') as last,
           coalesce(app.day_start(${from}::date)::text, '-infinity') as since,
           coalesce(app.day_start(${to}::date + 1)::text, 'infinity') as until`) as Span

/** Of everybody in the store, best sellers first. */
export const staffWork = (db: Db, { first, last, since, until }: Span) => db.rows<StaffWork>`
  with sold as (
    select user_id, sum(invoices) as sales_count, sum(total) as sales_total, sum(discount) as discount_total, sum(net) as net_sales
      from seller_days where day between ${first} and ${last}
     group by user_id
  ), receipts as (
    -- What was taken at the till, whatever an insurer or the customer's account bears of the sale.
    select user_id, max(total) as biggest_sale, max(created_at) as last_sale_at,
           array_agg(id) filter (where payment_method = 'split') as split,
           coalesce(sum(taken) filter (where payment_method in ('cash', 'credit')), 0) as cash,
           coalesce(sum(taken) filter (where payment_method = 'card'), 0) as card,
           coalesce(sum(taken) filter (where payment_method = 'bankak'), 0) as bankak,
           coalesce(sum(case when customer_id is null then credit_party_amount else total - taken end)
             filter (where payment_method <> 'split'), 0) as credit
      from sales cross join lateral (select least(paid, total - credit_party_amount) as taken) t
     where day between ${first} and ${last} and status = 'completed'
     group by user_id
  ), parts as (
    -- Of what was paid in several ways, each way has its part; the rest went on an account.
    select r.user_id, sum(p.cash) as cash, sum(p.card) as card, sum(p.bankak) as bankak, sum(s.total - p.paid) as credit
      from receipts r cross join unnest(r.split) as split (id)
     cross join lateral (select total from sales where id = split.id offset 0) s
     cross join lateral (
       select coalesce(sum(amount) filter (where method = 'cash'), 0) as cash, coalesce(sum(amount) filter (where method = 'card'), 0) as card,
              coalesce(sum(amount) filter (where method = 'bankak'), 0) as bankak, coalesce(sum(amount), 0) as paid
         from tenders where source_id = split.id and source_type = 'sale') p
     group by r.user_id
  ), voids as (
    select user_id, count(*) as void_count from sales where voided_on between ${first} and ${last} group by user_id
  ), returned as (
    select s.user_id, count(*) as refund_count, sum(r.total) as refund_total
      from refunds r cross join lateral (select user_id from sales where id = r.sale_id offset 0) s
     where r.day between ${first} and ${last}
     group by s.user_id
  ), spent as (
    -- Salaries are expenses too, but say nothing of who pays them out.
    select user_id, sum(amount) as expense_total from expenses x
     where expense_date between ${first} and ${last} and not exists (select from employee_ledger l where l.id = x.id)
     group by user_id
  ), transfers as (
    select s.user_id, count(*) filter (where t.status = 'matched') as bankak_matched_count,
           count(*) filter (where t.status = 'pending') as bankak_pending_count,
           coalesce(sum(t.amount) filter (where t.status = 'pending'), 0) as bankak_pending_total,
           count(*) filter (where t.status = 'rejected') as bankak_rejected_count,
           coalesce(sum(t.amount) filter (where t.status = 'rejected'), 0) as bankak_rejected_total
      from transfer_reconciliations t cross join lateral (select user_id from sales where id = t.sale_id offset 0) s
     where t.day between ${first} and ${last}
     group by s.user_id
  ), drawers as (
    -- A drawer that nobody has counted says nothing of what is missing.
    select user_id, count(*) as shift_count, count(*) filter (where status = 'open') as open_shifts_count,
           round(sum(extract(epoch from coalesce(closed_at, app.now()) - opened_at)) / 3600, 2) as shift_hours,
           coalesce(sum(expected_balance) filter (where closing_balance is not null), 0) as expected_cash_total,
           coalesce(sum(closing_balance), 0) as actual_cash_total
      from shifts
     where opened_at >= ${since} and opened_at < ${until} and not is_placeholder group by user_id
  ), differences as (
    select user_id, count(*) filter (where shortage > 0) as shortage_shifts_count, sum(shortage) as shortage_total,
           coalesce(sum(shortage) filter (where ledger_id is not null), 0) as shortage_settled_total,
           coalesce(sum(shortage) filter (where ledger_id is null), 0) as shortage_unsettled_total,
           count(*) filter (where difference > 0) as surplus_shifts_count,
           coalesce(sum(difference) filter (where difference > 0), 0) as surplus_total,
           jsonb_agg(jsonb_build_object('shift_id', shift_id, 'opened_at', opened_at, 'closed_at', closed_at,
             'expected_balance', expected_balance, 'actual_balance', actual_balance, 'difference', difference,
             'shortage_amount', shortage, 'notes', notes, 'is_charged', ledger_id is not null, 'ledger_id', ledger_id)
             order by opened_at desc) as shortage_shifts
      from app.cash_differences(${first}, ${last}) where shortage > 0 or difference > 0
     group by user_id
  ), present as (
    -- Beyond so many hours a check-out was forgotten: nobody knows how long the person stayed.
    select user_id, count(distinct date) as attendance_days,
           coalesce(sum(floor(extract(epoch from coalesce(check_out, app.now()) - check_in) / 60))
             filter (where check_out is not null or check_in > app.now() - interval '18 hours'), 0) as attendance_minutes
      from employee_attendance
     where date between ${first} and ${last} and check_in is not null group by user_id
  )
  select u.user_id, u.display_name as name, u.email, u.role, u.is_active, coalesce(sales_count, 0) as sales_count,
         coalesce(sales_total, 0) as sales_total, coalesce(discount_total, 0) as discount_total,
         coalesce(receipts.cash, 0) + coalesce(parts.cash, 0) as cash_total,
         coalesce(receipts.card, 0) + coalesce(parts.card, 0) as card_total,
         coalesce(receipts.credit, 0) + coalesce(parts.credit, 0) as credit_total,
         coalesce(receipts.bankak, 0) + coalesce(parts.bankak, 0) as bankak_total, coalesce(biggest_sale, 0) as biggest_sale, last_sale_at,
         coalesce(refund_count, 0) as refund_count, coalesce(refund_total, 0) as refund_total, coalesce(net_sales, 0) as net_sales,
         coalesce(void_count, 0) as void_count, coalesce(expense_total, 0) as expense_total,
         coalesce(bankak_matched_count, 0) as bankak_matched_count, coalesce(bankak_pending_count, 0) as bankak_pending_count,
         coalesce(bankak_pending_total, 0) as bankak_pending_total, coalesce(bankak_rejected_count, 0) as bankak_rejected_count,
         coalesce(bankak_rejected_total, 0) as bankak_rejected_total, coalesce(shift_count, 0) as shift_count,
         coalesce(open_shifts_count, 0) as open_shifts_count, coalesce(shift_hours, 0) as shift_hours,
         coalesce(expected_cash_total, 0) as expected_cash_total, coalesce(actual_cash_total, 0) as actual_cash_total,
         coalesce(shortage_shifts_count, 0) as shortage_shifts_count, coalesce(shortage_total, 0) as shortage_total,
         coalesce(shortage_settled_total, 0) as shortage_settled_total, coalesce(shortage_unsettled_total, 0) as shortage_unsettled_total,
         coalesce(surplus_shifts_count, 0) as surplus_shifts_count, coalesce(surplus_total, 0) as surplus_total,
         coalesce(shortage_shifts, '[]') as shortage_shifts, coalesce(attendance_days, 0) as attendance_days,
         coalesce(attendance_minutes, 0) as attendance_minutes, round(coalesce(attendance_minutes, 0) / 60, 1) as attendance_hours,
         u.is_active and app.presence_under_way(u.user_id) is not null as is_checked_in_now
    from staff u
    left join sold using (user_id) left join receipts using (user_id) left join parts using (user_id) left join voids using (user_id)
    left join returned using (user_id) left join spent using (user_id) left join transfers using (user_id)
    left join drawers using (user_id) left join differences using (user_id) left join present using (user_id)
   order by net_sales desc, name, u.user_id`

/** What they did beside selling, by the names that the screens know. Nought where nothing is said. */
export const staffTasks = (db: Db, { first, last, since, until }: Span) =>
  db.rows<{ user_id: string; tasks: Record<string, number> }>`
  with done (user_id, task, amount) as (
    select user_id, task, count(*)
      from orders cross join lateral unnest(array['orders_total_count',
        case order_type when 'dine_in' then 'dine_in_count' when 'takeaway' then 'takeaway_count' when 'delivery' then 'delivery_orders_count' end]) task
     where created_at >= ${since} and created_at < ${until} and status not in ('cancelled', 'merged') and task is not null group by 1, 2
    union all
    select user_id, 'production_batches_count', count(*) from production_batches
     where batch_date between ${first} and ${last} and status = 'done' group by 1
    union all
    select user_id, 'prescriptions_dispensed_count', count(*) from prescriptions
     where dispensed_at >= ${since} and dispensed_at < ${until} and status = 'dispensed' group by 1
    union all
    select user_id, 'repairs_received_count', count(*) from repair_orders
     where created_at >= ${since} and created_at < ${until} and status <> 'cancelled' group by 1
    union all
    select coalesce(r.technician_user_id, r.user_id), task, sum(amount)
      from repair_orders r left join sales s on s.id = r.sale_id
     cross join lateral (values ('repairs_completed_count', 1), ('repairs_revenue', coalesce(s.total, 0))) t (task, amount)
     where r.delivered_at >= ${since} and r.delivered_at < ${until} and r.status = 'delivered' group by 1, 2
    union all
    select s.user_id, 'serials_sold_count', count(*)
      from serial_numbers n cross join lateral (select user_id, day from sales where id = n.sale_id offset 0) s
     where n.status = 'sold' and s.day between ${first} and ${last} group by 1
    union all
    select user_id, task, sum(amount)
      from quotations cross join lateral (values ('quotations_count', 1), ('quotations_total', total)) t (task, amount)
     where created_at >= ${since} and created_at < ${until} group by 1, 2
    union all
    select user_id, 'delivery_notes_count', count(*) from delivery_notes
     where created_at >= ${since} and created_at < ${until} and status <> 'cancelled' group by 1
    union all
    select user_id, 'po_created_count', count(*) from purchase_orders
     where created_at >= ${since} and created_at < ${until} and status <> 'cancelled' group by 1
    union all
    select user_id, task, sum(amount)
      from inventory_counts
     cross join lateral (values ('inventory_counts_done', 1), ('inventory_short_items', short), ('inventory_over_items', "over")) t (task, amount)
     where completed_at >= ${since} and completed_at < ${until} and status = 'completed' group by 1, 2
    union all
    select user_id, 'stock_transfers_count', count(*) from stock_transfers
     where created_at >= ${since} and created_at < ${until} and status <> 'cancelled' group by 1
    union all
    -- What counts and returns have corrected is counted with them.
    select user_id, 'stock_adjustments_count', count(*) from stock_adjustments
     where created_at >= ${since} and created_at < ${until} and type in ('add', 'remove', 'damage') group by 1
  )
  select user_id, jsonb_object_agg(task, amount) as tasks from done where user_id is not null group by user_id`
