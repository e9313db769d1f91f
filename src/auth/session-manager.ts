import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { appVersion } from '#src/core/app-version.ts'
import { deviceAuthPayload } from '#src/core/device.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import {
  clearStoredSession,
  decodeTokenClaims,
  isSessionExpiring,
  parseTokenResponse,
  readStoredSession,
  type Session,
  saveLastEmail,
  saveSession,
  sessionTenantId,
} from '#src/core/session.ts'
import type {
  BiometricStaffRecord,
  LoginErrorInfo,
  MfaChallenge,
  RefreshOutcome,
  SessionManager,
} from '#src/core/session-manager.ts'
import { singleFlight } from '#src/core/single-flight.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { touchBiometricStaff, unhideBiometricStaffOfUser } from './biometric-staff.ts'
import { adoptLockOf, useLockStore } from './lock-store.ts'
import { saveOfflineVerifier, verifyOfflinePassword } from './offline-password.ts'
import type { SignInCall } from './sign-in-call.ts'
import { loginErrorInfo, MfaRequiredError, oauthErrorInfo, parseMfaChallenge } from './sign-in-errors.ts'
import { type SignInLink, takeSignInLink } from './sign-in-links.ts'
import { isInStaffVault, openStaffVaultForEmail, sealStaffVault } from './staff-vault.ts'
import { isSupportPreview } from './support-preview.ts'

/** How long to wait for the service where this device can go on without it: a queue may be standing there. */
const patienceMs = 8_000

/** The page's one session manager, for `createRuntime`. */
export const createSessionManager = (api: ApiClient, tenantSlug: string | null): SessionManager =>
  new DeviceSessionManager(api, tenantSlug)

class DeviceSessionManager implements SessionManager {
  private current: Session | null = null
  private readonly listeners = new Set<(session: Session | null) => void>()
  private readonly api: ApiClient
  private readonly tenantSlug: string | null
  offlineGrace = false
  pendingMfa: MfaChallenge | null = null
  pendingError: LoginErrorInfo | null = null

  constructor(api: ApiClient, tenantSlug: string | null) {
    this.api = api
    this.tenantSlug = tenantSlug
  }

  get session(): Session | null {
    return this.current
  }

  get accessToken(): string | null {
    return this.current?.accessToken ?? null
  }

  scopeSlug(): string | null {
    return this.tenantSlug || useAppStore.getState().tenant?.slug || null
  }

  subscribe(listener: (session: Session | null) => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  set(session: Session | null, persist = true): void {
    const userChanged = session?.user.id !== this.current?.user.id
    this.current = session
    if (persist && session) {
      saveSession(session)
      void sealStaffVault(session, this.scopeSlug())
    } else if (persist) {
      clearStoredSession()
    }
    if (session && userChanged) adoptLockOf(session.user.id)
    for (const listener of [...this.listeners]) listener(session)
    if (session) return
    // Only now: the lock screen covers the till until nobody is signed in any more.
    useLockStore.getState().unlock()
    adoptLockOf(null)
  }

  /** At start: the sign-in that a link in the address carries, else the saved session, renewed when it is due. */
  async restore(): Promise<Session | null> {
    const link = takeSignInLink()
    const byLink = link && (await this.followLink(link))
    if (byLink) return byLink.session

    const saved = readStoredSession()
    if (!saved) return null
    this.set(saved, false)
    if (!isSessionExpiring(saved)) return saved
    const outcome = await this.refresh()
    if (outcome === 'unreachable') this.offlineGrace = true
    // An expired session without a refresh token is still there, and of no use.
    if (outcome === 'refused' && this.current) this.set(null)
    return this.current
  }

  /** Null when the link is to be ignored. */
  private async followLink({ kind, value }: SignInLink): Promise<{ session: Session | null } | null> {
    if (kind === 'oauth_error') {
      this.pendingError = oauthErrorInfo(value)
      return null
    }
    if (kind === 'impersonate') {
      const session = value.length > 20 ? await this.confirmPreview(value) : null
      if (session) this.set(session, false)
      return session && { session }
    }
    if (value.length < 20) return null
    try {
      if (kind === 'oauth_ticket') return { session: await this.exchangeOAuthTicket(value) }
      const answer = await this.call('/sso/pos-exchange', { ticket: value }, { withDevice: true })
      return { session: this.accept(parseTokenResponse(answer)) }
    } catch (failure) {
      const fallback =
        kind === 'oauth_ticket'
          ? 'تعذّر إتمام الدخول الخارجي'
          : 'تعذّر الدخول الفوري — سجّل الدخول بالبريد أو عبر Google'
      if (failure instanceof MfaRequiredError) this.pendingMfa = failure.challenge
      else this.pendingError = loginErrorInfo(failure, fallback)
      return { session: null }
    }
  }

  /**
   * Anybody can write a token into an address, so the service must know it, and as a support token: a link must not
   * slip another account under the user. Null otherwise.
   */
  private async confirmPreview(accessToken: string): Promise<Session | null> {
    const claims = decodeTokenClaims(accessToken)
    const session: Session = {
      accessToken,
      refreshToken: '',
      expiresAt: typeof claims.exp === 'number' ? claims.exp * 1000 : Date.now() + 900_000,
      user: {
        id: String(claims.sub ?? 'impersonation'),
        email: typeof claims.email === 'string' ? claims.email : undefined,
        user_metadata: { display_name: 'معاينة الدعم الفني' },
      },
      claims,
    }
    if (!isSupportPreview(session)) return null
    this.allowAttempt()
    return this.api.auth('/user', undefined, { method: 'GET', jwt: accessToken }).then(
      () => session,
      (failure) => {
        console.warn('The support preview was not confirmed', failure)
        return null
      },
    )
  }

  readonly refresh = singleFlight(async (): Promise<RefreshOutcome> => {
    const session = this.current
    if (!session?.refreshToken) return 'refused'
    try {
      const answer = await this.request(
        '/token?grant_type=refresh_token',
        { refresh_token: session.refreshToken },
        { withDevice: true, timeoutMs: patienceMs },
      )
      const renewed = parseTokenResponse(answer)
      if (this.current === session) {
        this.offlineGrace = false
        this.set(renewed)
      }
    } catch (failure) {
      const refused = failure instanceof ApiError && [400, 401, 403].includes(failure.status ?? 0)
      // A busy or broken service has not said that the session is over, and the cart hangs on it.
      if (!refused) return 'unreachable'
      if (this.current === session) this.set(null)
    }
    // Whoever signed in or out in the meantime stays as they are.
    return this.current ? 'refreshed' : 'refused'
  })

  async ensureFresh(): Promise<boolean> {
    if (!this.current) return false
    if (!this.offlineGrace && !isSessionExpiring(this.current)) return true
    return (await this.refresh()) === 'refreshed'
  }

  async signIn(email: string, password: string): Promise<Session> {
    const slug = this.scopeSlug()
    const typed = email.trim()
    let answer: unknown
    try {
      answer = await this.call(
        '/token?grant_type=password',
        { email: typed, password },
        { withDevice: true, timeoutMs: isInStaffVault(slug, typed) ? patienceMs : undefined },
      )
    } catch (failure) {
      if (!(failure instanceof ApiError && failure.isNetwork)) throw failure
      const session = await this.vaultSession(typed, password, failure)
      unhideBiometricStaffOfUser(session.user.id, slug)
      return this.resume(session, typed)
    }
    assertNoSecondStep(answer, 'هذا الحساب محمي بالتحقق الثنائي — سجّل الدخول من منطقة الإدارة أولاً')
    const session = parseTokenResponse(answer)
    unhideBiometricStaffOfUser(session.user.id, slug)
    void saveOfflineVerifier(session.user.id, password)
    return this.accept(session, typed)
  }

  /** The session that this device keeps of the e-mail's owner, if the password is theirs. */
  private async vaultSession(email: string, password: string, noAnswer: ApiError): Promise<Session> {
    const session = await openStaffVaultForEmail(this.scopeSlug(), email)
    const verdict = session && (await verifyOfflinePassword(session.user.id, password))
    if (verdict === false) throw new ApiError('بيانات الدخول غير صحيحة', 400, 'invalid_credentials')
    if (!session || !verdict) throw noAnswer
    return session
  }

  async verifyMfa({ mfaToken }: MfaChallenge, code: string, email?: string): Promise<Session> {
    const digits = normalizeDigits(code).replace(/\D/g, '')
    const answer = await this.call('/mfa/verify', { mfa_token: mfaToken, code: digits }, { withDevice: true })
    return this.accept(parseTokenResponse(answer), email)
  }

  async exchangeOAuthTicket(ticket: string): Promise<Session> {
    const answer = await this.call('/oauth/exchange', { ticket: ticket.trim() }, { withDevice: true })
    assertNoSecondStep(answer, 'هذا الحساب محمي بالتحقق الثنائي — أدخل رمز تطبيق المصادقة')
    return this.accept(parseTokenResponse(answer))
  }

  async signInWithPasskey(email?: string): Promise<Session> {
    const { passkeySignIn } = await import('./passkey-sign-in.ts')
    return this.accept(parseTokenResponse(await passkeySignIn(this.call, email)))
  }

  async signInWithBiometricStaff(card: BiometricStaffRecord): Promise<Session> {
    if (card.mode === 'webauthn') {
      const session = await this.signInWithPasskey(card.email)
      touchBiometricStaff(card.credentialId)
      return session
    }
    const { biometricSignIn } = await import('./biometric-sign-in.ts')
    const outcome = await biometricSignIn(this.call, card, this.scopeSlug())
    touchBiometricStaff(card.credentialId)
    return 'offline' in outcome
      ? this.resume(outcome.offline)
      : this.accept(parseTokenResponse(outcome.answer))
  }

  async signInWithBiometricStaffOffline(card: BiometricStaffRecord): Promise<Session> {
    const { biometricSignInOffline } = await import('./biometric-sign-in.ts')
    const session = await biometricSignInOffline(card, this.scopeSlug())
    touchBiometricStaff(card.credentialId)
    return this.resume(session)
  }

  async signOut(remote = true): Promise<void> {
    if (remote && this.current) {
      const jwt = this.current.accessToken
      await this.api.auth('/logout?scope=local', {}, { jwt, timeoutMs: patienceMs }).catch((failure) => {
        // The device signs out all the same; the service's own session ends when it expires.
        console.warn('The sign-in service did not hear of the sign-out', failure)
      })
    }
    this.set(null)
  }

  belongsTo(session: Session, { id }: TenantInfo): boolean {
    return id !== '' && sessionTenantId(session) === id
  }

  /** A session that the service has just given. */
  private accept(session: Session, email?: string): Session {
    this.offlineGrace = false
    return this.begin(session, email)
  }

  /** A session of the vault, whose owner this device has recognised by itself. */
  private resume(session: Session, email?: string): Session {
    this.offlineGrace = true
    return this.begin(session, email)
  }

  private begin(session: Session, email = session.user.email): Session {
    if (email) saveLastEmail(email)
    this.set(session)
    // Whoever has just signed in has proved who they are.
    if (useLockStore.getState().locked) useLockStore.getState().unlock()
    return session
  }

  private readonly call: SignInCall = (path, body, options) => {
    this.allowAttempt()
    return this.request(path, body, options)
  }

  /** The page may take itself for offline because of an earlier failure; a person who signs in wants it tried. */
  private allowAttempt(): void {
    const { online, setOnline } = useAppStore.getState()
    if (!online && globalThis.navigator?.onLine !== false) setOnline(true)
  }

  private readonly request: SignInCall = (path, body, { withDevice = false, timeoutMs } = {}) => {
    const slug = this.scopeSlug()
    const envelope = {
      surface: 'pos',
      ...(slug && { tenant_slug: slug }),
      ...(withDevice && describeDevice()),
    }
    return this.api.auth(path, { ...body, ...envelope }, { timeoutMs })
  }
}

function describeDevice(): object {
  try {
    return deviceAuthPayload(appVersion)
  } catch (failure) {
    console.warn('This device could not be described', failure)
    return {}
  }
}

/** Fails when the answer asks for a code of the authenticator app in place of giving a session. */
function assertNoSecondStep(answer: unknown, otherwise: string): void {
  const { mfa_required, access_token } = (answer ?? {}) as { mfa_required?: unknown; access_token?: unknown }
  if (mfa_required !== true || access_token) return
  const challenge = parseMfaChallenge(answer)
  if (challenge) throw new MfaRequiredError(challenge)
  throw new ApiError(otherwise, 200, 'mfa_required')
}
