import { z } from 'zod'
import { readStoredText, type StorageArea, writeStoredText } from './browser-storage.ts'

export type SessionUser = {
  id: string
  email?: string | undefined
  /** Present only when the sign-in service said it. */
  has_password?: boolean | undefined
  user_metadata: Record<string, unknown>
}

/** What the access token says of its bearer: `sub`, `email`, `exp` in seconds, `impersonated_by`, `app_metadata`. */
export type TokenClaims = Record<string, unknown>

export type Session = {
  accessToken: string
  /** Empty when the session cannot be refreshed, as in a support preview. */
  refreshToken: string
  /** Milliseconds since the epoch. */
  expiresAt: number
  user: SessionUser
  claims: TokenClaims
}

/** Windows hear of each other's changes to this key. */
export const savedSessionKey = 'korvan_pos_session'
const rememberKey = 'korvan_pos_remember'
const lastEmailKey = 'korvan_pos_last_email'

const tokenResponse = z.object({
  access_token: z.string().min(10),
  refresh_token: z.string().nullish(),
  expires_in: z.number().nullish(),
  user: z
    .object({
      id: z.union([z.string(), z.number()]).nullish(),
      email: z.string().nullish(),
      has_password: z.unknown().optional(),
      user_metadata: z.record(z.string(), z.unknown()).nullish(),
    })
    .nullish(),
})

/** The session of a token answer of the sign-in service; an answer without a usable token fails. */
export function parseTokenResponse(answer: unknown): Session {
  const parsed = tokenResponse.safeParse(answer)
  if (!parsed.success) throw new Error('رد غير متوقع من خادم الدخول')
  const { access_token, refresh_token, expires_in, user } = parsed.data
  const claims = decodeTokenClaims(access_token)
  const hour = 3_600_000
  return {
    accessToken: access_token,
    refreshToken: refresh_token ?? '',
    expiresAt:
      expires_in != null ? Date.now() + expires_in * 1000 : (claimedExpiry(claims) ?? Date.now() + hour),
    user: {
      id: String(user?.id ?? claims.sub ?? ''),
      email: user?.email ?? textOrNothing(claims.email),
      ...(typeof user?.has_password === 'boolean' && { has_password: user.has_password }),
      user_metadata: user?.user_metadata ?? {},
    },
    claims,
  }
}

/** The middle part of the token. It is read, not verified: only the server decides what a token allows. */
export function decodeTokenClaims(token: string): TokenClaims {
  try {
    const base64 = (token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/')
    const bytes = Uint8Array.from(atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, '=')), (char) =>
      char.charCodeAt(0),
    )
    return asMap(JSON.parse(new TextDecoder().decode(bytes)))
  } catch {
    return {}
  }
}

/** The saved session of this window, else the remembered one of the device. */
export function readStoredSession(): Session | null {
  const text = readStoredText(savedSessionKey, 'session') ?? readStoredText(savedSessionKey)
  if (!text) return null
  let saved: Record<string, unknown>
  try {
    saved = asMap(JSON.parse(text))
  } catch {
    clearStoredSession()
    return null
  }
  const accessToken = saved.access_token
  if (typeof accessToken !== 'string' || accessToken === '') return null
  const claims = decodeTokenClaims(accessToken)
  const savedExpiry = typeof saved.expires_at === 'number' ? saved.expires_at : null
  const user = asMap(saved.user)
  return {
    accessToken,
    refreshToken: textOrNothing(saved.refresh_token) ?? '',
    // Without any expiry the session counts as expired at once, and is refreshed.
    expiresAt: savedExpiry ?? claimedExpiry(claims) ?? 0,
    user: {
      id: String(user.id ?? claims.sub ?? ''),
      email: textOrNothing(user.email),
      ...(typeof user.has_password === 'boolean' && { has_password: user.has_password }),
      user_metadata: asMap(user.user_metadata),
    },
    claims,
  }
}

/** Saved on the device when the user wants to be remembered, else in this window; never in both. */
export function saveSession(session: Session): void {
  const text = JSON.stringify({
    access_token: session.accessToken,
    refresh_token: session.refreshToken,
    expires_at: session.expiresAt,
    user: session.user,
  })
  const remember = isRememberMeOn()
  writeStoredText(savedSessionKey, text, remember ? 'local' : 'session')
  writeStoredText(savedSessionKey, null, remember ? 'session' : 'local')
}

export function clearStoredSession(): void {
  writeStoredText(savedSessionKey, null, 'session')
  writeStoredText(savedSessionKey, null)
}

/** Leaves the remembered session of the device. */
export function clearWindowSession(): void {
  writeStoredText(savedSessionKey, null, 'session')
}

/**
 * What a device may keep of a session that has ended: who somebody is, and nothing that the server would take. The token
 * without its signature still says all that screens read from it.
 */
export function withoutKeys(session: Session): Session {
  const [head, claims] = session.accessToken.split('.')
  return { ...session, accessToken: `${head}.${claims}.`, refreshToken: '' }
}

/** False for what `withoutKeys` has left: this device alone has recognised its person. */
export const isConfirmed = ({ accessToken }: Session): boolean => !accessToken.endsWith('.')

/** Where the saved session lies, for what must live and go with it. */
export const savedSessionArea = (): StorageArea =>
  readStoredText(savedSessionKey, 'session') === null ? 'local' : 'session'

/** True from 30 seconds before the token expires, so that it is renewed while it still works. */
export function isSessionExpiring(session: Session, marginMs = 30_000, now = Date.now()): boolean {
  return now > session.expiresAt - marginMs
}

export function isRememberMeOn(): boolean {
  return readStoredText(rememberKey) !== '0'
}

export function setRememberMe(on: boolean): void {
  writeStoredText(rememberKey, on ? '1' : '0')
}

export function rememberedEmail(): string {
  return isRememberMeOn() ? (readStoredText(lastEmailKey) ?? '') : ''
}

export function saveLastEmail(email?: string | null): void {
  writeStoredText(lastEmailKey, email?.trim() || null)
}

export function sessionRole(session: Session): string {
  return textOrNothing(appMetadata(session).role) || 'cashier'
}

export function sessionTenantId(session: Session): string | null {
  return textOrNothing(appMetadata(session).tenant_id) || null
}

export const sessionEmail = ({ user, claims }: Session): string =>
  user.email || (textOrNothing(claims.email) ?? '')

export function sessionDisplayName(session: Session): string {
  const { display_name, full_name, name } = session.user.user_metadata
  const names = [appMetadata(session).display_name, display_name, full_name, name]
  const named = names.map((value) => textOrNothing(value)?.trim()).find(Boolean)
  if (named) return named
  const email = session.user.email ?? ''
  return email.split('@')[0] || email || 'مستخدم'
}

export function sessionPermissions(session: Session): Record<string, boolean> {
  const { permissions } = appMetadata(session)
  if (Array.isArray(permissions)) return Object.fromEntries(permissions.map((key) => [String(key), true]))
  return Object.fromEntries(Object.entries(asMap(permissions)).map(([key, value]) => [key, value === true]))
}

const appMetadata = (session: Session) => asMap(session.claims.app_metadata)

const claimedExpiry = (claims: TokenClaims) => (typeof claims.exp === 'number' ? claims.exp * 1000 : null)

const textOrNothing = (value: unknown) => (typeof value === 'string' ? value : undefined)

function asMap(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : {}
}
