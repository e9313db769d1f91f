import type { Database, Db } from '../database/connection.ts'
import { forgetPasswordTries, forgetTries } from './attempts.ts'
import { hashSecret } from './passwords.ts'
import { endOldAccess } from './sessions.ts'

/** What went with an old password. */
export interface TakenAway {
  /** Authenticator apps in use. */
  apps: number
  /** Passkeys and fingerprints. */
  keys: number
}

/**
 * For somebody who can't get in any more: a new password, and nothing else that opens the account, in each store that has
 * given the address one. Null when there is no such account.
 */
export async function resetPassword(
  database: Database,
  email: string,
  password: string,
): Promise<TakenAway | null> {
  const hash = await hashSecret(password)
  return database.platform(async (db) => {
    const accounts = await db.rows<{ id: string }>`
      select id from platform.accounts
       where id in (select user_id from staff where email = ${email.trim().toLowerCase()}) order by id`
    if (accounts.length === 0) return null
    const sum = { apps: 0, keys: 0 }
    for (const { id } of accounts) {
      const { apps, keys } = await givePassword(db, id, hash, null)
      sum.apps += apps
      sum.keys += keys
    }
    return sum
  })
}

/**
 * A password that somebody else has chosen: whoever needs it may have lost their phone, or have the account from somebody
 * who could get in. So nothing that opened it before does so any more. `givenBy` is the store whose admin knows it.
 */
export async function givePassword(
  db: Db,
  accountId: string,
  hash: string,
  givenBy: string | null,
): Promise<TakenAway> {
  await db.rows`
    update platform.accounts set password_hash = ${hash}, password_given_by = ${givenBy} where id = ${accountId}`
  // First: whoever is just adding a key holds their session until it is there.
  await endOldAccess(db, accountId)
  const apps = await db.rows<{ isInUse: boolean }>`
    delete from platform.totp_factors where account_id = ${accountId} returning verified_at is not null as "isInUse"`
  const keys = await db.rows`delete from platform.passkeys where account_id = ${accountId} returning id`
  // Whoever still has the account's address at Google or Microsoft is known again at the next sign-in.
  await db.rows`delete from platform.provider_identities where account_id = ${accountId}`
  await forgetPasswordTries(db, accountId)
  await forgetTries(db, `code:${accountId}`)
  return { apps: apps.filter(({ isInUse }) => isInUse).length, keys: keys.length }
}

export interface DeletionRequest {
  created_at: string
  slug: string
  name: string
  /** Who asked for it. */
  email: string
  reason: string | null
}

/** Owners who wait for somebody to close their store's account, the longest first. */
export const openDeletionRequests = (database: Database): Promise<DeletionRequest[]> =>
  database.platform(
    (db) => db.rows<DeletionRequest>`
      select r.created_at, s.slug, s.name, m.email, r.reason
        from platform.deletion_requests r join stores s on s.id = r.tenant_id
             join staff m on m.tenant_id = r.tenant_id and m.user_id = r.account_id
       where r.status = 'open' order by r.created_at`,
  )
