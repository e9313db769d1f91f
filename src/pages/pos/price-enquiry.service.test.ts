/*
 * Runs enquirePrice against a store from the test harness with a real log table. Five enquiries
 * are made in one test, and the rows they leave are read back at the end, so their order matters.
 */
import { expect, it } from 'vitest'
import { database, newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct } from '#tests/harness/till.ts'
import { enquirePrice } from './price-enquiry.ts'

it('answers what the customer would pay, what is there, and notes every enquiry that came to its end', async () => {
  const shop = await newStore()
  const till = await shop.as('cashier')
  const customer = await newCustomer(shop)
  const goods = { name: 'هاتف', barcode: '628', stock_qty: 0, track_serial: true, wholesale_price: 9 }
  const phone = await newProduct(shop, goods)
  await shop.owner.insert('serial_numbers', { product_id: phone.id, serial: 'A1' })
  await shop.owner.insert('customer_prices', { customer_id: customer.id, product_id: phone.id, price: 7 })
  const asked = (customerId: string | null, isLatest = true, wholesale = false) => ({
    customerId,
    userId: null,
    features: { wholesale },
    isLatest: () => isLatest,
  })

  // The barcode is typed in Arabic digits and still finds 628. The customer's own price of 7 is
  // the one returned.
  expect(await enquirePrice(till, '٦٢٨', asked(customer.id))).toMatchObject({
    product: { id: phone.id },
    price: 7,
    serialCount: 1,
    nearestExpiry: null,
  })
  expect((await enquirePrice(till, 'هات', asked(null)))?.price).toBe(phone.sell_price)
  expect((await enquirePrice(till, '628', asked(null, true, true)))?.price).toBe(9)
  // Overtaken before its look-up ended, so it returns null and leaves no row: five calls, four
  // notes.
  expect(await enquirePrice(till, 'half a wo', asked(null, false))).toBeNull()
  expect(await enquirePrice(till, 'no such thing', asked(null))).toBeNull()

  const log = () =>
    database().platform(
      (db) => db.rows<{ barcode: string; price_shown: number | null }>`
        select barcode, price_shown from item_enquiries where tenant_id = ${shop.id} order by created_at`,
    )
  // Nobody waits for the notes.
  await expect.poll(log).toHaveLength(4)
  // The second row came from a search by part of the name, yet it holds the product's barcode. The
  // typed text is noted only when nothing was found.
  expect((await log()).map((row) => [row.barcode, row.price_shown])).toEqual([
    ['628', 7],
    ['628', 10],
    ['628', 9],
    ['no such thing', null],
  ])
})
