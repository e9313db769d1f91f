import { roundMoney } from '#src/core/rounding.ts'

/** What the money of a sale depends on; the till and the server count it with the same function. */
export type PaidSale = {
  total: number
  paid: number
  /** What another party owes of it. */
  credit_party_amount: number
  payment_method: 'cash' | 'card' | 'bankak' | 'credit' | 'split' | 'wallet' | 'transfer'
  payment_details: Readonly<Record<string, unknown>> | null
}

export type SaleTender = { method: Exclude<PaidSale['payment_method'], 'credit' | 'split'>; amount: number }

/** A bank transfer that the cashier has only seen on a phone. Where it is usual, the rest of a split sale is one too. */
export const isTransfer = (sale: PaidSale, country: string): boolean =>
  sale.payment_method === 'bankak' ||
  (sale.payment_method === 'split' && country === 'SD' && Number(sale.payment_details?.bankak ?? 0) > 0)

/** What the customer handed over, without the change that went back. */
export function saleTenders(sale: PaidSale, decimals: number): SaleTender[] {
  const rounded = (amount: number) => roundMoney(amount, decimals)
  const due = rounded(sale.total - sale.credit_party_amount)
  if (sale.payment_method === 'split') {
    const details = sale.payment_details ?? {}
    const part = (key: string) => Math.max(0, Number(details[key] ?? 0) || 0)
    const cash = rounded(Math.min(part('cash'), due))
    return [
      { method: 'cash', amount: cash },
      { method: part('bankak') > 0 ? 'bankak' : 'card', amount: rounded(due - cash) },
    ]
  }
  const method = sale.payment_method === 'credit' ? 'cash' : sale.payment_method
  // A coin that lies between two roundings is nothing owed, except on account, where it is what the customer owes.
  const slack = sale.payment_method === 'credit' ? 0 : 1.1 / 10 ** decimals
  return [{ method, amount: due - sale.paid <= slack ? due : rounded(sale.paid) }]
}
