import type { Database, Db } from '../database/connection.ts'
import { forgetPasswordTries, forgetTries } from './attempts.ts'
import { hashSecret } from './passwords.ts'
import { endOldAccess } from './sessions.ts'

/**
 * For somebody who can't get in any more: a new password, no authenticator app, and no session anywhere, in each store that
 * has given the address an account. Answers how many sign-in keys are left, or null when there is no such account.
 */
export async function resetPassword(
  database: Database,
  email: string,
  password: string,
): Promise<number | null> {
  const hash = await hashSecret(password)
  return database.platform(async (db) => {
    const accounts = await db.rows<{ id: string; keys: number }>`
      select id, (select count(*) from platform.passkeys where account_id = a.id) as keys
        from platform.accounts a
       where id in (select user_id from staff where email = ${email.trim().toLowerCase()}) order by id`
    if (accounts.length === 0) return null
    for (const { id } of accounts) await givePassword(db, id, hash, null)
    return accounts.reduce((sum, { keys }) => sum + keys, 0)
  })
}

/**
 * A password that somebody else has chosen: whoever needs it may have lost their phone as well. `givenBy` is the store whose
 * admin knows it. Answers whether an authenticator app went with the old one.
 */
export async function givePassword(
  db: Db,
  accountId: string,
  hash: string,
  givenBy: string | null,
): Promise<boolean> {
  await db.rows`
    update platform.accounts set password_hash = ${hash}, password_given_by = ${givenBy} where id = ${accountId}`
  const apps = await db.rows<{ isInUse: boolean }>`
    delete from platform.totp_factors where account_id = ${accountId} returning verified_at is not null as "isInUse"`
  await endOldAccess(db, accountId)
  await forgetPasswordTries(db, accountId)
  await forgetTries(db, `code:${accountId}`)
  return apps.some(({ isInUse }) => isInUse)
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
