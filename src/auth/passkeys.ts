import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { validateRows } from '#src/core/rows.ts'
import { type Session, sessionDisplayName, sessionEmail, sessionRole } from '#src/core/session.ts'
import { scheduleVaultSave } from '#src/offline/recovery-vault.ts'
import { biometricStatus, hasNativeBiometricBridge, hasWebAuthn } from './biometric-bridge.ts'
import { enrollBiometric } from './biometric-enrolment.ts'
import { forgetBiometricStaff, saveBiometricStaff } from './biometric-staff.ts'
import { type AskPassword, callProven } from './call-proven.ts'
import { readAnswer } from './read-answer.ts'
import { type CreationOptionsJson, createCredential } from './webauthn.ts'

/** A key that a person signs in with in place of the password: a passkey, or the fingerprint key of a native shell. */
export type Passkey = {
  id: string
  credentialId: string | null
  name: string
  createdAt: string | null
  lastUsedAt: string | null
  deviceType: string | null
  backedUp: boolean
}

const text = z.string().nullish()

export const passkeyRow = z.object({
  id: z.string(),
  credential_id: text,
  name: text,
  created_at: text,
  last_used_at: text,
  device_type: text,
  backed_up: z.boolean().nullish(),
})

export const toPasskey = (row: z.infer<typeof passkeyRow>): Passkey => ({
  id: row.id,
  credentialId: row.credential_id ?? null,
  name: row.name?.trim() || 'مفتاح مرور',
  createdAt: row.created_at ?? null,
  lastUsedAt: row.last_used_at ?? null,
  deviceType: row.device_type ?? null,
  backedUp: row.backed_up === true,
})

export const isPasskeySupported = (): boolean => hasNativeBiometricBridge() || hasWebAuthn()

/** Whether the platform offers passkeys at present; no when it cannot be asked. */
export async function passkeysEnabled(api: ApiClient): Promise<boolean> {
  const answer = (await api.auth('/settings', undefined, { method: 'GET' }).catch(() => null)) as {
    vantu?: { passkeys?: unknown } | null
  } | null
  return answer?.vantu?.passkeys === true
}

/** Whether this device itself can read a fingerprint, a face or its own PIN; no when it cannot be asked. */
export async function platformAuthenticatorAvailable(): Promise<boolean> {
  if (hasNativeBiometricBridge()) {
    const { supported, enrolled } = await biometricStatus()
    return supported && enrolled
  }
  if (!isPasskeySupported()) return false
  return PublicKeyCredential.isUserVerifyingPlatformAuthenticatorAvailable().catch(() => false)
}

/** The person's own keys, the newest first. One that can't be read is left out. */
export async function listPasskeys(api: ApiClient, jwt: string): Promise<Passkey[]> {
  const answer = await api.auth('/passkeys', undefined, { jwt, method: 'GET' })
  return validateRows(passkeyRow, Array.isArray(answer) ? answer : []).map(toPasskey)
}

/** The service first: while it keeps the key, the card on this device's login screen still works. */
export async function deletePasskey(api: ApiClient, jwt: string, id: string): Promise<void> {
  await api.auth(`/passkeys/${encodeURIComponent(id)}`, undefined, { jwt, method: 'DELETE' })
  forgetBiometricStaff(id)
  scheduleVaultSave()
}

const creationAnswer = z.object({
  options: z.custom<CreationOptionsJson>(
    (value) => typeof (value as { challenge?: unknown } | null)?.challenge === 'string',
  ),
  challenge_id: z.string(),
})

/**
 * Gives the signed-in person a key on this device and a card on its login screen. Callers that run before the
 * application store knows the new session pass session and store themselves. Some minutes after the sign-in the service
 * wants the password first: `askPassword` asks for it.
 */
export async function registerPasskey(
  api: ApiClient,
  jwt: string,
  name?: string | null,
  options: { session?: Session | null; tenantSlug?: string | null; askPassword?: AskPassword } = {},
): Promise<Passkey> {
  if (!isPasskeySupported()) {
    throw new ApiError('هذا الجهاز لا يدعم مفاتيح المرور أو البصمة', 400, 'unsupported')
  }
  const { askPassword } = options
  const state = useAppStore.getState()
  const session = options.session ?? state.session
  const tenantSlug = (options.tenantSlug ?? state.tenant?.slug ?? '').trim()
  if (hasNativeBiometricBridge() && session && tenantSlug) {
    const key = await enrollBiometric({ api, session, tenantSlug, askPassword })
    scheduleVaultSave()
    return { ...key, lastUsedAt: key.createdAt, deviceType: 'native_biometric', backedUp: false }
  }

  const start = () => api.auth('/passkeys/register/options', {}, { jwt })
  const asked = readAnswer(creationAnswer, await callProven(start, askPassword))
  const credential = await createCredential(asked.options).catch((failure) => {
    throw webAuthnError(failure)
  })
  if (!credential) throw new ApiError('لم يُنشأ مفتاح', 400, 'cancelled')
  const keyName = name?.trim() || (session ? `${sessionDisplayName(session)} — مفتاح مرور` : '')
  const answer = await api.auth(
    '/passkeys/register/verify',
    {
      challenge_id: asked.challenge_id,
      response: credential.json,
      ...(keyName && { name: keyName }),
    },
    { jwt },
  )
  const passkey = toPasskey(readAnswer(passkeyRow, answer))
  if (session && tenantSlug) {
    const now = new Date().toISOString()
    saveBiometricStaff({
      credentialId: passkey.credentialId || credential.id,
      passkeyId: passkey.id,
      userId: session.user.id,
      email: sessionEmail(session),
      displayName: sessionDisplayName(session),
      role: sessionRole(session),
      tenantSlug,
      mode: 'webauthn',
      enrolledAt: passkey.createdAt ?? now,
      lastUsedAt: now,
    })
    scheduleVaultSave()
  }
  return passkey
}

const creationMessages: Record<string, string> = {
  NotAllowedError: 'أُلغيت العملية أو انتهت مهلتها — حاول مرة أخرى',
  InvalidStateError: 'هذا الجهاز مسجَّل مسبقاً لحسابك',
  SecurityError: 'المتصفح رفض العملية لهذا النطاق — افتح المتجر عبر HTTPS',
  NotSupportedError: 'هذا الجهاز لا يدعم إنشاء مفتاح مرور',
}

/** What the platform's refusal to make a passkey means to the user. */
export function webAuthnError(failure: unknown): ApiError {
  const name = failure instanceof Error ? failure.name : ''
  return new ApiError(creationMessages[name] ?? 'تعذّر إضافة المفتاح', 400, name || 'webauthn')
}
