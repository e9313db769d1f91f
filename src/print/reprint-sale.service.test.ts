/*
 * Runs the receipt readers against a store made anew for each test, so expected figures come from
 * sales and refunds that were really posted. The harness creates customers and products and posts
 * the sale; its row is then read back by id and handed to readSaleReceipt or readCreditNote.
 * Preferences and settings sit in stores shared by the module, so a value that one test sets stays
 * until something sets it again.
 */
import { beforeEach, expect, it } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { activityLogApi } from '#src/domain/activity/activity-log.ts'
import { refundsApi } from '#src/domain/sales/refunds.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { recordPrintedDrawer } from './drawer-log.ts'
import { readCreditNote } from './refund-receipt.ts'
import { readSaleReceipt } from './reprint-sale.ts'

beforeEach(() => useAppStore.setState({ settings: { country: 'SA' } }))

it('puts on record that paper opened the drawer', async () => {
  // The first call runs before the preference is switched on, the second after it. The expected
  // array has one entry and toMatchObject compares lengths, so a record from the first call would
  // fail the test.
  const { owner } = await newStore()
  const print = () => recordPrintedDrawer(owner, 'إعادة طباعة INV-000001')
  await print()
  useDevicePrefs.setState({ openCashDrawer: true })
  await print()
  const { rows } = await activityLogApi.search(owner, { action: 'drawer_opened' })
  expect(rows).toMatchObject([{ details: 'إعادة طباعة INV-000001' }])
})

it('reads back what a sale says on paper: customer, rates, serials, and the batches that were drawn', async () => {
  const store = await newStore({ country: 'SA' })
  const [rate] = (await store.owner.insert('tax_rates', { name: 'أساسية', rate: 15, zatca_code: 'S' })) as {
    id: string
  }[]
  const customer = await newCustomer(store, { name: 'الواحة', vat_number: '310000000000003' })
  // Stock and batch are both 5, while the sale draws 2: the receipt has to show the quantity
  // drawn.
  const medicine = await newProduct(store, { name: 'بنادول', track_batch: true, stock_qty: 5 })
  await store.owner.insert('product_batches', {
    product_id: medicine.id,
    batch_number: 'B-7',
    expiry_date: '2099-01-31',
    qty: 5,
  })
  const phone = await newProduct(store, { name: 'هاتف' })
  const sale = saleOf(
    [
      { product: medicine, quantity: 2 },
      { product: phone, quantity: 1, discount: 1, extra: { tax_rate_id: rate?.id, serials_json: ['1234'] } },
    ],
    { customer_id: customer.id, meta: { extra_fee_label: 'توصيل' }, extra_fee: 4 },
  )
  const sold = await sell(store.owner, sale)
  const row = await salesApi.byId(store.owner, sold.id)
  if (!row) throw new Error('The sale is gone')

  const { receipt, signedQr } = await readSaleReceipt(store.owner, row)
  // The 30 is the stored subtotal with the line discount of 1 added back, and that same 1 is the
  // receipt's discount.
  expect(receipt).toMatchObject({
    invoiceNumber: sold.invoice_number,
    customerName: 'الواحة',
    customerVat: '310000000000003',
    subtotal: 30,
    discount: 1,
    total: sold.total,
    extraFeeLabel: 'توصيل',
  })
  // Looked up by name, so the order of the lines doesn't matter; the names must differ, or the
  // later line would replace the earlier.
  const byName = Object.fromEntries(receipt.items.map((item) => [item.name, item]))
  expect(byName.بنادول).toMatchObject({
    batches: [{ batchNumber: 'B-7', expiryDate: '2099-01-31', qty: 2 }],
    zatcaCode: null,
  })
  expect(byName.هاتف).toMatchObject({ batches: [], zatcaCode: 'S', serials: ['1234'], discount: 1 })
  // Reading a receipt only looks for a signed code and doesn't sign the sale.
  expect(signedQr).toBeNull()
})

it('writes on a credit note what had been paid for the goods, and that it came off a debt', async () => {
  const store = await newStore({ country: 'SA' })
  const customer = await newCustomer(store, { name: 'الواحة' })
  const phone = await newProduct(store, { name: 'هاتف', sell_price: 100 })
  const serials_json = ['A1', 'A2']
  const lines = [{ product: phone, quantity: 2, discount: 20, extra: { serials_json } }]
  const sold = await sell(store.owner, saleOf(lines, { customer_id: customer.id, payment_method: 'credit' }))
  // The request carries the full price of 100 and no discount; the sale's line has to supply it.
  const goods = { product_id: phone.id, product_name: 'هاتف', quantity: 1, unit_price: 100, serials: ['A2'] }
  const { id } = await refundsApi.create(store.owner, { saleId: sold.id, items: [goods] })
  const refund = await refundsApi.byId(store.owner, id)
  if (!refund) throw new Error('The refund is gone')

  const { note } = await readCreditNote(store.owner, refund)
  // Two phones at 100 less 20 leave 180, so one is worth 90. With 15% tax of 13.5 that makes
  // 103.5, and 100 - 90 gives the discount of 10.
  expect(note).toMatchObject({
    originalInvoiceNumber: sold.invoice_number,
    customerName: 'الواحة',
    subtotal: 100,
    discount: 10,
    tax: 13.5,
    total: 103.5,
    paymentMethod: 'credit',
    paid: 103.5,
    items: [{ quantity: 1, unitPrice: 100, discount: 10, total: 90, taxRate: 15, serials: ['A2'] }],
  })
})
