import type { Session } from './session.ts'
import type { TenantInfo } from './tenant.ts'

/**
 * How a refresh ended. `unreachable`: only the connection was missing, the session stays in use. `refused`: the
 * service turned the session down, or there is none that could be refreshed. The person stays at the till then, which
 * works as without a connection until they have given their password, unless the service no longer knows them.
 */
export type RefreshOutcome = 'refreshed' | 'unreachable' | 'refused'

/** The second step that the sign-in service asks for: a code of the authenticator app. */
export type MfaChallenge = {
  mfaToken: string
  methods: string[]
  maskedEmail: string | null
  /** Seconds. */
  expiresIn: number
}

export type LoginErrorKind =
  | 'unknown'
  | 'offline'
  | 'network'
  | 'credentials'
  | 'locked'
  | 'banned'
  | 'unconfirmed'
  | 'not_member'
  | 'mfa_expired'
  | 'tenant_not_found'
  | 'mfa'
  | 'mfa_code'
  | 'server'

/** What the login screen says about a failed sign-in, and which field it leads the user to. */
export type LoginErrorInfo = {
  kind: LoginErrorKind
  message: string
  hint?: string
  focus?: 'email' | 'password' | 'code'
}

/** A card on the login screen: a staff member who signs in by fingerprint or passkey on this device. */
export type BiometricStaffRecord = {
  credentialId: string
  /** The sign-in service's identifier of the registered credential. */
  passkeyId?: string | undefined
  /** Base64; native cards only. */
  publicKeySpki?: string | undefined
  hiddenOnLogin?: boolean | undefined
  userId: string
  email: string
  displayName: string
  role: string
  tenantSlug: string
  mode: 'native_biometric' | 'webauthn'
  enrolledAt: string
  lastUsedAt: string
}

/** The one owner of the signed-in session. It is built above the core, which only knows this face of it. */
export interface SessionManager {
  readonly session: Session | null
  readonly accessToken: string | null
  /** The session in use was not confirmed by the service: it came from the staff vault, or the refresh found no network. */
  readonly offlineGrace: boolean
  /** Left by a link at start for the login screen, which takes each once. */
  pendingMfa: MfaChallenge | null
  pendingError: LoginErrorInfo | null

  scopeSlug(): string | null
  subscribe(listener: (session: Session | null) => void): () => void
  set(session: Session | null, persist?: boolean): void

  restore(): Promise<Session | null>
  refresh(): Promise<RefreshOutcome>
  ensureFresh(): Promise<boolean>

  signIn(email: string, password: string): Promise<Session>
  verifyMfa(challenge: MfaChallenge, code: string, email?: string): Promise<Session>
  exchangeOAuthTicket(ticket: string): Promise<Session>
  signInWithPasskey(email?: string): Promise<Session>
  signInWithBiometricStaff(card: BiometricStaffRecord): Promise<Session>
  signInWithBiometricStaffOffline(card: BiometricStaffRecord): Promise<Session>
  /** The signed-in person has chosen a new password: this device takes it from now on, and the old one no more. */
  keepNewPassword(password: string): Promise<void>
  signOut(remote?: boolean): Promise<void>
  belongsTo(session: Session, store: TenantInfo): boolean

  /** Signs out and forgets a person whom the service keeps out of the store; answers whether that is what it said. */
  endIfDismissed(failure: unknown): boolean
  /** Goes with the other windows, where somebody may have signed in or out; answers whether there is a new person. */
  followDevice(): boolean
}
