import { parseNumber, parseQuantity } from '#src/core/numbers.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import type { ProductInput } from '#src/domain/catalogue/products.ts'
import {
  defaultUnit,
  type PriceTier,
  type ProductRecord,
  type UnitPack,
} from '#src/domain/catalogue/records.ts'
import { attributeChanges } from '#src/extensions/extension-values.ts'
import type { ExtensionValues } from '#src/extensions/slots.ts'
import type { FormErrors } from '#src/ui/use-form.ts'
import type { Keyed } from '#src/ui/use-lines.ts'

export type TierLine = { qty: string; price: string }
export type PackLine = { name: string; factor: string; price: string; barcode: string }

/** What the editor holds of a product: numbers stay the texts that were typed, until it is saved. */
export type ProductForm = {
  name: string
  barcode: string
  scientificName: string
  /** Months. Has no field of its own: the warranty extension writes it. */
  warranty: string
  cost: string
  sell: string
  wholesale: string
  minOrder: string
  isService: boolean
  /** With variants, the total that is shared out among them. */
  stock: string
  minStock: string
  maxStock: string
  unit: string
  /** Of this one product. */
  color: string
  size: string
  alternatives: readonly string[]
  /** What a new product is made in, one product for each combination. */
  sizes: readonly string[]
  colors: readonly string[]
  /** By the key of the combination. */
  variantQty: Readonly<Record<string, string>>
  variantPrice: Readonly<Record<string, string>>
  variantBarcode: Readonly<Record<string, string>>
  /** Quantities of combinations were typed by hand: the total is no longer shared out by itself. */
  qtyManuallyEdited: boolean
  /** Keys of the combinations that are not made. */
  excluded: readonly string[]
  tiers: readonly Keyed<TierLine>[]
  units: readonly Keyed<PackLine>[]
  /** YYYY-MM-DD */
  expiry: string
  /** Empty for the store's own. */
  taxRateId: string
  trackSerial: boolean
  trackBatch: boolean
  categoryId: string
  /** An address, also a `data:` one. */
  imagePath: string
  description: string
  /** Attributes without a field of their own. Keys that begin with two underscores live only as long as the form. */
  extra: ExtensionValues
}

export const emptyProductForm = (unit = defaultUnit): ProductForm => ({
  name: '',
  barcode: '',
  scientificName: '',
  warranty: '',
  cost: '',
  sell: '',
  wholesale: '',
  minOrder: '',
  isService: false,
  stock: '',
  minStock: '',
  maxStock: '',
  unit,
  color: '',
  size: '',
  alternatives: [],
  sizes: [],
  colors: [],
  variantQty: {},
  variantPrice: {},
  variantBarcode: {},
  qtyManuallyEdited: false,
  excluded: [],
  tiers: [],
  units: [],
  expiry: '',
  taxRateId: '',
  trackSerial: false,
  trackBatch: false,
  categoryId: '',
  imagePath: '',
  description: '',
  extra: {},
})

/** Every decimal stays: what nobody touches is saved as it was. */
const numberText = (value: number | null) => (value === null ? '' : String(value))
const numberTextOrBlank = (value: number) => (value === 0 ? '' : String(value))

let lastKey = 0
export function keyed<Line extends object>(line: Line): Keyed<Line> {
  lastKey += 1
  return { ...line, key: `row-${lastKey}` }
}

export const productToForm = (product: ProductRecord): ProductForm => ({
  ...emptyProductForm(product.unit),
  name: product.name,
  barcode: product.barcode ?? '',
  scientificName: product.scientific_name ?? '',
  warranty: numberTextOrBlank(product.warranty_months),
  cost: numberTextOrBlank(product.cost_price),
  sell: numberText(product.sell_price),
  wholesale: numberText(product.wholesale_price),
  minOrder: numberTextOrBlank(product.min_order_qty),
  isService: product.is_service,
  stock: numberText(product.stock_qty),
  minStock: numberTextOrBlank(product.min_stock),
  maxStock: numberTextOrBlank(product.max_stock),
  color: product.color ?? '',
  size: product.size ?? '',
  alternatives: product.alternatives_json,
  tiers: product.price_tiers.map(tierLine),
  units: product.units_json.map(packLine),
  expiry: product.expiry_date?.slice(0, 10) ?? '',
  taxRateId: product.tax_rate_id ?? '',
  trackSerial: product.track_serial,
  trackBatch: product.track_batch,
  categoryId: product.category_id ?? '',
  imagePath: product.image_path || product.image_url || '',
  description: product.description ?? '',
  extra: product.attrs,
})

const tierLine = ({ qty, price }: PriceTier): Keyed<TierLine> =>
  keyed({ qty: numberText(qty), price: numberText(price) })
const packLine = ({ name, factor, price, barcode }: UnitPack): Keyed<PackLine> =>
  keyed({ name, factor: numberText(factor), price: numberText(price), barcode: barcode ?? '' })

export const numberOrZero = (text: string): number => parseNumber(text) ?? 0

export type FormRules = {
  /** The store sells things without stock. */
  serviceItems: boolean
  /** To the currency's decimals. */
  round: (amount: number) => number
  /** The product as it was loaded; its amounts are never rounded. */
  loaded?: ProductForm
}

/** What the form would save now. */
export function formToProductInput(form: ProductForm, rules: FormRules): ProductInput {
  const isService = rules.serviceItems && form.isService
  const amount = amountReader(rules)
  const stocked = <Value>(value: Value, otherwise: Value) => (isService ? otherwise : value)
  const attrs = savedAttributes(form)
  return {
    name: form.name.trim(),
    barcode: cleanCode(form.barcode) || null,
    category_id: form.categoryId || null,
    cost_price: amount(form.cost) ?? 0,
    sell_price: amount(form.sell) ?? 0,
    wholesale_price: amount(form.wholesale),
    stock_qty: stocked(numberOrZero(form.stock), 0),
    min_stock: stocked(numberOrZero(form.minStock), 0),
    max_stock: stocked(numberOrZero(form.maxStock), 0),
    min_order_qty: numberOrZero(form.minOrder),
    unit: form.unit,
    color: form.color.trim() || null,
    size: form.size.trim() || null,
    expiry_date: stocked(form.expiry || null, null),
    image_path: form.imagePath || null,
    description: form.description.trim() || null,
    is_active: true,
    price_tiers: cleanedPriceTiers(form, amount),
    units_json: stocked(cleanedPackUnits(form, amount), []),
    alternatives_json: form.alternatives,
    scientific_name: form.scientificName.trim() || null,
    warranty_months: numberOrZero(form.warranty),
    is_service: isService,
    tax_rate_id: form.taxRateId || null,
    track_serial: stocked(form.trackSerial, false),
    track_batch: stocked(form.trackBatch, false),
    ...(Object.keys(attrs).length > 0 && { attrs }),
  }
}

const savedAttributes = ({ extra }: ProductForm) =>
  Object.fromEntries(Object.entries(extra).filter(([key]) => !key.startsWith('__')))

type AmountReader = (text: string) => number | null

function amountReader({ round, loaded }: FormRules): AmountReader {
  const asLoaded = new Set(
    loaded && [
      loaded.cost,
      loaded.sell,
      loaded.wholesale,
      ...[...loaded.tiers, ...loaded.units].map(priceOf),
    ],
  )
  return (text) => {
    const value = parseNumber(text)
    return value === null || asLoaded.has(text) ? value : round(value)
  }
}
const priceOf = ({ price }: { price: string }) => price

export const cleanedPackUnits = ({ units }: ProductForm, amount: AmountReader = parseNumber): UnitPack[] =>
  units
    .map(({ name, factor, price, barcode }) => ({
      name: name.trim(),
      factor: numberOrZero(factor),
      price: amount(price),
      barcode: cleanCode(barcode) || null,
    }))
    .filter(({ name, factor }) => name !== '' && factor > 0)

const cleanedPriceTiers = ({ tiers }: ProductForm, amount: AmountReader): PriceTier[] =>
  tiers
    .map(({ qty, price }) => ({ qty: numberOrZero(qty), price: amount(price) ?? 0 }))
    .filter(({ qty, price }) => qty > 0 && price > 0)
    .sort((one, other) => one.qty - other.qty)

/** What somebody changed, and no more: a cost that a receipt has renewed meanwhile must stay. */
export function changedColumns(
  form: ProductForm,
  rules: FormRules & { loaded: ProductForm; wasOnSale: boolean },
): Partial<ProductInput> {
  const { attrs: _, ...before }: Record<string, unknown> = formToProductInput(rules.loaded, rules)
  const { attrs: __, ...now } = formToProductInput(form, rules)
  const changed = Object.entries(now).filter(
    ([key, value]) => JSON.stringify(value) !== JSON.stringify(before[key]),
  )
  const attrs = attributeChanges(savedAttributes(rules.loaded), savedAttributes(form))
  return {
    ...Object.fromEntries(changed),
    ...(attrs && { attrs }),
    // Somebody may take it out of sale while it is being edited: that holds.
    ...(!rules.wasOnSale && { is_active: true }),
  }
}

/** An empty field is no fault; a code that was scanned into it is one. */
const isBad = (text: string, read = parseNumber) => text.trim() !== '' && !((read(text) ?? -1) >= 0)
export const priceFault = (text: string) => isBad(text) && 'أدخل سعر صحيح'
export const quantityFault = (text: string) => isBad(text, parseQuantity) && 'أدخل كمية صحيحة'

/** What nobody touched is no fault of the form's: oversold goods have less than nothing in stock. */
export const productFormErrors = (form: ProductForm, loaded?: ProductForm): FormErrors<ProductForm> => ({
  name: form.name.trim() === '' && 'هذا الحقل مطلوب',
  sell: form.sell.trim() === '' ? 'السعر مطلوب' : priceFault(form.sell),
  cost: priceFault(form.cost),
  // A service has none of these, and its form doesn't show what was typed there before.
  stock: !form.isService && form.stock !== loaded?.stock && quantityFault(form.stock),
  minStock: !form.isService && form.minStock !== loaded?.minStock && quantityFault(form.minStock),
  maxStock: !form.isService && quantityFault(form.maxStock),
  wholesale: priceFault(form.wholesale),
  minOrder: quantityFault(form.minOrder),
  tiers:
    form.tiers !== loaded?.tiers &&
    firstFault(form.tiers.flatMap(({ qty, price }) => [quantityFault(qty), priceFault(price)])),
  units:
    form.units !== loaded?.units &&
    !form.isService &&
    firstFault(form.units.flatMap(({ factor, price }) => [quantityFault(factor), priceFault(price)])),
})

const firstFault = (faults: readonly (string | false)[]) => faults.find(Boolean)
