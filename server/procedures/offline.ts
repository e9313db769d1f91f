import { z } from 'zod'
import { tellOfClock } from '../posting/sale/device-clock.ts'
import { procedure } from '../procedure.ts'

/** Written as JSON by the database: tens of thousands of records are never taken apart here. */
const lists = {
  products: `
    select row_to_json(p)::text from (
      select id, name, barcode, scientific_name, category_id, unit, sell_price, cost_price, wholesale_price, stock_qty,
             min_stock, max_stock, min_order_qty, color, size, expiry_date, image_path, image_url, description, price_tiers,
             units_json, alternatives_json, warranty_months, tax_rate_id, track_serial, track_batch, is_service, has_recipe, is_active,
             attrs, created_at, updated_at
        from products where is_active order by name) p`,
  categories: `
    select row_to_json(c)::text from (
      select id, name, sort_order, parent_id, is_active, created_at, updated_at
        from categories where is_active order by sort_order, name) c`,
  customers: `
    select row_to_json(c)::text from (
      select id, name, phone, email, address, vat_number, notes, credit_limit, balance, loyalty_points, customer_type,
             price_list_id, is_active, app.without_policy_numbers(attrs) as attrs, created_at, updated_at
        from customers where is_active and not is_placeholder order by created_at desc) c`,
  tax_rates: `
    select row_to_json(t)::text from (
      select id, name, rate, kind, zatca_code, is_default, is_active, created_at, updated_at
        from tax_rates order by is_default desc, rate desc, name) t`,
}
const rest = `
  select json_build_object('server_time', now(),
           'settings', (select coalesce(json_object_agg(key, value), '{}') from settings))::text`

/** All that a till needs to sell without a connection, in one answer: tills ask for it every quarter of an hour. */
export const pos_offline_snapshot = procedure({
  may: 'staff',
  args: z.object({}),
  copy: async (read) => {
    const [facts = [], ...rows] = await read([rest, ...Object.values(lists)])
    const members = Object.keys(lists).flatMap((name, place) => {
      const [first = Buffer.alloc(0), ...others] = rows[place] ?? []
      // No comma stands before the first one.
      return [Buffer.from(`"${name}":[`), first.subarray(1), ...others, Buffer.from('],')]
    })
    const last = Buffer.concat(facts)
    return Buffer.concat([Buffer.from('{'), ...members, last.subarray(last.indexOf('{') + 1)])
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

declare module './contract.ts' {
  interface Areas {
    offline: typeof import('./offline.ts')
  }
}
