import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { account, postEntry } from '../books/ledger.ts'

export interface Movement {
  productId: string
  /** The main branch when absent. */
  branchId?: string | null
  batchId?: string | null
  /** The document's line that moves the goods. */
  lineId?: string | null
  /** Base units; above zero they come in. */
  quantity: number
  /** Of a base unit, pieces that came free included. Defaults to the product's present cost. */
  unitCost?: number | null
  /** What they are worth in whole coins, where goods come back that had a value when they left. */
  value?: number | null
  /** Goods bought or opened at a price renew the moving average. */
  renewsCost?: boolean
}

export interface MovementSource {
  type: string
  sourceId?: string | null
  sourceLabel?: string | null
  userId?: string | null
  at?: string | null
  /** On which the ledger books them; the store's today when absent. */
  day?: string
  /** The goods have already left: a shortage is answered instead of refused. */
  alreadyHappened?: boolean
  /** The caller holds the products' locks already. */
  isLocked?: boolean
}

export interface StockAfter {
  product_id: string
  name: string
  stock_qty: number
  /** What moved altogether: nothing when goods only changed their place. */
  moved: number
  /** Value that moved, in whole coins: above zero it came in. Goods without a price of their own take what leaves the stock. */
  value: number
  /**
   * What of that value is not in stock but belongs to cost of goods: pieces that were oversold at a guessed cost and
   * bought dearer since, or goods that left at another price than their average. `bookCostDifference` books it.
   */
  cost_difference: number
}

/** Locks products in the order of their ids, the one order in which everybody takes them. */
export async function lockProducts(db: Db, ids: readonly string[]): Promise<void> {
  await db.query('select id from products where id = any($1::uuid[]) order by id for no key update', [
    [...new Set(ids)],
  ])
}

/**
 * The only way that stock changes: movements, the product's total, the place's, the batch's and the average cost, in
 * one statement. A product's total never falls below zero, unless the goods have already left; a place's may.
 */
export async function moveStock(
  db: Db,
  source: MovementSource,
  movements: readonly Movement[],
): Promise<StockAfter[]> {
  const moving = movements.filter((movement) => movement.quantity !== 0)
  if (moving.length === 0) return []
  if (!source.isLocked) {
    await lockProducts(
      db,
      moving.map((movement) => movement.productId),
    )
  }
  // An import may have written these products a moment ago, and each movement is checked against them.
  if (moving.length >= 100)
    await db.rows`select app.learn_growth('{products, branch_stock, stock_movements}')`
  const after = await db.rows<StockAfter>`
    with moving as (
      select m."productId" as product_id, coalesce(m."branchId", app.main_branch()) as branch_id, m."batchId" as batch_id, m."lineId" as line_id,
             round(m.quantity, 4) as quantity, coalesce(m."unitCost", p.cost_price) as unit_cost,
             coalesce(m."renewsCost", false) as renews_cost, m.value, m."unitCost" is not null as is_priced,
             -- What the product has once this and the movements before it are done.
             p.stock_qty + sum(round(m.quantity, 4)) over (partition by p.id order by m.ordinality) as held, coin.decimals
        from (select app.decimals() as decimals offset 0) coin cross join rows from (jsonb_to_recordset(${JSON.stringify(moving)}::jsonb)
          as ("productId" uuid, "branchId" uuid, "batchId" uuid, "lineId" uuid, quantity numeric, "unitCost" numeric, value numeric,
              "renewsCost" boolean)) with ordinality m
        join products p on p.tenant_id = app.store_id() and p.id = m."productId"
    ), given as (
      select *, coalesce(value, case
               when is_priced then round(quantity * unit_cost, decimals)
               else round(held * unit_cost, decimals) - round((held - quantity) * unit_cost, decimals) end) as worth
        from moving
    ), written as (
      insert into stock_movements (product_id, branch_id, batch_id, line_id, type, quantity, unit_cost, value,
        source_id, source_label, user_id, created_at, booked_on)
      select product_id, branch_id, batch_id, line_id, ${source.type}, quantity, unit_cost, worth, ${source.sourceId ?? null}::uuid,
             ${source.sourceLabel ?? null}, coalesce(${source.userId ?? null}::uuid, app.user_id()),
             coalesce(${source.at ?? null}::timestamptz, app.now()),
             nullif(coalesce(${source.day ?? null}::date, app.today()),
                    app.local_date(coalesce(${source.at ?? null}::timestamptz, app.now())))
        from given where quantity <> 0
    ), places as (
      insert into branch_stock (product_id, branch_id, qty)
      select product_id, branch_id, sum(quantity) from given group by product_id, branch_id order by product_id, branch_id
      on conflict (tenant_id, product_id, branch_id) do update set qty = branch_stock.qty + excluded.qty
    ), batches as (
      update product_batches b set qty = b.qty + moved.quantity
        from (select batch_id, sum(quantity) as quantity from given where batch_id is not null group by batch_id) moved
       where b.tenant_id = app.store_id() and b.id = moved.batch_id
    ), totals as (
      select product_id, sum(quantity) as quantity, sum(worth) as value, max(decimals) as decimals,
             sum(quantity) filter (where renews_cost) as bought,
             sum(quantity * unit_cost) filter (where renews_cost) as paid
        from given group by product_id
    ), averages as (
      select t.*, p.stock_value as held_value, p.cost_price as cost,
             case
               when coalesce(t.bought, 0) <= 0 then p.cost_price
               when p.stock_qty <= 0 then t.paid / t.bought
               else (p.stock_qty * p.cost_price + t.paid) / (p.stock_qty + t.bought)
             end as average
        from totals t join products p on p.tenant_id = app.store_id() and p.id = t.product_id
    ), costs as (
      select *,
             -- What is kept by the gram or the screw costs fractions of a cent: four decimals would lose percents of it.
             case when average = cost then cost else round(average, case when average < 1 then 8 else 4 end) end as new_cost
        from averages
    )
    update products p
       set stock_qty = p.stock_qty + c.quantity, cost_price = c.new_cost,
           stock_value = round((p.stock_qty + c.quantity) * c.new_cost, c.decimals)
      from costs c
     where p.tenant_id = app.store_id() and p.id = c.product_id
    returning p.id as product_id, p.name, p.stock_qty, c.quantity as moved, c.value,
              c.held_value + c.value - p.stock_value as cost_difference`
  const short = after.find((product) => product.stock_qty < 0 && product.moved < 0)
  if (short && !source.alreadyHappened) {
    throw new Refusal(`الكمية المتاحة من المنتج «${short.name}» لا تكفي`, {
      status: 409,
      code: 'out_of_stock',
      details: { product_id: short.product_id },
    })
  }
  return after
}

/** Above zero the stock account rises by it: what the goods that moved have changed of the stock's value. */
export const stockChange = (moved: readonly StockAfter[]): number =>
  moved.reduce((sum, product) => sum + product.value - product.cost_difference, 0)

/** For postings whose own entry holds the whole value of goods that came back, whatever they do to the average. */
export async function bookCostDifference(
  db: Db,
  document: { sourceId: string; date?: string | null; description?: string },
  moved: readonly StockAfter[],
): Promise<void> {
  const difference = moved.reduce((sum, product) => sum + product.cost_difference, 0)
  if (Math.abs(difference) < 0.000_05) return
  await postEntry(db, {
    description: 'فرق تكلفة بضاعة بيعت قبل توريدها',
    ...document,
    sourceType: 'stock_adjustment',
    lines: [
      { account: account.cogs, debit: difference },
      { account: account.inventory, credit: difference },
    ],
  })
}
