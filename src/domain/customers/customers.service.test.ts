/*
 * Runs the customer and payment calls against stores made by the test harness, from creating and
 * searching to credit sales, deposits and settled debts. Some tests share one store and leave
 * their rows in it, while those on phone numbers and list filters make their own. The shared ones
 * depend on their order: the totals of two customers hold only before a later test adds another.
 */
import { beforeAll, expect, it } from 'vitest'
import { allDatesRange } from '#src/core/date-presets.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { customerPaymentsApi, fetchCustomerStatement } from './customer-payments.ts'
import { type CustomerInput, type CustomerPageQuery, customersApi } from './customers.ts'
import { customerMatches, customerStats } from './records.ts'

let shop: TestStore
beforeAll(async () => {
  shop = await newStore()
})

/**
 * Builds a complete input from a name, so that a test states only the fields it is about.
 */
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

it('whoever has a telephone is found by it, however its number was copied or typed', async () => {
  const { owner } = await newStore()
  // One number with what copying brings along: invisible direction marks around it, a no-break
  // space, and Arabic-Indic, Persian and Latin digits side by side.
  const copied = '\u202A+٩٦٦\u00A0٥٠ ۱۲۳ 4567\u202C'
  for (const table of ['customers', 'suppliers', 'leads', 'branches', 'doctors', 'patients']) {
    await owner.insert(table, [{ name: 'رقم منسوخ', phone: copied }])
    for (const typed of [copied, '٥٠ ١٢٣', '+966 50 123']) {
      const filters = searchFilter(typed, ['phone'])
      const found = await owner.select(table, { select: 'phone', filters })
      // The row comes back with plain digits and spaces, so the stored number was normalised too,
      // not just the search text. The message names the failing pair, as one test covers every
      // combination.
      expect(found, `${typed} in ${table}`).toEqual([{ phone: '+966 50 123 4567' }])
    }
  }
  const ticket = {
    ticket_number: 'T-1',
    customer_name: 'سالم',
    customer_phone: copied,
    device: 'هاتف',
    problem: 'شاشة',
  }
  // A repair ticket keeps the number in a column of another name, so it is checked separately, on
  // the row that the insert returns.
  const [repair] = await owner.insert('repair_orders', [ticket])
  expect(repair).toMatchObject({ customer_phone: '+966 50 123 4567' })
})

it('customers are found, changed, filtered by debt and removed', async () => {
  const { owner } = shop
  const saad = await customersApi.create(owner, input('سعد', { phone: '0501234567', credit_limit: 10 }))
  const mona = await customersApi.create(owner, input('منى'))
  expect((await customersApi.search(owner, '0501')).map(({ id }) => id)).toEqual([saad.id])
  expect(await customersApi.save(owner, mona, { name: 'منى علي' })).toMatchObject({ name: 'منى علي' })

  // Paid in advance, so that the balance is below zero.
  const paid = await customerPaymentsApi.record(owner, {
    customerId: mona.id,
    amount: 40,
    paymentMethod: 'cash',
    type: 'deposit',
    notes: null,
  })
  // Nothing was owed before, so a deposit of 40 takes the balance from 0 to -40.
  expect(paid).toMatchObject({ balance_after: -40, entry_number: expect.any(String) })
  expect(await customerPaymentsApi.byCustomer(owner, mona.id)).toMatchObject([
    { amount: 40, type: 'deposit', customer_name: 'منى علي' },
  ])
  expect(await fetchCustomerStatement(owner, mona.id)).toMatchObject([{ credit: 40, debit: 0 }])

  // With one row to a page, `rows` shows the cut while `total` still counts everybody who matches.
  const page = (filter: CustomerPageQuery['filter'], search = '') =>
    customersApi.page(owner, { page: 0, pageSize: 1, search, date: allDatesRange, filter })
  expect(await page('debtors')).toMatchObject({ rows: [], total: 0 })
  // A balance below zero counts as no debt: mona at -40 and saad at 0 make the total of 2.
  expect(await page('no_debt')).toMatchObject({ rows: [{ id: mona.id }], total: 2 })
  expect(customerStats(await customersApi.light(owner, allDatesRange))).toMatchObject({
    total: 2,
    totalBalance: -40,
  })

  // Saving with the record read before the removal must fail and not bring the customer back.
  await customersApi.remove(owner, saad.id)
  expect(await customersApi.get(owner, saad.id)).toBeNull()
  await expect(customersApi.save(owner, saad, { name: 'سعد علي' })).rejects.toThrow('السجل غير موجود')
})

it('a list is filtered before it is cut into pages, and a device filters its copy alike', async () => {
  const store = await newStore()
  const product = await newProduct(store, { sell_price: 100 })
  // Name, credit limit, debt. Of those called سالم, two are over the limit: 115 against 100, and
  // 115 against 115, since reaching it is enough. 200 is not reached, a limit of 0 never counts,
  // and 10 without a debt is not exceeded. نورة is over hers but falls to the search text.
  const debts = [
    ['سالم العلي', 115, 115],
    ['سالم الحربي', 200, 115],
    ['سالم الشهري', 100, 115],
    ['نورة', 50, 115],
    ['سالم بلا حد', 0, 115],
    ['سالم بلا دين', 10, 0],
  ] as const
  for (const [name, credit_limit, debt] of debts) {
    const { id } = await customersApi.create(store.owner, input(name, { credit_limit }))
    // Sold already, on a till without a connection: nobody refuses it for its limit.
    const header = { customer_id: id, payment_method: 'credit', offline_synced: true }
    // The debt only decides whether there is a sale; its 115 is what one unit priced at 100 comes
    // to.
    if (debt > 0) await sell(store.owner, saleOf([{ product, quantity: 1 }], header))
  }

  const over = { search: 'سالم', date: allDatesRange, filter: 'over_limit' as const }
  // Were the list cut before it is filtered, a page of one row could come back empty or with a
  // wrong total.
  const pages = [0, 1].map((page) => customersApi.page(store.owner, { ...over, page, pageSize: 1 }))
  const found = (await Promise.all(pages)).map(({ rows, total }) => [rows[0]?.name, total])
  expect(found).toEqual([
    ['سالم الشهري', 2],
    ['سالم العلي', 2],
  ])

  const all = await customersApi.all(store.owner)
  for (const filter of ['all', 'debtors', 'over_limit', 'no_debt'] as const) {
    const wanted = { search: 'سالم', date: allDatesRange, filter }
    const names = (rows: readonly { name: string }[]) => rows.map(({ name }) => name).sort()
    // Names are sorted on both sides because only membership is compared, not order. The check for
    // more than zero keeps two empty lists from passing as agreement.
    const onServer = names(await customersApi.matching(store.owner, wanted))
    expect(onServer.length).toBeGreaterThan(0)
    expect(names(all.filter(customerMatches(wanted)))).toEqual(onServer)
  }
})

it('of two people who take the same debt at once, one is told that it is settled', async () => {
  const product = await newProduct(shop, { sell_price: 100 })
  const { id: customerId } = await customersApi.create(shop.owner, input('ليلى'))
  await sell(
    shop.owner,
    saleOf([{ product, quantity: 1 }], { customer_id: customerId, payment_method: 'credit' }),
  )
  const payment = { customerId, amount: 115, paymentMethod: 'cash', type: 'payment' as const, notes: null }
  // Both calls start before either is awaited, and each gets an id of its own, so they are two
  // payments and not one repeated. Whichever is posted second finds a debt of 0 and is refused its
  // 115.
  const taken = await Promise.allSettled(
    [1, 2].map(() => customerPaymentsApi.record(shop.owner, { ...payment, upToDebt: true })),
  )
  // Either of the two may win, hence the sorting.
  expect(taken.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  // Had both been taken, the balance would stand at -115.
  expect(await customersApi.get(shop.owner, customerId)).toMatchObject({ balance: 0 })
})

it('nothing is paid for nothing', async () => {
  const payment = { customerId: '', amount: 0, paymentMethod: 'cash', type: 'payment' as const, notes: null }
  // `record` checks the amount before it queues or sends anything, so no customer has to exist for
  // this.
  await expect(customerPaymentsApi.record(shop.owner, payment)).rejects.toThrow(
    'مبلغ الدفعة يجب أن يكون أكبر من صفر',
  )
})
