import { z } from 'zod'
import { deviceRecord } from '#src/core/device-record.ts'
import { documentAdvance } from './handover.ts'

const optionalText = z.string().nullish()

const handoffItem = z.object({
  productId: z.string(),
  productName: z.string(),
  unitPrice: z.number().default(0),
  quantity: z.number().default(1),
  /** Money off the whole line. */
  discount: z.number().default(0),
  stockQty: z.number().default(0),
  note: optionalText,
  meta: z.record(z.string(), z.unknown()).optional(),
})
export type CartHandoffItem = z.output<typeof handoffItem>

const handoff = z.object({
  /** What kind of document hands the cart over: an order, a quotation, a repair … */
  source: z.string().default('quotation'),
  refId: optionalText,
  refLabel: optionalText,
  /** The document's lines that the cart is made of, by their ids: the server tells what has changed since. */
  seen: z.array(z.string()).optional(),
  customerId: optionalText,
  customerName: optionalText,
  customerPhone: optionalText,
  /** Only this customer's sale is paid with it. */
  advance: documentAdvance.nullish(),
  pricesIncludeTax: z.boolean().optional(),
  invoiceDiscount: z.number().default(0),
  extraFee: z.number().default(0),
  extraFeeLabel: optionalText,
  paymentMethod: z.enum(['cash', 'card', 'bankak', 'credit', 'split', 'wallet']).nullish(),
  notes: optionalText,
  /** YYYY-MM-DD: the last day on which its prices are agreed. */
  validUntil: optionalText,
  /** The document's prices have been used up, as those of a quotation that was sold before. */
  atPresentPrices: z.boolean().optional(),
  /** What the sending page's capability notes of the cart: see `Handover`. */
  noted: z.record(z.string(), z.unknown()).optional(),
  quotationId: optionalText,
  quoteNumber: optionalText,
  items: z.array(handoffItem).default([]),
  /** When it was written. */
  at: z.string().optional(),
})
export type CartHandoff = z.output<typeof handoff>
/** What a page writes: only the source's own fields. */
export type NewCartHandoff = z.input<typeof handoff>

const stored = deviceRecord<CartHandoff, null>('vantu_pos_cart_handoff', handoff, null, 'session')

/** Leaves a cart for the till, which takes it when it opens next; it replaces one that still lies there. */
export function writeCartHandoff(cart: NewCartHandoff): void {
  stored.write(handoff.parse({ ...cart, at: new Date().toISOString() }))
}

/** The cart that was left, once: it is gone afterwards, also when it could not be read. */
export function readCartHandoff(): CartHandoff | null {
  const cart = stored.read()
  stored.remove()
  return cart
}
