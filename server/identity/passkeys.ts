import type { AuthenticationResponseJSON, RegistrationResponseJSON } from '@simplewebauthn/server'
import { Hono } from 'hono'
import { z } from 'zod'
import { type Activity, recordActivity } from '../activity.ts'
import type { Db } from '../database/connection.ts'
import { notFound, Refusal } from '../refusal.ts'
import { isOwnPage, storeOf } from './addresses.ts'
import { memberOf } from './members.ts'
import { admit } from './refused-sign-ins.ts'
import { assertProven, envelope, giverOfKey, holdSession, openSession, signedIn } from './sessions.ts'
import { giveTicket, takeTicket } from './tickets.ts'
import { type Identity, readBody, type Visit, visitOf } from './visit.ts'

/** A large library that most servers never need: loaded at start it would take a fifth of it. */
const webauthn = () => import('@simplewebauthn/server')

const challengeSeconds = 300

const passkeyRow =
  'id, credential_id, name, created_at, last_used_at, device_type, coalesce(backed_up, false) as backed_up, transports'

interface PasskeyRow {
  id: string
  credential_id: string
  name: string | null
  created_at: string
}

export function passkeyRoutes(identity: Identity): Hono {
  const { database } = identity
  return new Hono()
    .get('/passkeys', async (c) => {
      const caller = await signedIn(identity, c)
      const rows = await database.as(caller, 'platform', (db) =>
        db.query(
          `select ${passkeyRow} from platform.passkeys where account_id = $1 order by created_at desc`,
          [caller.userId],
        ),
      )
      return c.json(rows)
    })

    .post('/passkeys/register/options', async (c) => {
      const caller = await signedIn(identity, c)
      const visit = visitOf(identity, c)
      const answer = await database.as(caller, 'platform', async (db) => {
        // Here alone: a slow finger must not be refused after the device has made its key.
        await assertProven(db, caller, visit.now, { orSignedIn: true })
        const rpId = await relyingParty(db, identity, visit)
        const known = await db.rows<{ id: string; transports: string[] }>`
          select credential_id as id, transports from platform.passkeys
           where account_id = ${caller.userId} and kind = 'passkey' and relying_party = ${rpId}`
        const member = await memberOf(db, caller.userId, { id: caller.storeId })
        const options = await (await webauthn()).generateRegistrationOptions({
          rpName: (await db.value<string>`select name from stores where id = ${caller.storeId}`) ?? rpId,
          rpID: rpId,
          userID: new Uint8Array(Buffer.from(caller.userId)),
          userName: member.email,
          userDisplayName: member.displayName,
          excludeCredentials: known,
          // The key stands for password and second factor at once, and is found without typing an address.
          authenticatorSelection: { residentKey: 'required', userVerification: 'required' },
        })
        const content = {
          challenge: options.challenge,
          origin: visit.page.origin,
          rpId,
          accountId: caller.userId,
        }
        const seconds = challengeSeconds
        return {
          options,
          challenge_id: await giveTicket(db, 'passkey_registration', content, { seconds, now: visit.now }),
        }
      })
      return c.json(answer)
    })

    .post('/passkeys/register/verify', async (c) => {
      const caller = await signedIn(identity, c)
      const body = await readBody(c, registration)
      const ticket = await database.as(caller, 'platform', (db) =>
        takeTicket(db, 'passkey_registration', body.challenge_id, identity.now()),
      )
      if (ticket?.accountId !== caller.userId) throw challengeEnded()
      const verified = await (await webauthn())
        .verifyRegistrationResponse({
          response: body.response as unknown as RegistrationResponseJSON,
          expectedChallenge: ticket.challenge,
          expectedOrigin: ticket.origin,
          expectedRPID: ticket.rpId,
        })
        .catch(() => null)
      if (!verified?.verified) throw unverified()
      const { credential, credentialDeviceType, credentialBackedUp } = verified.registrationInfo
      const row = await database.as(caller, 'platform', async (db) => {
        await holdSession(db, caller)
        const [added] = await db.query<PasskeyRow>(
          `insert into platform.passkeys (account_id, kind, credential_id, public_key, sign_count, name, device_type,
                                          backed_up, transports, relying_party, given_by)
           values ($1, 'passkey', $2, $3, $4, $5, $6, $7, $8, $9, $10)
           returning ${passkeyRow}`,
          [
            caller.userId,
            credential.id,
            Buffer.from(credential.publicKey),
            credential.counter,
            body.name || 'مفتاح مرور',
            credentialDeviceType,
            credentialBackedUp,
            credential.transports ?? [],
            ticket.rpId,
            await giverOfKey(db, caller),
          ],
        )
        await recordKey(db, caller.userId, 'passkey_registered', `أُضيف مفتاح مرور «${added?.name}»`)
        return added
      })
      return c.json(row)
    })

    .delete('/passkeys/:id', async (c) => {
      const caller = await signedIn(identity, c)
      await database.as(caller, 'platform', async (db) => {
        const name = await db.value<string | null>`
          delete from platform.passkeys where id = app.as_uuid(${c.req.param('id')}) and account_id = ${caller.userId}
          returning name`
        if (name === undefined) throw notFound()
        await recordKey(db, caller.userId, 'passkey_deleted', `حُذف مفتاح مرور «${name}»`)
      })
      return c.body(null, 204)
    })

    .post('/passkeys/login/options', async (c) => {
      const visit = visitOf(identity, c)
      const body = await readBody(c, loginStart)
      const answer = await database.platform(async (db) => {
        const store = await storeOf(db, identity, visit, body.tenant_slug)
        const rpId = await relyingParty(db, identity, visit)
        const known = await db.rows<{ id: string; transports: string[]; email: string }>`
          select p.credential_id as id, p.transports, m.email
            from platform.passkeys p join platform.accounts a on a.id = p.account_id
                 join staff m on m.user_id = a.id and m.tenant_id = ${store?.id}
           where p.kind = 'passkey' and p.relying_party = ${rpId}`
        const options = await (await webauthn()).generateAuthenticationOptions({
          rpID: rpId,
          // Without an address, or with one that has no key here, the device offers whatever keys it holds.
          allowCredentials: known.flatMap(({ email, ...key }) => (email === body.email ? [key] : [])),
          userVerification: 'required',
        })
        const content = { challenge: options.challenge, origin: visit.page.origin, rpId }
        const seconds = challengeSeconds
        return {
          options,
          challenge_id: await giveTicket(db, 'passkey_login', content, { seconds, now: visit.now }),
          scoped: store !== undefined,
          credential_count: known.length,
        }
      })
      return c.json(answer)
    })

    .post('/passkeys/login/verify', async (c) => {
      const visit = visitOf(identity, c)
      const body = await readBody(c, login)
      const { ticket, passkey, store } = await database.platform(async (db) => ({
        ticket: await takeTicket(db, 'passkey_login', body.challenge_id, visit.now),
        store: await storeOf(db, identity, visit, body.tenant_slug),
        passkey: await db.row<{
          id: string
          accountId: string
          public_key: Buffer
          sign_count: number
          transports: string[]
          givenBy: string | null
          passwordHash: string | null
        }>`
          select k.id, account_id as "accountId", public_key, sign_count, transports, given_by as "givenBy",
                 password_hash as "passwordHash"
            from platform.passkeys k join platform.accounts a on a.id = account_id
           where credential_id = ${body.response.id} and kind = 'passkey'`,
      }))
      if (!ticket) throw challengeEnded()
      if (!passkey) {
        throw new Refusal('مفتاح المرور هذا غير مسجَّل — ادخل بكلمة المرور', {
          status: 401,
          code: 'passkey_unknown',
        })
      }
      const verified = await (await webauthn())
        .verifyAuthenticationResponse({
          response: body.response as unknown as AuthenticationResponseJSON,
          expectedChallenge: ticket.challenge,
          expectedOrigin: ticket.origin,
          expectedRPID: ticket.rpId,
          credential: {
            id: body.response.id,
            publicKey: new Uint8Array(passkey.public_key),
            counter: passkey.sign_count,
            transports: passkey.transports,
          },
        })
        .catch(() => null)
      if (!verified?.verified) throw unverified()
      const { newCounter, credentialBackedUp } = verified.authenticationInfo
      await database.platform(
        (db) => db.rows`
          update platform.passkeys set sign_count = ${newCounter}, backed_up = ${credentialBackedUp}, last_used_at = ${visit.now}
           where id = ${passkey.id}`,
      )
      const member = await admit(identity, { proofs: [passkey], store, deviceKey: body.device_key }, visit)
      return c.json(await openSession(database, member, body, visit, 'بمفتاح مرور', passkey))
    })
}

const credential = z.looseObject({ id: z.string().max(2000) })
const registration = z.object({
  challenge_id: z.string(),
  response: credential,
  name: z.string().trim().max(120).nullish(),
})
const loginStart = z.object({ ...envelope, email: z.string().trim().toLowerCase().nullish() })
const login = z.object({ ...envelope, challenge_id: z.string(), response: credential })

const challengeEnded = () =>
  new Refusal('انتهت مهلة التحقق — حاول مرة أخرى', { status: 401, code: 'challenge_expired' })
const unverified = () => new Refusal('تعذّر التحقق من مفتاح المرور', { status: 401, code: 'passkey_invalid' })

/** A key belongs to the very host of the page, be it a sub-domain, a store's own domain or the site with a path. */
async function relyingParty(db: Db, identity: Identity, visit: Visit): Promise<string> {
  const { hostname } = visit.page
  const isDomain = !/^[\d.]+$|:/.test(hostname)
  if (isDomain && (await isOwnPage(db, identity, visit, visit.page))) return hostname
  throw new Refusal('مفاتيح المرور لا تعمل على هذا العنوان — افتح المتجر من نطاقه', {
    code: 'unsupported_origin',
  })
}

export function recordKey(
  db: Db,
  userId: string,
  action: Activity['action'],
  details: string,
): Promise<void> {
  return recordActivity(db, { action, entityType: 'user', entityId: userId, details })
}
