import { z } from 'zod'
import { anything, lenientFlag, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'

/** In the order in which the editor offers them. */
export const promotionTypes = [
  'percentage',
  'fixed',
  'bogo',
  'bundle_price',
  'mix_match',
  'qty_break',
] as const
export type PromotionType = (typeof promotionTypes)[number]

/** From `qty` units on: each at `price`, or `pct` percent off. */
export type PromotionBreak = { qty: number; price: number | null; pct: number | null }

export type PromotionRules = {
  buy_qty?: number
  get_qty?: number
  bundle_qty?: number
  bundle_price?: number
  /** The members of a bundle; of all other types the products that it is for, before any other scope. */
  product_ids?: readonly string[]
  /** The smallest quantity first. */
  breaks?: readonly PromotionBreak[]
  /** Without any it is for everybody. */
  customer_types?: readonly string[]
}

const numberOrNull = z.number().nullish()
const texts = z.array(z.string()).nullish()
const storedRules = z.object({
  buy_qty: numberOrNull,
  get_qty: numberOrNull,
  bundle_qty: numberOrNull,
  bundle_price: numberOrNull,
  product_ids: texts,
  breaks: z.array(z.object({ qty: z.number(), price: anything, pct: anything })).nullish(),
  customer_types: texts,
})

const numericRules = ['buy_qty', 'get_qty', 'bundle_qty', 'bundle_price'] as const

/** From the column or the text of one. Rules that can't be read are none: the promotion then gives nothing. */
export function parsePromotionRules(raw: unknown): PromotionRules {
  const stored = storedRules.safeParse(typeof raw === 'string' ? jsonValue(raw) : raw)
  if (!stored.success) return {}
  const { product_ids: products, breaks, customer_types: types } = stored.data
  const numbers = numericRules.flatMap((key) => {
    const value = stored.data[key]
    return typeof value === 'number' ? [[key, value] as const] : []
  })
  return {
    ...Object.fromEntries(numbers),
    ...(products?.length && { product_ids: products.filter(Boolean) }),
    ...(breaks?.length && { breaks: readBreaks(breaks) }),
    ...(types?.length && { customer_types: types.map((type) => type.trim()).filter(Boolean) }),
  }
}

function jsonValue(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

const readBreaks = (breaks: readonly { qty: number; price?: unknown; pct?: unknown }[]): PromotionBreak[] =>
  breaks
    .map(({ qty, price, pct }) => ({ qty, price: finiteOrNull(price), pct: finiteOrNull(pct) }))
    .filter(({ qty, price, pct }) => qty > 0 && ((price ?? 0) > 0 || (pct ?? 0) > 0))
    .sort((a, b) => a.qty - b.qty)

const finiteOrNull = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null)

/** What a column holds that is none of the words becomes the first of them. */
const oneOf = <const Word extends string>(words: readonly [Word, ...Word[]]) =>
  anything.transform((value): Word => words.find((word) => word === value) ?? words[0])

export const promotion = z.object({
  id: z.string(),
  /** Also what the discount is called at the till, on the receipt and in the report. */
  name: z.string(),
  discount_type: oneOf(promotionTypes),
  /** Percent, or an amount; the other types have theirs in `rules`. */
  discount_value: numberOrZero,
  /** 0 is no minimum. */
  min_amount: numberOrZero,
  apply_to: oneOf(['all', 'category', 'product']),
  category_id: optionalText,
  product_id: optionalText,
  /** First and last day; empty is without end. */
  start_date: textOr(''),
  end_date: textOr(''),
  is_active: lenientFlag,
  rules: anything.transform(parsePromotionRules),
  created_at: optionalText,
  updated_at: optionalText,
})
export type Promotion = z.output<typeof promotion>

/** Whether it runs on that local day. */
export function isPromotionActiveOn(
  { is_active, start_date, end_date }: Pick<Promotion, 'is_active' | 'start_date' | 'end_date'>,
  day: string,
): boolean {
  return (
    is_active &&
    (start_date === '' || start_date.slice(0, 10) <= day) &&
    (end_date === '' || end_date.slice(0, 10) >= day)
  )
}

/** `all`: every promotion that applies. `best`: the one that gives most, alone. */
export type PromotionStacking = 'all' | 'best'

export const normalizeStacking = (value: unknown): PromotionStacking => (value === 'best' ? 'best' : 'all')

/** What discounts follow from beside the cart, as the server has it. */
export const promotionTerms = z.object({
  /** Those that run, the oldest first. */
  running: z.array(promotion),
  stacking: anything.transform(normalizeStacking),
  customer_id: optionalText,
  customer_type: optionalText,
  /** Product id → category. */
  categories: z.record(z.string(), z.string().nullable()),
})
export type PromotionTerms = z.output<typeof promotionTerms>
