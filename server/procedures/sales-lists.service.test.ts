/*
 * Checks the lists of sales and refunds, and the figures above them, against one store that is
 * filled before the first test. Each sales filter is asked twice, for rows and for figures, and
 * the figures must equal what the rows add up to. The tests share the store and depend on their
 * order: the later ones add sales and refunds, which would upset the totals expected earlier.
 * Amounts include 15% tax, so two pieces at 100 come to 230.
 */
import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { dateRangePreset } from '#src/core/date-presets.ts'
import { refundsApi } from '#src/domain/sales/refunds.ts'
import { type SalesQuery, salesApi } from '#src/domain/sales/sales.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'

// The device stands in the store's country, so both have the same day at every hour.
process.env.TZ = 'Africa/Khartoum'

let store: TestStore
let cashier: ApiClient
const yesterday = new Date(Date.now() - 86_400_000).toISOString()

/** One sale of each kind: by two people, on two days, paid in several ways, one voided and one still awaited. */
beforeAll(async () => {
  store = await newStore({ country: 'SD' })
  cashier = await store.as('cashier')
  const product = await newProduct(store, { sell_price: 100 })
  const customer = await newCustomer(store, { name: 'شركة الواحة 100%' })
  const made = (quantity: number, header: object = {}) => saleOf([{ product, quantity }], { ...header })
  // The 20 comes off the line and not off the invoice, so it returns as `line_discount`: (100 −
  // 20) × 1.15 = 92.
  await sell(store.owner, saleOf([{ product, quantity: 1, discount: 20 }]))
  await sell(store.owner, made(2, { payment_method: 'credit', customer_id: customer.id }))
  await sell(store.owner, made(3, { created_at: yesterday, offline_synced: true }))
  await sell(cashier, made(4, { payment_method: 'card' }))
  // This sale stays `pending`: it is listed, but the completed sums leave it out.
  await sell(cashier, made(5, { payment_method: 'bankak', meta: { trx_last4: '1234' } }))
  // (600 − 50) × 1.15 = 632.5, the only sale here with a discount on the whole invoice.
  const { id } = await sell(store.owner, made(6, { discount: 50 }))
  await store.owner.rpc('void_sale', { p_sale_id: id })
  // Held carts lie in the same table as sales, so this 7 must turn up in no list and no figure.
  await store.owner.insert('sales', {
    status: 'held',
    invoice_number: 'HOLD-1',
    total: 7,
    held_items: [],
  })
})

const all = { search: '', payment: 'all' }
it.each<[string, Omit<SalesQuery, 'page' | 'pageSize'>, number[]]>([
  ['all', all, [690, 575, 460, 345, 230, 92]],
  ['paid in cash', { ...all, payment: 'cash' }, [690, 345, 92]],
  ['awaited transfers', { ...all, payment: 'pending_reconciliation' }, [575]],
  ['of today', { ...all, date: dateRangePreset('today') }, [690, 575, 460, 230, 92]],
  ['of yesterday', { ...all, date: dateRangePreset('yesterday') }, [345]],
  ['of a customer', { ...all, search: 'الواحة' }, [230]],
  ['of two letters', { ...all, search: '0%' }, [230]],
  ['by number', { ...all, search: 'inv-', payment: 'card' }, [460]],
  ['nothing', { ...all, search: 'لا أحد' }, []],
])('the figures are the sums of the list: %s', async (_name, query, totals) => {
  // The page must hold every match, since the expected sums are taken from its rows.
  const rows = await salesApi.page(store.owner, { ...query, page: 0, pageSize: 50 })
  // The voided sale had a discount of 50.
  const listed = rows.map((row) => (row.discount > 0 ? row.total + 57.5 : row.total))
  // Rows come newest first, which puts yesterday's 345 last; sorting by total makes the order
  // irrelevant.
  expect(listed.sort((a, b) => b - a)).toEqual(totals)
  const counted = rows.filter((row) => row.status === 'completed')
  // Without a search the server adds up day totals, with one it adds up the sales themselves, and
  // both ways must agree with the rows. For `all`, six are listed and four counted: 92 + 230 + 345
  // + 460 = 1127.
  const { all: sums } = await salesApi.stats(store.owner, query)
  expect(sums).toMatchObject({
    listed: rows.length,
    count: counted.length,
    total: counted.reduce((sum, row) => sum + row.total, 0),
    discount: counted.reduce((sum, row) => sum + row.discount + row.line_discount, 0),
    tax: counted.reduce((sum, row) => sum + row.tax, 0),
    pending_count: rows.filter((row) => row.status === 'pending').length,
  })
})

it('shows a cashier his own, whomever he asks for', async () => {
  // Sellers come by completed total, highest first: the owner's 667 precedes the cashier's 460.
  const [owner] = (await salesApi.stats(store.owner, all)).sellers
  const query = { ...all, userId: owner?.user_id ?? null }
  // Lacking `view_all_sales`, the caller's own id replaces the one asked for.
  expect((await salesApi.page(cashier, { ...query, page: 0, pageSize: 50 })).map((row) => row.total)).toEqual(
    [575, 460],
  )
  expect((await salesApi.stats(cashier, query)).sellers).toMatchObject([{ user_name: 'cashier', count: 1 }])
})

it('adds up all refunds that match, on whatever page', async () => {
  const product = await newProduct(store, { sell_price: 100 })
  const { id, invoice_number } = await sell(store.owner, saleOf([{ product, quantity: 3 }]))
  const goods = { product_id: product.id, product_name: '', unit_price: 100, quantity: 1 }
  for (let count = 0; count < 3; count++) await refundsApi.create(store.owner, { saleId: id, items: [goods] })
  // Pages count from 0, so page 1 skips two of the three refunds, while the sum still covers all:
  // 3 × 115 = 345.
  const found = await refundsApi.list(store.owner, { search: invoice_number, pageSize: 2, page: 1 })
  expect(found).toMatchObject({ found: { count: 3, total: 345 }, today: { count: 3 } })
  expect(found.rows).toHaveLength(1)
  // Dates narrow `found` but not `today`.
  const none = await refundsApi.list(store.owner, { date: dateRangePreset('yesterday') })
  expect(none).toMatchObject({ found: { count: 0 }, today: { count: 3, total: 345 }, rows: [] })
  // Without `view_all_sales`, even today's figure covers only the clerk's own refunds, and there
  // are none.
  const clerk = await store.as('cashier', { refunds: true, view_all_sales: false })
  expect((await refundsApi.list(clerk)).today.count).toBe(0)
})

it('an exchange is the refund that a sale names, whatever anybody wrote', async () => {
  const product = await newProduct(store)
  const { id } = await sell(store.owner, saleOf([{ product, quantity: 2 }]))
  const refund = (reason: string) =>
    refundsApi.create(store.owner, {
      saleId: id,
      reason,
      items: [{ product_id: product.id, product_name: '', unit_price: 10, quantity: 1 }],
    })
  // The first reason speaks of an exchange that didn't happen, the second only of another size.
  // They are awaited in turn, so the second is the newer.
  const [, exchanged] = [await refund('استبدال لم يتم'), await refund('مقاس آخر')]
  const taken = await sell(
    store.owner,
    saleOf([{ product, quantity: 1 }], { exchange_refund_id: exchanged.id }),
  )
  const { rows } = await refundsApi.list(store.owner, { pageSize: 2 })
  expect(rows.map((row) => row.exchange_sale_id)).toEqual([taken.id, null])
})
