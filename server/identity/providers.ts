import { createHash, createPublicKey, type JsonWebKey, verify } from 'node:crypto'

export type ProviderName = 'google' | 'microsoft'

export interface Provider {
  issuer: string
  clientId: string
  clientSecret: string
}

export type Providers = Partial<Record<ProviderName, Provider>>

const issuers: Record<ProviderName, string> = {
  google: 'https://accounts.google.com',
  microsoft: 'https://login.microsoftonline.com/common/v2.0',
}

/**
 * `OIDC_GOOGLE_CLIENT_ID`, `OIDC_GOOGLE_CLIENT_SECRET` and, for another OpenID Connect service in its place,
 * `OIDC_GOOGLE_ISSUER`; the same for MICROSOFT. Without them that way to sign in is not offered.
 */
export function readProviders(env: NodeJS.ProcessEnv): Providers {
  const found: Providers = {}
  for (const name of Object.keys(issuers) as ProviderName[]) {
    const setting = (key: string) => env[`OIDC_${name.toUpperCase()}_${key}`]
    const clientId = setting('CLIENT_ID')
    const clientSecret = setting('CLIENT_SECRET')
    if (clientId && clientSecret) {
      found[name] = {
        clientId,
        clientSecret,
        issuer: (setting('ISSUER') || issuers[name]).replace(/\/$/, ''),
      }
    }
  }
  return found
}

interface Discovery {
  issuer: string
  authorization_endpoint: string
  token_endpoint: string
  jwks_uri: string
}

export interface Exchange {
  redirectUri: string
  nonce: string
  /** Proves that whoever redeems the code is the one that asked for it. */
  verifier: string
}

export async function authorizationAddress(
  provider: Provider,
  { redirectUri, nonce, verifier }: Exchange,
  state: string,
): Promise<string> {
  const { authorization_endpoint } = await discover(provider)
  const address = new URL(authorization_endpoint)
  const query = {
    response_type: 'code',
    client_id: provider.clientId,
    redirect_uri: redirectUri,
    scope: 'openid email',
    state,
    nonce,
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    prompt: 'select_account',
  }
  for (const [name, value] of Object.entries(query)) address.searchParams.set(name, value)
  return address.href
}

export interface OutsidePerson {
  subject: string
  /** Only an address that the provider itself has checked: anybody could claim another. */
  email: string | null
}

/** Redeems the code that the browser brought back and checks what the provider says of the person. */
export async function redeemCode(
  provider: Provider,
  code: string,
  { redirectUri, nonce, verifier }: Exchange,
  now: Date,
): Promise<OutsidePerson> {
  const discovery = await discover(provider)
  const answer = await readJson<{ id_token: string }>(discovery.token_endpoint, {
    method: 'POST',
    body: new URLSearchParams({
      grant_type: 'authorization_code',
      code,
      redirect_uri: redirectUri,
      client_id: provider.clientId,
      client_secret: provider.clientSecret,
      code_verifier: verifier,
    }),
  })
  const claims = await readIdToken(answer.id_token, discovery.jwks_uri)
  // Microsoft's common address stands for all its directories: each signs under its own name.
  const issuer = discovery.issuer.replace('{tenantid}', String(claims.tid))
  // The audience may be a list of one.
  const isMeantForUs =
    String(claims.aud) === provider.clientId && claims.iss === issuer && claims.nonce === nonce
  if (!isMeantForUs || !claims.sub || !(Number(claims.exp) * 1000 > now.getTime())) {
    throw new Error('The identity token is not for this sign-in')
  }
  const email = isChecked(claims) && typeof claims.email === 'string' ? claims.email.toLowerCase() : null
  return { subject: String(claims.sub), email }
}

type Claims = Record<string, unknown>

/**
 * A Microsoft directory may write any address into its accounts. Its own word counts for personal accounts, whose
 * directory is this one, and where the registration asks for the claim `xms_edov`.
 */
const personalDirectory = '9188040d-6c67-4c5b-b112-36a304b66dad'

const isChecked = ({ email_verified, xms_edov, tid }: Claims) =>
  [true, 'true'].includes(email_verified as string) ||
  [true, 'true', 1, '1'].includes(xms_edov as string) ||
  tid === personalDirectory

async function discover(provider: Provider): Promise<Discovery> {
  return readJson<Discovery>(`${provider.issuer}/.well-known/openid-configuration`)
}

async function readIdToken(token: string, keysAddress: string): Promise<Claims> {
  const [header = '', payload = '', signature = ''] = token.split('.')
  const { alg, kid } = decode(header)
  const { keys } = await readJson<{ keys: (JsonWebKey & { kid?: string })[] }>(keysAddress)
  const jwk = keys.find((key) => key.kid === kid)
  const isKnown = jwk && (alg === 'RS256' || alg === 'ES256')
  const isSigned =
    isKnown &&
    verify(
      'sha256',
      Buffer.from(`${header}.${payload}`),
      { key: createPublicKey({ key: jwk, format: 'jwk' }), dsaEncoding: 'ieee-p1363' },
      Buffer.from(signature, 'base64url'),
    )
  if (!isSigned) throw new Error('The identity token is not signed by its provider')
  return decode(payload)
}

const decode = (part: string): Claims => JSON.parse(Buffer.from(part, 'base64url').toString())

async function readJson<Answer>(address: string, request: RequestInit = {}): Promise<Answer> {
  const answer = await fetch(address, { ...request, signal: AbortSignal.timeout(10_000) })
  if (!answer.ok) throw new Error(`${new URL(address).host} answered ${answer.status}`)
  return (await answer.json()) as Answer
}
