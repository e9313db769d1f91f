import { z } from 'zod'
import { deviceRecord } from '#src/core/device-record.ts'
import { decodeTokenClaims, type Session, withoutKeys } from '#src/core/session.ts'
import { serial } from '#src/core/single-flight.ts'
import { changeKv, isOfflineDbAvailable, openOfflineDb } from '#src/offline/database.ts'
import { base64UrlToBytes, bytesToBase64Url } from './base64.ts'
import { isSupportPreview } from './support-preview.ts'

/**
 * Who has signed in on this device, sealed so that it can recognise them without the service. Nothing in it opens
 * anything there: the next person at the till can have the page open all entries.
 */
export type StaffVaultEntry = {
  tenantSlug: string
  userId: string
  email: string
  iv: string
  ciphertext: string
  sealedAt: string
}

const largestVault = 30

const vaultRecord = deviceRecord<unknown[]>('vantu_pos_staff_vault_v1', z.array(z.unknown()), [])

const vaultEntry = z.object({
  tenantSlug: z.string(),
  userId: z.string(),
  email: z.string().catch(''),
  iv: z.string(),
  ciphertext: z.string(),
  sealedAt: z.string().catch(''),
})

/** Newest first. */
export const readStaffVault = (): StaffVaultEntry[] =>
  vaultRecord.read().flatMap((entry) => vaultEntry.safeParse(entry).data ?? [])

export const writeStaffVault = (entries: readonly StaffVaultEntry[]): boolean =>
  vaultRecord.write(entries.slice(0, largestVault))

/** Keeps the session for offline sign-ins. Never fails: a sign-in does not hang on it. */
export const sealStaffVault = serial(async (session: Session, slug: string | null): Promise<void> => {
  const tenantSlug = plain(slug || claimedSlug(session))
  const { accessToken, refreshToken, expiresAt, user, claims } = withoutKeys(session)
  if (!tenantSlug || !user.id || !accessToken || isSupportPreview(session) || !crypto.subtle) return
  try {
    const sealedAt = new Date().toISOString()
    const iv = crypto.getRandomValues(new Uint8Array(12))
    const text = JSON.stringify({ accessToken, refreshToken, expiresAt, user, sealedAt })
    const ciphertext = await crypto.subtle.encrypt(
      { name: 'AES-GCM', iv },
      await getVaultKey(),
      new TextEncoder().encode(text),
    )
    const entry: StaffVaultEntry = {
      tenantSlug,
      userId: user.id,
      email: plain(user.email || String(claims.email ?? '')),
      iv: bytesToBase64Url(iv),
      ciphertext: bytesToBase64Url(ciphertext),
      sealedAt,
    }
    // Read only now, in one step with the write, so that other windows' entries are kept.
    const others = readStaffVault().filter(
      (known) => known.tenantSlug !== tenantSlug || known.userId !== user.id,
    )
    writeStaffVault([entry, ...others])
  } catch (failure) {
    console.warn('The session was not kept for offline sign-ins', failure)
  }
})

const plain = (text: string | null | undefined) => text?.trim().toLowerCase() ?? ''

export function claimedSlug({ claims }: Session): string {
  const slug = (claims.app_metadata as { tenant_slug?: unknown } | undefined)?.tenant_slug
  return typeof slug === 'string' ? slug : ''
}

/** The session as it was sealed; null when it cannot be opened on this device any more. */
export async function openStaffVault({ iv, ciphertext }: StaffVaultEntry): Promise<Session | null> {
  try {
    const bytes = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: base64UrlToBytes(iv) },
      await getVaultKey(),
      base64UrlToBytes(ciphertext),
    )
    const sealed = JSON.parse(new TextDecoder().decode(bytes)) as Partial<Session>
    if (!sealed.accessToken || !sealed.user?.id) return null
    const claims = decodeTokenClaims(sealed.accessToken)
    const claimedExpiry = typeof claims.exp === 'number' ? claims.exp * 1000 : null
    return {
      accessToken: sealed.accessToken,
      refreshToken: sealed.refreshToken ?? '',
      expiresAt: sealed.expiresAt ?? claimedExpiry ?? Date.now() + 3_600_000,
      user: sealed.user,
      claims,
    }
  } catch {
    // Sealed with a key that is gone, or damaged: the same as never sealed.
    return null
  }
}

/** From then on this device does not recognise the person in that store. */
export function forgetStaff(
  slug: string | null,
  isPerson: (person: Pick<StaffVaultEntry, 'userId' | 'email'>) => boolean,
): void {
  const tenantSlug = plain(slug)
  const isForgotten = (entry: StaffVaultEntry) =>
    (!tenantSlug || entry.tenantSlug === tenantSlug) && isPerson(entry)
  writeStaffVault(readStaffVault().filter((entry) => !isForgotten(entry)))
}

/** The newest session of the user; an empty slug means any store. */
export const openStaffVaultForUser = (slug: string | null, userId: string): Promise<Session | null> =>
  openNewest(slug, (entry) => userId !== '' && entry.userId === userId)

export const openStaffVaultForEmail = (slug: string | null, email: string): Promise<Session | null> =>
  openNewest(slug, (entry) => plain(email) !== '' && entry.email === plain(email))

async function openNewest(
  slug: string | null,
  wanted: (entry: StaffVaultEntry) => boolean,
): Promise<Session | null> {
  const tenantSlug = plain(slug)
  const entry = readStaffVault().find(
    (known) => (!tenantSlug || known.tenantSlug === tenantSlug) && wanted(known),
  )
  return entry ? openStaffVault(entry) : null
}

/** True where the e-mail's owner may be able to sign in without the service. */
export const isInStaffVault = (slug: string | null, email: string): boolean =>
  readStaffVault().some(
    (entry) =>
      (!slug || entry.tenantSlug === plain(slug)) && plain(email) !== '' && entry.email === plain(email),
  )

const vaultKeyName = 'wxzhtsx_ztttw_qhvyyu_bts_u3'

let vaultKey: Promise<CryptoKey> | undefined

/** The key's bytes never reach the page's code: it can only be used, on this device. */
export function getVaultKey(): Promise<CryptoKey> {
  vaultKey ??= findVaultKey().catch((failure) => {
    vaultKey = undefined
    throw failure
  })
  return vaultKey
}

async function findVaultKey(): Promise<CryptoKey> {
  const fresh = () =>
    crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
  if (!isOfflineDbAvailable()) return fresh()
  try {
    const known = (await (await openOfflineDb()).kv.get(vaultKeyName))?.value
    if (known instanceof CryptoKey) return known
    const made = await fresh()
    // Another window may have stored its own in the meantime: then that one counts for both.
    return await changeKv(vaultKeyName, (value) => (value instanceof CryptoKey ? value : made))
  } catch (failure) {
    console.warn('Offline sign-ins will not outlive this page: its local database cannot be used', failure)
    return fresh()
  }
}
