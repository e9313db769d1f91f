import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError, offlineOperationMessage } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { appVersion } from '#src/core/app-version.ts'
import { deviceAuthPayload } from '#src/core/device.ts'
import {
  clearStoredSession,
  decodeTokenClaims,
  isConfirmed,
  isSessionExpiring,
  parseTokenResponse,
  readStoredSession,
  type Session,
  saveLastEmail,
  saveSession,
  sessionTenantId,
  withoutKeys,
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
import { withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'
import { touchBiometricStaff, unhideBiometricStaffOfUser } from './biometric-staff.ts'
import {
  isStillHere,
  keepPerson,
  readDevicePerson,
  readSavedSession,
  writeDevicePerson,
} from './device-person.ts'
import { rememberSignOut, sendLateSignOuts, sessionIdOf } from './late-sign-outs.ts'
import { adoptLockOf, useLockStore } from './lock-store.ts'
import { removeOfflineVerifier, saveOfflineVerifier, verifyOfflinePassword } from './offline-password.ts'
import {
  beginPostingKey,
  dropPostingKey,
  followPostingKey,
  type PostingKey,
  publishPostingKey,
  resumePostingKey,
} from './posting-key.ts'
import { otpDigits } from './second-factor.ts'
import type { SignInCall } from './sign-in-call.ts'
import {
  isDismissal,
  loginErrorInfo,
  MfaRequiredError,
  oauthErrorInfo,
  parseMfaChallenge,
} from './sign-in-errors.ts'
import { type SignInLink, takeSignInLink } from './sign-in-links.ts'
import { forgetStaff, isInStaffVault, openStaffVaultForEmail, sealStaffVault } from './staff-vault.ts'
import { isSupportPreview } from './support-preview.ts'

/** How long to wait for the service where this device can go on without it: a queue may be standing there. */
const patienceMs = 8_000

/** A device that takes longer to keep a key lets its person in without. */
const keyLimitMs = 3_000

/** What a person has typed, or the key for postings that their touch has signed. */
type Proof = { email?: string | undefined; password?: string | undefined; key?: PostingKey | null }

/** The page's one session manager, for `createRuntime`. */
export const createSessionManager = (api: ApiClient, tenantSlug: string | null): SessionManager =>
  new DeviceSessionManager(api, tenantSlug)

class DeviceSessionManager implements SessionManager {
  private current: Session | null = null
  private readonly listeners = new Set<(session: Session | null) => void>()
  private readonly api: ApiClient
  private readonly tenantSlug: string | null
  /** Typed before the second step, and kept until that has shown whose it is. */
  private firstStep: { mfaToken: string; password: string } | null = null
  offlineGrace = false
  pendingMfa: MfaChallenge | null = null
  pendingError: LoginErrorInfo | null = null

  constructor(api: ApiClient, tenantSlug: string | null) {
    this.api = api
    this.tenantSlug = tenantSlug
    // Before anybody else looks for a session.
    readSavedSession()
    const tellService = () => {
      void sendLateSignOuts(api)
      if (this.current) void publishPostingKey(api, this.current)
    }
    useAppStore.subscribe(({ online }, before) => {
      if (online && !before.online) tellService()
    })
    // The login screen has nobody else who notices that the line is back.
    globalThis.window?.addEventListener?.('online', tellService)
  }

  get session(): Session | null {
    return this.current
  }

  get accessToken(): string | null {
    return this.current && isConfirmed(this.current) ? this.current.accessToken : null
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
    useLockStore.setState({ renewalDue: false })
    adoptLockOf(null)
  }

  /** At start: the sign-in that a link in the address carries, else the saved session, renewed when it is due. */
  async restore(): Promise<Session | null> {
    const link = takeSignInLink()
    const byLink = link && (await this.followLink(link))
    if (byLink) return byLink.session

    void sendLateSignOuts(this.api)
    const saved = readSavedSession()
    if (!saved) {
      void dropPostingKey()
      return null
    }
    this.take(saved)
    if (this.offlineGrace || !isSessionExpiring(saved)) return saved
    const outcome = await this.refresh()
    if (outcome === 'unreachable') this.offlineGrace = true
    // An expired session without a refresh token is still there, and of no use.
    if (outcome === 'refused' && this.current && isConfirmed(this.current)) this.leave()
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
      return { session: await this.accept(parseTokenResponse(answer)) }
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
    if (!session?.refreshToken) {
      // Somebody has asked because the server did not take the token.
      useLockStore.setState({ renewalDue: session !== null && !isConfirmed(session) })
      return 'refused'
    }
    // Somebody else may sign in meanwhile, here or in another window, and then it is their session that the device keeps.
    const isStillOurs = () => this.current === session && isStillHere(session.user.id)
    try {
      const answer = await this.request(
        '/token?grant_type=refresh_token',
        { refresh_token: session.refreshToken },
        { withDevice: true, timeoutMs: patienceMs },
      )
      const renewed = parseTokenResponse(answer)
      if (isStillOurs()) {
        this.offlineGrace = false
        this.set(renewed)
        void publishPostingKey(this.api, renewed)
      }
    } catch (failure) {
      const refused = failure instanceof ApiError && [400, 401, 403].includes(failure.status ?? 0)
      // A busy or broken service has not said that the session is over, and the cart hangs on it.
      if (!refused) return 'unreachable'
      if (isStillOurs() && !this.endIfDismissed(failure)) {
        this.offlineGrace = true
        this.set(withoutKeys(session))
        useLockStore.setState({ renewalDue: true })
      }
    }
    // Whoever signed in or out in the meantime stays as they are.
    return this.current && isConfirmed(this.current) ? 'refreshed' : 'refused'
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
      if (isDismissal(failure)) this.dismiss(failure, (known) => known.email === typed.toLowerCase())
      if (!(failure instanceof ApiError && failure.isNetwork)) throw failure
      const session = await this.vaultSession(typed, password, failure)
      unhideBiometricStaffOfUser(session.user.id, slug)
      return this.resume(session, { email: typed, password })
    }
    const mfaToken = parseMfaChallenge(answer)?.mfaToken
    this.firstStep = mfaToken ? { mfaToken, password } : null
    assertNoSecondStep(answer, 'هذا الحساب محمي بالتحقق الثنائي — سجّل الدخول من منطقة الإدارة أولاً')
    const session = parseTokenResponse(answer)
    unhideBiometricStaffOfUser(session.user.id, slug)
    return this.accept(session, { email: typed, password })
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
    const digits = otpDigits(code)
    const answer = await this.call('/mfa/verify', { mfa_token: mfaToken, code: digits }, { withDevice: true })
    const password = this.firstStep?.mfaToken === mfaToken ? this.firstStep.password : undefined
    return this.accept(parseTokenResponse(answer), { email, password })
  }

  async exchangeOAuthTicket(ticket: string): Promise<Session> {
    const answer = await this.call('/oauth/exchange', { ticket: ticket.trim() }, { withDevice: true })
    assertNoSecondStep(answer, 'هذا الحساب محمي بالتحقق الثنائي — أدخل رمز تطبيق المصادقة')
    return this.accept(parseTokenResponse(answer))
  }

  async signInWithPasskey(email?: string): Promise<Session> {
    const { passkeySignIn } = await partOfPage(import('./passkey-sign-in.ts'))
    return this.accept(parseTokenResponse(await passkeySignIn(this.call, email)))
  }

  async signInWithBiometricStaff(card: BiometricStaffRecord): Promise<Session> {
    if (card.mode === 'webauthn') {
      const session = await this.signInWithPasskey(card.email)
      touchBiometricStaff(card.credentialId)
      return session
    }
    const { biometricSignIn } = await partOfPage(import('./biometric-sign-in.ts'))
    const outcome = await biometricSignIn(this.call, card, this.scopeSlug()).catch((failure) => {
      if (isDismissal(failure)) this.dismiss(failure, (known) => known.userId === card.userId)
      throw failure
    })
    touchBiometricStaff(card.credentialId)
    if ('offline' in outcome) return this.resume(outcome.offline, { key: outcome.key })
    const session = parseTokenResponse(outcome.answer)
    // The key had gone with an old password, and a colleague has added it as their own.
    if (session.user.id !== card.userId) {
      throw new ApiError('فشل التحقق من البصمة — ادخل بكلمة المرور', 401, 'biometric_invalid')
    }
    return this.accept(session, { key: outcome.key })
  }

  async signInWithBiometricStaffOffline(card: BiometricStaffRecord): Promise<Session> {
    const { biometricSignInOffline } = await partOfPage(import('./biometric-sign-in.ts'))
    const { offline: session, key } = await biometricSignInOffline(card, this.scopeSlug())
    touchBiometricStaff(card.credentialId)
    return this.resume(session, { key })
  }

  async keepNewPassword(password: string): Promise<void> {
    const session = this.current
    if (!session) return
    if (!(await saveOfflineVerifier(session.user.id, password))) removeOfflineVerifier(session.user.id)
    // The service has ended every key that it knew of this person.
    await beginPostingKey(session, password)
    await publishPostingKey(this.api, session)
  }

  /** At once: nobody waits for the service to hear of it. */
  async signOut(remote = true): Promise<void> {
    const ended = remote && this.current ? sessionIdOf(this.current) : null
    rememberSignOut(ended)
    this.leave(ended)
    if (remote) void sendLateSignOuts(this.api)
  }

  belongsTo(session: Session, { id }: TenantInfo): boolean {
    return id !== '' && sessionTenantId(session) === id
  }

  endIfDismissed(failure: unknown): boolean {
    const userId = this.current?.user.id
    if (!userId || !isDismissal(failure)) return false
    this.dismiss(failure, (known) => known.userId === userId)
    return true
  }

  followDevice(): boolean {
    const person = readDevicePerson()
    if (person === null || (this.current && isSupportPreview(this.current))) return false
    const saved = readSavedSession()
    if (this.current?.user.id === person) {
      // They have signed in again there.
      const isNewer = saved && isConfirmed(saved) && saved.refreshToken !== this.current.refreshToken
      if (isNewer) this.take(saved)
      else void followPostingKey()
      return false
    }
    // First nobody: what the last one left in this window goes, and the new one's lock stays.
    if (this.current) this.set(null, false)
    const { tenant } = useAppStore.getState()
    if (!saved || !tenant || !this.belongsTo(saved, tenant)) return false
    this.take(saved)
    return true
  }

  /** A session that lies on the device already. */
  private take(saved: Session): void {
    this.offlineGrace = !isConfirmed(saved)
    this.set(saved, false)
    void resumePostingKey(saved).then(() => publishPostingKey(this.api, saved))
  }

  /** The service keeps this person out of the store; without a connection this device must do so too. */
  private dismiss(failure: ApiError, isPerson: (person: { userId: string; email: string }) => boolean): void {
    forgetStaff(this.scopeSlug(), isPerson)
    const { id: userId = '', email = '' } = this.current?.user ?? {}
    if (!userId || !isPerson({ userId, email: email.toLowerCase() })) return
    this.pendingError = loginErrorInfo(failure)
    this.leave()
  }

  /** `ended`: the session that the service still has to hear of. */
  private leave(ended: string | null = null): void {
    // A support preview leaves the device as it found it.
    if (this.current && isSupportPreview(this.current)) {
      this.set(null, false)
      return
    }
    writeDevicePerson('')
    void keepPerson('', ended)
    void dropPostingKey()
    this.set(null)
  }

  /** A session that the service has just given. */
  private accept(session: Session, proof: Proof = {}): Promise<Session> {
    this.offlineGrace = false
    useLockStore.setState({ renewalDue: false })
    if (proof.password) void saveOfflineVerifier(session.user.id, proof.password)
    return this.begin(session, proof)
  }

  /** A session of the vault, whose owner this device has recognised by itself. */
  private resume(session: Session, proof: Proof): Promise<Session> {
    this.offlineGrace = true
    return this.begin(session, proof)
  }

  private async begin(
    session: Session,
    { email = session.user.email, password, key }: Proof,
  ): Promise<Session> {
    const last = this.current ?? readStoredSession()
    const ended = last && last.user.id !== session.user.id ? sessionIdOf(last) : null
    await keepPerson(session.user.id, ended)
    // Whoever loads the page anew a moment later signs with it, and without a line it can't be had again.
    await withinTime(browserHost, beginPostingKey(session, password, key), keyLimitMs).catch(() => undefined)
    if (email) saveLastEmail(email)
    rememberSignOut(ended)
    this.firstStep = null
    // First, so that no other window takes the session for the last person's.
    writeDevicePerson(session.user.id)
    this.set(session)
    void publishPostingKey(this.api, session)
    void sendLateSignOuts(this.api)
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

/** What is not on the device yet comes from the server as well, and without a line it says so as any request does. */
const partOfPage = <Part>(loading: Promise<Part>): Promise<Part> =>
  loading.catch((failure) => {
    throw new ApiError(offlineOperationMessage, null, 'network', failure)
  })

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
