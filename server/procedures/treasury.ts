import { z } from 'zod'
import { partExpression } from '#src/core/search-filter.ts'
import { isNoSalary, seesPaidSalaries } from '../access.ts'
import { recordActivity } from '../activity.ts'
import { amount, amountAboveZero, clockBehind, text } from '../arguments.ts'
import { type Caller, momentOf } from '../caller.ts'
import { Conditions } from '../conditions.ts'
import type { Db } from '../database/connection.ts'
import { period } from '../period.ts'
import { account, assertOpenDay, firstOpenDay, lockParties } from '../posting/books/ledger.ts'
import { assertTypedAccounts } from '../posting/books/typed-accounts.ts'
import { lockDocument } from '../posting/lock-document.ts'
import {
  assertSameAmount,
  deletedDocument,
  type PostedBefore,
  takeBackDocument,
} from '../posting/money/deleted-documents.ts'
import { bookMoney } from '../posting/money/party-payment.ts'
import { bookVoucher } from '../posting/money/vouchers.ts'
import { procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'
import { postingFor } from '../rights.ts'

const moment = z.iso.datetime({ offset: true })
/** What has waited on a device moves to the first open day where its own is closed; who is asked now can choose another. */
const dating = { p_may_move: z.boolean().default(true) }

export const post_expense = procedure({
  may: 'expenses',
  args: z.object({
    ...dating,
    p_expense: z.object({
      id: z.guid(),
      user_id: z.guid().nullish(),
      title: z.string().trim().min(1),
      amount,
      category: text,
      cost_center: text,
      cost_center_id: z.guid().nullish(),
      payment_method: z.enum(['cash', 'bank', 'card']).default('cash').catch('cash'),
      expense_date: z.iso.date().nullish(),
      employee_id: z.guid().nullish(),
      notes: text,
      shift_id: z.guid().nullish(),
      clock_behind: clockBehind,
      created_at: moment.optional(),
    }),
  }),
  run: async (db, { p_expense: expense, p_may_move: mayMove }, caller) => {
    const userId = await postingFor(db, caller, expense.user_id)
    await lockDocument(db, expense.id)
    const before = (await postedExpense(db, expense.id)) ?? (await deletedDocument(db, expense.id))
    if (before) {
      await assertSameAmount(db, before, expense.amount)
      return before
    }
    const at = momentOf(caller, expense.created_at)
    const written = (await db.row<{ amount: number; expense_date: string }>`
      insert into expenses (id, title, amount, category, cost_center, cost_center_id, payment_method, expense_date, user_id,
        employee_id, notes, created_at)
      values (${expense.id}, ${expense.title}, app.money(${expense.amount}::numeric), ${expense.category}, ${expense.cost_center},
        ${expense.cost_center_id ?? null}, ${expense.payment_method}, least(coalesce(${expense.expense_date ?? null}::date, app.local_date(${at})), app.today()),
        ${userId}, ${expense.employee_id ?? null}, ${expense.notes}, ${at})
      returning amount, expense_date`) as { amount: number; expense_date: string }
    if (!mayMove) await assertOpenDay(db, written.expense_date)
    const { entry, shiftId } = await bookMoney(db, {
      sourceType: 'expense',
      id: expense.id,
      userId,
      amount: -written.amount,
      method: expense.payment_method,
      description: expense.title,
      date: await firstOpenDay(db, written.expense_date),
      at,
      till: expense,
      counter: {
        account: expense.category === 'رواتب' ? account.salaries : account.operatingExpenses,
        costCenterId: expense.cost_center_id ?? null,
        notes: expense.category,
      },
    })
    await db.query('update expenses set entry_id = $2, shift_id = $3 where id = $1', [
      expense.id,
      entry?.id ?? null,
      shiftId,
    ])
    await recordActivity(db, {
      action: 'expense_added',
      entityType: 'expense',
      entityId: expense.id,
      details: `${expense.title}: ${written.amount}`,
    })
    return { id: expense.id, amount: written.amount, entry_number: entry?.entry_number ?? null }
  },
})

const postedExpense = (db: Db, id: string) => db.row<PostedBefore>`
  select x.id, x.amount, e.entry_number
    from expenses x left join journal_entries e on e.id = x.entry_id where x.id = ${id}`

/** Reverses the entry, gives the money back and removes the expense. */
export const delete_expense = procedure({
  may: 'expenses',
  args: z.object({ p_expense_id: z.guid() }),
  run: async (db, { p_expense_id: id }) => {
    await lockDocument(db, id)
    const expense = await db.row<{ title: string; amount: number; entry_id: string | null; is_pay: boolean }>`
      select title, amount, entry_id, exists (select from employee_ledger l where l.id = x.id) as is_pay
        from expenses x where id = ${id} for update`
    // A second press finds the work done.
    if (!expense && (await deletedDocument(db, id))) {
      const reversal = await db.value<string>`
        select entry_number from journal_entries where source_id = ${id} and reversal_of is not null`
      return { reversed: reversal !== undefined, reversal_entry_number: reversal ?? null }
    }
    if (!expense) throw notFound('المصروف غير موجود')
    if (expense.is_pay) {
      throw new Refusal('هذا المصروف راتب صُرف لموظف — لا يُحذف من المصروفات', {
        status: 409,
        code: 'salary_expense',
      })
    }
    const posted = (await postedExpense(db, id)) as PostedBefore
    await db.rows`delete from expenses where id = ${id}`
    const reversal = await takeBackDocument(db, {
      id,
      entryId: expense.entry_id,
      posted,
      description: `حذف مصروف ${expense.title}`,
    })
    await recordActivity(db, {
      action: 'expense_deleted',
      entityType: 'expense',
      entityId: id,
      details: `${expense.title}: ${expense.amount}`,
    })
    return { reversed: reversal !== null, reversal_entry_number: reversal?.entry_number ?? null }
  },
})

/** By the days on which they were recorded, whatever day they are booked on. */
const expenseFilters = { ...period, p_search: text, p_category: text }

function askedExpenses(caller: Caller, filters: z.output<z.ZodObject<typeof expenseFilters>>): Conditions {
  const asked = new Conditions()
  if (!seesPaidSalaries(caller)) asked.add(isNoSalary('expenses'))
  const { p_from, p_to, p_search, p_category } = filters
  if (p_from) asked.add('created_at >= (select app.day_start(?::date))', p_from)
  if (p_to) asked.add('created_at < (select app.day_start(?::date + 1))', p_to)
  if (p_category) asked.add('category = ?', p_category)
  if (p_search) asked.add('concat_ws(chr(10), title, notes) ~* ?', partExpression(p_search))
  return asked
}

export const list_expenses = procedure({
  may: 'expenses',
  reads: true,
  args: z.object({
    ...expenseFilters,
    p_limit: z.number().int().min(1).max(5000).default(500),
    p_offset: z.number().int().min(0).default(0),
  }),
  run: (db, { p_limit, p_offset, ...filters }, caller) => {
    const asked = askedExpenses(caller, filters)
    return db.query(
      `select id, title, amount, category, cost_center, cost_center_id, payment_method, expense_date, user_id, employee_id,
              notes, created_at
         from expenses ${asked.where} order by created_at desc, id desc
        limit ${asked.value(p_limit)}::int offset ${asked.value(p_offset)}::int`,
      asked.values,
    )
  },
})

/** The sums of all expenses that match; of equal ones the category that was used last comes first. */
export const expenses_by_category = procedure({
  may: 'expenses',
  reads: true,
  args: z.object(expenseFilters),
  run: (db, filters, caller) => {
    const asked = askedExpenses(caller, filters)
    return db.query(
      `select category, sum(amount) as total, count(*) as count from expenses ${asked.where}
        group by category order by total desc, max(created_at) desc`,
      asked.values,
    )
  },
})

export const post_voucher = procedure({
  may: 'vouchers',
  args: z.object({
    ...dating,
    p_voucher: z.object({
      id: z.guid(),
      user_id: z.guid().nullish(),
      type: z.enum(['receipt', 'payment']),
      amount: amountAboveZero,
      account_code: z.string().min(1),
      method: z.enum(['cash', 'bank']).default('cash').catch('cash'),
      party_type: z.enum(['customer', 'supplier']).nullish(),
      party_id: z.guid().nullish(),
      party_name: text,
      cost_center_id: z.guid().nullish(),
      notes: text,
      voucher_date: z.iso.date().nullish(),
      shift_id: z.guid().nullish(),
      clock_behind: clockBehind,
      created_at: moment.optional(),
    }),
  }),
  run: async (db, { p_voucher: voucher, p_may_move: mayMove }, caller) => {
    const userId = await postingFor(db, caller, voucher.user_id)
    await lockDocument(db, voucher.id)
    const before = (await postedVoucher(db, voucher.id)) ?? (await deletedDocument(db, voucher.id))
    if (before) {
      await assertSameAmount(db, before, voucher.amount)
      return before
    }
    await assertTypedAccounts(db, [voucher.account_code])
    const at = momentOf(caller, voucher.created_at)
    const { day, amount, party } = (await db.row<{ day: string; amount: number; party: string | null }>`
      select least(coalesce(${voucher.voucher_date ?? null}::date, app.local_date(${at})), app.today()) as day,
             app.money(${voucher.amount}::numeric) as amount,
             coalesce((select name from customers where id = ${voucher.party_id ?? null} and ${voucher.party_type ?? null} = 'customer'),
                      (select name from suppliers where id = ${voucher.party_id ?? null} and ${voucher.party_type ?? null} = 'supplier')) as party`) as {
      day: string
      amount: number
      party: string | null
    }
    if (voucher.party_id && !party) throw new Refusal('الطرف غير موجود', { status: 409, code: '23503' })
    if (!mayMove) await assertOpenDay(db, day)
    const { entry, number } = await bookVoucher(db, {
      id: voucher.id,
      type: voucher.type,
      userId,
      amount,
      method: voucher.method,
      account: voucher.account_code,
      partyType: voucher.party_type ?? null,
      partyId: voucher.party_id ?? null,
      partyName: party ?? voucher.party_name,
      costCenterId: voucher.cost_center_id ?? null,
      notes: voucher.notes,
      day,
      at,
      till: voucher,
    })
    await recordActivity(db, {
      action: 'voucher_created',
      entityType: 'voucher',
      entityId: voucher.id,
      details: `${number}: ${amount}`,
    })
    return { ...(await postedVoucher(db, voucher.id)), entry_number: entry?.entry_number ?? null }
  },
})

/** With `allocated`, what it has paid of invoices and bills that were open. */
const postedVoucher = (db: Db, id: string) => db.row<PostedBefore>`
  select v.id, v.voucher_number, v.type, v.voucher_date, v.party_type, v.party_id, v.party_name, v.account_code,
         v.counter_account_code, v.amount, v.method, v.cost_center_id, v.entry_id, v.notes, v.user_id, v.created_at,
         e.entry_number, (
           select coalesce(sum(s.amount), 0) from journal_entry_lines l cross join lateral (
             select amount from settlements where credit_line_id = l.id and l.account_code = '1103'
             union all
             select amount from settlements where debit_line_id = l.id and l.account_code = '2101') s
            where l.entry_id = v.entry_id) as allocated
    from vouchers v left join journal_entries e on e.id = v.entry_id where v.id = ${id}`

/** Reverses the entry, gives the money back and removes the voucher. Its identifier stays taken. */
export const cancel_voucher = procedure({
  may: 'vouchers',
  args: z.object({ p_voucher_id: z.guid() }),
  run: async (db, { p_voucher_id: id }) => {
    await lockDocument(db, id)
    const voucher = await db.row<{
      voucher_number: string
      type: string
      amount: number
      party_id: string | null
      entry_id: string | null
    }>`select voucher_number, type, amount, party_id, entry_id from vouchers where id = ${id} for update`
    // A second press finds the work done.
    if (!voucher && (await deletedDocument(db, id))) return null
    if (!voucher) throw notFound('السند غير موجود')
    const { voucher_number: number, type } = voucher
    await lockParties(db, [voucher.party_id])
    const posted = (await postedVoucher(db, id)) as PostedBefore
    await db.rows`delete from vouchers where id = ${id}`
    await takeBackDocument(db, {
      id,
      entryId: voucher.entry_id,
      posted,
      description: `إلغاء ${type === 'receipt' ? 'سند قبض' : 'سند صرف'} ${number}`,
    })
    await recordActivity(db, {
      action: 'voucher_deleted',
      entityType: 'voucher',
      entityId: id,
      details: `${number}: ${voucher.amount}`,
    })
    return null
  },
})

/** How many vouchers of a kind a period has, and what they come to. */
export const voucher_totals = procedure({
  may: 'vouchers',
  reads: true,
  args: z.object({ ...period, p_type: z.enum(['receipt', 'payment']) }),
  run: (db, { p_from, p_to, p_type }) => db.row`
    select count(*) as count, coalesce(sum(amount), 0) as total from vouchers
     where type = ${p_type} and (${p_from}::date is null or voucher_date >= ${p_from})
       and (${p_to}::date is null or voucher_date <= ${p_to})`,
})

declare module './contract.ts' {
  interface Areas {
    treasury: typeof import('./treasury.ts')
  }
}
