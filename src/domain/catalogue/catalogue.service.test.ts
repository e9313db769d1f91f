/*
 * Runs the catalogue's functions against a test store with a database: search, barcodes, customer
 * prices, batches and serials, automatic codes, categories and enquiries. The store is set up once
 * and shared, so rows written by one test are still there for the next. Most reads go through the
 * cashier's client `till`, while `owner` makes the changes to prices, stock and categories. Tests
 * that need a product of their own add one instead of changing `filter`.
 */
import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, type TestProduct } from '#tests/harness/till.ts'
import { customersApi } from '../customers/customers.ts'
import { posCustomersApi } from '../customers/pos-customers.ts'
import { customerPricesApi } from '../customers/special-prices.ts'
import { nextAutoBarcodes } from './auto-barcode.ts'
import { batchAvailabilityApi, serialAvailabilityApi } from './availability.ts'
import { categoriesApi } from './categories.ts'
import { itemEnquiriesApi } from './item-enquiries.ts'
import { posProductsApi } from './pos-catalogue.ts'
import { pricingApi } from './pricing.ts'
import { productsApi } from './products.ts'
import { quickProductInput } from './quick-product.ts'

let shop: TestStore
let till: ApiClient
let filter: TestProduct

// The product carries a different text in each searchable place (name, generic name, barcode, pack
// barcode, part number), so a hit shows which one was matched.
beforeAll(async () => {
  shop = await newStore()
  till = await shop.as('cashier')
  filter = await newProduct(shop, {
    name: 'فلتر زيت (أصلي)',
    barcode: '628100',
    scientific_name: 'Oil filter',
    units_json: [{ name: 'كرتون', factor: 12, price: 100, barcode: '777' }],
    attrs: { oem_numbers: ['90915-YZZD2'] },
  })
  await newProduct(shop, { name: 'موقوف', barcode: '628200', is_active: false })
})

it.each([
  ['a part of the name', 'زيت', 1],
  ['the generic name, in any case', 'OIL', 1],
  ['the barcode in Arabic digits', '٦٢٨١٠٠', 1],
  ['a part of the barcode', '6281', 0],
  ['a part number', 'yzzd2', 1],
  ['signs alone', '(*,)', 1],
  ['a product that is no longer sold', 'موقوف', 0],
])('the till finds products by %s', async (_what, text, count) => {
  // A barcode has to be typed whole, so 6281 finds nothing although 628100 begins with it, while
  // names and part numbers match by a part. In the case of signs alone, the one hit is the product
  // on sale; the inactive one stays hidden.
  expect(await posProductsApi.search(till, text)).toHaveLength(count)
})

it('finds a pack by its own barcode', async () => {
  expect(await posProductsApi.byUnitBarcode(till, '777')).toMatchObject({
    product: { id: filter.id },
    unit: { factor: 12 },
  })
  // A pack's code must match whole too: 77 is just the beginning of 777. The inactive product is
  // not found even by its full barcode.
  expect(await posProductsApi.byUnitBarcode(till, '77')).toBeNull()
  expect(await posProductsApi.byBarcode(till, '628200')).toBeNull()
})

it('prices by the customer’s own price, then the customer’s list, then the default list', async () => {
  const { owner } = shop
  const list = async (name: string, is_default: boolean, items: [minQty: number, price: number][]) => {
    const [row] = (await owner.insert('price_lists', { name, is_default })) as { id: string }[]
    const id = row?.id ?? ''
    const rows = items.map(([min_qty, price]) => ({
      price_list_id: id,
      product_id: filter.id,
      min_qty,
      price,
    }))
    await owner.insert('price_list_items', rows)
    return id
  }
  await list('تجزئة', true, [[1, 9]])
  const wholesale = await list('جملة', false, [
    [10, 7],
    [50, 6],
  ])
  const customer = await customersApi.create(owner, {
    name: 'سعد',
    phone: null,
    email: null,
    address: null,
    notes: null,
    vat_number: null,
    credit_limit: 0,
    customer_type: 'wholesale',
    price_list_id: wholesale,
  })
  const price = (qty: number, customerId: string | null = customer.id) =>
    pricingApi.resolvePrice(till, { productId: filter.id, customerId, qty, basePrice: 10 })
  // At 60 the customer's list has reached its tier of 50, at 10 its first tier. At 9 it has no
  // price yet, so the default list answers with 9, as it does without a customer. The base price
  // of 10 is not used in any of the four.
  expect(await Promise.all([price(60), price(10), price(9), price(60, null)])).toEqual([6, 7, 9, 9])
  expect(await pricingApi.listNameFor(till, customer)).toBe('جملة')
  expect(await pricingApi.listNameFor(till, null)).toBe('تجزئة')

  await customerPricesApi.setPrice(owner, customer.id, filter.id, 5)
  // Setting a price again replaces the earlier one: the list below has a single entry. The price
  // is kept to four decimals, so 4.98765 becomes 4.9877.
  await customerPricesApi.setPrice(owner, customer.id, filter.id, 4.98765)
  expect(await customerPricesApi.listFor(owner, customer.id)).toMatchObject([
    { price: 4.9877, sell_price: 10 },
  ])
  // The customer's own price wins at 60 as well, although the list would give 6 there.
  expect(await price(60)).toBe(4.9877)
  expect([...(await posCustomersApi.specialPrices(till, customer.id))]).toEqual([[filter.id, 4.9877]])
})

it('offers what can be sold of batches and serials, first to expire first', async () => {
  const { owner } = shop
  const milk = await newProduct(shop, { track_batch: true, track_serial: true, stock_qty: 0 })
  const batch = (batch_number: string, qty: number, expiry_date: string | null) => ({
    product_id: milk.id,
    batch_number,
    qty,
    expiry_date,
  })
  await owner.insert('product_batches', [
    batch('never', 4, null),
    batch('late', 2, '2999-01-01'),
    batch('gone', 3, '2020-01-01'),
    batch('empty', 0, '2998-01-01'),
  ])
  const batches = await batchAvailabilityApi.forProduct(till, milk.id)
  // The empty batch is missing, but the expired one is listed and comes first by its date. Whoever
  // sells from this list has to skip it.
  expect(batches.map((each) => each.batch_number)).toEqual(['gone', 'late', 'never'])
  // The batch without a date counts as valid: 4 and 2 make 6.
  expect(await batchAvailabilityApi.availability(till, milk.id)).toEqual({ valid: 6, expired: 3 })

  const serials = ['SN-1', 'SN-2'].map((serial) => ({ product_id: milk.id, serial }))
  await owner.insert('serial_numbers', [
    ...serials,
    { product_id: milk.id, serial: 'SN-20', status: 'defective' },
  ])
  // The text is trimmed and matched in any case. SN-20 contains it too, but is not in stock.
  const found = await serialAvailabilityApi.available(till, milk.id, ' n-2 ')
  expect(found.map((each) => each.serial)).toEqual(['SN-2'])
})

it('a quick product gets the next free code and its opening stock, and its code is taken then', async () => {
  const { owner } = shop
  await newProduct(shop, { barcode: '000001' })
  // Without settings the counter starts at 0 and codes have six digits. 000001 is taken by the
  // product above, so the counter passes over it to 2.
  const next = await nextAutoBarcodes(owner, {}, await productsApi.allBarcodes(owner))
  expect(next).toEqual({ codes: ['000002'], counter: 2 })
  const [code = ''] = next.codes
  const typed = {
    name: ' شاي ',
    sellPrice: '٥',
    cost: '',
    barcode: code,
    isService: false,
    quantity: '',
  }
  // The price is typed in Arabic digits and arrives as 5; a quantity left empty gives an opening
  // stock of 1.
  const created = await productsApi.create(owner, quickProductInput({ ...typed, categoryId: '' }, 'علبة'))
  expect(created).toMatchObject({ name: 'شاي', sell_price: 5, stock_qty: 1, unit: 'علبة', barcode: '000002' })
  expect(await productsApi.barcodeExists(owner, code)).toBe(true)
  // With its own identifier as the exception, a product does not collide with itself when it is
  // saved again.
  expect(await productsApi.barcodeExists(owner, code, created.id)).toBe(false)
})

it('categories are numbered as they come', async () => {
  const before = await categoriesApi.nextSortOrder(shop.owner)
  const drinks = await categoriesApi.create(shop.owner, 'مشروبات ساخنة')
  expect(drinks).toMatchObject({ sort_order: before, is_active: true })
  expect(await categoriesApi.nameExists(shop.owner, 'مشروبات ساخنة')).toBe(true)
  // The name must be equal as a whole; the first word of an existing one is still free.
  expect(await categoriesApi.nameExists(shop.owner, 'مشروبات')).toBe(false)
  expect((await categoriesApi.active(till)).at(-1)?.id).toBe(drinks.id)
})

it('an enquiry is noted, and a broken one troubles nobody', async () => {
  await itemEnquiriesApi.log(till, { productId: 'no id', barcode: '1', priceShown: 5 })
  // Neither call may throw, whether the product identifier is malformed or the price and barcode
  // are of the wrong kind. The first is still recorded with its barcode and price.
  await itemEnquiriesApi.log(till, { priceShown: Number.NaN, barcode: {} as string })
  const noted = await database().platform(
    (db) =>
      db.rows`select barcode, price_shown from store.item_enquiries where tenant_id = ${shop.id} and barcode = '1'`,
  )
  expect(noted).toEqual([{ barcode: '1', price_shown: 5 }])
})
