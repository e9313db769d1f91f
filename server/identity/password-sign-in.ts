import { Hono } from 'hono'
import { z } from 'zod'
import type { Caller } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { type StoreAddress, storeOf } from './addresses.ts'
import { countTry, forgetTries, lockedRefusal, networkOf, takeBackTry } from './attempts.ts'
import { matchesSecret } from './passwords.ts'
import { admit, type Proof, recordRefusedSignIn } from './refused-sign-ins.ts'
import { askSecondFactor } from './second-factor.ts'
import { keyedHash } from './secret.ts'
import { envelope, markProven, openSession, refreshSession } from './sessions.ts'
import { sha256 } from './tickets.ts'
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
    const caller = callerOf(identity, c)
    const named = await database.platform((db) => storeOf(db, identity, visit, body.tenant_slug))
    // Whoever sits there already proves to be the one of their own store.
    const store = named ?? (body.verify_only && caller ? { id: caller.storeId } : undefined)
    const proofs = await checkPassword(identity, body, store, caller, visit)
    const member = await admit(identity, { proofs, store, deviceKey: body.device_key }, visit)
    if (body.verify_only) {
      // What another store gave them proves nothing here.
      if (caller?.userId === member.accountId && caller.storeId === member.storeId)
        await database.platform((db) => markProven(db, caller, visit.now))
      return c.json({ verified: true })
    }
    const challenge = await database.platform((db) => askSecondFactor(db, member, visit.now))
    if (challenge) return c.json(challenge)
    const passwordHash = proofs.find(({ accountId }) => accountId === member.accountId)?.hash
    return c.json(await openSession(database, member, body, visit, 'بكلمة المرور', { passwordHash }))
  })
}

/**
 * Answers the accounts that the password opens. In a store that is the one which the address has there, whatever others
 * have given it. An unknown address is refused like a wrong password, after the same time.
 */
async function checkPassword(
  { database }: Identity,
  { email, password, device_key }: PasswordBody,
  store: Pick<StoreAddress, 'id'> | undefined,
  caller: Caller | null,
  visit: Visit,
): Promise<TriedAccount[]> {
  const { now } = visit
  // Anew each hour: of a shop's people somebody mistypes every day.
  const network = `address:${networkOf(visit.address)}:${now.toISOString().slice(0, 13)}`
  const { fromAddress, tries } = await database.platform(async (db) => {
    const accounts = await accountsOf(db, email, { store, deviceKey: device_key, deviceId: caller?.deviceId })
    // The devices on which this person has signed in are counted by themselves, and neither count for their address nor
    // wait for it: a stranger who guesses from elsewhere can't lock the shop out of its own till, and neither can a colleague.
    const isTheirs = accounts.every(({ deviceId }) => deviceId)
    const fromAddress = isTheirs ? null : await countTry(db, network, 100, now)
    if (fromAddress?.isAllowed === false) return { fromAddress }
    const tries = []
    for (const account of accounts) {
      tries.push({ ...account, ...(await countTry(db, account.subject, 5, now)) })
    }
    return { fromAddress, tries }
  })
  if (!tries) throw lockedRefusal('over_request_rate_limit', fromAddress.lockedUntil, now)
  const open = tries.filter(({ isAllowed }) => isAllowed)
  if (open.length === 0) throw lockedRefusal('account_locked', tries[0]?.lockedUntil ?? null, now)

  const verdicts = await Promise.all(open.map(({ hash }) => matchesSecret(password, hash)))
  const right = open.filter((_, index) => verdicts[index])
  if (right.length === 0) {
    if (store) {
      const accounts = open.map(({ accountId }) => accountId)
      const locks = open.some(({ lockedUntil }) => lockedUntil !== null)
      await recordRefusedSignIn(
        database,
        { store, accounts, deviceKey: device_key, locks, by: caller },
        visit,
      )
    }
    throw new Refusal('البريد الإلكتروني أو كلمة المرور غير صحيحة', { code: 'invalid_credentials' })
  }
  await database.platform(async (db) => {
    if (fromAddress && right.length === open.length) await takeBackTry(db, network, fromAddress)
    for (const account of open) {
      if (right.includes(account)) await forgetTries(db, account.subject)
      else if (await isRepeated(db, right[0]?.hash ?? '', account, now))
        await takeBackTry(db, account.subject, account)
    }
  })
  return right
}

/**
 * Whether the other account has seen this password before. A new one is a guess at it: whoever runs another store could
 * give one after the other to their own account, and see here which of them opens both.
 */
async function isRepeated(db: Db, hash: string, { accountId }: TriedAccount, now: Date): Promise<boolean> {
  const subject = `password:${accountId}:${sha256(hash).toString('base64url')}`
  return (await countTry(db, subject, 2, now)).lockedUntil !== null
}

interface TriedAccount extends Proof {
  hash: string | null
  /** The device that asks, if its person has signed in there. */
  deviceId: string | null
  /** Under which its tries are counted. */
  subject: string
}

/** The account that the address has in this store; without one, or without a store, all that it has. */
async function accountsOf(
  db: Db,
  email: string,
  {
    store,
    deviceKey,
    deviceId,
  }: { store: Pick<StoreAddress, 'id'> | undefined; deviceKey?: string; deviceId?: string | null },
): Promise<TriedAccount[]> {
  const known = await db.rows<Omit<TriedAccount, 'subject'> & { isHere: boolean }>`
    select a.id as "accountId", a.password_hash as hash, a.password_given_by as "givenBy",
           exists (select from staff where tenant_id = ${store?.id} and user_id = a.id) as "isHere",
           (select d.id from platform.sessions s
              join platform.devices d on d.tenant_id = s.tenant_id and d.id = s.device_id
             where s.account_id = a.id and d.revoked_at is null and (d.device_key = ${deviceKey} or d.id = ${deviceId})
             limit 1) as "deviceId"
      from platform.accounts a where a.id in (select user_id from staff where email = ${email}) order by a.id`
  const here = known.filter(({ isHere }) => isHere)
  const accounts = here.length > 0 ? here : known
  if (accounts.length > 0) {
    return accounts.map((account) => ({
      ...account,
      subject: `password:${account.accountId}:${account.deviceId ?? ''}`,
    }))
  }
  // Somebody may have typed their password into the field of the address.
  const subject = `password:${keyedHash('unknown addresses', email)}`
  return [{ accountId: nobody, hash: null, givenBy: null, deviceId: null, subject }]
}

const nobody = '00000000-0000-0000-0000-000000000000'
