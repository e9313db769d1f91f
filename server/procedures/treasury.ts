import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import { amount, amountAboveZero, text } from '../arguments.ts'
import { momentOf } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { account, firstOpenDay, lockParties } from '../posting/ledger.ts'
import { nextNumber } from '../posting/numbers.ts'
import { bookMoney } from '../posting/party-payment.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'
import { postingFor } from '../rights.ts'

const moment = z.iso.datetime({ offset: true })

export const post_expense = procedure({
  may: 'expenses',
  args: z.object({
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
      created_at: moment.optional(),
    }),
  }),
  run: async (db, { p_expense: expense }, caller) => {
    const userId = await postingFor(db, caller, expense.user_id)
    const before = await expenseReply(db, expense.id)
    if (before) return before
    const at = momentOf(caller, expense.created_at)
    const written = await db.row<{ amount: number; expense_date: string }>`
      insert into expenses (id, title, amount, category, cost_center, cost_center_id, payment_method, expense_date, user_id,
        employee_id, notes, created_at)
      values (${expense.id}, ${expense.title}, app.money(${expense.amount}::numeric), ${expense.category}, ${expense.cost_center},
        ${expense.cost_center_id ?? null}, ${expense.payment_method}, coalesce(${expense.expense_date ?? null}::date, app.local_date(${at})),
        ${userId}, ${expense.employee_id ?? null}, ${expense.notes}, ${at})
      on conflict do nothing returning amount, expense_date`
    if (!written) return expenseReply(db, expense.id)
    const { entry, shiftId } = await bookMoney(db, {
      sourceType: 'expense',
      id: expense.id,
      userId,
      amount: -written.amount,
      method: expense.payment_method,
      description: expense.title,
      date: await firstOpenDay(db, written.expense_date),
      at,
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
    return { id: expense.id, entry_number: entry?.entry_number ?? null }
  },
})

const expenseReply = (db: Db, id: string) => db.row`
  select x.id, e.entry_number from expenses x left join journal_entries e on e.id = x.entry_id where x.id = ${id}`

export const post_voucher = procedure({
  may: 'vouchers',
  args: z.object({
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
      created_at: moment.optional(),
    }),
  }),
  run: async (db, { p_voucher: voucher }, caller) => {
    const userId = await postingFor(db, caller, voucher.user_id)
    await db.row`select pg_advisory_xact_lock(hashtextextended(${voucher.id}, 0))`
    const before = await voucherReply(db, voucher.id)
    if (before) return before
    const at = momentOf(caller, voucher.created_at)
    const { day, amount, party } = (await db.row<{ day: string; amount: number; party: string | null }>`
      select coalesce(${voucher.voucher_date ?? null}::date, app.local_date(${at})) as day,
             app.money(${voucher.amount}::numeric) as amount,
             coalesce((select name from customers where id = ${voucher.party_id ?? null} and ${voucher.party_type ?? null} = 'customer'),
                      (select name from suppliers where id = ${voucher.party_id ?? null} and ${voucher.party_type ?? null} = 'supplier')) as party`) as {
      day: string
      amount: number
      party: string | null
    }
    if (voucher.party_id && !party) throw new Refusal('الطرف غير موجود', { status: 409, code: '23503' })
    const isReceipt = voucher.type === 'receipt'
    await lockParties(db, [voucher.party_id])
    const number = await nextNumber(db, `voucher_${voucher.type}`, isReceipt ? 'RV' : 'PV')
    const { entry, moneyAccount } = await bookMoney(db, {
      sourceType: isReceipt ? 'receipt_voucher' : 'payment_voucher',
      id: voucher.id,
      userId,
      amount: isReceipt ? amount : -amount,
      method: voucher.method,
      description: `${isReceipt ? 'سند قبض' : 'سند صرف'} ${number}${voucher.notes ? ` — ${voucher.notes}` : ''}`,
      date: await firstOpenDay(db, day),
      at,
      counter: {
        account: voucher.account_code,
        partyType: voucher.party_type ?? null,
        partyId: voucher.party_id ?? null,
        costCenterId: voucher.cost_center_id ?? null,
      },
    })
    await db.row`
      insert into vouchers (id, voucher_number, type, voucher_date, party_type, party_id, party_name, account_code,
        counter_account_code, amount, method, cost_center_id, entry_id, notes, user_id, created_at)
      values (${voucher.id}, ${number}, ${voucher.type}, ${day}, ${voucher.party_type ?? null}, ${voucher.party_id ?? null},
        ${party ?? voucher.party_name}, ${voucher.account_code}, ${moneyAccount}, ${amount}, ${voucher.method},
        ${voucher.cost_center_id ?? null}, ${entry?.id ?? null}, ${voucher.notes}, ${userId}, ${at})`
    await recordActivity(db, {
      action: 'voucher_created',
      entityType: 'voucher',
      entityId: voucher.id,
      details: `${number}: ${amount}`,
    })
    return { ...(await voucherReply(db, voucher.id)), entry_number: entry?.entry_number ?? null }
  },
})

const voucherReply = (db: Db, id: string) => db.row`
  select v.id, v.voucher_number, v.type, v.voucher_date, v.party_type, v.party_id, v.party_name, v.account_code,
         v.counter_account_code, v.amount, v.method, v.cost_center_id, v.entry_id, v.notes, v.user_id, v.created_at,
         e.entry_number
    from vouchers v left join journal_entries e on e.id = v.entry_id where v.id = ${id}`

declare module './contract.ts' {
  interface Areas {
    treasury: typeof import('./treasury.ts')
  }
}
