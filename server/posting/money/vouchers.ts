/*
 * Turns a receipt or a payment into a numbered voucher with its money booked against a chosen
 * account. The party is locked first, then the number is taken, then the money is booked. The
 * voucher's row comes last, because it stores the money account and the entry that the booking
 * gives back.
 */
import type { Db } from '../../database/connection.ts'
import { firstOpenDay, lockParties } from '../books/ledger.ts'
import { nextNumber } from '../books/numbers.ts'
import { type BookedMoney, bookMoney, type MoneyDocument } from './party-payment.ts'
import type { TenderMethod } from './tenders.ts'

export interface NewVoucher extends Pick<MoneyDocument, 'id' | 'userId' | 'at' | 'till' | 'pays'> {
  type: 'receipt' | 'payment'
  amount: number
  method: TenderMethod
  /** What the money is for. */
  account: string
  partyType: 'customer' | 'supplier' | null
  partyId: string | null
  partyName: string | null
  costCenterId?: string | null
  notes: string | null
  day: string
}

/** Writes a voucher with its number, its money and its entry. */
export async function bookVoucher(db: Db, voucher: NewVoucher): Promise<BookedMoney & { number: string }> {
  const {
    id,
    userId,
    at,
    till,
    pays,
    amount,
    method,
    partyType,
    partyId,
    costCenterId = null,
    notes,
    day,
  } = voucher
  const isReceipt = voucher.type === 'receipt'
  // Comes before the number, whose counter stays locked until the transaction ends: waiting for a
  // party with it in hand would hold up other vouchers of the same type.
  await lockParties(db, [partyId])
  const number = await nextNumber(db, `voucher_${voucher.type}`, isReceipt ? 'RV' : 'PV')
  // The sign gives the direction: 50 is booked as 50 for a receipt and as -50 for a payment, while
  // the voucher's row keeps 50 for both.
  const booked = await bookMoney(db, {
    sourceType: isReceipt ? 'receipt_voucher' : 'payment_voucher',
    id,
    userId,
    amount: isReceipt ? amount : -amount,
    method,
    description: `${isReceipt ? 'سند قبض' : 'سند صرف'} ${number}${notes ? ` — ${notes}` : ''}`,
    date: await firstOpenDay(db, day),
    at,
    counter: { account: voucher.account, partyType, partyId, costCenterId },
    ...(till && { till }),
    ...(pays !== undefined && { pays }),
  })
  // The row keeps the day that was asked for, even where `firstOpenDay` dated the entry otherwise,
  // and a method other than cash is stored as bank.
  await db.row`
    insert into vouchers (id, voucher_number, type, voucher_date, party_type, party_id, party_name, account_code,
      counter_account_code, amount, method, cost_center_id, entry_id, notes, user_id, created_at)
    values (${id}, ${number}, ${voucher.type}, ${day}, ${partyType}, ${partyId}, ${voucher.partyName}, ${voucher.account},
      ${booked.moneyAccount}, ${amount}, ${method === 'cash' ? 'cash' : 'bank'}, ${costCenterId}, ${booked.entry?.id ?? null},
      ${notes}, ${userId}, ${at})`
  return { ...booked, number }
}
