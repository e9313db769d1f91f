/*
 * Stores a finished sale in one SQL statement: its header, its lines and the batches the goods
 * were drawn from. The three parts are sent as JSON and unpacked by Postgres, so a sale with many
 * lines still takes one round trip, and a failure in one part leaves nothing of the others. Prices
 * and totals are taken as given; only costs are rounded, to four decimals.
 */
import type { Db } from '../../database/connection.ts'
import type { SaleItemInput } from '../sale-input.ts'
import { type Goods, unitCost } from './sale-goods.ts'
import type { Warranties } from './warranties.ts'

/** The sale with its lines, and the batches that they came from. */
export async function writeSale(
  db: Db,
  sale: object,
  items: readonly SaleItemInput[],
  goods: Goods,
  warranties: Warranties,
): Promise<void> {
  // Keys are matched to columns by name. A key the statement does not list is dropped, and a
  // listed column without a key gets null rather than its default.
  const header = JSON.stringify(sale)
  const lines = JSON.stringify(
    items.map((item, position) => ({
      ...item,
      position,
      // A product that was deleted since keeps its name on the line.
      product_id: item.product_id && goods.products.has(item.product_id) ? item.product_id : null,
      cost_price: unitCost(item, goods.costs),
      warranty_months: warranties.get(item.id)?.months ?? 0,
      warranty_until: warranties.get(item.id)?.until ?? null,
      // Read by servers of the last release: the register of controlled drugs has rows of its own.
      is_controlled: goods.products.get(item.product_id ?? '')?.is_controlled ?? false,
    })),
  )
  // Goods drawn from no batch have no row to write. The keys are in camel case, which is why the
  // statement quotes them: unquoted names would be read in lower case and find nothing.
  const drawn = JSON.stringify(goods.draws.filter((draw) => draw.batchId))
  // `items` is read by nothing below, yet Postgres carries out a writing `with` part to its end.
  // `nullif` turns a JSON null into an SQL null.
  await db.rows`
  with sale as (
    insert into sales (id, status, customer_id, user_id, posted_by, shift_id, branch_id, subtotal, discount, tax,
      extra_fee, total, paid, change_amount, cogs, payment_method, payment_details, due_date, sale_channel, notes,
      prev_balance, coupon_id, coupon_code, credit_party_id, credit_party_amount, source_id, offline_ref, meta, day, booked_on, created_at, rung_at)
    select id, status, customer_id, user_id, posted_by, shift_id, branch_id, subtotal, discount, tax, extra_fee, total, paid,
      change_amount, round(cogs, 4), payment_method, payment_details, due_date, sale_channel, notes, prev_balance, coupon_id,
      coupon_code, credit_party_id, credit_party_amount, source_id, offline_ref, meta, day, booked_on, created_at, rung_at
      from jsonb_populate_record(null::sales, ${header}::jsonb)
    returning id
  ), items as (
    insert into sale_items (id, sale_id, position, product_id, product_name, quantity, free_qty, unit_name, unit_price,
      cost_price, discount, total, tax_rate_id, tax_rate, tax_amount, serials_json, warranty_months,
      warranty_until, is_controlled, meta)
    select i.id, sale.id, position, product_id, product_name, quantity, free_qty, unit_name, unit_price,
      round(cost_price, 4), discount, total, tax_rate_id, tax_rate, tax_amount, nullif(serials_json, 'null'),
      warranty_months, warranty_until, is_controlled, nullif(meta, 'null')
      from jsonb_populate_recordset(null::sale_items, ${lines}::jsonb) i cross join sale
    returning id
  )
  insert into sale_item_batches (sale_item_id, batch_id, qty)
  select d."itemId", d."batchId", d.quantity
    from jsonb_to_recordset(${drawn}::jsonb) as d ("itemId" uuid, "batchId" uuid, quantity numeric)`
}
