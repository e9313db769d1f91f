import { z } from 'zod'
import { ApiError } from '#src/core/api-error.ts'
import type { Session } from '#src/core/session.ts'
import type { BiometricStaffRecord } from '#src/core/session-manager.ts'
import { randomBase64Url } from './base64.ts'
import { biometricStaffName, nativeBiometricSign } from './biometric-bridge.ts'
import { verifyBiometricSignature } from './biometric-signature.ts'
import { isOfflineBiometricOn } from './biometric-staff.ts'
import { keyToTouch, type PostingKey } from './posting-key.ts'
import { readAnswer } from './read-answer.ts'
import type { SignInCall } from './sign-in-call.ts'
import { openStaffVaultForUser } from './staff-vault.ts'

/** What a touch opens when the service can't be reached: the session of the vault, and a key that the touch has signed. */
export type OpenedByTouch = { offline: Session; key: PostingKey | null }

/** The key comes along with an answer too: the line may go before the service has heard of one. */
export type BiometricOutcome = { answer: unknown; key: PostingKey | null } | OpenedByTouch

const loginOptions = z.object({ challenge: z.string().min(1), challenge_id: z.string().min(1) })

/** Signs in with the native key of the card: against the service, and on this device when there is no line. */
export async function biometricSignIn(
  call: SignInCall,
  card: BiometricStaffRecord,
  slug: string | null,
): Promise<BiometricOutcome> {
  if (globalThis.navigator?.onLine === false) return biometricSignInOffline(card, slug)
  const { credentialId: credential_id } = card
  const known = await openStaffVaultForUser(card.tenantSlug || slug, card.userId)
  const newKey = known && (await keyToTouch(known))
  let options: z.infer<typeof loginOptions>
  try {
    const asked = { credential_id, ...(newKey && { posting_key: newKey.mark }) }
    options = readAnswer(loginOptions, await call('/biometric/login/options', asked))
  } catch (failure) {
    if (!isUnreachable(failure)) throw failure
    return biometricSignInOffline(card, slug)
  }

  const { challenge, challenge_id } = options
  const signature = await sign(card, challenge)
  const key = newKey?.touched({ credential_id, challenge, signature }) ?? null
  try {
    const body = { challenge_id, credential_id, signature }
    return { answer: await call('/biometric/login/verify', body, { withDevice: true }), key }
  } catch (failure) {
    // The person has touched the sensor already: the line's loss in between should not ask for it again.
    if (!isUnreachable(failure) || !isOfflineBiometricOn()) throw failure
    if (!known || !(await hasSigned(card, challenge, signature))) throw failure
    return { offline: known, key }
  }
}

const isUnreachable = (failure: unknown) => failure instanceof ApiError && failure.isNetwork

export async function biometricSignInOffline(
  card: BiometricStaffRecord,
  slug: string | null,
): Promise<OpenedByTouch> {
  if (!isOfflineBiometricOn()) {
    throw new ApiError(
      'الدخول بالبصمة بدون إنترنت متوقف حالياً بقرار إدارة المنصة — ادخل بكلمة المرور المحفوظة أو اتصل بالإنترنت',
      403,
      'offline_biometric_disabled',
    )
  }
  if (card.mode !== 'native_biometric' || !card.publicKeySpki) {
    throw new ApiError(
      'الدخول بالبصمة دون إنترنت يتطلب بصمة الجهاز المفعّلة لهذا الموظف — أو ادخل بكلمة المرور المحفوظة على الجهاز',
      null,
      'offline',
    )
  }
  const session = await openStaffVaultForUser(card.tenantSlug || slug, card.userId)
  if (!session) {
    throw new ApiError(
      'يلزم دخول هذا الموظف بالاتصال مرة واحدة على الأقل لتجهيز خزنته المحلية للعمل بلا إنترنت',
      null,
      'offline',
    )
  }
  const newKey = await keyToTouch(session)
  // As new each time as the key is.
  const challenge = newKey?.mark ?? newOfflineChallenge()
  const signature = await sign(card, challenge)
  if (!(await hasSigned(card, challenge, signature))) {
    throw new ApiError('فشل التحقق التشفيري من البصمة على هذا الجهاز', 401, 'biometric_invalid')
  }
  const touch = { credential_id: card.credentialId, challenge, signature }
  return { offline: session, key: newKey?.touched(touch) ?? null }
}

export const newOfflineChallenge = (): string => randomBase64Url(32)

const sign = ({ credentialId, displayName, role }: BiometricStaffRecord, challenge: string) =>
  nativeBiometricSign({ credentialId, challenge, staffName: biometricStaffName(displayName, role) })

const hasSigned = (
  { credentialId, publicKeySpki = '' }: BiometricStaffRecord,
  challenge: string,
  signature: string,
) => verifyBiometricSignature({ publicKeySpki, credentialId, challenge, signature })
