/*
 * Compares the time of a sale of 1, 10 and 100 lines with that of inserting a single row through
 * the same client, so that the result says less about the machine than bare milliseconds would.
 * Then it times the closing of one very long shift, whose sales are written straight into the
 * tables.
 */
import { randomUUID } from 'node:crypto'
import { median } from '#tests/harness/median.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

export async function bench() {
  const shop = await newStore({ type: 'grocery' })
  const products: TestProduct[] = []
  // One product for each line of the largest sale, with stock for all the runs.
  for (let count = 0; count < 100; count++) products.push(await newProduct(shop, { stock_qty: 1_000_000 }))
  const insert = await median(60, () => shop.owner.insert('item_enquiries', { barcode: '1' }))
  const rows = []
  for (const lines of [1, 10, 100]) {
    const post = () =>
      sell(shop.owner, saleOf(products.slice(0, lines).map((product) => ({ product, quantity: 1 }))))
    // One sale of each size goes ahead uncounted.
    await post()
    const time = await median(40, post)
    rows.push({
      name: `post_sale with ${lines} line${lines === 1 ? '' : 's'}, against inserting one row over HTTP`,
      value: `${(time / insert).toFixed(1)} × (${time.toFixed(1)} ms)`,
    })
  }
  const time = await closeLongShift(shop, 27_000)
  return [
    ...rows,
    { name: 'closing a shift of 27,000 sales', value: `${time.toFixed(0)} ms`, aim: 'under 1,000 ms' },
  ]
}

async function closeLongShift(shop: TestStore, sales: number): Promise<number> {
  const cashier = await shop.as('cashier')
  const shift = (await cashier.rpc('open_shift', { p_opening: 100 })) as { id: string; user_id: string }
  await database().platform(async (db) => {
    // The third argument limits the setting to the current transaction, so it and the insert below
    // have to share one.
    await db.query(`select set_config('vantu.store', $1, true)`, [shop.id])
    // Each sale returns its id for its one tender, in full and in cash.
    await db.query(
      `with sale as (
         insert into sales (id, invoice_number, shift_id, user_id, total, paid, day)
         select gen_random_uuid(), 'BENCH-' || n, $1, $2, 11.5, 11.5, app.today() from generate_series(1, $3::int) n
         returning id, total, day
       )
       insert into tenders (source_type, source_id, shift_id, user_id, method, account_code, amount, day)
       select 'sale', id, $1, $2, 'cash', '1101', total, day from sale`,
      [shift.id, shift.user_id, sales],
    )
  })
  const start = performance.now()
  // The opening 100 and 27,000 sales of 11.5 make 310,600, so the count matches the cash taken.
  // Only this call is timed.
  await cashier.rpc('close_shift', {
    p_shift_id: shift.id,
    p_closing: 100 + sales * 11.5,
    p_notes: randomUUID(),
  })
  return performance.now() - start
}
