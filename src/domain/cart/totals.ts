import { roundMoney } from '#src/core/rounding.ts'
import type { CartLine } from './line.ts'

/** What the arithmetic needs of a line; posted sales and handed-over carts have it too. */
export type PricedLine = Pick<CartLine, 'unitPrice' | 'quantity' | 'discount' | 'ruleDiscounts'>
export type TaxedLine = PricedLine & Pick<CartLine, 'taxRate'>

const sum = (amounts: Iterable<number>): number => {
  let total = 0
  for (const amount of amounts) total += amount
  return total
}

export const lineDiscount = (line: PricedLine): number =>
  line.discount + sum(line.ruleDiscounts.map((rule) => rule.amount))

export const lineNet = (line: PricedLine): number => line.unitPrice * line.quantity - lineDiscount(line)

export const cartSubtotal = (lines: readonly PricedLine[]): number => sum(lines.map(lineNet))

export const cartGross = (lines: readonly PricedLine[]): number =>
  sum(lines.map((line) => line.unitPrice * line.quantity))

export const cartItemDiscount = (lines: readonly PricedLine[]): number => sum(lines.map(lineDiscount))

export const cartQuantity = (lines: readonly Pick<CartLine, 'quantity'>[]): number =>
  sum(lines.map((line) => line.quantity))

export type TaxSplit<Line = CartLine> = {
  items: Line[]
  totalTax: number
  feeTax: number
  /** Rates in the order in which the lines first show them. */
  byRate: Map<number, number>
  isMixed: boolean
}

/**
 * Spreads the invoice discount over the lines by their share of the subtotal and taxes what remains. Rounding comes
 * last: the total is the rounded sum of the exact taxes, not the sum of the rounded ones.
 */
export function splitTaxByRate<Line extends TaxedLine>(
  lines: readonly Line[],
  invoiceDiscount: number,
  fee: number,
  feeRate: number,
  decimals = 2,
): TaxSplit<Line & { taxAmount: number }> {
  const subtotal = cartSubtotal(lines)
  const discount = Math.min(Math.max(0, invoiceDiscount), Math.max(0, subtotal))
  const exact = new Map<number, number>()
  const add = (rate: number, tax: number) => exact.set(rate, (exact.get(rate) ?? 0) + tax)

  const items = lines.map((line) => {
    const net = lineNet(line)
    const share = subtotal > 0 ? (net / subtotal) * discount : 0
    const tax = (Math.max(0, net - share) * line.taxRate) / 100
    add(line.taxRate, tax)
    return { ...line, taxAmount: roundMoney(tax, decimals) }
  })
  const feeTax = (Math.max(0, fee) * feeRate) / 100
  if (feeTax > 0) add(feeRate, feeTax)

  return {
    items,
    totalTax: roundMoney(sum(exact.values()), decimals),
    feeTax: roundMoney(feeTax, decimals),
    byRate: new Map([...exact].map(([rate, tax]) => [rate, roundMoney(tax, decimals)])),
    isMixed: exact.size > 1,
  }
}

/** What the customer pays, in whole coins: rounded once, here, for the screen, the receipt and the books. */
export const totalDue = (
  subtotal: number,
  { discount, tax, fee }: { discount: number; tax: number; fee: number },
  decimals = 2,
): number => roundMoney(Math.max(0, subtotal - discount) + tax + fee, decimals)

export type CartTotalsInput = {
  items: readonly CartLine[]
  invoiceDiscount: number
  promoDiscount: number
  loyaltyDiscount: number
  couponDiscount: number
  extraFee: number
  defaultTaxRate: number
  paid: number
  splitCash: number
  /** Decimals of the store's currency. */
  decimals?: number
}

export type CartTotals = {
  subtotal: number
  itemDiscount: number
  effectiveInvoiceDiscount: number
  taxable: number
  tax: TaxSplit
  total: number
  change: number
  splitCash: number
  splitCard: number
}

export function computeCartTotals(input: CartTotalsInput): CartTotals {
  const decimals = input.decimals ?? 2
  const money = (amount: number) => roundMoney(amount, decimals)
  const subtotal = cartSubtotal(input.items)
  const typed = Math.min(Math.max(0, input.invoiceDiscount), subtotal)
  const effectiveInvoiceDiscount = money(
    Math.min(subtotal, typed + input.promoDiscount + input.loyaltyDiscount + input.couponDiscount),
  )
  const taxable = Math.max(0, subtotal - effectiveInvoiceDiscount)
  const fee = money(Math.max(0, input.extraFee))
  const tax = splitTaxByRate(input.items, effectiveInvoiceDiscount, fee, input.defaultTaxRate, decimals)
  const total = totalDue(subtotal, { discount: effectiveInvoiceDiscount, tax: tax.totalTax, fee }, decimals)
  const splitCash = Math.min(Math.max(0, input.splitCash), total)
  return {
    subtotal,
    itemDiscount: cartItemDiscount(input.items),
    effectiveInvoiceDiscount,
    taxable,
    tax,
    total,
    change: money(input.paid - total),
    splitCash,
    splitCard: money(total - splitCash),
  }
}

const notes = [5, 10, 20, 50, 100, 200, 500, 1000]

/** The notes that a customer is likely to hand over: above the amount and less than 500 above it. */
export const quickCashAmounts = (amount: number): number[] =>
  notes.filter((note) => note > amount && note - amount < 500).slice(0, 4)
