import { type PriceList, partsOf } from '#src/domain/cart/measure.ts'
import type { Db } from '../database/connection.ts'
import type { SaleInput, SaleItemInput } from './sale-input.ts'
import { type Batch, drawBatches, goodsLeaving, type SaleProduct } from './sale-rules.ts'

/** Refuses a sale made online; of one that has already happened it keeps the reason. */
export type Objection = (reason: string, code?: string, details?: unknown) => void

export interface Goods {
  products: Map<string, SaleProduct>
  draws: ReturnType<typeof drawBatches>['draws']
  /** What the goods of each line cost, by the line's id. */
  costs: ReadonlyMap<string, number>
}

/** Locks what the sale touches and says what leaves the shelf, from which batches and at which cost. */
export async function takeGoods(
  db: Db,
  items: readonly SaleItemInput[],
  prices: PriceList,
  late: boolean,
  object: Objection,
): Promise<Goods> {
  const sold = items.flatMap((item) => item.product_id ?? [])
  const parts = items.flatMap((item) => partsOf(item, prices).map((part) => part.product_id))
  const ids = [...new Set([...sold, ...parts])]
  const rows = await db.rows<SaleProduct & { has_batches: boolean }>`
    select id, name, cost_price, is_service, is_active, track_batch, warranty_months,
           exists (select from product_batches b where b.product_id = p.id and b.qty > 0) as has_batches
      from products p where id = any(${ids}::uuid[]) order by id for no key update`
  const products = new Map(rows.map((product) => [product.id, product]))

  const goods = goodsLeaving(items, products, prices)
  const isTracked = (id: string) => products.get(id)?.track_batch === true
  // Others may have come with a batch number too: their batches empty as well, and refuse nothing.
  const batched = new Set(
    goods.map((part) => part.productId).filter((id) => isTracked(id) || products.get(id)?.has_batches),
  )
  const batches =
    batched.size === 0
      ? []
      : await db.rows<Batch>`
          select id, product_id, qty, coalesce(expiry_date < app.today(), false) as is_expired
            from product_batches where product_id = any(${[...batched]}::uuid[]) and qty > 0
           order by product_id, expiry_date nulls last, created_at for update`
  const picks = new Map(items.map((item) => [item.id, item.batch_picks ?? []]))
  const { draws, short, expired } = drawBatches(goods, picks, (id) => batched.has(id), batches, late)
  const nameOf = (id: string) => products.get(id)?.name ?? ''
  for (const id of [...short].filter(isTracked))
    object(`كمية الدفعات الصالحة غير كافية للصنف «${nameOf(id)}»`, 'out_of_stock')
  for (const id of [...expired].filter(isTracked)) object(`الصنف «${nameOf(id)}» منتهي الصلاحية`, 'expired')
  const costs = new Map<string, number>()
  for (const { itemId, productId, quantity } of draws) {
    costs.set(itemId, (costs.get(itemId) ?? 0) + quantity * (products.get(productId)?.cost_price ?? 0))
  }
  return { products, draws, costs }
}

export function unitCost(item: SaleItemInput, costs: Goods['costs']): number {
  const units = item.quantity + item.free_qty
  return units > 0 ? (costs.get(item.id) ?? 0) / units : 0
}

export async function sellSerials(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  products: Goods['products'],
  day: string,
  object: Objection,
): Promise<void> {
  const wanted = items.flatMap((item) =>
    (item.serials_json ?? []).map((serial) => ({
      serial,
      product_id: item.product_id,
      months: Math.ceil(products.get(item.product_id ?? '')?.warranty_months ?? 0),
    })),
  )
  if (wanted.length === 0) return
  const sold = await db.rows<{ serial: string }>`
    update serial_numbers s
       set status = 'sold', sale_id = ${sale.id}, refund_id = null,
           warranty_until = case when w.months > 0 then (${day}::date + make_interval(months => w.months))::date end
      from jsonb_to_recordset(${JSON.stringify(wanted)}::jsonb) as w (serial text, product_id uuid, months int)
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
