import type { Currency } from '#src/core/money.ts'
import type { ExtensionValues } from './slots.ts'

export type ReceiptPlace = 'afterHeader' | 'afterItems' | 'footer' | 'beforeQr'

/** Lines that an extension adds at one place of a receipt. */
export type ReceiptContribution = { place: ReceiptPlace; lines: string[] }

/** What receipt functions may rely on of the receipt being printed. */
export type ReceiptSale = {
  createdAt: string
  paymentMethod: string
  items: readonly { name: string; quantity: number; meta?: ExtensionValues | null }[]
  meta: ExtensionValues
}

export type ReceiptLinesContext = {
  currency: Currency
  /** The amount with the currency's decimals and grouping, without its symbol. */
  fmt: (amount: number) => string
}

/** What an extension's `receipt.ts` offers. */
export type ReceiptFunction = (sale: ReceiptSale, context: ReceiptLinesContext) => ReceiptContribution[]

export function contributionFormatter(context?: Partial<ReceiptLinesContext>): (amount: number) => string {
  return context?.fmt ?? ((amount) => amount.toFixed(2))
}
