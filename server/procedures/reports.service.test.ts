/*
 * Posts sales, refunds, exchanges and voids in new stores and holds the reports to sums worked out
 * by hand. Each test opens a store of its own, so the totals contain its own postings and nothing
 * from the others. Prices are before tax, which adds 15% in the tests that sell.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { besideAnotherPosting } from '#tests/harness/books.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'

it('every report answers, and agrees with the others and with the ledger', async () => {
  const shop = await newStore()
  await shop.owner.insert('settings', [
    { key: 'loyalty_enabled', value: '1' },
    { key: 'loyalty_earn_rate', value: '10' },
  ])
  const tea = await newProduct(shop, { sell_price: 10, cost_price: 6 })
  const saad = await newCustomer(shop)
  // 4 × 10 − 2 = 38 before tax and 43.70 with it, the whole of the cash expected below.
  const sold = saleOf([{ product: tea, quantity: 4, discount: 2 }])
  await sell(shop.owner, sold)
  // 20 before tax and 23 with it, all of it owed; the one tea that comes back leaves 11.50.
  const onCredit = saleOf([{ product: tea, quantity: 2 }], {
    payment_method: 'credit',
    customer_id: saad.id,
    loyalty_earn: 2,
  })
  await besideAnotherPosting(shop.id, () => sell(shop.owner, onCredit))
  // Voided below, so its 90 must not show up in the figures.
  const dropped = saleOf([{ product: tea, quantity: 9 }])
  await besideAnotherPosting(shop.id, () => sell(shop.owner, dropped))
  await shop.owner.rpc('void_sale', { p_sale_id: dropped.p_sale.id })
  await shop.owner.rpc('post_refund', {
    p_refund: { sale_id: onCredit.p_sale.id },
    p_items: [{ product_id: tea.id, quantity: 1 }],
  })
  await shop.owner.rpc('post_expense', { p_expense: { id: randomUUID(), title: 'ماء', amount: 5 } })

  const read = (name: keyof ProcedureArgs, args: object = {}) => shop.owner.rpc(name, args as never)
  const summary = (await read('dashboard_summary')) as Record<string, number>
  // Sales stand before refunds, 38 + 20 = 58, and so does their cost, 6 × 6 = 36. Tax is already
  // net of the refund: 8.7 − 1.5 = 7.2.
  expect(summary).toMatchObject({
    today_sales: 58,
    today_tax: 7.2,
    today_discounts: 2,
    today_invoices: 2,
    today_cogs: 36,
    today_refunds: 10,
    today_refunds_cogs: 6,
    today_expenses: 5,
    today_profit: 58 - 36 - 5 - 10 + 6,
    cash_sales: 43.7,
    card_sales: 0,
    credit_sales: 23,
    customer_balance: 11.5,
    all_sales: 58,
    sale_count: 2,
    top_products: [{ pn: tea.name, qty: 6, amt: 58 }],
  })
  const week = summary.week_chart as unknown as { value: number }[]
  // The week ends today, and days without trade are present as zeros.
  expect(week.map(({ value }) => value)).toEqual([0, 0, 0, 0, 0, 0, 58])
  expect(await read('report_top_products')).toEqual([{ product_id: tea.id, pn: tea.name, qty: 6, amt: 58 }])
  expect(await read('report_tax')).toMatchObject({ taxable: 48, vat: 7.2, total: 55.2, count: 2 })
  expect(await read('report_sales')).toEqual([expect.objectContaining({ invoices: 2, total: 58 })])
  expect(await read('report_sales', { p_group: 'day' })).toEqual([
    expect.objectContaining({ invoices: 2, total: 58 }),
  ])
  expect(await read('report_overview')).toMatchObject({ retail_sales: 58, retail_count: 2 })
  expect(await read('report_aging')).toMatchObject([{ party_id: saad.id, balance: 11.5, b0_30: 11.5 }])
  expect(await read('report_aging_buckets', { p_basis: 'due' })).toMatchObject([
    { current_due: 11.5, total: 11.5 },
  ])
  expect(await read('report_pdf_details')).toMatchObject({ top_customers: [{ cnt: 1, balance: 11.5 }] })
  // With zero days, a purchase of a moment ago already lies before the limit.
  expect(await read('customers_inactive', { p_days: 0 })).toHaveLength(1)
  // The credit sale's 23 at a rate of 10 earn 2.3, not the 2 that the sale itself sent, and the
  // refund leaves `earned` as it was.
  expect(await read('loyalty_summary')).toMatchObject({
    earned: 2.3,
    redeemed: 0,
    top_customer: { customer_id: saad.id, points: 2.3 },
  })
  expect(await read('loyalty_summary', { p_to: '2020-01-01' })).toMatchObject({
    count: 0,
    top_customer: null,
  })
  const cashier = await shop.as('cashier')
  await expect(cashier.rpc('dashboard_summary', {})).rejects.toMatchObject({ status: 403 })
})

it('who owes the smallest coin of a currency is among those who owe', async () => {
  const shop = await newStore({ country: 'KW' })
  const { id: party_id } = await newCustomer(shop)
  // A report that rounded to two places would lose this customer.
  await shop.owner.rpc('post_journal_entry', {
    p_entry: { description: 'فلس' },
    p_lines: [
      { account_code: '1103', debit: 0.001, party_type: 'customer', party_id },
      { account_code: '4102', credit: 0.001 },
    ],
  })
  expect(await shop.owner.rpc('report_aging', {})).toMatchObject([{ party_id, balance: 0.001 }])
})

it('the tax of a period is what is owed, also after an exchange and its void', async () => {
  const shop = await newStore()
  const dress = await newProduct(shop, { sell_price: 149 })
  const larger = await newProduct(shop, { sell_price: 149 })
  // Run after each step: the dashboard and the tax report must agree, and an exchange paid for by
  // the returned goods must leave nothing on credit. 15% of 149 is 22.35.
  const tax = async () => {
    const { today_tax, credit_sales } = (await shop.owner.rpc('dashboard_summary', {})) as Record<
      string,
      number
    >
    expect(await shop.owner.rpc('report_tax', {})).toMatchObject({ vat: today_tax })
    expect(credit_sales).toBe(0)
    return today_tax
  }
  const sold = await sell(shop.owner, saleOf([{ product: dress, quantity: 1 }]))
  expect(await tax()).toBe(22.35)
  const back = (await shop.owner.rpc('post_refund', {
    p_refund: { sale_id: sold.id, reason: 'استبدال' },
    p_items: [{ product_id: dress.id, quantity: 1 }],
  })) as { id: string }
  expect(await tax()).toBe(0)
  const items = [{ product: larger, quantity: 1 }]
  // `exchange_refund_id` ties the new sale to the goods that came back.
  const fresh = await sell(shop.owner, saleOf(items, { exchange_refund_id: back.id }))
  expect(await tax()).toBe(22.35)
  await shop.owner.rpc('void_sale', { p_sale_id: fresh.id })
  expect(await tax()).toBe(0)
})

it('what exchanged goods cost takes nothing off the profit on sales', async () => {
  const shop = await newStore()
  const tea = await newProduct(shop, { sell_price: 10, cost_price: 6 })
  const cake = await newProduct(shop, { sell_price: 20, cost_price: 15 })
  const sold = await sell(shop.owner, saleOf([{ product: tea, quantity: 1 }]))
  const back = (await shop.owner.rpc('post_refund', {
    p_refund: { sale_id: sold.id, reason: 'استبدال' },
    p_items: [{ product_id: tea.id, quantity: 1 }],
  })) as { id: string }
  const fresh = await sell(
    shop.owner,
    saleOf([{ product: cake, quantity: 1 }], { exchange_refund_id: back.id }),
  )
  const summary = () => shop.owner.rpc('dashboard_summary', {})
  const sales = { today_sales: 10, today_cogs: 6 }
  // The first sale keeps its 10 and its cost of 6. Beside the returns stands −9, as 6 came back
  // and 15 went out, so the profit is 10 + 20 − 10 − (6 + 9) = 5.
  expect(await summary()).toMatchObject({ ...sales, today_refunds_cogs: 6 - 15, today_profit: 20 - 15 })
  await shop.owner.rpc('void_sale', { p_sale_id: fresh.id })
  // With the cake's sale voided, the tea is simply returned: 10 − 10 − (6 − 6) = 0.
  expect(await summary()).toMatchObject({ ...sales, today_refunds_cogs: 6, today_profit: 0 })
})
