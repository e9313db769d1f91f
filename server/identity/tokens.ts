import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Caller } from '../caller.ts'
import { serverKey } from './secret.ts'

/** Seconds. What a role may do, and whether its holder may come in at all, is looked up anew for each token. */
export const tokenLifetime = 30 * 60

export interface Bearer extends Omit<Caller, 'readOnly' | 'address'> {
  email: string
  storeSlug: string
  /** Who looks through this person's eyes; such a token can change nothing. */
  impersonatedBy?: string
}

const header = encode({ alg: 'HS256', typ: 'JWT' })

export function signToken(bearer: Bearer, now: number, lifetime = tokenLifetime): string {
  const issuedAt = Math.floor(now / 1000)
  const payload = encode({
    sub: bearer.userId,
    email: bearer.email,
    iat: issuedAt,
    exp: issuedAt + lifetime,
    session_id: bearer.sessionId,
    device_id: bearer.deviceId,
    impersonated_by: bearer.impersonatedBy,
    app_metadata: {
      role: bearer.role,
      tenant_id: bearer.storeId,
      tenant_slug: bearer.storeSlug,
      display_name: bearer.displayName,
      permissions: bearer.permissions,
    },
  })
  return `${header}.${payload}.${signatureOf(payload).toString('base64url')}`
}

/** What this token says; nothing when it is not ours or was changed. */
function claimsIn(text: string) {
  const [start, payload = '', signature = '', ...more] = text.split('.')
  // Only the one header that we write is accepted, so no token can choose how it is checked.
  if (start !== header || more.length > 0) return null
  const given = Buffer.from(signature, 'base64url')
  const expected = signatureOf(payload)
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
  return JSON.parse(Buffer.from(payload, 'base64url').toString())
}

/** The name of the token's store in its address, also when it has run out. */
export const storeNamedBy = (text: string): string | undefined => claimsIn(text)?.app_metadata.tenant_slug

/** Who sends this token; nothing when it is not ours, was changed or has run out. The caller adds the address. */
export function verifyToken(text: string, now = Date.now()): Caller | null {
  const claims = claimsIn(text)
  if (!claims || claims.exp * 1000 <= now) return null
  const { role, tenant_id, display_name, permissions } = claims.app_metadata
  return {
    storeId: tenant_id,
    userId: claims.sub,
    role,
    permissions,
    displayName: display_name,
    sessionId: claims.session_id,
    deviceId: claims.device_id,
    readOnly: claims.impersonated_by !== undefined,
    address: null,
  }
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url')
}

const signatureOf = (payload: string) =>
  createHmac('sha256', serverKey('access tokens')).update(`${header}.${payload}`).digest()
