import { Hono } from 'hono'
import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import type { Caller } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { memberOf } from './members.ts'
import { hashSecret } from './passwords.ts'
import { assertProven, endOldAccess, signedIn, userRecord } from './sessions.ts'
import { type Identity, readBody } from './visit.ts'

/** Characters of JSON: device preferences, not a store of files. */
const metadataLimit = 100_000

const changes = z.object({
  data: z.record(z.string(), z.unknown()).nullish(),
  password: z.string().max(1000).nullish(),
})

export function ownAccountRoutes(identity: Identity): Hono {
  const { database } = identity
  return new Hono()
    .get('/user', async (c) => {
      const caller = await signedIn(identity, c)
      const member = await database.as(caller, 'platform', (db) =>
        memberOf(db, caller.userId, { id: caller.storeId }),
      )
      return c.json(userRecord(member))
    })

    .put('/user', async (c) => {
      const caller = await signedIn(identity, c)
      const { data, password } = await readBody(c, changes)
      const hash = password ? await hashNewPassword(password) : null
      const member = await database.as(caller, 'platform', async (db) => {
        const size = await db.value<number>`
          update platform.accounts set metadata = metadata || ${JSON.stringify(data ?? {})}
           where id = ${caller.userId} returning length(metadata::text)`
        if ((size ?? 0) > metadataLimit) throw new Refusal('البيانات أكبر من المسموح', { status: 413 })
        if (hash) {
          await choosePassword(db, caller, hash, identity.now())
          await recordActivity(db, {
            action: 'password_change',
            entityType: 'user',
            entityId: caller.userId,
            details: `غيّر ${caller.displayName} كلمة مروره`,
          })
        }
        return memberOf(db, caller.userId, { id: caller.storeId })
      })
      return c.json(userRecord(member))
    })
}

/**
 * A password that its person has chosen opens every store of the account, and no session but this one lives on. Where a
 * store has given the one before, its admin may be sitting here: then the new one opens no other either.
 */
export async function choosePassword(db: Db, caller: Caller, hash: string, now: Date): Promise<void> {
  await assertProven(db, caller, now)
  await db.rows`
    update platform.accounts a
       set password_hash = ${hash},
           password_given_by = case when password_given_by = ${caller.storeId} and exists (
             select from staff where user_id = a.id and tenant_id <> ${caller.storeId}) then password_given_by end
     where id = ${caller.userId}`
  await endOldAccess(db, caller.userId, caller.sessionId)
}

export const minPasswordLength = 8

/** The hash of a password that somebody chose, if it will do. */
export function hashNewPassword(password: string): Promise<string> {
  if (password.length < minPasswordLength) {
    throw new Refusal('كلمة المرور يجب أن تكون 8 أحرف على الأقل', { code: 'weak_password' })
  }
  return hashSecret(password)
}
