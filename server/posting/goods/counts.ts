import { randomUUID } from 'node:crypto'
import { formatDate } from '#src/core/dates.ts'
import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { firstOpenDay } from '../books/ledger.ts'
import { leavingGoods } from './batches.ts'
import { placeOf } from './places.ts'
import { lockProducts, type Movement } from './stock.ts'
import { moveByHand } from './stock-value.ts'

/*
 * A count is a moment, shelf by shelf: what an item lacks is what the place held when its quantity was entered, less
 * that quantity. Goods that are sold before or after are not missing, whenever their sale arrives.
 */

/** Everything that is sold and can be counted, with what the place holds of it now. */
export async function beginCount(db: Db, branch: string | null | undefined, notes: string | null) {
  const branchId = await placeOf(db, branch)
  const id = randomUUID()
  return db.row<{ id: string; total_items: number }>`
    with goods as (
      select p.id, p.name, coalesce(s.qty, 0) as qty
        from products p left join branch_stock s on s.product_id = p.id and s.branch_id = ${branchId}
       where p.is_active and not p.is_service
    ), items as (
      insert into inventory_count_items (count_id, product_id, product_name, expected_qty)
      select ${id}, id, name, qty from goods
    )
    insert into inventory_counts (id, branch_id, notes, total_items)
    select ${id}, ${branchId}, ${notes}, count(*) from goods returning id, total_items`
}

/**
 * A quantity was entered: it is compared with what the place holds now. One that only now gets through was entered `at`
 * an earlier moment, and is compared with what the place held then.
 */
export async function enterCounts(
  db: Db,
  itemIds: readonly string[],
  at: string | null = null,
): Promise<void> {
  // Waits for a completion that runs at this moment, and for a late sale: it finds the quantity entered, or has taken its
  // goods already.
  const counted = await db.rows<{ product_id: string }>`
    select product_id from inventory_count_items i join inventory_counts c on c.id = i.count_id
     where i.id = any(${itemIds}::uuid[]) for no key update of c`
  await lockProducts(
    db,
    counted.map((item) => item.product_id),
  )
  const changed = await db.query<{ count_id: string }>(
    `update inventory_count_items i
        set counted_at = held.at, expected_qty = held.qty, difference = coalesce(i.actual_qty - held.qty, 0)
       from (select i.id, case when i.actual_qty is not null then m.at end as at,
                    coalesce(s.qty, 0) - case when m.at < app.now() then coalesce((select sum(quantity) from stock_movements
                      where product_id = i.product_id and branch_id = c.branch_id and created_at > m.at), 0) else 0 end as qty
               from inventory_count_items i join inventory_counts c on c.id = i.count_id
               cross join lateral (select least(app.now(), greatest(c.created_at, coalesce($2::timestamptz, app.now()))) as at) m
               left join branch_stock s on s.branch_id = c.branch_id and s.product_id = i.product_id
              where i.id = any($1::uuid[])) held
      where i.id = held.id returning i.count_id`,
    [itemIds, at],
  )
  for (const countId of new Set(changed.map(({ count_id }) => count_id))) {
    if (!(await sumUp(db, countId))) {
      throw new Refusal('الجرد مُتمَّم — لا يمكن تعديل كمياته', { status: 409, code: 'count_completed' })
    }
  }
}

interface CountResult {
  matched: number
  over: number
  short: number
}

const sumUp = (db: Db, countId: string) => db.row<CountResult>`
  update inventory_counts c set matched = n.matched, "over" = n."over", short = n.short
    from (select count(*) filter (where difference = 0) as matched, count(*) filter (where difference > 0) as "over",
                 count(*) filter (where difference < 0) as short
            from inventory_count_items where count_id = ${countId} and actual_qty is not null) n
   where c.id = ${countId} and c.status <> 'completed'
  returning c.matched, c."over", c.short`

/** Books what is missing or too much. What nobody counted stays as it is. */
export async function completeCount(db: Db, countId: string): Promise<CountResult> {
  const count = await db.row<{ status: string; branch_id: string; day: string }>`
    select status, branch_id, app.local_date(created_at) as day from inventory_counts where id = ${countId} for update`
  if (!count) throw notFound('الجرد غير موجود')
  const label = `جرد ${formatDate(count.day)}`
  if (count.status === 'completed') {
    throw new Refusal('الجرد مُتمَّم مسبقاً', { status: 409, code: 'count_completed' })
  }
  const counted = await db.rows<{ product_id: string }>`
    select product_id from inventory_count_items where count_id = ${countId} and actual_qty is not null`
  await lockProducts(
    db,
    counted.map((item) => item.product_id),
  )
  await leaveToOtherCounts(db, countId, count.branch_id)
  const wrong = await db.rows<{ id: string; product_id: string; difference: number }>`
    select id, product_id, difference from inventory_count_items
     where count_id = ${countId} and actual_qty is not null and difference <> 0`
  await db.rows`
    insert into stock_adjustments (product_id, branch_id, type, quantity, reason)
    select product_id, ${count.branch_id}, case when difference > 0 then 'inventory_over' else 'inventory_short' end,
           abs(difference), ${label}
      from inventory_count_items where count_id = ${countId} and actual_qty is not null and difference <> 0`
  const missing = wrong.filter((item) => item.difference < 0)
  const found = wrong.filter((item) => item.difference > 0)
  await bookCounted(db, { countId, label }, [
    ...found.map((item) => ({
      productId: item.product_id,
      branchId: count.branch_id,
      lineId: item.id,
      quantity: item.difference,
    })),
    ...(await leavingGoods(
      db,
      count.branch_id,
      missing.map((item) => ({ productId: item.product_id, quantity: -item.difference, lineId: item.id })),
    )),
  ])
  const result = await sumUp(db, countId)
  await db.query(`update inventory_counts set status = 'completed', completed_at = app.now() where id = $1`, [
    countId,
  ])
  await recordActivity(db, {
    action: 'stock_adjusted',
    entityType: 'inventory_count',
    entityId: countId,
    details: `${label}: +${found.length} / -${missing.length}`,
  })
  return result ?? { matched: 0, over: 0, short: 0 }
}

/**
 * Two counts of one place: what another has booked since a quantity was entered here is not booked again, and where it
 * looked later than this one, its word holds.
 */
async function leaveToOtherCounts(db: Db, countId: string, branchId: string): Promise<void> {
  await db.rows`
    update inventory_count_items i
       set expected_qty = case when o.is_newer then i.actual_qty else i.expected_qty + o.booked end,
           difference = case when o.is_newer then 0 else i.difference - o.booked end
      from (select mine.id, sum(other.difference) as booked, bool_or(other.counted_at > mine.counted_at) as is_newer
              from inventory_count_items mine
              join inventory_count_items other on other.product_id = mine.product_id and other.count_id <> mine.count_id
              join inventory_counts c on c.id = other.count_id and c.branch_id = ${branchId} and c.status = 'completed'
             where mine.count_id = ${countId} and mine.counted_at is not null and other.counted_at is not null
               and c.completed_at > mine.counted_at
             group by mine.id) o
     where i.id = o.id`
}

/** The goods have been gone, or there, since somebody looked: a shortage is no reason to refuse. */
async function bookCounted(
  db: Db,
  count: { countId: string; label: string; at?: string },
  movements: readonly Movement[],
): Promise<void> {
  const source = { type: 'inventory_count', sourceId: count.countId, sourceLabel: count.label, at: count.at }
  await moveByHand(db, { ...source, alreadyHappened: true }, movements, {
    sourceType: 'stock_adjustment',
    date: await firstOpenDay(db),
    description: `فروق ${count.label}`,
  })
}

/**
 * Goods left a place at `at`, and only now their sale arrives. Who counted there since found them gone: a count that is
 * still open expected too much, and what a completed one booked as missing comes back before the sale takes it.
 */
export async function correctCounts(
  db: Db,
  at: string,
  branchId: string,
  sold: readonly { productId: string; batchId: string | null; quantity: number }[],
): Promise<void> {
  const goods = JSON.stringify(sold)
  const counts = await db.rows<{
    id: string
    count_id: string
    status: string
    completed_at: string
    product_id: string
    quantity: number
  }>`
    with sold as (
      select "productId" as product_id, sum(quantity) as quantity
        from jsonb_to_recordset(${goods}::jsonb) as s ("productId" uuid, quantity numeric) group by 1
    )
    select i.id, i.count_id, c.status, c.completed_at, i.product_id, s.quantity
      from sold s join inventory_count_items i on i.product_id = s.product_id and i.counted_at >= ${at}
      join inventory_counts c on c.id = i.count_id and c.branch_id = ${branchId}
     order by i.counted_at`
  const byProduct = Map.groupBy(counts, (item) => item.product_id)
  for (const items of byProduct.values()) {
    const booked = items.find((item) => item.status === 'completed')
    if (booked) {
      // Into the very batches that the sale takes them from: the count has emptied those on the shelf already.
      const back = sold
        .filter(({ productId }) => productId === booked.product_id)
        .map((part) => ({ ...part, branchId, lineId: booked.id }))
      await bookCounted(
        db,
        { countId: booked.count_id, label: 'جرد سبق وصول فاتورة', at: booked.completed_at },
        back,
      )
      continue
    }
    await db.query(
      `update inventory_count_items set expected_qty = expected_qty - $2, difference = difference + $2
        where id = any($1::uuid[])`,
      [items.map(({ id }) => id), items[0]?.quantity],
    )
  }
}
