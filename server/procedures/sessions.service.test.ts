/*
 * Takes one restaurant store through timed tables as its cashier: a session that joins an order,
 * one that opens an order itself, one cancelled and one that is charged nothing. The owner's
 * client then reads what each step has left in the orders, the activity log and the report. The
 * steps build on one another: the report's figures are sums over the sessions stopped earlier, so
 * adding or reordering a session changes them. Start times are moved back in the database, so
 * nothing waits for the clock.
 */
import { expect, it } from 'vitest'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

type Row = Record<string, unknown> & { id: string }

it('time at a table follows its guests, and is charged on their order or on a new one', async () => {
  const shop = await newStore({ type: 'restaurant' })
  const cashier = await shop.as('cashier')
  const time = await newProduct(shop, { name: 'جلسة', sell_price: 0, is_service: true, stock_qty: 0 })
  const tea = await newProduct(shop, { name: 'شاي' })
  const [one, two] = (await shop.owner.insert('dining_tables', [{ name: '1' }, { name: '2' }])) as [Row, Row]
  // At 60 an hour a minute is worth 1, which keeps the sums below easy to follow. The fields come
  // last, so a caller can replace the rate.
  const start = async (table: Row, fields: object = {}) =>
    (await cashier.rpc('session_start', { p_table_id: table.id, p_rate_per_hour: 60, ...fields })) as Row
  /** As if it had begun so long ago. */
  const sit = (id: string, minutes: number) =>
    database().platform(
      (db) =>
        db.rows`update table_sessions set started_at = started_at - make_interval(mins => ${minutes}) where id = ${id}`,
    )
  const set = (settings: Record<string, string>) =>
    shop.owner.insert(
      'settings',
      Object.entries(settings).map(([key, value]) => ({ key, value })),
      { upsert: true },
    )
  await set({ session_product_id: time.id })
  // Names the tea unless told otherwise, yet the line charged below is the time: the setting
  // decides, not the id that is sent.
  const stop = (p_session_id: string, p_product_id: string = tea.id) =>
    cashier.rpc('session_stop', { p_session_id, p_product_id }) as Promise<Row>
  const order = async (id: unknown) =>
    (
      await shop.owner.select('orders', {
        select: 'status,total,table_id,order_items(product_name,quantity,unit_price,status)',
        filters: { id: `eq.${id}` },
      })
    )[0]

  const meal = (await cashier.rpc('order_open', { p_order: { table_id: one.id } })) as { order_id: string }
  const p_changes = { add: [{ product_id: tea.id, product_name: 'شاي', unit_price: 10 }] }
  await cashier.rpc('order_change', { p_order_id: meal.order_id, p_changes })
  const session = await start(one, { p_per_head: true, p_guests: 3, p_min_minutes: 30 })
  expect(session).toMatchObject({ status: 'active', dining_tables: { name: '1' } })
  await expect(start(one)).rejects.toMatchObject({ code: 'session_running' })
  await expect(shop.owner.delete('dining_tables', { id: `eq.${one.id}` })).rejects.toThrow(/طاولة/)

  // The guests change tables while their time runs. It still lands on this order, and the report
  // below files the session under table 2.
  await cashier.rpc('order_move', { p_order_id: meal.order_id, p_table_id: two.id })
  // Nine minutes and a moment count as 10. That is below the minimum of 30, so 30 minutes at 60 an
  // hour for 3 guests make 90.
  await sit(session.id, 9)
  const stopped = await stop(session.id)
  expect(stopped).toMatchObject({ minutes: 10, billable_minutes: 30, amount: 90, order_id: meal.order_id })
  expect(await order(meal.order_id)).toMatchObject({
    // The tea waits to be sent; nobody has to cook the time.
    status: 'open',
    total: 100,
    order_items: [
      { product_name: 'شاي', status: 'pending' },
      { product_name: 'جلسة', quantity: 1, unit_price: 90 },
    ],
  })
  await expect(stop(session.id)).rejects.toMatchObject({ code: 'session_over' })

  // The order that it opens is paid like any other, at the price of the time.
  const later = await start(one)
  // 59 minutes and a moment become 60, and one guest without a minimum pays 60. The meal has left
  // this table, so stopping has to open an order.
  await sit(later.id, 59)
  const alone = await stop(later.id)
  expect(await order(alone.order_id)).toMatchObject({ status: 'open', total: 60, table_id: one.id })
  // The product's own price is 0, so the bill must carry the 60 itself, and name the order's line
  // that it pays.
  const bill = saleOf(
    [
      {
        product: { ...time, sell_price: 60 },
        quantity: 1,
        extra: { meta: { dishes: [{ id: alone.order_item_id, pieces: 1 }] } },
      },
    ],
    { source_document: { kind: 'order', id: alone.order_id } },
  )
  await sell(cashier, bill)
  expect(await order(alone.order_id)).toMatchObject({ status: 'closed' })
  // The tea is on an open order but still pending, so it is not in the queue either.
  expect(await cashier.rpc('kitchen_queue', {})).toEqual([])

  const dropped = await start(one)
  await cashier.rpc('session_cancel', { p_session_id: dropped.id })
  const logged = await shop.owner.rpc('activity_search', { p_action: 'table_session_cancelled' })
  expect(logged).toMatchObject([{ details: expect.stringContaining(String(dropped.session_number)) }])
  const report = (p_group: 'table' | 'hour' | 'day') =>
    shop.owner.rpc('report_sessions', { p_from: null, p_to: null, p_group }) as Promise<Row[]>
  // The cancelled session is missing: only ended ones are counted.
  expect(await report('table')).toMatchObject([
    { key: one.id, label: '1', sessions: 1, minutes: 60, revenue: 60, avg_minutes: 60 },
    { label: '2', sessions: 1, minutes: 10, revenue: 90 },
  ])
  for (const group of ['hour', 'day'] as const) {
    // Together 10 + 60 minutes and 90 + 60 in money; the average is 70 / 2 = 35.
    expect(await report(group)).toMatchObject([{ sessions: 2, minutes: 70, revenue: 150, avg_minutes: 35 }])
  }

  // A lounge has tables at several rates: what is below the store's own terms is on record, and so is free time.
  await set({ session_rate_per_hour: '100', session_min_minutes: '30', session_per_head: '1' })
  const said = async (p_action: string) =>
    ((await shop.owner.rpc('activity_search', { p_action })) as Row[]).map(({ details }) => details)
  // Minimum and head count are left out, and then mean 0 and no, not the store's 30 and yes. So
  // three terms are below the store's, not one.
  const cheap = await start(one, { p_rate_per_hour: 1 })
  const [cheaper] = await said('table_session_cheap')
  expect(cheaper).toBe(
    `${cheap.session_number} — 1 — سعر الساعة: 100 ← 1، الحد الأدنى (دقائق): 30 ← 0، السعر لكل رأس: نعم ← لا`,
  )
  // A higher rate with the other terms equal is not cheap, so the log keeps its one entry.
  await start(two, { p_rate_per_hour: 120, p_min_minutes: 30, p_per_head: true })
  expect(await said('table_session_cheap')).toHaveLength(1)
  await set({ session_product_id: '' })
  await sit(cheap.id, 119)
  // 120 minutes at 1 an hour would be 2. The log keeps that sum, while the session itself ends
  // with 0 and no order.
  expect(await stop(cheap.id, time.id)).toMatchObject({ minutes: 120, amount: 0, order_id: null })
  expect(await said('table_session_free')).toEqual([`${cheap.session_number} — 120 د — 2`])
  // The free session adds to the count of table 1 but not to its 60. The one at table 2 still runs
  // and is not counted.
  expect(await report('table')).toMatchObject([{ sessions: 2, revenue: 60 }, { revenue: 90 }])
})
