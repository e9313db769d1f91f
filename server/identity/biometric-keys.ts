import { createPublicKey, type KeyObject, verify } from 'node:crypto'
import { Hono } from 'hono'
import { z } from 'zod'
import { biometricMessage, touchedKeyText } from '#src/core/biometric-message.ts'
import type { Caller } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { storeOf } from './addresses.ts'
import { recordKey } from './passkeys.ts'
import { admit } from './refused-sign-ins.ts'
import { assertProven, envelope, giverOfKey, holdSession, openSession, signedIn } from './sessions.ts'
import { giveTicket, randomText, sha256, takeTicket } from './tickets.ts'
import { type Identity, readBody, visitOf } from './visit.ts'

export const credentialId = z.string().regex(/^bio_[0-9a-f]{32}$/)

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
          await holdSession(db, caller)
          const added = await db.row<{ name: string }>`
          insert into platform.passkeys (account_id, kind, credential_id, public_key, name, device_type, given_by)
          values (${caller.userId}, 'biometric', ${body.credential_id}, ${key.export({ type: 'spki', format: 'der' })},
                  ${body.name || 'بصمة الجهاز'}, 'native_biometric',
                  ${await giverOfKey(db, caller)})
          returning id, credential_id, name, created_at`
          await vouchByFinger(db, caller, body.credential_id)
          await recordKey(db, caller.userId, 'passkey_registered', `أُضيف مفتاح مرور «${added?.name}»`)
          return added
        })
        return c.json(row)
      })

      // An unknown credential gets a challenge like any other, and is refused with its answer.
      .post('/biometric/login/options', async (c) => {
        const body = await readBody(
          c,
          z.object({ credential_id: credentialId, posting_key: keyMark.nullish() }),
        )
        // The line may be gone before the answer: the touch then stands for the new key for postings as well.
        const challenge = `${randomText()}${body.posting_key ?? ''}`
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
            passwordHash: string | null
          }>`
          select k.id, account_id as "accountId", public_key, given_by as "givenBy", password_hash as "passwordHash"
            from platform.passkeys k join platform.accounts a on a.id = account_id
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
        return c.json(await openSession(database, member, body, visit, 'بالبصمة', known))
      })
  )
}

const keyMark = z.string().regex(/^[\w-]{43}$/)

/**
 * From now on this finger vouches for keys for postings that nobody could tell the service of. It stands among them under
 * the name of its credential, and ends with its device and its person like all others. Answers whether it is theirs at all.
 */
export async function vouchByFinger(
  db: Db,
  { storeId, userId, deviceId }: Caller,
  credential: string,
): Promise<boolean> {
  const isKnown = await db.value<boolean>`
    select true from platform.passkeys
     where credential_id = ${credential} and kind = 'biometric' and account_id = ${userId} and coalesce(given_by, ${storeId}) = ${storeId}`
  if (isKnown && deviceId) {
    await db.rows`
      insert into platform.posting_keys (tenant_id, id, account_id, device_id, public_key)
      select ${storeId}, ${keyIdOf(credential)}, account_id, ${deviceId}, public_key
        from platform.passkeys where credential_id = ${credential}
      on conflict (tenant_id, id) do update set device_id = excluded.device_id, is_ended = false
        -- Devices make the ids: nobody takes the place of somebody else's key.
        where (posting_keys.account_id, posting_keys.public_key) = (excluded.account_id, excluded.public_key)`
  }
  return isKnown === true
}

export const keyIdOf = (credential: string): string => credential.replace(/^bio_/, '')

/** What a document brings along whose key a finger has signed. */
export const touchBody = z.object({
  credential_id: credentialId,
  public_key: z.string().max(500),
  challenge: z.string().max(200),
  signature: z.string().max(500),
})

/** The key for postings that this finger has signed, or nothing. */
export function keyInTouch(
  touch: z.output<typeof touchBody> | null | undefined,
  { id, storeId, finger }: { id: string; storeId: string; finger: Buffer },
): Buffer | null {
  if (!touch) return null
  const { credential_id, public_key: publicKey, challenge, signature } = touch
  const mark = sha256(touchedKeyText({ storeId, id, publicKey })).toString('base64url')
  const key = readKey(finger)
  const message = biometricMessage(challenge, credential_id)
  return key && challenge.endsWith(mark) && isSignedBy(key, message, Buffer.from(signature, 'base64'))
    ? Buffer.from(publicKey, 'base64url')
    : null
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
