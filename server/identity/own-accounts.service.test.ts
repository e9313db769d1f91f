import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Database, type Db, openDatabase } from '../database/connection.ts'
import { migrate } from '../database/migrate.ts'
import { startDatabase } from '../database/start.ts'
import { addMember, createStore } from '../seed/stores.ts'

/** What 20270103-own-accounts.sql has changed, as it stood before. */
const asBefore = `
  set role vantu_platform;
  alter table store.staff drop constraint staff_email_tenant_id_key;
  drop index platform.accounts_by_email;
  alter table platform.accounts add unique (email), alter column email set not null;
  alter table platform.provider_identities drop constraint provider_identities_pkey, add primary key (provider, subject);
  reset role;
  delete from platform.upgrades where name = '20270103-own-accounts.sql'`

let close: () => Promise<void>
let database: Database
/** An account that works in a first store, and that a second one has linked. */
interface Linked {
  account: string
  first: string
  second: string
}
const people: Record<string, Linked> = {}

const newShop = async (slug: string, email = `${slug}@owner.test`, link = false) => {
  const owner = { email, name: 'المالك', password: 'known-to-the-owner', link }
  return createStore(database, { slug, name: slug, owner })
}

const hire = (storeId: string, email: string, accountId?: string) =>
  database.platform(async (db) => {
    await db.value`select set_config('vantu.store', ${storeId}, true)`
    return addMember(db, { email, name: email, role: 'cashier', passwordHash: 'a hash', accountId })
  })

beforeAll(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantu-accounts-'))
  const { url, stop } = await startDatabase(folder, {
    onLost(error) {
      throw error
    },
  })
  close = async () => {
    await database?.close()
    await stop()
    rmSync(folder, { recursive: true, force: true })
  }
  await migrate(url)
  database = openDatabase(url, 2)
  const visitor = new pg.Client(url)
  await visitor.connect()
  await visitor.query(asBefore)
  await visitor.end()

  const [first, second] = [(await newShop('first')).storeId, (await newShop('second')).storeId]
  for (const name of ['mona', 'both', 'never', 'left']) {
    const account = await hire(first, `${name}@work.test`)
    await hire(second, `${name}@work.test`, account)
    people[name] = { account, first, second }
  }
  const one = await newShop('one', 'sara@owner.test')
  const two = await newShop('two', 'sara@owner.test', true)
  people.sara = { account: one.ownerId, first: one.storeId, second: two.storeId }
  await database.platform(async (db) => {
    await writeAbout(db, people.mona as Linked)
    const { mona, both, never, left } = people as Record<'mona' | 'both' | 'never' | 'left', Linked>
    // A link was shared from its first use on.
    await db.rows`update staff set is_shared_account = false where tenant_id in (${first}, ${one.storeId})`
    await db.rows`
      update staff set last_sign_in_at = now(), is_shared_account = tenant_id = ${second} or user_id <> ${mona.account}
       where user_id in (${mona.account}, ${both.account}) and (tenant_id = ${first} or user_id = ${both.account})`
    // Has come to the second store by Google alone, and never to the one that has given the password.
    await db.rows`update platform.accounts set password_given_by = ${first} where id = ${never.account}`
    await db.rows`
      update staff set is_shared_account = true, last_sign_in_at = case when tenant_id = ${second} then now() end
       where user_id = ${never.account}`
    // The first store is closed.
    await db.rows`delete from staff where user_id = ${left.account} and tenant_id = ${first}`
  })
  await migrate(url)
}, 120_000)
afterAll(() => close())

/** What the second store has on record of somebody who has never come there. */
async function writeAbout(db: Db, { account, second }: Linked): Promise<void> {
  await db.value`select set_config('vantu.store', ${second}, true)`
  await db.rows`update staff set salary = 4000, commission_rate = 2 where tenant_id = ${second} and user_id = ${account}`
  await db.rows`insert into staff_weekly_schedules (user_id, day_of_week) values (${account}, 1)`
  await db.rows`insert into staff_date_overrides (user_id, date) values (${account}, '2027-01-01')`
  await db.rows`insert into employee_attendance (user_id, date, check_in) values (${account}, '2027-01-01', now())`
  await db.rows`insert into employee_ledger (user_id, type, amount) values (${account}, 'advance', 300)`
  await db.rows`insert into expenses (title, amount, employee_id) values ('راتب', 4000, ${account})`
  await db.rows`insert into repair_orders (ticket_number, device, technician_user_id) values ('R-1', 'هاتف', ${account})`
  await db.rows`insert into platform.supervisor_pins (tenant_id, user_id, pin_hash) values (${second}, ${account}, 'pin')`
}

/** In how many places of the store the account still stands. */
const tracesOf = (storeId: string, account: string) =>
  database.platform(async (db) => {
    const tables = await db.rows<{ name: string }>`
      select c.oid::regclass::text as name from pg_class c join pg_attribute on attrelid = c.oid and attname = 'tenant_id'
       where relkind = 'r' and relnamespace in ('store'::regnamespace, 'platform'::regnamespace)`
    let traces = 0
    for (const { name } of tables) {
      const text = `select count(*) from ${name} t where tenant_id = $1 and t::text like '%' || $2 || '%'`
      traces += (await db.query<{ count: number }>(text, [storeId, account]))[0]?.count ?? 0
    }
    return traces
  })

const accountsOf = ({ first, second }: Linked, email: string) =>
  database.platform(
    (db) => db.rows<{ store: string; id: string; hasPassword: boolean; isShared: boolean }>`
      select case tenant_id when ${first} then 'first' when ${second} then 'second' end as store, a.id,
             password_hash is not null as "hasPassword", is_shared_account as "isShared"
        from platform.accounts a join staff m on m.user_id = a.id where m.email = ${email} order by store`,
  )

it('whom a store had linked without their ever coming gets an account of its own there, with all that it knows', async () => {
  const mona = people.mona as Linked
  const [kept, own] = await accountsOf(mona, 'mona@work.test')
  expect(kept).toEqual({ store: 'first', id: mona.account, hasPassword: true, isShared: false })
  expect(own).toMatchObject({ store: 'second', hasPassword: false, isShared: false })
  expect(await tracesOf(mona.second, mona.account)).toBe(0)
  // The person with the terms of their pay, and one record of each kind.
  expect(await tracesOf(mona.second, own?.id ?? '')).toBe(9)
})

it.each([
  ['works in both', 'both', 'both@work.test'],
  ['has the password from the store that they never came to', 'never', 'never@work.test'],
  ['owns both', 'sara', 'sara@owner.test'],
])('who %s keeps one account', async (_why, name, email) => {
  const { account: id } = people[name] as Linked
  const shared = { id, hasPassword: true, isShared: true }
  expect(await accountsOf(people[name] as Linked, email)).toEqual([
    { store: 'first', ...shared },
    { store: 'second', ...shared },
  ])
})

it('what a closed store knew opens no other, and is gone', async () => {
  const left = people.left as Linked
  expect(await accountsOf(left, 'left@work.test')).toMatchObject([
    { store: 'second', hasPassword: false, isShared: false },
  ])
  const former = await database.platform(
    (db) => db.rows`select id from platform.accounts where id = ${left.account}`,
  )
  expect(former).toEqual([])
})
