import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { desktopBridge } from '#src/core/native-shell.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { useRuntime } from '#src/core/runtime.tsx'
import { isRememberMeOn, type Session, saveLastEmail, setRememberMe } from '#src/core/session.ts'
import type { BiometricStaffRecord, LoginErrorInfo, MfaChallenge } from '#src/core/session-manager.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { toast } from '#src/ui/toast.tsx'
import {
  type ExternalProvider,
  type OAuthResult,
  parseOAuthDeepLink,
  startOAuthSignIn,
} from '../external-sign-in.ts'
import { saveOfflineVerifier } from '../offline-password.ts'
import { loginErrorInfo, MfaRequiredError, oauthErrorInfo } from '../sign-in-errors.ts'

export type BusyAction = 'login' | 'passkey' | 'biometric_staff' | ExternalProvider

export type SignIn = ReturnType<typeof useSignIn>

/** Set while a sign-in with Google or Microsoft is on its way that is to end with a fingerprint key. */
const pendingEnrolment = 'vantu_pending_bio_enroll'

function takePendingEnrolment(): boolean {
  const pending = readStoredText(pendingEnrolment, 'session') === '1'
  writeStoredText(pendingEnrolment, null, 'session')
  return pending
}

/** Every way of signing in to this store, one at a time, and what to tell the user about it. */
export function useSignIn(tenant: TenantInfo, portalOrigin: string, onLoggedIn: () => Promise<void>) {
  const { api, auth } = useRuntime()
  const [busy, setBusy] = useState<BusyAction | null>(null)
  const [busyCard, setBusyCard] = useState<string | null>(null)
  const [error, setError] = useState<LoginErrorInfo | null>(null)
  const [challenge, setChallenge] = useState<MfaChallenge | null>(null)
  const [enrolling, setEnrolling] = useState(false)
  const [remember, setRemember] = useState(isRememberMeOn)
  const passwordBeforeCode = useRef('')
  const external = useRef<AbortController | null>(null)

  // What a link at start, or the check of the store's membership, has left for whichever login screen is there.
  useLayoutEffect(() => {
    if (auth.pendingError) setError(auth.pendingError)
    if (auth.pendingMfa) setChallenge(auth.pendingMfa)
    auth.pendingError = null
    auth.pendingMfa = null
  })

  useEffect(() => () => external.current?.abort(), [])

  async function attempt(
    action: BusyAction,
    work: () => Promise<void>,
    {
      fallback,
      password = '',
      enrol = false,
    }: { fallback?: string; password?: string; enrol?: boolean } = {},
  ): Promise<void> {
    if (busy) return
    setBusy(action)
    setError(null)
    setRememberMe(remember)
    try {
      await work()
    } catch (failure) {
      if (failure instanceof MfaRequiredError) {
        passwordBeforeCode.current = password
        if (enrol) setEnrolling(true)
        setChallenge(failure.challenge)
      } else {
        const info = loginErrorInfo(failure, fallback)
        if (info.kind === 'mfa_expired') dropChallenge()
        setError(info)
      }
    } finally {
      setBusy(null)
    }
  }

  function dropChallenge() {
    passwordBeforeCode.current = ''
    setChallenge(null)
  }

  /** From here on the application shows its loading screen: only toasts reach the user. */
  async function complete(session: Session, { enrol = false, password = '' } = {}): Promise<void> {
    if (!auth.belongsTo(session, tenant)) {
      auth.pendingError = {
        kind: 'not_member',
        message: `هذا الحساب ليس من مستخدمي متجر «${tenant.name}» — ادخل بحساب موظف في هذا المتجر`,
        focus: 'email',
      }
      await auth.signOut(false)
      return
    }
    if (!remember) saveLastEmail()
    if (password) void saveOfflineVerifier(session.user.id, password)
    if (enrol) await linkKey(session)
    await onLoggedIn().catch((failure) => {
      // As after a restart: the application opens with what the device knows of the store.
      console.warn('The store could not be loaded after the sign-in', failure)
      useAppStore.getState().setBootstrapped(true)
    })
  }

  async function linkKey(session: Session): Promise<void> {
    try {
      const { registerPasskey } = await import('../passkeys.ts')
      await registerPasskey(api, session.accessToken, null, { session, tenantSlug: tenant.slug })
      setEnrolling(false)
      toast.success('تم تسجيل بصمتك بنجاح — يمكنك الدخول بلمسة واحدة من المرة القادمة')
    } catch (failure) {
      console.warn('The fingerprint was not linked', failure)
      toast.warning('تم تسجيل دخولك — لم يكتمل ربط البصمة، يمكنك تفعيلها من الشريط العلوي أو الأمان')
    }
  }

  async function completeExternal({ ticket, error: code }: OAuthResult, enrol: boolean): Promise<void> {
    if (code) setError(oauthErrorInfo(code))
    else if (ticket) await complete(await auth.exchangeOAuthTicket(ticket), { enrol })
  }

  const withPassword = (email: string, password: string, enrol = enrolling) =>
    attempt('login', async () => complete(await auth.signIn(email, password), { enrol }), { password, enrol })

  async function withCode(code: string, email: string): Promise<void> {
    const digits = normalizeDigits(code).replace(/\D/g, '')
    if (!challenge || busy) return
    if (digits.length < 6) {
      setError({ kind: 'mfa_code', message: 'أدخل رمز التحقق المكوّن من 6 أرقام', focus: 'code' })
      return
    }
    const check = async () => {
      const session = await auth.verifyMfa(challenge, digits, email)
      const password = passwordBeforeCode.current
      passwordBeforeCode.current = ''
      await complete(session, { enrol: enrolling, password })
    }
    await attempt('login', check, {
      fallback: 'تعذّر التحقق من الرمز',
      password: passwordBeforeCode.current,
    })
  }

  function renewHandle(): AbortController {
    external.current = new AbortController()
    return external.current
  }

  const withProvider = (provider: ExternalProvider) =>
    attempt(
      provider,
      async () => {
        external.current?.abort()
        const { signal } = renewHandle()
        if (enrolling) writeStoredText(pendingEnrolment, '1', 'session')
        const outcome = await startOAuthSignIn({
          provider,
          tenantSlug: tenant.slug,
          portalOrigin,
          api,
          signal,
        })
        if (outcome === 'redirecting') return
        writeStoredText(pendingEnrolment, null, 'session')
        await completeExternal(outcome, enrolling)
      },
      { fallback: 'تعذّر إتمام تسجيل الدخول الخارجي' },
    )

  function cancelExternal() {
    external.current?.abort()
    setBusy(null)
  }

  const withPasskey = (email: string) =>
    attempt('passkey', async () => complete(await auth.signInWithPasskey(email.trim() || undefined)), {
      fallback: 'تعذّر الدخول بمفتاح المرور',
    })

  async function withCard(card: BiometricStaffRecord): Promise<void> {
    if (busy) return
    setBusyCard(card.credentialId)
    await attempt('biometric_staff', async () => complete(await auth.signInWithBiometricStaff(card)), {
      fallback: 'تعذّر الدخول بالبصمة — حاول مجدداً أو ادخل بكلمة المرور',
    })
    setBusyCard(null)
  }

  // The desktop shell may have been started by the very link that ends an outside sign-in.
  const resumeExternal = useEffectEvent((outcome: OAuthResult) => {
    const work = () => completeExternal(outcome, takePendingEnrolment())
    void attempt('google', work, { fallback: 'تعذّر إتمام الدخول الخارجي' })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again for each store
  useEffect(() => {
    desktopBridge()
      ?.consumePendingOAuth?.()
      .then(
        (pending) => {
          const address = typeof pending === 'string' ? pending : pending?.url
          const outcome = address ? parseOAuthDeepLink(address) : null
          if (outcome) resumeExternal(outcome)
        },
        (failure) => console.warn('The desktop shell did not say whether a sign-in waits', failure),
      )
  }, [tenant.slug])

  return {
    busy,
    busyCard,
    error,
    setError,
    challenge,
    dropChallenge,
    enrolling,
    setEnrolling,
    remember,
    setRemember,
    withPassword,
    withCode,
    withProvider,
    cancelExternal,
    withPasskey,
    withCard,
  }
}
