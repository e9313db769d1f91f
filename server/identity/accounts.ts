import type { Database } from '../database/connection.ts'
import { forgetPasswordTries } from './attempts.ts'
import { hashSecret } from './passwords.ts'
import { endSessions } from './sessions.ts'

/** Gives an account a new password and ends its sessions everywhere. Answers whether there is such an account. */
export async function resetPassword(database: Database, email: string, password: string): Promise<boolean> {
  const hash = await hashSecret(password)
  return database.platform(async (db) => {
    const accountId = await db.value<string>`
      update platform.accounts set password_hash = ${hash} where email = ${email.trim().toLowerCase()} returning id`
    if (!accountId) return false
    await endSessions(db, accountId)
    await forgetPasswordTries(db, accountId)
    return true
  })
}
