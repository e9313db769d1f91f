/*
 * Runs the client's e-invoicing service against a running server and a test tax authority, from
 * registration through signing and sending to retries and renewed certificates. A test opens a
 * shop, sells with or without asking for a signature, then reads the shop's documents back in
 * counter order. The authority's behaviour is set for one VAT number at a time, so shops on the
 * same server do not disturb each other. Sending may go on after a signature is returned, so final
 * statuses are polled for and not read once.
 */
import { randomInt } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { decodeZatcaTlv, isPhase2Qr } from '#src/domain/einvoice/qr-content.ts'
import type { ZatcaConfig } from '#src/domain/einvoice/unit.ts'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { connectToAuthority, unitConfig } from '#tests/harness/e-invoicing.ts'
import { type ChainedInvoice, faultsInChain, readInvoice } from '#tests/harness/read-invoice.ts'
import { testServer } from '#tests/harness/run.ts'
import { runServer } from '#tests/harness/server.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import type { Mood } from '#tests/harness/tax-authority.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

/**
 * The VAT number is the key under which the test authority keeps a shop's mood and what it has
 * seen, so it travels with the store.
 */
interface Shop extends TestStore {
  vatNumber: string
  product: TestProduct
}

/**
 * The environment decides whether the authority is involved in sending: documents of a 'mock' unit
 * are accepted inside the server by send, so moods and what was taken only matter for 'sandbox'
 * shops. The price has four decimals, so multiples of it need rounding: three pieces make 26.0871.
 */
async function openShop(environment: ZatcaConfig['environment']): Promise<Shop> {
  const store = await newStore()
  const vatNumber = await connectToAuthority(store, environment)
  return { ...store, vatNumber, product: await newProduct(store, { sell_price: 8.6957, stock_qty: 10_000 }) }
}

/**
 * Speaks to the test authority directly, past the server under test, to steer it or to ask what
 * reached it.
 */
const tell = (path: string, body: object) =>
  fetch(`${testServer().taxAuthority}/test/${path}`, { method: 'POST', body: JSON.stringify(body) })
const mood = (shop: Shop, mood: Mood) => tell('mood', { vatNumber: shop.vatNumber, mood })
/**
 * Trials are the documents sent while registering; taken are those accepted afterwards, with the
 * path they came by.
 */
const seen = async (shop: Shop) =>
  (await (await tell('seen', { vatNumber: shop.vatNumber })).json()) as {
    trials: string[]
    taken: { uuid: string; path: string }[]
  }

/**
 * The counter, both hashes and the signed XML come from ChainedInvoice, which is also what
 * faultsInChain reads.
 */
interface Row extends ChainedInvoice {
  status: string
  sale_id: string | null
  qr: string | null
  errors: object[]
}
/**
 * Ordered by the counter, so a position in the result is the order of signing. The tests that
 * compare whole lists or pick the first or second row depend on this.
 */
const documents = (shop: TestStore) =>
  shop.owner.select('zatca_invoices', { order: 'icv.asc' }) as Promise<Row[]>
/** The authority is not waited for when it takes long. */
const expectStatuses = (shop: TestStore, ...statuses: string[]) =>
  expect
    .poll(async () => (await documents(shop)).map(({ status }) => status), { timeout: 30_000 })
    .toEqual(statuses)
/**
 * The same place in the XML from which qrIn takes the code after clearance.
 */
const qrPath = "//cac:AdditionalDocumentReference[cbc:ID='QR']//cbc:EmbeddedDocumentBinaryObject"
/** Until a try to send has ended without success. */
const expectReturned = (shop: TestStore) =>
  expect.poll(async () => (await documents(shop))[0]?.errors, { timeout: 30_000 }).not.toEqual([])

/**
 * Only records the sale and asks for no signature. Tests that need the document at a known moment
 * call sign themselves; the others leave it to the server to find the sale.
 */
async function sold(shop: Shop, header: Record<string, unknown> = {}, quantity = 1) {
  const { id } = await sell(shop.owner, saleOf([{ product: shop.product, quantity }], header))
  return id
}

beforeAll(() => {
  useAppStore.setState({ settings: { country: 'SA' } })
})

it('registers a unit with the authority, which then takes its invoices and notes', async () => {
  const shop = await openShop('sandbox')
  // Three document types, each in two subtypes, make six.
  expect((await seen(shop)).trials).toHaveLength(6)
  const company = await newCustomer(shop, { name: 'شركة', vat_number: '310000000000003' })

  // Prices that strain priceXml. In units of ten decimals the car costs 2695652174000000, sixteen
  // digits, about as many as a floating-point number holds, which is why the subtraction there is
  // done in bigint.
  const [car, gold] = [
    await newProduct(shop, { sell_price: 269565.2174 }),
    await newProduct(shop, { sell_price: 312.4567 }),
  ]
  // A discount makes the line's amount differ from list price times quantity, so the XML has to
  // carry the paid price together with an allowance. A quantity of 4.476 seldom divides an amount
  // evenly, so the paid price needs its many decimals.
  const dear = [
    { product: car, quantity: 1, discount: 869.57 },
    { product: gold, quantity: 4.476, discount: 5 },
  ]
  const { id: sale } = await sell(shop.owner, saleOf(dear))
  expect(isPhase2Qr((await zatcaService.sign(shop.owner, 'sale', sale)).qr)).toBe(true)
  const toCompany = await sold(shop, { customer_id: company.id, discount: 3, extra_fee: 5 }, 3)
  await zatcaService.sign(shop.owner, 'sale', toCompany)
  const refund = (await shop.owner.rpc('post_refund', {
    p_refund: { sale_id: toCompany, reason: 'تالف' },
    p_items: [{ product_id: shop.product.id, quantity: 1 }],
  })) as { id: string }
  await zatcaService.sign(shop.owner, 'refund', refund.id)
  // The first sale names no buyer and is only reported; the company's invoice and the note that
  // changes it have to be cleared.
  await expectStatuses(shop, 'reported', 'cleared', 'cleared')
  // Asking again after delivery returns the document that exists instead of making a second.
  expect(await zatcaService.sign(shop.owner, 'sale', sale)).toMatchObject({ already_signed: true })

  const { taken } = await seen(shop)
  // Sorted because the documents are sent independently and may arrive in another order than they
  // were signed.
  expect(taken.map(({ path }) => path.split('/')[2]).sort()).toEqual(['clearance', 'clearance', 'reporting'])
  const [, invoice, note] = await documents(shop)
  const read = readInvoice(note?.signed_xml ?? '')
  expect(read.text('//cbc:InvoiceTypeCode')).toBe('381')
  expect(read.text('//cac:BillingReference//cbc:ID')).toBe(
    readInvoice(invoice?.signed_xml ?? '').text('/inv:Invoice/cbc:ID'),
  )
  expect(read.text('//cac:AccountingSupplierParty//cbc:RegistrationName')).toBe(
    unitConfig('sandbox').organization_name,
  )
  // Checked only after clearance, because recordVerdict fills in a business invoice's code from
  // the cleared XML.
  expect(isPhase2Qr(invoice?.qr)).toBe(true)
})

it('goods that come back at once: their note is signed after the invoice that it changes', async () => {
  const shop = await openShop('mock')
  const sale_id = await sold(shop)
  const refund = (await shop.owner.rpc('post_refund', {
    p_refund: { sale_id },
    p_items: [{ product_id: shop.product.id, quantity: 1 }],
  })) as { id: string }
  // Only the refund is asked for. The sale's invoice must still come first by counter, since the
  // note cites its number.
  await zatcaService.sign(shop.owner, 'refund', refund.id)
  expect(await documents(shop)).toMatchObject([{ sale_id }, { refund_id: refund.id }])
})

it('a note tells the tax of what was asked for serving untaxed goods', async () => {
  const shop = await openShop('mock')
  const [free] = await shop.owner.insert('tax_rates', {
    name: 'صفرية',
    rate: 0,
    kind: 'zero',
    zatca_code: 'Z',
  })
  const { id: tax_rate_id } = free as { id: string }
  const product = await newProduct(shop, { sell_price: 100, tax_rate_id })
  // Only the service charge is taxed: 15% of 11 is 1.65, and 100 + 11 + 1.65 gives the total of
  // 112.65.
  const header = { extra_fee: 11, meta: { service_charge: 11 } }
  const { p_sale, p_items } = saleOf([{ product, quantity: 1 }], header)
  const untaxed = p_items.map((item) => ({ ...item, tax_rate_id, tax_rate: 0, tax_amount: 0 }))
  const sums = { tax: 1.65, total: 112.65, paid: 112.65 }
  await sell(shop.owner, { p_sale: { ...p_sale, ...sums }, p_items: untaxed })
  // The refund lists just the goods, which carry no tax themselves, yet its note has to give back
  // the 1.65 on the charge.
  const refund = (await shop.owner.rpc('post_refund', {
    p_refund: { sale_id: p_sale.id },
    p_items: [{ product_id: product.id, quantity: 1 }],
  })) as { id: string }
  await zatcaService.sign(shop.owner, 'refund', refund.id)
  const read = (await documents(shop)).map(({ signed_xml: xml }) => readInvoice(xml ?? ''))
  // documentXml writes two TaxTotal elements; the condition picks the one that has the breakdown
  // by category.
  const taxes = read.map((document) => document.text('//cac:TaxTotal[cac:TaxSubtotal]/cbc:TaxAmount'))
  expect(taxes).toEqual(['1.65', '1.65'])
})

it('a wrong one-time code registers nothing', async () => {
  const shop = await newStore()
  await zatcaService.saveConfig(shop.owner, unitConfig('sandbox'))
  await expect(zatcaService.onboard(shop.owner, '000000')).rejects.toThrow('OTP is invalid')
  // The configuration was saved before the code was refused, so a saved unit alone must not count
  // as registered.
  expect((await zatcaService.statusSummary(shop.owner)).onboarded).toBe(false)
})

it('real registration wants a real address', async () => {
  const shop = await newStore()
  await expect(zatcaService.saveConfig(shop.owner, unitConfig('production'))).rejects.toMatchObject({
    code: 'unit_incomplete',
  })
  const { device } = await zatcaService.saveConfig(shop.owner, unitConfig('simulation'))
  expect(device?.national_address.city).toBe('')
  // Switching to production succeeds although the address is still incomplete, so registration has
  // to check it again.
  await zatcaService.resetOnboarding(shop.owner, 'production')
  await expect(zatcaService.onboard(shop.owner, '123456')).rejects.toMatchObject({ code: 'unit_incomplete' })
})

it('what the authority does not answer for waits and goes later, once', async () => {
  const shop = await openShop('sandbox')
  await mood(shop, 'away')
  const sale = await sold(shop)
  const first = await zatcaService.sign(shop.owner, 'sale', sale)
  expect(first.status).toBe('pending')
  expect(isPhase2Qr(first.qr)).toBe(true)
  // Until the first try has ended it holds the document, and retryPending would pass it over.
  await expectReturned(shop)
  await mood(shop, 'open')
  // The failed try moved the next one 30 seconds away (30 × 2^0). A retry that a person asks for
  // does not wait for that.
  expect(await zatcaService.retryPending(shop.owner)).toEqual({ retried: 1, succeeded: 1 })
  expect((await seen(shop)).taken).toHaveLength(1)

  await mood(shop, 'slow')
  const slow = await sold(shop)
  // The signature comes back while the sending still hangs, so the document stays held by that
  // first try.
  expect(await zatcaService.sign(shop.owner, 'sale', slow)).toMatchObject({ status: 'pending' })
  // Somebody is sending it: a second try would send it twice.
  expect(await zatcaService.retryPending(shop.owner)).toEqual({ retried: 0, succeeded: 0 })
  await mood(shop, 'open')
  await expectStatuses(shop, 'reported', 'reported')
  // One for each sale: neither the failed try nor the refused retry led to a second delivery.
  expect((await seen(shop)).taken).toHaveLength(2)
})

it('a refused document stays, and another follows it when a person asks; the owner is told why', async () => {
  const shop = await openShop('sandbox')
  await mood(shop, 'refusing')
  const sale = await sold(shop)
  await zatcaService.sign(shop.owner, 'sale', sale)
  await expectStatuses(shop, 'rejected')
  const [row] = await zatcaService.listInvoices(shop.owner, { status: 'rejected' })
  const detail = await zatcaService.getInvoiceXml(shop.owner, row?.id ?? '')
  expect(detail.errors.map(({ message }) => message)).toEqual(['The buyer does not exist'])
  // tellRejection joins the messages with a separator; with a single error the body is that
  // message alone.
  expect(
    await shop.owner.select('merchant_notifications', { filters: { source: 'eq.zatca' } }),
  ).toMatchObject([{ body: 'The buyer does not exist' }])

  // Passes the id of the refused document the person was looking at. A replacement is made only if
  // that one is still the sale's latest, which makes repeated requests harmless.
  const again = () => zatcaService.sign(shop.owner, 'sale', sale, row?.id)
  await again()
  await expectStatuses(shop, 'rejected', 'rejected')
  // Asked about the first, there is a second already: nothing is made that nobody wants.
  await again()
  await mood(shop, 'open')
  const [second] = await zatcaService.listInvoices(shop.owner, { limit: 1 })
  const asked = () => zatcaService.sign(shop.owner, 'sale', sale, second?.id)
  // Two requests about the same refused document arrive together, and only one replacement may
  // come of them.
  await Promise.all([asked(), asked()])
  await expectStatuses(shop, 'rejected', 'rejected', 'reported')
  const made = await documents(shop)
  // Refused documents keep their place: each replacement takes a new counter value and links to
  // the hash before it.
  expect(faultsInChain(made)).toEqual([])
  // A replacement tells of the same sale, so number, date and time stay as they were, while
  // counter and hash move on.
  const fixed = ['cbc:ID', 'cbc:IssueDate', 'cbc:IssueTime'].map((name) => `/inv:Invoice/${name}`)
  const said = made.map(({ signed_xml }) => fixed.map((path) => readInvoice(signed_xml).text(path)).join())
  expect(new Set(said).size).toBe(1)
  // Once the authority has accepted an invoice, only a credit note (381) can undo the sale.
  // Further down, a sale whose only document was refused can still be voided.
  await expect(shop.owner.rpc('void_sale', { p_sale_id: sale })).rejects.toThrow('381')

  await mood(shop, 'refusing')
  const unwanted = await sold(shop)
  await zatcaService.sign(shop.owner, 'sale', unwanted)
  await expectStatuses(shop, 'rejected', 'rejected', 'reported', 'rejected')
  await shop.owner.rpc('void_sale', { p_sale_id: unwanted })
})

it('a till that never asks leaves no sale without its document; a voided sale has none', async () => {
  const shop = await openShop('mock')
  // The row lock on the unit lasts as long as this transaction. Selling and voiding both finish
  // inside it, so the void surely comes before any signature.
  await database().platform(async (db) => {
    // Nothing is signed while somebody else holds the unit.
    await db.query('select from platform.einvoicing_units where tenant_id = $1 for update', [shop.id])
    await shop.owner.rpc('void_sale', { p_sale_id: await sold(shop) })
  })
  const kept = await sold(shop)
  // A transfer is not a completed sale until somebody confirms it, so no document may appear for
  // it yet.
  const transfer = await sold(shop, { payment_method: 'bankak', meta: { trx_last4: '1234' } })
  const waiting = () =>
    database().platform(
      (db) => db.value<number>`select count(*) from platform.einvoicing_queue where tenant_id = ${shop.id}`,
    )
  // An empty queue means that nothing is left to send, so the list read next is final and not
  // merely early.
  await expect.poll(waiting, { timeout: 30_000 }).toBe(0)
  expect((await documents(shop)).map(({ sale_id }) => sale_id)).toEqual([kept])
  await expect(shop.owner.rpc('void_sale', { p_sale_id: kept })).rejects.toThrow('381')

  // Whoever finds the transfer on the account completes the sale.
  await database().platform((db) =>
    db.query(`update sales set status = 'completed' where id = $1`, [transfer]),
  )
  // Completing the sale is enough to get its document; nobody calls sign here either.
  await expectStatuses(shop, 'reported', 'reported')
})

it('fifty tills at once, on two servers, share no counter and fork no chain', async () => {
  const { databaseUrl, dataFolder, taxAuthority } = testServer()
  // The second server shares the database and the data folder but no memory, so counter and chain
  // have to be guarded in the database.
  const second = await runServer({
    DATABASE_URL: databaseUrl,
    DATA_FOLDER: dataFolder,
    EINVOICE_URL: taxAuthority,
  })
  const shop = await openShop('mock')
  const till = await shop.as('cashier')
  const token = till.headers().Authorization?.replace('Bearer ', '') ?? ''
  const otherTill = new ApiClient({ ...till.cfg, authUrl: `${second.origin}/auth/v1` }, () => token)
  // At most 39 pieces each, since randomInt leaves out its upper bound: 50 × 39 = 1950, well
  // within the stock of 10,000.
  const sales = await Promise.all(Array.from({ length: 50 }, () => sold(shop, {}, randomInt(1, 40))))
  // Each sale is asked for on both servers at once, a hundred requests for fifty documents.
  await Promise.all(
    sales.flatMap((id) => [till, otherTill].map((server) => zatcaService.sign(server, 'sale', id))),
  )
  await second.end('SIGTERM')
  const invoices = await documents(shop)
  expect(new Set(invoices.map(({ sale_id }) => sale_id))).toEqual(new Set(sales))
  expect(faultsInChain(invoices)).toEqual([])
})

it('a seller whose documents hang keeps nobody else waiting', async () => {
  const [slow, other] = [await openShop('sandbox'), await openShop('sandbox')]
  await mood(slow, 'slow')
  // More than a server takes up at once. Nobody asks for them: it finds them by itself.
  for (let count = 0; count < 60; count += 1) await sold(slow)
  await sold(other)
  await expectStatuses(other, 'reported')
  // Nothing of the slow seller had been taken when the other's invoice was reported, so that one
  // did overtake the queue.
  expect((await seen(slow)).taken).toEqual([])
  await mood(slow, 'open')
})

it('a new certificate goes on with counter and chain; what waits goes under the old one', async () => {
  const shop = await openShop('sandbox')
  await mood(shop, 'away')
  await zatcaService.sign(shop.owner, 'sale', await sold(shop))
  await expectReturned(shop)
  // The unit cannot move to another environment while it has a certificate; resetOnboarding has to
  // release it first.
  await expect(
    zatcaService.saveConfig(shop.owner, unitConfig('simulation', shop.vatNumber)),
  ).rejects.toMatchObject({ code: 'certificate_bound' })
  const reset = await zatcaService.resetOnboarding(shop.owner, 'mock')
  // Resetting gives up the certificate but not the counter, which would otherwise start again and
  // break the chain.
  expect(reset).toMatchObject({ onboarded: false, device: { environment: 'mock', last_icv: 1 } })
  await expect(zatcaService.sign(shop.owner, 'sale', await sold(shop))).rejects.toMatchObject({
    code: 'not_onboarded',
  })
  await zatcaService.onboard(shop.owner, '654321')
  await zatcaService.sign(shop.owner, 'sale', await sold(shop))
  await mood(shop, 'open')
  await zatcaService.retryPending(shop.owner)
  const rows = await documents(shop)
  // Three sales, two documents: the one made between reset and registration was refused a
  // signature and has no row.
  expect(rows.map(({ icv, status }) => [icv, status])).toEqual([
    [1, 'reported'],
    [2, 'reported'],
  ])
  expect(rows[1]?.pih).toBe(rows[0]?.invoice_hash)
  // Only the first document went to the authority, under its sandbox certificate; the second
  // belongs to 'mock' and was accepted within the server.
  expect((await seen(shop)).taken).toHaveLength(1)
  const kept = await database().platform(
    (db) =>
      db.value<number>`select count(*) from platform.einvoicing_certificates where tenant_id = ${shop.id}`,
  )
  // The old certificate is kept for as long as a document waits under it. Once that one is
  // reported, recordVerdict has the unused certificate dropped.
  expect(kept).toBe(1)
})

it('what has waited for hours is told once, until all is sent; a new certificate takes it along', async () => {
  const shop = await openShop('sandbox')
  await mood(shop, 'estranged')
  const sales = [await sold(shop), await sold(shop)]
  for (const sale of sales) await zatcaService.sign(shop.owner, 'sale', sale)
  const notices = () => shop.owner.select('merchant_notifications', { filters: { source: 'eq.zatca' } })
  await expectReturned(shop)
  // Both documents have failed by now or are about to, but neither has waited the two hours after
  // which tellWaiting speaks.
  expect(await notices()).toEqual([])
  // Ageing one of the two is enough, since the oldest in the queue decides. 07:15 UTC is 10:15 on
  // the store's clock, the time expected in the notice.
  await database().platform(
    (db) => db.rows`
      update platform.einvoicing_queue set created_at = '2026-03-04T07:15Z' where tenant_id = ${shop.id} and source_id = ${sales[0]}`,
  )
  await zatcaService.retryPending(shop.owner)
  // A list of exactly one: both retried documents report their failure, and the second only
  // updates the notice of the first.
  expect(await notices()).toMatchObject([
    { severity: 'danger', body: expect.stringMatching(/^منذ 2026\/03\/04 10:15 — لم تعد الهيئة تقبل شهادة/) },
  ])

  const before = await documents(shop)
  await zatcaService.onboard(shop.owner, '123456')
  await expectStatuses(shop, 'reported', 'reported')
  const after = await documents(shop)
  // Signing anew under the next certificate leaves the hash alone, because it does not cover the
  // parts that signing adds. Later documents that link to it therefore stay valid.
  expect(after.map((row) => row.invoice_hash)).toEqual(before.map((row) => row.invoice_hash))
  expect(faultsInChain(after)).toEqual([])
  // The signature is part of the QR code, so the stored code has to be replaced together with the
  // XML.
  expect(after.map((row) => row.qr)).toEqual(after.map((row) => readInvoice(row.signed_xml).text(qrPath)))
  // endWaiting removes the notice only when no tried or older document is left in the queue.
  expect(await notices()).toEqual([])
})

it('only the owner changes the registration; a cashier has sales signed', async () => {
  const shop = await openShop('mock')
  const till = await shop.as('cashier')
  const sale = await sold(shop)
  // Kept as functions so that each call starts inside its own expectation; started here, a
  // rejection could go unhandled before its turn.
  const calls = [
    () => zatcaService.saveConfig(till, unitConfig('mock')),
    () => zatcaService.resetOnboarding(till),
    () => zatcaService.onboard(till, '123456'),
    () => zatcaService.retryPending(till),
    () => zatcaService.listInvoices(till),
  ]
  for (const call of calls) await expect(call()).rejects.toMatchObject({ status: 403 })
  const { qr } = await zatcaService.sign(till, 'sale', sale)
  // Tag 2 of the QR code holds the seller's VAT number.
  expect(decodeZatcaTlv(qr ?? '').get(2)).toBe(shop.vatNumber)
  const stranger = await newStore()
  // The answer is about the stranger's own missing registration and gives away nothing of the
  // other store's sale.
  await expect(zatcaService.sign(stranger.owner, 'sale', sale)).rejects.toMatchObject({
    code: 'not_onboarded',
  })
})
