/*
 * Takes repair tickets of one test store through billing, refund, void and deletion, acting
 * through the API as a cashier and as the owner. The tests share that store, its cashier and its
 * two products, so tickets pile up from one test to the next. The first two read totals of the
 * whole store and so rely on their place in the order. Tax is 15% on top: two screens at 100 make
 * 230.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Row = Record<string, unknown> & { id: string }

let shop: TestStore
let cashier: ApiClient
let screen: TestProduct
let cable: TestProduct

beforeAll(async () => {
  shop = await newStore({ country: 'SD' })
  cashier = await shop.as('cashier')
  screen = await newProduct(shop, { name: 'شاشة', sell_price: 100 })
  cable = await newProduct(shop, { name: 'كيبل', sell_price: 7 })
})

const add = async (table: string, row: object) => (await cashier.insert(table, row))[0] as Row
const read = async (table: string, id: string) =>
  (await shop.owner.select(table, { filters: { id: `eq.${id}` } }))[0] as Row

/**
 * A ticket starts with two screens at 100, the 200 before tax that the tests count on. `row` is
 * spread last, so it can replace the number or the device; the screens can only be deleted
 * afterwards.
 */
async function newTicket(row: object = {}) {
  const ticket = await add('repair_orders', { ticket_number: randomUUID(), device: 'هاتف', ...row })
  const line = { product_id: screen.id, product_name: screen.name, qty: 2, unit_price: 100 }
  await add('repair_order_items', { ...line, repair_id: ticket.id })
  return ticket
}

/** 50 in cash, which the customer's account holds for the ticket. */
const payDeposit = (customer_id: string, id: string) => {
  const deposit = { id: randomUUID(), customer_id, amount: 50, type: 'deposit' as const }
  return cashier.rpc('post_customer_payment', { p_payment: { ...deposit, document: { kind: 'repair', id } } })
}

interface Report {
  summary: Record<string, number>
  by_status: { status: string; tickets: number }[]
  by_technician: Record<string, unknown>[]
}
const report = async (p_from: string | null = null) =>
  (await shop.owner.rpc('report_repairs', { p_from, p_to: null })) as Report

it('counts for a technician what their tickets brought, without what was bought beside them and what came back', async () => {
  const [person] = (await shop.owner.select('staff', { filters: { role: 'eq.cashier' } })) as Row[]
  const technician = { technician_user_id: person?.user_id }
  const billed = async () => {
    const ticket = await newTicket(technician)
    // The ticket holds two screens, the sale three and a cable: one screen and the cable are
    // bought beside the repair.
    const goods = [
      { product: screen, quantity: 3 },
      { product: cable, quantity: 1 },
    ]
    return sell(cashier, saleOf(goods, { source_document: { kind: 'repair', id: ticket.id } }))
  }
  const [kept, refunded, voided] = [await billed(), await billed(), await billed()]
  // Neither of these two has a technician or an invoice, so they enter the summary but not
  // `by_technician`, where one person is expected.
  await newTicket({ promised_at: '2020-01-01T00:00:00Z', is_warranty: true })
  await newTicket({ status: 'ready' })
  expect((await report()).summary).toMatchObject({ received: 5, delivered: 3, revenue: 600 })

  const back = [
    { product_id: screen.id, quantity: 1 },
    { product_id: cable.id, quantity: 1 },
  ]
  await shop.owner.rpc('post_refund', { p_refund: { sale_id: refunded.id }, p_items: back })
  await shop.owner.rpc('void_sale', { p_sale_id: voided.id })
  const { summary, by_status, by_technician } = await report()
  // Two of the three screens were the ticket's: so much of the one that came back was, too.
  const revenue = 200 + (200 - 100 * (2 / 3))
  // Open are the two unbilled tickets and the one whose sale was voided; the partial refund leaves
  // its ticket delivered. Received stays at 5, since a void undoes the delivery and not the
  // arrival.
  expect(summary).toMatchObject({ received: 5, open: 3, overdue: 1, delivered: 2, warranty: 1 })
  // 200 for the ticket that was kept and 133.33 for the refunded one; the thirds have no end in
  // decimals, hence the tolerance.
  expect(summary.revenue).toBeCloseTo(revenue, 3)
  expect(by_status).toContainEqual({ status: 'delivered', tickets: 2 })
  expect(by_technician).toEqual([
    expect.objectContaining({ technician_user_id: person?.user_id, tickets: 3, delivered: 2 }),
  ])
  expect(by_technician[0]?.revenue).toBeCloseTo(revenue, 3)
  expect(kept.status).toBe('completed')
  // A period yet to come has no arrivals, but `open` still says 3: it tells what is in the
  // workshop now, whatever period is asked.
  expect((await report('2100-01-01')).summary).toMatchObject({ received: 0, revenue: 0, open: 3 })
  await expect(cashier.rpc('report_repairs', { p_from: null, p_to: null })).rejects.toMatchObject({
    status: 403,
  })
})

it('takes an advance off its ticket through the customer’s own account, and keeps it with that customer', async () => {
  const [saad, huda] = [await newCustomer(shop), await newCustomer(shop)]
  const ticket = await newTicket({ customer_id: saad.id })
  await payDeposit(saad.id, ticket.id)
  const filters = { id: `eq.${ticket.id}` }
  // Otherwise one customer's advance would pay for another's repair.
  await expect(cashier.update('repair_orders', { customer_id: huda.id }, filters)).rejects.toMatchObject({
    status: 409,
  })
  // Of the 230, 50 goes onto the customer's account, where the advance waits, and 180 is paid now.
  const sale = saleOf([{ product: screen, quantity: 2 }], {
    source_document: { kind: 'repair', id: ticket.id },
    customer_id: saad.id,
    credit_party_id: saad.id,
    credit_party_amount: 50,
    paid: 180,
  })
  await sell(cashier, sale)
  expect(await saad.balance()).toBe(0)
  // Counted by the day it was paid, so an advance that has been used up since still shows.
  expect((await report()).summary.deposits).toBe(50)
  expect(await faultsInBooks(shop.id)).toEqual([])

  const item = { repair_id: ticket.id, product_id: cable.id, product_name: cable.name, unit_price: 7 }
  await expect(cashier.insert('repair_order_items', item)).rejects.toMatchObject({ status: 409 })
  await shop.owner.rpc('void_sale', { p_sale_id: sale.p_sale.id })
  // The void leaves the advance on the account again, where money held for a customer is negative,
  // and the ticket takes lines once more.
  expect([await saad.balance(), (await read('repair_orders', ticket.id)).status]).toEqual([-50, 'ready'])
  await cashier.insert('repair_order_items', item)
})

it('sells the ticket that its cart has taken over: what came to it since is named, a new status is no change', async () => {
  const ticket = await newTicket()
  const lines = async () =>
    (await cashier.select('repair_order_items', { filters: { repair_id: `eq.${ticket.id}` } })) as Row[]
  // Reads the ticket's lines as they are at that moment and returns a function that builds sales
  // from them, so an old cart can be sold after the ticket has changed. `seen` lists the line ids
  // that the cart knew.
  const bill = async () => {
    const items = await lines()
    const seen = items.map((item) => item.id)
    const goods = items.map((item) => ({
      product: item.product_id === cable.id ? cable : screen,
      quantity: Number(item.qty),
    }))
    return (header: object = {}) =>
      saleOf(goods, { source_document: { kind: 'repair', id: ticket.id, seen }, ...header })
  }
  const first = await bill()
  const part = { repair_id: ticket.id, product_id: cable.id, product_name: cable.name, unit_price: 7 }
  const added = await add('repair_order_items', part)
  // No invoice can hold it.
  await add('repair_order_items', { repair_id: ticket.id, product_name: 'أجرة', unit_price: 5 })
  await expect(sell(cashier, first())).rejects.toMatchObject({
    code: 'document_changed',
    message: expect.stringContaining(`«${cable.name}»`),
  })
  // Labour is the line without a product. It has to go before the next `bill`, which would take it
  // for a screen.
  const labour = (await lines()).find((item) => item.product_id === null)
  await cashier.delete('repair_order_items', { id: `eq.${labour?.id}` })
  const second = await bill()
  await cashier.delete('repair_order_items', { id: `eq.${added.id}` })
  await expect(sell(cashier, second())).rejects.toMatchObject({ code: 'document_changed' })
  // With both added lines deleted, the ticket holds just what the first cart saw, so that cart can
  // be sold after all.
  await cashier.update('repair_orders', { status: 'ready' }, { id: `eq.${ticket.id}` })
  await sell(cashier, first())

  const other = await newTicket()
  await add('repair_order_items', { ...part, repair_id: other.id })
  // An empty `seen` says that the cart knew no line at all. Flagged as `offline_synced`, the sale
  // is taken all the same, and the difference comes back as a warning instead of a refusal.
  const source_document = { kind: 'repair', id: other.id, seen: [] }
  const late = saleOf([{ product: screen, quantity: 2 }], { source_document, offline_synced: true })
  expect((await sell(cashier, late)).warnings).toContainEqual(expect.stringContaining(`«${cable.name}»`))
})

it('finds tickets by the name that their customer has today, and counts them all', async () => {
  const customer = await newCustomer(shop, { name: 'ورشة النخيل' })
  const ticket = await newTicket({ customer_id: customer.id, customer_name: 'اسم قديم' })
  const filters = { customer_name: 'ilike.*النخيل*' }
  const found = await cashier.page('repair_tickets', { filters, from: 0, to: 0 })
  expect(found).toMatchObject({ rows: [{ id: ticket.id, customer_name: 'ورشة النخيل' }], total: 1 })
  const counts = await cashier.rpc('repair_counts', { p_customer_id: customer.id })
  expect(counts).toEqual({ open: 1, overdue: 0, ready: 0, has_tickets: true })
})

it('says in the log what left the workshop without an invoice, and what it was worth', async () => {
  const [handedOver, cancelled, deleted] = [await newTicket(), await newTicket(), await newTicket()]
  const of = ({ id }: Row) => ({ id: `eq.${id}` })
  // Labour of 30 comes and the screens go, so this ticket is worth 30 when it is handed over, not
  // 200.
  await cashier.insert('repair_order_items', {
    repair_id: handedOver.id,
    product_name: 'أجرة',
    unit_price: 30,
  })
  await cashier.delete('repair_order_items', {
    repair_id: `eq.${handedOver.id}`,
    product_id: `eq.${screen.id}`,
  })
  await cashier.update('repair_orders', { status: 'delivered' }, of(handedOver))
  await cashier.update('repair_orders', { status: 'cancelled' }, of(cancelled))
  await cashier.delete('repair_orders', of(deleted))
  // One that is billed stands in the books.
  const billed = await newTicket()
  const sale = { source_document: { kind: 'repair', id: billed.id } }
  await sell(cashier, saleOf([{ product: screen, quantity: 2 }], sale))
  // The log comes newest first, hence `reverse`. An entry for the billed ticket would be among the
  // newest four and push out the first one expected.
  const log = (await shop.owner.rpc('activity_recent', {
    p_entity_type: 'repair_order',
    p_limit: 4,
  })) as Row[]
  expect(log.reverse().map(({ action, details }) => [action, details])).toEqual([
    ['repair_item_deleted', `${handedOver.ticket_number} — شاشة × 2 — 200.00`],
    ['repair_delivered', `${handedOver.ticket_number} — هاتف — 30.00`],
    ['repair_cancelled', `${cancelled.ticket_number} — هاتف — 200.00`],
    ['delete', `حذف تذكرة صيانة: ${deleted.ticket_number} — هاتف — 200.00`],
  ])
})

it('takes the advance off again when all its goods have come back, also for somebody who gets no credit', async () => {
  const saad = await newCustomer(shop, { credit_limit: 10 })
  // An old debt has nothing to do with the ticket.
  const credit = { customer_id: saad.id, payment_method: 'credit', offline_synced: true }
  // Five cables with tax are 40.25, already beyond the limit of 10, so no further credit is open
  // to this customer.
  await sell(cashier, saleOf([{ product: cable, quantity: 5 }], credit))
  const ticket = await newTicket({ customer_id: saad.id })
  await payDeposit(saad.id, ticket.id)
  const left = () => cashier.rpc('deposit_left', { p_document_id: ticket.id })
  const bill = (paid: number) =>
    saleOf([{ product: screen, quantity: 2 }], {
      source_document: { kind: 'repair', id: ticket.id },
      customer_id: saad.id,
      credit_party_id: saad.id,
      credit_party_amount: 50,
      paid,
    })
  // 50 and 170 leave 10 of the 230 unpaid, which would be new credit. With 180 nothing stays open,
  // and the advance can be used in spite of the old debt.
  await expect(sell(cashier, bill(170))).rejects.toMatchObject({
    message: expect.stringContaining('سقف الدين'),
  })
  const sold = await sell(cashier, bill(180))
  expect(await left()).toBe(0)
  // Half of the goods bring back half of the advance, 25, and the other half the rest.
  for (const part of [25, 50]) {
    const back = [{ product_id: screen.id, quantity: 1 }]
    await shop.owner.rpc('post_refund', { p_refund: { sale_id: sold.id }, p_items: back })
    expect(await left()).toBe(part)
  }
  expect(await read('repair_orders', ticket.id)).toMatchObject({ status: 'ready' })
  await sell(cashier, bill(180))
  // The advance is used up a second time, and the old debt alone remains.
  expect([await left(), await saad.balance()]).toEqual([0, 40.25])
  expect(await faultsInBooks(shop.id)).toEqual([])
})
