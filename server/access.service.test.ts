/*
 * Checks the rules of `tableAccess` from outside, by sending requests as callers with different
 * rights and looking at the rows or the refusal that comes back. One store is made for the whole
 * file and holds two posted sales, one by the cashier and a later one by the owner. The tests
 * share that store and run in order, so what one leaves behind is there for the next: the counts
 * of sales and products further down rely on it. A missing right is expected as 403, a row that
 * may not be changed as 409, and a table outside the list as 404.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { permissionKeys } from '#src/access/permissions.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { tableAccess } from './access.ts'
import { catalogueOf } from './tables/catalogue.ts'

let store: TestStore
let cashier: ApiClient
let warehouse: ApiClient
let ownSale: string
let otherSale: string

beforeAll(async () => {
  store = await newStore()
  cashier = await store.as('cashier')
  warehouse = await store.as('warehouse')
  ownSale = await sell(cashier)
  // Sold second, so it is the newest sale, which the searches by part of a number rely on. The
  // takeaway header also gives the store the one order that the test of embedded sales reads.
  otherSale = await sell(store.owner, { food_order: { order_type: 'takeaway' } })
})

async function sell(api: ApiClient, header: object = {}): Promise<string> {
  // The owner adds the product whoever sells, since a cashier may not. Two calls therefore leave
  // two products of the same name.
  const [product] = (await store.owner.insert('products', {
    name: 'شاي',
    sell_price: 10,
    stock_qty: 5,
  })) as Array<{
    id: string
  }>
  const id = crypto.randomUUID()
  await api.rpc('post_sale', {
    p_sale: { id, subtotal: 10, tax: 1.5, total: 11.5, paid: 11.5, payment_method: 'cash', ...header },
    p_items: [
      {
        id: crypto.randomUUID(),
        product_id: product?.id,
        product_name: 'شاي',
        quantity: 1,
        unit_price: 10,
        total: 10,
        tax_rate: 15,
        tax_amount: 1.5,
      },
    ],
  })
  return id
}

const idsOf = (rows: unknown[]) => (rows as Array<{ id: string }>).map(({ id }) => id)

it('names only tables and columns that the database has', async () => {
  const catalogue = await catalogueOf(database())
  // Gathers the columns that the rules of a table name and keeps those the catalogue lacks, as
  // `table.column`; a table that is missing itself is reported by its name alone. An empty list
  // means that no rule has a misspelt name.
  const unknown = Object.entries(tableAccess).flatMap(([name, access]) => {
    const columns = [
      ...(access.kept ?? []),
      ...(access.fixed ?? []),
      ...(access.rows?.namedBy ?? []),
      ...(access.rows?.foundBy ?? []),
      ...(access.rows?.shown ?? []),
      ...Object.keys(access.guarded ?? {}),
      ...Object.keys(access.partly ?? {}),
      ...Object.keys(access.accepts ?? {}),
      ...(access.updates ?? []).flatMap((grant) => grant.columns),
    ]
    const table = catalogue.get(name)
    return table
      ? columns.filter((column) => !table.columns.has(column)).map((column) => `${name}.${column}`)
      : [name]
  })
  expect(unknown).toEqual([])
})

describe('a cashier', () => {
  it('sees the own sales, and any other that is asked for by its number or id', async () => {
    const seen = (filters: Record<string, string>, limit?: number) =>
      cashier.select('sales', { select: 'id', filters, ...(limit ? { limit } : {}) }).then(idsOf)
    expect(await seen({})).toEqual([ownSale])
    expect(await cashier.count('sales')).toBe(1)
    expect(await seen({ id: `eq.${otherSale}` })).toEqual([otherSale])
    const [sale] = (await cashier.select('sales', { filters: { id: `eq.${otherSale}` } })) as Array<{
      invoice_number: string
    }>
    // The last three characters, as for INV-000002 the pattern `*002`, find the sale of somebody
    // else when a single row is asked for.
    expect(await seen({ invoice_number: `ilike.*${sale?.invoice_number.slice(-3)}` }, 1)).toEqual([otherSale])
    // From here on the requests are too loose to open other sales: a pattern without a digit, a
    // part without a limit of one, and conditions inside `or`. What stays visible is the cashier's
    // own sale.
    expect(await seen({ invoice_number: 'ilike.*' }, 1)).toEqual([ownSale])
    expect(await seen({ invoice_number: 'ilike.*0*' })).toEqual([ownSale])
    expect(await seen({ or: '(id.not.is.null,invoice_number.not.is.null)' })).toEqual([ownSale])
    expect(await seen({ or: '(invoice_number.ilike.*INV-000*)' })).toEqual([ownSale])
  })

  it('finds a sale by one digit of its number, and from there no other', async () => {
    const [first] = (await cashier.select('sales', { filters: { id: `eq.${ownSale}` } })) as Array<{
      invoice_number: string
      created_at: string
    }>
    const search = { invoice_number: `ilike.*${first?.invoice_number.at(-1)}`, status: 'neq.held' }
    const newest = { filters: search, limit: 1, order: 'created_at.desc' }
    // The owner's sale is newer but ends in another digit, so the pattern leads to the older one.
    expect(idsOf(await cashier.select('sales', newest))).toEqual([ownSale])
    // Both numbers contain a zero, so this part matches both sales and the newest wins, which is
    // the owner's.
    const part = { ...search, invoice_number: 'ilike.*0*' }
    expect(idsOf(await cashier.select('sales', { ...newest, filters: part }))).toEqual([otherSale])
    // Ways to walk on from the one sale found to others: another order, skipping a row, excluding
    // a known id, a part without a digit, and a list of whole numbers.
    for (const onwards of [
      { order: 'total.desc' },
      { offset: 1 },
      { filters: { ...part, id: `neq.${ownSale}` } },
      { filters: { ...part, invoice_number: 'ilike.*-*' } },
      { filters: { invoice_number: 'in.(INV-000001,INV-000002)' } },
    ]) {
      // `onwards` is spread last, so its `filters` replace the whole search and do not add to it.
      const rows = idsOf(await cashier.select('sales', { ...newest, filters: part, ...onwards }))
      expect(rows, JSON.stringify(onwards)).not.toContain(otherSale)
    }
    // The count stays at the cashier's own sale, although the same part finds the owner's when one
    // row is asked for.
    expect(await cashier.count('sales', part)).toBe(1)
  })

  it('asks for a coupon by its whole code alone', async () => {
    await store.owner.insert('coupons', [
      { code: 'BEST-50%', discount_value: 50 },
      { code: 'A-1', discount_value: 1 },
    ])
    const codes = async (code: string, more = {}) =>
      ((await cashier.select('coupons', { filters: { code }, ...more })) as { code: string }[]).map(
        (row) => row.code,
      )
    expect(await codes('eq.BEST-50%')).toEqual(['BEST-50%'])
    // The escaped percent sign is a plain character, so this is still the whole code, only in
    // other case. Two lines below, the bare sign is a wildcard and finds nothing.
    expect(await codes('ilike.best-50\\%', { limit: 1 })).toEqual(['BEST-50%'])
    expect(await codes('like.*-*', { limit: 1, order: 'discount_value.desc' })).toEqual([])
    expect(await codes('ilike.best-50%', { limit: 1 })).toEqual([])
    expect(await codes('in.(A-1,BEST-50%)')).toEqual([])
    // The owner finds both with the same wildcard, so the empty answers above come from the limit
    // on rows and not from missing coupons.
    expect(await store.owner.select('coupons', { filters: { code: 'like.*-*' } })).toHaveLength(2)
  })

  it('reads the lines of a known sale and not of all', async () => {
    expect(await cashier.select('sale_items', { filters: { sale_id: `eq.${otherSale}` } })).toHaveLength(1)
    // Lines have no rows of one's own: even those of the cashier's own sale need its id.
    expect(await cashier.select('sale_items')).toEqual([])
    const [product] = (await cashier.select('products', { select: 'sale_items(id)', limit: 1 })) as object[]
    expect(product).toEqual({ sale_items: [] })
    const orders = (select: string) => cashier.select('orders', { select })
    // The order belongs to the owner's sale. Through it the cashier sees the columns in `shown`;
    // naming `total` beside them empties the whole embedded record.
    expect(await orders('sales(status)')).toEqual([{ sales: { status: 'completed' } }])
    expect(await orders('sales(status,total)')).toEqual([{ sales: null }])
  })

  it('sees the names of colleagues and not what they earn', async () => {
    const [person] = (await cashier.select('staff')) as object[]
    expect(person).toHaveProperty('display_name')
    expect(person).not.toHaveProperty('salary')
    // Left unnamed, the column is just missing from the rows; named, it is refused. Sorting and
    // filtering count as naming, since the order or the matches would tell the salary.
    for (const options of [
      { select: 'salary' },
      { order: 'salary.desc' },
      { filters: { salary: 'gt.1000' } },
    ]) {
      await expect(cashier.select('staff', options)).rejects.toMatchObject({ status: 403, code: '42501' })
    }
  })

  // The attempts are functions because this table is built while tests are collected, before
  // `beforeAll` has set `cashier` and `ownSale`.
  it.each([
    ['reads the ledger', () => cashier.select('journal_entries')],
    [
      'reads it as an embedded record',
      () => cashier.select('cost_centers', { select: 'journal_entry_lines(debit)' }),
    ],
    ['changes a price', () => cashier.update('products', { sell_price: 1 }, { name: 'eq.شاي' })],
    [
      'changes the tax rate',
      () => cashier.insert('settings', { key: 'tax_rate', value: '0' }, { upsert: true }),
    ],
    ['writes a completed sale', () => cashier.insert('sales', { invoice_number: 'X', status: 'completed' })],
    [
      'merges into a posted sale',
      () => cashier.insert('sales', { id: ownSale, invoice_number: 'X' }, { upsert: true }),
    ],
  ])('is refused when he %s', async (_deed, attempt) => {
    await expect(attempt()).rejects.toMatchObject({ status: 403, code: '42501' })
  })

  it('parks a cart and removes it, and no posted sale', async () => {
    const forged = { user_id: crypto.randomUUID(), booked_on: '2027-01-01' }
    const cart = { invoice_number: 'HOLD-1', held_items: [], total: 1000, ...forged }
    const [held] = (await cashier.insert('sales', cart)) as Array<{ id: string }>
    const { id: cashierId } = (await cashier.auth('/user', undefined, { method: 'GET' })) as { id: string }
    // Both forged values are gone: the cart belongs to the cashier who sent it and has no day. It
    // is `held` although no status was sent, because that is the first accepted value.
    expect(await store.owner.select('sales', { filters: { id: `eq.${held?.id}` } })).toMatchObject([
      { status: 'held', user_id: cashierId, booked_on: null },
    ])
    expect(await cashier.delete('sales', { id: `eq.${held?.id}`, status: 'eq.held' })).toBe(1)
    // 409 and not 403: the cashier has the right to delete sales, but this row is posted.
    await expect(cashier.delete('sales', { id: `eq.${ownSale}` })).rejects.toMatchObject({ status: 409 })
    // A search that may find one sale of somebody else must not delete it.
    const url = `${cashier.cfg.restUrl}/sales?invoice_number=ilike.*0*&limit=1`
    // Whether the request is refused or deletes nothing does not matter here, so the error is
    // dropped. The count below decides: the cart is gone and both posted sales remain.
    await cashier.send('DELETE', url).catch(() => undefined)
    expect(await store.owner.count('sales')).toBe(2)
  })
})

it('holds a right by its own key, whatever the role', async () => {
  const trusted = await store.as('cashier', { journal_entries: true, view_all_sales: true })
  expect(await trusted.select('journal_entries')).not.toEqual([])
  expect(await trusted.count('sales')).toBe(2)
  await expect(warehouse.select('journal_entries')).rejects.toMatchObject({ status: 403 })
  const taxes = await store.as('cashier', { tax_rates: true })
  // Two rows, one product from each call of `sell`. This right opens the column `tax_rate_id`
  // alone, so the price is refused next.
  expect(await taxes.update('products', { tax_rate_id: null }, { name: 'eq.شاي' })).toHaveLength(2)
  await expect(taxes.update('products', { sell_price: 1 }, { name: 'eq.شاي' })).rejects.toMatchObject({
    status: 403,
  })
})

it('lets whoever holds no right ask for goods and keep settings, and write nothing else', async () => {
  // Each key is set to false outright, so that nothing the manager role brings along is left.
  const none = Object.fromEntries(permissionKeys.map((key) => [key, false]))
  const nobody = await store.as('manager', none)
  const catalogue = await catalogueOf(database())
  // Only 403 counts as forbidden. Success or any other error means that the request got past the
  // question of rights, so the table lands in `written`.
  const isForbidden = (attempt: Promise<unknown>) =>
    attempt.then(
      () => false,
      ({ status }) => status === 403,
    )
  const written: string[] = []
  for (const table of Object.keys(tableAccess)) {
    // Nothing is written: the right is asked for before the rows.
    const noRow = { [catalogue.get(table)?.key ?? 'id']: 'is.null' }
    const attempts = [nobody.insert(table, []), nobody.update(table, {}, noRow), nobody.delete(table, noRow)]
    if ((await Promise.all(attempts.map(isForbidden))).includes(false)) written.push(table)
  }
  // Both let `staff` insert. Which settings a caller may write depends on their keys, and an
  // insert without rows names none.
  expect(written).toEqual(['item_enquiries', 'settings'])
})

// The first two are strings because JSON has no such numbers, while PostgreSQL's `numeric` type
// can read them as values. The others are ordinary numbers, one too large for a price and one
// negative.
it.each([
  ['NaN', 'cost_price'],
  ['Infinity', 'min_stock'],
  [6281007012345, 'sell_price'],
  [-5, 'cost_price'],
])('takes no %s for a number in %s', async (value, column) => {
  const insert = store.owner.insert('products', { name: 'شاي', [column]: value })
  await expect(insert).rejects.toMatchObject({ status: 400 })
})

it('keeps what is settled as it is', async () => {
  const { owner } = store
  const cash = { code: 'eq.1101' }
  await expect(owner.delete('accounts', cash)).rejects.toMatchObject({ status: 409 })
  // The code is fixed once the account exists, so naming it is refused, while the name of the same
  // account may change.
  await expect(owner.update('accounts', { code: '9' }, cash)).rejects.toMatchObject({ status: 403 })
  expect(await owner.update('accounts', { name: 'الدرج' }, cash)).toMatchObject([{ name: 'الدرج' }])
  await expect(owner.delete('branches', { is_main: 'is.true' })).rejects.toMatchObject({ status: 409 })
  // `is_main` is kept by the server: it is left out without an error, and the branch is made as an
  // ordinary one.
  const [branch] = await owner.insert('branches', { name: 'ثان', is_main: true })
  expect(branch).toMatchObject({ is_main: false })
})

it('hides tables that are not in the list, and all of them from strangers without a session', async () => {
  await expect(store.owner.select('idempotent_answers')).rejects.toMatchObject({
    status: 404,
    code: 'PGRST205',
  })
  // Plain objects inherit a property of this name, so a lookup that does not ask for own keys
  // would find a table here.
  await expect(store.owner.select('constructor')).rejects.toMatchObject({ status: 404 })
  // Uses `fetch` directly, so that a request can go out with no token or with one that is
  // malformed.
  const ask = (path: string, token?: string) =>
    fetch(store.owner.cfg.restUrl + path, { headers: token ? { authorization: `Bearer ${token}` } : {} })
  expect((await ask('/products')).status).toBe(401)
  expect((await ask('/products', 'a.b.c')).status).toBe(401)
  const open = await ask('/public_platform_settings')
  expect(open.status).toBe(200)
  // The browser's own copy would answer whoever comes next.
  expect(open.headers.get('cache-control')).toBe('no-store')
})
