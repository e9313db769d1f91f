import { formatQtyCompact, parseNumber } from '#src/core/numbers.ts'
import { round4, roundMoney } from '#src/core/rounding.ts'
import type { ProductRecord, UnitPack } from '#src/domain/catalogue/records.ts'
import type { PurchaseOrderItemInput } from '#src/domain/purchasing/purchase-orders.ts'
import type { MergeLines } from '#src/ui/use-lines.ts'

export type BoughtProduct = Pick<
  ProductRecord,
  'id' | 'name' | 'unit' | 'stock_qty' | 'cost_price' | 'units_json' | 'track_batch' | 'is_service'
>

/** A line of an order being written. Quantities and price are texts as typed, for packs of the chosen unit. */
export interface PurchaseOrderDraftLine {
  product: BoughtProduct
  /** Position in the product's `units_json`; empty for the base unit. */
  unitIndex: string
  qty: string
  price: string
  free: string
  batch: string
}

/** The unit that a line is ordered in, and how many base units that is. */
export function unitOf({ product, unitIndex }: Pick<PurchaseOrderDraftLine, 'product' | 'unitIndex'>): {
  unitName: string
  unitFactor: number
} {
  const pack = unitIndex === '' ? undefined : product.units_json[Number(unitIndex)]
  return pack && pack.factor > 0
    ? { unitName: pack.name, unitFactor: pack.factor }
    : { unitName: product.unit, unitFactor: 1 }
}

/** As the server keeps them. */
export const costDecimals = (cost: number): number => (cost < 1 ? 8 : 4)

/**
 * What one such unit cost last. Of all prices that the kept cost of a piece can stand for, the bill said the one with the
 * fewest decimals: 12 pieces at 8.3333 were a carton at 100, not at 99.9996.
 */
function lastPrice(line: Pick<PurchaseOrderDraftLine, 'product' | 'unitIndex'>): string {
  const { cost_price: cost } = line.product
  const { unitFactor } = unitOf(line)
  if (unitFactor === 1) return String(cost)
  const price = cost * unitFactor
  const doubt = (unitFactor * 0.5) / 10 ** costDecimals(cost)
  const billed = [0, 1, 2, 3].map((decimals) => roundMoney(price, decimals))
  return String(billed.find((each) => Math.abs(each - price) <= doubt) ?? round4(price))
}

export function newOrderLine(product: BoughtProduct, pack?: UnitPack): PurchaseOrderDraftLine {
  const position = product.units_json.findIndex(
    ({ name, factor }) => name === pack?.name && factor === pack.factor,
  )
  const unitIndex = position < 0 ? '' : String(position)
  return { product, unitIndex, qty: '1', price: lastPrice({ product, unitIndex }), free: '', batch: '' }
}

export const inUnit = (line: PurchaseOrderDraftLine, unitIndex: string): PurchaseOrderDraftLine => ({
  ...line,
  unitIndex,
  price: lastPrice({ ...line, unitIndex }),
})

/** Scanned once more: one more of the same unit. */
export const oneMore: MergeLines<PurchaseOrderDraftLine> = (present, added) =>
  present.product.id === added.product.id &&
  unitOf(present).unitFactor === unitOf(added).unitFactor && { qty: plusOne(present.qty) }

export const plusOne = (qty: string): string => String(round4((parseNumber(qty) ?? 0) + 1))

/** For sums while somebody types: what can't be read counts nothing there, and is refused when it is saved. */
export const figure = (text: string): number => parseNumber(text) ?? 0

export const lineAmount = ({ qty, price }: { qty: string; price: string }): number =>
  figure(qty) * figure(price)

export const isFigure = (text: string): boolean => (parseNumber(text) ?? -1) >= 0

/** What is wrong with a line, by field. */
export function orderLineFaults({
  qty,
  price,
  free,
}: Pick<PurchaseOrderDraftLine, 'qty' | 'price' | 'free'>): {
  qty?: string
  price?: string
  free?: string
} {
  const isGift = qty.trim() === '' && figure(free) > 0
  return {
    ...(!isGift && !isFigure(qty) && { qty: 'أدخل كمية صحيحة' }),
    ...(!isFigure(price) && !(isGift && price.trim() === '') && { price: 'أدخل سعر صحيح' }),
    ...(free.trim() !== '' && !isFigure(free) && { free: 'أدخل كمية صحيحة' }),
  }
}

/** The line as it is ordered: in base units, whose price keeps its decimals. */
export function orderedItem(line: PurchaseOrderDraftLine): PurchaseOrderItemInput {
  const { product, batch } = line
  const { unitName, unitFactor } = unitOf(line)
  return {
    product_id: product.id,
    product_name:
      unitFactor === 1 ? product.name : `${product.name} (${unitName} ×${formatQtyCompact(unitFactor)})`,
    quantity: figure(line.qty) * unitFactor,
    unit_price: figure(line.price) / unitFactor,
    free_qty: figure(line.free) * unitFactor,
    batch_number: batch.trim() || null,
  }
}
