/*
 * Serves the sign-in flow of OpenID Connect over local HTTP, with keys made afresh at each start.
 * `/authorize` keeps the query it was given under a new code and redirects straight back; `/token`
 * trades that code for a signed identity token after comparing the request with the kept query.
 * `person` is read at the moment of each request, so a test can change who signs in without a
 * restart.
 */
import { createHash, createPublicKey, generateKeyPairSync, randomUUID, sign } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface IdentityProvider {
  issuer: string
  /** Who sits at the provider's page, with any further claims. With a `tid` it signs under that directory's name, as Microsoft. */
  person: Record<string, unknown>
  close(): void
}

/** A small OpenID Connect provider on this computer: whoever asks is `person`, and has agreed at once. */
export async function startIdentityProvider(client: {
  id: string
  secret: string
}): Promise<IdentityProvider> {
  const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  const codes = new Map<string, URLSearchParams>()
  const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
  // Discovery passes the literal `{tenantid}`, while the token passes the real `tid`: with `tid`
  // 'a1' the token's issuer ends in `/a1/v2.0`. The closures may name `provider` before its
  // declaration because they run only once requests arrive.
  const issuerOf = (directory: unknown) =>
    provider.person.tid ? `${provider.issuer}/${directory}/v2.0` : provider.issuer

  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? '', provider.issuer)
    const answer = (status: number, body: object) => {
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
    }
    switch (url.pathname) {
      case '/.well-known/openid-configuration':
        return answer(200, {
          issuer: issuerOf('{tenantid}'),
          authorization_endpoint: `${provider.issuer}/authorize`,
          token_endpoint: `${provider.issuer}/token`,
          jwks_uri: `${provider.issuer}/keys`,
        })
      case '/keys':
        return answer(200, {
          keys: [{ ...createPublicKey(privateKey).export({ format: 'jwk' }), kid: 'one' }],
        })
      case '/authorize': {
        const code = randomUUID()
        codes.set(code, url.searchParams)
        const back = new URL(url.searchParams.get('redirect_uri') ?? '')
        back.searchParams.set('code', code)
        back.searchParams.set('state', url.searchParams.get('state') ?? '')
        return response.writeHead(302, { location: back.href }).end()
      }
      case '/token': {
        const form = new URLSearchParams(Buffer.concat(await request.toArray()).toString())
        const asked = codes.get(form.get('code') ?? '')
        // The code is spent before anything is checked, so a failed exchange uses it up too.
        codes.delete(form.get('code') ?? '')
        const proof = createHash('sha256')
          .update(form.get('code_verifier') ?? '')
          .digest('base64url')
        // An unknown code leaves `asked` undefined; the challenge comparison then fails first, and
        // the unguarded `asked.get` isn't reached.
        const isRight =
          form.get('client_secret') === client.secret &&
          asked?.get('code_challenge') === proof &&
          asked.get('redirect_uri') === form.get('redirect_uri')
        if (!isRight) return answer(400, { error: 'invalid_grant' })
        // `person` is spread last and can replace any standard claim, such as `exp` or `nonce`, to
        // make a token that should be refused.
        const claims = {
          iss: issuerOf(provider.person.tid),
          aud: client.id,
          exp: Math.floor(Date.now() / 1000) + 3600,
          nonce: asked?.get('nonce'),
          ...provider.person,
        }
        const text = `${encode({ alg: 'RS256', kid: 'one' })}.${encode(claims)}`
        return answer(200, {
          id_token: `${text}.${sign('sha256', Buffer.from(text), privateKey).toString('base64url')}`,
        })
      }
    }
    return answer(404, {})
  })
  // Port 0 lets the system pick a free one, which is known only after `listening`.
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const provider: IdentityProvider = {
    issuer: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    person: {},
    close: () => void server.close(),
  }
  return provider
}
