/*
 * Keeps the cards of staff who may sign in by touch on this device, as one stored list with the
 * newest saved first. Reads check the cards one by one, and changes read the list, alter it and
 * write it back, cut to the limit. The stored order decides who drops out when there is no room,
 * while the login screen sorts by last use. Stores are told apart by slug, without regard to case
 * or outer spaces.
 */
import { z } from 'zod'
import { useAppStore } from '#src/core/app-store.ts'
import { readStoredText } from '#src/core/browser-storage.ts'
import { deviceRecord } from '#src/core/device-record.ts'
import type { BiometricStaffRecord } from '#src/core/session-manager.ts'

const text = z.string().catch('')

/**
 * A card without its credential, user or store slug is dropped, while damage to another field
 * costs just that field. An unknown mode becomes webauthn, so such a card can't pass for one that
 * works offline.
 */
const staffCard = z.object({
  credentialId: z.string(),
  passkeyId: z.string().optional().catch(undefined),
  publicKeySpki: z.string().optional().catch(undefined),
  hiddenOnLogin: z.boolean().catch(false),
  userId: z.string(),
  email: text,
  displayName: text,
  role: text,
  tenantSlug: z.string(),
  mode: z.enum(['native_biometric', 'webauthn']).catch('webauthn'),
  enrolledAt: text,
  lastUsedAt: text,
})

/**
 * Checked here as a mere array, so that one damaged card does not take the others with it.
 */
const cardsRecord = deviceRecord<unknown[]>('vantu_pos_biometric_staff_v1', z.array(z.unknown()), [])

/** The cards of every store on this device, newest first. */
export const readBiometricStaff = (): BiometricStaffRecord[] =>
  cardsRecord.read().flatMap((card) => staffCard.safeParse(card).data ?? [])

/**
 * Cuts from the end, where the oldest cards lie. A lowered limit therefore takes effect at the
 * next write, not at a read.
 */
export const writeBiometricStaff = (cards: readonly BiometricStaffRecord[]): boolean =>
  cardsRecord.write(cards.slice(0, biometricMaxStaff()))

/** How many cards a device keeps: the store's setting, else what the sign-in service said last. */
export function biometricMaxStaff(): number {
  // The stored value counts only while the setting is empty. A setting of "51" gives 30, even if
  // the stored value is 10.
  const own = useAppStore.getState().settings.auth_biometric_max_staff
  const limit = (own || readStoredText('vantu_pos_bio_max_staff') || '').trim()
  return /^\d+$/.test(limit) && Number(limit) >= 1 && Number(limit) <= 50 ? Number(limit) : 30
}

export function isOfflineBiometricOn(): boolean {
  // Either side can switch it off, and missing values leave it on.
  const own = useAppStore.getState().settings.auth_offline_biometric_enabled
  return own !== 'false' && own !== '0' && readStoredText('vantu_pos_offline_bio_enabled') !== '0'
}

const slugOf = (slug: string | null | undefined) => slug?.trim().toLowerCase() ?? ''

/** An empty slug means every store. */
const inStore = (slug: string | null | undefined) => (card: BiometricStaffRecord) =>
  !slugOf(slug) || slugOf(card.tenantSlug) === slugOf(slug)

/**
 * ISO times of one format sort as plain text, and an empty one comes last. Equal times keep the
 * stored order.
 */
const lastUsedFirst = (one: BiometricStaffRecord, other: BiometricStaffRecord) =>
  one.lastUsedAt < other.lastUsedAt ? 1 : one.lastUsedAt > other.lastUsedAt ? -1 : 0

export const visibleBiometricStaff = (slug?: string | null): BiometricStaffRecord[] =>
  readBiometricStaff()
    .filter((card) => inStore(slug)(card) && !card.hiddenOnLogin)
    .sort(lastUsedFirst)

export const hiddenBiometricStaff = (slug?: string | null): BiometricStaffRecord[] =>
  readBiometricStaff()
    .filter((card) => inStore(slug)(card) && card.hiddenOnLogin)
    .sort(lastUsedFirst)

/**
 * Finds hidden cards too, and of several the one saved last, whatever its mode.
 */
export function biometricStaffOfUser(userId: string, slug?: string | null): BiometricStaffRecord | null {
  if (!userId) return null
  return readBiometricStaff().find((card) => card.userId === userId && inStore(slug)(card)) ?? null
}

/** Of the device's own sensor, which works without a line. */
export const nativeCardOf = (userId: string, slug: string): BiometricStaffRecord | undefined =>
  readBiometricStaff().find(
    (card) => card.userId === userId && card.mode === 'native_biometric' && inStore(slug)(card),
  )

/**
 * The card stays in the list and keeps its place there; it can still be found by its user.
 */
export const hideBiometricStaff = (credentialId: string): void =>
  change((card) => card.credentialId === credentialId, { hiddenOnLogin: true })

/**
 * Leaves lastUsedAt as it was, unlike the unhiding of a single user's card below.
 */
export const unhideBiometricStaff = (slug?: string | null): void =>
  change((card) => Boolean(card.hiddenOnLogin) && inStore(slug)(card), { hiddenOnLogin: false })

/**
 * Counts as a use, so the card comes back at the top of the login screen. A card that isn't hidden
 * is left as it is.
 */
export const unhideBiometricStaffOfUser = (userId: string, slug?: string | null): void =>
  change((card) => Boolean(card.hiddenOnLogin) && card.userId === userId && inStore(slug)(card), {
    hiddenOnLogin: false,
    lastUsedAt: new Date().toISOString(),
  })

/**
 * Moves the card on the login screen but not in the stored list, so it does not save the card from
 * the limit.
 */
export const touchBiometricStaff = (credentialId: string): void =>
  change((card) => card.credentialId === credentialId, { lastUsedAt: new Date().toISOString() })

/**
 * Writes nothing when no card is concerned. Otherwise the whole list is written anew from what
 * could be read, in the same order.
 */
function change(
  concerned: (card: BiometricStaffRecord) => boolean,
  patch: Partial<BiometricStaffRecord>,
): void {
  const cards = readBiometricStaff()
  if (!cards.some(concerned)) return
  writeBiometricStaff(cards.map((card) => (concerned(card) ? { ...card, ...patch } : card)))
}

/** A person has one card of each mode in a store: a new one takes the place of the old. */
export function saveBiometricStaff(card: BiometricStaffRecord): void {
  // Drops the card with the same credential, whoever it belonged to, besides the one that this
  // card replaces.
  const others = readBiometricStaff().filter(
    (known) =>
      known.credentialId !== card.credentialId &&
      !(
        known.userId === card.userId &&
        slugOf(known.tenantSlug) === slugOf(card.tenantSlug) &&
        known.mode === card.mode
      ),
  )
  // In front, so that it is the last to go when the limit cuts the list.
  writeBiometricStaff([card, ...others])
}

/** By the id of the credential, or by the service's id of the passkey. */
export function forgetBiometricStaff(id: string): void {
  const cards = readBiometricStaff()
  const kept = cards.filter((card) => card.credentialId !== id && card.passkeyId !== id)
  if (kept.length < cards.length) writeBiometricStaff(kept)
}
