import { z } from 'zod'
import { partExpression } from '#src/core/search-filter.ts'
import { text } from '../arguments.ts'
import { holds } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { period } from '../period.ts'
import { closingSources } from '../posting/books/numbers.ts'
import { procedure } from '../procedure.ts'
import { forbidden } from '../refusal.ts'
import { entriesWithText } from './journal.ts'

const paged = {
  p_limit: z.number().int().min(1).max(5000).default(100),
  p_offset: z.number().int().min(0).default(0),
}

interface Asked {
  accounts: readonly string[]
  from: string | null
  to: string | null
  offset: number
  limit: number
}

/** Where a page begins: the day of its first line, newest first, and how many lines of that day come before it. */
interface Start {
  day: string | null
  skip: number
  /** With those before it. */
  read: number
}

/**
 * A plan that serves every account would read all lines of a busy one to find a few days: the database makes one for each
 * reading.
 */
const planEachTime = (db: Db) => db.rows`select set_config('plan_cache_mode', 'force_custom_plan', true)`

/** The totals of the days say it, so that the last page of a long ledger is read as quickly as the first. */
async function startOf(db: Db, { accounts, from, to, offset, limit }: Asked): Promise<Start> {
  if (offset === 0) return { day: to, skip: 0, read: limit }
  const start = await db.row<Omit<Start, 'read'>>`
    select day, ${offset}::bigint - (upto - lines) as skip from (
      select day, sum(lines) as lines, sum(sum(lines)) over (order by day desc) as upto from account_days
       where account_code = any(${accounts}::text[])
         and day between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')
       group by day) days
     where upto > ${offset} order by day desc limit 1`
  // A page past the end has no lines.
  return start ? { ...start, read: start.skip + limit } : { day: to, skip: 0, read: 0 }
}

const readsLedgers = ['general_ledger', 'chart_of_accounts', 'accounting_dashboard'] as const

/**
 * One account's lines, newest first, each with the balance after it: above zero on the account's normal side. The sums are
 * those of the whole period, and so is the balance before it. Who only looks after cash and banks reads theirs.
 */
export const general_ledger_by_code = procedure({
  may: [...readsLedgers, 'cash_bank'],
  args: z.object({ p_account_code: z.string().trim().min(1), ...period, ...paged }),
  run: async (
    db,
    { p_account_code: code, p_from: from, p_to: to, p_limit: limit, p_offset: offset },
    caller,
  ) => {
    if (!holds(caller, readsLedgers) && !(await db.value`select app.is_money(${code})`)) throw forbidden()
    await planEachTime(db)
    const { day, skip, read } = await startOf(db, { accounts: [code], from, to, offset, limit })
    // One statement, so that no posting comes between the sums and the lines.
    return db.row`
      with account as (
        select case when type in ('asset', 'expense') then 1 else -1 end as side from accounts where code = ${code}
      ), days as materialized (
        select day, sum(lines) as lines, sum(debit) as debit, sum(credit) as credit
          from account_days where account_code = ${code} and day <= coalesce(${to}::date, 'infinity') group by day
      ), sums as materialized (
        select coalesce(sum(debit - credit) filter (where day < ${from}::date), 0) as opening,
               coalesce(sum(debit - credit), 0) as closing,
               coalesce(sum(debit - credit) filter (where day > ${day}::date), 0) as later,
               coalesce(sum(lines) filter (where ${from}::date is null or day >= ${from}::date), 0) as count,
               coalesce(sum(debit) filter (where ${from}::date is null or day >= ${from}::date), 0) as debit,
               coalesce(sum(credit) filter (where ${from}::date is null or day >= ${from}::date), 0) as credit
          from days
      ), page as (
        select *, sum(debit - credit) over (order by posting_date desc, sequence desc) - (debit - credit) as since
          from (select sequence, entry_id, posting_date, debit, credit, notes from journal_entry_lines
                 where account_code = ${code} and posting_date <= coalesce(${day}::date, 'infinity')
                   and posting_date >= coalesce(${from}::date, '-infinity')
                 order by posting_date desc, sequence desc limit ${read}) l
         order by posting_date desc, sequence desc offset ${skip}
      )
      select account.side * opening as opening, account.side * closing as closing, debit, credit, count as total_count,
             (select coalesce(jsonb_agg(jsonb_build_object('line_id', p.sequence, 'entry_date', p.posting_date,
                       'entry_id', p.entry_id, 'entry_number', e.entry_number, 'description', e.description, 'is_manual', e.is_manual, 'notes', p.notes,
                       'debit', p.debit, 'credit', p.credit, 'running_balance', account.side * (closing - later - since))
                       order by p.posting_date desc, p.sequence desc), '[]')
                from page p join journal_entries e on e.id = p.entry_id) as rows
        from account cross join sums`
  },
})

/** Every line of the journal, newest first, with the sums of all that match. */
export const ledger_lines = procedure({
  may: 'general_ledger',
  args: z.object({
    ...period,
    p_types: z.array(z.enum(['asset', 'liability', 'equity', 'revenue', 'expense'])).nullish(),
    p_search: text,
    ...paged,
  }),
  run: async (db, args) => {
    const { p_from: from, p_to: to, p_limit: limit, p_offset: offset, p_search: search } = args
    await planEachTime(db)
    const types = args.p_types?.length ? args.p_types : null
    // With a text: all lines of the accounts that are called so, and whichever others the entries have that hold it.
    const offered = await db.rows<{ code: string; isNamed: boolean }>`
      select code, name ~* ${partExpression(search ?? '')} as "isNamed" from accounts
       where ${types}::text[] is null or type = any(${types}::text[]) order by code`
    const whole = offered.filter(({ isNamed }) => isNamed).map(({ code }) => code)
    const others = offered.filter(({ isNamed }) => !isNamed).map(({ code }) => code)
    const entries = search ? await matchingEntries(db, search, from, to) : '{}'
    const start = search
      ? { day: to, skip: offset, read: offset + limit }
      : await startOf(db, { accounts: whole, from, to, offset, limit })
    return db.row`
      with found as materialized (
        select l.* from unnest(${entries}::uuid[]) as e (id) cross join lateral (
          select * from journal_entry_lines where entry_id = e.id offset 0) l
         where l.account_code = any(${others}::text[])
           and l.posting_date between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')
      ), sums as (
        select coalesce(sum(lines), 0) as count, coalesce(sum(debit), 0) as debit, coalesce(sum(credit), 0) as credit from (
          select lines, debit, credit from account_days where account_code = any(${whole}::text[])
             and day between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')
          union all select 1, debit, credit from found) all_lines
      ), page as (
        select l.* from (
          select l.* from unnest(${whole}::text[]) as a (code) cross join lateral (
            select * from journal_entry_lines where account_code = a.code
               and posting_date between coalesce(${from}::date, '-infinity') and coalesce(${start.day}::date, 'infinity')
             order by posting_date desc, sequence desc limit ${start.read}) l
          union all select * from found) l
         order by posting_date desc, sequence desc limit ${limit} offset ${start.skip}
      )
      select count as total_count, debit, credit,
             (select coalesce(jsonb_agg(jsonb_build_object('line_id', p.id, 'entry_id', p.entry_id, 'entry_number', e.entry_number,
                       'entry_date', p.posting_date, 'account_code', p.account_code, 'account_name', a.name, 'account_type', a.type,
                       'description', e.description, 'is_manual', e.is_manual, 'debit', p.debit, 'credit', p.credit, 'party_id', p.party_id,
                       'party_name', coalesce(c.name, s.name, u.display_name), 'notes', p.notes)
                       order by p.posting_date desc, p.sequence desc), '[]')
                from page p join journal_entries e on e.id = p.entry_id join accounts a on a.code = p.account_code
                left join customers c on p.party_type = 'customer' and c.id = p.party_id
                left join suppliers s on p.party_type = 'supplier' and s.id = p.party_id
                left join staff u on p.party_type = 'employee' and u.user_id = p.party_id) as rows
        from sums`
  },
})

/** As the database writes a list of identifiers. */
async function matchingEntries(
  db: Db,
  search: string,
  from: string | null,
  to: string | null,
): Promise<string> {
  const found = await entriesWithText(db, search)
  if (found) return found
  const expression = partExpression(search)
  return (await db.value<string>`
    select coalesce(array_agg(id), '{}')::text from journal_entries
     where (entry_number ~* ${expression} or description ~* ${expression})
       and posting_date between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')`) as string
}

/** What the lines marked with each cost centre earned and cost. */
export const cost_center_totals = procedure({
  may: ['cost_centers', 'budgets', 'accounting_dashboard'],
  args: z.object(period),
  run: (db, { p_from, p_to }) => db.rows`
    select l.cost_center_id, count(*) as lines,
           coalesce(sum(l.credit - l.debit) filter (where a.type = 'revenue'), 0) as revenue,
           coalesce(sum(l.debit - l.credit) filter (where a.type = 'expense'), 0) as expense,
           coalesce(sum(l.credit - l.debit) filter (where a.type in ('revenue', 'expense')), 0) as net
      from journal_entry_lines l join accounts a on a.code = l.account_code
      join journal_entries e on e.id = l.entry_id
     where l.cost_center_id is not null and e.source_type <> all(${closingSources}::text[])
       and l.posting_date between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
     group by l.cost_center_id`,
})

/** What each account of income and costs moved in each month of a year, above zero as a budget plans it. */
export const budget_actuals = procedure({
  may: 'budgets',
  args: z.object({ p_year: z.number().int().min(1).max(9999), p_cost_center_id: z.guid().nullish() }),
  run: (db, { p_year: year, p_cost_center_id: center }) =>
    center
      ? db.rows`
    select a.code as account_code, extract(month from l.posting_date)::int as month,
           sum(case a.type when 'revenue' then l.credit - l.debit else l.debit - l.credit end) as amount
      from journal_entry_lines l join accounts a on a.code = l.account_code join journal_entries e on e.id = l.entry_id
     where l.cost_center_id = ${center} and a.type in ('revenue', 'expense') and e.source_type <> all(${closingSources}::text[])
       and l.posting_date between make_date(${year}, 1, 1) and make_date(${year}, 12, 31)
     group by 1, 2 order by 1, 2`
      : db.rows`
    select a.code as account_code, extract(month from d.day)::int as month,
           sum(case a.type when 'revenue' then d.credit - d.debit else d.debit - d.credit end) as amount
      from account_days d join accounts a on a.code = d.account_code
     where a.type in ('revenue', 'expense') and not d.is_closing
       and d.day between make_date(${year}, 1, 1) and make_date(${year}, 12, 31)
     group by 1, 2 order by 1, 2`,
})

declare module './contract.ts' {
  interface Areas {
    ledgers: typeof import('./ledgers.ts')
  }
}
