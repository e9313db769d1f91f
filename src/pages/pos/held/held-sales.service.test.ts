/*
 * Drives parking, recalling and deleting of carts against a test store. The usual path is add,
 * hold, then recall or remove, and the checks compare the cart, the held list in memory and the
 * held rows on the server. Failures are staged by clients derived from the cashier, with single
 * calls that are cut, slow or answered late. The stores are global, so they are emptied before
 * each test. The fake IndexedDB is imported first, so that its globals exist before the other
 * modules load.
 */
import 'fake-indexeddb/auto'
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { posProductsApi } from '#src/domain/catalogue/pos-catalogue.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { heldSalesApi, heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { journal } from '#src/offline/journal.ts'
import { toastStore } from '#src/ui/toast.tsx'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'
import { sendFoodOrder } from '../food/food-orders.ts'
import { bundleAvailability, checkBundleQuantity } from './bundle-availability.ts'
import { holdCart, loadHeldSales } from './hold-cart.ts'
import { recallHeldSale, removeHeldSale } from './recall-held.ts'

/**
 * Set up once and shared by the tests; those in which stock matters create products of their own.
 */
let shop: TestStore
let cashier: ApiClient
let milk: TestProduct

beforeAll(async () => {
  shop = await newStore({ type: 'restaurant' })
  cashier = await shop.as('cashier')
  milk = await newProduct(shop, { name: 'حليب' })
})

// Memory and server both have to be emptied: rows left on the server would return with the next
// load, and entries left in memory would shift the indexes by which the tests recall.
beforeEach(async () => {
  clear()
  heldSalesStore.getState().setHeld([])
  await shop.owner.delete('sales', { status: 'eq.held' })
})

function clear(): void {
  cartStore.getState().clear()
  handoffStore.getState().clear()
}

async function add(product: TestProduct, qty: number): Promise<void> {
  const found = await posProductsApi.byId(shop.owner, product.id)
  if (!found) throw new Error('no product')
  const bundle = await bundleAvailability(shop.owner, found)
  // Null for a product without parts, which adds nothing when it is spread. A bundle brings its
  // parts and the number of sets that the stock allows.
  const checked = bundle && checkBundleQuantity(bundle, qty, found.name)
  expect(cartStore.getState().addItem(found, { qty, ...(checked as object) })).toBeNull()
}

/** As the till does it: the cart is empty before the server has answered. */
async function hold(): Promise<string> {
  // The call is started before the cart is cleared and awaited after, so holdCart has to take what
  // it needs from the stores before its first await.
  const holding = holdCart(cashier, cartStore.getState().items)
  clear()
  return holding
}

const held = () => heldSalesStore.getState().held.map(({ label }) => label)
const inCart = () => cartStore.getState().items.map((line) => `${line.productName} ${line.quantity}`)
const lastToast = () => toastStore.getState().items[0]?.message

/** Its calls reach the server, and no answer comes back. */
function losingAnswers(): ApiClient {
  // The copy inherits everything else from the cashier, so only rpc changes and the shared client
  // stays as it was.
  const client = Object.create(cashier) as ApiClient
  client.rpc = async (...call: Parameters<ApiClient['rpc']>) => {
    // Awaited first, so that the server has done the work when the network error is thrown.
    await cashier.rpc(...call)
    throw new ApiError('انقطع الاتصال', null, 'network')
  }
  return client
}

it('a cart comes back with its restaurant order, and the one in the till is parked', async () => {
  await add(milk, 2)
  cartStore.getState().patchFoodOrder({ orderType: 'delivery', address: 'حي النرجس' })
  // Each of the two carts gets a customer of its own, so that a mix-up on the way back would show.
  const customerId = newId()
  cartStore.setState({ priceCustomerId: customerId })
  expect(await hold()).toBe('طلب 1')
  cartStore.setState({ priceCustomerId: newId() })
  await add(milk, 1)
  await loadHeldSales(cashier)
  expect(await recallHeldSale(cashier, 0)).toBe(true)
  expect(inCart()).toEqual(['حليب 2'])
  const { foodOrder, priceCustomerId } = cartStore.getState()
  expect(foodOrder).toMatchObject({ orderType: 'delivery', address: 'حي النرجس' })
  // The cart itself comes back without a price customer; the handoff store carries that id
  // instead.
  expect(priceCustomerId).toBeNull()
  // Whose prices it has.
  expect(handoffStore.getState().customerId).toBe(customerId)
  // The single milk that lay in the till was parked by the recall and got the next number.
  expect(held()).toEqual(['طلب 2'])
  // The row of the cart parked by the recall may be written after the recall has returned, hence
  // the wait. One row also means that the recalled cart is listed no more.
  await vi.waitFor(async () => expect(await heldSalesApi.list(cashier)).toHaveLength(1))
})

it('of two tills one gets the cart, also when its answer was lost', async () => {
  await add(milk, 1)
  await hold()
  // Kept to play a till whose list is out of date.
  const list = heldSalesStore.getState().held
  // The server has given the cart to this till although the answer was lost, so the recall has to
  // go through, or nobody would have the cart.
  expect(await recallHeldSale(losingAnswers(), 0)).toBe(true)

  // The other till still shows what it has read before.
  clear()
  heldSalesStore.getState().setHeld(list)
  const [sale] = list
  expect(await shop.owner.rpc('take_held_sale', { p_id: String(sale?.id), p_till: 'other' })).toBe(false)
  // Asking again does not help the till that was refused: the list read next is still empty.
  await shop.owner.rpc('take_held_sale', { p_id: String(sale?.id), p_till: 'other' })
  await loadHeldSales(cashier)
  expect(held()).toEqual([])

  await add(milk, 1)
  await hold()
  const id = String(heldSalesStore.getState().held[0]?.id)
  // Now the other till is first. The recall here has to answer false, leave the cart empty, drop
  // the entry and say who has it.
  expect(await shop.owner.rpc('take_held_sale', { p_id: id, p_till: 'other' })).toBe(true)
  expect(await recallHeldSale(cashier, 0)).toBe(false)
  expect([inCart(), held(), lastToast()]).toEqual([[], [], expect.stringContaining('استرجعه كاشير آخر')])
  // Deleting what another till is about to sell takes nothing from it.
  heldSalesStore.getState().setHeld(list.map((entry) => ({ ...entry, id })))
  // The stale entry points at the row that the other till has taken, and that row has to outlive
  // the deletion.
  await removeHeldSale(cashier, 0)
  expect(await shop.owner.select('sales', { filters: { id: `eq.${id}` } })).toHaveLength(1)
})

it('a discount that was approved once is good for the sale of the recalled cart', async () => {
  await add(milk, 1)
  cartStore.getState().updateDiscount(0, 4)
  await shop.owner.rpc('set_supervisor_pin', { p_user_id: await userOf(shop.owner), p_pin: '4711' })
  // The approval is tied to the saleId of this cart and to the amount of 4, so it has to follow
  // the cart through two rounds of parking.
  await cashier.rpc('verify_supervisor_pin', {
    p_pin: '4711',
    p_action: 'pos_line_discount',
    p_document_id: cartStore.getState().saleId,
    p_amount: 4,
  })
  await hold()
  await recallHeldSale(cashier, 0)
  // Parked once more: nobody has to ask the supervisor again.
  await hold()
  expect(lastToast()).toContain('موافقة مشرف')
  await recallHeldSale(cashier, 0)
  const { heldId } = handoffStore.getState()
  // The sale names the held row twice, as held_id and as its source document. With that the
  // discount passes without a new approval, and no held row is left.
  const sale = saleOf([{ product: milk, quantity: 1, discount: 4 }], {
    held_id: heldId,
    source_document: { kind: 'held', id: heldId },
  })
  expect(await sell(cashier, sale)).toMatchObject({ total: 6.9 })
  expect(await shop.owner.select('sales', { filters: { status: 'eq.held' } })).toEqual([])
})

it('a cart at its customer’s own prices may be parked again, for any till', async () => {
  const { id: customerId } = await newCustomer(shop)
  await shop.owner.insert('customer_prices', { customer_id: customerId, product_id: milk.id, price: 4 })
  await add(milk, 1)
  handoffStore.getState().set({ customerId })
  await cartStore.getState().applyPriceList({ customerId, listName: null, specials: new Map([[milk.id, 4]]) })
  // The second round parks a cart that came out of a held row itself. The customer has to be in
  // the row's meta both times, and the price of 4 has to last to the end.
  for (const _time of ['first', 'again']) {
    await hold()
    // Read as the owner, to show that the row is visible beyond the cashier who parked it.
    expect(await heldSalesApi.list(shop.owner)).toMatchObject([{ meta: { customer_id: customerId } }])
    await recallHeldSale(cashier, 0)
  }
  expect(cartStore.getState().items).toMatchObject([{ unitPrice: 4 }])
})

const userOf = async (person: ApiClient) =>
  ((await person.auth('/user', undefined, { method: 'GET' })) as { id: string }).id

it('what was sold meanwhile is taken off, a bundle by its parts', async () => {
  const [bread, jam, gone] = await Promise.all([
    newProduct(shop, { name: 'خبز', stock_qty: 5 }),
    newProduct(shop, { name: 'مربى', stock_qty: 12 }),
    newProduct(shop, { name: 'زبدة', stock_qty: 2 }),
  ])
  const bundle_components = [
    { product_id: bread.id, qty: 1 },
    { product_id: jam.id, qty: 3 },
  ]
  // Its own stock of 0 does not matter, since a bundle is measured by its parts.
  const breakfast = await newProduct(shop, { name: 'فطور', stock_qty: 0, attrs: { bundle_components } })
  await add(bread, 5)
  // Four sets need 4 bread and 12 jam, which is all the jam there is.
  await add(breakfast, 4)
  await add(gone, 2)
  await hold()
  // This leaves 3 bread, 8 jam and no butter. The bread line falls from 5 to 3. A breakfast takes
  // 3 jam, so 8 are enough for 2 whole sets and its line falls from 4 to 2. The butter line goes
  // altogether.
  await sell(
    shop.owner,
    saleOf([
      { product: bread, quantity: 2 },
      { product: jam, quantity: 4 },
      { product: gone, quantity: 2 },
    ]),
  )
  await recallHeldSale(cashier, 0)
  expect(inCart()).toEqual(['خبز 3', 'فطور 2'])
  expect(lastToast()?.split('\n')).toEqual([
    'خبز: الكمية خُفضت من 5 إلى 3',
    'فطور: الكمية خُفضت من 4 إلى 2',
    'زبدة: نفد من المخزون — تم حذفه',
  ])
})

it('a cart that no server has seen stays on this till and comes back from it', async () => {
  const cut = Object.create(cashier) as ApiClient
  // Neither writing the row nor reading the list works on this client, while its other calls still
  // reach the server.
  cut.insert = cut.select = () => Promise.reject(new ApiError('لا اتصال', null, 'network'))
  await add(milk, 3)
  const holding = holdCart(cut, cartStore.getState().items)
  clear()
  await holding
  expect(lastToast()).toContain('يبقى في هذه الجلسة')
  // The server's list knows nothing of this cart, and loading it must not wipe the entry that
  // exists only in memory.
  await loadHeldSales(cashier)
  expect(held()).toEqual(['طلب 1'])
  expect(await recallHeldSale(cut, 0)).toBe(true)
  expect(inCart()).toEqual(['حليب 3'])
})

it('a cart on its way back is not lost to a list that was read meanwhile', async () => {
  await add(milk, 2)
  await hold()
  const slow = Object.create(cashier) as ApiClient
  slow.select = async (...read: Parameters<ApiClient['select']>) => {
    // Holds the recall's own read back until the server lists the cart no more, and then reloads
    // the list in the middle of the recall. That reload must neither bring the entry back nor cost
    // the cart its lines.
    await vi.waitFor(async () => expect(await heldSalesApi.list(cashier)).toEqual([]))
    await loadHeldSales(cashier)
    return cashier.select(...read)
  }
  expect(await recallHeldSale(slow, 0)).toBe(true)
  expect([inCart(), held()]).toEqual([['حليب 2'], []])
})

describe('while a cart is being saved', () => {
  /** Parks one piece; its row is written when `save` is called. */
  async function holdSlowly(): Promise<{ save: () => Promise<string> }> {
    // The insert waits for this promise, so the cart is parked in memory while its row does not
    // exist yet. Calling save lets the insert go and hands back the promise of holdCart itself.
    const go = Promise.withResolvers<void>()
    const saving = Object.create(cashier) as ApiClient
    saving.insert = async (...row: Parameters<ApiClient['insert']>) => {
      await go.promise
      return cashier.insert(...row)
    }
    await add(milk, 1)
    const holding = holdCart(saving, cartStore.getState().items)
    clear()
    return {
      save() {
        go.resolve()
        return holding
      },
    }
  }

  it.each<[string, (save: () => Promise<string>) => Promise<unknown>, string[]]>([
    ['saved', (save) => save(), ['طلب 1']],
    ['saved and deleted', (save) => save().then(() => removeHeldSale(cashier, 0)), []],
    ['deleted and saved', (save) => removeHeldSale(cashier, 0).then(save), []],
  ])('a list that was read before it was %s changes nothing of that', async (_what, change, expected) => {
    // What each case expects has to hold twice: after the outdated list has come in, and after a
    // fresh one.
    const { save } = await holdSlowly()
    const late = Object.create(cashier) as ApiClient
    late.select = async (...read: Parameters<ApiClient['select']>) => {
      // The rows are read first and the change runs before they are handed over, so loadHeldSales
      // receives a list older than the change.
      const rows = await cashier.select(...read)
      await change(save)
      return rows
    }
    await loadHeldSales(late)
    expect(held()).toEqual(expected)
    await loadHeldSales(cashier)
    expect(held()).toEqual(expected)
  })

  it.each([
    ['', false],
    [' once more', true],
  ])(
    'it can be taken back%s: its row grants the prices, and no other till finds it',
    async (_how, isAgain) => {
      // This case begins with a cart that was parked and recalled before, so the slow parking
      // below is its second.
      if (isAgain) {
        await add(milk, 1)
        await hold()
        await recallHeldSale(cashier, 0)
      }
      const { save } = await holdSlowly()
      // Taken back before its row is written. The insert that follows still creates the row, which
      // must not put the cart into the list again.
      expect(await recallHeldSale(cashier, 0)).toBe(true)
      await save()
      expect(await heldSalesApi.list(cashier)).toEqual([])
      // The row keeps the status held although the list leaves it out, and the till has to hold
      // the id of just this row.
      const [last] = await shop.owner.select('sales', {
        filters: { status: 'eq.held' },
        order: 'created_at.desc',
      })
      expect(last).toMatchObject({ id: handoffStore.getState().heldId })
    },
  )
})

it('a cart that was taken back without a line and parked again comes back as it was parked last', async () => {
  const cut = Object.create(cashier) as ApiClient
  const fail = (): Promise<never> => Promise.reject(new ApiError('لا اتصال', null, 'network'))
  // With all three calls failing, the till can neither tell the server of the recall nor park
  // again there.
  cut.insert = cut.select = cut.rpc = fail
  await add(milk, 1)
  await hold()
  // The server still has the row with one milk, because it could not be told that the cart was
  // taken back.
  expect(await recallHeldSale(cut, 0)).toBe(true)
  await add(milk, 2)
  const holding = holdCart(cut, cartStore.getState().items)
  clear()
  await holding
  await loadHeldSales(cashier)
  // The old row on the server and the newer entry in memory are the same cart, so one entry is
  // right and two would sell it twice. The newer one wins: 1 milk and the 2 added later make 3.
  expect(held()).toHaveLength(1)
  expect(await recallHeldSale(cashier, 0)).toBe(true)
  expect(inCart()).toEqual(['حليب 3'])

  // Nor does another till find it twice, or as it was before.
  await hold()
  // With its memory emptied, this till knows only what the server tells it, like another till
  // would.
  heldSalesStore.getState().setHeld([])
  await loadHeldSales(cashier)
  expect(await recallHeldSale(cashier, 0)).toBe(true)
  expect([inCart(), held(), await heldSalesApi.list(cashier)]).toEqual([['حليب 3'], [], []])
})

it('nothing of a cart is left in the list once it is sold, whatever was lost on the way', async () => {
  const lost = Object.create(cashier) as ApiClient
  const fail = (): Promise<never> => Promise.reject(new ApiError('لا اتصال', null, 'network'))
  lost.rpc = lost.select = fail
  // The row is written and the answer lost, so the till can't tell whether the server has it.
  lost.insert = async (...row: Parameters<ApiClient['insert']>) => {
    await cashier.insert(...row)
    return fail()
  }
  await add(milk, 1)
  await hold()
  await recallHeldSale(lost, 0)
  const holding = holdCart(lost, cartStore.getState().items)
  clear()
  await holding
  // By now the server may hold two rows of one cart: the first, whose recall it never heard of,
  // and the second, whose answer was lost. A single recall has to clear both, and it may finish
  // doing so after it returns.
  await loadHeldSales(cashier)
  expect(await recallHeldSale(cashier, 0)).toBe(true)
  await vi.waitFor(async () => expect(await heldSalesApi.list(cashier)).toEqual([]))
})

describe('a cart that was paid', () => {
  // Writes a held row directly, past holdCart, and answers its id. Several rows may share a
  // saleId, which is what makes them the same cart.
  const park = (saleId: string, label: string) => {
    const id = newId()
    return heldSalesApi.hold(cashier, { id, subtotal: 10, label, items: [], saleId }).then(() => id)
  }
  // The label given to park comes back as the notes of the row.
  const listed = async () => (await heldSalesApi.list(cashier)).map(({ notes }) => notes)
  // The sale is entered under the saleId of the parked cart, which is the link between the two.
  const saleUnder = (id: string, header = {}) =>
    sell(cashier, saleOf([{ product: milk, quantity: 1 }], { id, ...header }))

  it('is in nobody’s list, however often it was parked, before its sale or after', async () => {
    const saleId = newId()
    // A row of another cart, which has to stay and so shows that only the rows of the paid one
    // disappear.
    await park(newId(), 'غيره')
    // Once as the line broke, once more at the till that took it back.
    await park(saleId, 'قبل البيع')
    await park(saleId, 'قبله أيضاً')
    await saleUnder(saleId, { offline_synced: true })
    // Parking after the sale still answers with an id, but the row is in no list and no till can
    // take it.
    const late = await park(saleId, 'بعد البيع')
    expect(await listed()).toEqual(['غيره'])
    expect(await shop.owner.rpc('take_held_sale', { p_id: late, p_till: 'other' })).toBe(false)
  })

  it('is not parked by a till that does so while another one is paid', async () => {
    const ids = Array.from({ length: 8 }, newId)
    // Eight sales and eight parkings of the same carts run at once, so that either may come first
    // for a given cart. In both orders the cart must not be listed.
    await Promise.all(ids.flatMap((id) => [saleUnder(id), park(id, 'في اللحظة نفسها')]))
    expect(await listed()).toEqual([])
  })

  it('does not come back in a second window of this device', async () => {
    await add(milk, 1)
    await hold()
    const [sale] = heldSalesStore.getState().held
    // Stands for a sale that another window of this device has written down. Its id is the cart's
    // saleId, by which the recall finds it and refuses.
    await journal.write({ id: String(sale?.saleId), tenantId: '', kind: 'sale', userId: null, work: {} })
    expect(await recallHeldSale(cashier, 0)).toBe(false)
    expect([inCart(), held(), lastToast()]).toEqual([[], [], expect.stringContaining('من قبل')])
  })
})

it('a parked cart whose goods have run out leaves nothing of its customer', async () => {
  const jam = await newProduct(shop, { name: 'مربى', stock_qty: 1 })
  await add(jam, 1)
  cartStore.getState().patchFoodOrder({ orderType: 'delivery', deliveryFee: 15 })
  handoffStore.getState().set({ customerId: newId(), extraFee: 5 })
  await hold()
  // Sells the only piece, so that the parked cart has no line left to bring back.
  await sell(shop.owner, saleOf([{ product: jam, quantity: 1 }]))
  // Somebody was chosen for the cart that lies there now, and has no line yet.
  handoffStore.getState().set({ customerId: newId() })
  // True although the cart is empty: the recall itself went through, and the toast tells why there
  // is nothing in it.
  expect(await recallHeldSale(cashier, 0)).toBe(true)
  expect(lastToast()).toContain('نفد من المخزون')
  // Neither the customer of the parked cart nor the one chosen meanwhile may stay, or the next
  // sale would go to the wrong person with a stranger's fees.
  expect(handoffStore.getState()).toMatchObject({ customerId: null, extraFee: 0, heldId: null })
  expect(cartStore.getState()).toMatchObject({
    items: [],
    foodOrder: { orderType: 'takeaway', deliveryFee: 0 },
  })
})

/** It has a kitchen, and no page where an order could be found. */
async function sendFromBakery(): Promise<() => Promise<unknown>> {
  // Only the features matter here, and the cast lets so small a profile pass the type check.
  useAppStore.setState({ profile: { features: { kitchen: true } } as never })
  await add(milk, 1)
  await sendFoodOrder(cashier, false)
  // The order's id is read now, because it leaves the cart when that is parked or cleared. The
  // function returned asks the server anew at each call.
  const filters = { id: `eq.${cartStore.getState().foodOrder.orderId}` }
  return async () => ((await shop.owner.select('orders', { filters }))[0] as { status: string }).status
}

it.each([
  ['the line goes', new ApiError('لا اتصال', null, 'network')],
  ['the database is away', new ApiError('الخادم مشغول', 503)],
])(
  'a deleted cart whose order could not be cancelled, as %s, can be deleted again',
  async (_why, failure) => {
    const statusOfOrder = await sendFromBakery()
    await hold()
    const cut = Object.create(cashier) as ApiClient
    // Only rpc fails, and the rest of the client still works.
    cut.rpc = () => Promise.reject(failure)
    // The caller gets the very same error, and the entry has to be in the list afterwards, as the
    // only handle left for cancelling the order.
    await expect(removeHeldSale(cut, 0)).rejects.toBe(failure)
    expect(held()).toEqual(['طلب 1'])
    await removeHeldSale(cashier, 0)
    expect([held(), await statusOfOrder()]).toEqual([[], 'cancelled'])
  },
)

it('an order whose last line was taken off ends when another cart comes back', async () => {
  await add(milk, 2)
  await hold()
  const statusOfOrder = await sendFromBakery()
  // The cart has no line now but still carries the order that was sent, so there is nothing to
  // park and yet something to cancel.
  cartStore.getState().removeItem(0)
  await recallHeldSale(cashier, 0)
  expect(inCart()).toEqual(['حليب 2'])
  // The cancelling may finish after the recall has returned, hence the wait.
  await vi.waitFor(async () => expect(await statusOfOrder()).toBe('cancelled'))
})

it('a parked cart whose answer was lost is gone from the server once it is sold', async () => {
  await add(milk, 1)
  const cut = Object.create(cashier) as ApiClient
  cut.insert = async (...row: Parameters<ApiClient['insert']>) => {
    // The row exists from here on, though the till only hears of a broken line.
    await cashier.insert(...row)
    throw new ApiError('انقطع الاتصال', null, 'network')
  }
  const holding = holdCart(cut, cartStore.getState().items)
  clear()
  await holding
  expect(await recallHeldSale(cashier, 0)).toBe(true)
  // The sale carries the held id even though the till was never told that the row was written, and
  // afterwards the list has to be empty.
  await sell(cashier, saleOf([{ product: milk, quantity: 1 }], { held_id: handoffStore.getState().heldId }))
  expect(await heldSalesApi.list(cashier)).toEqual([])
})

it.each([
  [[5, 10], { sets: 2, limiting: { name: 'أول', available: 2 } }],
  [[4, 2], { sets: 2, limiting: { name: 'ثانٍ', available: 2 } }],
])('parts with a stock of %j limit the bundle', async ([first, second], expected) => {
  // A bundle takes 2 of this part and 1 of the next. Stocks of 5 and 10 allow 2 and 10 bundles, so
  // the first part limits. Stocks of 4 and 2 allow 2 each, and on such a tie the later part is
  // named, because limitingPart overwrites its answer with each match. The expiry date does not
  // lower the count; it is reported separately.
  const one = await newProduct(shop, { name: 'أول', stock_qty: first, expiry_date: '2020-01-01' })
  const two = await newProduct(shop, { name: 'ثانٍ', stock_qty: second })
  const bundle_components = [
    { product_id: one.id, qty: 2 },
    { product_id: two.id, qty: 1 },
  ]
  const available = await bundleAvailability(shop.owner, { attrs: { bundle_components } })
  expect(available).toMatchObject({ ...expected, expired: expect.stringContaining('أول') })
  // Three is one more than the 2 sets there are, so the answer is the refusal that names the
  // limiting part.
  expect(available && checkBundleQuantity(available, 3, 'طقم')).toContain(
    `«${expected.limiting.name}» لا يكفي`,
  )
})
