import { randomBytes } from 'node:crypto'
import { Hono } from 'hono'
import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import type { Db } from '../database/connection.ts'
import { notFound, Refusal } from '../refusal.ts'
import { countTry, forgetTries, lockedRefusal } from './attempts.ts'
import { type Member, memberOf } from './members.ts'
import { recordRefusedSignIn } from './refused-sign-ins.ts'
import { seal, unseal } from './secret.ts'
import { assertProven, envelope, holdSession, openSession, signedIn } from './sessions.ts'
import { giveTicket, readTicket, takeTicket } from './tickets.ts'
import { base32, matchingStep, totpDigits, totpPeriod } from './totp.ts'
import { type Identity, readBody, visitOf } from './visit.ts'

const challengeSeconds = 300

/** What the client answers to with a code or a passkey; nothing for an account that has no authenticator app. */
export async function askSecondFactor(db: Db, member: Member, now: Date) {
  const factors = await db.row<{ totp: boolean; passkey: boolean }>`
    select exists (select from platform.totp_factors where account_id = ${member.accountId} and verified_at is not null) as totp,
           exists (select from platform.passkeys where account_id = ${member.accountId} and kind = 'passkey') as passkey`
  if (!factors?.totp) return null
  const content = { accountId: member.accountId, storeId: member.storeId }
  return {
    mfa_required: true,
    mfa_token: await giveTicket(db, 'mfa', content, { seconds: challengeSeconds, now }),
    methods: ['totp', ...(factors.passkey ? ['passkey'] : [])],
    email: member.email.replace(/^(.).*(?=@)/, '$1***'),
    expires_in: challengeSeconds,
  }
}

const code = z
  .string()
  .regex(/^\d{6}$/)
  .catch('')

export function secondFactorRoutes(identity: Identity): Hono {
  const { database } = identity
  return new Hono()
    .post('/mfa/verify', async (c) => {
      const visit = visitOf(identity, c)
      const body = await readBody(c, z.object({ ...envelope, mfa_token: z.string(), code }))
      const { pending, passwordHash } = await database.platform(async (db) => {
        const pending = await readTicket(db, 'mfa', body.mfa_token, visit.now)
        const passwordHash = await db.value<string | null>`
          select password_hash from platform.accounts where id = ${pending?.accountId}`
        return { pending, passwordHash }
      })
      if (!pending) throw challengeEnded()
      const { accountId, storeId } = pending
      await checkCode(identity, accountId, body.code).catch(async (refusal: Refusal) => {
        const refused = {
          store: { id: storeId },
          accounts: [accountId],
          deviceKey: body.device_key,
          reason: refusal.message,
        }
        if (refusal.code === 'mfa_code_invalid') await recordRefusedSignIn(database, refused, visit)
        throw refusal
      })
      const member = await database.platform(async (db) => {
        if (!(await takeTicket(db, 'mfa', body.mfa_token, visit.now))) throw challengeEnded()
        return memberOf(db, accountId, { id: storeId })
      })
      return c.json(await openSession(database, member, body, visit, 'برمز التحقق الثنائي', { passwordHash }))
    })

    .get('/mfa/factors', async (c) => {
      const caller = await signedIn(identity, c)
      const { factors, passkeys } = await database.as(caller, 'platform', async (db) => ({
        factors: await db.rows`
          select id, 'totp' as type, name, created_at, last_used_at, true as verified from platform.totp_factors
           where account_id = ${caller.userId} and verified_at is not null order by created_at`,
        passkeys:
          await db.value<number>`select count(*) from platform.passkeys where account_id = ${caller.userId}`,
      }))
      const totp = factors.length > 0
      return c.json({ required: false, has_factor: totp, totp, passkeys, factors })
    })

    .post('/mfa/totp/enroll', async (c) => {
      const caller = await signedIn(identity, c)
      const { name } = await readBody(c, z.object({ name: z.string().trim().max(80).nullish() }))
      const secret = randomBytes(20)
      const enrolled = await database.as(caller, 'platform', async (db) => {
        await assertProven(db, caller, identity.now())
        await holdSession(db, caller)
        // What an earlier, cancelled enrolment left behind.
        await db.rows`delete from platform.totp_factors where account_id = ${caller.userId} and verified_at is null`
        return db.row<{ id: string; email: string; store: string }>`
          insert into platform.totp_factors (account_id, name, secret)
          values (${caller.userId}, ${name || 'تطبيق المصادقة'}, ${seal(secret.toString('base64'))})
          returning id, (select email from staff where tenant_id = app.store_id() and user_id = account_id) as email,
                    (select name from stores where id = app.store_id()) as store`
      })
      const { id, email = '', store = '' } = enrolled ?? {}
      const text = base32(secret)
      const query = new URLSearchParams({
        secret: text,
        issuer: store,
        digits: `${totpDigits}`,
        period: `${totpPeriod}`,
      })
      return c.json({
        id,
        secret: text,
        secret_grouped: text.replace(/(.{4})(?=.)/g, '$1 '),
        // Authenticator apps read a plus sign as itself.
        otpauth_uri: `otpauth://totp/${encodeURIComponent(`${store}:${email}`)}?${`${query}`.replaceAll('+', '%20')}`,
        issuer: store,
        account: email,
        digits: totpDigits,
        period: totpPeriod,
      })
    })

    .post('/mfa/totp/verify', async (c) => {
      const caller = await signedIn(identity, c)
      const body = await readBody(c, z.object({ id: z.guid(), code }))
      await checkCode(identity, caller.userId, body.code, { of: body.id })
      await database.as(caller, 'platform', async (db) => {
        await db.rows`
          update platform.totp_factors set verified_at = coalesce(verified_at, ${identity.now()})
           where id = ${body.id} and account_id = ${caller.userId}`
        await recordActivity(db, {
          action: 'mfa_enrolled',
          entityType: 'user',
          entityId: caller.userId,
          details: 'تفعيل التحقق الثنائي (تطبيق المصادقة)',
        })
      })
      return c.json({ verified: true })
    })

    .delete('/mfa/factors/:id', async (c) => {
      const caller = await signedIn(identity, c)
      const { code: given } = await readBody(c, z.object({ code }))
      await checkCode(identity, caller.userId, given, { notNewerThan: c.req.param('id') })
      await database.as(caller, 'platform', async (db) => {
        const name = await db.value<string>`
          delete from platform.totp_factors where id = app.as_uuid(${c.req.param('id')}) and account_id = ${caller.userId}
          returning name`
        if (name === undefined) throw notFound()
        await recordActivity(db, {
          action: 'mfa_factor_deleted',
          entityType: 'user',
          entityId: caller.userId,
          details: `إلغاء التحقق الثنائي «${name}»`,
        })
      })
      return c.body(null, 204)
    })
}

const challengeEnded = () =>
  new Refusal('انتهت مهلة التحقق — أعد تسجيل الدخول', { status: 401, code: 'mfa_token_invalid' })

interface Factors {
  /** The app that is being set up. */
  of?: string
  /** Whoever adds an app of their own to an open session must not take away the owner's with it. */
  notNewerThan?: string
}

/** Uses up a code of one of the account's apps, or only of those that are named. Any other code is refused. */
async function checkCode(
  { database, now }: Identity,
  accountId: string,
  given: string,
  from: Factors = {},
): Promise<void> {
  const moment = now()
  const subject = `code:${accountId}`
  const { tried, isRight } = await database.platform(async (db) => {
    const tried = await countTry(db, subject, 5, moment)
    const isRight = tried.isAllowed && (await spendCode(db, accountId, given, moment, from))
    if (isRight) await forgetTries(db, subject)
    return { tried, isRight }
  })
  if (!tried.isAllowed) throw lockedRefusal('mfa_locked', tried.lockedUntil, moment)
  if (!isRight) throw new Refusal('الرمز غير صحيح أو منتهٍ', { code: 'mfa_code_invalid' })
}

async function spendCode(db: Db, accountId: string, given: string, now: Date, { of, notNewerThan }: Factors) {
  const factors = await db.rows<{ id: string; secret: Buffer; last_step: number | null }>`
    select id, secret, last_step from platform.totp_factors
     where account_id = ${accountId}
       and case when ${of}::uuid is null then verified_at is not null else id = ${of} end
       and (${notNewerThan}::text is null or verified_at <=
              (select verified_at from platform.totp_factors where id = app.as_uuid(${notNewerThan})))
       for update`
  for (const { id, secret, last_step } of factors) {
    const step = matchingStep(Buffer.from(unseal(secret), 'base64'), given, now, last_step)
    if (step === undefined) continue
    await db.rows`update platform.totp_factors set last_step = ${step}, last_used_at = ${now} where id = ${id}`
    return true
  }
  return false
}
