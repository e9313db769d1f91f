/*
 * Covers credit holds, sales by representative, approval of quotation discounts, the sale of
 * quotations and visits changed in the meantime, and the reports on quotations and deliveries.
 * Most tests share one wholesale store, one cashier and one product, so settings changed in a test
 * are put back at its end. The report test opens a store of its own, because it compares exact
 * counts. Where a sale is refused online, the same sale synced from an offline till is tried too
 * and must be booked with a warning.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import { quotationsService } from '#src/capabilities/quotations/quotations.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { quotationMarks, visitMarks } from '#src/domain/documents/seen-marks.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Row = Record<string, unknown>

let shop: TestStore
let cashier: ApiClient
let cement: TestProduct
beforeAll(async () => {
  shop = await newStore({ type: 'wholesale' })
  // The cashier may sell and quote but is given no right to reports, which the refusal of the full
  // credit list below relies on.
  cashier = await shop.as('cashier', { pos: true, quotations: true, price_edit: true })
  cement = await newProduct(shop, { sell_price: 100, cost_price: 60 })
})

/**
 * The upsert lets a test set the same key again, as is done to switch a rule off at the end.
 */
const setting = (key: string, value: string) =>
  shop.owner.insert('settings', { key, value }, { upsert: true })
const userOf = async (client: ApiClient) =>
  ((await client.auth('/user', undefined, { method: 'GET' })) as { id: string }).id
/** The store's day, in Riyadh. */
const daysAgo = (days: number) =>
  new Date(Date.now() + 3 * 3_600_000 - days * 86_400_000).toISOString().slice(0, 10)

it('gives no new debt to a customer on hold, however the sale is paid', async () => {
  const saad = await newCustomer(shop, { attrs: { terms_days: 45 } })
  // Without a header the sale is paid in full. Each costs 100 and comes to 115, the sum that the
  // balances below are built from.
  const buy = (header: object = {}) =>
    sell(cashier, saleOf([{ product: cement, quantity: 1 }], { customer_id: saad.id, ...header }))
  const status = async () =>
    ((await cashier.rpc('customer_credit_status', { p_customer_id: saad.id })) as Row[])[0]
  const onCredit = { payment_method: 'credit', paid: 0 }

  expect(await status()).toMatchObject({ terms_days: 45, open_total: 0, max_overdue_days: 0, on_hold: false })
  // One invoice fell due 40 days ago and the next falls due in 5 days, so only the first is
  // overdue.
  await buy({ ...onCredit, due_date: daysAgo(40) })
  await buy({ ...onCredit, due_date: daysAgo(-5) })
  await setting('credit_hold_days', '30')
  // Two invoices of 115 are open and one is late. Its 40 days are beyond the 30 allowed, which
  // puts the customer on hold.
  const held = { open_total: 230, overdue_total: 115, max_overdue_days: 40, hold_days: 30, on_hold: true }
  expect(await status()).toMatchObject(held)
  const aged = (await shop.owner.rpc('report_aging_buckets', { p_basis: 'due' })) as Row[]
  // By due date, 40 days late falls into the bucket of 31 to 60, and what is not yet due counts as
  // current.
  expect(aged.find((row) => row.party_id === saad.id)).toMatchObject({
    total: 230,
    d31_60: 115,
    current_due: 115,
  })

  await expect(buy(onCredit)).rejects.toMatchObject({ message: expect.stringContaining('ائتمان محجوز') })
  // A part payment of 50 would still leave 65 as new debt, so it is refused like a sale wholly on
  // credit.
  await expect(buy({ paid: 50 })).rejects.toMatchObject({ message: expect.stringContaining('ائتمان محجوز') })
  // Paid in full it adds no debt and goes through despite the hold.
  await buy()
  // The goods have already left the shop, so the sale is booked and the hold becomes a warning.
  // The debt is now 345.
  const queued = await buy({ ...onCredit, offline_synced: true, offline_ref: `OFF-${randomUUID()}` })
  expect(queued.warnings).toEqual([expect.stringContaining('ائتمان محجوز')])

  // The oldest invoice is paid first.
  const p_payment = { id: randomUUID(), customer_id: saad.id, amount: 115 }
  await cashier.rpc('post_customer_payment', { p_payment })
  // 345 − 115 leaves 230 open. The late invoice is settled, which lifts the hold, so the next
  // credit sale passes.
  expect(await status()).toMatchObject({ open_total: 230, overdue_total: 0, on_hold: false })
  await buy(onCredit)
  // What was paid ahead is no debt, however old.
  const { id: customer_id } = await newCustomer(shop)
  const ahead = { id: randomUUID(), customer_id, amount: 50, payment_date: daysAgo(40) }
  await cashier.rpc('post_customer_payment', { p_payment: ahead })
  await buy({ ...onCredit, customer_id })
  // Without a customer the call asks for everyone who owes, which a cashier may not see.
  await expect(cashier.rpc('customer_credit_status', {})).rejects.toMatchObject({ status: 403 })
  const all = (await shop.owner.rpc('customer_credit_status', {})) as Row[]
  expect(all.map((row) => row.customer_id)).toContain(saad.id)
  await setting('credit_hold_days', '0')
})

it('counts for a representative what was sold, less what was voided and what came back', async () => {
  const rep = await userOf(cashier)
  const [staff] = (await shop.owner.select('staff', { filters: { user_id: `eq.${rep}` } })) as Row[]
  // The owner rings these up and the representative is named in the document. The cashier's own
  // sales in the test above name none and do not show in the report.
  const sale = (quantity: number) =>
    saleOf([{ product: cement, quantity, discount: 10 }], { meta: { rep_user_id: rep } })
  await sell(shop.owner, sale(1))
  // The second sale is half returned and the third voided below. They are booked one after the
  // other.
  const [back, wrong] = [await sell(shop.owner, sale(2)), await sell(shop.owner, sale(3))]
  // A representative who is no known user gets no row: the list below has exactly one.
  await sell(shop.owner, saleOf([{ product: cement, quantity: 1 }], { meta: { rep_user_id: 'somebody' } }))
  await shop.owner.rpc('post_refund', {
    p_refund: { sale_id: back.id },
    p_items: [{ product_id: cement.id, quantity: 1 }],
  })
  await shop.owner.rpc('void_sale', { p_sale_id: wrong.id })
  // In all 90 + 95 = 185, less two bags at 60 makes 65. The voided sale cancels itself out, while
  // the partly returned one still counts as an invoice.
  const report = await shop.owner.rpc('report_sales_by_rep', { p_from: null, p_to: null })
  // 90, and 190 of which the half came back; each bag costs 60.
  expect(report).toEqual([
    expect.objectContaining({
      rep_user_id: rep,
      rep_name: staff?.display_name,
      invoices: 2,
      total: 185,
      profit: 65,
    }),
  ])
  // A period without sales gives an empty list, not a row of zeros.
  expect(await shop.owner.rpc('report_sales_by_rep', { p_from: '2100-01-01', p_to: null })).toEqual([])
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('asks a supervisor for a quotation’s discount as the till does, and only when its lines change', async () => {
  const manager = await shop.as('manager')
  const items_json = [{ product_id: cement.id, quantity: 1, unit_price: 100, discount: 10 }]
  const write = (id = randomUUID()) => manager.insert('quotations', { id, quote_number: id, items_json })
  // Passes because the supervisor rule is not switched on yet.
  await write()
  await setting('require_supervisor_pin', '1')
  // The id is fixed beforehand, since the approval is given for one document. The refused insert
  // leaves nothing behind, so the same id can be written later.
  const id = randomUUID()
  await expect(write(id)).rejects.toMatchObject({ code: 'approval_needed', details: { needs_approval: 10 } })

  await shop.owner.rpc('set_supervisor_pin', { p_user_id: await userOf(shop.owner), p_pin: '4711' })
  // The approval names the action, the document and the amount; 10 is what the refusal asked for.
  await manager.rpc('verify_supervisor_pin', {
    p_pin: '4711',
    p_action: 'pos_line_discount',
    p_document_id: id,
    p_amount: 10,
  })
  const [quoted] = (await write(id)) as Row[]
  const filters = { id: `eq.${quoted?.id}` }
  // The lines are not part of this update, so no approval is needed even though the total is sent.
  await manager.update('quotations', { notes: 'بلا تغيير', total: 103.5 }, filters)
  // That word has been used up.
  await expect(manager.update('quotations', { items_json }, filters)).rejects.toMatchObject({ status: 403 })
  // Put back, or discounts in later tests would ask for approval as well.
  await setting('require_supervisor_pin', '0')
})

it('sells no quotation at lines, and no visit with a doctor, that were changed while it lay in a till', async () => {
  const line = { product_id: cement.id, quantity: 2, unit_price: 90, discount: 0 }
  const [quoted] = (await shop.owner.insert('quotations', {
    quote_number: randomUUID(),
    items_json: [line],
  })) as Row[]
  const [patient] = (await shop.owner.insert('patients', { name: 'هند', code: randomUUID() })) as Row[]
  const [visit] = (await shop.owner.insert('appointments', {
    patient_id: patient?.id,
    scheduled_at: new Date().toISOString(),
    service_product_id: cement.id,
  })) as Row[]
  const [doctor] = (await shop.owner.insert('doctors', { name: 'د. سالم' })) as Row[]
  // Sells two pieces at the given price in the name of a document. The seen marks stand for what
  // the till had read of it.
  const bill = (price: number, kind: string, id: unknown, seen: string[], header: object = {}) =>
    sell(
      shop.owner,
      saleOf([{ product: { ...cement, sell_price: price }, quantity: 2 }], {
        source_document: { kind, id, seen },
        ...header,
      }),
    )

  // Marks of the same line at 90 and at 80: the first are what the till still holds, the second
  // fit the quotation after the update.
  const [before, after] = [quotationMarks([line]), quotationMarks([{ ...line, unit_price: 80 }])]
  await shop.owner.update(
    'quotations',
    { items_json: [{ ...line, unit_price: 80 }] },
    { id: `eq.${quoted?.id}` },
  )
  await expect(bill(90, 'quotation', quoted?.id, before)).rejects.toMatchObject({ code: 'document_changed' })
  // Without a line it has happened already: the office is told.
  const late = await bill(90, 'quotation', quoted?.id, before, {
    offline_synced: true,
    offline_ref: randomUUID(),
  })
  expect(late.warnings).toEqual([expect.stringContaining('تغيّر محتوى عرض السعر')])
  // With marks of the present lines and the present price the sale goes through.
  await bill(80, 'quotation', quoted?.id, after)

  // The visit as the till read it, before a doctor was entered. The product and its price stay the
  // same, so the doctor alone makes the marks differ.
  const shown = { doctor_id: null, service_product_id: cement.id }
  await shop.owner.update('appointments', { doctor_id: doctor?.id }, { id: `eq.${visit?.id}` })
  await expect(bill(100, 'appointment', visit?.id, visitMarks(shown))).rejects.toMatchObject({
    code: 'document_changed',
  })
  // Once the marks name the doctor, the same bill is accepted.
  await bill(100, 'appointment', visit?.id, visitMarks({ ...shown, doctor_id: String(doctor?.id) }))
})

it.each<[string, (line: object) => unknown]>([
  ['its lines are stored as a text', (line) => JSON.stringify([line])],
  ['one of its lines names no product', (line) => [line, { product_name: 'التوصيل مجاني' }]],
])('sells a quotation of another hand as it was read: %s', async (_form, linesOf) => {
  const line = { product_id: cement.id, quantity: 2, unit_price: 90 }
  const [quoted] = (await shop.owner.insert('quotations', {
    quote_number: randomUUID(),
    items_json: linesOf(line),
  })) as Row[]
  // Read through the client's service, so that the marks come from the form the till would see.
  // They must match those of the stored quotation, whether its lines are a text or include one
  // without a product.
  const read = await quotationsService.get(shop.owner, String(quoted?.id))
  const source_document = { kind: 'quotation', id: quoted?.id, seen: quotationMarks(read?.items_json ?? []) }
  const sale = saleOf([{ product: { ...cement, sell_price: 90 }, quantity: 2 }], { source_document })
  // The line without a product is not part of the sale, and its absence causes no warning.
  expect((await sell(shop.owner, sale)).warnings).toEqual([])
})

it('reports quotations and deliveries of a period, and what still waits now', async () => {
  const store = await newStore({ type: 'wholesale' })
  const { owner } = store
  const quote = (row: object) =>
    owner.insert('quotations', { quote_number: randomUUID(), total: 100, ...row })
  // Left as a draft and 20 days past its last day: the one that counts as lapsed.
  await quote({ valid_until: daysAgo(20) })
  await quote({ status: 'accepted', valid_until: daysAgo(-3), customer_name: 'سعد' })
  // Its last day is past too, but a converted quotation no longer waits and so does not lapse.
  await quote({ status: 'converted', total: 300, valid_until: daysAgo(2) })
  await quote({ status: 'expired' })
  // One of four was converted, hence 25 percent. The accepted one comes first among those
  // expiring, as its last day is 3 days off and the draft's is 20.
  expect(await owner.rpc('report_quotations', { p_from: null, p_to: null })).toMatchObject({
    total: 4,
    draft: 1,
    accepted: 1,
    converted: 1,
    expired: 1,
    amount_converted: 300,
    conversion_pct: 25,
    lapsed: 1,
    pending_now: 2,
    expiring_soon: [{ customer_name: 'سعد' }, { status: 'draft' }],
  })
  const later = { p_from: '2100-01-01', p_to: null }
  // The period empties the counts, but the two still waiting are counted as of now.
  expect(await owner.rpc('report_quotations', later)).toMatchObject({ total: 0, pending_now: 2 })

  // Taken once, so that creation and delivery lie exactly two hours apart and the average is 2.
  const now = Date.now()
  const note = (row: object) => owner.insert('delivery_notes', { note_number: randomUUID(), ...row })
  const delivered = (hours: number) => ({
    status: 'delivered',
    created_at: new Date(now - hours * 3_600_000).toISOString(),
    delivered_at: new Date(now).toISOString(),
  })
  // The space after the name is deliberate: both spellings must count as one driver, with two
  // notes. The note without a driver shows in the total but not in the list by driver.
  await note({ driver_name: 'علي ' })
  await note({ driver_name: 'علي', ...delivered(2) })
  await note({ status: 'cancelled', driver_name: '' })
  expect(await owner.rpc('report_deliveries', { p_from: null, p_to: null })).toMatchObject({
    total: 3,
    pending: 1,
    delivered: 1,
    cancelled: 1,
    avg_hours: 2,
    by_driver: [{ driver_name: 'علي', notes: 2, delivered: 1 }],
  })
  expect(await owner.rpc('delivery_counts', {})).toEqual({ total: 3, pending: 1, delivered: 1, cancelled: 1 })
})
