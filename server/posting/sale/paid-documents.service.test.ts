/*
 * Sells at a till of a fresh store and reads back what became of the documents those sales paid:
 * repair tickets, preorders, appointments, prescriptions, quotations and restaurant orders. One
 * store, cashier and product are made once and shared, so the tests create their own documents and
 * customers and look results up by id or ticket number. The usual path is to add a document, sell
 * a cart that names it, then void or refund that sale and read the row again. The last test stands
 * apart and covers how attributes of products and customers are merged on update.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Row = Record<string, unknown> & { id: string }

let shop: TestStore
let cashier: ApiClient
let part: TestProduct

beforeAll(async () => {
  shop = await newStore({ country: 'SD' })
  cashier = await shop.as('cashier')
  part = await newProduct(shop, { name: 'شاشة' })
})

const add = async (table: string, row: object) => (await shop.owner.insert(table, row))[0] as Row
const read = async (table: string, id: string) =>
  (await shop.owner.select(table, { filters: { id: `eq.${id}` } }))[0] as Row

/** A ticket with one screen for 6, which costs 10 in the shop. */
async function newTicket(row: object = {}) {
  // The random number is also the search text with which `logged` finds the entries of this ticket
  // among those of other tests on the same store.
  const ticket = await add('repair_orders', {
    ticket_number: `RPR-${randomUUID().slice(0, 6)}`,
    device: 'هاتف',
    ...row,
  })
  // The line names a product, so an invoice can hold it: `soldOfDocument` matches it to the cart
  // by `product_id`.
  const line = { product_id: part.id, product_name: part.name, qty: 1, unit_price: 6 }
  await add('repair_order_items', { ...line, repair_id: ticket.id })
  return ticket
}
/**
 * Carries no `seen` list, so `changeSince` has no lines to compare; the refusals expected here
 * come from payment, status, price or deposit.
 */
const documentOf = (kind: string, { id }: Pick<Row, 'id'>) => ({ source_document: { kind, id } })
/**
 * Overrides the price in the cart alone; the shop's price stays 10. A sale at 6 therefore leans on
 * the document's price, while one at 10 needs no document to justify it.
 */
const saleAt = (price: number, header: object = {}) =>
  saleOf([{ product: { ...part, sell_price: price }, quantity: 1 }], { ...header })
const voidSale = (id: string) => shop.owner.rpc('void_sale', { p_sale_id: id })
/**
 * One piece is the whole sale that `saleAt` makes, so this counts as the last piece coming back
 * and lets `reopenRefunded` go ahead.
 */
const refundAll = (id: string) =>
  shop.owner.rpc('post_refund', {
    p_refund: { sale_id: id },
    p_items: [{ product_id: part.id, quantity: 1 }],
  })
const logged = async (action: string, text: string) => {
  const page = { p_limit: 10, p_offset: 0 }
  return (await shop.owner.rpc('activity_search', { ...page, p_action: action, p_search: text })) as Row[]
}

describe('a repair ticket', () => {
  it('is paid once: online the next sale is refused, from a queue it is on record with both invoices', async () => {
    const ticket = await newTicket()
    const first = await sell(cashier, saleAt(6, documentOf('repair', ticket)))
    expect(await read('repair_orders', ticket.id)).toMatchObject({
      status: 'delivered',
      sale_id: first.id,
      delivered_at: expect.any(String),
    })
    // An online sale gets `refuse` as its objection, so the paid ticket throws. The price is the
    // shop's own, which leaves the earlier payment as the reason for the refusal.
    await expect(sell(cashier, saleAt(10, documentOf('repair', ticket)))).rejects.toMatchObject({
      code: 'document_paid',
      message: expect.stringContaining(`${ticket.ticket_number} بالفاتورة ${first.invoice_number}`),
      details: { documents: [{ kind: 'repair', id: ticket.id }] },
    })
    // With `offline_synced` the same objection is collected as a warning and the sale is posted,
    // since the goods have already left the shop.
    const late = saleAt(10, { ...documentOf('repair', ticket), offline_synced: true })
    const second = await sell(cashier, late)
    expect(second.warnings).toEqual([expect.stringContaining(first.invoice_number)])
    // `document_paid` has no entry in `warningActions`, so the warning is logged under the
    // fallback `sync`. Its text names the first invoice and its prefix the second.
    const [entry] = await logged('sync', String(ticket.ticket_number))
    expect(entry?.details).toContain(second.invoice_number)
    // The second sale gets its own row in `paid_documents`, but `closeDocuments` leaves the ticket
    // alone when it is already paid, so the first sale stays named on it.
    expect(await read('repair_orders', ticket.id)).toMatchObject({ sale_id: first.id })

    // The first one is taken back: the other has paid the ticket, too.
    await voidSale(first.id)
    // `reopen` stops counting the first sale's row and finds the second one still standing, so
    // only `sale_id` moves on. The status would turn to ready only if no other sale stood.
    expect(await read('repair_orders', ticket.id)).toMatchObject({ status: 'delivered', sale_id: second.id })
    await refundAll(second.id)
    const open = { status: 'ready', sale_id: null, delivered_at: null }
    expect(await read('repair_orders', ticket.id)).toMatchObject(open)
    // Selling at 6 once more shows that the reopened ticket lends its price again, not just that
    // its columns were reset.
    await sell(cashier, saleAt(6, documentOf('repair', ticket)))
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('is sold by one of two tills that try at the same moment', async () => {
    const ticket = await newTicket()
    // The tries compete for the lock on the ticket's row. Those that waited read the payment in a
    // separate query after getting the lock, so they see what the winner wrote and are refused.
    const tries = [1, 2, 3, 4].map(() => sell(cashier, saleAt(6, documentOf('repair', ticket))))
    const answers = await Promise.allSettled(tries)
    expect(answers.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
  })

  it('is open again when the transfer that paid it is not found', async () => {
    const ticket = await newTicket()
    const sale = saleAt(6, {
      ...documentOf('repair', ticket),
      payment_method: 'bankak',
      meta: { trx_last4: '1234' },
    })
    expect(await sell(cashier, sale)).toMatchObject({ status: 'pending' })
    const { rows } = (await shop.owner.rpc('list_transfer_reconciliations', { p_status: 'all' })) as {
      rows: Row[]
    }
    const transfer = rows.find((row) => row.sale_id === sale.p_sale.id)
    // A pending sale holds the ticket as paid before anyone has confirmed the transfer; otherwise
    // a second till could sell it meanwhile.
    expect(await read('repair_orders', ticket.id)).toMatchObject({ status: 'delivered' })
    await shop.owner.rpc('reconcile_transfer_payment', { p_id: String(transfer?.id), p_decision: 'reject' })
    expect(await read('repair_orders', ticket.id)).toMatchObject({ status: 'ready', sale_id: null })
  })

  it('that was cancelled meanwhile is not sold', async () => {
    const ticket = await newTicket()
    await shop.owner.update('repair_orders', { status: 'cancelled' }, { id: `eq.${ticket.id}` })
    const sale = saleAt(10, documentOf('repair', ticket))
    // Cancelled and paid documents share this code; only the reason differs. No invoice exists
    // here, so the refusal comes from the status listed in the rule's `refuses`.
    await expect(sell(cashier, sale)).rejects.toMatchObject({ code: 'document_paid' })
  })

  it('sold for less, or not as a whole, is on record with both sums', async () => {
    const ticket = await newTicket()
    await sell(shop.owner, saleAt(4.5, documentOf('repair', ticket)))
    const [entry] = await logged('document_paid_short', String(ticket.ticket_number))
    // Worth 6 against 4.50 paid: the gap of 1.50 is above the tolerance of 1.01 × 10^-2, about one
    // cent, so the sale is logged as short.
    expect(entry?.details).toMatch(/INV-.*6\.00.*4\.50/)
    const larger = await newTicket()
    const cable = { product_id: (await newProduct(shop)).id, product_name: 'كيبل', qty: 2, unit_price: 3 }
    // No invoice can hold what has no product.
    const labour = { product_name: 'أجرة', unit_price: 300 }
    for (const line of [cable, labour]) await add('repair_order_items', { ...line, repair_id: larger.id })
    await sell(shop.owner, saleAt(6, documentOf('repair', larger)))
    const [half] = await logged('document_paid_short', String(larger.ticket_number))
    // The worth is 6 for the screen, 2 × 3 for the cables and 300 for the labour, which
    // `worthOfOthers` adds because it has no product: 312 in all. The sale brought 6 and lacks
    // both cables.
    expect(half?.details).toMatch(/312\.00.*6\.00/)
  })

  it('keeps its prices through a parked cart, whoever rings it up', async () => {
    const ticket = await newTicket()
    const origin = { source: 'repair', refId: ticket.id, refLabel: ticket.ticket_number }
    const parked = (price: number, quantity = 1) => ({
      invoice_number: `HOLD-${randomUUID().slice(0, 8).toUpperCase()}`,
      status: 'held',
      held_items: [{ product_id: part.id, quantity, unit_price: price }],
      meta: { sale_id: randomUUID(), handover: { origin } },
    })
    // A parked cart may claim the ticket's price, but no lower one, and for no more pieces than
    // the ticket has: 5 instead of 6 fails, and so do two screens where it lists one.
    await expect(cashier.insert('sales', parked(5))).rejects.toMatchObject({ code: 'approval_needed' })
    await expect(cashier.insert('sales', parked(6, 2))).rejects.toMatchObject({ code: 'approval_needed' })
    // Parking does not claim the ticket, so two carts may wait for it. Whichever is sold first
    // pays it, and the other is refused at its sale.
    const [held] = (await cashier.insert('sales', parked(6))) as Row[]
    const [again] = (await cashier.insert('sales', parked(6))) as Row[]
    // Whatever the till leaves out.
    await sell(cashier, saleAt(6, { held_id: held?.id }))
    expect(await read('repair_orders', ticket.id)).toMatchObject({ status: 'delivered' })
    await expect(sell(cashier, saleAt(6, { held_id: again?.id }))).rejects.toMatchObject({
      code: 'document_paid',
    })
  })

  it('holds each deposit once, and none of somebody else', async () => {
    const [saad, huda] = [await newCustomer(shop), await newCustomer(shop)]
    const ticket = await newTicket({ customer_id: saad.id, deposit: 500 })
    const deposit = (customerId: string, amount: number) => ({
      id: randomUUID(),
      customer_id: customerId,
      amount,
      type: 'deposit' as const,
      document: { kind: 'repair', id: ticket.id },
    })
    const paid = deposit(saad.id, 20)
    // The repeated payment has the same id and counts once, so the ticket holds 20 + 5 = 25,
    // whatever deposit its row was created with. The 7 of another customer goes to her own account
    // and is not tied to the ticket.
    for (const p_payment of [paid, paid, deposit(saad.id, 5), deposit(huda.id, 7)]) {
      await cashier.rpc('post_customer_payment', { p_payment })
    }
    expect(await read('repair_orders', ticket.id)).toMatchObject({ deposit: 25 })
    expect([await saad.balance(), await huda.balance()]).toEqual([-25, -7])
    const filters = { document_id: `eq.${ticket.id}` }
    expect(await shop.owner.select('customer_payments', { filters })).toHaveLength(2)
    // Her own account does hold 7, but none of it is this ticket's deposit, so drawing 5 from it
    // here is refused by `spentDeposit`.
    const byHuda = { customer_id: huda.id, credit_party_id: huda.id, credit_party_amount: 5, paid: 1.9 }
    await expect(
      sell(cashier, saleAt(6, { ...documentOf('repair', ticket), ...byHuda })),
    ).rejects.toMatchObject({ code: 'deposit_spent' })
  })

  it('says what of its deposit stays on the customer’s account', async () => {
    const saad = await newCustomer(shop)
    const ticket = await newTicket({ customer_id: saad.id })
    const document = { kind: 'repair', id: ticket.id }
    const pay = (amount: number) =>
      cashier.rpc('post_customer_payment', {
        p_payment: { id: randomUUID(), customer_id: saad.id, amount, type: 'deposit', document },
      })
    await pay(5)
    // While the cart lies in a till that knows of 5.
    await pay(30)
    const byDeposit = { customer_id: saad.id, credit_party_id: saad.id, credit_party_amount: 5, paid: 1.9 }
    const sale = saleAt(6, { ...documentOf('repair', ticket), ...byDeposit })
    const { warnings } = await sell(cashier, sale)
    // The ticket holds 5 + 30 = 35 and the cart takes 5, which is within the deposit, so the sale
    // passes. The 30 left over is reported to the cashier and stays as credit, hence the balance
    // of -30.
    expect(warnings).toEqual([expect.stringMatching(/يبقى 30\.00 من عربون تذكرة الصيانة RPR-/)])
    expect(await saad.balance()).toBe(-30)
  })
})

describe('other documents', () => {
  it('a preorder is delivered by its sale, opened by a void and not by a refund', async () => {
    const customer = await newCustomer(shop)
    const newPreorder = async () => {
      const items = [{ product_id: part.id, product_name: part.name, quantity: 1, unit_price: 6 }]
      const order = { id: randomUUID(), customer_id: customer.id, due_at: new Date().toISOString(), items }
      await shop.owner.rpc('preorder_create', { p_order: order })
      return order
    }
    const [kept, undone] = [await newPreorder(), await newPreorder()]
    const sales = [saleAt(6, documentOf('preorder', kept)), saleAt(6, documentOf('preorder', undone))]
    for (const sale of sales) await sell(cashier, sale)
    // The refund brings back the whole sale, yet the preorder stays delivered, because
    // `reopenRefunded` skips kinds whose rule lacks `opensWithRefund`. A void opens its documents
    // without asking for that flag.
    await refundAll(String(sales[0]?.p_sale.id))
    await voidSale(String(sales[1]?.p_sale.id))
    expect(await read('orders', kept.id)).toMatchObject({
      status: 'delivered',
      closed_at: expect.any(String),
    })
    expect(await read('orders', undone.id)).toMatchObject({ status: 'ready', sale_id: null, closed_at: null })
  })

  it('one sale closes the appointment that its cart came from and the prescription that its meta names', async () => {
    const patient = await add('patients', { name: 'سالم' })
    const visit = { patient_id: patient.id, patient_name: 'سالم', scheduled_at: new Date().toISOString() }
    const [appointment, other] = [await add('appointments', visit), await add('appointments', visit)]
    const items = [{ product_id: part.id, product_name: part.name, qty: 1 }]
    const [taken, left] = [await add('prescriptions', { items }), await add('prescriptions', { items })]
    // Without a plural list, `namedDocuments` takes both the cart's own appointment and the one in
    // `meta`, so this one sale closes two appointments and a prescription.
    const sale = saleAt(10, {
      ...documentOf('appointment', appointment),
      meta: { appointment_id: other.id, prescription_id: taken.id },
    })
    await sell(cashier, sale)
    const closed = { sale_id: sale.p_sale.id }
    const statesOf = async () => [
      await read('appointments', appointment.id),
      await read('appointments', other.id),
      await read('prescriptions', taken.id),
    ]
    const done = { ...closed, status: 'done' }
    expect(await statesOf()).toMatchObject([done, done, { ...closed, status: 'dispensed' }])
    await sell(cashier, saleAt(10, documentOf('prescription', left)))
    // A prescription counts only when `meta` names it. As the cart's source alone it is not paid
    // by the sale and stays a draft.
    expect(await read('prescriptions', left.id)).toMatchObject({ status: 'draft', sale_id: null })
    await refundAll(sale.p_sale.id)
    expect(await statesOf()).toMatchObject([
      { status: 'arrived' },
      { status: 'arrived' },
      { status: 'draft' },
    ])
  })

  it('of several visits those are closed whose service is left in the cart', async () => {
    const { id: patient_id } = await add('patients', { name: 'هند' })
    const newVisit = () => add('appointments', { patient_id, scheduled_at: new Date().toISOString() })
    const visits = [await newVisit(), await newVisit(), await newVisit()] as const
    // A list under `appointment_ids` replaces the cart's source and the single id, so the first
    // visit stays scheduled although the cart came from it. An empty list counts as well and
    // closes nothing.
    const meta = { appointment_id: visits[2].id, appointment_ids: [visits[1].id, visits[2].id] }
    await sell(cashier, saleAt(10, { ...documentOf('appointment', visits[0]), meta }))
    const none = { appointment_ids: [] }
    await sell(cashier, saleAt(10, { ...documentOf('appointment', visits[0]), meta: none }))
    const states = await Promise.all(visits.map(({ id }) => read('appointments', id)))
    expect(states.map(({ status }) => status)).toEqual(['scheduled', 'done', 'done'])
  })

  it('a quotation is sold again, but at its prices once, and only as long as they hold', async () => {
    const items_json = [{ product_id: part.id, quantity: 1, unit_price: 6 }]
    const quotation = await add('quotations', { quote_number: 'QT-1', items_json, status: 'converted' })
    const first = await sell(cashier, saleAt(6, documentOf('quotation', quotation)))
    // The quotation itself may be sold repeatedly, so the code is `price_changed` and not
    // `document_paid`: its price of 6 is used up, while the shop's price of 10 still goes through.
    await expect(sell(cashier, saleAt(6, documentOf('quotation', quotation)))).rejects.toMatchObject({
      code: 'price_changed',
    })
    await sell(cashier, saleAt(10, documentOf('quotation', quotation)))
    expect(await read('quotations', quotation.id)).toMatchObject({ sale_id: first.id, status: 'converted' })
    const lapsed = await add('quotations', { quote_number: 'QT-2', items_json, valid_until: '2020-01-01' })
    await expect(sell(cashier, saleAt(6, documentOf('quotation', lapsed)))).rejects.toMatchObject({
      code: 'price_changed',
    })
  })

  it('a voided sale of the restaurant leaves its dishes to be paid, on an order that is open again', async () => {
    const sold = await sell(shop.owner, saleAt(10, { food_order: { order_type: 'takeaway' } }))
    const [order] = (await shop.owner.select('orders', { filters: { sale_id: `eq.${sold.id}` } })) as Row[]
    await voidSale(sold.id)
    expect(await read('orders', String(order?.id))).toMatchObject({
      status: 'preparing',
      sale_id: null,
      closed_at: null,
      meta: { sales: [] },
    })
    const filters = { order_id: `eq.${order?.id}` }
    // The dish no longer carries a mark of the voided sale in its `meta`, so it can be charged
    // again.
    expect(await shop.owner.select('order_items', { filters })).toMatchObject([{ meta: {} }])
  })
})

it('attributes are written key by key', async () => {
  const product = await newProduct(shop, { attrs: { brand: 'نوفا', season: 'صيف', old: null } })
  const filters = { id: `eq.${product.id}` }
  // Both updates run at once on the same row and must not overwrite each other's keys. A null
  // removes its key, as `brand` shows, and keys that an update leaves out, such as `season`, are
  // kept.
  await Promise.all([
    shop.owner.update('products', { attrs: { brand: null, dosage: 'حبة' } }, filters),
    shop.owner.update('products', { attrs: { oem_numbers: ['90915'] } }, filters),
  ])
  const { attrs } = await read('products', product.id)
  expect(attrs).toEqual({ season: 'صيف', dosage: 'حبة', oem_numbers: ['90915'] })
  const { id } = await newCustomer(shop, { attrs: { terms_days: 30 } })
  const [customer] = await shop.owner.update('customers', { attrs: { rep: 'r1' } }, { id: `eq.${id}` })
  expect(customer).toMatchObject({ attrs: { terms_days: 30, rep: 'r1' } })
})
