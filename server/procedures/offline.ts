import { z } from 'zod'
import { JsonText, procedure } from '../procedure.ts'

/**
 * All that a till needs to sell without a connection, in one answer that the database writes as text: tills ask for it
 * every quarter of an hour, and a catalogue may hold tens of thousands of products.
 */
export const pos_offline_snapshot = procedure({
  may: 'staff',
  args: z.object({}),
  run: async (db) => {
    const text = await db.value<string>`
      select json_build_object(
        'server_time', now(),
        'products', (select coalesce(json_agg(p), '[]') from (
          select id, name, barcode, scientific_name, category_id, unit, sell_price, cost_price, wholesale_price, stock_qty,
                 min_stock, max_stock, min_order_qty, color, size, expiry_date, image_path, image_url, description, price_tiers,
                 units_json, alternatives_json, warranty_months, tax_rate_id, track_serial, track_batch, is_service, is_active,
                 attrs, created_at, updated_at
            from products where is_active order by name) p),
        'categories', (select coalesce(json_agg(c), '[]') from (
          select id, name, sort_order, parent_id, is_active, created_at, updated_at
            from categories where is_active order by sort_order, name) c),
        'customers', (select coalesce(json_agg(c), '[]') from (
          select id, name, phone, email, address, vat_number, notes, credit_limit, balance, loyalty_points, customer_type,
                 price_list_id, is_active, attrs, created_at, updated_at
            from customers where is_active and not is_placeholder order by created_at desc) c),
        'tax_rates', (select coalesce(json_agg(t), '[]') from (
          select id, name, rate, kind, zatca_code, is_default, is_active, created_at, updated_at
            from tax_rates order by is_default desc, rate desc, name) t),
        'settings', (select coalesce(json_object_agg(key, value), '{}') from settings)
      )::text`
    return new JsonText(text as string)
  },
})
