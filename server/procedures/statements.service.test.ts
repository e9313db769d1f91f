/*
 * Checks the financial statements, the closing of fiscal periods and the valuation of goods
 * through the calls that a store's owner makes. Each test opens a store of its own, posts a few
 * entries, sales or expenses with small round amounts, and compares what the reports return with
 * sums that can be done by hand. Entries are dated relative to today, so the order of the steps
 * matters: a period that is closed halfway through a test decides where later postings may fall.
 * Two tests end by asking whether the books as a whole still hold together.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

/** So many days from today in Riyadh. */
const day = (days: number) =>
  new Date(Date.now() + days * 86_400_000 + 3 * 3_600_000).toISOString().slice(0, 10)

/** Amounts by account, above zero on the debit side. */
const enter = async ({ owner }: TestStore, lines: Record<string, number>) => {
  // An amount fills one side and leaves zero on the other: 1102: -1200 becomes debit 0, credit
  // 1200. The amounts of one call have to add up to zero for the entry to balance.
  const p_lines = Object.entries(lines).map(([account_code, amount]) => ({
    account_code,
    debit: Math.max(0, amount),
    credit: Math.max(0, -amount),
  }))
  return (await owner.rpc('post_journal_entry', { p_entry: { description: 'قيد' }, p_lines })) as {
    id: string
  }
}

/**
 * What stands in `more` is spread last, so it wins over the fields before it.
 */
const addAccount = (
  { owner }: TestStore,
  code: string,
  type: string,
  parent_code: string | null = null,
  more: object = {},
) => owner.insert('accounts', { code, type, parent_code, name: code, ...more })

it('money is in cash boxes, banks and what lies below them, whatever the codes are', async () => {
  const shop = await newStore()
  await addAccount(shop, '1150', 'asset')
  // Has no subtype of its own here, and counts as money because it lies below 1101.
  await addAccount(shop, '11015', 'asset', '1101')
  // Nobody makes one through the chart.
  await addAccount(shop, '1160', 'asset', null, { account_subtype: 'bank' })
  // Money leaves the bank for 1150, which is no money account, so this is a flow of -1200.
  await enter(shop, { 1150: 1200, 1102: -1200 })
  // Both sides are money, so the cash flow statement below must show no line for it.
  await enter(shop, { 11015: 50, 1101: -50 })
  const accounts = (await shop.owner.rpc('cash_bank_accounts', {})) as { code: string }[]
  // 1160 is missing although a bank subtype was sent along with it: that field alone makes no
  // money account.
  expect(accounts.map(({ code }) => code)).toEqual(['1101', '11015', '1102'])
  expect(await shop.owner.rpc('cash_flow_statement', {})).toMatchObject({
    operating: [{ code: '1150', amount: -1200 }],
  })
  const takings = (code: string) =>
    shop.owner.rpc('acct_settings_save', { p_settings: { 'acct.method.card': code } })
  await expect(takings('1150')).rejects.toMatchObject({ code: 'not_money' })
  await takings('11015')
  await addAccount(shop, '110151', 'asset', '11015')
  // The same account was accepted a moment ago; what changed is that 110151 now lies below it.
  await expect(takings('11015')).rejects.toMatchObject({ code: 'account_not_postable' })
  await takings('1101')
})

it('a payment for several things is shared out among them, and taken back as it was', async () => {
  const shop = await newStore()
  await addAccount(shop, '2201', 'liability')
  await enter(shop, { 2201: 900, 5201: 100, 1102: -1000 })
  // 3.01 leaves two money accounts at once for four others, so no line of the entry says which
  // money paid for what.
  const thirds = await enter(shop, { 2201: 1, 5201: 1, 5202: 1, 1105: 0.01, 1101: -1, 1102: -2.01 })
  const flows = async () => {
    const { operating, financing } = (await shop.owner.rpc('cash_flow_statement', {})) as Record<
      string,
      { code: string; amount: number }[]
    >
    // Keyed by code, which loses nothing because the statement gives an account one line under one
    // activity.
    return Object.fromEntries(
      [operating, financing].flatMap((all = []) => all.map((f) => [f.code, f.amount])),
    )
  }
  const { 5201: costs, 5202: pay, 2201: loan } = (await flows()) as Record<string, number>
  // Rounded, since the shares of 3.01 are no whole numbers: 5201 has 100 from the first entry and
  // about 1 from this one.
  expect([costs, pay, loan].map((amount) => Math.round(amount ?? 0))).toEqual([-101, -1, -901])
  // The three together carry all the money that went out, 1000 + 3.01, with the 0.01 posted to
  // 1105 included.
  expect((costs ?? 0) + (pay ?? 0) + (loan ?? 0)).toBeCloseTo(-1003.01, 6)
  // The second page of one row holds the older entry, so the newest comes first; the count is of
  // all rows, not of the page.
  const ledger = { p_account_code: '1102', p_limit: 1, p_offset: 1 }
  expect(await shop.owner.rpc('general_ledger_by_code', ledger)).toMatchObject({
    total_count: 2,
    rows: [{ credit: 1000 }],
  })
  await shop.owner.rpc('reverse_journal_entry', { p_entry_id: thirds.id })
  // Compared exactly: a fraction left over from the sharing would keep 5202 in the list or spoil
  // the -900 and -100.
  expect(await flows()).toEqual({ 2201: -900, 5201: -100 })
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('a cost below the sales lowers them, so that the result is that of the balance sheet', async () => {
  const shop = await newStore()
  await addAccount(shop, '4190', 'expense', '4101')
  await addAccount(shop, '5190', 'revenue', '5101')
  await enter(shop, { 1102: 130, 4101: -100, 5190: -30 })
  await enter(shop, { 4190: 40, 1102: -40 })
  // Sales are 100 - 40 = 60. The cost of goods is -30, because 5190 holds a credit on a line of
  // costs; 60 - (-30) gives the 90 of the balance sheet.
  expect(await shop.owner.rpc('income_statement', {})).toMatchObject({ sales_revenue: 60, cogs: -30 })
  expect(await shop.owner.rpc('balance_sheet', {})).toMatchObject({ period_profit: 90 })
})

it('closed is all that lies before the end of a closed period', async () => {
  const shop = await newStore()
  const open = (from: number, to: number) =>
    shop.owner.rpc('create_fiscal_period', {
      p_period: { name: `${from}`, start_date: day(from), end_date: day(to) },
    }) as Promise<{ id: string }>
  const { id } = await open(-9, -5)
  const rent = randomUUID()
  const expense = { id: rent, title: 'إيجار', category: 'إيجار', amount: 70, expense_date: day(-6) }
  await shop.owner.rpc('post_expense', { p_expense: expense })
  await shop.owner.rpc('close_fiscal_period', { p_period_id: id })
  const late = (posting_date: string) =>
    shop.owner.rpc('post_journal_entry', {
      p_entry: { description: 'سنة خاطئة', posting_date },
      p_lines: [
        { account_code: '5201', debit: 5 },
        { account_code: '1102', credit: 5 },
      ],
    })
  // No period covers this date, yet it is locked, because a later one has been closed.
  await expect(late('2016-12-31')).rejects.toMatchObject({ code: 'period_locked' })
  await expect(open(-30, -20)).rejects.toMatchObject({ code: 'later_closed' })
  // The first day after the closed period takes postings again.
  await late(day(-4))

  // What is deleted since was a cost of that month, and comes back in this one.
  await shop.owner.rpc('delete_expense', { p_expense_id: rent })
  const spent = async (p_from: string, p_to: string) =>
    ((await shop.owner.rpc('report_pdf_details', { p_from, p_to })) as { expense_cats: object[] })
      .expense_cats
  // The closed month still shows its 70, and the 5 posted by hand counts in neither list, as it is
  // no expense record.
  expect(await spent(day(-9), day(-5))).toEqual([{ category: 'إيجار', cnt: 1, total: 70 }])
  expect(await spent(day(-4), day(0))).toEqual([{ category: 'إيجار', cnt: -1, total: -70 }])
})

it('the first closing waits until what was earned before has a period of its own', async () => {
  const shop = await newStore()
  const spend = (days: number) =>
    shop.owner.rpc('post_journal_entry', {
      p_entry: { description: 'إيجار', posting_date: day(days) },
      p_lines: [
        { account_code: '5201', debit: 70 },
        { account_code: '1102', credit: 70 },
      ],
    })
  const open = async (from: number, to: number) => {
    const p_period = { name: `${from}`, start_date: day(from), end_date: day(to) }
    return ((await shop.owner.rpc('create_fiscal_period', { p_period })) as { id: string }).id
  }
  const close = (id: string) => shop.owner.rpc('close_fiscal_period', { p_period_id: id })
  for (const days of [-40, -25]) await spend(days)
  const second = await open(-30, -20)
  // The cost of day -40 lies before this period and in none, so the message names the gap from
  // that day to the eve of the period.
  await expect(close(second)).rejects.toMatchObject({
    code: 'days_without_period',
    message: expect.stringContaining(`من ${day(-40)} إلى ${day(-31)}`),
  })
  // An earlier period can still be made here because the later one is not closed yet.
  await close(await open(-40, -31))
  await close(second)
  // Both costs of 70 have been closed, so nothing is left as profit of the period.
  expect(await shop.owner.rpc('balance_sheet', {})).toMatchObject({ period_profit: 0 })
  // Days without results need none.
  await close(await open(-10, -5))
})

it('two people who make one period at once get one, and the second is told of it', async () => {
  const shop = await newStore()
  const p_period = { name: 'السنة', start_date: day(0), end_date: day(90) }
  const made = await Promise.allSettled(
    Array.from({ length: 4 }, () => shop.owner.rpc('create_fiscal_period', { p_period })),
  )
  // Fulfilled calls add nothing, so three reasons out of four calls mean that exactly one period
  // was made.
  const refused = made.flatMap((one) => (one.status === 'rejected' ? one.reason : []))
  expect(refused).toEqual(
    Array.from({ length: 3 }, () => expect.objectContaining({ code: 'periods_overlap' })),
  )
})

it('the goods of a past day are those that the stock account had on it', async () => {
  const shop = await newStore({ country: 'SD' })
  const product = await newProduct(shop, { cost_price: 6, stock_qty: 10 })
  const yesterday = { name: 'أمس', start_date: day(-1), end_date: day(-1) }
  const { id } = (await shop.owner.rpc('create_fiscal_period', { p_period: yesterday })) as { id: string }
  await shop.owner.rpc('close_fiscal_period', { p_period_id: id })
  const created_at = new Date(Date.now() - 86_400_000).toISOString()
  // Dated in the closed day but synced after its closing, so the goods leave stock today: 10 - 2 =
  // 8.
  await sell(shop.owner, saleOf([{ product, quantity: 2 }], { created_at, offline_synced: true }))
  const paid = { payment_method: 'bankak', meta: { trx_last4: '1234' } }
  // These 3 stay in stock until the transfer is matched below, which brings 8 down to 5.
  await sell(shop.owner, saleOf([{ product, quantity: 3 }], { ...paid, created_at, offline_synced: true }))
  const worth = async (p_as_of: string) => {
    const rows = (await shop.owner.rpc('inventory_valuation', { p_as_of })) as { qty: number }[]
    return rows[0]?.qty
  }
  // Yesterday had nothing yet: the goods came today.
  expect([await worth(day(-1)), await worth(day(0))]).toEqual([undefined, 8])
  const { rows } = (await shop.owner.rpc('list_transfer_reconciliations', {})) as { rows: { id: string }[] }
  await shop.owner.rpc('reconcile_transfer_payment', { p_id: String(rows[0]?.id), p_decision: 'match' })
  expect([await worth(day(-1)), await worth(day(0))]).toEqual([undefined, 5])
  expect(await faultsInBooks(shop.id)).toEqual([])
})
