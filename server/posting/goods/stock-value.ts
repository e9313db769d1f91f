import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { account, type Entry, firstOpenDay, postEntry } from '../books/ledger.ts'
import {
  lockProducts,
  type Movement,
  type MovementSource,
  moveStock,
  type StockAfter,
  stockChange,
} from './stock.ts'

/*
 * What people write of a product by hand changes what its stock is worth: the quantity it begins with, its cost, its end.
 * The stock account follows, against the capital where the goods were brought in and nothing has moved since.
 */

/** The quantities that new products begin with come in as movements, like all others. */
export async function openStock(db: Db, label: string, movements: readonly Movement[]): Promise<void> {
  const moved = await moveStock(db, { type: 'opening', sourceLabel: label }, movements)
  const [first, ...others] = moved
  await bookByHand(db, {
    sourceId: others.length === 0 ? first?.product_id : null,
    description:
      first && others.length === 0 ? `رصيد افتتاحي: ${first.name}` : `رصيد افتتاحي لـ ${moved.length} صنف`,
    capital: stockChange(moved),
  })
}

/**
 * Goods that people add, find or miss, with their value. What comes to a product that nothing but opening quantities has
 * moved is one too: the store had it when it began. Everything else is a loss, or the end of one.
 */
export async function moveByHand(
  db: Db,
  source: MovementSource,
  movements: readonly Movement[],
  entry: Pick<Entry, 'sourceType' | 'date' | 'description'>,
): Promise<StockAfter[]> {
  const ids = movements.map(({ productId }) => productId)
  await lockProducts(db, ids)
  const unmoved = await db.rows<{ id: string }>`
    select id from products p where id = any(${ids}::uuid[])
       and not exists (select from stock_movements m where m.product_id = p.id and m.type <> 'opening')`
  const fresh = new Set(unmoved.map(({ id }) => id))
  const isOpening = ({ productId, quantity }: Movement) => quantity > 0 && fresh.has(productId)
  const [first, others] = [movements.filter(isOpening), movements.filter((movement) => !isOpening(movement))]
  const booked = { ...source, isLocked: true, ...(entry.date && { day: entry.date }) }
  const opened = await moveStock(db, { ...booked, type: 'opening' }, first)
  const moved = [...opened, ...(await moveStock(db, booked, others))]
  await postEntry(db, {
    ...entry,
    sourceId: source.sourceId,
    lines: [
      { account: account.inventory, debit: worthOf(moved) },
      { account: account.capital, credit: worthOf(opened) },
      { account: account.stockLosses, balances: true },
    ],
  })
  return moved
}

const worthOf = (moved: readonly StockAfter[]) => moved.reduce((sum, { value }) => sum + value, 0)

interface Revalued {
  id: string
  name: string
  capital: number
  cogs: number
}

/**
 * Their cost was changed: what that does to the value of their stock is booked. `isGeneral`: all costs rise with the prices
 * of the whole market, which is no gain of the trade.
 */
export async function revalueStock(
  db: Db,
  productIds: readonly string[],
  { isGeneral = false } = {},
): Promise<void> {
  const changed = await db.rows<Revalued>`
    with worth as (
      select p.id, p.stock_value as before, round(p.stock_qty * p.cost_price, coin.decimals) as after,
             ${isGeneral}::boolean or not exists (select from stock_movements m where m.product_id = p.id and m.type <> 'opening') as is_opening
        from (select app.decimals() as decimals offset 0) coin cross join products p where p.id = any(${productIds}::uuid[])
    )
    update products p set stock_value = w.after
      from worth w where p.tenant_id = app.store_id() and p.id = w.id and w.after <> w.before
    returning p.id, p.name, case when is_opening then after - before else 0 end as capital,
              case when is_opening then 0 else after - before end as cogs`
  const [first, ...others] = changed
  if (!first) return
  await bookByHand(db, {
    sourceId: others.length === 0 ? first.id : null,
    description: others.length === 0 ? `تغيير تكلفة: ${first.name}` : `تغيير تكلفة ${changed.length} صنف`,
    capital: changed.reduce((sum, product) => sum + product.capital, 0),
    cogs: changed.reduce((sum, product) => sum + product.cogs, 0),
  })
}

/** Only products that nothing but their opening has moved can be deleted: it is taken back. */
export async function bookDeletedStock(
  db: Db,
  products: readonly { id: string; name: string; stock_value: number }[],
): Promise<void> {
  const [first, ...others] = products.filter((product) => product.stock_value !== 0)
  if (!first) return
  await bookByHand(db, {
    sourceId: others.length === 0 ? first.id : null,
    description:
      others.length === 0 ? `حذف الصنف ${first.name} برصيده` : `حذف ${others.length + 1} صنف بأرصدتها`,
    capital: -products.reduce((sum, product) => sum + product.stock_value, 0),
  })
}

/** Its goods would stay in the books for ever, and no count would find them. */
export async function assertNoStockedService(db: Db, productIds: readonly string[]): Promise<void> {
  const stocked = await db.value<string>`
    select name from products where id = any(${productIds}::uuid[]) and is_service and stock_qty <> 0 limit 1`
  if (!stocked) return
  throw new Refusal(`«${stocked}» له رصيد في المخزون — صفّر رصيده أولاً ليصبح خدمة`, {
    status: 409,
    code: 'has_stock',
  })
}

async function bookByHand(
  db: Db,
  change: { sourceId?: string | null; description: string; capital: number; cogs?: number },
): Promise<void> {
  const { capital, cogs = 0 } = change
  await postEntry(db, {
    sourceType: 'stock_adjustment',
    sourceId: change.sourceId,
    date: await firstOpenDay(db),
    description: change.description,
    lines: [
      { account: account.inventory, balances: true },
      { account: account.capital, credit: capital },
      { account: account.cogs, credit: cogs },
    ],
  })
}
