import { z } from 'zod'
import { type Activity, recordActivity } from '../activity.ts'
import { largestAmount, text } from '../arguments.ts'
import type { Db } from '../database/connection.ts'
import { firstOpenDay, postEntry } from '../posting/books/ledger.ts'
import { assertTypedAccounts } from '../posting/books/typed-accounts.ts'
import { type Movement, nearestPairs, pairLines, unpairLines } from '../posting/money/bank-pairs.ts'
import { procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'
import { assertNotAhead } from './journal.ts'

const may = 'bank_reconciliation'
const ofStatement = z.object({ p_statement_id: z.guid() })
const ofLine = z.object({ p_line_id: z.guid() })
const signedAmount = z.number().min(-largestAmount).max(largestAmount)

/**
 * Lines of the account that no statement has confirmed yet: the newest first, or those nearest to a day. `total_count`
 * stands on every row and says how many there are beyond the page. What was booked and taken back is found by its amount
 * alone, for a bank that shows a transfer and its return.
 */
export const bank_unreconciled_lines = procedure({
  may,
  reads: true,
  args: z.object({
    p_account_code: z.string(),
    p_to: z.iso.date(),
    p_amount: signedAmount.nullish(),
    p_near: z.iso.date().nullish(),
    p_limit: z.number().int().min(1).nullish(),
    p_offset: z.number().int().min(0).default(0),
  }),
  run: (db, { p_account_code: code, p_to: to, p_amount = null, p_near = null, p_limit = null, p_offset }) =>
    db.rows`
    select l.id as line_id, l.entry_id, e.entry_number, l.posting_date as entry_date, e.description,
           l.debit - l.credit as signed_amount, l.reconciled_at,
           case when ${p_amount}::numeric is null
             -- Counted by their days: an old account holds a line for every sale that was paid by card.
             then (select coalesce(sum(lines), 0) from account_days where account_code = ${code} and day <= ${to}::date)
                - (select count(*) from journal_entry_lines
                    where account_code = ${code} and reconciled_at is not null and posting_date <= ${to}::date)
                - (select count(*) from app.withdrawn_lines(${code}) where on_day <= ${to}::date)
             else (select count(*) from journal_entry_lines
                    where account_code = ${code} and reconciled_at is null and posting_date <= ${to}::date
                      and debit - credit = ${p_amount}::numeric)
           end as total_count
      from (select * from journal_entry_lines
             where account_code = ${code} and reconciled_at is null and posting_date <= ${to}::date
               and case when ${p_amount}::numeric is null then id not in (select line_id from app.withdrawn_lines(${code}))
                        else debit - credit = ${p_amount}::numeric end
             order by case when ${p_near}::date is null then 0 else abs(posting_date - ${p_near}::date) end,
                      posting_date desc, sequence desc
             limit ${p_limit}::int offset ${p_offset}) l
      join journal_entries e on e.id = l.entry_id
     order by case when ${p_near}::date is null then 0 else abs(l.posting_date - ${p_near}::date) end,
              l.posting_date desc, l.sequence desc`,
})

/**
 * Adds the rows of a bank's file that lie in the statement's period. What the account's statements hold already as often as
 * the file does is left out, so that the same file, or one that overlaps it, adds nothing twice. Answers how many rows were new.
 */
export const bank_import_lines = procedure({
  may,
  args: ofStatement.extend({
    p_lines: z
      .array(z.object({ line_date: z.iso.date(), description: text, reference: text, amount: signedAmount }))
      .max(50_000),
  }),
  run: async (db, { p_statement_id: id, p_lines: lines }) => {
    const statement = await openStatement(db, id)
    const added = await db.rows`
      with sent as (
        select place, line_date, description, reference, app.money(amount) as amount,
               row_number() over (partition by line_date, description, reference, app.money(amount) order by place) as nth
          from rows from (jsonb_to_recordset(${JSON.stringify(lines)}::jsonb)
            as (line_date date, description text, reference text, amount numeric)) with ordinality
            l (line_date, description, reference, amount, place)
          join bank_statements s on s.id = ${id} and line_date between from_date and to_date
      ), known as (
        select l.line_date, l.description, l.reference, l.amount, count(*) as times
          from bank_statement_lines l join bank_statements s on s.id = l.statement_id
         where s.account_code = ${statement.account_code} and l.line_date in (select line_date from sent)
         group by l.line_date, l.description, l.reference, l.amount
      )
      insert into bank_statement_lines (statement_id, line_date, description, reference, amount)
      select ${id}::uuid, s.line_date, s.description, s.reference, s.amount
        from sent s left join known k on k.line_date = s.line_date and k.amount = s.amount
         and coalesce(k.description, '') = coalesce(s.description, '') and coalesce(k.reference, '') = coalesce(s.reference, '')
       where s.nth > coalesce(k.times, 0) order by s.place
      returning id`
    return added.length
  },
})

/** Pairs what is still open in the statement with the books, and answers how many pairs were made. */
export const bank_auto_match = procedure({
  may,
  args: ofStatement.extend({ p_day_window: z.number().int().min(0).max(31).default(3) }),
  run: async (db, { p_statement_id: id, p_day_window: days }) => {
    const statement = await openStatement(db, id)
    const lines = await db.rows<Movement>`
      select id, line_date - '2000-01-01'::date as day, amount from bank_statement_lines
       where statement_id = ${id} and matched_line_id is null order by line_date, created_at`
    const booked = await db.rows<Movement>`
      with wanted as materialized (
        select distinct amount from bank_statement_lines where statement_id = ${id} and matched_line_id is null
      ), span as (
        select min(line_date) - ${days}::int as first, max(line_date) + ${days}::int as last
          from bank_statement_lines where statement_id = ${id} and matched_line_id is null
      )
      select l.id, l.posting_date - '2000-01-01'::date as day, l.debit - l.credit as amount
        from journal_entry_lines l
       where l.account_code = ${statement.account_code} and l.reconciled_at is null
         and l.posting_date between (select first from span) and (select last from span)
         and l.debit - l.credit in (select amount from wanted)
         and l.id not in (select line_id from app.withdrawn_lines(${statement.account_code}))
       order by l.posting_date, l.sequence`
    const pairs = nearestPairs(lines, booked, days)
    await pairLines(db, pairs)
    if (pairs.length > 0) {
      await record(db, 'bank_line_matched', statement, `مطابقة تلقائية: ${pairs.length}`)
    }
    return pairs.length
  },
})

export const bank_match_line = procedure({
  may,
  args: ofLine.extend({ p_ledger_line_id: z.guid() }),
  run: async (db, { p_line_id, p_ledger_line_id: bookedId }) => {
    const { statement, line } = await openLine(db, p_line_id)
    if (line.matched_line_id) throw alreadyMatched()
    const booked = await db.row<{ amount: number; isTaken: boolean }>`
      select debit - credit as amount, reconciled_at is not null as "isTaken" from journal_entry_lines
       where id = ${bookedId} and account_code = ${statement.account_code}`
    if (!booked) throw notFound('سطر الأستاذ غير موجود في هذا الحساب')
    if (booked.isTaken) throw alreadyMatched()
    if (booked.amount !== line.amount) {
      throw new Refusal('المبلغان مختلفان — لا يُطابَق إلا المبلغ نفسه', { code: 'amounts_differ' })
    }
    await pairLines(db, [{ lineId: line.id, bookedId }])
    await record(db, 'bank_line_matched', statement, describe(line))
  },
})

export const bank_unmatch_line = procedure({
  may,
  args: ofLine,
  run: async (db, { p_line_id }) => {
    const { statement, line } = await openLine(db, p_line_id)
    if (!line.matched_line_id) {
      throw new Refusal('السطر غير مطابَق', { status: 409, code: 'not_matched' })
    }
    await unpairLines(db, [line.id])
    await record(db, 'bank_line_unmatched', statement, describe(line))
  },
})

/** Books what only the bank knew of, as a fee, and pairs the line with its entry. */
export const bank_line_post_entry = procedure({
  may,
  args: ofLine.extend({ p_counter_account_code: z.string().trim().min(1), p_description: text }),
  run: async (db, { p_line_id, p_counter_account_code: counter, p_description }) => {
    const { statement, line } = await openLine(db, p_line_id)
    if (line.matched_line_id) throw alreadyMatched()
    await assertNotAhead(db, line.line_date)
    await assertCounterAccount(db, counter, statement.account_code)
    const [received, paid] = [Math.max(line.amount, 0), Math.max(-line.amount, 0)]
    const entry = await postEntry(db, {
      sourceType: 'bank_statement',
      sourceId: line.id,
      // Somebody chose its account: who chose the wrong one takes it back in the journal.
      isManual: true,
      // The bank's month is often closed by the time its statement comes.
      date: await firstOpenDay(db, line.line_date),
      journalType: 'bank',
      description: p_description ?? line.description ?? 'حركة من كشف البنك',
      lines: [
        { account: statement.account_code, debit: received, credit: paid },
        { account: counter, debit: paid, credit: received },
      ],
    })
    if (!entry) throw new Refusal('سطر بلا مبلغ لا يحتاج قيداً', { code: 'empty_entry' })
    const bookedId = await db.value<string>`
      select id from journal_entry_lines where entry_id = ${entry.id} and account_code = ${statement.account_code}`
    await pairLines(db, [{ lineId: line.id, bookedId: bookedId as string }])
    return entry
  },
})

/** Fees, interest, and money that was carried to the bank or comes from another one. */
async function assertCounterAccount(db: Db, code: string, bankCode: string): Promise<void> {
  await assertTypedAccounts(db, [code])
  const fits = await db.value<boolean>`
    select type in ('expense', 'revenue') or app.is_money(code) from accounts where code = ${code} and code <> ${bankCode}`
  if (!fits) {
    throw new Refusal('اختر حساب مصروف أو إيراد أو صندوقاً أو بنكاً آخر', { code: 'account_not_postable' })
  }
}

/**
 * What the statement and the books say of each other. The opening balance stands for all that went before, so the
 * statement is whole when its lines lead from there to its closing balance.
 */
export const bank_reconciliation_summary = procedure({
  may,
  args: ofStatement,
  run: async (db, { p_statement_id: id }) => {
    const summary = await summaryOf(db, id)
    if (!summary) throw noStatement()
    return summary
  },
})

const summaryOf = (db: Db, id: string) => db.row<{ difference: number }>`
  select book.balance as book_balance,
         book.balance - s.opening_balance - lines.paired as outstanding_ledger,
         lines.open as unmatched_statement,
         s.opening_balance + lines.paired + lines.open as adjusted_book,
         s.closing_balance as statement_closing,
         s.closing_balance - s.opening_balance - lines.paired - lines.open as difference,
         lines.paired_count as matched_count, lines.open_count as unmatched_count
    from bank_statements s
   cross join lateral (
     select coalesce(sum(debit - credit), 0) as balance from account_days
      where account_code = s.account_code and day <= s.to_date) book
   cross join lateral (
     select coalesce(sum(amount) filter (where matched_line_id is not null), 0) as paired,
            coalesce(sum(amount) filter (where matched_line_id is null), 0) as open,
            count(matched_line_id) as paired_count, count(*) - count(matched_line_id) as open_count
       from bank_statement_lines where statement_id = s.id) lines
   where s.id = ${id}`

/** From here on the statement stays as it is. */
export const close_bank_statement = procedure({
  may,
  args: ofStatement,
  run: async (db, { p_statement_id: id }) => {
    const statement = await openStatement(db, id)
    const summary = await summaryOf(db, id)
    if (summary?.difference !== 0) {
      throw new Refusal('أسطر الكشف لا تصل من رصيده الافتتاحي إلى الختامي — راجع الفرق أولاً', {
        status: 409,
        code: 'not_balanced',
      })
    }
    await db.rows`update bank_statements set status = 'reconciled', reconciled_at = app.now() where id = ${id}`
    await record(db, 'bank_statement_reconciled', statement, null)
  },
})

export const bank_delete_line = procedure({
  may,
  args: ofLine,
  run: async (db, { p_line_id }) => {
    const { line } = await openLine(db, p_line_id)
    await unpairLines(db, [line.id])
    await db.rows`delete from bank_statement_lines where id = ${line.id}`
  },
})

export const bank_delete_statement = procedure({
  may,
  args: ofStatement,
  run: async (db, { p_statement_id: id }) => {
    const { title } = await openStatement(db, id)
    const lines = await db.rows<{
      id: string
    }>`select id from bank_statement_lines where statement_id = ${id}`
    await unpairLines(
      db,
      lines.map((line) => line.id),
    )
    await db.rows`delete from bank_statements where id = ${id}`
    await recordActivity(db, {
      action: 'delete',
      entityType: 'bank_statement',
      entityId: id,
      details: `حذف كشف بنكي: ${title}`,
    })
  },
})

interface Statement {
  id: string
  account_code: string
  title: string
  status: 'open' | 'reconciled'
}

const noStatement = () => notFound('الكشف غير موجود — ربما حُذف')
const alreadyMatched = () =>
  new Refusal('سبقت مطابقة هذا السطر — حدّث الصفحة', { status: 409, code: 'already_matched' })

/** Locks the statement, and refuses one that is closed. The pairs of an account are made one after another. */
async function openStatement(db: Db, id: string): Promise<Statement> {
  const statement = await db.row<Statement>`
    select id, account_code, coalesce(nullif(trim(name), ''), from_date || ' → ' || to_date) as title, status
      from bank_statements where id = ${id} for update`
  if (!statement) throw noStatement()
  if (statement.status === 'reconciled') {
    throw new Refusal('الكشف مُقفَل — لا يقبل التعديل', { status: 409, code: 'closed' })
  }
  await db.rows`select id from accounts where code = ${statement.account_code} for no key update`
  return statement
}

interface StatementLine {
  id: string
  line_date: string
  description: string | null
  amount: number
  matched_line_id: string | null
}

async function openLine(db: Db, id: string): Promise<{ statement: Statement; line: StatementLine }> {
  const gone = () => notFound('السطر غير موجود — ربما حُذف')
  const statementId = await db.value<string>`select statement_id from bank_statement_lines where id = ${id}`
  if (!statementId) throw gone()
  const statement = await openStatement(db, statementId)
  // Read once the statement is ours: whoever had it before may have paired or deleted the line.
  const line = await db.row<StatementLine>`
    select id, line_date, description, amount, matched_line_id from bank_statement_lines where id = ${id}`
  if (!line) throw gone()
  return { statement, line }
}

const describe = ({ description, line_date: day, amount }: StatementLine) =>
  [description, day, amount].filter((part) => part !== null).join(' · ')

const record = (db: Db, action: Activity['action'], { id, title }: Statement, what: string | null) =>
  recordActivity(db, {
    action,
    entityType: 'bank_statement',
    entityId: id,
    details: what ? `${title} — ${what}` : title,
  })

declare module './contract.ts' {
  interface Areas {
    bankReconciliation: typeof import('./bank-reconciliation.ts')
  }
}
