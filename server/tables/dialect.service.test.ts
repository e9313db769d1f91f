/*
 * Sends table requests through an API client to a store of its own and checks the rows, or the
 * error codes, that come back. The setup fills that store with two categories and four products,
 * and `ids` keeps their identifiers so that filters can name a row. The reading tests count on
 * exactly these four products, so they have to run before the writing tests, which add and change
 * rows in the same store.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient, SelectOptions } from '#src/core/api-client.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'

let store: TestStore
let api: ApiClient
/**
 * Shared by all tests and keyed by name alone, whatever the table: a name that is added twice
 * leads to the later row.
 */
const ids: Record<string, string> = {}

/** Adds rows and remembers the identifier of each by its name. */
async function add(table: string, rows: Array<Record<string, unknown>>): Promise<void> {
  // The insert answers with the rows it stored, which is where identifiers that the request never
  // sent come from.
  for (const row of (await api.insert(table, rows)) as Array<{ id: string; name: string }>)
    ids[row.name] = row.id
}

beforeAll(async () => {
  store = await newStore()
  api = store.owner
  // Categories go first, since the products below read `ids.مشروبات` while their list is built;
  // the other way round it would still be undefined.
  await add('categories', [{ name: 'مشروبات' }, { name: 'حلويات', sort_order: 2 }])
  // The rows are made to be told apart: two share the price 8, two have no expiry date, two have
  // no category and one has no barcode. Their names hold a quote mark, a comma, brackets, a
  // percent sign, an underscore and a backslash, which all mean something in a filter or a search
  // pattern.
  await add('products', [
    {
      name: 'ماء',
      barcode: '10',
      category_id: ids.مشروبات,
      sell_price: 1.5,
      stock_qty: 4,
      attrs: { tags: ['cold'] },
    },
    { name: 'عصير 5", كبير (جديد)', barcode: '20', category_id: ids.مشروبات, sell_price: 8 },
    { name: 'كعك 100%_', barcode: null, sell_price: 12, is_active: false, expiry_date: '2030-01-02' },
    { name: 'back\\slash', barcode: '40', sell_price: 8, expiry_date: '2029-01-02', attrs: { brand: 'X' } },
  ])
})

describe('a table request', () => {
  // In the first case `gte.8` leaves the prices 8, 12 and 8. `not.eq.20` then drops the juice, and
  // also the cake, because comparing its missing barcode gives null and not true; only
  // `back\slash` remains.
  const names: Array<[rule: string, options: SelectOptions, expected: string[]]> = [
    ['compares', { filters: { sell_price: 'gte.8', barcode: 'not.eq.20' } }, ['back\\slash']],
    ['knows booleans and null', { filters: { is_active: 'is.false', barcode: 'is.null' } }, ['كعك 100%_']],
    ['takes what is not in a list', { filters: { barcode: 'not.in.(10,20)' } }, ['back\\slash']],
    ['searches without regard to case', { filters: { name: 'ilike.BACK*' } }, ['back\\slash']],
    ['searches for a percent sign', { filters: { name: 'ilike.*100\\%*' } }, ['كعك 100%_']],
    ['survives a search that ends with a backslash', { filters: { name: 'ilike.*back\\' } }, []],
    [
      'reads quoted values',
      { filters: { name: 'in.("عصير 5\\", كبير (جديد)","ماء")', sell_price: 'gt.2' } },
      ['عصير 5", كبير (جديد)'],
    ],
    [
      'joins conditions',
      { filters: { or: '(barcode.eq.10,and(sell_price.eq.8,barcode.is.null),name.ilike.*slash)' } },
      ['back\\slash', 'ماء'],
    ],
    [
      'turns a group round',
      { filters: { 'not.or': '(sell_price.lt.8,barcode.not.is.null)' } },
      ['كعك 100%_'],
    ],
    [
      'looks into JSON',
      { filters: { and: '(attrs->>brand.not.is.null,attrs->>brand.eq.X)' } },
      ['back\\slash'],
    ],
    ['searches in a JSON list', { filters: { or: '(attrs->>tags.ilike.*cold*)' } }, ['ماء']],
    ['takes a quote mark that was typed', { filters: { or: '(barcode.eq."10,name.eq.ماء)' } }, ['ماء']],
    ['finds nothing for a text that is no identifier', { filters: { category_id: 'eq.__none__' } }, []],
    ['skips such a text in a list', { filters: { id: 'in.(__none__,"")' } }, []],
    [
      'sorts by several keys',
      { order: 'sell_price.desc,name.desc', limit: 3 },
      ['كعك 100%_', 'عصير 5", كبير (جديد)', 'back\\slash'],
    ],
    [
      'sorts missing values last',
      { order: 'expiry_date.asc.nullslast,name.asc', limit: 2 },
      ['back\\slash', 'كعك 100%_'],
    ],
    [
      'sorts missing values first',
      { order: 'expiry_date.desc.nullsfirst,sell_price.asc', limit: 1 },
      ['ماء'],
    ],
    ['leaves out the first rows', { order: 'sell_price.asc,name.asc', offset: 3 }, ['كعك 100%_']],
  ]
  // The options come last in the spread, so a case with an `order` of its own replaces `name.asc`,
  // and the others still have a fixed order to compare with.
  it.each(names)('%s', async (_rule, options, expected) => {
    const rows = await api.select('products', { select: 'name', order: 'name.asc', ...options })
    // The order counts here too. With `offset: 3`, the prices 1.5, 8, 8 and 12 leave only the
    // cake.
    expect(rows).toEqual(expected.map((name) => ({ name })))
  })

  it('embeds related records, one or many, under names of their own', async () => {
    const [product] = await api.select('products', {
      // `r` and `e` are names that the statement itself uses.
      select: 'r:name,categories(e:name),kind:categories!category_id(sort_order)',
      filters: { barcode: 'eq.10' },
    })
    // A product points to one category, so the relation is an object and not a list. The 0 is what
    // the category got when it was added without `sort_order`.
    expect(product).toEqual({ r: 'ماء', categories: { e: 'مشروبات' }, kind: { sort_order: 0 } })
    // From the other side the same relation gives a list, and each product in it can lead back to
    // its category.
    const [category] = await api.select('categories', {
      select: 'name,products(name,categories(name))',
      filters: { name: 'eq.مشروبات' },
    })
    const categories = { name: 'مشروبات' }
    // The request sets no order for the embedded list, so the products are accepted in whichever
    // order they come.
    expect(category).toEqual({
      name: 'مشروبات',
      products: expect.arrayContaining([
        { name: 'ماء', categories },
        { name: 'عصير 5", كبير (جديد)', categories },
      ]),
    })
    // A product without a category still appears, with null in place of the relation; the
    // embedding must not filter the rows.
    const bare = await api.select('products', { select: 'categories(name)', filters: { barcode: 'eq.40' } })
    expect(bare).toEqual([{ categories: null }])
  })

  it('tells two relations to one table apart by their column', async () => {
    await add('branches', [{ name: 'ب' }, { name: 'ج' }])
    // These rows are written with plain SQL instead of the client. The `true` in `set_config`
    // limits the setting to the current transaction, so it has to stand in the same callback as
    // the inserts and before them.
    await database().platform(async (db) => {
      await db.value`select set_config('vantu.store', ${store.id}, true)`
      const transfer = await db.value<string>`
        insert into stock_transfers (transfer_number, from_branch_id, to_branch_id)
        values ('T-1', ${ids.ب}, ${ids.ج}) returning id`
      await db.rows`insert into stock_transfer_items (transfer_id, product_id, qty) values (${transfer}, ${ids.ماء}, 2)`
    })
    // `!from_branch_id` names the column to follow and the word before the colon names the result.
    // Both are needed, as the two relations lead to the same table.
    const select =
      'from_branch:branches!from_branch_id(name),to_branch:branches!to_branch_id(name),stock_transfer_items(qty)'
    const transfers = await api.select('stock_transfers', { select })
    expect(transfers).toEqual([
      { from_branch: { name: 'ب' }, to_branch: { name: 'ج' }, stock_transfer_items: [{ qty: 2 }] },
    ])
    // Without the column either branch could be meant, and the request is refused rather than one
    // of them picked.
    await expect(api.select('stock_transfers', { select: 'branches(name)' })).rejects.toMatchObject({
      code: 'PGRST201',
    })
  })

  // These pairs are embedded without naming a column. A second reference between two such tables
  // would make the request ambiguous, as in the test above, and fail here.
  it.each([
    ['appointments', 'sales'],
    ['customer_payments', 'customers'],
    ['inventory_counts', 'branches'],
    ['loyalty_point_entries', 'customers,sales'],
    ['orders', 'dining_tables,order_items,sales'],
    ['prescriptions', 'sales'],
    ['product_batches', 'products'],
    ['purchase_orders', 'suppliers'],
    ['refunds', 'sales'],
    ['repair_orders', 'customers'],
    ['sale_item_batches', 'product_batches'],
    ['sales', 'customers'],
    ['serial_numbers', 'products'],
    ['stock_adjustments', 'branches,products'],
    ['supplier_returns', 'suppliers'],
    ['table_sessions', 'dining_tables'],
  ])('rows of %s lead to one kind of %s, as the screens rely on', async (table, related) => {
    // `$&` stands for the matched name, so `customers,sales` becomes `customers(id),sales(id)`.
    const select = related.replaceAll(/\w+/g, '$&(id)')
    // Most of these tables hold no rows here; that the request is accepted is all that matters.
    await expect(api.select(table, { select, limit: 1 })).resolves.toBeInstanceOf(Array)
  })

  it('pages with the exact count, also past the end', async () => {
    // Both ends are included: 1 to 2 skips the cheapest product and gives two rows.
    const page = { select: 'name', order: 'sell_price.asc', from: 1, to: 2 }
    expect(await api.page('products', page)).toMatchObject({ rows: [{}, {}], total: 4 })
    // A page behind the last row is empty but still tells the total, not an error and not 0.
    expect(await api.page('products', { ...page, from: 50, to: 74 })).toEqual({ rows: [], total: 4 })
    expect(await api.count('products', { is_active: 'is.true' })).toBe(3)
  })

  it('takes a filter of 75 KB', async () => {
    // Each identifier takes 36 characters, two quote marks and a comma: 1900 × 39 is 74,100. The
    // list gets its commas when the template below turns it into text.
    const many = Array.from({ length: 1900 }, () => `"${crypto.randomUUID()}"`)
    const rows = await api.select('products', {
      select: 'name',
      filters: { id: `in.(${many},"${ids.ماء}")` },
    })
    expect(rows).toEqual([{ name: 'ماء' }])
  })

  // The column of the store gets the same code as one that does not exist, in the selection as
  // well as in a filter. The bottomless brackets are 9000 times four characters, so a reader that
  // goes one call deeper for each group must stop by itself.
  it.each([
    ['a column that does not exist', { select: 'nothing' }, '42703'],
    ['the store of a row', { select: 'tenant_id' }, '42703'],
    ['a filter by the store', { filters: { tenant_id: 'not.is.null' } }, '42703'],
    ['an unknown relation', { select: 'orders(id)' }, 'PGRST200'],
    ['a list for each reference to a record', { select: 'categories(products(id))' }, 'PGRST127'],
    ['relations without end', { select: Array(11).fill('categories(id)').join() }, 'PGRST100'],
    ['a filter without operator', { filters: { name: 'ماء' } }, 'PGRST100'],
    ['brackets without end', { filters: { or: '(name.eq.a' } }, 'PGRST100'],
    ['brackets without bottom', { filters: { or: `${'(and'.repeat(9000)}` } }, 'PGRST100'],
    ['a number that is none', { filters: { sell_price: 'gt.cheap' } }, '22P02'],
    ['SQL in a name', { order: 'name;drop table products' }, 'PGRST100'],
  ])('refuses %s', async (_what, options: SelectOptions, code) => {
    await expect(api.select('products', options)).rejects.toMatchObject({ status: 400, code })
  })
})

describe('writing', () => {
  it('adds all rows of a request or none, and fills what was not sent', async () => {
    const row = (name: string | null, more = {}) => ({ name, ...more })
    await expect(api.insert('categories', [row('أول'), row(null)])).rejects.toMatchObject({ code: '23502' })
    // The first row was valid on its own; 0 shows that it was undone together with the second.
    expect(await api.count('categories', { name: 'eq.أول' })).toBe(0)
    // A null for `is_active` counts like a value that was not sent: the row comes back with true.
    const added = await api.insert('categories', [
      row('أول', { sort_order: 7 }),
      row('ثان', { is_active: null }),
    ])
    expect(added).toMatchObject([
      { name: 'أول', sort_order: 7, is_active: true },
      { name: 'ثان', sort_order: 0, is_active: true },
    ])
  })

  it('merges on the key within the store and leaves the rest of the row as it was', async () => {
    const id = crypto.randomUUID()
    await api.insert('products', { id, name: 'شاي', unit: 'كجم', stock_value: 900 })
    const [merged] = await api.insert('products', { id, name: 'شاي أخضر', stock_value: 9 }, { upsert: true })
    // `unit` was not in the second request and stays. `stock_value` is 0 although 900 and 9 were
    // sent: it is worked out from the stock, of which there is none.
    expect(merged).toMatchObject({ name: 'شاي أخضر', unit: 'كجم', stock_value: 0 })
    // Without `upsert` the same identifier is a conflict, not a merge.
    await expect(api.insert('products', { id, name: 'آخر' })).rejects.toMatchObject({
      status: 409,
      code: '23505',
    })
    // A document that is there passes the rules of changes, and no others.
    await expect(api.insert('repair_orders', { id, device: 'هاتف' }, { upsert: true })).rejects.toMatchObject(
      {
        status: 403,
      },
    )
    const setting = { key: 'tax_rate', value: '5' }
    expect(await api.insert('settings', [setting, { key: 'x', value: null }], { upsert: true })).toHaveLength(
      2,
    )
    expect(await api.select('settings', { select: 'value', filters: { key: 'eq.tax_rate' } })).toEqual([
      { value: '5' },
    ])
  })

  it('keeps what was changed of a customer whose first document comes again', async () => {
    const document = { id: crypto.randomUUID(), name: 'سالم', phone: '050' }
    await api.insert('customers', document, { upsert: true })
    await api.update('customers', { phone: '055', credit_limit: 5 }, { id: `eq.${document.id}` })
    // Unlike the product above, a customer who is there already is not overwritten: the old
    // document still says 050, and the answer shows 055.
    const [answered] = await api.insert('customers', document, { upsert: true })
    expect(answered).toMatchObject({ name: 'سالم', phone: '055', credit_limit: 5 })
  })

  it('changes and deletes what the filters find, and answers those rows', async () => {
    await add('categories', [{ name: 'مؤقت' }])
    const filters = { id: `eq.${ids.مؤقت}` }
    // Null for `sort_order` ends as 0 in a change too.
    expect(await api.update('categories', { name: 'مؤقت ٢', sort_order: null }, filters)).toMatchObject([
      { name: 'مؤقت ٢', sort_order: 0 },
    ])
    expect(await api.update('categories', { name: '؟' }, { id: 'eq.__none__' })).toEqual([])
    // An empty patch changes nothing, yet answers the row that was found.
    expect(await api.update('categories', {}, filters)).toHaveLength(1)
    expect(await api.delete('categories', filters)).toBe(1)
    expect(await api.delete('categories', filters)).toBe(0)
    // Two products still point to this category, so the foreign key holds it.
    await expect(api.delete('categories', { id: `eq.${ids.مشروبات}` })).rejects.toMatchObject({
      status: 409,
      code: '23503',
    })
  })

  it('refuses a change without a condition, also from a client that sends one', async () => {
    // `send` takes the bare address of the table, so the request arrives without any filter and
    // the server has to refuse it.
    await expect(api.send('DELETE', `${api.cfg.restUrl}/products`)).rejects.toMatchObject({
      code: 'no_filter',
    })
    await expect(api.send('PATCH', `${api.cfg.restUrl}/products`, { name: 'x' })).rejects.toMatchObject({
      code: 'no_filter',
    })
  })

  it('brings an opening quantity in as a movement, and never changes stock otherwise', async () => {
    expect(await api.select('products', { select: 'stock_qty', filters: { id: `eq.${ids.ماء}` } })).toEqual([
      { stock_qty: 4 },
    ])
    const moved = await api.select('stock_ledger', {
      select: 'type,delta',
      filters: { product_id: `eq.${ids.ماء}` },
    })
    // The 4 sent with the new product was taken out of the row and booked as this one movement.
    // The transfer that an earlier test wrote straight into its tables adds none.
    expect(moved).toEqual([{ type: 'opening', delta: 4 }])
    await expect(api.update('products', { stock_qty: 99 }, { id: `eq.${ids.ماء}` })).rejects.toMatchObject({
      status: 403,
    })
  })

  it('keeps a picture once, and serves it to everybody', async () => {
    const pixel =
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
    const picture = `data:image/png;base64,${pixel}`
    const change = { image_path: picture, image_url: picture }
    const [product] = (await api.update('products', change, { id: `eq.${ids.ماء}` })) as Array<typeof change>
    expect(product?.image_path).toMatch(/^\/media\//)
    // Pictures are named by the hash of their bytes, so the same one sent in two columns gets one
    // address.
    expect(product?.image_url).toBe(product?.image_path)
    // A plain `fetch` without the client's credentials: the address alone must be enough.
    const reply = await fetch(api.cfg.apiUrl + product?.image_path)
    expect(reply.headers.get('content-type')).toBe('image/png')
    expect(Buffer.from(await reply.arrayBuffer()).toString('base64')).toBe(pixel)
    // One that could hold a program is only ever drawn.
    const logo = { key: 'store_logo', value: 'data:image/svg+xml;utf8,%3Csvg/%3E' }
    const [drawn] = (await api.insert('settings', logo, { upsert: true })) as Array<typeof logo>
    const { headers, status } = await fetch(api.cfg.apiUrl + drawn?.value)
    expect([status, headers.get('content-type')]).toEqual([200, 'image/svg+xml'])
    // `sandbox` keeps scripts in the drawing from running even when its address is opened as a
    // page.
    expect(headers.get('content-security-policy')).toContain('sandbox')
  })
})
