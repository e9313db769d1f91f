import type { Database } from '../database/connection.ts'
import { forgetPasswordTries, forgetTries } from './attempts.ts'
import { hashSecret } from './passwords.ts'
import { endOldAccess } from './sessions.ts'

/**
 * For somebody who can't get in any more: a new password, no authenticator app, and no session anywhere. Answers how many
 * sign-in keys the account keeps, or null when there is no such account.
 */
export async function resetPassword(
  database: Database,
  email: string,
  password: string,
): Promise<number | null> {
  const hash = await hashSecret(password)
  return database.platform(async (db) => {
    const accountId = await db.value<string>`
      update platform.accounts set password_hash = ${hash}, password_given_by = null
       where email = ${email.trim().toLowerCase()} returning id`
    if (!accountId) return null
    await db.rows`delete from platform.totp_factors where account_id = ${accountId}`
    await endOldAccess(db, accountId)
    await forgetPasswordTries(db, accountId)
    await forgetTries(db, `code:${accountId}`)
    const keys = await db.value<number>`
      select count(*) from platform.passkeys where account_id = ${accountId}`
    return keys ?? 0
  })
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
      select r.created_at, s.slug, s.name, a.email, r.reason
        from platform.deletion_requests r join stores s on s.id = r.tenant_id join platform.accounts a on a.id = r.account_id
       where r.status = 'open' order by r.created_at`,
  )
