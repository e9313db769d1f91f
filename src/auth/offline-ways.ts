import { useAppStore } from '#src/core/app-store.ts'
import type { BiometricStaffRecord } from '#src/core/session-manager.ts'
import { hasNativeBiometricBridge } from './biometric-bridge.ts'
import { isOfflineBiometricOn } from './biometric-staff.ts'
import { hasOfflineVerifier } from './offline-password.ts'
import { readStaffVault } from './staff-vault.ts'

/** Whom this device lets into the store by itself. Over plain HTTP, where a browser has no cryptography, nobody. */
function knownHere() {
  const slug = useAppStore.getState().tenant?.slug.toLowerCase()
  return crypto.subtle ? readStaffVault().filter((entry) => !slug || entry.tenantSlug === slug) : []
}

/** Somebody can sign in with their password while there is no line. */
export const isPasswordEnough = (): boolean => knownHere().some(({ userId }) => hasOfflineVerifier(userId))

/** The cards whose touch is enough while there is no line. A passkey of the browser proves nothing without the service. */
export function cardsWithoutLine(cards: readonly BiometricStaffRecord[]): BiometricStaffRecord[] {
  if (!hasNativeBiometricBridge() || !isOfflineBiometricOn()) return []
  const known = new Set(knownHere().map(({ userId }) => userId))
  return cards.filter(
    ({ mode, publicKeySpki, userId }) => mode === 'native_biometric' && publicKeySpki && known.has(userId),
  )
}
