import { z } from 'zod'
import { foodOrderInput, nameInvoiceOnOrder, saveFoodOrder } from '../posting/food-order.ts'
import { grantPrices } from '../posting/source-documents.ts'
import { procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'

const { shape: order } = foodOrderInput

const dish = z.object({
  product_id: z.guid().nullish().default(null),
  product_name: z.string(),
  quantity: z.number().positive(),
  unit_price: z.number().min(0),
  notes: z.string().nullish().default(null),
  course: z.number().int().min(1).max(4).default(1),
  meta: z.record(z.string(), z.unknown()).default({}),
})

/** The till's cart as an order of the restaurant: made or brought up to date, and in the kitchen from then on. */
export const pos_upsert_food_order = procedure({
  may: 'pos',
  args: z.object({
    p_order_id: order.order_id,
    p_cart_id: order.cart_id,
    p_order_type: order.order_type,
    p_table_id: order.table_id,
    p_guests: order.guests,
    p_customer_id: order.customer_id,
    p_customer_name: order.customer_name,
    p_phone: order.phone,
    p_address: order.address,
    p_notes: order.notes,
    p_delivery_fee: order.delivery_fee,
    p_driver_name: order.driver_name,
    p_seen: order.seen,
    p_items: z.array(dish),
    p_sale_id: z.guid().nullish(),
  }),
  run: async (db, { p_items, p_sale_id, ...args }, caller) => {
    const sale = p_sale_id
      ? await db.row<{ id: string; total: number }>`
          select id, total from sales where id = ${p_sale_id} and status in ('completed', 'pending')`
      : null
    if (sale === undefined) throw notFound('الفاتورة غير موجودة')
    // The sale's own posting has settled its order already.
    const settled =
      sale &&
      (await db.row`
      select id as order_id, order_number, order_type, status from orders where sale_id = ${sale.id}`)
    if (settled) return settled

    const saved = await saveFoodOrder(
      db,
      {
        order_id: args.p_order_id,
        cart_id: args.p_cart_id,
        order_type: args.p_order_type,
        table_id: args.p_table_id,
        guests: args.p_guests,
        customer_id: args.p_customer_id,
        customer_name: args.p_customer_name,
        phone: args.p_phone,
        address: args.p_address,
        notes: args.p_notes,
        delivery_fee: args.p_delivery_fee,
        driver_name: args.p_driver_name,
        seen: args.p_seen,
      },
      p_items,
      sale,
    )
    if (!saved) {
      throw new Refusal('أُلغي الطلب من جهاز آخر — أعد الإرسال إن أردته طلباً جديداً', {
        status: 409,
        code: 'order_cancelled',
      })
    }
    const { priced, ...answer } = saved
    if (sale) nameInvoiceOnOrder(db, sale.id)
    // The sale of the order will be believed these prices.
    else await grantPrices(db, caller, 'order', priced, args.p_cart_id)
    return answer
  },
})

declare module './contract.ts' {
  interface Areas {
    restaurant: typeof import('./restaurant.ts')
  }
}
