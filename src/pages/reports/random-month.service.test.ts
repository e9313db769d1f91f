import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { callProcedure } from '#server/procedure.ts'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { loadProcedures } from '#server/procedures/registry.ts'
import { callerOf } from '#server/seed/history.ts'
import { customDateRange } from '#src/core/date-presets.ts'
import { currencyByCode, MoneyFormatter } from '#src/core/money.ts'
import { round2 } from '#src/core/rounding.ts'
import { dashboardApi } from '#src/domain/reports/dashboard.ts'
import { hourlySalesBuckets, todayNetProfit } from '#src/domain/reports/dashboard-figures.ts'
import { customerAgingTotals, reportsApi } from '#src/domain/reports/reports.ts'
import { besideAnotherPosting, faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, type TestProduct } from '#tests/harness/till.ts'
import { reportSummaryRows } from './reports-summary.ts'

const hour = 3_600_000
const oneDay = 24 * hour
/** The store is in Riyadh, three hours ahead, and sells until past midnight. */
const localDay = (at: Date) => new Date(at.getTime() + 3 * hour).toISOString().slice(0, 10)
const firstMidnight = Date.parse('2026-03-01T00:00:00+03:00')
const firstOf = (days: number) => localDay(new Date(firstMidnight + days * oneDay))

interface Sold {
  id: string
  items: { id: string; quantity: number }[]
  net: number
  tax: number
  discount: number
  cash: number
  bank: number
  cost: number
  isExchange: boolean
  isTouched: boolean
}

/** What a bookkeeper writes down beside the till, day by day; it shares no code with postings and reports. */
class Notebook {
  private readonly lines: { day: string; page: string; amount: number }[] = []

  add(day: string, amounts: Record<string, number>) {
    for (const [page, amount] of Object.entries(amounts)) this.lines.push({ day, page, amount })
  }

  sum(page: string, from: string, to: string): number {
    const wanted = this.lines.filter((line) => line.page === page && line.day >= from && line.day <= to)
    return round2(wanted.reduce((sum, { amount }) => sum + amount, 0))
  }
}

/** 31 days of a shop, and a few of the next month, in which some of the sales are taken back. */
async function live(shop: TestStore, seed: number, book: Notebook): Promise<void> {
  const random = seeded(seed)
  const whole = (from: number, to: number) => from + Math.floor(random() * (to - from + 1))
  const pick = <Item>(list: readonly Item[]) => list[Math.floor(random() * list.length)] as Item

  const products: (TestProduct & { cost: number })[] = []
  for (const cost of [2, 6, 11.5, 40]) {
    const product = await newProduct(shop, { cost_price: cost, sell_price: cost * 1.6, stock_qty: 5000 })
    products.push({ ...product, cost })
  }
  const buyer = await newCustomer(shop)
  const insurer = await newCustomer(shop, { name: 'شركة تأمين', customer_type: 'insurer' })
  const [supplier] = (await shop.owner.insert('suppliers', { name: 'مورد' })) as { id: string }[]
  // Who may give discounts.
  await shop.as('manager')
  const people = (await shop.owner.select('staff', {})) as {
    user_id: string
    role: string
    display_name: string
  }[]
  const person = (role: string) => people.find((one) => one.role === role) as (typeof people)[number]
  const [owner, cashier] = [person('owner'), person('manager')]
  const procedures = await loadProcedures()
  let calls = 0
  const call = async <Name extends keyof ProcedureArgs>(
    at: Date,
    name: Name,
    args: ProcedureArgs[Name],
    by = owner,
  ) => {
    const called = procedures.get(name)
    if (!called) throw new Error(name)
    const post = () => callProcedure(database(), name, called, args, callerOf(shop.id, by, at))
    return (await (calls++ % 2 === 0 ? post() : besideAnotherPosting(shop.id, post))) as never
  }

  const sales: Sold[] = []
  const awaited: Sold[] = []

  const ways = ['cash', 'cash', 'card', 'credit', 'split', 'insured', 'fee', 'transfer']
  async function sell(
    at: Date,
    header: Record<string, unknown> = {},
    { day = localDay(at), kind = pick(ways) } = {},
  ) {
    const lines = [...new Set([pick(products), pick(products)])].map((product) => ({
      product,
      quantity: whole(1, 5),
      discount: random() < 0.2 ? 1 : 0,
    }))
    const plain = saleOf(lines)
    const worth = plain.p_sale.total
    const kinds: Record<string, object> = {
      card: { payment_method: 'card' },
      credit: { payment_method: 'credit', customer_id: buyer.id },
      split: { payment_method: 'split', payment_details: { cash: 1, card: worth - 1 } },
      insured: { credit_party_id: insurer.id, credit_party_amount: 2, payment_method: 'card' },
      fee: { extra_fee: 3, discount: 1, sale_channel: 'wholesale' },
      // Waits for somebody to find it on the account, and counts nowhere until then.
      transfer: { payment_method: 'bankak', payment_details: { trx_last4: '1234' } },
    }
    const isExchange = 'exchange_refund_id' in header
    const sale = saleOf(lines, {
      created_at: at.toISOString(),
      ...(isExchange ? {} : kinds[kind]),
      ...header,
    })
    const { p_sale: sent, p_items: items } = sale
    await call(at, 'post_sale', sale as ProcedureArgs['post_sale'], cashier)
    const total = round2(sent.total)
    const insured = Number(kinds[kind] && !isExchange && kind === 'insured' ? 2 : 0)
    const cash = isExchange || kind === 'cash' || kind === 'fee' ? total : kind === 'split' ? 1 : 0
    const sold: Sold = {
      id: sent.id,
      items,
      net: total - sent.tax,
      tax: sent.tax,
      discount: sent.discount + items.reduce((sum, item) => sum + item.discount, 0),
      cash,
      bank: kind === 'credit' && !isExchange ? 0 : total - cash - insured,
      cost: lines.reduce((sum, line) => sum + line.product.cost * line.quantity, 0),
      isExchange,
      isTouched: false,
    }
    if (!isExchange && kind === 'transfer') {
      awaited.push(sold)
      return
    }
    count(sold, day, 1)
    sales.push(sold)
  }

  /** The money of a transfer counts on the day on which somebody found it; one that never came counted nowhere. */
  async function decide(at: Date) {
    const sold = awaited.shift()
    if (!sold) return
    const isFound = random() < 0.6
    const { rows } = (await call(at, 'list_transfer_reconciliations', {})) as {
      rows: { id: string; sale_id: string }[]
    }
    const id = rows.find((transfer) => transfer.sale_id === sold.id)?.id as string
    await call(at, 'reconcile_transfer_payment', { p_id: id, p_decision: isFound ? 'match' : 'reject' })
    if (!isFound) return
    count(sold, localDay(at), 1)
    sales.push(sold)
  }

  function count(sold: Sold, day: string, sign: 1 | -1) {
    const signed = (amount: number) => sign * amount
    book.add(day, {
      invoices: sign,
      [sold.isExchange ? 'exchangeSales' : 'sales']: signed(sold.net),
      tax: signed(sold.tax),
      discounts: signed(sold.discount),
      cash: signed(sold.cash),
      bank: signed(sold.bank),
      paid: signed(sold.net + sold.tax),
      cost: signed(sold.cost),
    })
  }

  async function takeBack(at: Date, sold: Sold, reason: string) {
    const [item] = sold.items
    if (!item || sold.isTouched) return null
    sold.isTouched = true
    const refund = await call(
      at,
      'post_refund',
      {
        p_refund: { sale_id: sold.id, reason },
        p_items: [{ sale_item_id: item.id, quantity: 1 }],
      },
      cashier,
    )
    const { id } = refund as { id: string }
    const [row] = (await shop.owner.select('refunds', { filters: { id: `eq.${id}` } })) as unknown as {
      total: number
      tax: number
      cogs: number
    }[]
    return { id, ...(row as { total: number; tax: number; cogs: number }) }
  }

  async function refund(at: Date, sold: Sold, exchange: boolean) {
    // What comes back on credit goes out on credit again: another test's story.
    if (exchange && sold.cash + sold.bank === 0) return
    const back = await takeBack(at, sold, exchange ? 'استبدال' : 'تالف')
    if (!back) return
    const net = back.total - back.tax
    book.add(localDay(at), {
      [exchange ? 'exchanges' : 'refunds']: net,
      refundsPaid: back.total,
      cost: -back.cogs,
    })
    if (exchange) await sell(at, { exchange_refund_id: back.id })
  }

  async function takeAway(at: Date, sold: Sold | undefined) {
    if (!sold || sold.isTouched) return
    sold.isTouched = true
    await call(at, 'void_sale', { p_sale_id: sold.id, p_reason: 'خطأ' })
    count(sold, localDay(at), -1)
  }

  for (let day = 0; day < 34; day++) {
    // From nine in the morning until half past midnight.
    const morning = firstMidnight + day * oneDay + 9 * hour
    const at = (share: number) => new Date(morning + share * 15.5 * hour)
    const today = localDay(at(0))
    const shift = randomUUID()
    await call(
      at(0),
      'open_shift',
      { p_shift_id: shift, p_opening: 100, p_opened_at: at(0).toISOString() },
      cashier,
    )
    for (const share of [0.1, 0.4, 0.7, 0.99]) await sell(at(share))
    if (random() < 0.4) await refund(at(0.75), pick(sales), false)
    if (random() < 0.3) await refund(at(0.8), pick(sales), true)
    if (day % 3 === 2) await decide(at(0.78))
    if (day % 4 === 3 || day > 31) await takeAway(at(0.85), sales.at(-whole(3, 12)))

    const spend = async (title: string, category: string, amount: number) => {
      await call(at(0.5), 'post_expense', {
        p_expense: { id: randomUUID(), title, category, amount, payment_method: 'bank' },
      })
      book.add(today, { running: amount })
    }
    if (day % 5 === 1) await spend('كهرباء', 'كهرباء', whole(20, 90))
    if (day === 27) await spend('رواتب مارس', 'رواتب', 1500)
    if (day % 9 === 4) {
      const broken = pick(products)
      await call(at(0.5), 'post_stock_adjustment', {
        p_adj: { product_id: broken.id, type: 'damage', quantity: 2 },
      })
      book.add(today, { running: 2 * broken.cost })
    }
    if (day % 10 === 6) {
      const { id, name, cost } = pick(products)
      const order = await call(at(0.2), 'create_purchase_order', {
        p_order: { supplier_id: supplier?.id },
        p_items: [{ product_id: id, product_name: name, quantity: 10, unit_price: cost }],
      })
      const { id: orderId } = order as { id: string }
      const [line] = await shop.owner.select('purchase_order_items', {
        filters: { purchase_order_id: `eq.${orderId}` },
      })
      await call(at(0.3), 'receive_purchase_order', {
        p_order_id: orderId,
        p_items: [{ item_id: String((line as { id: string }).id), qty: 10 }],
      })
      await call(at(0.4), 'post_supplier_payment', {
        p_payment: { id: randomUUID(), supplier_id: String(supplier?.id), amount: 7, payment_method: 'bank' },
      })
      book.add(today, { purchases: 10 * cost, toSuppliers: 7 })
    }
    if (day % 7 === 5) {
      await call(at(0.6), 'post_customer_payment', {
        p_payment: { id: randomUUID(), customer_id: buyer.id, amount: 9, payment_method: 'cash' },
      })
      book.add(today, { fromCustomers: 9 })
    }
    const end = at(1)
    const { expected_cash } = (await call(end, 'shift_live_stats', { p_shift_id: shift }, cashier)) as {
      expected_cash: number
    }
    const missing = day % 6 === 2 ? 2 : 0
    await call(
      end,
      'close_shift',
      {
        p_shift_id: shift,
        p_closing: expected_cash - missing,
        p_notes: 'عجز',
        p_closed_at: end.toISOString(),
      },
      cashier,
    )
    // The drawer is counted after midnight.
    book.add(localDay(end), { running: missing })
  }

  // A till that was without a connection: its month is closed, so the books take the sale, and the money that a customer
  // paid, on the first day after it.
  await shop.owner.insert('settings', [{ key: 'acct.lock_date', value: firstOf(30) }])
  const made = new Date(firstMidnight + 27.5 * oneDay).toISOString()
  await sell(
    new Date(firstMidnight + 34 * oneDay),
    { offline_synced: true, created_at: made },
    { day: firstOf(31), kind: 'card' },
  )
  await call(new Date(firstMidnight + 34 * oneDay), 'post_customer_payment', {
    p_payment: {
      id: randomUUID(),
      customer_id: buyer.id,
      amount: 5,
      payment_method: 'card',
      created_at: made,
    },
  })
  book.add(firstOf(31), { fromCustomers: 5 })
}

/** The net profit of the income statement, from the lines of the entries themselves. */
const ledgerOf = (storeId: string, from: string, to: string) =>
  database().platform(
    (db) => db.row<{ profit: number; receivables: number; payables: number }>`
    select coalesce(sum(credit - debit) filter (where a.type in ('revenue', 'expense') and posting_date >= ${from}), 0) as profit,
           coalesce(sum(debit - credit) filter (where code = '1103'), 0) as receivables,
           coalesce(sum(credit - debit) filter (where code = '2101'), 0) as payables
      from store.journal_entry_lines l join store.accounts a on a.tenant_id = l.tenant_id and a.code = l.account_code
     where l.tenant_id = ${storeId} and posting_date <= ${to}`,
  )

it.each([7, 8])('a random month reads the same everywhere (seed %i)', async (seed) => {
  const shop = await newStore()
  const book = new Notebook()
  await live(shop, seed, book)
  expect(await faultsInBooks(shop.id)).toEqual([])

  const last = firstOf(40)
  const periods: [from: string, to: string][] = [
    [firstOf(0), firstOf(30)],
    [firstOf(31), last],
    [firstOf(0), last],
    ...[3, 7, 20, 27].map((day): [string, string] => [firstOf(day), firstOf(day)]),
  ]
  const money = new MoneyFormatter(currencyByCode('SAR'))
  for (const [from, to] of periods) {
    const noted = (page: string) => book.sum(page, from, to)
    const trade = round2(noted('sales') + noted('exchangeSales') - noted('refunds') - noted('exchanges'))
    const profit = round2(trade - noted('cost') - noted('running'))
    const period = { p_from: from, p_to: to }

    const summary = await dashboardApi.summary(shop.owner, period)
    const near = (amount: number) => expect.closeTo(amount, 1)
    expect(summary, `${from} to ${to}`).toMatchObject({
      today_sales: near(noted('sales')),
      today_exchange_sales: near(noted('exchangeSales')),
      today_refunds: near(noted('refunds')),
      today_exchanges: near(noted('exchanges')),
      today_invoices: noted('invoices'),
      today_discounts: near(noted('discounts')),
      today_expenses: near(noted('running')),
      today_purchases: near(noted('purchases')),
      today_supp_payments: noted('toSuppliers'),
      today_cust_payments: noted('fromCustomers'),
      cash_sales: near(noted('cash')),
      card_sales: near(noted('bank')),
    })
    expect(todayNetProfit(summary)).toBeCloseTo(profit, 1)
    // What was paid is what was sold, with its tax.
    expect(summary.cash_sales + summary.card_sales + summary.credit_sales).toBeCloseTo(noted('paid'), 1)

    const ledger = await ledgerOf(shop.id, from, to)
    expect(todayNetProfit(summary)).toBeCloseTo(ledger?.profit ?? Number.NaN, 6)

    const aged = customerAgingTotals(await reportsApi.customerAging(shop.owner, to))
    expect(aged.balance).toBeCloseTo(ledger?.receivables ?? Number.NaN, 6)
    expect(aged.b0_30 + aged.b31_60 + aged.b61_90 + aged.b90_plus).toBeCloseTo(aged.balance, 6)

    const range = customDateRange(from, to)
    const overview = await reportsApi.overview(shop.owner, range)
    const sold = noted('sales') + noted('exchangeSales')
    expect(overview.wholesaleSales + overview.retailSales).toBeCloseTo(sold, 1)
    expect(overview.wholesaleCount + overview.retailCount).toBe(noted('invoices'))
    const { buckets } = hourlySalesBuckets(await dashboardApi.hourly(shop.owner, period))
    expect(buckets.reduce((sum, { total }) => sum + total, 0)).toBeCloseTo(sold, 1)
    expect(await reportsApi.taxSummary(shop.owner, range)).toEqual({
      taxable: near(sold),
      vat: near(noted('tax')),
      total: near(noted('paid')),
      count: noted('invoices'),
    })

    const printed = new Map(reportSummaryRows(overview, { money, sellsWholesale: true }))
    expect(printed.get('المبيعات')).toBe(money.format(summary.today_sales))
    expect(printed.get('صافي الربح')).toBe(money.format(ledger?.profit))
  }

  const all = await dashboardApi.summary(shop.owner, { p_from: null, p_to: null })
  const ledger = await ledgerOf(shop.id, firstOf(0), '2999-01-01')
  expect([all.customer_balance, all.supplier_balance]).toEqual([ledger?.receivables, ledger?.payables])
  const shifts = await database().platform(
    (db) => db.row<{ sales: number; refunds: number }>`
    select sum(total_sales) as sales, sum(total_refunds) as refunds from store.shifts where tenant_id = ${shop.id}`,
  )
  expect(shifts?.sales).toBeCloseTo(book.sum('paid', firstOf(0), last), 1)
  expect(shifts?.refunds).toBeCloseTo(book.sum('refundsPaid', firstOf(0), last), 1)
})
