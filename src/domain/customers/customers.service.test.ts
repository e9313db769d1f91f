import { beforeAll, expect, it } from 'vitest'
import { allDatesRange } from '#src/ui/date-presets.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { customerPaymentsApi, fetchCustomerStatement } from './customer-payments.ts'
import { type CustomerInput, type CustomerPageQuery, customersApi } from './customers.ts'
import { customerStats } from './records.ts'

let shop: TestStore
beforeAll(async () => {
  shop = await newStore()
})

const input = (name: string, fields: Partial<CustomerInput> = {}): CustomerInput => ({
  name,
  phone: null,
  email: null,
  address: null,
  notes: null,
  vat_number: null,
  credit_limit: 0,
  customer_type: 'retail',
  price_list_id: null,
  ...fields,
})

it('customers are found, changed, filtered by debt and removed', async () => {
  const { owner } = shop
  const saad = await customersApi.create(owner, input('سعد', { phone: '0501234567', credit_limit: 10 }))
  const mona = await customersApi.create(owner, input('منى'))
  expect((await customersApi.search(owner, '0501')).map(({ id }) => id)).toEqual([saad.id])
  expect(await customersApi.update(owner, mona.id, { name: 'منى علي' })).toMatchObject({ name: 'منى علي' })

  // Paid in advance, so that the balance is below zero.
  const paid = await customerPaymentsApi.record(owner, {
    customerId: mona.id,
    amount: 40,
    paymentMethod: 'cash',
    type: 'deposit',
    notes: null,
  })
  expect(paid).toMatchObject({ balance_after: -40, entry_number: expect.any(String) })
  expect(await customerPaymentsApi.byCustomer(owner, mona.id)).toMatchObject([
    { amount: 40, type: 'deposit', customer_name: 'منى علي' },
  ])
  expect(await fetchCustomerStatement(owner, mona.id)).toMatchObject([{ credit: 40, debit: 0 }])

  const page = (filter: CustomerPageQuery['filter'], ids?: string[], search = '') =>
    customersApi.page(owner, { page: 0, pageSize: 1, search, date: allDatesRange, filter }, ids)
  expect(await page('debtors')).toMatchObject({ rows: [], total: 0 })
  expect(await page('no_debt')).toMatchObject({ rows: [{ id: mona.id }], total: 2 })
  expect(await page('over_limit', [])).toEqual({ rows: [], total: 0 })
  expect(await page('over_limit', [saad.id, mona.id])).toMatchObject({ rows: [{ id: saad.id }], total: 2 })
  expect(customerStats(await customersApi.light(owner, allDatesRange))).toMatchObject({
    total: 2,
    totalBalance: -40,
  })

  await customersApi.remove(owner, saad.id)
  expect(await customersApi.get(owner, saad.id)).toBeNull()
  await expect(customersApi.update(owner, saad.id, {})).rejects.toThrow('لم يُرجِع الخادم العميل المُحدَّث')
})

it('nothing is paid for nothing', async () => {
  const payment = { customerId: '', amount: 0, paymentMethod: 'cash', type: 'payment' as const, notes: null }
  await expect(customerPaymentsApi.record(shop.owner, payment)).rejects.toThrow(
    'مبلغ الدفعة يجب أن يكون أكبر من صفر',
  )
})
