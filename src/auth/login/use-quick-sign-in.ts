/*
 * Gathers what the login page can offer beside the password: staff cards stored for the store,
 * passkeys, and outside providers. Cards are read at once from the device, while the service's
 * options and the fingerprint status arrive later and replace the first guess.
 */
import { useCallback, useEffect, useState } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import type { BiometricStaffRecord } from '#src/core/session-manager.ts'
import {
  type BiometricStatus,
  biometricStatus,
  hasNativeBiometricBridge,
  hasWebAuthn,
} from '../biometric-bridge.ts'
import { hiddenBiometricStaff, visibleBiometricStaff } from '../biometric-staff.ts'
import { loadSignInOptions, type SignInOptions, werePasskeysOn } from './sign-in-options.ts'

type StaffCards = { visible: BiometricStaffRecord[]; hidden: BiometricStaffRecord[] }

export type QuickSignIn = StaffCards & {
  /** Passkeys of the browser can be used. */
  webPasskeys: boolean
  /** These, or the fingerprint keys of a native shell. */
  available: boolean
  /**
   * Null until the native bridge has answered, and for good where there is no bridge.
   */
  deviceStatus: BiometricStatus | null
  readCards(): void
}

const readCardsOf = (slug: string): StaffCards => ({
  visible: visibleBiometricStaff(slug),
  hidden: hiddenBiometricStaff(slug),
})

/** What the platform and this device offer besides the password. */
export function useSignInOptions(
  api: ApiClient,
  slug: string,
): { quick: QuickSignIn; providers: Pick<SignInOptions, 'google' | 'microsoft'> } {
  const [cards, setCards] = useState(() => readCardsOf(slug))
  const [options, setOptions] = useState<SignInOptions | null>(null)
  const [deviceStatus, setDeviceStatus] = useState<BiometricStatus | null>(null)
  const native = hasNativeBiometricBridge()
  const hasCards = cards.visible.length + cards.hidden.length > 0

  const readCards = useCallback(() => setCards(readCardsOf(slug)), [slug])
  // Another slug makes a new `readCards`, which runs this again, so the cards of the former store
  // do not linger.
  useEffect(readCards, [readCards])

  useEffect(() => {
    // Cleared on cleanup, so an answer that comes after unmounting or for a former `api` is
    // dropped.
    let open = true
    void loadSignInOptions(api).then((answer) => {
      if (open && answer) setOptions(answer)
    })
    if (hasNativeBiometricBridge()) {
      void biometricStatus().then((status) => {
        if (open) setDeviceStatus(status)
      })
    }
    return () => {
      open = false
    }
  }, [api])

  useEffect(() => {
    // Fetched ahead: a card is touched most often just when the line is cut.
    if (hasCards) import('../biometric-sign-in.ts').catch(() => undefined) // The touch itself tries again.
  }, [hasCards])

  // The service's answer wins, even a no. Before it comes, one stored card is enough for a yes; an
  // answer with `passkeys` false then turns that into a no.
  const on = options?.passkeys ?? (werePasskeysOn() || hasCards)
  const webPasskeys = on && !native && hasWebAuthn()
  return {
    quick: { ...cards, webPasskeys, available: webPasskeys || (native && on), deviceStatus, readCards },
    providers: { google: options?.google ?? false, microsoft: options?.microsoft ?? false },
  }
}
