import { z } from 'zod'
import { customerTermsDays, isHeld } from '#src/domain/customers/credit-terms.ts'
import { can } from '../caller.ts'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { forbidden } from '../refusal.ts'
import { beginReport, reports } from '../reporting.ts'
import { settingsInForce } from '../store-settings.ts'
import { agedParties } from './reports.ts'

/** Counts by the day on which a quotation was written; what waits for an answer, or for its last day, is as of now. */
export const report_quotations = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    const today = await beginReport(db)
    return db.row`
    with written as (
      select status, total, valid_until from quotations
       where created_at >= coalesce(app.day_start(${p_from}), '-infinity')
         and created_at < coalesce(app.day_start(${p_to}::date + 1), 'infinity')
    ), sums as (
      select count(*) as total, count(*) filter (where status = 'draft') as draft,
             count(*) filter (where status = 'accepted') as accepted,
             count(*) filter (where status = 'converted') as converted,
             count(*) filter (where status = 'expired') as expired, coalesce(sum(total), 0) as amount_total,
             coalesce(sum(total) filter (where status = 'converted'), 0) as amount_converted,
             count(*) filter (where status in ('draft', 'accepted') and valid_until < ${today}::date) as lapsed
        from written
    )
    select sums.*, coalesce(round(100.0 * converted / nullif(total, 0), 2), 0) as conversion_pct,
           (select count(*) from quotations where status in ('draft', 'accepted')) as pending_now,
           (select coalesce(jsonb_agg(q), '[]') from (
              select id, quote_number, customer_name, total, status, valid_until from quotations
               where status in ('draft', 'accepted') and valid_until <= ${today}::date + 7
               -- The one whose last day is nearest, on either side, can be saved most easily.
               order by abs(valid_until - ${today}::date), created_at desc limit 50) q) as expiring_soon
      from sums`
  },
})

/** Sales are without VAT, and so is what their commission is reckoned from; a void or a refund counts on its own day. */
export const report_sales_by_rep = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    return db.rows`
    select d.*, coalesce(s.display_name, '') as rep_name, d.total - d.cogs as profit,
           coalesce(s.commission_rate, 0) as commission_rate,
           round(d.total * coalesce(s.commission_rate, 0) / 100, app.decimals()) as commission
      from (select rep_user_id, sum(invoices) as invoices, sum(total) as total, sum(discount) as discount, sum(cogs) as cogs
              from rep_days where day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
             group by rep_user_id having sum(invoices) <> 0 or sum(total) <> 0) d
      left join staff s on s.user_id = d.rep_user_id order by d.total desc, rep_name`
  },
})

/**
 * What customers owe by the ageing report, and whether they get further credit: one customer, also without any debt, or
 * all who owe something.
 */
export const customer_credit_status = procedure({
  may: (caller) => reports(caller) || can(caller, 'pos') || can(caller, 'customers'),
  args: z.object({
    p_customer_id: z.guid().nullish(),
    p_as_of: z.iso.datetime({ offset: true }).nullish(),
  }),
  run: async (db, { p_customer_id: id = null, p_as_of: asOf }, caller) => {
    if (!id && !reports(caller) && !can(caller, 'aged_balances')) throw forbidden()
    const setting = await settingsInForce(db)
    const day = asOf ? await db.value<string>`select app.local_date(${asOf}::timestamptz)` : null
    const aged = await agedParties(db, {
      p_as_of: day ?? null,
      p_account_code: '1103',
      p_basis: 'due',
      party: id,
    })
    const owing = new Map(
      aged.flatMap((party) => (party.party_id && party.owed > 0 ? [[party.party_id, party]] : [])),
    )
    const customers = await db.rows<{
      id: string
      name: string
      balance: number
      credit_limit: number
      terms: unknown
    }>`
      select id, name, balance, credit_limit, attrs -> 'terms_days' as terms from customers
       where id = any(${id ? [id] : [...owing.keys()]}::uuid[]) order by name`
    const hold = setting('credit_hold_days')
    const rows = customers.map(({ id: customer_id, name, balance, credit_limit, terms }) => {
      const debt = owing.get(customer_id)
      const late = debt?.oldest ?? 0
      return {
        customer_id,
        customer_name: name,
        terms_days: customerTermsDays({ terms_days: terms }, setting('default_due_days')),
        credit_limit,
        balance,
        open_total: debt?.owed ?? 0,
        overdue_total: debt ? debt.to_30 + debt.to_60 + debt.to_90 + debt.older : 0,
        max_overdue_days: late,
        hold_days: hold,
        on_hold: isHeld(late, hold),
      }
    })
    return rows.sort((a, b) => b.overdue_total - a.overdue_total || b.open_total - a.open_total)
  },
})

declare module './contract.ts' {
  interface Areas {
    quotations: typeof import('./quotations.ts')
  }
}
