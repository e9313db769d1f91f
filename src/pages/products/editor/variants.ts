import { parseNumber } from '#src/core/numbers.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import type { ProductInput } from '#src/domain/catalogue/products.ts'
import { variantName } from '#src/domain/catalogue/variants.ts'
import { numberOrZero, type ProductForm } from './product-form.ts'

/** One of the products that are made at once. */
export type VariantCombination = { key: string; color: string | null; size: string | null }

type Selection = Pick<ProductForm, 'colors' | 'sizes' | 'excluded'>

/** Every chosen colour in every chosen size, colours first. */
export function variantCombinations(
  { colors, sizes, excluded }: Selection,
  withColors: boolean,
): VariantCombination[] {
  const axis = (values: readonly string[]) => (values.length > 0 ? values : [null])
  return axis(withColors ? colors : [])
    .flatMap((color) => axis(sizes).map((size) => ({ key: `${color ?? ''}|${size ?? ''}`, color, size })))
    .filter(({ key, color, size }) => (color !== null || size !== null) && !excluded.includes(key))
}

/** Shares the total out in whole pieces; the first combinations get what does not divide. */
export function distributeVariantQty(form: ProductForm, withColors: boolean): ProductForm['variantQty'] {
  const combinations = variantCombinations(form, withColors)
  const total = Math.trunc(numberOrZero(form.stock))
  const base = Math.floor(total / combinations.length)
  const rest = total - base * combinations.length
  const shares = combinations.map(({ key }, index) => [key, String(base + (index < rest ? 1 : 0))])
  return { ...form.variantQty, ...Object.fromEntries(shares) }
}

/** The products that the form makes of its combinations; each has its identifier from `idOf`. */
export function variantInputs(
  form: ProductForm,
  base: ProductInput,
  combinations: readonly VariantCombination[],
  { idOf, round }: { idOf: (key: string) => string; round: (amount: number) => number },
): ProductInput[] {
  return combinations.map(({ key, color, size }) => {
    const price = parseNumber(form.variantPrice[key] ?? '')
    return {
      ...base,
      id: idOf(key),
      name: variantName(base.name, color, size),
      barcode: cleanCode(form.variantBarcode[key] ?? '') || null,
      stock_qty: base.is_service ? 0 : numberOrZero(form.variantQty[key] ?? ''),
      sell_price: price === null ? base.sell_price : round(price),
      color,
      size,
      price_tiers: null,
      units_json: null,
      alternatives_json: null,
      track_serial: false,
      track_batch: false,
    }
  })
}
