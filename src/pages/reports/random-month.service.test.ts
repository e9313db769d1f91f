/*
 * Plays a shop's trade of 34 trading days from a seed and checks that the reports and statements
 * tell the same story. `live` posts sales, refunds, purchases and shifts through the procedures
 * and writes the expected effect of each into a `Notebook`, by local day and page. The test then
 * sums the notebook over several periods and holds it against the dashboard, the reports, the
 * ledger and, in `compareStatements`, the accounting statements. Posting must be finished before
 * comparing, as both sides read the whole run. At the end the fiscal periods are closed, reopened
 * and closed again, and the statements must not move.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { callProcedure } from '#server/procedure.ts'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { loadProcedures } from '#server/procedures/registry.ts'
import { callerOf } from '#server/seed/history.ts'
import { customDateRange } from '#src/core/date-presets.ts'
import { currencyByCode, MoneyFormatter } from '#src/core/money.ts'
import { round2 } from '#src/core/rounding.ts'
import { agingTotals, ledgerReportsService } from '#src/domain/accounting/statements.ts'
import { dashboardApi } from '#src/domain/reports/dashboard.ts'
import { hourlySalesBuckets, todayNetProfit } from '#src/domain/reports/dashboard-figures.ts'
import { customerAgingTotals, reportsApi } from '#src/domain/reports/reports.ts'
import { besideAnotherPosting, faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newPatient, newProduct, saleOf, type TestProduct } from '#tests/harness/till.ts'
import { reportSummaryRows } from './reports-summary.ts'

const hour = 3_600_000
const oneDay = 24 * hour
/** The store is in Riyadh, three hours ahead, and sells until past midnight. */
const localDay = (at: Date) => new Date(at.getTime() + 3 * hour).toISOString().slice(0, 10)

/** The days on which the shop trades: one after the other, or so many apart that they fill a year. */
function tradingDays(first: string, step: number) {
  // The offset +03:00 makes this midnight in the shop, which is 21:00 UTC of the day before. With
  // a step of 11, count 1 is eleven days after the first.
  const midnight = (count: number) => Date.parse(`${first}T00:00:00+03:00`) + count * step * oneDay
  return {
    midnight,
    // `day` and `eve` differ by one calendar day, whatever the step. From 2025-03-01 with a step
    // of 11, `day(1)` is 2025-03-12 and `eve(1)` is 2025-03-11, so a period that ends on an eve
    // meets the next one without gap or overlap.
    day: (count: number) => localDay(new Date(midnight(count))),
    /** The last day before it. */
    eve: (count: number) => localDay(new Date(midnight(count) - oneDay)),
  }
}
type TradingDays = ReturnType<typeof tradingDays>

/**
 * One sale as the notebook expects it. `net` is without tax, and `cash` plus `bank` falls short of
 * `net` plus `tax` by whatever went on credit. `isTouched` is set once a sale was refunded or
 * voided, so that no sale is taken back twice and its amounts stay simple to foresee.
 */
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

  /**
   * Each key of `amounts` is a page of its own. Nothing is overwritten: a second amount for the
   * same day and page is one more line, and corrections come in as negative amounts.
   */
  add(day: string, amounts: Record<string, number>) {
    for (const [page, amount] of Object.entries(amounts)) this.lines.push({ day, page, amount })
  }

  /**
   * Both ends are included. Days are compared as text, which works because year, month and day
   * stand in that order with leading zeros. Rounding happens once, after the sum, and a page
   * without lines gives 0.
   */
  sum(page: string, from: string, to: string): number {
    const wanted = this.lines.filter((line) => line.page === page && line.day >= from && line.day <= to)
    return round2(wanted.reduce((sum, { amount }) => sum + amount, 0))
  }
}

/** 31 days of a shop, and a few of the next month, in which some of the sales are taken back. */
async function live(shop: TestStore, seed: number, book: Notebook, days: TradingDays): Promise<void> {
  // All choices come from this one sequence, so a seed replays the same trade. An added, removed
  // or moved draw changes everything that follows it. Only the ids from `randomUUID` differ from
  // run to run.
  const random = seeded(seed)
  // Both bounds can come up: for 1 to 5, a draw of 0.5 gives 1 + floor(2.5) = 3.
  const whole = (from: number, to: number) => from + Math.floor(random() * (to - from + 1))
  const pick = <Item>(list: readonly Item[]) => list[Math.floor(random() * list.length)] as Item

  const products: (TestProduct & { cost: number })[] = []
  for (const cost of [2, 6, 11.5, 40]) {
    // The stock of 5000 can't run out: even if every sale took five of the same product, the run
    // would sell fewer than a thousand. The price follows from the cost, such as 11.5 * 1.6 =
    // 18.4.
    const product = await newProduct(shop, { cost_price: cost, sell_price: cost * 1.6, stock_qty: 5000 })
    products.push({ ...product, cost })
  }
  const buyer = await newCustomer(shop)
  const insurer = await newCustomer(shop, { name: 'شركة تأمين', customer_type: 'insurer' })
  const patient = await newPatient(shop, insurer)
  const [supplier] = (await shop.owner.insert('suppliers', { name: 'مورد' })) as { id: string }[]
  // Who may give discounts.
  await shop.as('manager')
  const people = (await shop.owner.select('staff', {})) as {
    user_id: string
    role: string
    display_name: string
  }[]
  const person = (role: string) => people.find((one) => one.role === role) as (typeof people)[number]
  // The person called cashier here holds the role of manager. Sales, refunds and shifts are posted
  // in that name, the rest in the owner's.
  const [owner, cashier] = [person('owner'), person('manager')]
  const procedures = await loadProcedures()
  let calls = 0
  // Runs a procedure as a given person at a given moment of the simulated month. Every second call
  // goes through `besideAnotherPosting`, so the figures must also hold when the posting has
  // company. A name that the registry lacks throws at once.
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

  // Every fifth day that the shop trades; posted late, and each for its own day.
  const stepInDays = Math.round((days.midnight(1) - days.midnight(0)) / oneDay)
  // The interval counts calendar days, so it is stretched by the step: 5 days in the month, 55 in
  // the year. Either way an entry falls due on trading days 0, 5, 10 and so on, which is where the
  // notebook puts its 25.
  await shop.owner.insert('recurring_entries', {
    name: 'حراسة',
    frequency: 'daily',
    interval_count: 5 * stepInDays,
    start_date: days.day(0),
    lines_json: [
      { account_code: '5201', debit: 25 },
      { account_code: '1102', credit: 25 },
    ],
  })

  const sales: Sold[] = []
  // Transfers that nobody has decided on yet, oldest first. They stay out of `sales`, so they
  // can't be refunded or voided before they count.
  const awaited: Sold[] = []

  // Cash stands here twice and so is drawn twice as often as each of the others.
  const ways = ['cash', 'cash', 'card', 'credit', 'split', 'insured', 'fee', 'transfer']
  // Posts a sale and notes what it should do to the books. The caller may fix the day on which it
  // counts, for a sale that is booked on another day than it was made, and the way of payment;
  // otherwise the day follows from the moment and the way is drawn.
  async function sell(
    at: Date,
    header: Record<string, unknown> = {},
    { day = localDay(at), kind = pick(ways) } = {},
  ) {
    // The set drops a product that was picked twice, so a sale has one or two lines and no product
    // on both.
    const lines = [...new Set([pick(products), pick(products)])].map((product) => ({
      product,
      quantity: whole(1, 5),
      discount: random() < 0.2 ? 1 : 0,
    }))
    // The lines are priced once without any header, because a split payment needs the total before
    // its card part can be stated.
    const plain = saleOf(lines)
    const worth = plain.p_sale.total
    const kinds: Record<string, object> = {
      card: { payment_method: 'card' },
      credit: { payment_method: 'credit', customer_id: buyer.id },
      split: { payment_method: 'split', payment_details: { cash: 1, card: worth - 1 } },
      insured: {
        customer_id: patient.id,
        credit_party_id: insurer.id,
        credit_party_amount: 2,
        payment_method: 'card',
      },
      fee: { extra_fee: 3, discount: 1, sale_channel: 'wholesale' },
      // Waits for somebody to find it on the account, and counts nowhere until then.
      transfer: { payment_method: 'bankak', payment_details: { trx_last4: '1234' } },
    }
    // An exchange ignores the drawn way of payment and counts as cash in full. The header is
    // spread last, so its `created_at` wins over the moment of posting.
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
    // What reaches the drawer, and from it what reaches the bank. For a total of 20, a split gives
    // 1 and 19, an insured sale 0 and 18 with 2 owed by the insurer, a credit sale 0 and 0, and a
    // fee sale 20 and 0.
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
    // Leaves before `count`, so a transfer is in no page of the notebook until `decide` finds it.
    // One still waiting at the end of the run stays uncounted.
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
    // The decision needs the id of the transfer, not of the sale, so it is looked up in the list
    // of reconciliations by the sale's id.
    const id = rows.find((transfer) => transfer.sale_id === sold.id)?.id as string
    await call(at, 'reconcile_transfer_payment', { p_id: id, p_decision: isFound ? 'match' : 'reject' })
    if (!isFound) return
    count(sold, localDay(at), 1)
    sales.push(sold)
  }

  // Writes a sale into the notebook, or with -1 takes all of it out again. A void is noted on the
  // day of the void and leaves the day of the sale as it was, so a single day can show a negative
  // number of invoices.
  function count(sold: Sold, day: string, sign: 1 | -1) {
    const signed = (amount: number) => sign * amount
    book.add(day, {
      invoices: sign,
      [sold.isExchange ? 'exchangeSales' : 'sales']: signed(sold.net),
      tax: signed(sold.tax),
      taxed: signed(sold.net),
      discounts: signed(sold.discount),
      cash: signed(sold.cash),
      bank: signed(sold.bank),
      paid: signed(sold.net + sold.tax),
      cost: signed(sold.cost),
    })
  }

  // Returns one unit of the first item, whatever quantity was sold. The result is null when the
  // sale was already refunded or voided, and callers then note nothing.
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
    // Total, tax and cost of goods are read from the stored refund, as one unit's share of
    // discounts and fees isn't worked out here. The notebook then checks on which day and in which
    // figure they turn up.
    const [row] = (await shop.owner.select('refunds', { filters: { id: `eq.${id}` } })) as unknown as {
      total: number
      tax: number
      cogs: number
    }[]
    return { id, ...(row as { total: number; tax: number; cogs: number }) }
  }

  // The returned goods lower the cost of sales, hence the negative `cogs`. For an exchange the new
  // sale follows at the same moment, tied to the refund by its id, and notes itself under
  // `exchangeSales`.
  async function refund(at: Date, sold: Sold, exchange: boolean) {
    // What comes back on credit goes out on credit again: another test's story.
    if (exchange && sold.cash + sold.bank === 0) return
    const back = await takeBack(at, sold, exchange ? 'استبدال' : 'تالف')
    if (!back) return
    const net = back.total - back.tax
    book.add(localDay(at), {
      [exchange ? 'exchanges' : 'refunds']: net,
      refundsPaid: back.total,
      refundsTax: back.tax,
      cost: -back.cogs,
    })
    if (exchange) await sell(at, { exchange_refund_id: back.id })
  }

  // Voids a whole sale. Asking for one further back than there are sales gives undefined, which is
  // passed over.
  async function takeAway(at: Date, sold: Sold | undefined) {
    if (!sold || sold.isTouched) return
    sold.isTouched = true
    await call(at, 'void_sale', { p_sale_id: sold.id, p_reason: 'خطأ' })
    count(sold, localDay(at), -1)
  }

  // Trading days 0 to 30 fill the first period and 31 to 33 start the next, so late refunds and
  // voids can reach back over the boundary.
  for (let day = 0; day < 34; day++) {
    // From nine in the morning until half past midnight.
    const morning = days.midnight(day) + 9 * hour
    // A share of the 15.5 hours of business: 0.4 is 15:12, while 0.99 is about 00:20 and already
    // belongs to the next calendar day.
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
    // One of the last 3 to 12 sales, thus up to a few days old. Days 32 and 33 void as well, so
    // that a sale of the first period may be undone in the second.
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
      // Damaged goods are a running cost here, at cost price: two pieces at 11.5 make 23.
      book.add(today, { running: 2 * broken.cost })
    }
    if (day % 10 === 6) {
      const { id, name, cost } = pick(products)
      // The goods are bought at the cost they already have, so averaging old and new stock leaves
      // it unchanged. The notebook can go on using the fixed `cost` for every later sale.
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
    if (day % 8 === 3) {
      await call(at(0.6), 'post_journal_entry', {
        p_entry: { description: 'عمولة' },
        p_lines: [
          { account_code: '1102', debit: 30 },
          { account_code: '4102', credit: 30 },
        ],
      })
      // The payment of 12 is a cost and the 30 above is income, which together lower the running
      // costs by 18. The receipt of 6 only turns a customer's debt into money: it leaves the
      // profit alone and isn't among the noted customer payments.
      const voucher = { id: randomUUID(), type: 'payment', account_code: '5201' } as const
      await call(at(0.6), 'post_voucher', { p_voucher: { ...voucher, amount: 12 } })
      const debt = { type: 'receipt', account_code: '1103', party_type: 'customer' } as const
      await call(at(0.6), 'post_voucher', {
        p_voucher: { id: randomUUID(), ...debt, party_id: buyer.id, amount: 6, method: 'bank' },
      })
      book.add(today, { running: 12 - 30 })
    }
    // Posting comes on days 1, 5, 9 and so on, not on the days when entries fall due. The entry of
    // day 30 is posted on day 33 and still has to count on day 30.
    if (day % 4 === 1) await call(at(0.6), 'post_due_recurring_entries', {})
    if (day % 5 === 0) book.add(today, { running: 25 })

    const end = at(1)
    const { expected_cash } = (await call(end, 'shift_live_stats', { p_shift_id: shift }, cashier)) as {
      expected_cash: number
    }
    // On days 2, 8, 14 and so on the drawer is closed 2 short of what the shift expects, and the
    // loss is noted as a running cost. In March the shift of day 2, the 3rd, closes at 00:30 on
    // the 4th.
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
  await shop.owner.rpc('acct_settings_save', { p_settings: { 'acct.lock_date': days.eve(31) } })
  // In the March run this is noon on the 28th, while the posting arrives at midnight on 4 April.
  // Books are locked through 31 March, so the sale is expected on 1 April.
  const made = new Date(days.midnight(27) + 12 * hour).toISOString()
  await sell(
    new Date(days.midnight(34)),
    { offline_synced: true, created_at: made },
    { day: days.day(31), kind: 'card' },
  )
  await call(new Date(days.midnight(34)), 'post_customer_payment', {
    p_payment: {
      id: randomUUID(),
      customer_id: buyer.id,
      amount: 5,
      payment_method: 'card',
      created_at: made,
    },
  })
  book.add(days.day(31), { fromCustomers: 5 })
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

interface Amount {
  amount: number
}
/**
 * Summed first and rounded once, so the parts don't each bring their own rounding.
 */
const total = (amounts: readonly Amount[]) => round2(amounts.reduce((sum, { amount }) => sum + amount, 0))

/** The statements of a period agree with the notebook, and with each other to the last coin. */
async function compareStatements(shop: TestStore, book: Notebook, from: string, to: string): Promise<void> {
  const noted = (page: string) => book.sum(page, from, to)
  const ask = async <Answer>(name: keyof ProcedureArgs, args: object) =>
    (await shop.owner.rpc(name, args as never)) as Answer
  const period = { p_from: from, p_to: to }
  const at = `${from} to ${to}`

  type Row = { code: string; debit: number; credit: number; balance: number }
  // The first trial balance covers the period alone and must balance by itself. The second runs
  // from the beginning up to `to`, and serves for closing balances; an account missing from it
  // counts as 0.
  const trial = await ask<Row[]>('trial_balance', { p_from: from, p_as_of: to })
  const sumOf = (column: 'debit' | 'credit') => round2(trial.reduce((sum, row) => sum + row[column], 0))
  expect(sumOf('debit'), at).toBe(sumOf('credit'))
  const all = await ask<Row[]>('trial_balance', { p_as_of: to, p_roll_up: true })
  const balanceOf = (code: string) => all.find((row) => row.code === code)?.balance ?? 0

  const income = await ask<
    Record<string, number> & { revenue_breakdown: Amount[]; expense_breakdown: Amount[] }
  >('income_statement', period)
  const profit = round2(
    Number(income.sales_revenue) +
      Number(income.other_revenue) -
      Number(income.sales_returns) -
      Number(income.sales_discounts) -
      Number(income.cogs) -
      Number(income.operating_expenses),
  )
  // Noted sales are already net of discounts, so the notebook subtracts none, while the statement
  // carries them on a line of their own.
  expect(profit, at).toBeCloseTo(
    noted('sales') +
      noted('exchangeSales') -
      noted('refunds') -
      noted('exchanges') -
      noted('cost') -
      noted('running'),
    1,
  )
  expect(total(income.revenue_breakdown)).toBeCloseTo(Number(income.sales_revenue), 6)
  expect(total(income.expense_breakdown)).toBeCloseTo(Number(income.operating_expenses), 6)

  type Sheet = Record<'assets' | 'liabilities' | 'equity', Amount[]> & { period_profit: number }
  const sheet = await ask<Sheet>('balance_sheet', { p_as_of: to })
  expect(total(sheet.assets), at).toBe(
    round2(total(sheet.liabilities) + total(sheet.equity) + sheet.period_profit),
  )

  type Flow = Record<'operating' | 'investing' | 'financing', Amount[]> & { opening: number }
  const flow = await ask<Flow>('cash_flow_statement', period)
  // Opening money plus all movements of the period must give the closing balance of the two money
  // accounts.
  const moved = total([...flow.operating, ...flow.investing, ...flow.financing])
  expect(round2(flow.opening + moved), at).toBe(round2(balanceOf('1101') + balanceOf('1102')))

  // Who owes what, by age and line by line, adds up to the accounts of all customers and suppliers.
  for (const [accountCode, side] of [
    ['1103', 1],
    ['2101', -1],
  ] as const) {
    // Ageing by posting or by due date may sort a debt into different buckets, but the total has
    // to be the same.
    for (const basis of ['posting', 'due'] as const) {
      const aged = await ledgerReportsService.agedBalance(shop.owner, { asOf: to, accountCode, basis })
      const sums = agingTotals(aged)
      expect(sums.total, `${accountCode} ${at}`).toBe(round2(balanceOf(accountCode)))
      expect(
        round2(sums.current_due + sums.d1_30 + sums.d31_60 + sums.d61_90 + sums.d90_plus),
        `${accountCode} ${at}`,
      ).toBe(sums.total)
      // A party's statement takes no basis, so checking it once is enough.
      if (basis === 'due') continue
      for (const { party_id: partyId, total: owed } of aged) {
        if (!partyId) continue
        const { opening, lines } = await ledgerReportsService.partyStatement(shop.owner, {
          accountCode,
          partyId,
          from,
          to,
        })
        // Statements run as debit minus credit, while ageing gives what is owed as a positive
        // amount. A supplier who is owed 13 therefore has a statement balance of -13, and `side`
        // turns the sign. Without lines in the period the opening balance is also the closing one.
        expect(lines.at(-1)?.balance ?? opening, `${accountCode} ${at}`).toBe(side * owed)
        const moved = lines.reduce((sum, line) => sum + line.debit - line.credit, opening)
        expect(round2(moved), `${accountCode} ${at}`).toBe(side * owed)
      }
    }
  }

  type Return = { rows: { base: number; tax: number }[]; net_due: number }
  const vat = await ask<Return>('report_tax', period)
  const [sales, adjustments, purchases, net] = vat.rows
  // Sales and adjustments are compared as a sum, as the notebook doesn't say under which of the
  // two a reversal is shown.
  expect(Number(sales?.tax) + Number(adjustments?.tax), at).toBeCloseTo(noted('tax') - noted('refundsTax'), 6)
  expect(Number(sales?.base) + Number(adjustments?.base), at).toBeCloseTo(
    noted('taxed') - noted('refunds') - noted('exchanges'),
    1,
  )
  expect(net?.tax).toBe(vat.net_due)
  type Line = { taxable: number | null; vat: number }
  // The limit lies far above the number of documents that a run can make, so the lines can be
  // added up in full against the rows of the return.
  const detail = await ask<Record<'sales' | 'adjustments' | 'purchases', Line[]>>('report_vat_detail', {
    ...period,
    p_limit: 5000,
  })
  for (const [lines, row] of [
    [detail.sales, sales],
    [detail.adjustments, adjustments],
    [detail.purchases, purchases],
  ] as const) {
    expect(total(lines.map((line) => ({ amount: line.vat })))).toBeCloseTo(Number(row?.tax), 6)
    expect(total(lines.map((line) => ({ amount: line.taxable ?? 0 })))).toBeCloseTo(Number(row?.base), 6)
  }
}

/**
 * The same 34 trading days, once in a row and once eleven days apart. The second spreads them over
 * about a year, so that debts grow old enough for the later ageing buckets.
 */
const march = tradingDays('2026-03-01', 1)
const year = tradingDays('2025-03-01', 11)

it.each([
  [7, 'month', march],
  [8, 'month', march],
  [9, 'year', year],
] as const)('by seed %i a random %s reads the same everywhere', async (seed, _span, days) => {
  const firstOf = days.day
  const shop = await newStore()
  const book = new Notebook()
  await live(shop, seed, book, days)
  expect(await faultsInBooks(shop.id)).toEqual([])

  const last = firstOf(40)
  // The first two periods meet without a gap and the third is both together. The single days
  // include 27, on which the offline sale was made but must not show, as it was booked on day 31.
  const periods: [from: string, to: string][] = [
    [firstOf(0), days.eve(31)],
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
    // Tolerance for money that passed through rounding. Counts and payments of whole amounts are
    // expected exactly.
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

    // Receivables are a balance up to `to` and have no start, in the ageing report as in
    // `ledgerOf`.
    const aged = customerAgingTotals(await reportsApi.customerAging(shop.owner, to))
    expect(aged.balance).toBeCloseTo(ledger?.receivables ?? Number.NaN, 6)
    expect(aged.b0_30 + aged.b31_60 + aged.b61_90 + aged.b90_plus).toBeCloseTo(aged.balance, 6)

    const range = customDateRange(from, to)
    const overview = await reportsApi.overview(shop.owner, range)
    const sold = noted('sales') + noted('exchangeSales')
    expect(overview.wholesaleSales + overview.retailSales).toBeCloseTo(sold, 1)
    expect(overview.wholesaleCount + overview.retailCount).toBe(noted('invoices'))
    const { buckets } = hourlySalesBuckets(await dashboardApi.hourly(shop.owner, period))
    // The hourly chart is held against plain sales only; those that replace returned goods are
    // left out, unlike in the channel figures above.
    expect(buckets.reduce((sum, { total }) => sum + total, 0)).toBeCloseTo(noted('sales'), 1)
    expect(await reportsApi.taxSummary(shop.owner, range)).toEqual({
      taxable: near(noted('taxed') - noted('refunds') - noted('exchanges')),
      vat: near(noted('tax') - noted('refundsTax')),
      total: near(noted('paid') - noted('refundsPaid')),
      count: noted('invoices'),
    })

    // The rows are pairs of label and printed text, so the comparison is between formatted
    // strings, just as a reader sees them.
    const printed = new Map(reportSummaryRows(overview, { money, sellsWholesale: true }))
    expect(printed.get('المبيعات')).toBe(money.format(summary.today_sales))
    expect(printed.get('صافي الربح')).toBe(money.format(ledger?.profit))
  }

  // By default only the two periods that also become fiscal periods are compared again.
  const compareAll = async (some = periods.slice(0, 2)) => {
    for (const [from, to] of some) await compareStatements(shop, book, from, to)
  }
  await compareAll(periods)
  const closable: string[] = []
  for (const [name, start_date, end_date] of [
    ['الأولى', firstOf(0), days.eve(31)],
    ['الثانية', firstOf(31), last],
  ]) {
    const period = await shop.owner.rpc('create_fiscal_period', {
      p_period: { name: String(name), start_date: String(start_date), end_date: String(end_date) },
    })
    closable.push((period as { id: string }).id)
  }
  const [first, second] = closable as [string, string]
  const close = async (id: string) =>
    ((await shop.owner.rpc('close_fiscal_period', { p_period_id: id })) as { net_profit: number }).net_profit
  const reopen = (id: string) => shop.owner.rpc('reopen_fiscal_period', { p_period_id: id })
  // Periods close from the oldest on and reopen from the newest back. The refused calls check both
  // rules, and must leave the state as it was for the calls after them.
  await expect(close(second)).rejects.toMatchObject({ code: 'earlier_open' })
  const profits = [await close(first), await close(second)]
  await expect(reopen(first)).rejects.toMatchObject({ code: 'later_closed' })
  await compareAll()
  // With both periods closed, no profit may be left outside equity.
  const closed = (await shop.owner.rpc('balance_sheet', {})) as { period_profit: number }
  expect(closed.period_profit).toBe(0)
  await reopen(second)
  await reopen(first)
  await compareAll()
  // Closing again after reopening must find the same profits, so nothing of the first closing may
  // linger in the figures.
  expect([await close(first), await close(second)]).toEqual(profits)
  await compareAll()
  expect(await faultsInBooks(shop.id)).toEqual([])
  type Valued = { value: number; qty: number; cost: number }
  const stock = (await shop.owner.rpc('inventory_valuation', {})) as Valued[]
  const booked = await shop.owner.rpc('inventory_gl_balance', {})
  // The stock list is added up in two ways, by its own `value` and by quantity times cost, and
  // both must equal the ledger to the last coin.
  expect(round2(stock.reduce((sum, row) => sum + row.value, 0))).toBe(booked)
  expect(round2(stock.reduce((sum, row) => sum + row.qty * row.cost, 0))).toBe(booked)

  const all = await dashboardApi.summary(shop.owner, { p_from: null, p_to: null })
  expect(all.inventory_value).toBe(booked)
  // The end date lies beyond every posting, so the balances take in everything, as does the
  // summary without dates.
  const ledger = await ledgerOf(shop.id, firstOf(0), '2999-01-01')
  expect([all.customer_balance, all.supplier_balance]).toEqual([ledger?.receivables, ledger?.payables])
  const shifts = await database().platform(
    (db) => db.row<{ sales: number; refunds: number }>`
    select sum(total_sales) as sales, sum(total_refunds) as refunds from store.shifts where tenant_id = ${shop.id}`,
  )
  // Shifts are summed over the whole run, since one shift spans two calendar days. Day 40 lies
  // after the last noted line, which falls on day 34.
  expect(shifts?.sales).toBeCloseTo(book.sum('paid', firstOf(0), last), 1)
  expect(shifts?.refunds).toBeCloseTo(book.sum('refundsPaid', firstOf(0), last), 1)
})
