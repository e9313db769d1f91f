/*
 * Adjusts the points of one customer by hand and then reads the ledger, the ranking and the
 * refusals. The steps build on each other's balance, so their order counts.
 */
import { expect, it } from 'vitest'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer } from '#tests/harness/till.ts'
import { loyaltyApi } from './loyalty-ledger.ts'

it('points are given and taken by hand with a reason, once each, and never below zero', async () => {
  const shop = await newStore()
  const customer = await newCustomer(shop, { name: 'سعد' })
  const other = await newCustomer(shop)
  const adjust = (points: number, key?: string, note = 'بطاقة قديمة') =>
    loyaltyApi.adjust(shop.owner, { customerId: customer.id, points, note }, key)

  expect(await adjust(30.5, 'first press')).toBe(30.5)
  // The same key answers 30.5 again rather than 61.
  expect(await adjust(30.5, 'first press')).toBe(30.5)
  expect(await adjust(-10)).toBe(20.5)
  // One tenth more than the 20.5 left is refused, and the balance stays as it was for the next
  // steps.
  await expect(adjust(-20.6)).rejects.toThrow('الخصم يتجاوز الرصيد (20.5)')
  await expect(adjust(5, undefined, ' ')).rejects.toThrow()
  expect(await adjust(-20.5)).toBe(0)
  await loyaltyApi.adjust(shop.owner, { customerId: other.id, points: 7, note: 'هدية' })

  expect(await loyaltyApi.page(shop.owner, customer.id, { page: 0, pageSize: 2 })).toMatchObject({
    rows: [
      { points: -20.5, balance_after: 0, kind: 'adjust', customer_name: 'سعد', invoice_number: null },
      { points: -10, balance_after: 20.5 },
    ],
    total: 3,
  })
  // Three entries of the first customer and one of the other; the repeated and refused calls left
  // none.
  expect(await loyaltyApi.all(shop.owner, null)).toHaveLength(4)
  // The first customer is down to zero and so drops out of the ranking.
  expect(await loyaltyApi.topCustomers(shop.owner)).toMatchObject([{ id: other.id, loyalty_points: 7 }])
  const cashier = await shop.as('cashier')
  await expect(
    loyaltyApi.adjust(cashier, { customerId: customer.id, points: 100, note: 'لي' }),
  ).rejects.toMatchObject({ status: 403 })
})
