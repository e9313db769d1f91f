import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import { partExpression } from '#src/core/search-filter.ts'
import { recordActivity } from '../activity.ts'
import { amount, amountAboveZero, text } from '../arguments.ts'
import { momentOf } from '../caller.ts'
import { adjustStock } from '../posting/goods/adjustments.ts'
import { openBatches } from '../posting/goods/batches.ts'
import { beginCount, completeCount } from '../posting/goods/counts.ts'
import { assertLiesThere, placeOf } from '../posting/goods/places.ts'
import { createTransfer, executeTransfer } from '../posting/goods/transfers.ts'
import { procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'

/** With an offset that moment, without one the store's own clock. */
const clockTime = z.iso.datetime({ offset: true, local: true })

export const post_stock_adjustment = procedure({
  may: 'products',
  args: z.object({
    p_adj: z.object({
      product_id: z.guid(),
      type: z.enum(['add', 'remove', 'damage']),
      quantity: amountAboveZero,
      reason: text,
      branch_id: z.guid().nullish(),
      created_at: z.iso.datetime({ offset: true }).nullish(),
    }),
  }),
  run: async (db, { p_adj: { product_id: productId, type, reason, ...adjustment } }, caller) => {
    const quantity = round4(adjustment.quantity)
    const branchId = await placeOf(db, adjustment.branch_id)
    const product = await db.row<{ name: string }>`
      select name from products where id = ${productId} and not is_service for no key update`
    if (!product) throw notFound('المنتج غير موجود')
    if (type !== 'add') await assertLiesThere(db, branchId, [{ productId, quantity }])
    const [after] = await adjustStock(db, [{ productId, type, quantity }], {
      branchId,
      reason,
      at: momentOf(caller, adjustment.created_at),
      description: `${type === 'damage' ? 'هالك مخزون' : 'تعديل مخزون'}: ${product.name}`,
      isLoss: type === 'damage',
    })
    await recordActivity(db, {
      action: 'stock_adjusted',
      entityType: 'product',
      entityId: productId,
      details: `${product.name}: ${type === 'add' ? '+' : '-'}${quantity}`,
    })
    return { stock_after: after?.stock_qty }
  },
})

export const stock_adjustment_totals = procedure({
  may: ['products', 'stock_ledger', 'reports'],
  args: z.object({ p_from: clockTime.nullish(), p_to: clockTime.nullish() }),
  run: (db, { p_from, p_to }) => db.row`
    select coalesce(sum(quantity) filter (where type in ('add', 'inventory_over')), 0) as added,
           coalesce(sum(quantity) filter (where type not in ('add', 'inventory_over')), 0) as removed
      from stock_adjustments
     where (${p_from ?? null}::text is null or created_at >= app.moment(${p_from ?? null}))
       and (${p_to ?? null}::text is null or created_at < app.moment(${p_to ?? null}))`,
})

/** The stock of one product before a moment. */
export const stock_balance_before = procedure({
  may: ['products', 'stock_ledger'],
  args: z.object({ p_product_id: z.guid(), p_before: clockTime }),
  run: (db, { p_product_id, p_before }) => db.value<number>`
    select coalesce(sum(quantity), 0) from stock_movements
     where product_id = ${p_product_id} and created_at < app.moment(${p_before})`,
})

export const stock_movement_summary = procedure({
  may: ['products', 'stock_ledger'],
  args: z.object({
    p_product_id: z.guid().nullish(),
    p_from: clockTime.nullish(),
    p_to: clockTime.nullish(),
    p_search: text,
  }),
  run: (db, { p_product_id, p_from, p_to, p_search }) => db.rows`
    select m.type, count(*) as cnt, coalesce(sum(quantity) filter (where quantity > 0), 0) as in_qty,
           coalesce(-sum(quantity) filter (where quantity < 0), 0) as out_qty
      from stock_movements m
     where (${p_product_id ?? null}::uuid is null or product_id = ${p_product_id ?? null}::uuid)
       and (${p_from ?? null}::text is null or created_at >= app.moment(${p_from ?? null}))
       and (${p_to ?? null}::text is null or created_at < app.moment(${p_to ?? null}))
       and (${p_search}::text is null or product_id in (select id from products where name ~* ${partExpression(p_search ?? '')}))
     group by m.type order by m.type`,
})

export const stock_movement_types = procedure({
  may: ['products', 'stock_ledger'],
  args: z.object({}),
  run: (db) => db.rows`select distinct type from stock_movements order by type`,
})

export const branch_stock_summary = procedure({
  may: 'staff',
  args: z.object({}),
  run: (db) => db.rows`
    select branch_id, count(*) filter (where qty <> 0) as products, sum(qty) as qty from branch_stock group by branch_id`,
})

export const set_main_branch = procedure({
  may: 'admin',
  args: z.object({ p_branch_id: z.guid() }),
  run: async (db, { p_branch_id }) => {
    const branches = await db.rows<{ id: string; name: string; is_main: boolean; is_active: boolean }>`
      select id, name, is_main, is_active from branches where is_main or id = ${p_branch_id} order by id for update`
    const branch = branches.find(({ id }) => id === p_branch_id)
    if (!branch) throw notFound('الفرع غير موجود')
    if (!branch.is_active) throw new Refusal('لا يمكن تعيين فرع موقوف فرعاً رئيسياً', { status: 409 })
    if (branch.is_main) return null
    await db.query('update branches set is_main = false where is_main')
    await db.query('update branches set is_main = true where id = $1', [p_branch_id])
    await recordActivity(db, {
      action: 'branch_main_changed',
      entityType: 'branch',
      entityId: p_branch_id,
      details: branch.name,
    })
    return null
  },
})

const transferLine = z.object({ product_id: z.guid(), qty: amountAboveZero.transform(round4) })

export const create_stock_transfer = procedure({
  may: 'stock_transfers',
  args: z.object({
    p_transfer: z.object({
      from_branch_id: z.guid(),
      to_branch_id: z.guid(),
      notes: text,
      status: z.literal('draft').default('draft'),
    }),
    p_items: z.array(transferLine).min(1),
  }),
  run: (db, { p_transfer: transfer, p_items: items }) =>
    createTransfer(db, {
      from: transfer.from_branch_id,
      to: transfer.to_branch_id,
      notes: transfer.notes,
      items,
    }),
})

export const execute_stock_transfer = procedure({
  may: 'stock_transfers',
  args: z.object({ p_transfer_id: z.guid() }),
  run: (db, { p_transfer_id }) => executeTransfer(db, p_transfer_id),
})

export const create_inventory_count = procedure({
  may: 'inventory_count',
  args: z.object({ p_count: z.object({ notes: text, branch_id: z.guid().nullish() }) }),
  run: (db, { p_count: count }) => beginCount(db, count.branch_id, count.notes),
})

export const complete_inventory_count = procedure({
  may: 'inventory_count',
  args: z.object({ p_count_id: z.guid() }),
  run: (db, { p_count_id }) => completeCount(db, p_count_id),
})

/** Counts pieces that are in stock already into a batch. The product's stock stays as it is. */
export const add_product_batch = procedure({
  may: 'batches',
  args: z.object({
    p_batch: z.object({
      product_id: z.guid(),
      batch_number: z.string().trim().min(1),
      expiry_date: z.iso.date().nullish(),
      qty: amountAboveZero.transform(round4),
      cost_price: amount.default(0),
    }),
  }),
  run: async (db, { p_batch: batch }) => {
    await openBatches(db, [{ ...batch, expiry_date: batch.expiry_date ?? null }])
    return null
  },
})

declare module './contract.ts' {
  interface Areas {
    stock: typeof import('./stock.ts')
  }
}
