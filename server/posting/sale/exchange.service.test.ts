/*
 * Checks, against a real test store, that goods can be swapped by a refund followed by a new sale,
 * and that repair tickets, deposits, prescriptions, the drug register and the books still agree
 * afterwards. One store, one cashier and one product are set up once and shared, so what a test
 * leaves behind stays there for the next. A ticket is sold with a deposit first, and its sale then
 * goes into the exchange helper, which refunds, works out the settlement and sells. Results are
 * read back as the owner or the cashier, and each test ends by asking for faults in the books.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { settleExchange } from '#src/domain/sales/refund-plan.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Row = Record<string, unknown> & { id: string }

let shop: TestStore
let cashier: ApiClient
/** At 100, or 115 with tax. */
let screen: TestProduct

beforeAll(async () => {
  shop = await newStore({ type: 'pharmacy' })
  // The same cashier refunds and sells, because `payExchange` takes up a refund only for the user
  // who made it, and only once.
  cashier = await shop.as('cashier', { pos: true, refunds: true, repairs: true })
  screen = await newProduct(shop, { name: 'شاشة', sell_price: 100 })
})

const add = async (table: string, row: object) => (await shop.owner.insert(table, row))[0] as Row
/**
 * The cast hides a missing row: an unknown id gives undefined here.
 */
const read = async (table: string, id: string) =>
  (await shop.owner.select(table, { filters: { id: `eq.${id}` } }))[0] as Row

type Refund = { id: string; total: number; cash: number; off_debt: number; deposit: number }

/** As the dialog does it: a refund that says what it is for, and then the sale of the new goods. */
async function exchange(
  { id: saleId, buyer }: { id: string; buyer?: string },
  back: number,
  taken: TestProduct[],
  header: object = {},
  returned: TestProduct = screen,
) {
  // The refund goes first, since the sale has to carry its id.
  const refund = (await cashier.rpc('post_refund', {
    p_refund: { id: randomUUID(), sale_id: saleId, reason: 'استبدال' },
    p_items: [{ product_id: returned.id, quantity: back }],
  })) as Refund
  const goods = taken.map((product) => ({ product, quantity: 1 }))
  const sale = saleOf(goods, { exchange_refund_id: refund.id, ...header })
  // The refund's `off_debt` is handed on as `offDebt`, the name that `settleExchange` reads.
  const { deposit, toCustomer } = settleExchange({ ...refund, offDebt: refund.off_debt }, sale.p_sale.total)
  // With no deposit this is false, and spreading false adds nothing, so `buyer` matters only where
  // a deposit came back. Otherwise the deposit's share is booked on the customer's account and
  // `paid` is the rest.
  const ofDeposit = deposit > 0 && {
    customer_id: buyer,
    credit_party_id: buyer,
    credit_party_amount: deposit,
    paid: sale.p_sale.total - deposit,
  }
  const sold = await sell(cashier, { ...sale, p_sale: { ...sale.p_sale, ...ofDeposit } })
  return { ...sold, toCustomer }
}

/**
 * The payment names the ticket as its document, so ticket and line are there before it. Two
 * screens come to 230 with tax: a deposit of 50 leaves 180 to pay, and an amount above 230 would
 * make `paid` negative.
 */
async function ticketWithDeposit(amount: number, row: object = {}) {
  const customer = await newCustomer(shop)
  const ticket = await add('repair_orders', {
    ticket_number: randomUUID().slice(0, 8),
    device: 'هاتف',
    customer_id: customer.id,
    ...row,
  })
  const line = { product_id: screen.id, product_name: screen.name, qty: 2, unit_price: 100 }
  await add('repair_order_items', { ...line, repair_id: ticket.id })
  const p_payment = {
    id: randomUUID(),
    customer_id: customer.id,
    amount,
    type: 'deposit' as const,
    document: { kind: 'repair', id: ticket.id },
  }
  await cashier.rpc('post_customer_payment', { p_payment })
  const sale = saleOf([{ product: screen, quantity: 2 }], {
    source_document: { kind: 'repair', id: ticket.id },
    customer_id: customer.id,
    credit_party_id: customer.id,
    credit_party_amount: amount,
    paid: 230 - amount,
  })
  const sold = { ...(await sell(cashier, sale)), buyer: customer.id }
  return { customer, ticket, sold }
}

describe('the sale of the new goods', () => {
  it('takes the place of the one before: its ticket stays delivered until the new goods come back too', async () => {
    // An id of its own lets the report's row be found among those of other tickets in the shared
    // store.
    const technician_user_id = randomUUID()
    const { customer, ticket, sold } = await ticketWithDeposit(50, { technician_user_id })
    const revenue = async () => {
      const report = (await shop.owner.rpc('report_repairs', {})) as { by_technician: Row[] }
      return report.by_technician.find((row) => row.technician_user_id === technician_user_id)?.revenue
    }
    const { delivered_at } = await read('repair_orders', ticket.id)
    const state = () => read('repair_orders', ticket.id)
    // One screen at first: the other is still with the customer.
    const first = await exchange(sold, 1, [screen])
    expect(await state()).toMatchObject({ status: 'delivered', sale_id: sold.id })
    // Now the second of the two screens is back as well, so nothing of the first sale is left with
    // the customer.
    const second = await exchange(sold, 1, [await newProduct(shop, { sell_price: 100 })])
    expect(await state()).toMatchObject({ status: 'delivered', delivered_at })
    // Revenue is without tax: two screens at 100.
    expect(await revenue()).toBe(200)
    const again = saleOf([{ product: screen, quantity: 2 }], {
      source_document: { kind: 'repair', id: ticket.id },
    })
    await expect(sell(cashier, again)).rejects.toMatchObject({ code: 'document_paid' })
    // With the second sale void, the ticket falls back on the first exchange, whose one screen is
    // still out.
    await shop.owner.rpc('void_sale', { p_sale_id: second.id })
    expect(await state()).toMatchObject({ status: 'delivered', sale_id: first.id })
    const back = { p_refund: { sale_id: first.id }, p_items: [{ product_id: screen.id, quantity: 1 }] }
    await cashier.rpc('post_refund', back)
    expect(await state()).toMatchObject({ status: 'ready', sale_id: null, delivered_at: null })
    expect(await revenue()).toBe(0)
    // A negative balance is the customer's credit: the whole deposit of 50 stands again and is
    // free for the ticket.
    expect(await customer.balance()).toBe(-50)
    expect(await cashier.rpc('deposit_left', { p_document_id: ticket.id })).toBe(50)
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('is sold by the same prescription, for the same people', async () => {
    await shop.owner.insert('settings', { key: 'require_rx', value: '1' }, { upsert: true })
    const drug = await newProduct(shop, { attrs: { rx_required: true, controlled: true }, sell_price: 100 })
    const items = [{ product_id: drug.id, product_name: drug.name, qty: 1 }]
    const rx = await add('prescriptions', { patient_name: 'سالم', doctor_name: 'ريم', items })
    const [person] = (await shop.owner.select('staff', { filters: { role: 'eq.cashier' } })) as Row[]
    const meta = { prescription_id: rx.id, rep_user_id: person?.user_id, patient_name: 'سالم' }
    const sold = await sell(cashier, saleOf([{ product: drug, quantity: 1 }], { meta }))
    expect(await cashier.rpc('refundable_sale', { p_sale_id: sold.id })).toMatchObject({
      has_prescription: true,
    })
    // The empty header sends no prescription; `payExchange` carries it over from the meta of the
    // refunded sale.
    const taken = await exchange(sold, 1, [drug], {}, drug)
    expect(await read('prescriptions', rx.id)).toMatchObject({ status: 'dispensed', sale_id: taken.id })
    // This reads the register of the whole store, so a controlled drug sold by another test before
    // this one would add rows here.
    const register = (await shop.owner.rpc('controlled_drug_register', {})) as Row[]
    expect(register.map((row) => [row.rx_number, row.quantity])).toEqual([
      [rx.rx_number, 1],
      [rx.rx_number, -1],
      [rx.rx_number, 1],
    ])
    expect(await faultsInBooks(shop.id)).toEqual([])
  })
})

it('what comes back of a deposit pays for the new goods', async () => {
  const { customer, sold } = await ticketWithDeposit(50)
  const other = await newProduct(shop, { sell_price: 100 })
  // 230 comes back and two products at 115 take all of it, deposit included.
  expect(await exchange(sold, 2, [screen, other])).toMatchObject({ toCustomer: 0 })
  expect(await customer.balance()).toBe(0)
  const cheap = await ticketWithDeposit(50)
  // The new goods cost 23 with tax and are paid from the deposit of 50. The 180 paid in cash goes
  // back, and 27 stays as credit.
  expect(await exchange(cheap.sold, 2, [await newProduct(shop, { sell_price: 20 })])).toMatchObject({
    toCustomer: 180,
  })
  expect(await cheap.customer.balance()).toBe(-27)
  expect(await faultsInBooks(shop.id)).toEqual([])
})
