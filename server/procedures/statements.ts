import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import type { Db } from '../database/connection.ts'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'

/*
 * The financial statements. All of them read the totals that postings keep of each day, so that a year of a million sales
 * costs what a year of days does.
 */

const day = period.p_from

/** Plans each statement for the period that is asked for, on one processor: the others belong to the tills. */
const beginStatement = (db: Db) => db.rows`
  select set_config('plan_cache_mode', 'force_custom_plan', true), set_config('max_parallel_workers_per_gather', '0', true)`

/**
 * What each account moved in the period, and its balance at the end: above zero on the account's own side. Closings move
 * balances alone. Rolled up, every account holds all below it.
 */
export const trial_balance = procedure({
  may: ['financial_reports', 'accounting_dashboard', 'chart_of_accounts'],
  args: z.object({ p_as_of: day, p_from: day, p_roll_up: z.boolean().default(false) }),
  run: async (db, { p_as_of: to, p_from: from, p_roll_up: rollUp }) => {
    await beginStatement(db)
    return db.rows`
      with recursive moved as materialized (
        select account_code as code,
               coalesce(sum(debit) filter (where not is_closing and day >= coalesce(${from}::date, '-infinity')), 0) as debit,
               coalesce(sum(credit) filter (where not is_closing and day >= coalesce(${from}::date, '-infinity')), 0) as credit,
               sum(debit - credit) as balance
          from account_days where day <= coalesce(${to}::date, 'infinity') group by account_code
      ), below as (
        select code, code as part from accounts
        union all select b.code, a.code from below b join accounts a on a.parent_code = b.part where ${rollUp}::boolean
      )
      select a.id as account_id, a.code, a.name, a.type, a.parent_code, coalesce(sum(m.debit), 0) as debit,
             coalesce(sum(m.credit), 0) as credit,
             coalesce(sum(m.balance), 0) * case when a.type in ('asset', 'expense') then 1 else -1 end as balance
        from accounts a join below b on b.code = a.code left join moved m on m.code = b.part
       group by a.id, a.code, a.name, a.type, a.parent_code
      having ${rollUp}::boolean or coalesce(sum(m.debit), 0) <> 0 or coalesce(sum(m.credit), 0) <> 0
       order by a.code`
  },
})

/** Two accounts may have one name: a breakdown is a list, each amount with its code. */
interface Amount {
  code: string
  label: string
  amount: number
}

const sum = (amounts: readonly Amount[]) => round4(amounts.reduce((total, { amount }) => total + amount, 0))

/** Which line of the income statement an account belongs to, with all accounts below it. */
type ResultLine = 'sales' | 'other' | 'returns' | 'discounts' | 'cogs' | 'expenses'

export const income_statement = procedure({
  may: ['financial_reports', 'accounting_dashboard'],
  args: z.object(period),
  run: async (db, { p_from: from, p_to: to }) => {
    await beginStatement(db)
    const results = await db.rows<Amount & { line: ResultLine }>`
      with recursive lines as (
        select code, type, case code when '4101' then 'sales' when '4104' then 'sales' when '4103' then 'discounts'
                              when '5101' then 'cogs' when '5102' then 'returns' end as line
          from accounts where parent_code is null
        union all
        select a.code, a.type, coalesce(case a.code when '4101' then 'sales' when '4104' then 'sales' when '4103' then 'discounts'
                              when '5101' then 'cogs' when '5102' then 'returns' end, l.line)
          from lines l join accounts a on a.parent_code = l.code
      )
      select a.code, a.name as label, coalesce(l.line, case a.type when 'revenue' then 'other' else 'expenses' end) as line,
             sum(d.debit - d.credit) as amount
        from account_days d join accounts a on a.code = d.account_code join lines l on l.code = a.code
       where a.type in ('revenue', 'expense') and not d.is_closing
         and d.day between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')
       group by a.code, a.name, a.type, l.line having sum(d.debit - d.credit) <> 0 order by a.code`
    const of = (wanted: ResultLine) => {
      // By the line of the statement, not by the account's type: a cost that stands below the sales lowers them.
      const side = wanted === 'sales' || wanted === 'other' ? -1 : 1
      return results
        .filter(({ line }) => line === wanted)
        .map(({ code, label, amount }) => ({ code, label, amount: side * amount }))
    }
    return {
      sales_revenue: sum(of('sales')),
      other_revenue: sum(of('other')),
      sales_returns: sum(of('returns')),
      sales_discounts: sum(of('discounts')),
      cogs: sum(of('cogs')),
      operating_expenses: sum(of('expenses')),
      revenue_breakdown: of('sales'),
      expense_breakdown: of('expenses'),
    }
  },
})

export const balance_sheet = procedure({
  may: ['financial_reports', 'accounting_dashboard'],
  args: z.object({ p_as_of: day }),
  run: async (db, { p_as_of: to }) => {
    await beginStatement(db)
    const balances = await db.rows<Amount & { type: string }>`
      select a.code, a.name as label, a.type, sum(d.debit - d.credit) * case a.type when 'asset' then 1 else -1 end as amount
        from account_days d join accounts a on a.code = d.account_code
       where d.day <= coalesce(${to}::date, 'infinity')
       group by a.code, a.name, a.type having sum(d.debit - d.credit) <> 0 order by a.code`
    const of = (...types: string[]) =>
      balances.filter(({ type }) => types.includes(type)).map(({ type: _, ...amount }) => amount)
    return {
      assets: of('asset'),
      liabilities: of('liability'),
      equity: of('equity'),
      // What no closing has taken to the retained earnings yet.
      period_profit: sum(of('revenue', 'expense')),
    }
  },
})

/** Where money came from and went to, by the account on the other side of its entries. */
export const cash_flow_statement = procedure({
  may: ['cash_flow', 'accounting_dashboard'],
  args: z.object(period),
  run: async (db, { p_from: from, p_to: to }) => {
    await beginStatement(db)
    const flows = await db.rows<Amount & { activity: 'opening' | 'operating' | 'investing' | 'financing' }>`
      with flows as (
        select case when day < coalesce(${from}::date, '-infinity') then 'opening' else kind end as kind, sum(debit - credit) as amount
          from account_days where account_code in (select code from accounts where account_subtype in ('cash', 'bank'))
           and day <= coalesce(${to}::date, 'infinity') group by 1
      )
      select kind as code, coalesce(a.name, '') as label, amount,
             case when kind = 'opening' then 'opening'
                  -- Long-lived assets, then what the owners and lenders gave; all else is the daily business.
                  when a.type = 'asset' and a.code >= '12' then 'investing'
                  when a.type = 'equity' or a.type = 'liability' and a.code >= '22' then 'financing'
                  else 'operating' end as activity
        from flows f left join accounts a on a.code = f.kind where amount <> 0 order by kind`
    const of = (wanted: string) =>
      flows.filter(({ activity }) => activity === wanted).map(({ activity: _, ...amount }) => amount)
    return {
      opening: sum(of('opening')),
      operating: of('operating'),
      investing: of('investing'),
      financing: of('financing'),
    }
  },
})

/** One customer's or supplier's lines; what they owe the store is above zero, what it owes them below. */
export const party_statement = procedure({
  may: ['partner_statement', 'aged_balances'],
  args: z.object({ p_account_code: z.enum(['1103', '2101']), p_party_id: z.guid(), ...period }),
  run: (db, { p_account_code: code, p_party_id: party, p_from: from, p_to: to }) => db.row`
    with lines as materialized (
      select posting_date, sequence, entry_id, debit, credit,
             sum(debit - credit) over (order by posting_date, sequence) as balance
        from journal_entry_lines
       where party_id = ${party} and account_code = ${code} and posting_date <= coalesce(${to}::date, 'infinity')
    )
    select coalesce((select sum(debit - credit) from lines where posting_date < ${from}::date), 0) as opening,
           (select coalesce(jsonb_agg(jsonb_build_object('date', l.posting_date, 'entry_id', e.id, 'entry_number', e.entry_number,
                     'description', e.description, 'is_manual', e.is_manual, 'debit', l.debit, 'credit', l.credit, 'balance', l.balance)
                     order by l.posting_date, l.sequence), '[]')
              from lines l join journal_entries e on e.id = l.entry_id
             where l.posting_date >= coalesce(${from}::date, '-infinity')) as lines`,
})

declare module './contract.ts' {
  interface Areas {
    statements: typeof import('./statements.ts')
  }
}
