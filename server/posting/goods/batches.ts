import type { Db } from '../../database/connection.ts'
import { lockProducts, type Movement } from './stock.ts'

export interface Leaving {
  productId: string
  /** Above zero. */
  quantity: number
  lineId: string
  unitCost?: number | null
}

/**
 * How goods leave that nobody sells: what is removed, damaged, missing or sent back. Batches empty in the order in which
 * they expire, those that have expired first; what no batch holds leaves all the same.
 */
export async function leavingGoods(
  db: Db,
  branchId: string | null,
  goods: readonly Leaving[],
): Promise<Movement[]> {
  const ids = goods.map(({ productId }) => productId)
  await lockProducts(db, ids)
  const batches = await db.rows<Batch>`
    select id, product_id, qty, false as is_expired
      from product_batches where product_id = any(${ids}::uuid[]) and qty > 0
     order by product_id, expiry_date nulls last, created_at for update`
  const held = new Set(batches.map((batch) => batch.product_id))
  const lines = new Map(goods.map((line) => [line.lineId, line]))
  const leaving = goods.map(({ lineId, productId, quantity }) => ({ itemId: lineId, productId, quantity }))
  const { draws } = drawBatches(leaving, new Map(), (id) => held.has(id), batches, true)
  return draws.map(({ itemId, productId, batchId, quantity }) => ({
    productId,
    branchId,
    batchId,
    lineId: itemId,
    quantity: -quantity,
    unitCost: lines.get(itemId)?.unitCost ?? null,
  }))
}

export interface BatchArrival {
  product_id: string
  batch_number: string
  expiry_date: string | null
  cost_price: number
  branch_id?: string | null
  purchase_order_id?: string | null
  /** Pieces that were in stock already; those of a movement come by `moveStock`. */
  qty?: number
}

/** The batches that the goods belong to, begun where there is none of that number yet, by product and number. */
export async function openBatches(db: Db, arrivals: readonly BatchArrival[]): Promise<Map<string, string>> {
  if (arrivals.length === 0) return new Map()
  // One number may stand on several lines, and a row can be written once in a statement. Free pieces have no cost, and an
  // expiry date is written once for all.
  const once = new Map<string, BatchArrival>()
  for (const arrival of arrivals) {
    const known = once.get(batchKey(arrival))
    once.set(batchKey(arrival), {
      ...arrival,
      expiry_date: arrival.expiry_date ?? known?.expiry_date ?? null,
      cost_price: arrival.cost_price || (known?.cost_price ?? 0),
    })
  }
  const rows = await db.rows<{ id: string; product_id: string; batch_number: string }>`
    insert into product_batches as b (product_id, batch_number, expiry_date, qty, cost_price, branch_id, purchase_order_id)
    select product_id, batch_number, expiry_date, coalesce(qty, 0), round(cost_price, 4), branch_id, purchase_order_id
      from jsonb_populate_recordset(null::product_batches, ${JSON.stringify([...once.values()])}::jsonb)
     order by product_id, batch_number
    on conflict (tenant_id, product_id, batch_number) do update
      set qty = b.qty + excluded.qty, expiry_date = coalesce(excluded.expiry_date, b.expiry_date),
          cost_price = case when excluded.cost_price > 0 then excluded.cost_price else b.cost_price end
    returning id, product_id, batch_number`
  return new Map(rows.map((row) => [batchKey(row), row.id]))
}

export const batchKey = (batch: { product_id: string; batch_number: string }): string =>
  `${batch.product_id} ${batch.batch_number}`

export interface LeavingGoods {
  itemId: string
  productId: string
  quantity: number
}

export interface Batch {
  id: string
  product_id: string
  qty: number
  is_expired: boolean
}

export interface BatchDraw {
  itemId: string
  productId: string
  batchId: string | null
  quantity: number
}

/**
 * Says which batches the goods come from: those that were picked, then the first to expire. Expired ones are drawn on
 * only when the goods have already left; what no batch holds comes from none.
 */
export function drawBatches(
  goods: readonly LeavingGoods[],
  picks: ReadonlyMap<string, readonly { batch_id: string; qty: number }[]>,
  tracked: (productId: string) => boolean,
  batches: readonly Batch[],
  alreadyHappened: boolean,
): { draws: BatchDraw[]; short: Set<string>; expired: Set<string> } {
  const left = new Map(batches.map((batch) => [batch.id, batch.qty]))
  const batchesOf = Map.groupBy(batches, (batch) => batch.product_id)
  const short = new Set<string>()
  const expired = new Set<string>()
  const draws = goods.flatMap(({ itemId, productId, quantity }): BatchDraw[] => {
    if (!tracked(productId)) return [{ itemId, productId, batchId: null, quantity }]
    const own = batchesOf.get(productId) ?? []
    const picked = picks.get(itemId) ?? []
    const order = [
      ...picked.flatMap((pick) =>
        own.filter((batch) => batch.id === pick.batch_id).map((batch) => ({ batch, most: pick.qty })),
      ),
      ...own.filter((batch) => !batch.is_expired).map((batch) => ({ batch, most: Number.POSITIVE_INFINITY })),
      ...(alreadyHappened ? own.filter((batch) => batch.is_expired) : []).map((batch) => ({
        batch,
        most: Number.POSITIVE_INFINITY,
      })),
    ]
    let open = quantity
    const taken: BatchDraw[] = []
    for (const { batch, most } of order) {
      const part = Math.min(open, most, left.get(batch.id) ?? 0)
      if (part <= 1e-9) continue
      left.set(batch.id, (left.get(batch.id) ?? 0) - part)
      if (batch.is_expired) expired.add(productId)
      taken.push({ itemId, productId, batchId: batch.id, quantity: part })
      open -= part
    }
    if (open > 1e-9) {
      short.add(productId)
      taken.push({ itemId, productId, batchId: null, quantity: open })
    }
    return taken
  })
  return { draws, short, expired }
}
