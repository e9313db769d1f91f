/*
 * Checks how a cart left by another page gets into the till, stays tied to its document, and is
 * let go or reported as sold. The tests write a hand-over, load it through the real cart and
 * hand-over stores, and then act on those stores; just the API's `select` and the `park` callback
 * are mocks. Both stores outlive a test, so they are emptied before each one. Later steps within a
 * test build on the state that earlier ones left.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { cartStore } from '../cart/cart-store.ts'
import { type PosProduct, readPosProducts } from '../catalogue/records.ts'
import {
  cartSource,
  finishCartHandoff,
  handoffStore,
  loadCartHandoff,
  presentHandover,
  restoreHandover,
  takeCompletedSale,
  takeOutDocuments,
} from './cart-handoff.ts'
import { type NewCartHandoff, writeCartHandoff } from './handoff-record.ts'

const stock = { id: 'p1', name: 'أرز', stock_qty: 0, is_active: true }
/**
 * Tests swap `rows.products` to change what the lookup finds. A table without an entry, answered
 * by `select` below, gives an empty list.
 */
const rows: Record<string, unknown[]> = { products: [stock], customers: [{ id: 'c1' }] }
const select = vi.fn(async (table: string) => rows[table] ?? [])
const api = { select } as unknown as ApiClient

/**
 * At 15% tax included, the price of 115 is 100 net and the discount of 11.5 is 10 net.
 */
const item = { productId: 'p1', productName: 'أرز', unitPrice: 115, quantity: 1, discount: 11.5 }
const park = vi.fn()
/**
 * Returns the cart as it stood right after loading; later changes need a fresh `getState()`.
 */
const load = async (cart: NewCartHandoff) => {
  writeCartHandoff(cart)
  await loadCartHandoff(api, park)
  return cartStore.getState()
}

// mockClear forgets the calls but keeps the implementation of `select`. The products are put back
// because some tests replace them.
beforeEach(() => {
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  handoffStore.getState().clear()
  cartStore.getState().clear()
  useAppStore.getState().setSettings({ tax_rate: '15' })
  select.mockClear()
  park.mockClear()
  rows.products = [stock]
})

it('takes tax out of prices, line discounts, fee and invoice discount alike', async () => {
  const items = [
    { ...item, discount: 0 },
    { ...item, discount: 0 },
  ]
  // Two lines of 115 make 230 gross and 200 net, so the invoice discount of 23 shrinks to 23 × 200
  // / 230 = 20, and the fee of 11.5 to 10.
  const cart = await load({
    items,
    pricesIncludeTax: true,
    invoiceDiscount: 23,
    extraFee: 11.5,
    refLabel: '7',
  })
  expect(cart.items).toEqual([
    expect.objectContaining({ unitPrice: 100, manualPrice: true, taxRate: 15 }),
    expect.anything(),
  ])
  expect(cart.invoiceRuleDiscounts).toEqual([
    { ruleId: 'handoff_discount', amount: 20, label: 'خصم الطلب 7' },
  ])
  expect(handoffStore.getState().extraFee).toBe(10)
  expect((await load({ items: [item], pricesIncludeTax: true })).items[0]?.discount).toBe(10)
})

// The product's own stock is 0, so the 2 must come from the order's quantity.
it('an online order sells the pieces that were put aside for it', async () => {
  const order = { source: 'storefront', refId: 'o1', items: [{ ...item, quantity: 2 }] }
  expect((await load(order)).items[0]?.stockQty).toBe(2)
})

it('finds the customer by the end of the number, and is loaded once', async () => {
  await load({ customerPhone: '+966 (50) 123-4567' })
  // The number has the digits 966501234567, of which the last nine are searched for. The origin
  // below stays null because this hand-over names no document.
  expect(select).toHaveBeenCalledWith(
    'customers',
    expect.objectContaining({ filters: { phone: 'ilike.*501234567*' } }),
  )
  expect(handoffStore.getState()).toMatchObject({ customerId: 'c1', origin: null })
  // Emptied first, so that a second load of the same record would show up as a customer.
  handoffStore.getState().clear()
  await loadCartHandoff(api, park)
  expect(handoffStore.getState().customerId).toBeNull()
})

it('hands the finished sale back to the kind of document that sent the cart, once, and never a queued one', async () => {
  const order = { source: 'repair', refId: 'r1', items: [item] }
  const sale = { saleId: 's1', invoiceNumber: 'INV-1' }
  await load(order)
  // A pending sale leaves no message, yet the hand-over is cleared all the same, so the order has
  // to be loaded again for the next case.
  finishCartHandoff({ ...sale, pending: true })
  expect(takeCompletedSale('s1', 'repair')).toBeNull()
  await load(order)
  finishCartHandoff({ ...sale, pending: false })
  // Asking for the wrong kind must leave the message in place for the right one; the last call
  // then finds it used up.
  expect(takeCompletedSale('s1', 'order')).toBeNull()
  expect(takeCompletedSale('s1', 'repair')).toMatchObject({ refId: 'r1', invoiceNumber: 'INV-1' })
  expect(takeCompletedSale('s1', 'repair')).toBeNull()
})

it('names the document whose prices the cart has: the one handed over, else the order that was called back', async () => {
  expect(cartSource()).toBeNull()
  cartStore.getState().patchFoodOrder({ orderId: 'o7' })
  expect(cartSource()).toEqual({ kind: 'order', id: 'o7' })
  // The origin of a hand-over is looked at before the order in the cart.
  await load({ source: 'quotation', refId: 'q1', items: [item] })
  expect(cartSource()).toEqual({ kind: 'quotation', id: 'q1' })
})

/**
 * Costs 20 here against 115 in the hand-over, so the price of a line tells which of the two was
 * used.
 */
const present = { id: 'p1', name: 'أرز', stock_qty: 9, sell_price: 20, is_active: true, attrs: { rx: true } }
const inCart = () => cartStore.getState().items.map((line) => `${line.unitPrice} × ${line.quantity}`)

// A ticket keeps its agreed price; an appointment, or a quotation whose validUntil has passed,
// takes the product's present one.
it.each<[string, NewCartHandoff, object]>([
  ['a ticket at its own price', { source: 'repair', refId: 'r1' }, { unitPrice: 115, manualPrice: true }],
  [
    'an appointment at today’s',
    { source: 'appointment', refId: 'a1' },
    { unitPrice: 20, manualPrice: false },
  ],
  [
    'a lapsed quotation at today’s',
    { refId: 'q1', validUntil: '2020-01-01' },
    { unitPrice: 20, manualPrice: false },
  ],
])('sells %s, and knows what the product is', async (_what, document, expected) => {
  rows.products = [present]
  const { items } = await load({ ...document, items: [item] })
  expect(items).toMatchObject([{ ...expected, attrs: { rx: true } }])
})

it('parks what lies in the till; a document that comes again replaces its own lines alone', async () => {
  rows.products = [present]
  const ticket = { source: 'repair', refId: 'r1', noted: { repair: { device: 'هاتف' } }, items: [item] }
  await load({ source: 'quotation', refId: 'q1', items: [{ ...item, quantity: 3 }] })
  // Another document than q1, so the three pieces in the till are parked. The same ticket loaded
  // again below parks nothing: its old line goes, the new one at 90 comes first, and the two added
  // pieces stay.
  await load(ticket)
  expect(park).toHaveBeenCalledWith([expect.objectContaining({ quantity: 3 })])
  cartStore.getState().addItem(readPosProducts([present])[0] as PosProduct, { qty: 2 })
  const { saleId } = await load({ ...ticket, items: [{ ...item, unitPrice: 90 }] })
  expect(inCart()).toEqual(['90 × 1', '20 × 2'])
  expect(park).toHaveBeenCalledTimes(1)

  // Sold elsewhere meanwhile: the rest is still this customer's.
  takeOutDocuments([{ kind: 'repair', id: 'r1' }])
  expect([inCart(), cartSource(), handoffStore.getState().noted]).toEqual([['20 × 2'], null, {}])
  // The cart never became empty, so it is still the same sale.
  expect(cartStore.getState().saleId).toBe(saleId)
})

it('a ticket whose own goods have all left is neither paid by the others nor lends them its deposit', async () => {
  const advance = { customerId: 'c1', amount: 50 }
  const ticket = { source: 'repair', refId: 'r1', customerId: 'c1', advance, noted: { repair: { id: 'r1' } } }
  const document = { origin: { refId: 'r1' }, advance }
  rows.products = [present]
  await load({ ...ticket, items: [item] })
  const { addItem, removeItem } = cartStore.getState()
  const product = readPosProducts([present])[0] as PosProduct
  addItem({ ...product, id: 'p2' })
  // The same part scanned once more, and the ticket's own line deleted.
  addItem(product, { note: 'مكرر' })
  // The ticket's pieces pass to the second line of the same product, so the document holds. Once
  // that line is removed too, only p2 is left and the ticket goes with its deposit, while the
  // customer stays.
  removeItem(0)
  expect(handoffStore.getState()).toMatchObject(document)
  const parked = presentHandover()
  removeItem(1)
  const left = { origin: null, advance: null, noted: {}, customerId: 'c1' }
  expect([inCart(), handoffStore.getState()]).toEqual([['20 × 1'], expect.objectContaining(left)])
  // Parked, and its last part was sold meanwhile.
  restoreHandover(parked)
  // The parked pieces name a line that is no longer in the cart, so restoring lets go of the
  // ticket at once.
  expect(handoffStore.getState()).toMatchObject(left)
})

it('a visit that was paid elsewhere takes its service along, wherever that came from', async () => {
  rows.products = [present]
  const visits = ['a1', 'a2', 'a3'].map((id) => ({ id, productId: 'p1' }))
  await load({ source: 'appointment', refId: 'a1', noted: { appointment: visits }, items: [item] })
  const product = readPosProducts([present])[0] as PosProduct
  cartStore.getState().addItem(product, { qty: 2 })
  const paid = (id: string) => takeOutDocuments([{ kind: 'appointment', id }])
  // The line holds three pieces, one loaded for a1 and two added. Paying a2, which is not the
  // origin, takes one piece by the product in its note; a1 then takes its own, and a3 the last.
  paid('a2')
  expect([inCart(), cartSource()]).toEqual([['20 × 2'], { kind: 'appointment', id: 'a1' }])
  paid('a1')
  expect([inCart(), handoffStore.getState().noted]).toEqual([['20 × 1'], { appointment: visits.slice(2) }])
  paid('a3')
  expect(inCart()).toEqual([])
})

// Without items, loading stops after the hand-over is set, so the origin waits for a first line.
// Going from one line to none clears it, which a cart that was empty from the start does not.
it('an appointment may come without a line; a cart that was emptied belongs to nobody', async () => {
  await load({ source: 'appointment', refId: 'a1', customerId: 'c1', noted: { patient: 'سالم' } })
  expect(handoffStore.getState()).toMatchObject({ origin: { refId: 'a1' }, noted: { patient: 'سالم' } })
  cartStore.getState().addItem(readPosProducts([present])[0] as PosProduct)
  expect(cartSource()).toEqual({ kind: 'appointment', id: 'a1' })
  cartStore.getState().removeItem(0)
  expect(handoffStore.getState()).toMatchObject({ origin: null, customerId: null, noted: {} })
})
