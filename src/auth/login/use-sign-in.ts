/*
 * Runs each kind of sign-in through `attempt`, which holds the busy state and turns failures into
 * either an error or a second-factor challenge. A session that comes out goes to `complete`, which
 * checks that it belongs to this store, links a fingerprint key if asked, and hands over to
 * `onLoggedIn`. Outside providers may leave the page midway, so the wish to enrol is also kept
 * beyond the component's state. Errors and challenges that arise elsewhere wait on `auth` until a
 * login screen picks them up.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { desktopBridge } from '#src/core/native-shell.ts'
import { useRuntime } from '#src/core/runtime.tsx'
import { isRememberMeOn, type Session, saveLastEmail, setRememberMe } from '#src/core/session.ts'
import type { BiometricStaffRecord, LoginErrorInfo, MfaChallenge } from '#src/core/session-manager.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import {
  type ExternalProvider,
  type OAuthResult,
  parseOAuthDeepLink,
  startOAuthSignIn,
} from '../external-sign-in.ts'
import { otpDigits } from '../second-factor.ts'
import { loginErrorInfo, MfaRequiredError, oauthErrorInfo } from '../sign-in-errors.ts'
import { awaitEnrolment, takePendingEnrolment } from '../sign-in-links.ts'
import { forgetTyped } from './use-typed.ts'

export type BusyAction = 'login' | 'passkey' | 'biometric_staff' | ExternalProvider

export type SignIn = ReturnType<typeof useSignIn>

/** Every way of signing in to this store, one at a time, and what to tell the user about it. */
export function useSignIn(tenant: TenantInfo, portalOrigin: string, onLoggedIn: () => Promise<void>) {
  const { api, auth } = useRuntime()
  const [busy, setBusy] = useState<BusyAction | null>(null)
  const [busyCard, setBusyCard] = useState<string | null>(null)
  const [error, setError] = useState<LoginErrorInfo | null>(null)
  const [challenge, setChallenge] = useState<MfaChallenge | null>(null)
  const [enrolling, setEnrolling] = useState(false)
  const [remember, setRemember] = useState(isRememberMeOn)
  const external = useRef<AbortController | null>(null)

  // What a link at start, or the check of the store's membership, has left for whichever login screen is there.
  useLayoutEffect(() => {
    if (auth.pendingError) setError(auth.pendingError)
    if (auth.pendingMfa) setChallenge(auth.pendingMfa)
    // The mark is taken only when something is pending, so an ordinary render leaves it for the
    // sign-in it belongs to. Both fields are then emptied, as this effect runs after every render
    // and would otherwise show them again.
    if ((auth.pendingError || auth.pendingMfa) && takePendingEnrolment()) setEnrolling(true)
    auth.pendingError = null
    auth.pendingMfa = null
  })

  // The ref is read at unmount and not at mount, so the latest controller is the one aborted.
  useEffect(() => () => external.current?.abort(), [])

  async function attempt(
    action: BusyAction,
    work: () => Promise<void>,
    { fallback, enrol = false }: { fallback?: string; enrol?: boolean } = {},
  ): Promise<void> {
    if (busy) return
    setBusy(action)
    setError(null)
    // Stored before the work starts, so the choice already holds when a session arrives.
    setRememberMe(remember)
    try {
      await work()
    } catch (failure) {
      // A required second factor is a next step and not an error. `enrolling` is set here because
      // `withCode` reads it when the code completes the sign-in.
      if (failure instanceof MfaRequiredError) {
        if (enrol) setEnrolling(true)
        setChallenge(failure.challenge)
      } else {
        const info = loginErrorInfo(failure, fallback)
        // An expired challenge can no longer be answered, so the code step is dropped while the
        // error says why.
        if (info.kind === 'mfa_expired') setChallenge(null)
        setError(info)
      }
    } finally {
      setBusy(null)
    }
  }

  /** From here on the application shows its loading screen: only toasts reach the user. */
  async function complete(session: Session, { enrol = false } = {}): Promise<void> {
    // The message is left on `auth` before signing out, not in local state, so that a login screen
    // mounted afterwards can still show it.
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
    if (enrol) await linkKey(session)
    forgetTyped()
    await onLoggedIn().catch((failure) => {
      // As after a restart: the application opens with what the device knows of the store.
      console.warn('The store could not be loaded after the sign-in', failure)
      useAppStore.getState().setBootstrapped(true)
    })
  }

  async function linkKey(session: Session): Promise<void> {
    const { linkFingerprint } = await import('../link-fingerprint.ts')
    // If linking does not succeed, `enrolling` stays on.
    if (await linkFingerprint(api, session, tenant.slug)) setEnrolling(false)
  }

  async function completeExternal({ ticket, error: code }: OAuthResult, enrol: boolean): Promise<void> {
    // An error code wins over a ticket; with neither, nothing happens.
    if (code) setError(oauthErrorInfo(code))
    else if (ticket) await complete(await auth.exchangeOAuthTicket(ticket), { enrol })
  }

  // `enrol` is passed twice: to `complete` for a direct success, and to `attempt` in case a second
  // factor comes between.
  const withPassword = (email: string, password: string, enrol = enrolling) =>
    attempt('login', async () => complete(await auth.signIn(email, password), { enrol }), { enrol })

  async function withCode(code: string, email: string): Promise<void> {
    const digits = otpDigits(code)
    if (!challenge || busy) return
    // Too short a code is refused here without asking the service: four digits show the message
    // and leave the challenge open.
    if (digits.length < 6) {
      setError({ kind: 'mfa_code', message: 'أدخل رمز التحقق المكوّن من 6 أرقام', focus: 'code' })
      return
    }
    const check = async () => {
      await complete(await auth.verifyMfa(challenge, digits, email), { enrol: enrolling })
    }
    await attempt('login', check, { fallback: 'تعذّر التحقق من الرمز' })
  }

  function renewHandle(): AbortController {
    // An aborted signal stays aborted, so each attempt needs a controller of its own.
    external.current = new AbortController()
    return external.current
  }

  const withProvider = (provider: ExternalProvider) =>
    attempt(
      provider,
      async () => {
        external.current?.abort()
        const { signal } = renewHandle()
        // Set before the start, because a redirect unloads the page and its state with it. When
        // the outcome arrives in this same page, the mark is withdrawn below and `enrolling` is
        // used directly.
        awaitEnrolment(enrolling)
        const outcome = await startOAuthSignIn({
          provider,
          tenantSlug: tenant.slug,
          portalOrigin,
          api,
          signal,
        })
        if (outcome === 'redirecting') return
        awaitEnrolment(false)
        await completeExternal(outcome, enrolling)
      },
      { fallback: 'تعذّر إتمام تسجيل الدخول الخارجي' },
    )

  function cancelExternal() {
    // Frees the buttons at once, without waiting for the aborted work to settle.
    external.current?.abort()
    setBusy(null)
  }

  const withPasskey = (email: string) =>
    attempt('passkey', async () => complete(await auth.signInWithPasskey(email.trim() || undefined)), {
      fallback: 'تعذّر الدخول بمفتاح المرور',
    })

  async function withCard(card: BiometricStaffRecord): Promise<void> {
    // `attempt` checks this too, but by then `busyCard` would already have been changed under the
    // running sign-in.
    if (busy) return
    setBusyCard(card.credentialId)
    await attempt('biometric_staff', async () => complete(await auth.signInWithBiometricStaff(card)), {
      fallback: 'تعذّر الدخول بالبصمة — حاول مجدداً أو ادخل بكلمة المرور',
    })
    setBusyCard(null)
  }

  // The desktop shell may have been started by the very link that ends an outside sign-in.
  const resumeExternal = useEffectEvent((outcome: OAuthResult) => {
    // The mark is taken inside the work, so it stays untouched if `attempt` turns the call away as
    // busy.
    const work = () => completeExternal(outcome, takePendingEnrolment())
    void attempt('google', work, { fallback: 'تعذّر إتمام الدخول الخارجي' })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again for each store
  useEffect(() => {
    desktopBridge()
      ?.consumePendingOAuth?.()
      .then(
        (pending) => {
          // The shell may answer with the bare address or with an object that carries it.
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
    dropChallenge: () => setChallenge(null),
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
