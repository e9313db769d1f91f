import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { touchedKeyText } from '#src/core/biometric-message.ts'
import { deviceRecord } from '#src/core/device-record.ts'
import { newId } from '#src/core/new-id.ts'
import {
  isConfirmed,
  isRememberMeOn,
  type Session,
  savedSessionArea,
  sessionTenantId,
} from '#src/core/session.ts'
import { serial } from '#src/core/single-flight.ts'
import { isOfflineDbAvailable, isOfflineDbMade, openOfflineDb } from '#src/offline/database.ts'
import { base64UrlToBytes, bytesToBase64Url } from './base64.ts'
import { forgetBiometricStaff, nativeCardOf } from './biometric-staff.ts'
import { deriveOfflineHash } from './offline-password.ts'
import { claimedSlug } from './staff-vault.ts'
import { isSupportPreview } from './support-preview.ts'

/** A document as its maker signed it. With it whoever is signed in later can post this, and nothing else, for them. */
export type SignedDocument = { key_id: string; document: string; signature: string; touch?: Touch }

/** What a finger has signed in place of the service, which nobody could tell of the key. */
type Touch = { credential_id: string; public_key: string; challenge: string; signature: string }

export type PostingKey = {
  id: string
  userId: string
  storeId: string
  publicKey: string
  /** Its bytes never reach the page's code. */
  signing: CryptoKey
  /** The sign-in service knows the other half. */
  isKnown: boolean
  /** The credential of the finger that vouches for its person's later keys, as the service was told. */
  finger?: string | undefined
  touch?: Touch
}

const ecdsa = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' }

/** The key of whoever is signed in. It goes with the sign-out, so that nobody signs for the one before. */
let inUse: PostingKey | null = null

const inTurn = serial((work: () => Promise<unknown>) => work())

/**
 * After a sign-in, a new key: after a touch the one that it has signed. Without the service a password opens that of the last
 * sign-in again, which the service knows already.
 */
export const beginPostingKey = (
  session: Session,
  password = '',
  touched: PostingKey | null = null,
): Promise<void> =>
  change(async () => {
    inUse = null
    // The vault may have held another store's session.
    const isTheirs = touched?.userId === session.user.id && touched.storeId === sessionTenantId(session)
    const known = isTheirs ? touched : isConfirmed(session) ? null : await openSealedKey(session, password)
    // The session is saved once its key is.
    await use(known ?? (await newKey(session, password)), isRememberMeOn() ? 'local' : 'session')
  })

/** A new key for a sign-in by fingerprint. The challenge of the touch has to end with its mark. */
export async function keyToTouch(
  session: Session,
): Promise<{ mark: string; touched(touch: Omit<Touch, 'public_key'>): PostingKey | null } | null> {
  const key = await newKey(session, '')
  if (!key) return null
  const text = new TextEncoder().encode(touchedKeyText(key))
  const mark = bytesToBase64Url(await crypto.subtle.digest('SHA-256', text))
  return {
    mark,
    // A service of the last release has left it out.
    touched: (touch) =>
      touch.challenge.endsWith(mark) ? { ...key, touch: { ...touch, public_key: key.publicKey } } : null,
  }
}

/** After a restart of the page: the key that the person in it had. */
export const resumePostingKey = (session: Session): Promise<void> =>
  change(async () => {
    const kept = await readKeptKey()
    if (kept?.userId === session.user.id && kept.storeId === sessionTenantId(session)) inUse = kept
    else await use(await newKey(session, ''))
  })

/** A new password in another window has ended this window's key, and made the one that the device keeps. */
export async function followPostingKey(): Promise<void> {
  const former = inUse
  if (!former) return
  // No sale waits for a database that doesn't answer.
  const kept = await readKeptKey().catch(() => null)
  if (kept?.userId !== former.userId || kept.storeId !== former.storeId) return
  await change(async () => {
    if (inUse === former) inUse = kept
  })
}

export const dropPostingKey = (): Promise<void> => change(() => use(null))

/** Tells the sign-in service of the key in use. Never fails: it is tried again when the line is back, and with the next renewal of the session. */
export async function publishPostingKey(api: ApiClient, session: Session): Promise<void> {
  const key = inUse
  const finger = nativeCardOf(session.user.id, claimedSlug(session))?.credentialId
  if (!key || key.userId !== session.user.id || !isConfirmed(session)) return
  if (key.isKnown && key.finger === finger) return
  try {
    // Whoever may have signed in by then must not vouch for this key.
    const options = { jwt: session.accessToken }
    const told = { id: key.id, public_key: key.publicKey, ...(finger && { credential_id: finger }) }
    const answer = (await api.auth('/posting-keys', told, options)) as { finger_known?: boolean } | null
    // It went with an old password, and opens nothing here either.
    if (finger && answer?.finger_known === false) forgetBiometricStaff(finger)
  } catch (failure) {
    console.warn('The service does not know the key for postings yet', failure)
    return
  }
  await change(async () => {
    if (inUse === key) await use({ ...key, isKnown: true, finger })
  })
}

/** Null when the document's maker is not the one who is signed in, or this page cannot sign. */
export async function signDocument(userId: string | null, document: string): Promise<SignedDocument | null> {
  let signed: SignedDocument | null = null
  await change(async () => {
    if (!inUse || inUse.userId !== userId) return
    const signature = await crypto.subtle.sign(ecdsa, inUse.signing, new TextEncoder().encode(document))
    const { id: key_id, isKnown, touch } = inUse
    signed = { key_id, document, signature: bytesToBase64Url(signature), ...(touch && !isKnown && { touch }) }
  })
  return signed
}

/** One step after the other. A device that cannot keep keys lets documents wait for their maker's next sign-in. */
async function change(step: () => Promise<void>): Promise<void> {
  if (!crypto.subtle) return
  await inTurn(step).catch((failure) => console.warn('The key for postings is not at hand', failure))
}

const keptKeyName = 'posting_key'

const readKeptKey = async (): Promise<PostingKey | null> =>
  isOfflineDbAvailable()
    ? (((await (await openOfflineDb()).kv.get(keptKeyName))?.value as PostingKey) ?? null)
    : null

async function use(key: PostingKey | null, area = savedSessionArea()): Promise<void> {
  inUse = key
  if (key ? !isOfflineDbAvailable() : !(await isOfflineDbMade())) return
  const { kv } = await openOfflineDb()
  // It lives no longer than the saved session: one that ends with its window leaves nothing behind.
  if (key && area === 'local') await kv.put({ key: keptKeyName, value: key })
  else await kv.delete(keptKeyName)
}

async function newKey(session: Session, password: string): Promise<PostingKey | null> {
  const storeId = sessionTenantId(session)
  if (!storeId || isSupportPreview(session)) return null
  const pair = await crypto.subtle.generateKey(ecdsa, true, ['sign', 'verify'])
  const publicKey = await crypto.subtle.exportKey('spki', pair.publicKey)
  const bytes = await crypto.subtle.exportKey('pkcs8', pair.privateKey)
  const key = {
    id: newId(),
    userId: session.user.id,
    storeId,
    publicKey: bytesToBase64Url(publicKey),
    signing: await signingKey(bytes),
    isKnown: false,
  }
  // For the next sign-in without a line; this one doesn't wait for it.
  if (password) void change(() => sealKey(key, bytes, password))
  return key
}

const signingKey = (bytes: BufferSource) => crypto.subtle.importKey('pkcs8', bytes, ecdsa, false, ['sign'])

const sealedKeyOf = (storeId: string, userId: string) =>
  deviceRecord(
    `vantu_pos_posting_key:${storeId}:${userId}`,
    z.object({
      id: z.string(),
      publicKey: z.string(),
      salt: z.string(),
      iv: z.string(),
      sealed: z.string(),
    }),
    null,
  )

async function sealKey(
  { id, userId, storeId, publicKey }: PostingKey,
  bytes: ArrayBuffer,
  password: string,
): Promise<void> {
  const salt = crypto.getRandomValues(new Uint8Array(16))
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await sealingKey(password, salt), bytes)
  sealedKeyOf(storeId, userId).write({
    id,
    publicKey,
    salt: bytesToBase64Url(salt),
    iv: bytesToBase64Url(iv),
    sealed: bytesToBase64Url(sealed),
  })
}

async function openSealedKey(session: Session, password: string): Promise<PostingKey | null> {
  const userId = session.user.id
  const storeId = sessionTenantId(session) ?? ''
  const kept = sealedKeyOf(storeId, userId).read()
  if (!kept || !password) return null
  const key = await sealingKey(password, base64UrlToBytes(kept.salt))
  const algorithm = { name: 'AES-GCM', iv: base64UrlToBytes(kept.iv) }
  // Sealed under an older password: a new key takes its place.
  const bytes = await crypto.subtle.decrypt(algorithm, key, base64UrlToBytes(kept.sealed)).catch(() => null)
  if (!bytes) return null
  const { id, publicKey } = kept
  return { id, userId, storeId, publicKey, signing: await signingKey(bytes), isKnown: false }
}

async function sealingKey(password: string, salt: Uint8Array<ArrayBuffer>): Promise<CryptoKey> {
  const derived = base64UrlToBytes(await deriveOfflineHash(password, salt, 150_000))
  return crypto.subtle.importKey('raw', derived, 'AES-GCM', false, ['encrypt', 'decrypt'])
}
