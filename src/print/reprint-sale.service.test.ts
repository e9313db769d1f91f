import { beforeEach, expect, it } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { readSaleReceipt } from './reprint-sale.ts'

beforeEach(() => useAppStore.setState({ settings: { country: 'SA' } }))

it('reads back what a sale says on paper: customer, rates, serials, and the batches that were drawn', async () => {
  const store = await newStore({ country: 'SA' })
  const [rate] = (await store.owner.insert('tax_rates', { name: 'أساسية', rate: 15, zatca_code: 'S' })) as {
    id: string
  }[]
  const customer = await newCustomer(store, { name: 'الواحة', vat_number: '310000000000003' })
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
  expect(receipt).toMatchObject({
    invoiceNumber: sold.invoice_number,
    customerName: 'الواحة',
    customerVat: '310000000000003',
    total: sold.total,
    extraFeeLabel: 'توصيل',
  })
  const byName = Object.fromEntries(receipt.items.map((item) => [item.name, item]))
  expect(byName.بنادول).toMatchObject({
    batches: [{ batchNumber: 'B-7', expiryDate: '2099-01-31', qty: 2 }],
    zatcaCode: null,
  })
  expect(byName.هاتف).toMatchObject({ batches: [], zatcaCode: 'S', serials: ['1234'], discount: 1 })
  expect(signedQr).toBeNull()
})
