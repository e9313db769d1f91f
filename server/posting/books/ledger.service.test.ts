/*
 * Runs the posting code against real stores and reads the outcome back as the owner sees it.
 * Actions go mostly through the store's API; what has no call there, such as a bare entry or its
 * reversal, runs directly through `posting`. Results are then compared as account balances, open
 * amounts of journal lines or rows of a report, and several tests end with `faultsInBooks`, which
 * must come back empty. Each test makes its own store, so amounts start from nothing. Where steps
 * build on each other, the expected numbers carry over from one check to the next.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import type { Db } from '#server/database/connection.ts'
import { callerOf } from '#server/seed/history.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { startRecurring } from '../../recurring-runner.ts'
import { unbookMoney } from '../money/party-payment.ts'
import { correctClosedShift } from '../money/shifts.ts'
import { type Entry, postEntry, reverseEntry, settle } from './ledger.ts'

/** As the owner, inside a transaction of the server. */
async function posting<Answer>(shop: TestStore, work: (db: Db) => Promise<Answer>): Promise<Answer> {
  // The functions under test want a database session, not an API client, so the caller is built
  // from the owner's staff row as the API returns it.
  const people = await shop.owner.select('staff', { filters: { role: 'eq.owner' } })
  const [owner] = people as unknown as [Parameters<typeof callerOf>[1]]
  return database().as(callerOf(shop.id, owner, new Date()), 'procedures', work)
}

/**
 * Answers in the order of the codes asked for, whatever order the report has. A code without a row
 * gives undefined, which is not equal to 0, so an expected 0 also says that the account is listed.
 */
const balances = async (shop: TestStore, ...codes: string[]) => {
  const rows = (await shop.owner.rpc('trial_balance', { p_roll_up: true })) as {
    code: string
    balance: number
  }[]
  return codes.map((code) => rows.find((row) => row.code === code)?.balance)
}

/**
 * A manual entry unless the given fields say otherwise, since they are spread last. Lines without
 * amounts post nothing, and the answer is then the text "undefined", not an id.
 */
const post = (shop: TestStore, entry: Partial<Entry> & Pick<Entry, 'lines'>) =>
  posting(shop, async (db) => {
    const posted = await postEntry(db, { sourceType: 'manual', description: 'قيد', isManual: true, ...entry })
    // `postEntry` by itself settles at most the two sides of the same entry; paying older open
    // lines is a separate step that its callers take.
    if (posted) await settle(db, posted.id)
    return String(posted?.id)
  })

it('what people write of a product’s stock and cost is in the stock account', async () => {
  const shop = await newStore()
  const [rice, nails] = [
    await newProduct(shop, { cost_price: 6, stock_qty: 10 }),
    // A thousand of them are worth 3.33.
    await newProduct(shop, { cost_price: 0.00333, stock_qty: 1000 }),
  ]
  // 10 × 6 is 60 and 1000 × 0.00333 is 3.33, together 63.33, with capital as the other side.
  expect(await balances(shop, '1104', '3101')).toEqual([63.33, 63.33])
  await shop.owner.update('products', { cost_price: 7 }, { id: `eq.${rice.id}` })
  // Ten pieces worth 1 more each add 10 to both accounts. Nothing has been sold yet, so the cost
  // of goods stays at 0.
  expect(await balances(shop, '1104', '3101', '5101')).toEqual([73.33, 73.33, 0])

  // Goods worth less than a coin add up.
  for (let time = 0; time < 3; time++) await sell(shop.owner, saleOf([{ product: nails, quantity: 1 }]))
  // One nail costs 0.00333, which rounds to nothing. Three cost 0.00999, so one coin has to move;
  // rounding each sale alone would leave 5101 at 0.
  expect(await balances(shop, '1104', '5101')).toEqual([73.32, 0.01])
  await sell(shop.owner, saleOf([{ product: nails, quantity: 997 }]))
  // With 3 + 997 nails gone, their whole 3.33 must have left the stock. What remains is 10 rice at
  // 7, exactly 70, with no coin left behind by the many roundings.
  expect(await balances(shop, '1104', '5101')).toEqual([70, 3.33])

  await sell(shop.owner, saleOf([{ product: rice, quantity: 5 }]))
  await shop.owner.update('products', { cost_price: 8 }, { id: `eq.${rice.id}` })
  // Selling 5 rice at 7 moves 35, which leaves 35 in stock and 38.33 in cost. The new cost of 8
  // lifts the 5 left to 40, and this time the 5 comes off 5101 (33.33) while 3101 keeps its 73.33.
  expect(await balances(shop, '1104', '3101', '5101')).toEqual([40, 73.33, 33.33])
  await expect(
    shop.owner.update('products', { is_service: true }, { id: `eq.${rice.id}` }),
  ).rejects.toMatchObject({ code: 'has_stock' })

  await shop.owner.rpc('bulk_revalue_product_prices', {
    p_mode: 'percent',
    p_value: 100,
    p_include_cost: true,
  })
  // A rise of 100 percent takes rice from 8 to 16, so 5 pieces are worth 80. Here the 40 goes to
  // 3101, and 5101 is untouched. The nails have no stock left and add nothing.
  expect(await balances(shop, '1104', '3101', '5101')).toEqual([80, 113.33, 33.33])
  const wrong = await newProduct(shop, { cost_price: 2, stock_qty: 4 })
  await shop.owner.delete('products', { id: `eq.${wrong.id}` })
  // The 4 × 2 that came in with the product leave again with it, on both accounts.
  expect(await balances(shop, '1104', '3101')).toEqual([80, 113.33])
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('a reversed payment leaves its invoices open as they were, and a reversed invoice’s payment pays the next', async () => {
  const shop = await newStore()
  const product = await newProduct(shop)
  const buyer = await newCustomer(shop)
  const onAccount = async (quantity: number) => {
    const sale = saleOf([{ product, quantity }], { payment_method: 'credit', customer_id: buyer.id })
    await sell(shop.owner, sale)
    return sale.p_sale.id
  }
  const open = async () => {
    const rows = (await shop.owner.select('journal_entry_lines', {
      filters: { account_code: 'eq.1103', amount_residual: 'gt.0' },
      order: 'sequence.asc',
    })) as { amount_residual: number; debit: number }[]
    // Gives a debit line's open amount as positive and a credit line's as negative, so an advance
    // would show up as a minus. Taking off 0.001 matters: the sign of a plain 0 is 0 and would
    // hide open credits.
    return rows.map((line) => Math.sign(line.debit - 0.001) * line.amount_residual)
  }
  // The awaits run one after another, which fixes the age of the three invoices: 11.5, 23 and
  // 34.5. Payments go to the oldest first, so the numbers below depend on this order.
  const [first] = [await onAccount(1), await onAccount(2), await onAccount(3)]
  const id = randomUUID()
  await shop.owner.rpc('post_customer_payment', { p_payment: { id, customer_id: buyer.id, amount: 20 } })
  // The 20 pays the first invoice's 11.5, and the 8.5 left brings the second from 23 to 14.5.
  expect(await open()).toEqual([14.5, 34.5])
  await shop.owner.rpc('void_sale', { p_sale_id: first as string })
  // Voiding the first invoice frees 11.5 of the payment, which goes on to the second: 14.5 − 11.5
  // = 3.
  expect(await open()).toEqual([3, 34.5])
  const [payment] = (await shop.owner.select('journal_entries', { filters: { source_id: `eq.${id}` } })) as {
    id: string
  }[]
  await posting(shop, (db) =>
    reverseEntry(db, payment?.id as string, { sourceType: 'reversal', description: 'عكس' }),
  )
  // Without the payment both remaining invoices are open in full again, and 23 + 34.5 is the
  // customer's balance of 57.5.
  expect(await open()).toEqual([23, 34.5])
  expect(await buyer.balance()).toBe(57.5)

  // One party on both sides of an entry: what it owes there has been paid there.
  const party = { partyType: 'customer', partyId: buyer.id } as const
  // `postEntry` settles these two lines against each other at once. Otherwise the credit of 10
  // would go to the oldest invoice and leave 13 open there.
  const both = await post(shop, {
    lines: [
      { account: '1103', debit: 10, ...party },
      { account: '1103', credit: 10, ...party },
    ],
  })
  expect(await open()).toEqual([23, 34.5])
  // `unsettle` opens both lines again, and the reversal then pays the entry it reverses before
  // anything older, so the invoices are not touched.
  await posting(shop, (db) => reverseEntry(db, both, { sourceType: 'reversal', description: 'عكس' }))
  expect(await open()).toEqual([23, 34.5])
  expect(await buyer.balance()).toBe(57.5)
})

it('a reversed payment to a supplier takes back what it had paid of his orders', async () => {
  const shop = await newStore()
  const { id: product_id, name: product_name } = await newProduct(shop)
  const [supplier] = (await shop.owner.insert('suppliers', { name: 'مورد' })) as [{ id: string }]
  const order = (await shop.owner.rpc('create_purchase_order', {
    p_order: { supplier_id: supplier.id },
    p_items: [{ product_id, product_name, quantity: 3, unit_price: 3.335 }],
  })) as { id: string }
  const [item] = (await shop.owner.select('purchase_order_items', {})) as [{ id: string }]
  await shop.owner.rpc('receive_purchase_order', {
    p_order_id: order.id,
    p_items: [{ item_id: item.id, qty: 3 }],
  })
  const id = randomUUID()
  await shop.owner.rpc('post_supplier_payment', {
    p_payment: { id, supplier_id: supplier.id, amount: 4, payment_method: 'cash' },
  })
  const paid = async () => ((await shop.owner.select('purchase_orders', {})) as { paid: number }[])[0]?.paid
  expect(await paid()).toBe(4)
  const [payment] = (await shop.owner.select('journal_entries', { filters: { source_id: `eq.${id}` } })) as [
    { id: string },
  ]
  // The payment's bookings are undone by its document id, the entry by its own. The shifts that
  // the first step answers are corrected last, once the reversal is written, and everything shares
  // one transaction.
  await posting(shop, async (db) => {
    const shifts = await unbookMoney(db, id)
    await reverseEntry(db, payment.id, { sourceType: 'reversal', description: 'عكس' })
    for (const shift of shifts) await correctClosedShift(db, shift)
  })
  expect(await paid()).toBe(0)
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('the accounts of parties and goods take nothing that is not theirs', async () => {
  const shop = await newStore()
  const [supplier] = (await shop.owner.insert('suppliers', { name: 'مورد' })) as { id: string }[]
  const against = (line: Entry['lines'][number]) =>
    post(shop, {
      lines: [
        { ...line, debit: 5 },
        { account: '3101', credit: 5 },
      ],
    })
  // Refused by the party's type before anything reaches the database, although this supplier
  // exists.
  await expect(
    against({ account: '1103', partyType: 'supplier', partyId: supplier?.id }),
  ).rejects.toMatchObject({ code: 'wrong_party' })
  // The type fits here, so the entry gets as far as the insert. That counts the parties it could
  // lock, finds none for this id and writes nothing; the code comes from the search for the reason
  // afterwards.
  await expect(
    against({ account: '2101', partyType: 'supplier', partyId: randomUUID() }),
  ).rejects.toMatchObject({ code: '23503' })
  await expect(against({ account: '1104' })).rejects.toMatchObject({ code: 'stock_account' })
  await against({ account: '2101', partyType: 'supplier', partyId: supplier?.id })
  // A receivable without a party is accepted: the type is checked only where a party is named.
  await against({ account: '1103' })
})

const transfers = async (owner: ApiClient) =>
  ((await owner.rpc('list_transfer_reconciliations', {})) as { rows: { id: string }[] }).rows

// Two pieces sell for 23, 4 in cash and 19 by transfer, and cost 12. A match takes the 12 out of
// the stock of 600; a rejection gives the cash back.
it.each([
  ['found', 'match', { cash: 4, deposits: 0, stock: 600 - 12 }],
  ['not found', 'reject', { cash: 0, deposits: 0, stock: 600 }],
] as const)(
  'cash beside a transfer that is %s later is in the books at once',
  async (_case, decision, after) => {
    const shop = await newStore({ country: 'SD' })
    const product = await newProduct(shop)
    const sale = saleOf([{ product, quantity: 2 }], {
      payment_method: 'split',
      payment_details: { cash: 4, bankak: 19, trx_last4: '1234' },
    })
    await sell(shop.owner, sale)
    // Until the transfer is decided, the 4 in the till is owed to the buyer as a deposit on 2102,
    // and the goods still count as stock.
    expect(await balances(shop, '1101', '2102', '1104')).toEqual([4, 4, 600])
    const rows = (await shop.owner.rpc('inventory_valuation', {})) as { qty: number; value: number }[]
    expect(rows).toMatchObject([{ qty: 100, value: 600 }])
    expect(await faultsInBooks(shop.id)).toEqual([])
    const [transfer] = await transfers(shop.owner)
    await shop.owner.rpc('reconcile_transfer_payment', { p_id: transfer?.id as string, p_decision: decision })
    expect(await balances(shop, '1101', '2102', '1104')).toEqual([after.cash, after.deposits, after.stock])
    expect(await faultsInBooks(shop.id)).toEqual([])
  },
)

/** So many days from today in Riyadh. */
const day = (days: number) =>
  new Date(Date.now() + days * 86_400_000 + 3 * 3_600_000).toISOString().slice(0, 10)

it('a day that is closed while sales of it arrive holds all of them or none', async () => {
  const shop = await newStore()
  const product = await newProduct(shop)
  const yesterday = { name: 'أمس', start_date: day(-1), end_date: day(-1) }
  const { id } = (await shop.owner.rpc('create_fiscal_period', { p_period: yesterday })) as { id: string }
  const late = () =>
    sell(
      shop.owner,
      saleOf([{ product, quantity: 1 }], {
        created_at: new Date(Date.now() - 86_400_000).toISOString(),
        offline_synced: true,
      }),
    )
  // These twelve sales are already under way when the closing is sent, and twelve more follow
  // before any is awaited, so the closing meets sales on both sides of it.
  const half = Array.from({ length: 12 }, late)
  const closing = shop.owner.rpc('close_fiscal_period', { p_period_id: id })
  await Promise.all([...half, closing, ...Array.from({ length: 12 }, late)])
  // A sale that got into yesterday after its profit had been closed would leave that profit
  // standing here.
  expect(await shop.owner.rpc('balance_sheet', { p_as_of: day(-1) })).toMatchObject({ period_profit: 0 })
  expect(await faultsInBooks(shop.id)).toEqual([])
})

const rent = (header: object) => ({
  name: 'إيجار',
  description: 'إيجار المحل',
  frequency: 'daily',
  start_date: day(-3),
  next_run_date: day(-3),
  lines_json: [
    { account_code: '5201', debit: 100 },
    { account_code: '1102', credit: 100 },
  ],
  ...header,
})

// Four days are due, from three days ago to today. The first lies on the lock date, so its entry
// moves to the next day, which therefore has two.
it('a recurring entry is posted once for every due day, also by several servers and on closed days', async () => {
  const shop = await newStore()
  await shop.owner.rpc('acct_settings_save', { p_settings: { 'acct.lock_date': day(-3) } })
  const mistyped = shop.owner.insert('recurring_entries', rent({ auto_post: true, start_date: '1026-01-01' }))
  await expect(mistyped).rejects.toMatchObject({ code: 'wrong_dates' })
  const [template] = (await shop.owner.insert('recurring_entries', rent({ auto_post: true }))) as {
    id: string
  }[]
  // Both runners look for the same due days at once; a day taken twice would make more than four
  // entries.
  const servers = [startRecurring(database(), { every: 50 }), startRecurring(database(), { every: 50 })]
  const entries = () => shop.owner.select('journal_entries', { order: 'posting_date.asc' })
  await expect.poll(async () => (await entries()).length, { timeout: 20_000 }).toBe(4)
  await Promise.all(servers.map((server) => server.stop()))
  expect(await entries()).toMatchObject([
    { posting_date: day(-2) },
    { posting_date: day(-2) },
    { posting_date: day(-1) },
    { posting_date: day(0) },
  ])
  // Neither the call for whatever is due nor a run of today by hand may post a day again.
  expect(await shop.owner.rpc('post_due_recurring_entries', {})).toEqual({ posted: 0, errors: [] })
  const run = { p_template_id: String(template?.id), p_run_date: day(0) }
  await expect(shop.owner.rpc('run_recurring_entry', run)).rejects.toMatchObject({ code: 'already_run' })
  expect(await shop.owner.select('recurring_entries', {})).toMatchObject([
    { next_run_date: day(1), runs_count: 4, last_run_date: day(0) },
  ])
})

it('one template that can’t be posted holds up none of the others', async () => {
  const shop = await newStore()
  const lines_json = [
    { account_code: '1104', debit: 100 },
    { account_code: '1102', credit: 100 },
  ]
  await shop.owner.insert('recurring_entries', [
    rent({ name: 'بضاعة', lines_json, end_date: null }),
    rent({ end_date: day(-2), lines_json: rent({}).lines_json }),
  ])
  // The rent ends two days ago, so it has two due days and is switched off after them. The other
  // template is refused for its stock account and stays active, to be tried again.
  expect(await shop.owner.rpc('post_due_recurring_entries', {})).toEqual({
    posted: 2,
    errors: [expect.stringMatching(/^بضاعة: حساب المخزون/)],
  })
  expect(await shop.owner.select('recurring_entries', { order: 'name.asc' })).toMatchObject([
    { name: 'إيجار', is_active: false },
    { name: 'بضاعة', is_active: true },
  ])
})

it('a cost centre that was deleted since stops one template, and its shop reads why', async () => {
  const shop = await newStore()
  const other = await newStore()
  const [centre] = (await shop.owner.insert('cost_centers', { name: 'الفرع', code: 'B1' })) as {
    id: string
  }[]
  const lines_json = rent({}).lines_json.map((line) => ({ ...line, cost_center_id: centre?.id }))
  const start_date = day(0)
  // The broken one is due first.
  const [broken] = (await shop.owner.insert('recurring_entries', rent({ name: 'معطل', lines_json }))) as {
    id: string
  }[]
  await shop.owner.delete('cost_centers', { id: `eq.${centre?.id}` })
  // Switched on only after its cost centre is gone, so that no runner could post it while it was
  // still sound.
  await shop.owner.update('recurring_entries', { auto_post: true }, { id: `eq.${broken?.id}` })
  await shop.owner.insert('recurring_entries', rent({ auto_post: true, start_date }))
  await other.owner.insert('recurring_entries', rent({ auto_post: true, start_date }))
  const server = startRecurring(database(), { every: 50 })
  const entries = async (of: typeof shop) => (await of.owner.select('journal_entries', {})).length
  await expect
    .poll(async () => [await entries(shop), await entries(other)], { timeout: 20_000 })
    .toEqual([1, 1])
  // By the time that a later one is posted, the broken one has been tried again.
  await other.owner.insert('recurring_entries', rent({ auto_post: true, start_date }))
  // Waiting for the second entry proves that the runner went on past the failure.
  await expect.poll(() => entries(other), { timeout: 20_000 }).toBe(2)
  await server.stop()
  const told = await shop.owner.select('merchant_notifications', {
    filters: { kind: 'eq.recurring_failed' },
  })
  // One notification, however many times the template was tried: the match also checks the length
  // of the list.
  expect(told).toMatchObject([{ title: 'لم يُرحَّل القيد المتكرر «معطل»', body: 'السجل المشار إليه غير موجود' }])
  expect(await shop.owner.rpc('post_due_recurring_entries', {})).toEqual({
    posted: 0,
    errors: ['معطل: السجل المشار إليه غير موجود'],
  })
})

it('the opening entry leaves the rest to the capital and is no flow of cash', async () => {
  const shop = await newStore()
  // Hides the helper of the same name above: this one goes through the API, with plain amounts and
  // no sides.
  const post = (p_balances: Record<string, number>) =>
    shop.owner.rpc('post_opening_entry', { p_balances, p_posting_date: day(-1) })
  await expect(post({ '1103': 5 })).rejects.toMatchObject({ code: 'entered_elsewhere' })
  await post({ '1101': 500, '1200': 900, '1202': 300, '2103': 50 })
  // 1202 and 2103 are given as positive amounts but stand on the credit side, so the capital takes
  // 500 + 900 − 300 − 50 = 1050.
  expect(await balances(shop, '1101', '1200', '1202', '2103', '3101')).toEqual([500, 900, -300, 50, 1050])
  // Money of an opening entry is marked as such and not by the accounts opposite, so the 500 is
  // what the period starts with and no movement in it.
  expect(await shop.owner.rpc('cash_flow_statement', { p_from: day(-1), p_to: day(0) })).toEqual({
    opening: 500,
    operating: [],
    investing: [],
    financing: [],
  })
  expect(await shop.owner.rpc('report_tax', {})).toMatchObject({ net_due: 0 })
  const trail = (await shop.owner.rpc('audit_trail', { p_search: 'أول المدة' })) as object[]
  // The refused attempt above has left no trace; a second row would fail the match.
  expect(trail).toMatchObject([{ action: 'opening_balances_posted', total_count: 1 }])
  expect(await shop.owner.rpc('audit_trail_actions', {})).toEqual([{ action: 'opening_balances_posted' }])
  expect(await shop.owner.rpc('audit_trail_users', {})).toMatchObject([{ user_name: 'المالك' }])
})

it('settings of the books are written together, by the owner alone, and never through their table', async () => {
  const shop = await newStore()
  const save = (p_settings: Record<string, string>, by = shop.owner) =>
    by.rpc('acct_settings_save', { p_settings })
  await expect(save({ 'acct.lock_date': day(0) })).rejects.toMatchObject({ code: 'lock_ahead' })
  await expect(save({ 'acct.method.card': '4101' })).rejects.toMatchObject({ code: 'not_money' })
  await expect(save({ business_name: 'س' })).rejects.toMatchObject({ status: 400 })
  // Even an empty set of settings is refused, so it is the role that counts and not what would be
  // written.
  await expect(save({}, await shop.as('accountant'))).rejects.toMatchObject({ status: 403 })
  await expect(
    shop.owner.insert('settings', { key: 'acct.lock_date', value: '' }, { upsert: true }),
  ).rejects.toMatchObject({ status: 403 })
  await save({ 'acct.lock_date': day(-1), 'acct.method.card': '1101', 'acct.default_due_days': '7' })
  // Exactly the three keys of the accepted call come back, so the refused ones have stored nothing
  // here. Yesterday is accepted as lock date where today was not.
  expect(await shop.owner.rpc('acct_settings_load', {})).toEqual({
    'acct.lock_date': day(-1),
    'acct.method.card': '1101',
    'acct.default_due_days': '7',
  })
  const [log] = (await shop.owner.rpc('audit_trail', { p_action: 'fiscal_lock_changed' })) as {
    details: string
  }[]
  expect(log?.details).toContain(day(-1))
})
