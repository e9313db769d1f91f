import { expect, it } from 'vitest'
import { connectToAuthority } from '#tests/harness/e-invoicing.ts'
import { database, newStore, type TestStore, testPassword } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { writeHistory } from '../seed/history.ts'
import { addMember } from '../seed/stores.ts'
import { closeStore } from './close-store.ts'
import { hashSecret } from './passwords.ts'

/** How many rows each table has of a store, where it has any. */
async function rowsOf({ id }: TestStore): Promise<Record<string, number>> {
  return database().platform(async (db) => {
    const tables = await db.rows<{ name: string }>`
      select attrelid::regclass::text as name from pg_attribute join pg_class c on c.oid = attrelid
       where attname = 'tenant_id' and relkind = 'r' and relnamespace in ('store'::regnamespace, 'platform'::regnamespace)`
    const counts: [string, number][] = []
    for (const { name } of tables) {
      const [row] = await db.query<{ count: number }>(`select count(*) from ${name} where tenant_id = $1`, [
        id,
      ])
      if (row?.count) counts.push([name, row.count])
    }
    return Object.fromEntries(counts)
  })
}

async function tradingStore(): Promise<TestStore> {
  const store = await newStore({ type: 'grocery' })
  for (let count = 0; count < 5; count += 1) await newProduct(store, { stock_qty: 0 })
  await store.owner.insert('suppliers', { name: 'مورد' })
  await newCustomer(store)
  await writeHistory(database(), store.slug, { days: 5, salesADay: 6 })
  await connectToAuthority(store)
  const customer = await newCustomer(store)
  const product = await newProduct(store)
  const [cashier, promotion] = [await store.as('cashier'), { name: 'عرض', discount_value: 5 }]
  await store.owner.insert('promotions', promotion)
  await sell(
    cashier,
    saleOf([{ product, quantity: 1 }], { customer_id: customer.id, payment_method: 'credit' }),
  )
  return store
}

it('deletes a store with all that is its own, and nothing of another', async () => {
  const [going, staying] = [await tradingStore(), await tradingStore()]
  const emailOfBoth = `both@${going.slug}.test`
  await hireInBoth(going, staying, { email: emailOfBoth })
  const before = await rowsOf(staying)
  expect(Object.keys(await rowsOf(going)).length).toBeGreaterThan(30)
  // The owner and the cashier.
  expect(await closeStore(database(), going.id)).toBe(2)
  expect(await rowsOf(going)).toEqual({})
  expect(await rowsOf(staying)).toEqual(before)
  await expect(going.owner.select('products', {})).rejects.toMatchObject({ status: 401 })
  const accounts = await database().platform(
    (db) => db.rows<{ email: string }>`
      select email from platform.accounts where email like ${`%@${going.slug}.test`}`,
  )
  expect(accounts).toEqual([{ email: emailOfBoth }])
})

/** With one account, as stores once could. */
const hireInBoth = (
  first: TestStore,
  second: TestStore,
  person: { email: string; passwordHash?: string; passwordGivenBy?: string },
) =>
  database().platform(async (db) => {
    const hire = async ({ id }: TestStore, accountId?: string) => {
      await db.value`select set_config('vantu.store', ${id}, true)`
      return addMember(db, { name: 'موظف', role: 'cashier', passwordHash: null, ...person, accountId })
    }
    return hire(second, await hire(first))
  })

it('leaves nobody with a password that opens no store any more', async () => {
  const [going, staying] = [await newStore(), await newStore()]
  const email = `clerk@${going.slug}.test`
  const passwordHash = await hashSecret(testPassword)
  const p_user_id = await hireInBoth(going, staying, { email, passwordHash, passwordGivenBy: going.id })
  await closeStore(database(), going.id)

  const signIn = (password: string) =>
    staying.owner.auth('/token?grant_type=password', { email, password, tenant_slug: staying.slug })
  await expect(signIn(testPassword)).rejects.toMatchObject({ code: 'invalid_credentials' })
  const p_password = 'a-password-of-today'
  await staying.owner.rpc('update_staff_member', { p_user_id, p_password })
  expect(await signIn(p_password)).toMatchObject({ user: { email } })
})
