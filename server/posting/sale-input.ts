import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import { documentRule } from '#src/domain/cart/rule-discounts.ts'
import { orderHeader } from '#src/domain/orders/order-header.ts'
import { seenDish } from '#src/domain/sales/seen-dishes.ts'
import { amountAboveZero, clockBehind, largestAmount } from '../arguments.ts'

// A queued sale has already happened: whatever can be read of it is read, and only what cannot is refused. Amounts that
// no till can show are no late sale but a broken or invented one.

const shown = z.number().gt(-0.01).lte(largestAmount)
/** Less than a coin below zero is left over from rounding. */
const amount = z
  .unknown()
  .optional()
  .transform((value) => Number(value ?? 0) || 0)
  .pipe(shown)
  .transform((value) => Math.max(0, value))
const text = z
  .string()
  .nullish()
  .transform((value) => value?.trim() || null)
const identifier = z
  .guid()
  .nullish()
  .catch(null)
  .transform((value) => value ?? null)
const record = z.record(z.string(), z.unknown()).nullish().catch(null)

/** The restaurant order as the till holds it beside its cart. */
export const foodOrderInput = z.object({
  order_id: identifier,
  /** The order that a cart makes takes the cart's id: sent again after a lost answer, it is still one order. */
  cart_id: identifier,
  order_type: z.enum(['takeaway', 'dine_in', 'delivery']),
  table_id: identifier,
  guests: z.coerce.number().int().min(0).max(10_000).catch(0),
  customer_id: identifier,
  customer_name: text,
  phone: text,
  address: text,
  notes: text,
  delivery_fee: z.coerce.number().min(0).catch(0),
  driver_name: text,
  /**
   * The order as this till last saw it. What differs by now is another waiter's doing, and stays. For an order that isn't
   * there yet: the table was free.
   */
  seen: z
    .object({
      order_type: z.string(),
      table_id: identifier,
      items: z.array(seenDish),
      /** As the till has read it, and as it has tried to write it without an answer since. */
      headers: z.array(orderHeader.partial()).default([]).catch([]),
    })
    .nullish()
    .catch(null),
})

export type FoodOrderInput = z.output<typeof foodOrderInput>

export const saleInput = z.object({
  id: z.guid(),
  customer_id: identifier,
  subtotal: amount,
  discount: amount,
  tax: amount,
  total: amount,
  paid: amount,
  change_amount: amount,
  /** Always completed: the server decides which sales wait for something. */
  status: z.string().nullish().catch(null),
  payment_method: z
    .enum(['cash', 'card', 'bankak', 'credit', 'split', 'wallet', 'transfer'])
    .default('cash')
    .catch('cash'),
  notes: text,
  sale_channel: text,
  extra_fee: amount,
  branch_id: identifier,
  shift_id: identifier,
  payment_details: record.transform((details) => details ?? null),
  due_date: z.iso.date().nullish().catch(null),
  // What the customer had paid in advance lies below zero.
  prev_balance: z.coerce.number().gte(-largestAmount).lte(largestAmount).nullish().catch(null),
  coupon_id: identifier,
  coupon_code: text,
  held_id: identifier,
  /**
   * The document that the cart was taken over from, whose prices and discounts somebody has granted already, with the lines
   * that it had then.
   */
  source_document: z
    .object({
      kind: z.string(),
      id: z.guid(),
      seen: z.array(z.string().max(500)).optional().catch(undefined),
    })
    .nullish()
    .catch(null),
  exchange_refund_id: identifier,
  /** The moment that it is booked on, on another day when somebody has chosen one. */
  created_at: z.iso.datetime({ offset: true }).optional().catch(undefined),
  /** When it was rung up, and the money went into the drawer. */
  rung_at: z.iso.datetime({ offset: true }).optional().catch(undefined),
  clock_behind: clockBehind,
  user_id: identifier,
  loyalty_earn: amount,
  loyalty_redeem: amount,
  storefront_order_id: identifier,
  /** The restaurant order that the sale pays, or makes for the kitchen. */
  food_order: foodOrderInput.nullish().catch(null),
  meta: record,
  credit_party_id: identifier,
  credit_party_amount: amount,
  offline_ref: text,
  offline_synced: z.boolean().catch(false).default(false),
})
export type SaleInput = z.output<typeof saleInput>

const chosenOption = z.object({ option_id: z.guid() })
const ruleDiscount = z.object({
  rule_id: z.string().catch(''),
  label: z.string().catch(''),
  amount: amountAboveZero,
})
export type RuleDiscountInput = z.output<typeof ruleDiscount>
/** The members that fit; the others are left out. */
const listOf =
  <Item extends z.ZodType>(item: Item) =>
  (value: unknown) =>
    Array.isArray(value)
      ? (value.flatMap((member) => item.safeParse(member).data ?? []) as z.output<Item>[])
      : []

export const chosenOptions = listOf(chosenOption)
export const ruleDiscounts = listOf(ruleDiscount)

export const saleItemInput = z.object({
  id: z.guid(),
  product_id: identifier,
  product_name: z.string().catch('—').default('—'),
  quantity: amount,
  unit_price: amount,
  discount: amount,
  total: amount,
  unit_name: text,
  free_qty: amount,
  tax_rate_id: identifier,
  tax_rate: amount,
  tax_amount: amount,
  serials_json: z.array(z.string()).nullish().catch(null),
  serial_ids: z.array(z.guid()).nullish().catch(null),
  batch_picks: z
    .array(z.object({ batch_id: z.guid(), qty: amountAboveZero }))
    .nullish()
    .catch(null),
  meta: record,
})
export type SaleItemInput = z.output<typeof saleItemInput>

/** More lines than any till rings up: a larger list would hold up the whole shop. */
export const saleItemsInput = z.array(z.unknown()).max(2_000).pipe(z.array(saleItemInput))

/**
 * Without the characters that no database takes, such as half of an emoji that was cut off: one of them in a name or a note
 * would keep a sale that has happened out of the books for ever.
 */
export function storable<Input>(input: Input): Input {
  const text = JSON.stringify(input)
  if (!/\\u(0000|d[89a-f])/.test(text)) return input
  return JSON.parse(text, (_key, value) =>
    typeof value === 'string' ? value.replaceAll('\0', '').toWellFormed() : value,
  )
}

/** Refuses a sale made online; of one that has already happened it keeps the reason. */
export type Objection = (reason: string, code?: string, details?: unknown) => void

/** What a sale or a line says that promotions have taken off: together no more than its whole discount. */
export function claimedRules({ meta, discount }: Pick<SaleInput, 'meta' | 'discount'>): RuleDiscountInput[] {
  let left = discount
  return ruleDiscounts(meta?.rule_discounts).flatMap((rule) => {
    if (rule.rule_id === documentRule) return []
    const amount = Math.min(rule.amount, left)
    left -= amount
    return { ...rule, amount }
  })
}

/** What nobody pays of a sale, and on whose account it can't go either. Less than small change was missing for want of it. */
export function leftOpen(sale: SaleInput, smallChange: number): number {
  if (sale.customer_id || sale.payment_method === 'split' || sale.payment_method === 'credit') return 0
  const open = round4(sale.total - sale.credit_party_amount - sale.paid)
  return open >= smallChange ? open : 0
}

/** A part that goes on the customer's own account is a deposit that is used up, or else a sale on credit. */
export const isOwnAccount = (sale: SaleInput): boolean =>
  sale.credit_party_id !== null && sale.credit_party_id === sale.customer_id
