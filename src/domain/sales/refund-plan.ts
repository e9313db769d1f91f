import { z } from 'zod'
import { round4, roundMoney } from '#src/core/rounding.ts'

const saleItemWithRemaining = z.object({
  id: z.string(),
  /** Empty once the product has been deleted: its money can still go back. */
  product_id: z.string().nullable(),
  product_name: z.string(),
  unit_name: z.string().nullable(),
  quantity: z.number(),
  /** What can still come back. */
  remaining_qty: z.number(),
  unit_price: z.number(),
  total: z.number(),
  /** Percent. */
  tax_rate: z.number(),
  tax_amount: z.number(),
  /** The line's serial numbers that are still with the customer. */
  serials: z.array(z.string()),
})
export type SaleItemWithRemaining = z.output<typeof saleItemWithRemaining>

/** A sale with all that decides what its goods are worth when they come back. */
export const refundableSale = z.object({
  id: z.string(),
  invoice_number: z.string(),
  status: z.string(),
  customer_id: z.string().nullable(),
  credit_party_id: z.string().nullable(),
  branch_id: z.string().nullable(),
  subtotal: z.number(),
  discount: z.number(),
  tax: z.number(),
  extra_fee: z.number(),
  /** The part of the fee that was asked for serving the goods: it comes back with them. */
  service_charge: z.number().default(0),
  total: z.number(),
  /** The share that another party, such as an insurer, took over. */
  credit_party_amount: z.number(),
  /** What the customer still owes for this sale. */
  owed: z.number(),
  /** What earlier refunds gave back: altogether, of the tax, and to the other party. */
  refunded_total: z.number(),
  refunded_tax: z.number(),
  refunded_party_amount: z.number(),
  /** It was dispensed by a prescription, which covers what is taken instead too. */
  has_prescription: z.boolean().default(false),
  /** Of the store's currency. */
  decimals: z.number(),
  lines: z.array(saleItemWithRemaining),
})
export type RefundableSale = z.output<typeof refundableSale>

export interface GoodsHandedIn {
  /** Without it the product's lines are taken, those with a named serial number or at the named price first. */
  sale_item_id?: string | null
  product_id?: string | null
  quantity: number
  unit_price?: number | null
  serials?: readonly string[] | null
}

export interface RefundPart {
  line: SaleItemWithRemaining
  quantity: number
  serials: string[]
  /** What had been paid for it: after its share of the invoice discount, before tax. */
  net: number
  tax: number
  /** Of these, what had been asked for serving it: that has a tax rate of its own. */
  service: { net: number; tax: number }
}

export interface RefundPlan {
  parts: RefundPart[]
  /** More was handed in than the sale has left. */
  isTooMuch: boolean
  /** Named, but not on the lines that come back, or more of them than pieces. */
  wrongSerials: string[]
  /** How much of the sale's goods is back after this refund, from 0 to 1. */
  share: number
  total: number
  tax: number
  /** The total goes back in this order: to the party that took over a share, off the customer's debt, in cash. */
  toParty: number
  /** What of the other party's share is the customer's own deposit, back on their account. */
  deposit: number
  offDebt: number
  cash: number
}

/** Quantities have four decimals: less than half of the last one is left over from calculating. */
const dust = 0.000_05

const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0)

/** What goods are worth that a customer hands in, and who gets it. The screen shows it and the server posts it. */
export function planRefund(sale: RefundableSale, handedIn: readonly GoodsHandedIn[]): RefundPlan {
  const { taken, isTooMuch, wrongSerials } = takeFromLines(sale.lines, handedIn)
  const worthOf = lineWorth(sale)
  const back = sale.lines.map((line) => {
    const left = line.remaining_qty - (taken.get(line.id)?.quantity ?? 0)
    const quantity = line.quantity - left
    return { line, quantity, isWhole: left < dust, ...worthOf(line, quantity) }
  })
  const parts = back.flatMap(({ line, isWhole }) => {
    const part = taken.get(line.id)
    if (!part) return []
    // With the last piece of a line every serial number is back, named or not.
    const serials = isWhole ? line.serials : part.serials
    return { line, quantity: part.quantity, serials, ...worthOf(line, part.quantity) }
  })

  // Rounded over all that has come back by now: many small refunds together never give back more than was paid.
  const money = (amount: number) => roundMoney(amount, sale.decimals)
  const isWhole = back.every((line) => line.isWhole)
  const isAllPaidBack = isWhole && sale.extra_fee - sale.service_charge < 0.005
  const tax = isAllPaidBack ? sale.tax : money(sum(back.map((line) => line.tax)))
  const worth = isAllPaidBack ? sale.total : money(sum(back.map((line) => line.net)) + tax)
  const total = money(Math.max(0, worth - sale.refunded_total))
  const partyWorth = sale.total > 0 ? money((worth * sale.credit_party_amount) / sale.total) : 0
  const toParty = money(Math.min(total, Math.max(0, partyWorth - sale.refunded_party_amount)))
  // A share on the customer's own account is a deposit that was used up: where that had paid older debts, it stands open
  // among what is owed here, and is settled by what comes back to it.
  const isOwnShare = sale.credit_party_id !== null && sale.credit_party_id === sale.customer_id
  const owed = isOwnShare ? sale.owed - toParty : sale.owed
  const offDebt = round4(Math.min(total - toParty, Math.max(0, owed)))
  return {
    parts,
    isTooMuch,
    wrongSerials,
    share: isWhole ? 1 : goodsBack(back),
    total,
    tax: round4(Math.min(total, Math.max(0, tax - sale.refunded_tax))),
    toParty,
    deposit: isOwnShare ? toParty : 0,
    offDebt,
    cash: round4(total - toParty - offDebt),
  }
}

/**
 * An exchange settles the difference: the customer's deposit pays for the new goods as it did for the old ones, then what
 * the refund paid out, then its part of the debt comes back, and only the rest is new money. Above zero `toCustomer` is
 * handed over, below it is collected.
 */
export function settleExchange(refund: Pick<RefundPlan, 'deposit' | 'cash' | 'offDebt'>, newTotal: number) {
  const deposit = round4(Math.min(refund.deposit, newTotal))
  const onAccount = round4(Math.min(refund.offDebt, Math.max(0, newTotal - deposit - refund.cash)))
  const cash = round4(newTotal - deposit - onAccount)
  return { deposit, onAccount, cash, toCustomer: round4(refund.cash - cash) }
}

function takeFromLines(lines: readonly SaleItemWithRemaining[], handedIn: readonly GoodsHandedIn[]) {
  const taken = new Map<string, { quantity: number; serials: string[] }>()
  const wrongSerials: string[] = []
  let isTooMuch = false
  for (const goods of handedIn) {
    const unknown = new Set(goods.serials)
    let open = goods.quantity
    for (const line of linesOf(lines, goods)) {
      const part = taken.get(line.id) ?? { quantity: 0, serials: [] }
      const quantity = Math.min(open, line.remaining_qty - part.quantity)
      if (quantity < dust) continue
      open -= quantity
      const named = line.serials.filter((serial) => unknown.delete(serial))
      taken.set(line.id, { quantity: round4(part.quantity + quantity), serials: [...part.serials, ...named] })
    }
    wrongSerials.push(...unknown)
    if (open > dust) isTooMuch = true
  }
  for (const { quantity, serials } of taken.values()) {
    if (serials.length > quantity + dust) wrongSerials.push(...serials)
  }
  return { taken, isTooMuch, wrongSerials }
}

function linesOf(lines: readonly SaleItemWithRemaining[], goods: GoodsHandedIn): SaleItemWithRemaining[] {
  if (goods.sale_item_id) return lines.filter((line) => line.id === goods.sale_item_id)
  const isNamed = (line: SaleItemWithRemaining) =>
    line.serials.some((serial) => goods.serials?.includes(serial))
  const fits = (line: SaleItemWithRemaining) =>
    Number(isNamed(line)) * 2 + Number(goods.unit_price == null || line.unit_price === goods.unit_price)
  return lines
    .filter((line) => line.product_id !== null && line.product_id === goods.product_id)
    .sort((a, b) => fits(b) - fits(a))
}

/** What was paid for so much of a line: with its share of the invoice discount, and of tax that was rounded once. */
function lineWorth(sale: RefundableSale) {
  const kept = sale.subtotal > 0 ? 1 - Math.min(1, sale.discount / sale.subtotal) : 1
  const lineTaxes = sum(sale.lines.map((line) => line.tax_amount))
  // The lines' own figures are rounded, and their sum is some coins off. Beside a fee, which may have been taxed too, the
  // sale's tax says nothing of the goods: then their rates do.
  const taxOf = (line: SaleItemWithRemaining) =>
    sale.extra_fee > 0
      ? (line.total * kept * line.tax_rate) / 100
      : line.tax_amount * (lineTaxes > 0 ? sale.tax / lineTaxes : 1)
  // The charge was a percentage of the dishes as they stand on the bill, and the fee's tax is what theirs leaves over.
  const served = sum(sale.lines.map((line) => line.unit_price * line.quantity))
  const charge = served > 0 ? sale.service_charge / served : 0
  const feeTax = sale.extra_fee > 0 ? Math.max(0, sale.tax - sum(sale.lines.map(taxOf))) / sale.extra_fee : 0
  return (line: SaleItemWithRemaining, quantity: number) => {
    const share = line.quantity > 0 ? quantity / line.quantity : 0
    const service = charge * line.unit_price * quantity
    return {
      net: line.total * kept * share + service,
      tax: taxOf(line) * share + service * feeTax,
      service: { net: service, tax: service * feeTax },
    }
  }
}

function goodsBack(lines: readonly { line: SaleItemWithRemaining; quantity: number }[]): number {
  const sold = sum(lines.map(({ line }) => line.total))
  const returned = sum(lines.map(({ line, quantity }) => (line.total * quantity) / (line.quantity || 1)))
  return sold > 0 ? returned / sold : 0
}
