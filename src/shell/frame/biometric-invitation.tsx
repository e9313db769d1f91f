/*
 * Shows the invitation to sign in by fingerprint and carries out the enrolment when it is
 * accepted. Registration may ask for the password through the proof dialog, which is drawn inside
 * the banner. The parent decides what follows success or postponement through the two callbacks.
 */
import { useState } from 'react'
import { passkeysEnabled, registerPasskey } from '#src/auth/passkeys.ts'
import { usePasswordProof } from '#src/auth/password-proof.tsx'
import { useApi } from '#src/core/runtime.tsx'
import { Button } from '#src/ui/button.tsx'
import { toast } from '#src/ui/toast.tsx'
import { Banner } from './banner.tsx'

/**
 * Passed on so that the prompt gets this check and the component from one dynamic import.
 */
export { passkeysEnabled }

export interface BiometricInvitationProps {
  accessToken: string
  onDone: () => void
  onLater: () => void
}

export function BiometricInvitation({ accessToken, onDone, onLater }: BiometricInvitationProps) {
  const api = useApi()
  const [busy, setBusy] = useState(false)
  // askPassword and proofDialog belong together: the dialog has to be rendered for the question to
  // be seen.
  const { askPassword, proofDialog } = usePasswordProof()

  const enrol = async () => {
    setBusy(true)
    try {
      await registerPasskey(api, accessToken, null, { askPassword })
      toast.success('تم تفعيل الدخول السريع بالبصمة لحسابك بنجاح')
      onDone()
    } catch (failure) {
      toast.warning(
        (failure instanceof Error && failure.message) ||
          'لم يكتمل تفعيل البصمة — يمكنك المحاولة من صفحة الأمان',
      )
      // Only a failure frees the buttons for another try. After success they stay busy until the
      // parent removes the banner.
      setBusy(false)
    }
  }

  return (
    <Banner
      tone="primary"
      icon="fingerprint"
      data-testid="shell-biometric-enroll-banner"
      actions={
        <>
          <Button
            size="sm"
            loading={busy}
            data-testid="shell-biometric-enroll-btn"
            onClick={() => void enrol()}
          >
            {busy ? 'بانتظار جهازك…' : 'تفعيل البصمة الآن'}
          </Button>
          <Button
            size="sm"
            variant="ghost"
            disabled={busy}
            data-testid="shell-biometric-dismiss-btn"
            onClick={onLater}
          >
            لاحقاً
          </Button>
        </>
      }
    >
      <p>فعّل الدخول السريع بالبصمة لحسابك على هذا الجهاز للدخول بلمسة واحدة بلا كلمة مرور.</p>
      {proofDialog}
    </Banner>
  )
}
