/*
 * Finds out which biometric means the device has and wraps the calls to the native shell. The
 * other functions reach the shell through biometricBridge, looking it up afresh each time, so no
 * bridge is kept between calls. Status checks fall back to WebAuthn, whereas signing, unlocking
 * and opening the settings work with a native bridge alone. Signing reports trouble as an
 * ApiError, while opening the settings answers false.
 */
import { ApiError } from '#src/core/api-error.ts'
import { type BiometricCalls, desktopBridge, nativeHardware } from '#src/core/native-shell.ts'
import { failureMessage } from './failure-message.ts'

type BiometricBridge = { platform: 'android' | 'windows'; bridge: BiometricCalls }

/** The native shell's fingerprint sensor or Windows Hello; null in a browser and in shells without it. */
export function biometricBridge(): BiometricBridge | null {
  // A shell counts only if it has biometricEnroll, and Android's is looked for first.
  const android = nativeHardware()
  if (android?.biometricEnroll) return { platform: 'android', bridge: android }
  const windows = desktopBridge()
  return windows?.biometricEnroll ? { platform: 'windows', bridge: windows } : null
}

export const hasNativeBiometricBridge = (): boolean => biometricBridge() !== null

/** True where the browser itself can keep and use passkeys. */
export const hasWebAuthn = (): boolean =>
  typeof globalThis.PublicKeyCredential === 'function' &&
  typeof globalThis.navigator?.credentials?.create === 'function'

export type BiometricStatus = {
  supported: boolean
  enrolled: boolean
  mode: 'native_biometric' | 'webauthn' | null
  platform: 'android' | 'windows' | 'web' | 'none'
  reason: 'ready' | 'not_enrolled' | 'no_hardware' | 'unsupported'
}

export async function biometricStatus(): Promise<BiometricStatus> {
  const native = biometricBridge()
  // A bridge that can't report its status is passed over here, and the answer then depends on
  // WebAuthn.
  if (native?.bridge.biometricStatus) {
    const { platform } = native
    // A rejected query is treated like missing hardware, so callers get a status instead of an
    // exception. Fields the shell leaves out count as false.
    const { available = false, enrolled = false } = await native.bridge.biometricStatus().catch(() => ({
      available: false,
      enrolled: false,
    }))
    if (!available) return { supported: false, enrolled: false, mode: null, platform, reason: 'no_hardware' }
    const reason = enrolled ? 'ready' : 'not_enrolled'
    return { supported: true, enrolled, mode: 'native_biometric', platform, reason }
  }
  // Only the presence of the browser's API is tested, so enrolled doesn't tell whether a passkey
  // exists.
  if (hasWebAuthn()) {
    return { supported: true, enrolled: true, mode: 'webauthn', platform: 'web', reason: 'ready' }
  }
  return { supported: false, enrolled: false, mode: null, platform: 'none', reason: 'unsupported' }
}

const biometricRoleLabels: Record<string, string> = {
  owner: 'مالك المتجر',
  admin: 'مدير',
  manager: 'مدير فرع',
  accountant: 'محاسب',
  cashier: 'كاشير',
  warehouse: 'أمين مستودع',
}

/** How the system's own prompt names the person. */
export function biometricStaffName(displayName: string, role: string): string {
  // Checking for an own key keeps a role such as "constructor" from finding something inherited
  // from Object. Roles without a label get the general word for an employee.
  const label = Object.hasOwn(biometricRoleLabels, role) ? biometricRoleLabels[role] : 'موظف'
  return `${displayName} (${label})`
}

/** Has the card's key sign the challenge, after the person has confirmed. */
export async function nativeBiometricSign(input: {
  credentialId: string
  challenge: string
  staffName: string
}): Promise<string> {
  const bridge = biometricBridge()?.bridge
  // Thrown outside the try, so a missing bridge keeps its code 'unsupported'. Whatever fails
  // inside, an empty signature included, comes out as 'biometric_cancelled'.
  if (!bridge?.biometricSign) throw new ApiError('جسر البصمة الأصلي غير متوفر', 400, 'unsupported')
  try {
    const { signature } = await bridge.biometricSign(input)
    if (!signature) throw new Error('لم يُنتج مستشعر البصمة توقيعاً صالحاً')
    return signature
  } catch (failure) {
    throw biometricCancelled(failure, 'أُلغيت عملية التحقق من البصمة')
  }
}

export const biometricCancelled = (failure: unknown, otherwise: string): ApiError =>
  new ApiError(failureMessage(failure, otherwise), 400, 'biometric_cancelled')

/** Only asks for a confirmation; no key is used. A failure of the shell reaches the caller. */
export async function biometricUnlock(staffName: string): Promise<boolean> {
  const bridge = biometricBridge()?.bridge
  // Anything but a literal true counts as not confirmed, and so does a shell without this call.
  return bridge?.biometricUnlock ? (await bridge.biometricUnlock({ staffName })).ok === true : false
}

export async function openDeviceBiometricSettings(): Promise<boolean> {
  const bridge = biometricBridge()?.bridge
  // False covers both a shell that can't open the settings and an attempt that was rejected, so
  // callers can offer the same way out for either.
  if (!bridge?.openBiometricSettings) return false
  return bridge.openBiometricSettings().then(
    () => true,
    () => false,
  )
}
