/*
 * Pays real carts through sellCart against a test store, and compares what the till says with
 * drawer, balances and stored rows. A store is opened once for each group of tests, so the drawer
 * keeps growing and tests measure the difference. The page's state lives in global stores:
 * comeToWork resets them and makes a product, ringUp or a handoff fills the cart, and pay opens
 * the form as the page does and sells. The cashier's answers to questions are mocks that say yes
 * unless a test says otherwise.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { Session } from '#src/core/session.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { batchAvailabilityApi } from '#src/domain/catalogue/availability.ts'
import { posProductsApi } from '#src/domain/catalogue/pos-catalogue.ts'
import { posCustomersApi } from '#src/domain/customers/pos-customers.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import {
  handoffStore,
  loadCartHandoff,
  presentHandover,
  takeCompletedSale,
} from '#src/domain/sales/cart-handoff.ts'
import { couponsApi } from '#src/domain/sales/coupons.ts'
import { writeCartHandoff } from '#src/domain/sales/handoff-record.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newPatient, newProduct } from '#tests/harness/till.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { holdCart, loadHeldSales } from '../held/hold-cart.ts'
import { recallHeldSale } from '../held/recall-held.ts'
import { changeDue } from './change-screen.tsx'
import { type CheckoutForm, openingForm } from './checkout-form.ts'
import { readCheckoutRules } from './checkout-rules.ts'
import { receiptOfCheckout } from './receipt-of-checkout.ts'
import { type Checkout, type SoldCheckout, sellCart } from './sell-cart.ts'

/**
 * The drawer is a function, since its sum has to be asked from the server anew after each sale.
 */
type Shop = { store: TestStore; cashier: ApiClient; shiftId: string; drawer: () => Promise<number> }

async function openShop(country: string, settings: Record<string, string> = {}): Promise<Shop> {
  const store = await newStore({ country })
  for (const [key, value] of Object.entries(settings)) await store.owner.insert('settings', { key, value })
  const cashier = await store.as('cashier')
  // Opened with nothing in it, so the expected cash comes from the sales alone.
  const shift = await shiftsApi.open(cashier, randomUUID(), 0)
  const drawer = async () => (await shiftsApi.liveStats(cashier, shift.id)).expected_cash
  return { store, cashier, shiftId: shift.id, drawer }
}

/** What the cashier's page knows of the store. */
async function comeToWork({ store, shiftId }: Shop, country: string, settings: Record<string, string> = {}) {
  // Sets the page's side only. What the server must know too is written by openShop or by the test
  // itself.
  const app = useAppStore.getState()
  app.setCurrency(country === 'SD' ? 'SDG' : 'SAR')
  app.setSettings({ country, tax_rate: '15', ...settings })
  // The server's real shift, for sales made here have to count in its drawer.
  useAppStore.setState({ shift: { id: shiftId, openedAt: '', openingCash: 0 }, profile: null, tenant: null })
  const session = { user: { id: randomUUID(), user_metadata: {} }, claims: {} }
  app.setSession(session as unknown as Session)
  // Goods or a handoff left by the test before would otherwise end up in the next sale.
  cartStore.getState().clear()
  handoffStore.getState().clear()
  return (await newProduct(store, { sell_price: 100, stock_qty: 50 })).id
}

const ask = { confirm: vi.fn(), approval: vi.fn(), serials: vi.fn() }
beforeEach(() => {
  // The reset also drops one-time answers that a test queued but never used.
  for (const question of Object.values(ask)) question.mockReset().mockResolvedValue(true)
})

async function ringUp(cashier: ApiClient, productId: string, quantity = 1): Promise<void> {
  const [product] = await posProductsApi.byIds(cashier, [productId])
  if (!product) throw new Error('no such product')
  // Null means that the line was accepted; anything else is a reason why not.
  expect(cartStore.getState().addItem(product, { qty: quantity })).toBeNull()
  // No rates of their own are known, so the lines take the default of 15 percent.
  cartStore.getState().resolveTaxRates([], 15)
}

/** Null when the cashier answered a question with no. */
async function pay(
  cashier: ApiClient,
  typed: Partial<CheckoutForm>,
  customer: Customer | null = null,
): Promise<SoldCheckout | null> {
  // Read at each payment, so that a setting changed in the middle of a test counts from the next
  // one.
  const rules = readCheckoutRules(useAppStore.getState())
  const opened = openingForm({
    initialMethod: 'cash',
    autoConfirm: false,
    preselectedCustomerId: null,
    handoff: handoffStore.getState(),
    foodOrder: cartStore.getState().foodOrder,
    rules,
  })
  // Stays null unless sellCart reports a sale, which is how a test sees that the payment stopped
  // at a question.
  let sold: SoldCheckout | null = null
  // What the test typed lies over the form that the page would have opened with.
  const form = { ...opened, ...typed }
  const onSold = (sale: SoldCheckout) => {
    sold = sale
  }
  await sellCart({ api: cashier, form, customer, rules, ask, onSold } as Checkout)
  return sold
}

/**
 * For tests in which a refused question would be a mistake: it fails at once instead of handing on
 * null.
 */
async function soldBy(...payment: Parameters<typeof pay>): Promise<SoldCheckout> {
  const sold = await pay(...payment)
  if (!sold) throw new Error('The cashier said no')
  return sold
}

const customerOf = async (cashier: ApiClient, id: string) =>
  (await posCustomersApi.byId(cashier, id)) as Customer

describe('a shop in Riyadh', () => {
  // Given to the server when the shop opens and to the page before each test, as both work with
  // them.
  const settings = { loyalty_enabled: '1', loyalty_redeem_value: '0.5', backdate_sales_enabled: '1' }
  let shop: Shop
  let product: string
  beforeAll(async () => {
    shop = await openShop('SA', settings)
  })
  // Each test starts with a new product at 100 and one piece of it in the cart.
  beforeEach(async () => {
    product = await comeToWork(shop, 'SA', settings)
    await ringUp(shop.cashier, product)
  })

  // One piece at 100, with 15 percent on top: 115.
  it.each([
    ['cash, exactly', {}, { drawer: 115, change: 0, owed: 0 }],
    ['cash with change', { paid: '200.00' }, { drawer: 115, change: 85, owed: 0 }],
    ['cash, in part', { paid: '١٠٠' }, { drawer: 100, change: 0, owed: 15 }],
    ['card', { method: 'card' as const }, { drawer: 0, change: 0, owed: 0 }],
    ['wallet', { method: 'wallet' as const }, { drawer: 0, change: 0, owed: 0 }],
    ['credit', { method: 'credit' as const }, { drawer: 0, change: 0, owed: 115 }],
    ['cash and card', { method: 'split' as const, splitCash: '15' }, { drawer: 15, change: 0, owed: 0 }],
    [
      'more cash than is due',
      { method: 'split' as const, splitCash: '500' },
      { drawer: 115, change: 0, owed: 0 },
    ],
    ['a taxed fee', { fee: '20' }, { drawer: 138, change: 0, owed: 0 }],
  ])('%s: drawer, account and books say what the screen said', async (_way, typed, expected) => {
    const { cashier, store, drawer } = shop
    // A new customer owes nothing, so the balance afterwards is what this sale left. The drawer is
    // shared and needs its sum from before.
    const person = await newCustomer(store)
    const before = await drawer()
    const sold = await soldBy(cashier, typed, await customerOf(cashier, person.id))
    expect(sold.outcome).toMatchObject({ pending: false, warnings: [], customerId: person.id })
    // Of 500 in cash only the 115 due count, with no change to give in a split. A fee is taxed
    // like goods: 120 and 15 percent are 138.
    expect({
      drawer: (await drawer()) - before,
      change: changeDue(sold),
      owed: await person.balance(),
    }).toEqual(expected)
    // The paper must name the same debt as the account.
    expect(receiptOfCheckout(sold, []).onAccount).toBe(expected.owed)
    expect(cartStore.getState().items).toEqual([])
    expect(await faultsInBooks(store.id)).toEqual([])
  })

  it('another party pays its share, and the customer the rest', async () => {
    const { cashier, store, drawer } = shop
    const insurer = await newCustomer(store, { customer_type: 'insurer' })
    const patient = await newPatient(store, insurer)
    const before = await drawer()
    const sold = await soldBy(
      cashier,
      { method: 'credit', creditParty: { partyId: insurer.id, amount: 80 } },
      await customerOf(cashier, patient.id),
    )
    // Of 115 on credit the insurer owes 80 and the patient 35, and no cash moves.
    expect([await insurer.balance(), await patient.balance(), (await drawer()) - before]).toEqual([80, 35, 0])
    expect(receiptOfCheckout(sold, [])).toMatchObject({ total: 115, onAccount: 35, prevBalance: 0 })
    expect(await faultsInBooks(store.id)).toEqual([])
  })

  it('a coupon and points come off, and each counts once', async () => {
    const { cashier, store } = shop
    await store.owner.insert('coupons', { code: 'EID', discount_type: 'percentage', discount_value: 10 })
    const person = await newCustomer(store)
    // Written straight into the database, so the starting points don't depend on an earlier sale.
    await database().platform((db) =>
      db.query(`update store.customers set loyalty_points = 30 where id = $1`, [person.id]),
    )
    // Typed in small letters, though stored in capitals: the code is found all the same. 100 is
    // the sum it is checked against.
    const { coupon } = await couponsApi.validate(cashier, 'eid', 100)
    cartStore.getState().setCoupon(coupon)
    const sold = await soldBy(cashier, { redeemPoints: 20 }, await customerOf(cashier, person.id))
    // 100, less 10 by the coupon and 10 by twenty points, and 15 percent on top.
    expect(sold.outcome).toMatchObject({ total: 92, warnings: [] })
    // Twenty points are spent, and the 92 paid earn 0.92 at one point per hundred.
    expect(await person.points()).toBeCloseTo(30 - 20 + 0.92)
    const [used] = await store.owner.select('coupons', { filters: { code: 'eq.EID' } })
    expect(used).toMatchObject({ used_count: 1 })
  })

  it('what changed while the goods lay in the cart is refused once, and the next press goes through', async () => {
    const { cashier, store } = shop
    await ringUp(cashier, (await newProduct(store)).id, 2)
    const [rate] = (await store.owner.insert('tax_rates', { name: 'مخفضة', rate: 20 })) as { id: string }[]
    // Price and tax rate both change after the product was put in the cart, which still holds 100
    // and 15 percent.
    await store.owner.update('products', { sell_price: 120 }, { id: `eq.${product}` })
    await store.owner.update('products', { tax_rate_id: rate?.id }, { id: `eq.${product}` })
    // The refusal also brings the cart up to date, which is why the same cart can be paid right
    // after it.
    await expect(pay(cashier, {})).rejects.toMatchObject({ code: 'price_changed' })
    const sold = await soldBy(cashier, {})
    // The first product now costs 144 with tax, the two others 23 together, which makes 167.
    expect(sold.outcome).toMatchObject({ total: 120 * 1.2 + 20 * 1.15, warnings: [] })
  })

  it('what is scanned while a payment goes through is the next customer’s', async () => {
    const { cashier, store } = shop
    const buyer = await customerOf(cashier, (await newCustomer(store)).id)
    const next = await newProduct(store)
    // Stands for a scan in the middle of a payment: the mocks below run it while sellCart waits
    // for an answer.
    const scanMeanwhile = async () => ringUp(cashier, next.id)
    const inCart = () => cartStore.getState().items.map(({ productId }) => productId)

    // While the server is asked for the batches nobody has been charged yet: the sum is shown anew.
    cartStore.setState(({ items }) => ({ items: items.map((line) => ({ ...line, trackBatch: true })) }))
    const batches = vi.spyOn(batchAvailabilityApi, 'availability')
    // The answer itself is harmless, one valid piece and none expired; what matters is the piece
    // added before it comes.
    batches.mockImplementationOnce(() => scanMeanwhile().then(() => ({ valid: 1, expired: 0 })))
    // The payment stops without a sale, and both pieces stay in the cart for the cashier to see.
    expect(await pay(cashier, {})).toBeNull()
    expect(inCart()).toEqual([product, next.id])
    batches.mockRestore()

    cartStore.getState().clear()
    await ringUp(cashier, product)
    const balance = vi.spyOn(posCustomersApi, 'byId')
    // This request comes at a point where the sum is settled. The sale keeps its 115, and clearing
    // up afterwards must leave the piece that was added meanwhile.
    balance.mockImplementationOnce(() => scanMeanwhile().then(() => buyer))
    expect((await soldBy(cashier, {}, buyer)).outcome.total).toBe(115)
    expect(inCart()).toEqual([next.id])
    balance.mockRestore()
  })

  it('a back-dated sale stands on its own day, on paper too', async () => {
    const { cashier, store } = shop
    const sold = await soldBy(cashier, { saleDate: '2026-12-20' })
    const [row] = (await store.owner.select('sales', {
      filters: { id: `eq.${sold.outcome.saleId}` },
    })) as { day: string; created_at: string }[]
    expect(row?.day).toBe('2026-12-20')
    // Compared with the stored time, so the paper can't show the moment of printing instead of the
    // chosen day.
    expect(receiptOfCheckout(sold, []).createdAt).toBe(new Date(row?.created_at ?? '').toISOString())
  })

  it('a discount waits for the supervisor, and without a word of theirs nothing is sold', async () => {
    const { cashier, store } = shop
    // Only the first question is answered with no.
    ask.approval.mockResolvedValueOnce(false)
    expect(await pay(cashier, { invoiceDiscount: '10' })).toBeNull()
    expect(ask.approval).toHaveBeenCalledWith(expect.objectContaining({ action: 'pos_invoice_discount' }))
    // A refused approval leaves the cart as it was, ready for another try.
    expect(cartStore.getState().items).toHaveLength(1)
    // The manager's sale takes 10 off before tax: 90 and 15 percent are 103.5.
    expect((await soldBy(await store.as('manager'), { invoiceDiscount: '10' })).outcome.total).toBe(103.5)
  })

  it.each([{ invoiceDiscount: '10%' }, { fee: 'x' }, { paid: '5O' }])(
    'what nobody can read sells nothing: %j',
    async (typed) => {
      // A percentage in the invoice discount, a letter as a fee and the letter O in a sum are
      // refused, not read as zero or as the digits before them.
      await expect(pay(shop.cashier, typed)).rejects.toThrow('غير مقروء')
    },
  )

  it('a limit is a wall, or a question where the store wants it so', async () => {
    const { cashier, store } = shop
    // The sale comes to 115, which is 15 above this limit.
    const person = await newCustomer(store, { credit_limit: 100 })
    const buyer = await customerOf(cashier, person.id)
    const typed = { method: 'credit' as const }
    await expect(pay(cashier, typed, buyer)).rejects.toThrow('تجاوز سقف الدين')
    // Both sides check the limit, so the new mode goes to the server and to the page.
    await store.owner.insert('settings', { key: 'credit_limit_mode', value: 'warn' })
    useAppStore.getState().patchSetting('credit_limit_mode', 'warn')
    // The first question gets a no and nothing is sold; the next payment falls back to the usual
    // yes, and the whole 115 is owed.
    ask.confirm.mockResolvedValueOnce(false)
    expect(await pay(cashier, typed, buyer)).toBeNull()
    await soldBy(cashier, typed, buyer)
    expect(await person.balance()).toBe(115)
  })

  it('a lost answer is no second sale: the same cart again hears the first one', async () => {
    const { cashier, store } = shop
    const rpc = vi.spyOn(cashier, 'rpc')
    // The inner call finds the one-time mock used up and reaches the server. So the sale is booked
    // there, and only its answer gets lost.
    rpc.mockImplementationOnce(async (...call) => {
      await cashier.rpc(...call)
      throw new TypeError('The connection broke off')
    })
    await expect(pay(cashier, {})).rejects.toThrow('قد تكون سُجّلت')
    // The cart keeps its id after the failure, and by that id the server knows the sale again.
    const { saleId } = cartStore.getState()
    // With two pieces the cart is no longer what was booked. The message has to tell the cashier
    // what the stored sale was, instead of passing it off as this one.
    cartStore.getState().updateQty(0, 2)
    await expect(pay(cashier, {})).rejects.toThrow(/بمبلغ 115\.00 نقداً: 1 × .* وتغيّرت بعد ذلك/)
    // Back to the booked quantity, the same cart is answered with the first sale, marked as a
    // duplicate.
    cartStore.getState().updateQty(0, 1)
    const sold = await soldBy(cashier, {})
    rpc.mockRestore()
    expect(sold.outcome).toMatchObject({ saleId, duplicate: true })
    const filters = { id: `eq.${saleId}` }
    // However often it was sent, one row is stored.
    expect(await store.owner.select('sales', { filters })).toHaveLength(1)
  })
})

describe('a shop in Khartoum', () => {
  let shop: Shop
  beforeAll(async () => {
    shop = await openShop('SD')
  })

  it.each([
    ['a transfer', { method: 'bankak' as const, transferDigits: '٤٣٢١' }, 0],
    ['cash and a transfer', { method: 'split' as const, splitCash: '15', transferDigits: '4321' }, 15],
  ])('%s waits to be found on the account; only its cash counts', async (_way, typed, cash) => {
    const { cashier, drawer } = shop
    // The argument is worked out first: comeToWork empties the cart before ringUp adds the piece.
    await ringUp(cashier, await comeToWork(shop, 'SD'))
    const before = await drawer()
    // Two digits aren't enough to find a transfer, and the refusal leaves the cart to be paid
    // below.
    await expect(pay(cashier, { ...typed, transferDigits: '43' })).rejects.toThrow('آخر 4 أرقام')
    const sold = await soldBy(cashier, typed)
    // Digits typed in Arabic script are stored as Latin ones.
    expect(sold.outcome).toMatchObject({ reconciliationPending: true, trxLast4: '4321' })
    expect((await drawer()) - before).toBe(cash)
    const row = await database().platform(
      (db) => db.row`
        select amount, trx_last4 from store.transfer_reconciliations where sale_id = ${sold.outcome.saleId}`,
    )
    // Only the part that went through the bank waits there: 115 for a transfer alone, 100 when 15
    // were paid in cash.
    expect(row).toMatchObject({ amount: 115 - cash, trx_last4: '4321' })
  })

  it('needs no digits when all of it was cash', async () => {
    const { cashier } = shop
    await ringUp(cashier, await comeToWork(shop, 'SD'))
    // 200 in cash is more than the 115 due, so nothing is left for a transfer.
    const sold = await soldBy(cashier, { method: 'split', splitCash: '200' })
    expect(sold.outcome.reconciliationPending).toBe(false)
  })
})

describe('a cart that a document has handed over', () => {
  let shop: Shop
  beforeAll(async () => {
    shop = await openShop('SA')
  })
  // The handoff travels in session storage; a new one for each test keeps an old record from being
  // loaded again.
  beforeEach(() => vi.stubGlobal('sessionStorage', new MemoryStorage()))

  /** A ticket with one piece at 60 of what costs 100 by now. */
  async function newTicket(product_id: string) {
    const { store } = shop
    const [ticket] = await store.owner.insert('repair_orders', { ticket_number: 'RPR-1', device: 'هاتف' })
    const id = String((ticket as { id: string }).id)
    // Cheaper than the product's own 100, so the totals show which price was used.
    const line = { repair_id: id, product_id, product_name: 'شاشة', qty: 1, unit_price: 60 }
    await store.owner.insert('repair_order_items', line)
    return id
  }
  async function handOver(refId: string, productId: string): Promise<void> {
    const items = [{ productId, productName: 'شاشة', unitPrice: 60 }]
    // Written as the document's page would do it and then loaded as the till does. Lines that lie
    // in the cart already would be parked by the callback.
    writeCartHandoff({ source: 'repair', refId, refLabel: 'RPR-1', noted: { repair: { refId } }, items })
    await loadCartHandoff(shop.cashier, (lines) => void holdCart(shop.cashier, lines))
    cartStore.getState().resolveTaxRates([], 15)
  }
  const ticketOf = async (id: string) =>
    (await shop.store.owner.select('repair_orders', { filters: { id: `eq.${id}` } }))[0]

  it('belongs to it through parking and more goods, and pays it', async () => {
    const { cashier } = shop
    const product = await comeToWork(shop, 'SA')
    const ticket = await newTicket(product)
    await handOver(ticket, product)
    const holding = holdCart(cashier, cartStore.getState().items)
    // Emptied while the parking is still under way: the parked sale must keep its document even
    // so.
    cartStore.getState().clear()
    await holding
    // The document left together with its cart, so the next customer's goods don't belong to it.
    expect(handoffStore.getState()).toMatchObject({ origin: null, noted: {} })
    await ringUp(cashier, product)
    // From the server, as another till would have it.
    heldSalesStore.getState().setHeld([])
    await loadHeldSales(cashier)
    await recallHeldSale(cashier, 0)
    // Recalling the parked sale brings the tie to the ticket back.
    expect(handoffStore.getState()).toMatchObject({ origin: { refId: ticket }, noted: { repair: {} } })
    await ringUp(cashier, product, 2)
    const { outcome } = await soldBy(cashier, {})
    // One piece at the ticket's 60 and two at 100 are 260, with tax 299. The piece rung up in
    // between isn't part of it.
    expect(outcome).toMatchObject({ total: 299, warnings: [] })
    expect(await ticketOf(ticket)).toMatchObject({ status: 'delivered', sale_id: outcome.saleId })
    // The ticket's page can pick up the finished sale by its id, and no handover is left for the
    // next cart.
    expect(takeCompletedSale(outcome.saleId, 'repair')).toMatchObject({ refId: ticket })
    expect(presentHandover()).toBeUndefined()
  })

  it('loses a document that was sold elsewhere, if the cashier likes, and sells the rest', async () => {
    const { cashier } = shop
    const product = await comeToWork(shop, 'SA')
    const ticket = await newTicket(product)
    await handOver(ticket, product)
    const first = await soldBy(cashier, {})
    // The ticket is paid by now, but its page hands it over a second time.
    await handOver(ticket, product)
    await ringUp(cashier, product)
    // The cashier says yes to dropping the document, yet this press sells nothing: the cart has
    // changed.
    expect(await pay(cashier, {})).toBeNull()
    const body = expect.stringContaining(`RPR-1 بالفاتورة ${first.outcome.invoiceNumber}`)
    expect(ask.confirm).toHaveBeenCalledWith(expect.objectContaining({ body }))
    // Only the piece added at the till is left, 100 and tax. The ticket's 60 isn't charged twice.
    expect((await soldBy(cashier, {})).outcome.total).toBe(115)
  })
})
