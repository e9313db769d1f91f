import { z } from 'zod'
import {
  anything,
  attributes,
  jsonList,
  lenientFlag,
  listOf,
  numberOrZero,
  optionalText,
  strictFlag,
  textOr,
  wholeListOf,
} from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'

export const defaultUnit = 'قطعة'

export const priceTier = z.object({ qty: numberOrZero, price: numberOrZero })
/** From `qty` units on, each costs `price`. */
export type PriceTier = z.output<typeof priceTier>

export const unitPack = z.object({
  name: z.string().default(''),
  /** Base units in one pack. */
  factor: z.number().default(1),
  /** Of the whole pack; it counts only above 0. */
  price: z.number().nullable().default(null),
  barcode: optionalText,
})
export type UnitPack = z.output<typeof unitPack>

/** The tier walk meets the breaks in order; of two with one quantity the later wins. */
const byQuantity = (tiers: PriceTier[]) => tiers.sort((a, b) => a.qty - b.qty)

const productFields = {
  id: z.string(),
  name: z.string(),
  barcode: optionalText,
  category_id: optionalText,
  cost_price: numberOrZero,
  sell_price: numberOrZero,
  wholesale_price: z.number().nullable().default(null),
  stock_qty: numberOrZero,
  min_stock: numberOrZero,
  max_stock: numberOrZero,
  min_order_qty: numberOrZero,
  color: optionalText,
  size: optionalText,
  expiry_date: optionalText,
  image_path: optionalText,
  image_url: optionalText,
  description: optionalText,
  scientific_name: optionalText,
  warranty_months: numberOrZero,
  attrs: attributes,
}

/** A product as the till reads it: what a row does not say is switched off. */
export const posProduct = z.object({
  ...productFields,
  unit: textOr(defaultUnit),
  is_active: strictFlag,
  price_tiers: listOf(priceTier).transform(byQuantity),
  units_json: listOf(unitPack),
  alternatives_json: anything.transform((value) => jsonList(value).map(String)),
  is_service: strictFlag,
  has_recipe: strictFlag,
  tax_rate_id: optionalText.transform((id) => (id?.trim() ? id : null)),
  track_serial: strictFlag,
  track_batch: strictFlag,
  created_at: optionalText,
})
export type PosProduct = z.output<typeof posProduct>

export const readPosProducts = (rows: readonly unknown[]): PosProduct[] => validateRows(posProduct, rows)

/** The same row as its editors read it, with the name of its category. */
export const productRecord = z
  .object({
    ...productFields,
    unit: z
      .string()
      .nullish()
      .transform((unit) => unit || defaultUnit),
    is_active: z.boolean().default(true),
    price_tiers: wholeListOf(priceTier).transform(byQuantity),
    units_json: wholeListOf(unitPack),
    alternatives_json: wholeListOf(z.string()),
    is_service: z.boolean().default(false),
    has_recipe: z.boolean().default(false),
    tax_rate_id: optionalText,
    track_serial: z.boolean().default(false),
    track_batch: z.boolean().default(false),
    created_at: z.string(),
    updated_at: optionalText,
    label_changed_at: optionalText,
    categories: z.object({ name: optionalText }).nullable().default(null),
  })
  .transform((product) => ({ ...product, category_name: product.categories?.name ?? null }))
export type ProductRecord = z.output<typeof productRecord>

/** What `ProductPickDialog` shows. */
export const pickerProduct = z.object({
  id: z.string(),
  name: z.string(),
  barcode: optionalText,
  sell_price: numberOrZero,
  wholesale_price: z.number().nullable().default(null),
  stock_qty: numberOrZero,
  unit: textOr(defaultUnit),
  is_service: z.boolean().default(false),
  has_recipe: z.boolean().default(false),
  /** Made of other products, and there as long as they are. */
  is_bundle: z.boolean().default(false),
  tax_rate_id: optionalText,
})
export type PickerProduct = z.output<typeof pickerProduct>

/** Never sold out: a service has no stock, and what has a recipe is made when none is on the shelf. */
export const isAlwaysThere = (product: Pick<ProductRecord, 'is_service' | 'has_recipe'>): boolean =>
  product.is_service || product.has_recipe

type Stocked = Pick<ProductRecord, 'is_service' | 'has_recipe' | 'stock_qty' | 'min_stock'>

/** Of what is made on demand only where some should always be ready. */
export const isLowStock = (product: Stocked): boolean =>
  !product.is_service &&
  product.stock_qty <= product.min_stock &&
  (!product.has_recipe || product.min_stock > 0)

export const unitProfit = (product: Pick<ProductRecord, 'sell_price' | 'cost_price'>): number =>
  product.sell_price - product.cost_price

export const category = z.object({
  id: z.string(),
  name: z.string(),
  parent_id: optionalText,
  sort_order: numberOrZero,
  is_active: strictFlag,
})
export type Category = z.output<typeof category>

export const categoryRecord = category.extend({
  is_active: z.boolean().default(true),
  created_at: z.string(),
  updated_at: optionalText,
})
export type CategoryRecord = z.output<typeof categoryRecord>

export const categoryOrder = 'sort_order.asc,name.asc'

export const taxRate = z.object({
  id: z.string(),
  name: z.string(),
  /** Percent. */
  rate: numberOrZero,
  kind: optionalText,
  zatca_code: optionalText,
  is_default: strictFlag,
  is_active: lenientFlag,
})
export type TaxRate = z.output<typeof taxRate>

export const priceList = z.object({
  id: z.string(),
  name: z.string(),
  description: optionalText,
  is_default: z.boolean().default(false),
  is_active: z.boolean().default(true),
  created_at: z.string(),
  updated_at: optionalText,
})
export type PriceList = z.output<typeof priceList>

export const priceListItem = z
  .object({
    id: z.string(),
    price_list_id: z.string(),
    product_id: z.string(),
    price: numberOrZero,
    min_qty: numberOrZero,
    created_at: z.string().optional(),
    updated_at: optionalText,
    products: z
      .object({ name: optionalText, sell_price: z.number().nullable().default(null), barcode: optionalText })
      .nullable()
      .default(null),
  })
  .transform(({ products, ...item }) => ({
    ...item,
    product_name: products?.name ?? '',
    sell_price: products?.sell_price ?? 0,
    barcode: products?.barcode ?? null,
  }))
export type PriceListItem = z.output<typeof priceListItem>
