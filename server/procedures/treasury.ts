import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import { amount, amountAboveZero, text } from '../arguments.ts'
import { momentOf } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { account, firstOpenDay, lockParties, reverseEntry } from '../posting/ledger.ts'
import { bookMoney, unbookMoney } from '../posting/party-payment.ts'
import { correctClosedShift } from '../posting/shifts.ts'
import { assertTypedAccounts } from '../posting/typed-accounts.ts'
import { bookVoucher } from '../posting/vouchers.ts'
import { procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'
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
        ${expense.cost_center_id ?? null}, ${expense.payment_method}, least(coalesce(${expense.expense_date ?? null}::date, app.local_date(${at})), app.today()),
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
    const before = (await voucherReply(db, voucher.id)) ?? (await cancelledReply(db, voucher.id))
    if (before) return before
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
    })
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

const cancelledReply = (db: Db, id: string) =>
  db.value<object>`select answer from cancelled_vouchers where id = ${id}`

/** Reverses the entry, gives the money back and removes the voucher. Its identifier stays taken. */
export const cancel_voucher = procedure({
  may: 'vouchers',
  args: z.object({ p_voucher_id: z.guid() }),
  run: async (db, { p_voucher_id: id }) => {
    await db.row`select pg_advisory_xact_lock(hashtextextended(${id}, 0))`
    const voucher = await db.row<{
      voucher_number: string
      type: string
      amount: number
      party_id: string | null
      entry_id: string | null
    }>`select voucher_number, type, amount, party_id, entry_id from vouchers where id = ${id} for update`
    // A second press finds the work done.
    if (!voucher && (await cancelledReply(db, id))) return null
    if (!voucher) throw notFound('السند غير موجود')
    const { voucher_number: number, type } = voucher
    await lockParties(db, [voucher.party_id])
    const answer = await voucherReply(db, id)
    await db.rows`insert into cancelled_vouchers (id, answer) values (${id}, ${JSON.stringify(answer)}::jsonb)`
    const shifts = await unbookMoney(db, id)
    await db.rows`delete from vouchers where id = ${id}`
    if (voucher.entry_id) {
      await reverseEntry(db, voucher.entry_id, {
        sourceType: 'reversal',
        sourceId: id,
        description: `إلغاء ${type === 'receipt' ? 'سند قبض' : 'سند صرف'} ${number}`,
      })
    }
    for (const shift of shifts) await correctClosedShift(db, shift)
    await recordActivity(db, {
      action: 'voucher_deleted',
      entityType: 'voucher',
      entityId: id,
      details: `${number}: ${voucher.amount}`,
    })
    return null
  },
})

declare module './contract.ts' {
  interface Areas {
    treasury: typeof import('./treasury.ts')
  }
}
