import { randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import type { Caller } from '../caller.ts'
import type { Database, Db } from '../database/connection.ts'
import { Refusal, readOnlyPreview } from '../refusal.ts'
import { type Member, memberOf } from './members.ts'
import { randomText, sha256 } from './tickets.ts'
import { signToken, tokenLifetime } from './tokens.ts'
import { callerOf, type Identity, type Visit } from './visit.ts'

/** A till that nobody has opened for so long asks for the password again. */
const sessionDays = 90

const fact = z
  .string()
  .transform((text) => text.trim().slice(0, 120) || null)
  .nullish()
  .catch(null)

/** What every sign-in says of its application and device. A device that describes itself badly still gets in. */
export const envelope = {
  surface: z.enum(['pos', 'portal', 'admin', 'other']).catch('other').default('pos'),
  tenant_slug: z.string().max(63).nullish(),
  device_key: z
    .string()
    .regex(/^[A-Za-z0-9._:-]{8,128}$/)
    .optional()
    .catch(undefined),
  device: z
    .object({
      platform: fact,
      os: fact,
      browser: fact,
      form_factor: z.enum(['phone', 'tablet', 'laptop', 'desktop']).nullish().catch(null),
      standalone: z.boolean().catch(false),
      label: fact,
      app_version: fact,
    })
    .nullish()
    .catch(null),
}
const envelopeObject = z.object(envelope)
export type Envelope = z.output<typeof envelopeObject>

export interface TokenAnswer {
  access_token: string
  token_type: 'bearer'
  refresh_token: string
  expires_in: number
  user: UserRecord
}

export interface UserRecord {
  id: string
  email: string
  has_password: boolean
  user_metadata: Record<string, unknown>
}

export const userRecord = (member: Member): UserRecord => ({
  id: member.accountId,
  email: member.email,
  has_password: member.hasPassword,
  user_metadata: { display_name: member.displayName, ...member.metadata },
})

export const callerFor = (member: Member, address: string | null): Caller => ({
  storeId: member.storeId,
  userId: member.accountId,
  role: member.role,
  permissions: member.permissions,
  displayName: member.displayName,
  sessionId: null,
  deviceId: null,
  readOnly: false,
  address,
})

/**
 * The end of every successful sign-in. `method` is what the activity log says of it, `passwordHash` what the account had as
 * its password when the person's proof was checked: with a new one that counts no more. Who comes by a link or an outside
 * account has none. `givenBy` is the store that may have made the key, where one opened it.
 */
export async function openSession(
  database: Database,
  member: Member,
  from: Envelope,
  visit: Visit,
  method: string,
  {
    byLink = false,
    passwordHash,
    givenBy = null,
  }: { byLink?: boolean; passwordHash?: string | null | undefined; givenBy?: string | null } = {},
): Promise<TokenAnswer> {
  const sessionId = randomUUID()
  const refreshToken = randomText()
  return database.as(callerFor(member, visit.address), 'platform', async (db) => {
    const deviceId = await bindDevice(db, member, from, visit, true)
    await db.rows`
      update staff set last_sign_in_at = ${visit.now} where tenant_id = ${member.storeId} and user_id = ${member.accountId}`
    // Whoever gives a new password meanwhile waits for this session and ends it, or has ended all others before.
    const isCurrent = await db.value<boolean>`
      update platform.accounts set last_sign_in_at = ${visit.now}
       where id = ${member.accountId} and (${passwordHash === undefined} or password_hash is not distinct from ${passwordHash})
      returning true`
    if (!isCurrent) throw sessionEnded()
    await db.rows`
      insert into platform.sessions (id, tenant_id, account_id, device_id, refresh_hash, by_link, by_given_key, created_at,
                                     last_used_at, expires_at)
      values (${sessionId}, ${member.storeId}, ${member.accountId}, ${deviceId}, ${sha256(refreshToken)}, ${byLink},
              ${givenBy !== null}, ${visit.now}, ${visit.now}, ${visit.now}::timestamptz + ${sessionDays} * interval '1 day')`
    await recordActivity(db, {
      action: 'login',
      entityType: 'user',
      entityId: member.accountId,
      details: method,
    })
    return tokenAnswer(member, { sessionId, deviceId, refreshToken }, visit)
  })
}

/**
 * The refresh token stays the same while its session lives: several windows, and the device's other staff, share
 * it, and an answer may get lost on the way.
 */
export async function refreshSession(
  database: Database,
  refreshToken: string,
  from: Envelope,
  visit: Visit,
): Promise<TokenAnswer> {
  return database.platform(async (db) => {
    const session = await db.row<{
      id: string
      tenant_id: string
      account_id: string
      device_id: string | null
      is_alive: boolean
    }>`
      select id, tenant_id, account_id, device_id, revoked_at is null and expires_at > ${visit.now} as is_alive
        from platform.sessions where refresh_hash = ${sha256(refreshToken)}`
    if (!session) throw sessionEnded()
    // First: a device that hears only of the session's end would let a dismissed person in again without a connection.
    const member = await memberOf(db, session.account_id, { id: session.tenant_id })
    if (!session.is_alive) throw sessionEnded()
    if (from.tenant_slug && from.tenant_slug.toLowerCase() !== member.storeSlug) {
      throw new Refusal('هذه الجلسة تخص متجراً آخر', { status: 403, code: 'login_scope_mismatch' })
    }
    const deviceId = (await bindDevice(db, member, from, visit, false)) ?? session.device_id
    await db.rows`
      update platform.sessions set last_used_at = ${visit.now}, device_id = coalesce(device_id, ${deviceId}),
             moved_to = case when device_id <> ${deviceId} then ${deviceId} else moved_to end,
             expires_at = ${visit.now}::timestamptz + ${sessionDays} * interval '1 day'
       where id = ${session.id}`
    return tokenAnswer(member, { sessionId: session.id, deviceId, refreshToken }, visit)
  })
}

const sessionEnded = () =>
  new Refusal('انتهت الجلسة — أعد تسجيل الدخول', { status: 401, code: 'session_ended' })

function tokenAnswer(
  member: Member,
  session: { sessionId: string; deviceId: string | null; refreshToken: string },
  visit: Visit,
): TokenAnswer {
  const { sessionId, deviceId, refreshToken } = session
  const { accountId: userId, email, storeId, storeSlug, role, permissions, displayName } = member
  const bearer = { userId, email, storeId, storeSlug, role, permissions, displayName, sessionId, deviceId }
  return {
    access_token: signToken(bearer, visit.now.getTime()),
    token_type: 'bearer',
    refresh_token: refreshToken,
    expires_in: tokenLifetime,
    user: userRecord(member),
  }
}

/** Writes down the device that speaks. An ended device comes back only by a new sign-in. */
async function bindDevice(
  db: Db,
  member: Member,
  { device_key, device, surface }: Envelope,
  { now, address }: Visit,
  isSignIn: boolean,
): Promise<string | null> {
  if (!device_key || !device) return null
  const bound = await db.row<{ id: string; revoked_at: string | null }>`
    insert into platform.devices as known
           (tenant_id, device_key, label, platform, os, browser, form_factor, standalone, app_version, surface, user_id,
            first_seen_at, last_seen_at, last_login_at, last_ip)
    values (${member.storeId}, ${device_key}, ${device.label}, ${device.platform}, ${device.os}, ${device.browser},
            ${device.form_factor}, ${device.standalone}, ${device.app_version}, ${surface}, ${member.accountId},
            ${now}, ${now}, ${isSignIn ? now : null}, ${address})
    on conflict (tenant_id, device_key) do update set
           (label, platform, os, browser, form_factor, standalone, app_version, surface, user_id, last_seen_at, last_ip) =
           (excluded.label, excluded.platform, excluded.os, excluded.browser, excluded.form_factor, excluded.standalone,
            excluded.app_version, excluded.surface, excluded.user_id, excluded.last_seen_at, excluded.last_ip),
           last_login_at = coalesce(excluded.last_login_at, known.last_login_at),
           revoked_at = case when ${isSignIn} then null else known.revoked_at end
    returning id, revoked_at`
  if (bound?.revoked_at) throw sessionEnded()
  await db.rows`select set_config('vantu.device', ${bound?.id}, true)`
  return bound?.id ?? null
}

/** Who has signed in and sends this request. A support preview has no session, and may only look. */
export async function signedIn(identity: Identity, c: Context): Promise<Caller> {
  const caller = callerOf(identity, c)
  if (!caller) throw sessionEnded()
  if (caller.readOnly) {
    // Before anything is counted: wrong codes of a preview would lock the owner out.
    if (c.req.method !== 'GET') throw readOnlyPreview()
    return caller
  }
  const lives = await identity.database.platform(
    (db) => db.value<boolean>`
      select exists (select from platform.sessions
                      where id = ${caller.sessionId} and revoked_at is null and expires_at > ${identity.now()})`,
  )
  if (!lives) throw sessionEnded()
  return caller
}

/** Minutes for which a typed password, or a sign-in without one, stands for its person. */
const proofMinutes = 5

/**
 * Whoever finds a session open must not take the account over: what decides who gets in later asks for the password
 * again. The client has it checked first (`verify_only`), with the session's own token. With `orSignedIn`, a sign-in
 * counts like a typed password: whoever links a fingerprint while signing in isn't asked twice.
 */
export async function assertProven(
  db: Db,
  { sessionId }: Caller,
  now: Date,
  { orSignedIn = false } = {},
): Promise<void> {
  const proof = await db.row<{ has_password: boolean; proved_at: string | null }>`
    select has_password, greatest(s.proved_at, case when not has_password or (${orSignedIn} and not s.by_link)
                                                    then s.created_at end) as proved_at
      from platform.sessions s join platform.accounts a on a.id = s.account_id
     cross join lateral (select password_hash is not null and coalesce(password_given_by = s.tenant_id, true) as has_password) own
     where s.id = ${sessionId} and s.revoked_at is null`
  if (proof?.proved_at && now.getTime() - Date.parse(proof.proved_at) < proofMinutes * 60_000) return
  throw proof?.has_password
    ? new Refusal('أدخل كلمة مرورك الحالية أولاً لتأكيد هويتك', { status: 403, code: 'password_needed' })
    : new Refusal('سجّل الخروج ثم ادخل من جديد لتأكيد هويتك، وأعد المحاولة خلال خمس دقائق', {
        status: 403,
        code: 'sign_in_needed',
      })
}

/**
 * Keeps the caller's session open until this transaction has ended. Whoever ends it meanwhile waits, and then finds the key
 * that it has added.
 */
export async function holdSession(db: Db, { sessionId }: Caller): Promise<void> {
  const lives = await db.value<boolean>`
    select true from platform.sessions where id = ${sessionId} and revoked_at is null for share`
  if (!lives) throw sessionEnded()
}

/**
 * Of a key that is made in this session: its store, where an admin may sit there as this person. They gave the password, or
 * made the key that has opened the session while it held.
 */
export const giverOfKey = (db: Db, { storeId, userId, sessionId }: Caller) =>
  db.value<string>`
    select ${storeId}::uuid
     where exists (select from platform.accounts where id = ${userId} and password_given_by = ${storeId})
        or exists (select from platform.sessions where id = ${sessionId} and by_given_key)`

export async function markProven(db: Db, { sessionId }: Caller, now: Date): Promise<void> {
  await db.rows`update platform.sessions set proved_at = ${now} where id = ${sessionId}`
}

/**
 * Whoever knew an account's password, or had a session of it, goes no further once it has a new one. `except` is the
 * session in which its person has chosen that.
 */
export async function endOldAccess(db: Db, accountId: string, except: string | null = null): Promise<void> {
  await endSessions(db, accountId, { except })
  await db.rows`update platform.posting_keys set is_former = true where account_id = ${accountId}`
}

/** Ends an account's sessions: those in one store or everywhere, all or all but one. */
export async function endSessions(
  db: Db,
  accountId: string,
  { storeId = null, except = null }: { storeId?: string | null; except?: string | null } = {},
): Promise<void> {
  await db.rows`
    update platform.sessions set revoked_at = now()
     where account_id = ${accountId} and revoked_at is null and id is distinct from ${except}
       and (${storeId}::uuid is null or tenant_id = ${storeId})`
}
