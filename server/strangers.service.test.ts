import { beforeAll, describe, expect, it } from 'vitest'
import { z } from 'zod'
import type { ApiClient, ProcedureName } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { tableAccess } from './access.ts'
import type { Procedure } from './procedure.ts'
import { loadProcedures } from './procedures/registry.ts'
import { catalogueOf } from './tables/catalogue.ts'

/** Stands in every text of the store that strangers must not see. */
const mark = 'سر-المتجر'

let victim: TestStore
let stranger: ApiClient
/** What the stranger has learned somehow: an identifier of each kind, by the name that arguments use for it. */
let known: Record<string, string>

beforeAll(async () => {
  victim = await newStore({ type: 'restaurant' })
  stranger = (await newStore({ type: 'restaurant' })).owner
  known = await fill(victim)
})

async function fill({ owner }: TestStore): Promise<Record<string, string>> {
  const add = async (table: string, row: object) => {
    const [added] = (await owner.insert(table, row)) as Array<{ id: string }>
    return added?.id ?? ''
  }
  const name = mark
  const customer = await add('customers', { name, phone: mark })
  const product = await add('products', { name, barcode: mark, sell_price: 10, stock_qty: 50, cost_price: 4 })
  const order = crypto.randomUUID()
  await owner.rpc('preorder_create', {
    p_order: {
      id: order,
      customer_id: customer,
      due_at: new Date().toISOString(),
      notes: mark,
      items: [{ product_id: product, product_name: name, quantity: 1, unit_price: 10, notes: mark }],
    },
  })
  const [item] = (await owner.select('order_items', { filters: { order_id: `eq.${order}` } })) as Array<{
    id: string
  }>
  const patient = await add('patients', { name, customer_id: customer })
  const sale = crypto.randomUUID()
  const shift = (await owner.rpc('open_shift', { p_opening: 10 })) as { id: string }
  await owner.rpc('post_sale', {
    p_sale: {
      id: sale,
      customer_id: customer,
      subtotal: 20,
      tax: 3,
      total: 23,
      payment_method: 'credit',
      notes: mark,
    },
    p_items: [
      {
        id: crypto.randomUUID(),
        product_id: product,
        product_name: name,
        quantity: 2,
        unit_price: 10,
        total: 20,
        tax_rate: 15,
        tax_amount: 3,
      },
    ],
  })
  const [entry] = (await owner.select('journal_entries', { select: 'id', limit: 1 })) as Array<{ id: string }>
  return {
    customer,
    product,
    order,
    patient,
    sale,
    shift: shift.id,
    entry: entry?.id ?? '',
    category: await add('categories', { name }),
    supplier: await add('suppliers', { name }),
    branch: await add('branches', { name }),
    coupon: await add('coupons', { code: 'SECRET', discount_value: 5 }),
    lead: await add('leads', { name }),
    table: await add('dining_tables', { name }),
    appointment: await add('appointments', { patient_id: patient, scheduled_at: new Date() }),
    item: item?.id ?? '',
  }
}

/** A sum over everything that the store holds, and over what the platform keeps for it. */
async function stateOf(storeId: string): Promise<Record<string, string>> {
  return database().platform(async (db) => {
    const tables = await db.rows<{ name: string }>`
      select format('%I.%I', table_schema, table_name) as name from information_schema.columns c
       where column_name = 'tenant_id' and table_schema in ('store', 'platform')
         and (select relkind from pg_class where oid = format('%I.%I', table_schema, table_name)::regclass) = 'r'`
    const sums: Record<string, string> = {}
    for (const { name } of tables) {
      const [sum] = await db.query<{ sum: string }>(
        `select count(*) || ' ' || coalesce(md5(string_agg(t::text, '' order by t::text)), '') as sum from ${name} t where tenant_id = $1`,
        [storeId],
      )
      sums[name] = sum?.sum ?? ''
    }
    return sums
  })
}

/** Runs the attempts and answers what came back, or the failure when the server broke instead of refusing. */
async function tryAll(attempts: Record<string, () => Promise<unknown>>) {
  const broken: string[] = []
  const leaks: string[] = []
  for (const [name, attempt] of Object.entries(attempts)) {
    try {
      if (JSON.stringify((await attempt()) ?? null).includes(mark)) leaks.push(name)
    } catch (error) {
      if (!(error instanceof ApiError)) throw error
      if (error.message.includes(mark) || JSON.stringify(error.details ?? '').includes(mark)) leaks.push(name)
      if ((error.status ?? 500) >= 500) broken.push(`${name}: ${error.message}`)
    }
  }
  return { leaks, broken }
}

describe('a stranger from another store', () => {
  it('reads and changes nothing through tables', async () => {
    const before = await stateOf(victim.id)
    const all = { or: `(id.not.is.null,id.in.(${Object.values(known)}))` }
    const ids = { id: `in.(${Object.values(known)})` }
    const catalogue = await catalogueOf(database())
    const attempts = Object.keys(tableAccess)
      .filter((table) => catalogue.get(table)?.columns.has('id'))
      .flatMap((table) => [
        [`${table} read`, () => stranger.select(table, { filters: all })],
        [`${table} update`, () => stranger.update(table, {}, ids)],
        [`${table} delete`, () => stranger.delete(table, ids)],
        [
          `${table} merge`,
          () => stranger.insert(table, { id: known.customer, name: 'taken' }, { upsert: true }),
        ],
      ])
    expect(await tryAll(Object.fromEntries(attempts))).toEqual({ leaks: [], broken: [] })
    expect(await stranger.select('settings', { filters: { value: `ilike.*${mark}*` } })).toEqual([])
    expect(await stateOf(victim.id)).toEqual(before)
  })

  it('cannot tie own records to those of the other store', async () => {
    for (const [table, row] of Object.entries({
      products: { name: 'x', category_id: known.category },
      appointments: { patient_id: known.patient, scheduled_at: new Date() },
      customer_prices: { price: 1, customer_id: known.customer, product_id: known.product },
    })) {
      await expect(stranger.insert(table, row)).rejects.toMatchObject({ status: 409, code: '23503' })
    }
  })

  it('reads and changes nothing through procedures', async () => {
    const before = await stateOf(victim.id)
    const procedures = [...(await loadProcedures())].filter(([name]) => !publicNames.has(name))
    const attempts = procedures.map(([name, called]) => [
      name,
      () => call(stranger, name, argumentsOf(called)),
    ])
    expect(attempts.length).toBeGreaterThan(10)
    expect(await tryAll(Object.fromEntries(attempts))).toEqual({ leaks: [], broken: [] })
    expect(await stateOf(victim.id)).toEqual(before)
  }, 120_000)
})

it('a key that another store or person has used answers nothing of theirs', async () => {
  const store = await newStore({ type: 'restaurant' })
  const manager = await store.as('manager')
  await database().platform(
    (db) => db.rows`update staff set display_name = ${mark} where tenant_id = ${store.id} and role = 'owner'`,
  )
  await store.owner.insert('products', { name: mark })
  await store.owner.rpc('my_device_rename', { p_name: mark })
  const names = [...(await loadProcedures())].filter(([name]) => !publicNames.has(name))
  const attempts = names.map(([name, called]) => [
    name,
    async () => {
      const sent = argumentsOf(called)
      const key = `${name}-1`
      for (const person of [stranger, store.owner]) {
        await call(person, name, sent, key).catch(() => undefined)
      }
      return call(stranger, name, sent, key)
    },
  ])
  expect(await tryAll(Object.fromEntries(attempts))).toEqual({ leaks: [], broken: [] })

  const post = (by: ApiClient, p_kind: string) => call(by, 'next_document_number', { p_kind }, 'order-1')
  expect([await post(store.owner, 'QT'), await post(store.owner, 'QT')]).toEqual(['QT-000001', 'QT-000001'])
  await expect(post(store.owner, 'ORD')).rejects.toMatchObject({ status: 409 })
  expect(await post(manager, 'QT')).toBe('QT-000002')
}, 120_000)

const lostPermission = {
  name: 'update_staff_member',
  args: { p_display_name: '', p_role: 'cashier', p_permissions: { pos: false } },
}
const madeCashier = { name: 'update_staff_member', args: { p_display_name: '', p_role: 'cashier' } }

it.each([
  ['admin', 'was let go', { name: 'set_staff_active', args: { p_active: false } }],
  ['admin', 'was made a cashier', madeCashier],
  ['manager', 'was made a cashier', madeCashier],
  ['cashier', 'may no longer sell', lostPermission],
])('a former %s who %s reaches nothing with the old token', async (role, _name, change) => {
  const store = await newStore()
  const person = await store.as(role)
  const { id } = (await person.auth('/user', undefined, { method: 'GET' })) as { id: string }
  await call(store.owner, change.name, { p_user_id: id, ...change.args })
  const before = await stateOf(store.id)

  const back = { p_user_id: id, p_display_name: '', p_role: 'admin', p_active: true }
  const calls = [...(await loadProcedures())].filter(([name]) => !publicNames.has(name))
  const reached: string[] = []
  for (const [name, called] of calls) {
    const sent = { ...argumentsOf(called), ...(name.includes('staff') && back) }
    await call(person, name, sent).then(
      () => reached.push(name),
      () => undefined,
    )
  }
  for (const table of Object.keys(tableAccess)) {
    await person.select(table, { limit: 1 }).then(
      () => reached.push(table),
      () => undefined,
    )
  }
  expect(reached).toEqual([])
  expect(await stateOf(store.id)).toEqual(before)
  await expect(person.rpc('my_device')).rejects.toMatchObject({ status: 401 })
})

/** A call by a name that only the running server knows. */
const call = (by: ApiClient, name: string, args: object, key?: string) =>
  by.rpc(name as ProcedureName, args as never, undefined, key)

/** They tell everybody which store has an address. */
const publicNames = new Set(['tenant_lookup', 'brand_lookup', 'brand_asset', 'pos_manifest'])

interface Schema {
  type?: string
  format?: string
  pattern?: string
  enum?: unknown[]
  const?: unknown
  anyOf?: Schema[]
  allOf?: Schema[]
  properties?: Record<string, Schema>
  items?: Schema
}

const argumentsOf = ({ args }: Procedure) =>
  exampleOf(z.toJSONSchema(args, { io: 'input', unrepresentable: 'any' }) as Schema, '') as object

/** Arguments that fit, with the victim's identifiers wherever one is asked for. */
function exampleOf(schema: Schema, name: string): unknown {
  if (schema.const !== undefined) return schema.const
  if (schema.enum) return schema.enum[0]
  const inner = [...(schema.anyOf ?? []), ...(schema.allOf ?? [])].find(({ type }) => type !== 'null')
  if (inner) return exampleOf(inner, name)
  switch (schema.type) {
    case 'object':
      return Object.fromEntries(
        Object.entries(schema.properties ?? {}).map(([key, value]) => [key, exampleOf(value, key)]),
      )
    case 'array':
      return schema.items ? [exampleOf(schema.items, name)] : []
    case 'number':
    case 'integer':
      return 1
    case 'boolean':
      return true
    case 'string':
      return exampleText(schema, name)
  }
  // Whatever is left open may well be an identifier, or a number.
  return /_id$|^id$/.test(name) ? idFor(name) : 1
}

function exampleText({ format, pattern }: Schema, name: string): string {
  if (format === 'date') return '2027-01-01'
  if (format === 'date-time') return '2027-01-01T00:00:00Z'
  if (format === 'uuid' || /_id$|^id$/.test(name)) return idFor(name)
  return pattern?.includes('\\d{4}-\\d{2}') ? '2027-01' : 'x'
}

const idFor = (name: string): string =>
  Object.entries(known).find(([kind]) => name.includes(kind))?.[1] ?? known.sale ?? ''

it('every table of the stores is closed by the database itself', async () => {
  const open = await database().platform(
    (db) => db.rows`
      select c.relname as name from pg_class c
       where c.relnamespace = 'store'::regnamespace
         and case c.relkind
               when 'v' then not coalesce(c.reloptions @> array['security_invoker=true'], false)
               when 'r' then not (c.relrowsecurity and c.relforcerowsecurity)
                          or exists (select from pg_policy p where p.polrelid = c.oid and p.polname not in ('platform', 'readable')
                                       and pg_get_expr(p.polqual, p.polrelid) !~ 'store_id\(\)')
               else c.relkind in ('m', 'p', 'f')
             end`,
  )
  expect(open).toEqual([])
  const readable = await database().platform(
    (db) => db.rows`select polrelid::regclass::text as name from pg_policy where polname = 'readable'`,
  )
  expect(readable).toEqual([{ name: 'public_platform_settings' }])
})
