import { z } from 'zod'
import { tellOfClock } from '../posting/sale/device-clock.ts'
import { JsonText, procedure } from '../procedure.ts'

/**
 * All that a till needs to sell without a connection, in one answer: tills ask for it every quarter of an hour, and a
 * catalogue may hold tens of thousands of products. The database writes each record as text; one text of all of them
 * would take it three times as long.
 */
export const pos_offline_snapshot = procedure({
  may: 'staff',
  args: z.object({}),
  run: async (db) => {
    const products = await db.rows<JsonRow>`
      select row_to_json(p)::text as json from (
        select id, name, barcode, scientific_name, category_id, unit, sell_price, cost_price, wholesale_price, stock_qty,
               min_stock, max_stock, min_order_qty, color, size, expiry_date, image_path, image_url, description, price_tiers,
               units_json, alternatives_json, warranty_months, tax_rate_id, track_serial, track_batch, is_service, has_recipe, is_active,
               attrs, created_at, updated_at
          from products where is_active order by name) p`
    const categories = await db.rows<JsonRow>`
      select row_to_json(c)::text as json from (
        select id, name, sort_order, parent_id, is_active, created_at, updated_at
          from categories where is_active order by sort_order, name) c`
    const customers = await db.rows<JsonRow>`
      select row_to_json(c)::text as json from (
        select id, name, phone, email, address, vat_number, notes, credit_limit, balance, loyalty_points, customer_type,
               price_list_id, is_active, app.without_policy_numbers(attrs) as attrs, created_at, updated_at
          from customers where is_active and not is_placeholder order by created_at desc) c`
    const taxRates = await db.rows<JsonRow>`
      select row_to_json(t)::text as json from (
        select id, name, rate, kind, zatca_code, is_default, is_active, created_at, updated_at
          from tax_rates order by is_default desc, rate desc, name) t`
    const [rest] = await db.rows<JsonRow>`
      select json_build_object('server_time', now(),
               'settings', (select coalesce(json_object_agg(key, value), '{}') from settings))::text as json`
    const members = [
      `"products":${jsonList(products)}`,
      `"categories":${jsonList(categories)}`,
      `"customers":${jsonList(customers)}`,
      `"tax_rates":${jsonList(taxRates)}`,
    ]
    return new JsonText(`{${members.join(',')},${rest?.json.slice(1)}`)
  },
})

/** A till has found its clock to be wrong: what it sells after a start without a connection may be dated wrongly. */
export const report_device_clock = procedure({
  may: 'staff',
  args: z.object({ p_shown: z.iso.datetime({ offset: true }) }),
  run: async (db, { p_shown }, { displayName }) => {
    const clocks = await db.row<{ shown: string; present: string }>`
      select to_char(${p_shown}::timestamptz at time zone time_zone, 'YYYY-MM-DD HH24:MI') as shown,
             to_char(app.now() at time zone time_zone, 'YYYY-MM-DD HH24:MI') as present from stores`
    const text = `${displayName}: الجهاز يعرض ${clocks?.shown} والوقت الآن ${clocks?.present}`
    await tellOfClock(db, 'ساعة جهاز غير مضبوطة', text)
    return null
  },
})

interface JsonRow {
  json: string
}

const jsonList = (rows: readonly JsonRow[]) => `[${rows.map(({ json }) => json).join(',')}]`

declare module './contract.ts' {
  interface Areas {
    offline: typeof import('./offline.ts')
  }
}
