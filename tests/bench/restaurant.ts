/*
 * Fills one restaurant with a long history and a small live load, then times three reads as its
 * owner. The history goes straight into the database in bulk, while the open orders go through the
 * owner's rpc calls and need the soup to exist first. The result is a list of names and times,
 * with an aim for the two reads that matter.
 */
import { randomUUID } from 'node:crypto'
import { median } from '#tests/harness/median.ts'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

const pastOrders = 200_000
const aim = 'under 10 ms'

/** A Friday evening: waiters, tills and the kitchen read their orders every few seconds, over years of past ones. */
export async function bench() {
  const shop = await newStore({ type: 'restaurant' })
  const soup = await newProduct(shop, { name: 'شوربة', stock_qty: 100_000 })
  await database().platform(async (db) => {
    // The last argument, true, keeps the setting to the current transaction, so the insert has to
    // share it.
    await db.value`select set_config('vantu.store', ${shop.id}, true)`
    // The last five hundred were closed today.
    await db.rows`
      with past as (
        insert into orders (order_number, order_type, status, total, created_at, closed_at)
        select 'OLD-' || n, 'dine_in', case when n % 50 = 0 then 'cancelled' else 'closed' end, 30,
               now() - n * interval '2 minutes', now() - n * interval '2 minutes' + interval '1 minute'
          from generate_series(1, ${pastOrders}::int) n
        returning id, created_at
      )
      insert into order_items (order_id, product_id, product_name, quantity, unit_price, status, paid_qty, created_at)
      select id, ${soup.id}, 'شوربة', 1, 10, 'ready', 1, created_at from past cross join generate_series(1, 3)`
  })
  // Fresh statistics after 200,000 orders and 600,000 lines let the planner choose with the real
  // sizes in view.
  await database().platform((db) => db.rows`analyze orders, order_items`)
  for (let order = 0; order < 60; order++) {
    const { order_id } = (await shop.owner.rpc('order_open', { p_order: {} })) as { order_id: string }
    // A new id for each line; 60 orders of five lines make 300 open ones.
    const add = Array.from({ length: 5 }, () => ({
      id: randomUUID(),
      product_id: soup.id,
      product_name: soup.name,
      unit_price: 10,
    }))
    await shop.owner.rpc('order_change', { p_order_id: order_id, p_changes: { add, send: 'all' } })
  }
  const timed = async (call: () => Promise<unknown>) => `${(await median(30, call)).toFixed(1)} ms`
  // Past orders are dine_in too, so the status filter alone keeps them out: each is closed or, for
  // every fiftieth, cancelled.
  const openOrders = {
    select:
      '*,order_items(id,order_id,product_id,product_name,quantity,paid_qty,split_qty,unit_price,notes,status,course,meta,created_at,sent_at,products(tax_rate_id)),dining_tables(name),sales(invoice_number)',
    filters: { order_type: 'neq.preorder', status: 'not.in.(closed,cancelled,merged,delivered)' },
    order: 'created_at.asc',
  }
  const place = `with 60 open orders and ${pastOrders.toLocaleString('en')} past ones`
  return [
    {
      name: 'a request that finds nothing, for comparison',
      value: await timed(() => shop.owner.select('dining_tables')),
    },
    {
      name: `the open orders ${place}`,
      value: await timed(() => shop.owner.select('orders', openOrders)),
      aim,
    },
    {
      name: `the kitchen's queue ${place}`,
      value: await timed(() => shop.owner.rpc('kitchen_queue', {})),
      aim,
    },
  ]
}
