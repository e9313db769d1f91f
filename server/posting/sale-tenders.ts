import { roundMoney } from '#src/domain/cart/rounding.ts'
import type { SaleInput } from './sale-input.ts'
import type { Tender, TenderMethod } from './tenders.ts'

/** A bank transfer that the cashier has only seen on a phone. Where it is usual, the rest of a split sale is one too. */
export const isTransfer = (sale: SaleInput, country: string): boolean =>
  sale.payment_method === 'bankak' ||
  (sale.payment_method === 'split' && country === 'SD' && Number(sale.payment_details?.bankak ?? 0) > 0)

/** What the customer handed over, without the change that went back. */
export function saleTenders(sale: SaleInput, decimals: number): Tender[] {
  const rounded = (amount: number) => roundMoney(amount, decimals)
  const due = rounded(sale.total - sale.credit_party_amount)
  if (sale.payment_method === 'split') {
    const details = sale.payment_details ?? {}
    const part = (key: string) => Math.max(0, Number(details[key] ?? 0) || 0)
    const cash = Math.min(part('cash'), due)
    const other: TenderMethod = part('bankak') > 0 ? 'bankak' : 'card'
    return [
      { method: 'cash', amount: rounded(cash) },
      { method: other, amount: rounded(due - cash) },
    ]
  }
  const method = sale.payment_method === 'credit' ? 'cash' : sale.payment_method
  // Paid and total travel with four decimals, and may be rounded to either side: one coin less is nothing owed, except
  // on account, where it is what the customer owes.
  const slack = sale.payment_method === 'credit' ? 0 : 1.1 / 10 ** decimals
  const isPaid = due - sale.paid <= slack
  return [{ method, amount: isPaid ? due : rounded(sale.paid) }]
}
