import { createPublicKey, type KeyObject, verify } from 'node:crypto'
import { Hono } from 'hono'
import { z } from 'zod'
import { biometricMessage } from '#src/core/biometric-message.ts'
import { Refusal } from '../refusal.ts'
import { storeOf } from './addresses.ts'
import { recordKey } from './passkeys.ts'
import { admit } from './refused-sign-ins.ts'
import { assertProven, envelope, openSession, signedIn } from './sessions.ts'
import { giveTicket, randomText, takeTicket } from './tickets.ts'
import { type Identity, readBody, visitOf } from './visit.ts'

const credentialId = z.string().regex(/^bio_[0-9a-f]{32}$/)

/** Keys that the native shells keep behind the device's fingerprint sensor, one for each member of staff. */
export function biometricRoutes(identity: Identity): Hono {
  const { database } = identity
  return (
    new Hono()
      .post('/biometric/register', async (c) => {
        const caller = await signedIn(identity, c)
        const body = await readBody(
          c,
          z.object({
            credential_id: credentialId,
            public_key_spki: z.string().max(500),
            name: z.string().trim().max(80).nullish(),
          }),
        )
        const key = readKey(Buffer.from(body.public_key_spki, 'base64'))
        if (!key) throw new Refusal('مفتاح البصمة غير صالح', { code: 'biometric_key_invalid' })
        const row = await database.as(caller, 'platform', async (db) => {
          await assertProven(db, caller, identity.now(), { orSignedIn: true })
          const added = await db.row<{ name: string }>`
          insert into platform.passkeys (account_id, kind, credential_id, public_key, name, device_type, given_by)
          values (${caller.userId}, 'biometric', ${body.credential_id}, ${key.export({ type: 'spki', format: 'der' })},
                  ${body.name || 'بصمة الجهاز'}, 'native_biometric',
                  (select password_given_by from platform.accounts where id = ${caller.userId}))
          returning id, credential_id, name, created_at`
          await recordKey(db, caller.userId, 'passkey_registered', `أُضيف مفتاح مرور «${added?.name}»`)
          return added
        })
        return c.json(row)
      })

      // An unknown credential gets a challenge like any other, and is refused with its answer.
      .post('/biometric/login/options', async (c) => {
        const body = await readBody(c, z.object({ credential_id: credentialId }))
        const challenge = randomText()
        const content = { challenge, credentialId: body.credential_id }
        const challengeId = await database.platform((db) =>
          giveTicket(db, 'biometric_login', content, { seconds: 300, now: identity.now() }),
        )
        return c.json({ challenge, challenge_id: challengeId })
      })

      .post('/biometric/login/verify', async (c) => {
        const visit = visitOf(identity, c)
        const body = await readBody(
          c,
          z.object({
            ...envelope,
            challenge_id: z.string(),
            credential_id: credentialId,
            signature: z.string().max(500),
          }),
        )
        const { ticket, known, store } = await database.platform(async (db) => ({
          ticket: await takeTicket(db, 'biometric_login', body.challenge_id, visit.now),
          store: await storeOf(db, identity, visit, body.tenant_slug),
          known: await db.row<{
            id: string
            accountId: string
            public_key: Buffer
            givenBy: string | null
          }>`
          select id, account_id as "accountId", public_key, given_by as "givenBy" from platform.passkeys
           where credential_id = ${body.credential_id} and kind = 'biometric'`,
        }))
        if (ticket?.credentialId !== body.credential_id) {
          throw new Refusal('انتهت مهلة التحقق — حاول مرة أخرى', { status: 401, code: 'challenge_expired' })
        }
        const key = known && readKey(known.public_key)
        const message = biometricMessage(ticket.challenge, body.credential_id)
        if (!key || !isSignedBy(key, message, Buffer.from(body.signature, 'base64'))) {
          throw new Refusal('فشل التحقق من البصمة — ادخل بكلمة المرور', {
            status: 401,
            code: 'biometric_invalid',
          })
        }
        const member = await admit(identity, { proofs: [known], store, deviceKey: body.device_key }, visit)
        await database.platform(
          (db) => db.rows`update platform.passkeys set last_used_at = ${visit.now} where id = ${known.id}`,
        )
        return c.json(await openSession(database, member, body, visit, 'بالبصمة'))
      })
  )
}

/** A P-256 public key in SubjectPublicKeyInfo form, or nothing. */
export function readKey(spki: Buffer): KeyObject | null {
  try {
    const key = createPublicKey({ key: spki, format: 'der', type: 'spki' })
    return key.asymmetricKeyDetails?.namedCurve === 'prime256v1' ? key : null
  } catch {
    return null
  }
}

/** Android signs in DER form, other shells in raw form: 64 bytes, which may begin like DER by chance. */
function isSignedBy(key: KeyObject, message: string, signature: Buffer): boolean {
  const encodings = signature.length === 64 ? (['ieee-p1363', 'der'] as const) : (['der'] as const)
  return encodings.some((dsaEncoding) =>
    verify('sha256', Buffer.from(message), { key, dsaEncoding }, signature),
  )
}
