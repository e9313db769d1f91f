/*
 * Enrols a staff member's fingerprint on this device, from the key to the card on the login
 * screen. The device is checked first, then the shell makes the key pair, the server registers the
 * public half, and only then are the card saved and the vault sealed. Each step needs the result
 * of the one before, and a failure ends the enrolment there. Nothing is stored for the login
 * screen until the server's answer has been read.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { collectDeviceSignals, describeDevice } from '#src/core/device.ts'
import { newId } from '#src/core/new-id.ts'
import { type Session, sessionDisplayName, sessionEmail, sessionRole } from '#src/core/session.ts'
import {
  biometricBridge,
  biometricCancelled,
  biometricStaffName,
  biometricStatus,
} from './biometric-bridge.ts'
import { saveBiometricStaff } from './biometric-staff.ts'
import { type AskPassword, callProven } from './call-proven.ts'
import { readAnswer } from './read-answer.ts'
import { sealStaffVault } from './staff-vault.ts'

export type EnrolledKey = { id: string; credentialId: string; name: string; createdAt: string }

const optionalText = z.string().nullish()

/**
 * Only the id is indispensable. The other fields may be missing or null, and the values already
 * known here take their place.
 */
const registered = z.object({
  id: z.string().min(1),
  credential_id: optionalText,
  name: optionalText,
  created_at: optionalText,
})

/** Makes a fingerprint key for the staff member in the native shell, and their card for the login screen. */
export async function enrollBiometric(input: {
  api: ApiClient
  session: Session
  tenantSlug: string
  askPassword?: AskPassword
}): Promise<EnrolledKey> {
  const { api, session, tenantSlug, askPassword } = input
  const native = biometricBridge()
  if (!native?.bridge.biometricEnroll) {
    throw new ApiError('جسر البصمة الأصلي غير متوفر على هذا الجهاز', 400, 'unsupported')
  }
  // Asked before the key is made, so that people learn what is missing on the device without a
  // prompt that can't succeed.
  const { supported, enrolled } = await biometricStatus()
  if (!supported) {
    throw new ApiError('هذا الجهاز لا يحتوي على مستشعر بصمة أو مصادقة بيومترية مدعومة', 400, 'no_hardware')
  }
  if (!enrolled) {
    throw new ApiError(
      native.platform === 'windows'
        ? 'خدمة Windows Hello غير مفعّلة بعد — فعّل البصمة أو رمز PIN من إعدادات ويندوز ثم أعد المحاولة'
        : 'لم يتم تسجيل بصمة إصبع أو قفل شاشة على هذا الهاتف بعد — أضف بصمتك من إعدادات الجهاز أولاً',
      400,
      'not_enrolled',
    )
  }

  const displayName = sessionDisplayName(session)
  const role = sessionRole(session)
  // The id is chosen here and handed to the shell, and the key must exist before registration
  // because its public half is part of the request.
  const made = await native.bridge
    .biometricEnroll({
      credentialId: newBiometricCredentialId(),
      staffName: biometricStaffName(displayName, role),
    })
    .catch((failure) => {
      // Covers the shell's prompt alone; errors from the registration further down keep their own
      // code.
      throw biometricCancelled(failure, 'تم إلغاء قراءة البصمة')
    })

  const signals = collectDeviceSignals()
  const device = signals ? describeDevice(signals).label : 'جهاز'
  // The key's name joins person and device, to tell several keys apart, and is cut to 80
  // characters.
  const name = `${displayName} — ${device}`.slice(0, 80)
  const sent = { credential_id: made.credentialId, public_key_spki: made.publicKeySpki, name }
  const answer = await callProven(
    () => api.auth('/biometric/register', sent, { jwt: session.accessToken }),
    askPassword,
  )
  const key = readAnswer(registered, answer)

  const now = new Date().toISOString()
  // With || an empty string is passed over like a missing value: the server's id comes first, then
  // the one the shell returned.
  const credentialId = key.credential_id || made.credentialId || ''
  const createdAt = key.created_at || now
  // The card holds the server's id for the key as well as the credential id, and the public key
  // but no private one.
  saveBiometricStaff({
    credentialId,
    passkeyId: key.id,
    publicKeySpki: made.publicKeySpki,
    hiddenOnLogin: false,
    userId: session.user.id,
    email: sessionEmail(session),
    displayName,
    role,
    tenantSlug,
    mode: 'native_biometric',
    enrolledAt: createdAt,
    lastUsedAt: now,
  })
  // Awaited, so that the new card already works when the line is cut right after.
  await sealStaffVault(session, tenantSlug)
  return { id: key.id, credentialId, name: key.name || name, createdAt }
}

/**
 * Hyphens are taken out of the new id, so one like "ab-12" would become "bio_ab12".
 */
export const newBiometricCredentialId = (): string => `bio_${newId().replaceAll('-', '')}`
