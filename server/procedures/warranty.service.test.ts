/*
 * Checks through the API how warranties are found, fixed at the sale, ended by returns and
 * counted. The tests share one store, made once, and what they sell stays in it. That makes their
 * order matter: the first expects exact totals and needs a store without other warranties, while
 * the last compares a report from before its own sales with one from after.
 */
import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Row = Record<string, unknown>

let shop: TestStore
let cashier: ApiClient
let phone: TestProduct

beforeAll(async () => {
  shop = await newStore({ type: 'electronics' })
  cashier = await shop.as('cashier')
  phone = await newProduct(shop, { name: 'هاتف', sell_price: 100, warranty_months: 12 })
})

/**
 * Keeps three fields of each row, so that toEqual can compare whole results, including their order
 * and the absence of further rows.
 */
const lookUp = async (p_serial: string, more: Row = {}) =>
  ((await shop.owner.rpc('warranty_lookup', { p_serial, ...more })) as Row[]).map((row) => ({
    serials: row.serials_json,
    months: row.warranty_months,
    until: row.warranty_until,
  }))
/**
 * Without p_rows the list of what ends soon isn't cut.
 */
const report = async (p_days = 30, p_rows?: number) =>
  (await shop.owner.rpc('report_warranty', { p_days, p_rows })) as Row & { expiring_list: Row[] }
/**
 * The quantity follows from the serials, so each piece sold this way has its own number.
 */
const sold = (serials: string[], header: Row = {}, product = phone) =>
  sell(cashier, saleOf([{ product, quantity: serials.length, extra: { serials_json: serials } }], header))
/**
 * Matches the twelve months of the phone: 2025-03-14 becomes 2026-03-14.
 */
const inAYear = () => {
  const [year = '', ...rest] = todayIso().split('-')
  return [Number(year) + 1, ...rest].join('-')
}

it('finds sold goods by a part of their number, and gives those that came back no warranty', async () => {
  const { id: customer_id } = await newCustomer(shop, { name: 'هدى', phone: '0500000001' })
  const { id } = await sold(['IMEI-7781', 'imei-7782'], { customer_id })
  // A percent sign is a wildcard in SQL patterns and a quote is escaped in JSON, so this number
  // shows whether both are taken literally.
  const other = await sold(['X%"7'])
  const running = { months: 12, until: inAYear() }
  expect(await lookUp('Imei-778')).toEqual([{ serials: ['IMEI-7781', 'imei-7782'], ...running }])
  // Two letters are the whole number or nothing, and a sign that searches know is only a sign.
  expect(await lookUp('78')).toEqual([])
  expect(await lookUp('X%"7')).toEqual([{ serials: ['X%"7'], ...running }])
  // As a wildcard the percent sign would find IMEI-7781 here.
  expect(await lookUp('7%8')).toEqual([])
  // The sale was made today, so a search from tomorrow on misses it and one up to tomorrow finds
  // it.
  const tomorrow = addDays(new Date(), 1).toISOString()
  expect(await lookUp('imei-778', { p_from: tomorrow })).toEqual([])
  expect(await lookUp('imei-778', { p_to: tomorrow, p_limit: 1 })).toHaveLength(1)

  const back = [{ product_id: phone.id, quantity: 1, serials: ['IMEI-7781'] }]
  await shop.owner.rpc('post_refund', { p_refund: { sale_id: id }, p_items: back })
  // One sold line now gives two rows, the piece still with the customer before the one that came
  // back.
  expect(await lookUp('778')).toEqual([
    { serials: ['imei-7782'], ...running },
    { serials: ['IMEI-7781'], months: 0, until: null },
  ])
  // Lines are counted, not pieces: the line with one piece left and the line of the other sale.
  expect(await report()).toMatchObject({ active: 2 })
  // This refund names no serial, yet it takes the last piece of the line, so imei-7782 has to lose
  // its warranty too.
  await shop.owner.rpc('post_refund', {
    p_refund: { sale_id: id },
    p_items: [{ product_id: phone.id, quantity: 1 }],
  })
  await shop.owner.rpc('void_sale', { p_sale_id: other.id })
  expect((await lookUp('7782')).map((row) => row.until)).toEqual([null])
  expect((await lookUp('X%"7')).map((row) => row.months)).toEqual([0])
  // A warranty that was cancelled leaves the counts altogether and doesn't turn up as expired.
  expect(await report()).toMatchObject({ active: 0, expired: 0 })
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('keeps the warranty of the day of the sale, by the product or by what a queue has promised', async () => {
  const cable = await newProduct(shop, { name: 'كيبل', sell_price: 5, warranty_months: 1.5 })
  const visit = await newProduct(shop, { name: 'زيارة', is_service: true, warranty_months: 3 })
  const promise = [{ product_id: cable.id, product_name: 'كيبل', months: 24 }]
  const lines = [cable, visit].map((product) => ({ product, quantity: 1 }))
  // Sold online, the line takes the product's 1.5 months over the promised 24, and the meta is
  // corrected to match while its note stays.
  const online = await sell(cashier, saleOf(lines, { meta: { warranty: promise, note: 'x' } }))
  // A sale synced from the queue keeps the 24 months that the customer was promised.
  const queued = await sell(cashier, saleOf(lines, { meta: { warranty: promise }, offline_synced: true }))
  // Changed after both sales, so the months expected below prove that they were stored with the
  // sale.
  await shop.owner.update('products', { warranty_months: 0 }, { id: `eq.${cable.id}` })
  const metaOf = async (id: string) =>
    ((await shop.owner.select('sales', { filters: { id: `eq.${id}` } }))[0] as Row).meta
  expect(await metaOf(online.id)).toMatchObject({ note: 'x', warranty: [{ ...promise[0], months: 1.5 }] })
  expect(await metaOf(queued.id)).toMatchObject({ warranty: promise })
  const items = (await shop.owner.select('sale_items', {
    filters: { product_id: `in.(${cable.id},${visit.id})` },
    order: 'warranty_months.asc',
  })) as Row[]
  // The two zeros are the visits: a service gets no warranty, though its product says 3 months.
  expect(items.map((item) => item.warranty_months)).toEqual([0, 0, 1.5, 24])
})

it('counts what runs, ends soon and has ended, with the claims in the workshop', async () => {
  const short = await newProduct(shop, { name: 'بطارية', sell_price: 5, warranty_months: 1 })
  const before = await report(40)
  // One month of warranty on a sale 70 days old has ended, whatever the length of the month.
  const old = addDays(new Date(), -70).toISOString()
  await sold(['B-1'], {}, short)
  await sell(shop.owner, saleOf([{ product: short, quantity: 1 }], { created_at: old, offline_synced: true }))
  for (const status of ['received', 'delivered']) {
    await shop.owner.insert('repair_orders', {
      ticket_number: status,
      device: 'x',
      is_warranty: true,
      status,
    })
  }
  const after = await report(40)
  const more = (key: string) => Number(after[key]) - Number(before[key])
  // The new battery ends within 40 days, so it counts as active and as expiring; the old one is
  // the expired line.
  expect([more('active'), more('expiring'), more('expired')]).toEqual([1, 1, 1])
  expect(after.claims).toEqual({ total: 2, open: 1 })
  expect(after.expiring_list).toContainEqual(
    expect.objectContaining({ product_name: 'بطارية', serials_json: ['B-1'], warranty_months: 1 }),
  )
  expect(after.expiring_list).toHaveLength(Number(after.expiring))
  expect((await report(40, 0)).expiring_list).toEqual([])
  // The blank is trimmed before its length is checked, so it fails as empty.
  await expect(cashier.rpc('warranty_lookup', { p_serial: ' ' })).rejects.toMatchObject({ status: 400 })
})
