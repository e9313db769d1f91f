import { type ComponentType, useEffect, useState } from 'react'
import { hasNativeBiometricBridge, hasWebAuthn } from '#src/auth/biometric-bridge.ts'
import { visibleBiometricStaff } from '#src/auth/biometric-staff.ts'
import { isSupportPreview } from '#src/auth/support-preview.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { BiometricInvitationProps } from './biometric-invitation.tsx'

const dismissedKey = (userId: string) => `vantu_bio_prompt_dismissed_${userId}`

const hasCard = (userId: string, slug: string) =>
  visibleBiometricStaff(slug).some((card) => card.userId === userId)

/** Offers sign-in by fingerprint to whoever could have it on this device and has not said "later". */
export function BiometricEnrollBanner() {
  const api = useApi()
  const session = useAppStore((state) => state.session)
  const slug = useAppStore((state) => state.tenant?.slug)
  const [Invitation, setInvitation] = useState<ComponentType<BiometricInvitationProps> | null>(null)

  // The session is another with each renewed token: the page below must not jump with it.
  const userId = isSupportPreview(session) ? undefined : session?.user.id
  useEffect(() => {
    setInvitation(null)
    if (!userId || !slug || hasCard(userId, slug)) return
    if (readStoredText(dismissedKey(userId)) === '1' || !(hasNativeBiometricBridge() || hasWebAuthn())) return
    let current = true
    const decide = async () => {
      const { BiometricInvitation, passkeysEnabled } = await import('./biometric-invitation.tsx')
      const enabled = await passkeysEnabled(api)
      if (current && enabled && !hasCard(userId, slug)) setInvitation(() => BiometricInvitation)
    }
    decide().catch(() => undefined) // Without the file there is nothing to offer.
    return () => {
      current = false
    }
  }, [api, userId, slug])

  if (!Invitation || !session) return null
  return (
    <Invitation
      accessToken={session.accessToken}
      onDone={() => setInvitation(null)}
      onLater={() => {
        writeStoredText(dismissedKey(session.user.id), '1')
        setInvitation(null)
      }}
    />
  )
}
