import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { amountAboveZero } from '../arguments.ts'
import type { Db } from '../database/connection.ts'
import { account, postEntry } from '../posting/books/ledger.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'

/** The store's cash boxes and bank accounts, with what they hold and what went through them today. */
export const cash_bank_accounts = procedure({
  may: [
    'cash_bank',
    'bank_reconciliation',
    'cheques',
    'accounting_settings',
    'accounting_dashboard',
    'vouchers',
    'expenses',
    'payments',
  ],
  args: z.object({ p_active_only: z.boolean().default(true) }),
  run: (db, { p_active_only: activeOnly }) => db.rows`
    select a.id, a.code, a.name, a.type, a.parent_code, a.is_system, a.is_active, a.account_subtype, a.reconcile,
           coalesce(moved.balance, 0) as balance, coalesce(moved.today_in, 0) as today_in, coalesce(moved.today_out, 0) as today_out,
           -- No statement ever confirms what went through a cash box.
           case when a.account_subtype = 'cash' then 0
                else coalesce(moved.lines, 0) - (select count(*) from journal_entry_lines l
                       where l.account_code = a.code and l.reconciled_at is not null)
                     - (select count(*) from app.withdrawn_lines(a.code)) end as unreconciled_count,
           b.id as bank_id, b.name as bank_name, b.bank_name as bank_bank_name, b.account_number as bank_account_number, b.iban as bank_iban
      from accounts a left join bank_details b on b.account_code = a.code
      left join lateral (
        select sum(debit - credit) as balance, sum(lines) as lines, sum(debit) filter (where day = app.today()) as today_in,
               sum(credit) filter (where day = app.today()) as today_out
          from account_days where account_code = a.code) moved on true
     where a.account_subtype in ('cash', 'bank') and (a.is_active or not ${activeOnly})
     order by a.code`,
})

const text = z
  .string()
  .nullish()
  .transform((value) => value?.trim() || null)

/** Opens the next free account among those that hold money; a bank account gets its details with it. */
export const create_cash_account = procedure({
  may: 'cash_bank',
  args: z.object({
    p_account: z.object({
      name: z.string().trim().min(1),
      subtype: z.enum(['cash', 'bank']),
      bank_name: text,
      account_number: text,
      iban: text,
    }),
  }),
  run: async (db, { p_account: { name, subtype, ...details } }) => {
    // Two people who open one at the same moment get two codes.
    await db.row`select pg_advisory_xact_lock(hashtextextended('money accounts', hashtext(app.store_id()::text)))`
    const code = await db.value<string>`
      select code::text from generate_series(1110, 1199) code where code::text not in (select code from accounts) order by 1 limit 1`
    if (!code) throw new Refusal('استُخدمت كل الأكواد من 1110 إلى 1199 — أعد استخدام حساب موجود')
    await db.rows`
      insert into accounts (code, name, type, account_subtype, reconcile) values (${code}, ${name}, 'asset', ${subtype}, true)`
    if (subtype === 'bank') {
      await db.rows`
        insert into bank_details (account_code, name, bank_name, account_number, iban)
        values (${code}, ${name}, ${details.bank_name}, ${details.account_number}, ${details.iban})`
    }
    return { code, name }
  },
})

/** Moves money from one account to another. It leaves no drawer: what is in one belongs to its shift until that is closed. */
export const post_cash_transfer = procedure({
  may: 'cash_bank',
  args: z.object({
    p_transfer: z.object({
      from_code: z.string(),
      to_code: z.string(),
      amount: amountAboveZero,
      note: text,
      posting_date: z.iso.date().nullish(),
    }),
  }),
  run: async (db, { p_transfer: { from_code: from, to_code: to, amount, note, posting_date: date } }) => {
    if (from === to) throw new Refusal('لا يمكن التحويل من الحساب إلى نفسه')
    const names = await moneyAccountNames(db, [from, to])
    const sums = await db.row<{ amount: number; isAhead: boolean }>`
      select app.money(${amount}::numeric) as amount, coalesce(${date ?? null}::date > app.today(), false) as "isAhead"`
    if (!sums || sums.amount <= 0) throw new Refusal('مبلغ التحويل يجب أن يكون موجباً')
    if (sums.isAhead) throw new Refusal('تاريخ التحويل لم يأتِ بعد')
    const entry = await postEntry(db, {
      sourceType: 'transfer',
      sourceId: randomUUID(),
      date: date ?? null,
      journalType: [from, to].includes(account.cash) ? 'cash' : 'bank',
      description: note ?? `تحويل من ${names.get(from)} إلى ${names.get(to)}`,
      lines: [
        { account: to, debit: sums.amount },
        { account: from, credit: sums.amount },
      ],
    })
    return { entry_number: entry?.entry_number }
  },
})

async function moneyAccountNames(db: Db, codes: readonly string[]): Promise<ReadonlyMap<string, string>> {
  const rows = await db.rows<{ code: string; name: string }>`
    select code, name from accounts where code = any(${codes}::text[]) and app.is_money(code) and is_active`
  const names = new Map(rows.map(({ code, name }) => [code, name]))
  const unknown = codes.find((code) => !names.has(code))
  if (unknown) throw new Refusal(`الحساب ${unknown} ليس صندوقاً ولا حساباً بنكياً نشطاً`)
  return names
}

export const recent_transfers = procedure({
  may: 'cash_bank',
  args: z.object({ p_limit: z.number().int().min(1).max(1000).default(100) }),
  run: (db, { p_limit: limit }) => db.rows`
    select e.id as entry_id, e.source_id as transfer_id, e.entry_number, e.posting_date as entry_date, e.description,
           source.account_code as from_code, source.account_name as from_name,
           target.account_code as to_code, target.account_name as to_name, e.total_debit as amount
      from (select * from journal_entries where source_type = 'transfer'
             order by posting_date desc, created_at desc limit ${limit}) e
      join journal_entry_lines source on source.entry_id = e.id and source.credit > 0
      join journal_entry_lines target on target.entry_id = e.id and target.debit > 0
     order by e.posting_date desc, e.created_at desc`,
})

/** Each day on which an account moved, with what it held before and after. */
export const cash_book_daily = procedure({
  may: 'cash_bank',
  args: z.object({ p_account_code: z.string(), p_from: z.iso.date(), p_to: z.iso.date() }),
  run: (db, { p_account_code: code, p_from: from, p_to: to }) => db.rows`
    with days as (
      select day, sum(debit) as receipts, sum(credit) as payments from account_days
       where account_code = ${code} and day between ${from}::date and ${to}::date group by day
    ), before as (
      select coalesce(sum(debit - credit), 0) as balance from account_days where account_code = ${code} and day < ${from}::date
    )
    select day, before.balance + sum(receipts - payments) over (order by day) - (receipts - payments) as opening, receipts, payments,
           before.balance + sum(receipts - payments) over (order by day) as closing
      from days cross join before order by day`,
})

/** What an account held before a day, or at its end. */
export const account_balance_as_of = procedure({
  may: ['cash_bank', 'bank_reconciliation'],
  args: z.object({
    p_account_code: z.string(),
    p_as_of: z.iso.date(),
    p_inclusive: z.boolean().default(false),
  }),
  run: (db, { p_account_code: code, p_as_of: day, p_inclusive: isIncluded }) => db.value<number>`
    select coalesce(sum(debit - credit), 0) from account_days
     where account_code = ${code} and (day < ${day}::date or (${isIncluded} and day = ${day}::date))`,
})

declare module './contract.ts' {
  interface Areas {
    cashBank: typeof import('./cash-bank.ts')
  }
}
