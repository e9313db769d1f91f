/*
 * Runs purchasing from order to payment and return through the API objects, and checks what the
 * server then holds in stock, costs, batches, serials, balances and journal entries. Before a test
 * starts, `beforeEach` puts a new store and one supplier into `shop` and `supplier`, which the
 * helpers read when they are called. The usual path is `order`, which creates an order and reads
 * its items back, then `receive` with the ids of those items, then `productOf`, `owed` or `read`
 * to look at the result. Idempotency keys decide whether a second call is a repeat or a new
 * request.
 */
import { randomUUID } from 'node:crypto'
import { beforeEach, describe, expect, it } from 'vitest'
import { addDays, allDatesRange } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { faultsInBooks, lockUntil } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'
import { productsApi } from '../catalogue/products.ts'
import { type PurchaseOrderItemInput, purchaseOrdersApi, type ReceiveLine } from './purchase-orders.ts'
import { supplierReturnsApi } from './supplier-returns.ts'
import { fetchSupplierStatement, type Supplier, supplierPaymentsApi, suppliersApi } from './suppliers.ts'

/**
 * Reassigned before each test, so a helper must read these inside its body or as a default
 * argument, never copy them at module level.
 */
let shop: TestStore
let supplier: Supplier

beforeEach(async () => {
  shop = await newStore({ type: 'grocery' })
  const nobody = { phone: null, email: null, address: null, notes: null }
  supplier = await suppliersApi.create(shop.owner, { name: 'مؤسسة النخيل', ...nobody })
})

/**
 * One order line without free pieces or a batch. `more` is spread last, so whatever it names
 * replaces these defaults.
 */
const line = (
  product: TestProduct,
  quantity: number,
  unit_price: number,
  more: Partial<PurchaseOrderItemInput> = {},
): PurchaseOrderItemInput => ({
  product_id: product.id,
  product_name: product.name,
  quantity,
  unit_price,
  free_qty: 0,
  batch_number: null,
  ...more,
})

/**
 * Creating answers with only an id and a number, while receipts name the item ids, so the items
 * are read back here. They come in order of creation, and the tests pick them by position. The
 * default supplier is looked up at call time, after `beforeEach` has made it; an explicit null
 * orders from nobody.
 */
async function order(
  items: PurchaseOrderItemInput[],
  taxAmount = 0,
  supplierId: string | null = supplier.id,
) {
  const input = { supplierId, notes: null, taxAmount, taxInclusive: false, items }
  const { id } = await purchaseOrdersApi.create(shop.owner, input)
  return { id, items: await purchaseOrdersApi.items(shop.owner, id) }
}

/**
 * Each call gets a fresh key unless one is passed, so two plain calls are two separate receipts
 * and a retry has to hand over the first key. The tax defaults to 0 and isn't taken from the
 * order: a test with tax must repeat it on each receipt.
 */
const receive = (
  orderId: string,
  lines: ReceiveLine[],
  tax: { taxAmount?: number; taxInclusive?: boolean } = {},
  key: string = randomUUID(),
) => purchaseOrdersApi.receive(shop.owner, { orderId, lines, taxAmount: 0, taxInclusive: false, ...tax }, key)

/**
 * Rows are cast and not validated: `Row` is only what the test expects to find.
 */
const read = async <Row>(table: string, filters: Record<string, string>, order?: string) =>
  (await shop.owner.select(table, { filters, ...(order && { order }) })) as Row[]
const productOf = async ({ id }: TestProduct) =>
  (await read<{ stock_qty: number; cost_price: number }>('products', { id: `eq.${id}` }))[0]
/**
 * Fetched anew at each call; the `supplier` variable keeps the balance from when he was created.
 */
const owed = async () => (await suppliersApi.get(shop.owner, supplier.id))?.balance

describe('an order', () => {
  it('comes in parts, with free pieces, batches and serials, and is owed for as it comes', async () => {
    const milk = await newProduct(shop, { stock_qty: 10, cost_price: 4, track_batch: true })
    const phone = await newProduct(shop, { stock_qty: 0, cost_price: 0, track_serial: true })
    const gift = await newProduct(shop, { stock_qty: 0, cost_price: 0 })
    const { id, items } = await order(
      [line(milk, 20, 5, { free_qty: 4 }), line(phone, 2, 100), line(gift, 0, 0, { free_qty: 3 })],
      45,
    )
    // The gift line is left out on purpose: no receipt below names it, and its free pieces come in
    // all the same.
    const [milkLine, phoneLine] = items.map((item) => item.id) as [string, string]
    const tax = { taxAmount: 45 }
    const batch = { batch_number: 'M1', expiry_date: '2030-01-31' }
    // 5 of 20 pieces of milk, so the order stays open as partial.
    expect(await receive(id, [{ item_id: milkLine, qty: 5, ...batch }], tax)).toEqual({ status: 'partial' })
    expect(await productOf(gift)).toMatchObject({ stock_qty: 3, cost_price: 0 })
    // 5 at 5 is 25. The order's goods are worth 20 × 5 + 2 × 100 = 300, so this part bears 25/300
    // of the tax of 45, which is 3.75.
    expect(await owed()).toBe(28.75)

    const rest = [
      { item_id: milkLine, qty: 15, batch_number: 'M2' },
      { item_id: phoneLine, qty: 2, serials: ['A1', 'A2'] },
    ]
    expect(await receive(id, rest, tax)).toEqual({ status: 'received' })
    // With everything in, the whole 300 and the whole tax of 45 are owed, with nothing lost by
    // splitting it over two receipts.
    expect(await owed()).toBe(345)
    // 10 at 4, 20 at 5 and 4 for nothing.
    expect(await productOf(milk)).toMatchObject({ stock_qty: 34, cost_price: 4.1176 })
    expect(await productOf(phone)).toMatchObject({ stock_qty: 2, cost_price: 100 })
    // The 4 free pieces went into the batch that completed the line: 15 + 4 = 19 in M2, while M1
    // holds just the 5 that were paid for.
    expect(await read('product_batches', { product_id: `eq.${milk.id}` }, 'batch_number')).toMatchObject([
      { batch_number: 'M1', qty: 5, expiry_date: '2030-01-31', purchase_order_id: id },
      { batch_number: 'M2', qty: 19 },
    ])
    expect(
      await read('serial_numbers', { product_id: `eq.${phone.id}`, status: 'eq.in_stock' }),
    ).toHaveLength(2)
    // The delete matches pending orders alone. This one is received and still found afterwards, so
    // the answer is 0 and not the 1 for an order that is already gone.
    expect(await purchaseOrdersApi.remove(shop.owner, id)).toBe(0)
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('fills one batch from several lines, which empties as its goods are sold, tracked or not', async () => {
    const tea = await newProduct(shop, { stock_qty: 0 })
    const { id, items } = await order([line(tea, 12, 5), line(tea, 0, 0, { free_qty: 2 })])
    // Unlike the gift above, the free line is named here with `qty` 0, because that is how its
    // pieces get their batch number.
    const [bought, free] = items.map((item) => item.id) as [string, string]
    const batch_number = 'T1'
    await receive(id, [
      { item_id: bought, qty: 12, batch_number, expiry_date: '2040-01-31' },
      { item_id: free, qty: 0, batch_number },
    ])
    await sell(shop.owner, saleOf([{ product: tea, quantity: 4 }]))
    // 12 bought and 2 free make 14 in T1, less 4 sold. The product isn't batch tracked, yet its
    // batch shrinks with the sale. The second line brought no expiry date and leaves the first
    // one's in place.
    expect(await read('product_batches', { product_id: `eq.${tea.id}` })).toMatchObject([
      { qty: 10, expiry_date: '2040-01-31', cost_price: 5 },
    ])
  })

  it('takes a defective piece back under its number, and no other number twice', async () => {
    const phone = await newProduct(shop, { stock_qty: 0, track_serial: true })
    // Each arrival has an order of its own, sized to its serials, so a refusal comes from the
    // numbers and not from a closed order.
    const arrive = async (...serials: string[]) => {
      const { id, items } = await order([line(phone, serials.length, 100)])
      return receive(id, [{ item_id: items[0]?.id ?? '', qty: serials.length, serials }])
    }
    await arrive('A1', 'A2')
    await shop.owner.update('serial_numbers', { status: 'defective' }, { serial: 'eq.A1' })
    // The pattern ends at A2: only the number still in stock is complained of, as the defective A1
    // may return. The refusal covers the whole arrival, so A1 has to be sent again.
    await expect(arrive('A1', 'A2')).rejects.toThrow(/مسبقاً: A2$/)
    await arrive('A1')
    expect(await read('serial_numbers', { status: 'eq.in_stock' })).toHaveLength(2)
  })

  it('that comes on a closed day counts on the next open one, in the reports as in the ledger', async () => {
    const tea = await newProduct(shop, { stock_qty: 0 })
    // Days are counted from the real clock, so the lock reaches up to today and the next open day
    // is tomorrow.
    const day = (offset: number) => todayIso(addDays(new Date(), offset))
    await lockUntil(shop.id, day(0))
    const { id, items } = await order([line(tea, 10, 6)])
    await receive(id, [{ item_id: items[0]?.id ?? '', qty: 10 }])
    // A second kind of posting on the closed day, to show that the shift isn't peculiar to
    // receipts. It accounts for the other of the two entries expected below.
    const damage = { product_id: tea.id, type: 'damage' as const, quantity: 1 }
    await shop.owner.rpc('post_stock_adjustment', { p_adj: damage })
    const bought = async (on: string) =>
      shop.owner.rpc('dashboard_summary', { p_from: on, p_to: on }) as Promise<{ today_purchases: number }>
    expect(await bought(day(0))).toMatchObject({ today_purchases: 0 })
    // 10 at 6, reported on the day to which the entry was moved.
    expect(await bought(day(1))).toMatchObject({ today_purchases: 60 })
    const entries = await read('journal_entries', { posting_date: `eq.${day(1)}` })
    expect(entries).toHaveLength(2)
  })

  it('that nobody is named for is owed to nobody, and its tax may be what the bill says', async () => {
    const tea = await newProduct(shop, { stock_qty: 0 })
    const { id, items } = await order([line(tea, 10, 11.5)], 17.25, null)
    // The order was written with 17.25 of tax on top; the bill says 15 within the prices. The
    // receipt's word wins.
    await receive(id, [{ item_id: items[0]?.id ?? '', qty: 10 }], { taxAmount: 15, taxInclusive: true })
    // 10 × 11.5 is 115 and already holds the 15, so nothing is added. Without the tax 100 remains,
    // which makes the cost 10 a piece.
    expect(await purchaseOrdersApi.get(shop.owner, id)).toMatchObject({
      total: 115,
      tax_amount: 15,
      supplier_name: null,
    })
    expect(await productOf(tea)).toMatchObject({ cost_price: 10 })
    const [payable] = await read<object>('journal_entry_lines', { account_code: 'eq.2101' })
    expect(payable).toMatchObject({ credit: 115, party_id: null })
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('is received once, however often it is sent and by whomever', async () => {
    const tea = await newProduct(shop, { stock_qty: 0 })
    const { id, items } = await order([line(tea, 10, 6)])
    const lines = [{ item_id: items[0]?.id ?? '', qty: 10 }]
    const key = randomUUID()
    const first = await receive(id, lines, {}, key)
    // The same key gets the first answer again, and the goods aren't counted twice.
    expect(await receive(id, lines, {}, key)).toEqual(first)
    // A new key is a new request, and by now the order is closed.
    await expect(receive(id, lines)).rejects.toMatchObject({ status: 409, code: 'order_closed' })
    expect(await productOf(tea)).toMatchObject({ stock_qty: 10 })
    expect(await owed()).toBe(60)

    const second = await order([line(tea, 10, 6)])
    // Two receipts of 6 for 10 ordered pieces, sent at once under different keys. Either fits
    // alone but not both, so exactly one may succeed, whichever it is.
    const both = await Promise.allSettled(
      [1, 2].map(() => receive(second.id, [{ item_id: second.items[0]?.id ?? '', qty: 6 }])),
    )
    expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])

    const third = await order([line(tea, 10, 6)])
    // 5 more would still fit into 10. The second attempt fails because it claims that 0 had been
    // received when 5 already were.
    const half = [{ item_id: third.items[0]?.id ?? '', qty: 5, received_qty: 0 }]
    await receive(third.id, half)
    await expect(receive(third.id, half)).rejects.toMatchObject({ code: 'received_meanwhile' })
  })

  it.each([
    ['a tracked product without its batch', { track_batch: true }, {}, /رقم الدفعة مطلوب/],
    ['a serial number that is known', { track_serial: true }, { serials: ['B1', 'B1'] }, /مسبقاً: B1/],
  ])('is refused with %s, and nothing has come in', async (_case, product, more, reason) => {
    const tracked = await newProduct(shop, { stock_qty: 0, ...product })
    const { id, items } = await order([line(tracked, 2, 6)])
    const lines = [{ item_id: items[0]?.id ?? '', qty: 2, ...more }]
    await expect(receive(id, lines)).rejects.toMatchObject({ message: expect.stringMatching(reason) })
    // A refused receipt leaves no half behind: neither stock nor the order's status has moved.
    expect(await productOf(tracked)).toMatchObject({ stock_qty: 0 })
    expect(await purchaseOrdersApi.get(shop.owner, id)).toMatchObject({ status: 'pending' })
  })

  it('names the product that was deleted while its lines were written', async () => {
    // Both lines are built from products as the test knew them, so the order still carries the
    // rice after its removal.
    const [tea, rice] = [await newProduct(shop, { stock_qty: 0 }), await newProduct(shop, { stock_qty: 0 })]
    await productsApi.remove(shop.owner, rice.id)
    await expect(order([line(tea, 1, 6), line(rice, 1, 6)])).rejects.toThrow(rice.name)
  })

  it('of oversold goods corrects what the sold ones had cost', async () => {
    const tea = await newProduct(shop, { stock_qty: 0, cost_price: 6 })
    // Sold from an empty shelf, which leaves the stock at −3 with a cost of 6 each.
    await sell(shop.owner, saleOf([{ product: tea, quantity: 3 }], { offline_synced: true }))
    const { id, items } = await order([line(tea, 10, 8)])
    await receive(id, [{ item_id: items[0]?.id ?? '', qty: 10 }])
    // −3 + 10 = 7 left, all from the new delivery, so they cost 8. Averaging over the negative
    // stock would give (−18 + 80) / 7, about 8.86.
    expect(await productOf(tea)).toMatchObject({ stock_qty: 7, cost_price: 8 })
    expect(await faultsInBooks(shop.id)).toEqual([])
  })
})

describe('a supplier', () => {
  /** Owes him 60. */
  async function buyTea() {
    const tea = await newProduct(shop, { stock_qty: 0 })
    const { id, items } = await order([line(tea, 10, 6)])
    await receive(id, [{ item_id: items[0]?.id ?? '', qty: 10 }])
    return tea
  }
  const pay = (amount: number, key: string = randomUUID()) =>
    supplierPaymentsApi.record(
      shop.owner,
      { supplierId: supplier.id, amount, paymentMethod: 'cash', notes: null },
      key,
    )

  it('is paid up to what he gets, once, and his statement ends at his balance', async () => {
    await buyTea()
    // One hundredth above the balance of 60 is already too much.
    await expect(pay(60.01)).rejects.toMatchObject({ message: 'المبلغ يزيد عن الرصيد المستحق' })
    await expect(suppliersApi.remove(shop.owner, supplier.id)).rejects.toThrow(/عليه رصيد/)
    const key = randomUUID()
    const paid = await pay(20, key)
    expect(paid).toMatchObject({ balance_after: 40, entry_number: expect.stringMatching(/^JE-/) })
    expect(await pay(20, key)).toEqual(paid)
    // 40 is left and both ask for all of it under different keys, so one must fail or the balance
    // would go below zero.
    const twice = await Promise.allSettled([pay(40), pay(40)])
    expect(twice.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
    const statement = await fetchSupplierStatement(shop.owner, supplier.id)
    // The purchase stands in debit and the payments in credit: 60 − 20 − 40 = 0, the balance
    // checked next.
    expect(statement.map(({ debit, credit }) => [debit, credit])).toEqual([
      [60, 0],
      [0, 20],
      [0, 40],
    ])
    expect(await owed()).toBe(0)
    const [bought] = await purchaseOrdersApi.list(shop.owner, { status: 'received', date: allDatesRange })
    // Payments to the supplier also show up as paid on his order.
    expect(bought).toMatchObject({ total: 60, paid: 60 })
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('is there once, as he was last written, when he is sent again after a lost answer', async () => {
    const known = { name: 'الوادي', phone: null, email: null, address: null, notes: null }
    const id = randomUUID()
    await suppliersApi.create(shop.owner, known, id)
    const again = { ...known, phone: '0551112223' }
    expect(await suppliersApi.create(shop.owner, again, id)).toMatchObject({ id, ...again })
    // The one from `beforeEach` and this one; sending the same id again updated the row and added
    // none.
    expect(await suppliersApi.all(shop.owner)).toHaveLength(2)
  })

  it('takes goods back at his price, which leaves the average alone', async () => {
    const tea = await buyTea()
    // 4 × 5.75 is 23, with the tax of 3 inside it, so the goods alone come to 20, or 5 each,
    // against an average cost of 6.
    const items = [{ product_id: tea.id, product_name: tea.name, quantity: 4, unit_price: 5.75 }]
    const request = { supplierId: supplier.id, notes: null, taxAmount: 3, items }
    const key = randomUUID()
    const made = await supplierReturnsApi.create(shop.owner, request, key)
    expect(made).toMatchObject({ total: 23 })
    expect(await supplierReturnsApi.create(shop.owner, request, key)).toEqual(made)
    expect(await productOf(tea)).toMatchObject({ stock_qty: 6, cost_price: 6 })
    // 60 − 23: the balance falls by the total with its tax.
    expect(await owed()).toBe(37)
    const listed = await supplierReturnsApi.list(shop.owner, { search: 'النخيل', date: allDatesRange })
    expect(listed).toMatchObject([{ total: 23, user_name: 'المالك', supplier_name: 'مؤسسة النخيل' }])
    // Only 6 are left after the first return, so 7 is refused. No key is sent, which keeps this
    // from being taken for a repeat. The cast is there for the type checker alone.
    await expect(
      supplierReturnsApi.create(shop.owner, { ...request, items: [{ ...items[0], quantity: 7 } as never] }),
    ).rejects.toMatchObject({ code: 'out_of_stock' })
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('is nobody’s business who may not buy', async () => {
    const cashier = await shop.as('cashier')
    const payment = { supplierId: supplier.id, amount: 1, paymentMethod: 'cash' as const, notes: null }
    // Kept as functions so that each request starts inside its own `expect`.
    for (const call of [
      () => suppliersApi.all(cashier),
      () => fetchSupplierStatement(cashier, supplier.id),
      () => supplierPaymentsApi.record(cashier, payment),
    ]) {
      await expect(call()).rejects.toMatchObject({ status: 403 })
    }
  })
})
