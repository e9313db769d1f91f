import { partsOf, type TillPrices } from '#src/domain/cart/measure.ts'
import type { Db } from '../../database/connection.ts'
import { type Batch, type BatchDraw, drawBatches, type LeavingGoods } from '../goods/batches.ts'
import { contentsOf, handedOver, takenFromShelf, type Wanted } from '../goods/contents.ts'
import { type MovementSource, moveStock, type StockAfter } from '../goods/stock.ts'
import type { Objection, SaleInput, SaleItemInput } from '../sale-input.ts'
import type { SaleProduct } from './sale-rules.ts'
import type { Warranties } from './warranties.ts'

export interface Goods {
  products: Map<string, SaleProduct>
  draws: (BatchDraw & Pick<Wanted, 'isUsedUp'>)[]
  /** What the customers get: a bundle and all of its parts. Its date, prescription and register go by that. */
  handedOver: (LeavingGoods & { product: SaleProduct })[]
  /** What the goods of each line cost, by the line's id. */
  costs: ReadonlyMap<string, number>
}

/**
 * Locks what the sale touches and says what leaves the shelf, from which batches and at which cost. What goes into a dish
 * refuses nothing: the kitchen has made it.
 */
export async function takeGoods(
  db: Db,
  items: readonly SaleItemInput[],
  prices: TillPrices,
  { isLate, soldOn }: { isLate: boolean; soldOn: string },
  /** For what speaks against goods that are on these lines. */
  objectTo: (lines: readonly string[]) => Objection,
): Promise<Goods> {
  const wanted = items.flatMap((item) =>
    partsOf(item, prices).map(({ product_id: productId, qty, isAdded: isUsedUp }) => {
      return { itemId: item.id, productId, quantity: qty * (item.quantity + item.free_qty), isUsedUp }
    }),
  )
  const ids = wanted.map(({ productId }) => productId)
  // Nothing more is asked for a sale of plain goods. What an option adds may be anything.
  const isPlain = (id: string) => {
    const product = prices.products.get(id)
    return product?.hasRecipe === false && product.parts.length === 0
  }
  const contents = await contentsOf(
    db,
    ids.filter((id) => !isPlain(id)),
  )
  const rows = await db.rows<SaleProduct & { has_batches: boolean }>`
    select id, name, cost_price, is_service, is_active, track_batch, expiry_date, warranty_months, stock_qty,
           coalesce(attrs ->> 'controlled', '') in ('true', '1') as is_controlled,
           coalesce(attrs ->> 'rx_required', '') in ('true', '1') as needs_prescription,
           exists (select from product_batches b where b.product_id = p.id and b.qty > 0) as has_batches
      from products p where id = any(${[...new Set([...ids, ...contents.keys()])]}::uuid[]) order by id for no key update`
  const products = new Map(rows.map((product) => [product.id, product]))

  const goods = takenFromShelf(wanted, products, contents)
  const isTracked = (id: string) => products.get(id)?.track_batch === true
  // Others may have come with a batch number too: their batches empty as well, and refuse nothing.
  const batched = new Set(
    goods.map((part) => part.productId).filter((id) => isTracked(id) || products.get(id)?.has_batches),
  )
  const batches =
    batched.size === 0
      ? []
      : await db.rows<Batch>`
          select id, product_id, qty, coalesce(expiry_date < ${soldOn}, false) as is_expired
            from product_batches where product_id = any(${[...batched]}::uuid[]) and qty > 0
           order by product_id, expiry_date nulls last, created_at for update`
  const picks = new Map(items.map((item) => [item.id, item.batch_picks ?? []]))
  const isBatched = (id: string) => batched.has(id)
  const whole = goods.filter((part) => !part.isUsedUp)
  const { draws: sold, short, expired } = drawBatches(whole, picks, isBatched, batches, isLate)
  const nameOf = (id: string) => products.get(id)?.name ?? ''
  const objectOf = (id: string) =>
    objectTo(whole.filter((part) => part.productId === id).map(({ itemId }) => itemId))
  for (const id of [...short].filter(isTracked))
    objectOf(id)(`كمية الدفعات الصالحة غير كافية للصنف «${nameOf(id)}»`, 'out_of_stock')
  for (const id of [...expired].filter(isTracked))
    objectOf(id)(`الصنف «${nameOf(id)}» منتهي الصلاحية`, 'expired')
  const drawn = Map.groupBy(sold, (draw) => draw.batchId)
  const left = batches.map((batch) => ({
    ...batch,
    qty: batch.qty - (drawn.get(batch.id) ?? []).reduce((sum, draw) => sum + draw.quantity, 0),
  }))
  const ingredients = goods.filter((part) => part.isUsedUp)
  const used = drawBatches(ingredients, new Map(), isBatched, left, true).draws
  const draws = [...sold.map(notUsedUp), ...used.map((draw) => ({ ...draw, isUsedUp: true }))]
  const costs = new Map<string, number>()
  for (const { itemId, productId, quantity } of draws) {
    costs.set(itemId, (costs.get(itemId) ?? 0) + quantity * (products.get(productId)?.cost_price ?? 0))
  }
  const given = handedOver(wanted, contents).flatMap((piece) => {
    const product = products.get(piece.productId)
    return product ? { ...piece, product } : []
  })
  return { products, draws, costs, handedOver: given }
}

const notUsedUp = (draw: BatchDraw) => ({ ...draw, isUsedUp: false })

/**
 * Takes the goods off the shelf, on which those of the lines that were `served` needn't be. Ingredients leave as production
 * does: a refund brings back what was handed over, and never what it was made of.
 */
export async function moveSold(
  db: Db,
  source: MovementSource,
  branchId: string,
  draws: Goods['draws'],
  served: ReadonlySet<string>,
): Promise<StockAfter[]> {
  const move = (from: MovementSource, left: Goods['draws']) =>
    moveStock(
      db,
      from,
      left.map(({ productId, batchId, itemId, quantity }) => {
        return { productId, branchId, batchId, lineId: itemId, quantity: -quantity }
      }),
    )
  const whole = draws.filter((draw) => !draw.isUsedUp)
  const happened = { ...source, alreadyHappened: true }
  const sold = await move(
    source,
    whole.filter(({ itemId }) => !served.has(itemId)),
  )
  const eaten = await move(
    happened,
    whole.filter(({ itemId }) => served.has(itemId)),
  )
  const used = await move(
    { ...happened, type: 'production' },
    draws.filter((draw) => draw.isUsedUp),
  )
  return [...sold, ...eaten, ...used]
}

export function unitCost(item: SaleItemInput, costs: Goods['costs']): number {
  const units = item.quantity + item.free_qty
  return units > 0 ? (costs.get(item.id) ?? 0) / units : 0
}

export async function sellSerials(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  warranties: Warranties,
  object: Objection,
): Promise<void> {
  const wanted = items.flatMap((item) =>
    (item.serials_json ?? []).map((serial) => ({
      serial,
      product_id: item.product_id,
      until: warranties.get(item.id)?.until ?? null,
    })),
  )
  if (wanted.length === 0) return
  const sold = await db.rows<{ serial: string }>`
    update serial_numbers s
       set status = 'sold', sale_id = ${sale.id}, refund_id = null, warranty_until = w.until
      from jsonb_to_recordset(${JSON.stringify(wanted)}::jsonb) as w (serial text, product_id uuid, until date)
     where s.product_id = w.product_id and s.serial = w.serial and s.status = 'in_stock'
    returning s.serial`
  const found = new Set(sold.map((row) => row.serial))
  const tracked = await db.rows<{ serial: string }>`
    select serial from serial_numbers s where (product_id, serial) in
      (select product_id, serial from jsonb_to_recordset(${JSON.stringify(wanted)}::jsonb) as w (serial text, product_id uuid))`
  // A serial that nobody ever received is only a note on the line; one that is known must be in stock.
  for (const { serial } of tracked) {
    if (!found.has(serial)) object(`الرقم التسلسلي ${serial} غير متاح للبيع`, 'serial_taken')
  }
}
