/*
 * Asks for the second factor of a sign-in, and offers a passkey beside the code where one can
 * serve. Only the typed code is kept here; the running action and the error are read from the
 * shared signIn object, which also receives every outcome of the buttons.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react'
import type { MfaChallenge } from '#src/core/session-manager.ts'
import { Button } from '#src/ui/button.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { CredentialField } from './credential-field.tsx'
import { LoginErrorNotice } from './login-error-notice.tsx'
import { isolated } from './login-rules.ts'
import type { SignIn } from './use-sign-in.ts'

interface MfaStepProps {
  challenge: MfaChallenge
  /**
   * Goes along with the code or the passkey request; the notice shows challenge.maskedEmail
   * instead.
   */
  email: string
  signIn: SignIn
  /** Passkeys of this browser can be used. */
  webPasskeys: boolean
}

export function MfaStep({ challenge, email, signIn, webPasskeys }: MfaStepProps) {
  const { busy, error } = signIn
  const [code, setCode] = useState('')
  const field = useRef<HTMLInputElement>(null)
  // Both sides must agree: if methods lacks 'passkey', the hint in the notice and the second
  // button stay away even in a browser that could use one.
  const passkeyServes = webPasskeys && challenge.methods.includes('passkey')

  useEffect(() => field.current?.focus(), [])
  useEffect(() => {
    // Waits until busy is null again, then selects the refused code so that the next keystroke
    // replaces it.
    if (!busy && error?.focus === 'code') field.current?.select()
  }, [busy, error])

  return (
    <form
      noValidate
      data-testid="login-mfa-step"
      aria-busy={busy === 'login'}
      className="flex flex-col gap-5"
      onSubmit={(event: FormEvent) => {
        event.preventDefault()
        // Not awaited: the outcome comes back through signIn.busy and signIn.error.
        void signIn.withCode(code, email)
      }}
    >
      <Notice kind="info" title="التحقق الثنائي">
        <p>
          {challenge.maskedEmail
            ? `أدخل الرمز الحالي من تطبيق المصادقة على هاتفك لحساب ${isolated(challenge.maskedEmail)}.`
            : 'أدخل الرمز الحالي من تطبيق المصادقة على هاتفك.'}
          {passkeyServes && <span> أو استعمل مفتاح المرور من هذا الجهاز.</span>}
        </p>
      </Notice>
      {error && <LoginErrorNotice {...error} />}
      <CredentialField
        ref={field}
        label="رمز التحقق"
        icon="clock"
        name="code"
        inputMode="numeric"
        autoComplete="one-time-code"
        placeholder="000000"
        maxLength={8}
        value={code}
        onChange={(event) => setCode(event.target.value)}
        className="font-bold text-xl tracking-[0.35em]"
      />
      <div className="flex flex-col gap-2.5">
        <Button
          type="submit"
          variant="primary"
          data-testid="login-mfa-verify"
          loading={busy === 'login'}
          disabled={busy !== null}
          className="min-h-12 text-base"
        >
          تحقّق ودخول
        </Button>
        {passkeyServes && (
          <Button
            icon="key"
            loading={busy === 'passkey'}
            disabled={busy !== null}
            onClick={() => void signIn.withPasskey(email)}
            className="min-h-11"
          >
            {busy === 'passkey' ? 'بانتظار جهازك…' : 'الدخول بمفتاح المرور بدل الرمز'}
          </Button>
        )}
        <Button
          variant="ghost"
          disabled={busy !== null}
          onClick={() => {
            // The error has to go with the challenge, because the password form shows the same
            // signIn.error.
            signIn.dropChallenge()
            signIn.setError(null)
          }}
        >
          رجوع إلى كلمة المرور
        </Button>
      </div>
    </form>
  )
}
