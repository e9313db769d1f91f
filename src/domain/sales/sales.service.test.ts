/*
 * Runs sales, voids, refunds, held carts and coupons through the client APIs against one test
 * store. A single store and cashier session serve the whole file, so what one test writes is still
 * there for the next; fresh products and searches by invoice number keep the results apart. Sales
 * go through the shared cart store: fill it, resolve the tax, compute the totals, submit. The
 * later steps of a test build on the sale that this returns.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { insertOnce } from '#src/core/table-crud.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'
import { cartStore } from '../cart/cart-store.ts'
import { computeCartTotals } from '../cart/totals.ts'
import { posProductsApi } from '../catalogue/pos-catalogue.ts'
import { couponsApi } from './coupons.ts'
import { cartLineFromJson, cartLineToJson } from './held-items.ts'
import { heldSalesApi } from './held-sales.ts'
import { refundsApi } from './refunds.ts'
import { saleLookupApi } from './sale-lookup.ts'
import type { SubmitSaleInput } from './sale-payload.ts'
import { salesApi } from './sales.ts'
import { submitSale } from './submit-sale.ts'

let shop: TestStore
let cashier: ApiClient

beforeAll(async () => {
  shop = await newStore()
  cashier = await shop.as('cashier')
})

/** Sells through the cart, as the checkout does. */
async function sell(
  cart: { id: string; quantity: number; note?: string }[],
  more: Partial<SubmitSaleInput> = {},
) {
  // The cart store outlives each call, so lines of an earlier sale would be sold again without the
  // clearing.
  const { addItem, clear } = cartStore.getState()
  clear()
  const products = await posProductsApi.byIds(
    cashier,
    cart.map(({ id }) => id),
  )
  // Walks the requested cart, not the fetched products, so a product asked for twice is added
  // twice, in the order given.
  for (const { id, quantity, note } of cart) {
    const product = products.find((each) => each.id === id)
    if (!product) throw new Error('no such product')
    expect(addItem(product, { qty: quantity, ...(note && { note }) })).toBeNull()
  }
  // Has to come before the totals, which read the lines back from the store. With no rates listed,
  // the default of 15 applies: two at 10 make 20, with 3 tax, 23 in all.
  cartStore.getState().resolveTaxRates([], 15)
  const { tax, effectiveInvoiceDiscount } = computeCartTotals({
    items: cartStore.getState().items,
    invoiceDiscount: 0,
    promoDiscount: 0,
    loyaltyDiscount: 0,
    couponDiscount: 0,
    extraFee: 0,
    defaultTaxRate: 15,
    paid: 0,
    splitCash: 0,
  })
  // No paid amount is given, so a cash sale counts as paid in full. The overrides come last and
  // win over every field above them.
  return submitSale(cashier, {
    saleId: cartStore.getState().saleId,
    items: tax.items,
    discount: effectiveInvoiceDiscount,
    tax: tax.totalTax,
    extraFee: 0,
    paymentMethod: 'cash',
    saleChannel: 'retail',
    loyaltyEarn: 0,
    loyaltyRedeem: 0,
    ...more,
  })
}

describe('a sale', () => {
  it('is found by its number, the end of it, and in the register with its cashier', async () => {
    const tea = await newProduct(shop)
    const sold = await sell([{ id: tea.id, quantity: 2 }])
    expect(sold).toMatchObject({ pending: false, duplicate: false, warnings: [] })
    const number = sold.invoiceNumber
    // The same last four characters with Arabic-Indic digits, so that 0123 becomes ٠١٢٣.
    const inArabic = number.slice(-4).replace(/\d/g, (digit) => '٠١٢٣٤٥٦٧٨٩'[Number(digit)] ?? '')
    // The last form lacks its first two characters and has a star before and a space after: both
    // must be ignored, and the rest still matched as an ending.
    for (const typed of [number, number.slice(-4), inArabic, `*${number.slice(2)} `]) {
      expect((await saleLookupApi.findByInvoice(cashier, typed))?.id).toBe(sold.saleId)
    }
    // Input with nothing to search for must find nothing, not just some sale.
    expect(await saleLookupApi.findByInvoice(cashier, '(*')).toBeNull()
    // Who scans holds the receipt: the end of another number is the wrong sale.
    expect(await saleLookupApi.findByInvoice(cashier, number.slice(-4), true)).toBeNull()
    expect((await saleLookupApi.findByInvoice(cashier, number, true))?.id).toBe(sold.saleId)
    const query = { search: number, page: 0, pageSize: 10, payment: 'cash' }
    const rows = await salesApi.page(shop.owner, query)
    expect(rows).toMatchObject([{ id: sold.saleId, user_name: 'cashier', total: 23 }])
    // Here cash is the number of cash sales, not their money.
    expect((await salesApi.stats(shop.owner, query)).all).toMatchObject({
      count: 1,
      total: 23,
      tax: 3,
      cash: 1,
    })
    expect(await salesApi.items(cashier, sold.saleId)).toMatchObject([{ product_id: tea.id, quantity: 2 }])
  })

  it('is voided once, and a second press after a lost answer hears the first one', async () => {
    const sold = await sell([{ id: (await newProduct(shop)).id, quantity: 1 }])
    await expect(salesApi.voidSale(cashier, sold.saleId)).rejects.toMatchObject({ status: 403 })
    // The repeat with the same key resolves like the first call. Without the key it is a new
    // attempt, and is told that the sale is voided already.
    const key = randomUUID()
    await salesApi.voidSale(shop.owner, sold.saleId, 'خطأ', key)
    await salesApi.voidSale(shop.owner, sold.saleId, 'خطأ', key)
    await expect(salesApi.voidSale(shop.owner, sold.saleId)).rejects.toThrow('الفاتورة ملغاة مسبقاً')
    // A voided sale stays listed but adds nothing to the count or the total.
    const query = { search: sold.invoiceNumber, payment: 'all' }
    expect((await salesApi.stats(shop.owner, query)).all).toMatchObject({ listed: 1, count: 0, total: 0 })
  })
})

describe('a refund', () => {
  it('pays once for one confirmed dialog, and counts against its own line', async () => {
    const tea = await newProduct(shop)
    // The note keeps the second entry on a line of its own, though the product is the same.
    const sold = await sell([
      { id: tea.id, quantity: 2 },
      { id: tea.id, quantity: 1, note: 'حار' },
    ])
    const goods = { product_id: tea.id, product_name: tea.name, unit_price: 10 }
    // Names the product but no line. Two at 10 with 15 % tax give the 23 expected below.
    const refund = { saleId: sold.saleId, items: [{ ...goods, quantity: 2 }] }
    const key = randomUUID()
    const first = await refundsApi.create(shop.owner, refund, key)
    expect(first).toMatchObject({ total: 23, refundNumber: expect.any(String) })
    expect(await refundsApi.create(shop.owner, refund, key)).toEqual(first)

    // The two refunded pieces use up the first line and leave the second whole, where one piece
    // remains.
    const { lines } = await refundsApi.refundableSale(shop.owner, sold.saleId)
    expect(lines.map((line) => [line.quantity, line.remaining_qty])).toEqual([
      [2, 0],
      [1, 1],
    ])
    // Without the key this is another refund: it asks for two when one is left.
    await expect(refundsApi.create(shop.owner, refund)).rejects.toMatchObject({ code: 'refund_exceeds_sale' })
    expect(await refundsApi.bySale(shop.owner, sold.saleId)).toHaveLength(1)
    expect(await refundsApi.items(shop.owner, first.id)).toMatchObject([{ product_id: tea.id, quantity: 2 }])
    expect((await refundsApi.list(shop.owner)).rows[0]).toMatchObject({
      id: first.id,
      invoice_number: sold.invoiceNumber,
      user_name: 'المالك',
    })
  })
})

it('a held cart comes back on another till, is no sale, and goes without touching one', async () => {
  const tea = await newProduct(shop)
  const sold = await sell([{ id: tea.id, quantity: 1 }])
  const { items: lines } = cartStore.getState()
  // The held cart gets its own id; the sale id it carries is a third one, unlike that of the sale
  // just made.
  const [id, saleId] = [randomUUID(), randomUUID()]
  const cart = { id, subtotal: 10, label: 'طلب 1', items: lines.map(cartLineToJson), saleId }
  await heldSalesApi.hold(cashier, cart)
  const [held] = await heldSalesApi.list(await shop.as('manager'))
  expect(held).toMatchObject({
    id,
    notes: 'طلب 1',
    invoice_number: `HOLD-${id.slice(0, 8).toUpperCase()}`,
    meta: { sale_id: saleId },
  })
  // Lines must survive the way to JSON and back unchanged, or a resumed cart would differ from the
  // parked one.
  const items = (held?.held_items ?? []) as Record<string, unknown>[]
  expect(items.map(cartLineFromJson)).toEqual(lines)
  expect((await saleLookupApi.recent(cashier)).map((sale) => sale.id)).not.toContain(id)
  await heldSalesApi.remove(cashier, id)
  // Given the id of a posted sale, the removal goes through without an error, yet the sale must
  // still be there at the end.
  await heldSalesApi.remove(cashier, sold.saleId)
  expect(await heldSalesApi.list(cashier)).toEqual([])
  expect(await salesApi.byId(shop.owner, sold.saleId)).not.toBeNull()
})

// Spaces and letter case don't matter, and 10 % of 250 is 25. The underscore stands only for
// itself, so eidx10 is no match, and a star is no wildcard. The last case misses the minimum of
// 100 by 0.01.
it.each([
  [' eid_10 ', 250, { ok: true, discountAmount: 25, reasonAr: '' }],
  ['eidx10', 250, { ok: false, reasonAr: 'كوبون غير موجود' }],
  ['EID*', 250, { ok: false, reasonAr: 'كوبون غير موجود' }],
  ['*', 250, { ok: false, reasonAr: 'كوبون غير موجود' }],
  ['EID_10', 99.99, { ok: false, reasonAr: 'الحد الأدنى للفاتورة 100' }],
])('the coupon %s on %d', async (code, subtotal, expected) => {
  // The id is fixed because this runs once per case: the same row is inserted five times into one
  // store, and the repeats must not fail.
  const coupon = { id: '00000000-0000-4000-8000-00000000c0de', code: 'EID_10' }
  await insertOnce(shop.owner, 'coupons', { ...coupon, discount_value: 10, min_amount: 100 })
  expect(await couponsApi.validate(cashier, code, subtotal)).toMatchObject(expected)
})
