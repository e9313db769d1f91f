import { randomUUID } from 'node:crypto'
import { changedMeanwhile, isContested } from '#src/core/changed-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { account, firstOpenDay, postEntry } from '../books/ledger.ts'
import { batchKey, leavingGoods, openBatches } from './batches.ts'
import { type Contents, contentsOf, takenFromShelf } from './contents.ts'
import { placeOf } from './places.ts'
import { bookCostDifference, lockProducts, type Movement, moveStock, type StockAfter } from './stock.ts'

/*
 * Whoever changes a batch does it with `saveBatch`, which compares it with what the store holds. Who only plans one inserts a
 * row into `production_batches`.
 */

export interface BatchFields {
  batch_date: string
  product_id: string | null
  product_name: string
  unit: string
  planned_qty: number
  /** All that came out of the oven, with what was wasted of it. */
  produced_qty: number
  waste_qty: number
  notes: string | null
  status: 'planned' | 'in_progress' | 'done'
}

interface StoredBatch extends BatchFields {
  id: string
  /** What its ingredients cost. */
  cost: number
  components_applied: Used | null
}

/** What is out of stock for so many pieces of a batch, so that exactly that can come back. */
interface Used {
  pieces: number
  parts: Movement[]
}

/** What of a batch counts for stock. */
interface Stocked {
  produced: number
  waste: number
  /** Pieces whose ingredients are used up. */
  made: number
}

export interface BatchOutcome {
  id: string
  components: number
  cost: number
  warnings: string[]
}

const nothing: Stocked = { produced: 0, waste: 0, made: 0 }

/** The flour of a loaf leaves stock when the loaf enters it, or the store would own both. */
const stockedOf = ({ status, produced_qty: produced, waste_qty: waste }: BatchFields): Stocked =>
  status === 'planned' ? nothing : { produced, waste, made: produced }

/** Stock has four decimals: less than that is no change. */
const changeOf = (from: number, to: number): number => {
  const change = to - from
  return Math.abs(change) < 0.0001 - 1e-9 ? 0 : round4(change)
}

const batchOf = (db: Db, id: string) =>
  db.row<StoredBatch>`
    select id, batch_date, product_id, product_name, unit, planned_qty, produced_qty, waste_qty, notes, status, cost,
           components_applied from production_batches where id = ${id} for update`

/**
 * Writes a batch, new or known, with everything that it changes in stock and books. It is measured against what the
 * store holds of it: sent again, it changes nothing. `seen` is the batch as its form had read it.
 */
export async function saveBatch(
  db: Db,
  id: string,
  patch: Partial<BatchFields>,
  seen?: Partial<BatchFields> | null,
): Promise<BatchOutcome & { isNew: boolean; batch: BatchFields }> {
  const isNew = Boolean(
    await db.row`
      insert into production_batches (id, product_name) values (${id}, '') on conflict do nothing returning id`,
  )
  const before = await batchOf(db, id)
  // A change of one that somebody has deleted meanwhile names no product.
  if (!before || (isNew && !patch.product_name)) throw notFound('الدفعة غير موجودة')
  if (seen && isContested(patch, seen, before)) throw new Refusal(changedMeanwhile, { status: 409 })
  const after = { ...before, ...patch }
  await db.rows`
    update production_batches b
       set batch_date = n.batch_date, product_id = n.product_id, product_name = n.product_name, unit = n.unit,
           planned_qty = n.planned_qty, produced_qty = n.produced_qty, waste_qty = n.waste_qty, notes = n.notes,
           status = n.status, updated_at = case when ${isNew} then null else app.now() end
      from jsonb_populate_record(null::production_batches, ${JSON.stringify(after)}::jsonb) n where b.id = n.id`
  return { ...(await moveBatch(db, before, after)), isNew, batch: after }
}

export async function deleteBatch(db: Db, id: string): Promise<StoredBatch | null> {
  const batch = await batchOf(db, id)
  if (!batch) return null
  await moveBatch(db, batch, { ...batch, status: 'planned' })
  await db.rows`delete from production_batches where id = ${id}`
  return batch
}

export interface ComponentsOutcome extends Omit<BatchOutcome, 'id' | 'warnings'> {
  applied: boolean
  reversed: boolean
  already: boolean
  reason: string | null
}

/** Takes the ingredients of a batch alone, as of one that was made before its recipe was written; or gives them back. */
export async function moveComponents(db: Db, id: string, isReversed: boolean): Promise<ComponentsOutcome> {
  const batch = await batchOf(db, id)
  if (!batch) throw notFound('الدفعة غير موجودة')
  const applied = batch.components_applied
  const answer = { applied: false, reversed: false, already: false, reason: null, components: 0, cost: 0 }
  if (isReversed ? !applied : applied) {
    return { ...answer, already: true, components: countOf(applied), cost: batch.cost }
  }
  if (!isReversed && batch.status === 'planned') return { ...answer, reason: 'الدفعة لم تُنتَج بعد' }
  const held = stockedOf(batch)
  const { components, cost } = await post(db, batch, [
    { batch, from: held, to: { ...held, made: isReversed ? 0 : held.produced } },
  ])
  if (isReversed) return { ...answer, reversed: true, components: countOf(applied), cost: batch.cost }
  return components > 0
    ? { ...answer, applied: true, components, cost }
    : { ...answer, reason: 'لا وصفة لهذا الصنف' }
}

const countOf = (used: Used | null) => new Set(used?.parts.map((part) => part.productId)).size

function moveBatch(db: Db, before: StoredBatch, after: StoredBatch): Promise<BatchOutcome> {
  const [from, to] = [stockedOf(before), stockedOf(after)]
  return post(
    db,
    after,
    before.product_id === after.product_id
      ? [{ batch: after, from, to }]
      : [
          { batch: before, from, to: nothing },
          { batch: after, from: nothing, to },
        ],
  )
}

interface Step {
  batch: StoredBatch
  from: Stocked
  to: Stocked
}

interface GroundProduct {
  id: string
  stock_qty: number
  cost_price: number
  is_service: boolean
  track_batch: boolean
}

interface Ground {
  branchId: string
  products: ReadonlyMap<string, GroundProduct>
  contents: ReadonlyMap<string, Contents>
}

async function post(db: Db, batch: StoredBatch, steps: readonly Step[]): Promise<BatchOutcome> {
  const contents = await contentsOf(
    db,
    steps.flatMap((step) => step.batch.product_id ?? []),
  )
  let used = batch.components_applied
  const ids = [...contents.keys(), ...(used?.parts ?? []).map((part) => part.productId)]
  await lockProducts(db, ids)
  const rows = await db.rows<GroundProduct>`
    select id, stock_qty, cost_price, is_service, track_batch from products where id = any(${ids}::uuid[])`
  const ground = {
    branchId: await placeOf(db, null),
    products: new Map(rows.map((row) => [row.id, row])),
    contents,
  }
  const moved: StockAfter[] = []
  let wasted = 0
  for (const step of steps) {
    const done = await takeStep(db, ground, step, used)
    used = done.used
    moved.push(...done.moved)
    wasted += done.wasted
  }
  const cost = round4(
    (used?.parts ?? []).reduce((sum, part) => sum - part.quantity * (part.unitCost ?? 0), 0),
  )
  await db.rows`
    update production_batches set cost = ${cost}, components_applied = ${used ? JSON.stringify(used) : null}::jsonb
     where id = ${batch.id}`
  await postEntry(db, {
    sourceType: 'production',
    sourceId: batch.id,
    date: await firstOpenDay(db),
    description: `إنتاج: ${batch.product_name}`,
    lines: [
      { account: account.inventory, debit: moved.reduce((sum, { value }) => sum + value, 0) },
      { account: account.stockLosses, debit: wasted },
      // Pieces without a recipe: what they are made of was never in stock.
      { account: account.cogs, balances: true },
    ],
  })
  await bookCostDifference(db, { sourceId: batch.id }, moved)
  const after = new Map(moved.map((product) => [product.product_id, product]))
  return {
    id: batch.id,
    components: countOf(used),
    cost,
    warnings: [...after.values()]
      .filter((product) => product.stock_qty < 0 && product.moved < 0)
      .map((product) => `رصيد المنتج «${product.name}» أصبح سالباً: ${product.stock_qty}`),
  }
}

/** Ingredients first, for the pieces cost what went into them; then the pieces, and of those what was wasted. */
async function takeStep(db: Db, ground: Ground, { batch, from, to }: Step, before: Used | null) {
  const { product_id: productId, product_name: name } = batch
  const moved: StockAfter[] = []
  const product = ground.products.get(productId ?? '')
  // What has no stock of its own is made when it is sold, and its ingredients leave then.
  if (!productId || !product || product.is_service) return { used: before, moved, wasted: 0 }
  // What has happened is never refused: an empty shelf shows as stock below zero.
  const source = { type: 'production', sourceId: batch.id, alreadyHappened: true }
  const move = async (label: string, movements: readonly Movement[]) => {
    const after = await moveStock(db, { ...source, sourceLabel: label }, movements)
    moved.push(...after)
    return after.reduce((sum, { value }) => sum + value, 0)
  }
  const own = async (type: 'add' | 'remove' | 'damage', quantity: number, reason: string, cost?: number) => {
    const lineId = await recordAdjustment(db, {
      productId,
      branchId: ground.branchId,
      type,
      quantity,
      reason,
    })
    const piece = { productId, quantity, lineId, unitCost: cost ?? null }
    if (type !== 'add') return move(reason, await leavingGoods(db, ground.branchId, [piece]))
    const batchId = product.track_batch ? await batchOfDay(db, productId, batch.batch_date) : null
    return move(reason, [{ ...piece, branchId: ground.branchId, batchId, renewsCost: cost !== undefined }])
  }

  const recipe = ground.contents.get(productId)?.recipe ?? []
  const label = `مكوّنات إنتاج: ${name}`
  let used = before
  let pieceCost = before ? batch.cost / before.pieces : undefined
  const made = changeOf(before?.pieces ?? 0, to.made)
  if (before && made < 0) {
    const share = -made / before.pieces
    const part = (of: number) => before.parts.map((each) => ({ ...each, quantity: each.quantity * of }))
    await move(
      label,
      part(-share).map((each) => ({ ...each, renewsCost: true })),
    )
    used = to.made === 0 ? null : { pieces: to.made, parts: part(1 - share) }
  } else if (made > 0 && recipe.length > 0) {
    const parts = await ingredientsOf(db, ground, { ...batch, recipe, pieces: made })
    if (parts.length > 0) {
      pieceCost = -(await move(label, parts)) / made
      const priced = parts.map((part) => {
        return { ...part, unitCost: ground.products.get(part.productId)?.cost_price ?? 0 }
      })
      used = { pieces: to.made, parts: [...(before?.parts ?? []), ...priced] }
    }
  }

  const produced = changeOf(from.produced, to.produced)
  if (produced > 0) await own('add', produced, `إنتاج: ${name}`, pieceCost)
  if (produced < 0) await own('remove', -produced, `تسوية إنتاج: ${name}`, pieceCost)
  const waste = changeOf(from.waste, to.waste)
  const wasted =
    waste > 0
      ? await own('damage', waste, `هالك إنتاج: ${name}`)
      : waste < 0
        ? await own('add', -waste, `تصحيح هالك إنتاج: ${name}`)
        : 0
  return { used, moved, wasted: -wasted }
}

/** Goods that are sold by batch would otherwise lie on the shelf, and no till could sell them. */
async function batchOfDay(db: Db, productId: string, day: string): Promise<string | null> {
  const arrival = { product_id: productId, batch_number: day, expiry_date: null, cost_price: 0 }
  return (await openBatches(db, [arrival])).get(batchKey(arrival)) ?? null
}

async function ingredientsOf(
  db: Db,
  { branchId, products, contents }: Ground,
  { id: lineId, recipe, pieces }: Pick<StoredBatch, 'id'> & { recipe: Contents['recipe']; pieces: number },
): Promise<Movement[]> {
  const wanted = recipe.map(({ product_id: productId, qty }) => {
    return { itemId: lineId, productId, quantity: qty * pieces, isUsedUp: true }
  })
  const leaving = takenFromShelf(wanted, products, contents)
  const goods = leaving.map(({ productId, quantity }) => ({ productId, quantity, lineId }))
  return leavingGoods(db, branchId, goods)
}

interface AdjustmentRow {
  productId: string
  branchId: string
  type: string
  quantity: number
  reason: string
}

/** People look for what came in and went out beside sales and purchases in one list. */
async function recordAdjustment(db: Db, row: AdjustmentRow): Promise<string> {
  const id = randomUUID()
  await db.rows`
    insert into stock_adjustments (id, product_id, branch_id, type, quantity, reason)
    values (${id}, ${row.productId}, ${row.branchId}, ${row.type}, ${row.quantity}, ${row.reason})`
  return id
}
