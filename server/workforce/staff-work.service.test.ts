/*
 * Sells to one insured patient in several ways and checks how the performance report spreads the
 * sales over cash, card and credit.
 */
import { expect, it } from 'vitest'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newPatient, newProduct, saleOf, sell } from '#tests/harness/till.ts'

it('counts as cash what was taken in cash, and as credit what somebody’s account bears', async () => {
  const shop = await newStore({ type: 'pharmacy' })
  const product = await newProduct(shop, { sell_price: 100 })
  const insurer = await newCustomer(shop, { customer_type: 'insurer' })
  const patient = await newPatient(shop, insurer)
  const buy = (header: object) =>
    sell(shop.owner, saleOf([{ product, quantity: 1 }], { customer_id: patient.id, ...header }))
  // Each sale comes to 115. Here the insurer bears 92; the next leaves 100 on account, so credit
  // is 192 and cash 23 + 15 = 38.
  await buy({ credit_party_id: insurer.id, credit_party_amount: 92, paid: 23 })
  await buy({ paid: 15 })
  expect(await shop.owner.rpc('report_employee_performance', {})).toMatchObject([
    { sales_total: 230, cash_total: 38, card_total: 0, credit_total: 192 },
  ])
  // The report runs on from the first totals: cash grows by 5 and 40 to 83, credit by 115 - 5 to
  // 302.
  await buy({ payment_method: 'card' })
  await buy({ payment_method: 'credit', paid: 5 })
  await buy({ payment_method: 'split', payment_details: { cash: 40, card: 75 } })
  expect(await shop.owner.rpc('report_employee_performance', {})).toMatchObject([
    { sales_total: 575, cash_total: 83, card_total: 190, credit_total: 302 },
  ])
})
