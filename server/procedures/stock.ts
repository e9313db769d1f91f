import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import { account, postEntry } from '../posting/ledger.ts'
import { moveStock } from '../posting/stock.ts'
import { procedure } from '../procedure.ts'
import { notFound } from '../refusal.ts'

export const post_stock_adjustment = procedure({
  may: ['products', 'inventory_count', 'stock_ledger'],
  args: z.object({
    p_adj: z.object({
      product_id: z.guid(),
      type: z.enum(['add', 'remove', 'damage']),
      quantity: z.coerce.number().positive(),
      reason: z.string().nullish(),
      branch_id: z.guid().nullish(),
      created_at: z.iso.datetime({ offset: true }).nullish(),
    }),
  }),
  run: async (db, { p_adj: adjustment }) => {
    const { product_id: productId, type, reason } = adjustment
    const written = await db.row<{ id: string; quantity: number }>`
      insert into stock_adjustments (product_id, branch_id, type, quantity, reason, created_at)
      select id, coalesce(${adjustment.branch_id ?? null}::uuid, app.main_branch()), ${type}, round(${adjustment.quantity}::numeric, 4),
             ${reason?.trim() || null}, coalesce(${adjustment.created_at ?? null}::timestamptz, app.now())
        from products where id = ${productId} and not is_service
      returning id, quantity`
    if (!written) throw notFound('المنتج غير موجود')
    const quantity = type === 'add' ? written.quantity : -written.quantity
    const [after] = await moveStock(
      db,
      { type: 'adjustment', sourceId: written.id, sourceLabel: reason?.trim() || null },
      [{ productId, branchId: adjustment.branch_id ?? null, quantity }],
    )
    await postEntry(db, {
      sourceType: type === 'damage' ? 'inventory_loss' : 'stock_adjustment',
      sourceId: written.id,
      description: `${type === 'damage' ? 'هالك مخزون' : 'تعديل مخزون'}: ${after?.name}`,
      lines: [
        { account: account.inventory, debit: after?.value ?? 0 },
        { account: account.stockLosses, balances: true },
      ],
    })
    await recordActivity(db, {
      action: 'stock_adjusted',
      entityType: 'product',
      entityId: productId,
      details: `${after?.name}: ${quantity > 0 ? '+' : ''}${quantity}`,
    })
    return { stock_after: after?.stock_qty }
  },
})
