import { z } from 'zod'
import { opensOnDebit, takesOpeningBalance } from '#src/domain/accounting/opening-accounts.ts'
import { type Activity, recordActivity } from '../activity.ts'
import { amount } from '../arguments.ts'
import type { Db } from '../database/connection.ts'
import { account, postEntry, reverseEntry } from '../posting/books/ledger.ts'
import { assertTypedAccounts } from '../posting/books/typed-accounts.ts'
import { procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'
import { assertNotAhead } from './journal.ts'

export const create_fiscal_period = procedure({
  may: 'fiscal_periods',
  // Of two that are made at once, the second one learns of the first.
  books: 'closing',
  args: z.object({
    p_period: z.object({
      name: z.string().trim().min(1),
      start_date: z.iso.date(),
      end_date: z.iso.date(),
    }),
  }),
  run: async (db, { p_period: { name, start_date, end_date } }) => {
    if (end_date < start_date)
      throw new Refusal('تاريخ النهاية يجب أن يكون بعد البداية', { code: 'wrong_dates' })
    const other = await db.value<string>`
      select name from fiscal_periods where start_date <= ${end_date} and end_date >= ${start_date} limit 1`
    if (other) throw new Refusal(`الفترة تتداخل مع «${other}»`, { status: 409, code: 'periods_overlap' })
    await assertNoneClosedAfter(db, end_date)
    const period = await db.row<Period>`
      insert into fiscal_periods (name, start_date, end_date) values (${name}, ${start_date}, ${end_date}) returning *`
    if (period) await record(db, 'period_created', period)
    return period
  },
})

interface Period {
  id: string
  name: string
  start_date: string
  end_date: string
  is_closed: boolean
  closing_entry_id: string | null
}

/** Takes what the period earned to the retained earnings, and takes no more entries of its days. */
export const close_fiscal_period = procedure({
  may: 'fiscal_periods',
  books: 'closing',
  args: z.object({ p_period_id: z.guid() }),
  run: async (db, { p_period_id: id }) => {
    const period = await lockPeriod(db, id)
    if (period.is_closed) throw new Refusal('الفترة مقفلة مسبقاً', { status: 409, code: 'period_closed' })
    const state = await db.row<{ isOver: boolean; earlier: string | null }>`
      select ${period.end_date}::date < app.today() as "isOver",
             (select name from fiscal_periods where not is_closed and end_date < ${period.start_date} order by start_date limit 1) as earlier`
    if (!state?.isOver) {
      throw new Refusal('لا تُقفل الفترة قبل انتهاء آخر يوم فيها', { status: 409, code: 'period_running' })
    }
    if (state.earlier) {
      throw new Refusal(`أقفل الفترة السابقة «${state.earlier}» أولاً`, { status: 409, code: 'earlier_open' })
    }
    const missing = await daysWithoutPeriod(db, period.start_date)
    if (missing) {
      throw new Refusal(
        `توجد نتائج قبل هذه الفترة لا تضمها أي فترة — أنشئ فترة من ${missing.first} إلى ${missing.last} وأقفلها أولاً`,
        { status: 409, code: 'days_without_period' },
      )
    }
    const results = await db.rows<{ code: string; credit: number }>`
      select code, sum(d.credit - d.debit) as credit from account_days d join accounts a on a.code = d.account_code
       where a.type in ('revenue', 'expense') and not d.is_closing and d.day between ${period.start_date} and ${period.end_date}
       group by code having sum(d.credit - d.debit) <> 0 order by code`
    const entry = await postEntry(db, {
      sourceType: 'closing',
      sourceId: id,
      date: period.end_date,
      description: `قيد إقفال ${period.name}`,
      lines: [
        ...results.map(({ code, credit }) => ({ account: code, debit: credit })),
        { account: account.retainedEarnings, balances: true },
      ],
    })
    const closed = await db.row<Period>`
      update fiscal_periods set is_closed = true, closed_at = app.now(), closing_entry_id = ${entry?.id ?? null}
       where id = ${id} returning *`
    await record(db, 'period_closed', period)
    return {
      ...closed,
      net_profit: await db.value<number>`
        select coalesce(sum(credit - debit), 0) from journal_entry_lines
         where entry_id = ${entry?.id ?? null} and account_code = ${account.retainedEarnings}`,
    }
  },
})

/** Gives the period back what its closing took, on the same day; both entries stay. */
export const reopen_fiscal_period = procedure({
  may: 'fiscal_periods',
  books: 'closing',
  args: z.object({ p_period_id: z.guid() }),
  run: async (db, { p_period_id: id }) => {
    const period = await lockPeriod(db, id)
    if (!period.is_closed) throw new Refusal('الفترة مفتوحة', { status: 409, code: 'period_open' })
    await assertNoneClosedAfter(db, period.end_date)
    if (period.closing_entry_id) {
      await reverseEntry(db, period.closing_entry_id, {
        sourceType: 'reopen',
        sourceId: id,
        date: period.end_date,
        description: `إعادة فتح ${period.name}`,
      })
    }
    await db.rows`
      update fiscal_periods set is_closed = false, closed_at = null, closing_entry_id = null where id = ${id}`
    await record(db, 'period_reopened', period)
    return null
  },
})

/**
 * Once a later period is closed, no period can be made for the days before it: what they earned would stay in the balance
 * sheet as the result of every year to come.
 */
const daysWithoutPeriod = (db: Db, day: string) => db.row<{ first: string; last: string }>`
  select min(day) as first, ${day}::date - 1 as last
    from (select min(d.day) as day from account_days d join accounts a on a.code = d.account_code
           where a.type in ('revenue', 'expense') and not d.is_closing and d.day < ${day}
             and d.day > (select coalesce(max(end_date), '-infinity') from fiscal_periods where is_closed)
           group by a.code having sum(d.credit - d.debit) <> 0) results
  having min(day) is not null`

/** All days before the end of a closed period are closed with it. */
async function assertNoneClosedAfter(db: Db, day: string): Promise<void> {
  const later = await db.value<string>`
    select name from fiscal_periods where is_closed and start_date > ${day} order by start_date desc limit 1`
  if (later) {
    throw new Refusal(`أعد فتح الفترة اللاحقة «${later}» أولاً`, { status: 409, code: 'later_closed' })
  }
}

async function lockPeriod(db: Db, id: string): Promise<Period> {
  const period = await db.row<Period>`select * from fiscal_periods where id = ${id} for update`
  if (!period) throw notFound('الفترة المالية غير موجودة')
  return period
}

const record = (db: Db, action: Activity['action'], { id, name }: Period) =>
  recordActivity(db, { action, entityType: 'fiscal_period', entityId: id, details: name })

/** What the store had when its books began, each account on its own side; the capital takes the difference. */
export const post_opening_entry = procedure({
  may: 'opening_balances',
  args: z.object({
    p_balances: z.record(z.string(), amount),
    p_posting_date: z.iso.date().nullish(),
    p_description: z.string().trim().min(1).default('القيد الافتتاحي — أرصدة أول المدة'),
  }),
  run: async (db, { p_balances, p_posting_date: date, p_description: description }) => {
    const balances = Object.entries(p_balances).filter(([, balance]) => balance > 0)
    const codes = balances.map(([code]) => code)
    const refused = codes.find((code) => !takesOpeningBalance(code))
    if (refused) {
      throw new Refusal(`الحساب ${refused} لا يُدخل رصيده هنا`, { code: 'entered_elsewhere' })
    }
    await assertNotAhead(db, date)
    await assertTypedAccounts(db, codes)
    const accounts = await db.rows<{ code: string; type: string }>`
      select code, type from accounts where code = any(${codes}::text[])`
    const isDebit = new Set(accounts.filter(opensOnDebit).map(({ code }) => code))
    const entry = await postEntry(db, {
      sourceType: 'opening',
      date,
      description,
      lines: [
        ...balances.map(([code, balance]) => ({
          account: code,
          [isDebit.has(code) ? 'debit' : 'credit']: balance,
        })),
        { account: account.capital, balances: true },
      ],
    })
    if (!entry) throw new Refusal('أدخل رصيداً واحداً على الأقل', { code: 'empty_entry' })
    await recordActivity(db, {
      action: 'opening_balances_posted',
      entityType: 'journal_entry',
      entityId: entry.id,
      details: description,
    })
    return entry
  },
})

declare module './contract.ts' {
  interface Areas {
    fiscalPeriods: typeof import('./fiscal-periods.ts')
  }
}
