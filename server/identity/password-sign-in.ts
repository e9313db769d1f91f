import { Hono } from 'hono'
import { z } from 'zod'
import type { Caller } from '../caller.ts'
import { Refusal } from '../refusal.ts'
import { type StoreAddress, storeOf } from './addresses.ts'
import { countTry, forgetTries, lockedRefusal, networkOf, takeBackTry } from './attempts.ts'
import { matchesSecret } from './passwords.ts'
import { admit, recordRefusedSignIn } from './refused-sign-ins.ts'
import { askSecondFactor } from './second-factor.ts'
import { keyedHash } from './secret.ts'
import { envelope, markProven, openSession, refreshSession } from './sessions.ts'
import { callerOf, type Identity, readBody, type Visit, visitOf } from './visit.ts'

const passwordBody = z.object({
  ...envelope,
  email: z.string().trim().toLowerCase().max(254),
  password: z.string().max(1000),
  /** Only asks whether the password is right: the lock screen and a password change do. */
  verify_only: z.boolean().default(false),
})
type PasswordBody = z.output<typeof passwordBody>

const refreshBody = z.object({ ...envelope, refresh_token: z.string().min(20).max(200) })

export function tokenRoutes(identity: Identity): Hono {
  const { database } = identity
  return new Hono().post('/token', async (c) => {
    const visit = visitOf(identity, c)
    if (c.req.query('grant_type') === 'refresh_token') {
      const body = await readBody(c, refreshBody)
      return c.json(await refreshSession(database, body.refresh_token, body, visit))
    }
    const body = await readBody(c, passwordBody)
    const store = await database.platform((db) => storeOf(db, identity, visit, body.tenant_slug))
    const caller = callerOf(identity, c)
    const { accountId, givenBy } = await checkPassword(identity, body, store, caller, visit)
    const member = await admit(identity, { accountId, store, givenBy, deviceKey: body.device_key }, visit)
    if (body.verify_only) {
      if (caller?.userId === accountId) await database.platform((db) => markProven(db, caller, visit.now))
      return c.json({ verified: true })
    }
    const challenge = await database.platform((db) => askSecondFactor(db, member, visit.now))
    return c.json(challenge ?? (await openSession(database, member, body, visit, 'بكلمة المرور')))
  })
}

/**
 * Answers whose password this is, and which store gave it to them. An unknown account is refused like a wrong password,
 * after the same time.
 */
async function checkPassword(
  { database }: Identity,
  { email, password, device_key }: PasswordBody,
  store: StoreAddress | undefined,
  caller: Caller | null,
  visit: Visit,
): Promise<{ accountId: string; givenBy: string | null }> {
  const { now } = visit
  // Anew each hour: of a shop's people somebody mistypes every day.
  const network = `address:${networkOf(visit.address)}:${now.toISOString().slice(0, 13)}`
  const tries = await database.platform(async (db) => {
    // The devices on which this person has signed in are counted by themselves, and neither count for their address nor
    // wait for it: a stranger who guesses from elsewhere can't lock the shop out of its own till, and neither can a colleague.
    const known = await db.row<{ device_id: string | null }>`
      select (select d.id from platform.sessions s
                join platform.devices d on d.tenant_id = s.tenant_id and d.id = s.device_id
               where s.account_id = a.id and d.revoked_at is null
                 and (d.device_key = ${device_key} or d.id = ${caller?.deviceId})
               limit 1) as device_id
        from platform.accounts a where a.email = ${email}`
    // Where no account has the address, somebody may have typed their password into its field.
    const subject = known
      ? `password:${email}:${known.device_id ?? ''}`
      : `password:${keyedHash('unknown addresses', email)}`
    const fromAddress = known?.device_id ? null : await countTry(db, network, 100, now)
    if (fromAddress?.isAllowed === false) return { subject, fromAddress }
    return { subject, fromAddress, atAccount: await countTry(db, subject, 5, now) }
  })
  const { subject, fromAddress, atAccount } = tries
  if (!atAccount) throw lockedRefusal('over_request_rate_limit', fromAddress.lockedUntil, now)
  if (!atAccount.isAllowed) throw lockedRefusal('account_locked', atAccount.lockedUntil, now)

  const account = await database.platform(
    (db) => db.row<{ id: string; password_hash: string | null; password_given_by: string | null }>`
      select id, password_hash, password_given_by from platform.accounts where email = ${email}`,
  )
  const isRight = await matchesSecret(password, account?.password_hash)
  if (!account || !isRight) {
    if (store) {
      const locks = atAccount.lockedUntil !== null
      const refused = { store, accountId: account?.id, deviceKey: device_key, locks, by: caller }
      await recordRefusedSignIn(database, refused, visit)
    }
    throw new Refusal('البريد الإلكتروني أو كلمة المرور غير صحيحة', { code: 'invalid_credentials' })
  }
  await database.platform(async (db) => {
    await forgetTries(db, subject)
    if (fromAddress) await takeBackTry(db, network)
  })
  return { accountId: account.id, givenBy: account.password_given_by }
}
