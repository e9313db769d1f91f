/*
 * Fills a new pharmacy straight in the database, acting as its owner, then times the expiry report
 * for 30 and for 90 days through the owner's API client. The statistics are renewed between the
 * two, so that the planner knows of the bulk load.
 */
import { callerOf } from '#server/seed/history.ts'
import { median } from '#tests/harness/median.ts'
import { database, newStore } from '#tests/harness/store.ts'

/** What has expired or soon will, in a shop with 20,000 products and 50,000 batches of which 2,000 do. */
export async function bench() {
  const shop = await newStore({ type: 'pharmacy' })
  const [owner] = (await shop.owner.select('staff', {})) as unknown as Parameters<typeof callerOf>[1][]
  if (!owner) throw new Error('The shop has nobody.')
  await database().as(callerOf(shop.id, owner, new Date()), 'procedures', async (db) => {
    await db.rows`
      insert into products (name, sell_price, cost_price, stock_qty, track_batch, expiry_date)
      select 'دواء رقم ' || n, 10, 6, 40, n % 2 = 0, app.today() + 400 from generate_series(1, 20000) n`
    // As n * 4000 divides by 25, the condition hangs on place alone: every 25th of the 10,000
    // tracked products, 400 in all, has its five batches between 30 days past and 85 days ahead.
    // Place 125 gives 5 - 30, so 25 days ago. The others expire in 201 to 205 days, outside both
    // questions.
    await db.rows`
      insert into product_batches (product_id, batch_number, qty, cost_price, expiry_date)
      select id, 'B' || n, 4, 6, app.today() + case when (place + n * 4000) % 25 = 0 then place % 120 - 30 else 200 + n end
        from (select id, (row_number() over (order by id))::int as place from products where track_batch) p
       cross join generate_series(1, 5) n`
  })
  await database().platform((db) => db.query('analyze'))
  const ask = (p_days: number) => median(15, () => shop.owner.rpc('report_expiry', { p_days }))
  return [
    { name: 'report_expiry, 30 days', value: `${(await ask(30)).toFixed(0)} ms`, aim: 'under 100 ms' },
    { name: 'report_expiry, 90 days', value: `${(await ask(90)).toFixed(0)} ms`, aim: 'under 100 ms' },
  ]
}
