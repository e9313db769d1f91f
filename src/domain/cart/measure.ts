import { type BundleComponent, parseBundleComponents } from '../catalogue/bundles.ts'
import { type ModifierOption, priceWithModifiers } from '../catalogue/modifiers.ts'
import type { PosProduct, PriceTier, TaxRate } from '../catalogue/records.ts'
import { resolveTaxRate } from '../catalogue/tax.ts'
import { splitTaxByRate, totalDue } from './totals.ts'
import { customerPrice, ownPrices, type PriceTerms } from './unit-price.ts'

/** What a product costs and is made of, as the store holds it. */
export type KnownProduct = Pick<
  PosProduct,
  'id' | 'name' | 'sell_price' | 'wholesale_price' | 'price_tiers' | 'units_json' | 'tax_rate_id'
> & {
  /** Of a bundle. */
  parts: readonly BundleComponent[]
  /** Of a dish that can be made when none is on the shelf. */
  hasRecipe: boolean
  /** What the sale's customer pays, as `customerPrice` takes it. */
  offers: readonly (readonly PriceTier[] | null)[]
}

export type KnownOption = Pick<
  ModifierOption,
  'id' | 'group_id' | 'name' | 'price_delta' | 'component_product_id' | 'component_qty'
> & {
  group_name: string
  /** The dishes that it is offered with. */
  products: readonly string[]
}

/** All that the price of a sale follows from. */
export type TillPrices = PriceTerms & {
  products: ReadonlyMap<string, KnownProduct>
  options: ReadonlyMap<string, KnownOption>
  taxRates: readonly Pick<TaxRate, 'id' | 'rate' | 'is_default' | 'is_active'>[]
  defaultTaxRate: number
  decimals: number
}

/** A line as it is sent and stored. */
export type SoldLine = {
  product_id: string | null
  quantity: number
  /** Without what `discount` takes off the line. */
  total: number
  discount: number
  tax_rate: number
  meta?: Readonly<Record<string, unknown>> | null | undefined
}

type Choice = Pick<KnownOption, 'price_delta' | 'component_product_id' | 'component_qty'> & {
  option_id: string
}

const choicesOf = (meta: SoldLine['meta']): Choice[] =>
  (Array.isArray(meta?.modifiers) ? meta.modifiers : []).flatMap((entry) => {
    if (typeof entry !== 'object' || entry === null) return []
    const { option_id, price_delta, component_product_id: component, component_qty: qty } = entry
    return {
      option_id: String(option_id ?? ''),
      price_delta: Number(price_delta ?? 0) || 0,
      component_product_id: typeof component === 'string' && component ? component : null,
      component_qty: Number(qty ?? 1) || 1,
    }
  })

/** The options of a line that its product is offered with, each once and as the store holds it. */
function knownOptions({ product_id, meta }: SoldLine, { options }: TillPrices): KnownOption[] {
  const chosen = new Set(choicesOf(meta).map((choice) => choice.option_id))
  return [...chosen].flatMap((id) => {
    const option = options.get(id)
    return option?.products.includes(product_id ?? '') ? option : []
  })
}

/** What one unit of a line hands over: the product itself, and what its options put into it. */
export function partsOf(line: SoldLine, prices: TillPrices): (BundleComponent & { isAdded: boolean })[] {
  const { product_id } = line
  if (!product_id || !prices.products.has(product_id)) return []
  const added = knownOptions(line, prices).flatMap(({ component_product_id: id, component_qty: qty }) =>
    id ? { product_id: id, qty, isAdded: true } : [],
  )
  return [{ product_id, qty: 1, isAdded: false }, ...added]
}

export type MeasuredLine = {
  /** Null when nobody knows it any more. */
  product: KnownProduct | null
  /** What its goods were sold for, before anything was taken off, and what they cost at least. */
  sold: number
  least: number
  taxRate: number
  /** What one unit costs this customer now, without its options. */
  price: number
  options: KnownOption[]
  /** Where it says something else than the store: too low a price or rate, or goods that it doesn't consist of. */
  off: { price: boolean; optionPrices: boolean; optionParts: boolean; tax: boolean; parts: boolean }
}

/** Amounts and prices travel with four decimals. */
export const lostOnTheWay = 0.0001

export function measureLine(line: SoldLine, prices: TillPrices): MeasuredLine {
  const { quantity, meta } = line
  const sold = line.total + line.discount
  const product = prices.products.get(line.product_id ?? '') ?? null
  const choices = choicesOf(meta)
  const options = knownOptions(line, prices)
  const off = {
    price: false,
    optionPrices: false,
    optionParts: choices.some((choice) => takesOther(choice, options)),
    tax: false,
    parts: !hasParts(parseBundleComponents(meta), product?.parts ?? []),
  }
  const believed = { product, sold, least: sold, taxRate: line.tax_rate, price: 0, options }
  if (!product) return { ...believed, off }

  const { inPack, byPiece } = ownPrices(product, line, prices)
  const theirs = customerPrice(product.offers, quantity)
  const lowest = Math.min(inPack ?? byPiece, byPiece, theirs ?? byPiece)
  const least = (options.length > 0 ? priceWithModifiers(lowest, options) : lowest) * quantity
  const taxRate = resolveTaxRate(prices.taxRates, product.tax_rate_id, prices.defaultTaxRate)
  if (sold < least - lostOnTheWay) {
    const deltas = (entries: readonly { price_delta: number }[]) =>
      entries.reduce((sum, entry) => sum + entry.price_delta, 0)
    off.optionPrices = deltas(choices) < deltas(options) - lostOnTheWay
    off.price = !off.optionPrices || sold / quantity - deltas(choices) < lowest - lostOnTheWay
  }
  off.tax = line.tax_rate < taxRate - lostOnTheWay
  return { product, sold, least, taxRate, price: inPack ?? theirs ?? byPiece, options, off }
}

/**
 * The same for a sale that has waited while prices changed: it costs at least the cheapest that held meanwhile, and is made of
 * what any of them says. The first one holds now.
 */
export function measureSince(line: SoldLine, times: readonly [TillPrices, ...TillPrices[]]): MeasuredLine {
  const [now, ...before] = times.map((prices) => measureLine(line, prices)) as [
    MeasuredLine,
    ...MeasuredLine[],
  ]
  return before.reduce((mildest, then) => {
    const cheaper = then.least < mildest.least ? then : mildest
    const { off } = cheaper
    return {
      ...cheaper,
      taxRate: Math.min(mildest.taxRate, then.taxRate),
      off: {
        ...off,
        tax: mildest.off.tax && then.off.tax,
        parts: mildest.off.parts && then.off.parts,
        optionParts: mildest.off.optionParts && then.off.optionParts,
      },
    }
  }, now)
}

/** An option that nobody knows any more may stay on the receipt, as long as it takes nothing from the shelf. */
function takesOther(choice: Choice, options: readonly KnownOption[]): boolean {
  if (choice.component_product_id === null) return false
  const known = options.find((option) => option.id === choice.option_id)
  return (
    known?.component_product_id !== choice.component_product_id ||
    known.component_qty !== choice.component_qty
  )
}

/** Without a word on its parts a bundle is what the store says that it is. */
const hasParts = (named: readonly BundleComponent[], parts: readonly BundleComponent[]): boolean =>
  named.length === 0 ||
  (named.length === parts.length &&
    named.every((part) =>
      parts.some(({ product_id, qty }) => product_id === part.product_id && qty === part.qty),
    ))

/** The total of a sale whose lines bring in `net`, with the rounding of the till. */
export function totalOf(
  lines: readonly { net: number; taxRate: number }[],
  { discount, fee }: { discount: number; fee: number },
  { defaultTaxRate, decimals }: Pick<TillPrices, 'defaultTaxRate' | 'decimals'>,
): number {
  const taxed = lines.map(({ net, taxRate }) => ({
    unitPrice: net,
    quantity: 1,
    discount: 0,
    ruleDiscounts: [],
    taxRate,
  }))
  const subtotal = lines.reduce((sum, line) => sum + line.net, 0)
  const { totalTax } = splitTaxByRate(taxed, discount, fee, defaultTaxRate, decimals)
  return totalDue(subtotal, { discount, tax: totalTax, fee }, decimals)
}
