import { z } from 'zod'
import { type ModifierChoice, priceWithModifiers, readModifierChoices } from '../catalogue/modifiers.ts'
import { priceTier } from '../catalogue/records.ts'
import { promotionTerms } from '../promotions/promotion.ts'
import { changedLine } from './cart-state.ts'
import type { CartLine } from './line.ts'

const modifierChoice: z.ZodType<ModifierChoice> = z.object({
  group_id: z.string(),
  group_name: z.string(),
  option_id: z.string(),
  name: z.string(),
  price_delta: z.number(),
  component_product_id: z.string().nullable(),
  component_qty: z.number(),
})

const lineCorrection = z.object({
  /** The line's place in the sale that was sent. */
  position: z.number(),
  product_id: z.string().nullable(),
  price: z
    .object({
      /** What one costs now, without its options: in its pack, for this customer or at this quantity. */
      unit: z.number(),
      /** Where the price of the product begins. */
      start: z.number(),
      price_tiers: z.array(priceTier),
      /** So many pieces keep the price that they have: a document's. */
      except: z.number().optional(),
    })
    .optional(),
  options: z.array(modifierChoice).optional(),
  tax: z.object({ tax_rate_id: z.string().nullable(), rate: z.number() }).optional(),
  parts: z
    .array(z.object({ product_id: z.string(), qty: z.number(), name: z.string().optional() }))
    .optional(),
})

/** What a refused sale says that the store does not, as the store has it: only what is off is named. */
export const saleCorrections = z.object({
  lines: z.array(lineCorrection),
  /** Promotions that the sale has named and that give less than it says. */
  rules: z.array(z.string()),
  /** Then also what discounts follow from now. */
  promotions: promotionTerms.optional(),
})
export type LineCorrection = z.output<typeof lineCorrection>
export type SaleCorrections = z.output<typeof saleCorrections>

/** The line with what the store says of it, and all else as it was. */
export function withCorrection(line: CartLine, { price, options, tax, parts }: LineCorrection): CartLine {
  const choices = options ?? readModifierChoices(line.meta)
  const { modifiers: _, modifiers_base: known, bundle_components: members, ...rest } = line.meta
  const base = price?.unit ?? (typeof known === 'number' ? known : line.unitPrice)
  const hasOptions = choices.length > 0
  const isPriced = price !== undefined || options !== undefined
  const components = parts ?? members
  // A scale's label names what the customer pays: at another price or tax it is for another weight.
  const isWeighed = (price || tax) && line.meta.by_price === true && base > 0
  const paid = line.quantity * line.unitPrice * (100 + line.taxRate)
  return changedLine(line, {
    ...(isWeighed && {
      quantity: Math.round((paid * 1000) / (base * (100 + (tax?.rate ?? line.taxRate)))) / 1000,
    }),
    ...(isPriced && {
      unitPrice: hasOptions ? priceWithModifiers(base, choices) : base,
      manualPrice: hasOptions || (line.manualPrice && 'pack' in line.meta),
      priceLabel: null,
    }),
    ...(price && { basePrice: price.start, priceTiers: price.price_tiers, customerPrice: null }),
    ...(tax && { taxRateId: tax.tax_rate_id, taxRate: tax.rate }),
    ...((isPriced || parts) && {
      meta: {
        ...rest,
        ...(hasOptions && { modifiers: choices, modifiers_base: base }),
        ...(Array.isArray(components) && components.length > 0 && { bundle_components: components }),
      },
    }),
  })
}
