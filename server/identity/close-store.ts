import { storeItself } from '../caller.ts'
import type { Database, Db } from '../database/connection.ts'

export interface ClosingStore {
  id: string
  name: string
  sales: number
}

export const findStore = (database: Database, slug: string): Promise<ClosingStore | undefined> =>
  database.platform(
    (db) => db.row<ClosingStore>`
      select id, name, (select count(*) from sales where tenant_id = stores.id) as sales from stores where slug = ${slug}`,
  )

/**
 * Deletes a store with all that is its own, and the accounts that no other store knows; answers how many these were. Nobody
 * gets in from the first step on. A store of many years takes minutes: each table goes by itself, so that no other store
 * waits and the next call ends what this one could not.
 */
export async function closeStore(database: Database, storeId: string): Promise<number> {
  await database.as(
    storeItself(storeId),
    'platform',
    async (db) => {
      await db.rows`update stores set status = 'closing' where id = ${storeId}`
      await db.rows`update platform.sessions set revoked_at = now() where tenant_id = ${storeId} and revoked_at is null`
    },
    { books: 'closing' },
  )
  for (const table of await database.platform(tablesFromTheLeaves)) {
    await database.platform((db) => db.query(`delete from ${table} where tenant_id = $1`, [storeId]))
  }
  return database.platform(async (db) => {
    const accounts = await ownAccounts(db, storeId)
    await db.rows`
      delete from platform.attempts using platform.accounts a
       where a.id = any(${accounts}) and (starts_with(subject, 'password:' || a.id || ':') or subject = 'code:' || a.id)`
    await db.rows`delete from platform.attempts where starts_with(subject, ${`pin:${storeId}:`})`
    await db.rows`delete from stores where id = ${storeId}`
    await db.rows`delete from platform.accounts where id = any(${accounts})`
    await forgetGivenPasswords(db, storeId)
    return accounts.length
  })
}

/**
 * What the store gave people to sign in with opened it alone, and nobody can choose a password there any more. They do so
 * after another way in, or have one from the only store that still knows them.
 */
async function forgetGivenPasswords(db: Db, storeId: string): Promise<void> {
  await db.rows`delete from platform.passkeys where given_by = ${storeId}`
  await db.rows`
    update platform.accounts set password_hash = null, password_given_by = null where password_given_by = ${storeId}`
  await db.rows`
    update staff m set is_shared_account = false
     where is_shared_account and not exists (select from staff other where other.user_id = m.user_id and other.tenant_id <> m.tenant_id)`
}

/** What says whom a store knows goes with the store itself. */
const lastTables = ['staff', 'platform.devices', 'platform.sessions', 'platform.deletion_requests']

/**
 * The tables of the stores, each before those that it refers to: the database then finds nothing left that would still
 * refer to what goes. Tables that refer to each other are left to the end.
 */
async function tablesFromTheLeaves(db: Db): Promise<string[]> {
  const links = await db.rows<{ table: string; parent: string }>`
    select conrelid::regclass::text as table, confrelid::regclass::text as parent from pg_constraint
     where contype = 'f' and conrelid in (select conrelid from pg_constraint where contype = 'f' and confrelid = 'stores'::regclass)`
  const left = new Set(links.map(({ table }) => table).filter((table) => !lastTables.includes(table)))
  const sorted: string[] = []
  for (let found = -1; found < sorted.length; ) {
    found = sorted.length
    for (const name of left) {
      if (links.some(({ table, parent }) => parent === name && table !== name && left.has(table))) continue
      left.delete(name)
      sorted.push(name)
    }
  }
  return sorted
}

async function ownAccounts(db: Db, storeId: string): Promise<string[]> {
  const accounts = await db.rows<{ id: string }>`
    select account as id
      from (select tenant_id, user_id from staff union all
            select tenant_id, user_id from platform.devices union all
            select tenant_id, account_id from platform.sessions union all
            select tenant_id, account_id from platform.deletion_requests) known (store, account)
     where account is not null group by account having bool_and(store = ${storeId})`
  return accounts.map(({ id }) => id)
}
