import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import { withParkedSource } from '../posting/prices/source-documents.ts'
import { bookedRefund, postRefund, refundableSale, refundedBefore } from '../posting/sale/refund.ts'
import { foundOrRefused } from '../posting/sale/refused.ts'
import { postSale } from '../posting/sale/sale.ts'
import { voidSale } from '../posting/sale/void.ts'
import { saleInput, saleItemsInput, storable } from '../posting/sale-input.ts'
import { procedure } from '../procedure.ts'
import { assertCan, spendRefundApproval } from '../rights.ts'

export const post_sale = procedure({
  // A queued sale is posted by whoever is signed in when the connection returns, whatever their rights.
  may: 'staff',
  args: z.object({ p_sale: saleInput, p_items: saleItemsInput }),
  run: async (db, args, caller) => {
    const { p_sale, p_items } = storable(args)
    if (!p_sale.offline_synced) assertCan(caller, 'pos')
    return postSale(db, caller, await withParkedSource(db, p_sale), p_items)
  },
})

/**
 * Answers whether this till gets the parked cart. Other tills lose sight of its row, which stays until the cart is sold:
 * it grants the prices. One that never is, since its cart was emptied, goes after a week, and a sold one at once.
 */
export const take_held_sale = procedure({
  may: ['pos', 'sales'],
  args: z.object({ p_id: z.guid(), p_till: z.string().min(1).max(100) }),
  run: async (db, { p_id, p_till }) => {
    // As texts, since tills write these rows themselves.
    await db.rows`
      delete from sales h where status = 'held' and (meta ->> 'taken_at' < to_json(now() - interval '7 days') #>> '{}'
         or exists (select from sales s where s.id = app.as_uuid(h.meta ->> 'sale_id') and s.status <> 'held'))`
    const taken = await db.rows`
      update sales set meta = coalesce(meta, '{}') || jsonb_build_object('taken_at', now(), 'taken_by', ${p_till}::text)
       where id = ${p_id} and status = 'held' and coalesce(meta ->> 'taken_by', ${p_till}) = ${p_till}
      returning id`
    return taken.length > 0
  },
})

export const void_sale = procedure({
  may: 'void_sale',
  args: z.object({
    p_sale_id: z.guid(),
    p_reason: z.string().nullish(),
    p_till: z.object({ shift_id: z.guid().nullish() }).default({}),
  }),
  run: async (db, { p_sale_id, p_reason, p_till: till }, caller) => {
    const reason = p_reason?.trim() || null
    await voidSale(db, caller, { saleId: p_sale_id, reason, till })
    const sale = await db.row<{ invoice_number: string; total: number }>`
      select invoice_number, total from sales where id = ${p_sale_id}`
    await recordActivity(db, {
      action: 'sale_voided',
      entityType: 'sale',
      entityId: p_sale_id,
      details: [sale?.invoice_number, sale?.total, reason].filter((fact) => fact != null).join(' — '),
    })
    return null
  },
})

/** What of a sale can still come back, and all that decides what it is worth. */
export const refundable_sale = procedure({
  may: 'refunds',
  args: z.object({ p_sale_id: z.guid() }),
  run: (db, { p_sale_id }) => refundableSale(db, p_sale_id),
})

const goodsHandedIn = z.object({
  sale_item_id: z.guid().nullish(),
  product_id: z.guid().nullish(),
  quantity: z.number(),
  unit_price: z.number().nullish(),
  serials: z.array(z.string()).nullish(),
})

export const post_refund = procedure({
  may: 'refunds',
  args: z.object({
    p_refund: z.object({
      id: z.guid().nullish(),
      sale_id: z.guid(),
      reason: z.string().nullish(),
      branch_id: z.guid().nullish(),
      shift_id: z.guid().nullish(),
    }),
    p_items: z.array(goodsHandedIn),
  }),
  run: async (db, { p_refund, p_items }, caller) => {
    const request = {
      id: p_refund.id ?? null,
      sale_id: p_refund.sale_id,
      reason: p_refund.reason?.trim() || null,
      branch_id: p_refund.branch_id ?? null,
      shift_id: p_refund.shift_id,
      items: p_items,
    }
    const before = await refundedBefore(db, request)
    if (before) return before
    const refund = await postRefund(db, caller, request)
    await spendRefundApproval(db, caller, { saleId: request.sale_id, total: refund.total })
    await recordActivity(db, {
      action: refund.is_exchange ? 'exchange_created' : 'refund_created',
      entityType: 'sale',
      entityId: p_refund.sale_id,
      details: `${refund.refund_number} — ${refund.total}`,
    })
    return refund
  },
})

/**
 * What became of a refund, and of the sale that replaces its goods, for a device whose page was gone before the answer.
 * What isn't there yet never comes: whoever reads this may do it anew.
 */
export const refund_outcome = procedure({
  may: 'staff',
  args: z.object({ p_refund_id: z.guid(), p_exchange_sale_id: z.guid().nullish() }),
  run: async (db, { p_refund_id, p_exchange_sale_id: saleId }) => {
    // A sale that is still on its way to the disk is waited for.
    db.unlockEarly()
    const refund = await foundOrRefused(db, p_refund_id, () => bookedRefund(db, p_refund_id))
    const sale = saleId
      ? await foundOrRefused(
          db,
          saleId,
          () => db.row`select invoice_number, total from sales where id = ${saleId}`,
        )
      : null
    return { refund, sale }
  },
})

declare module './contract.ts' {
  interface Areas {
    sales: typeof import('./sales.ts')
  }
}
