/*
 * Runs sign-in with an outside account end to end: a start request, the provider's answer, the
 * callback, and then the exchange of the ticket for a session. One provider, service, shop and
 * till are shared by the tests, and the provider must run first because the service is configured
 * with its issuer. A test sets `provider.person` to the claims it wants before it calls `walk`,
 * and then reads the outcome from the fragment of the address it lands on. Tests also pass on the
 * service's clock, so they depend on running one after another.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { database } from '#tests/harness/store.ts'
import { type IdentityProvider, startIdentityProvider } from '#tests/identity-provider.ts'
import { newShop, type Shop, type SignInService, signInService, type Till } from '#tests/sign-in-service.ts'
import { resetPassword } from './accounts.ts'

let provider: IdentityProvider
let service: SignInService
let shop: Shop
let till: Till

beforeAll(async () => {
  provider = await startIdentityProvider({ id: 'our-id', secret: 'our-secret' })
  service = await signInService({
    OIDC_GOOGLE_CLIENT_ID: 'our-id',
    OIDC_GOOGLE_CLIENT_SECRET: 'our-secret',
    OIDC_GOOGLE_ISSUER: provider.issuer,
  })
  shop = await newShop()
  till = service.till(shop)
})
afterAll(() => provider.close())

const portal = 'http://localhost:3000'

/** Walks from the till's button through the provider back to our server, as a browser does. */
async function walk(query: Record<string, string>, { cookie = true, seconds = 0 } = {}) {
  // The query is spread last so that a test can replace the shop's slug. It has to bring
  // `pos_return` or `handoff_key`, or the start is refused.
  const asked = new URLSearchParams({ intent: 'login', surface: 'pos', tenant_slug: shop.slug, ...query })
  const start = await service.app.request(`${portal}/auth/v1/oauth/google/start?${asked}`)
  if (start.status !== 302) return start
  // Following the redirect by itself would leave for the callback over the network and without the
  // cookie.
  const agreed = await fetch(start.headers.get('location') ?? '', { redirect: 'manual' })
  // Time passes between start and callback, the span that the callback measures against its 600
  // seconds.
  service.pass(seconds)
  // Just the name and value go back, as a browser sends them. The callback hashes the value and
  // compares it with the hash stored at the start.
  const kept = start.headers.get('set-cookie')?.split(';')[0] ?? ''
  return service.app.request(agreed.headers.get('location') ?? '', {
    headers: cookie ? { cookie: kept } : {},
  })
}

/**
 * A function, because `till` has no value until `beforeAll` has run.
 */
const toPage = () => ({ pos_return: `${till.origin}/` })
const landing = (answer: Response) => answer.headers.get('location')

it('offers only what is set up', async () => {
  const { body } = await till.auth('/settings', {}, undefined, 'GET')
  expect(body.vantu).toMatchObject({ passkeys: true, google: true, microsoft: false })
  const off = await service.app.request(
    `${portal}/auth/v1/oauth/microsoft/start?${new URLSearchParams({ tenant_slug: shop.slug, ...toPage() })}`,
  )
  // The return page is checked before the provider is looked up, so the error can already be sent
  // to the till.
  expect(landing(off)).toBe(`${till.origin}/#oauth_error=microsoft_disabled`)
})

it('comes back to the till with a ticket that opens it once', async () => {
  const person = await shop.hire('cashier')
  // The provider may write the address in other letter case than the store did, and the cashier
  // must still be found.
  provider.person = { sub: randomUUID(), email: person.email.toUpperCase(), email_verified: true }
  const back = landing(await walk(toPage())) ?? ''
  expect(back).toMatch(new RegExp(`^${till.origin}/#oauth_ticket=.{20,}$`))
  const ticket = back.split('=')[1]
  expect((await till.auth('/oauth/exchange', { ticket })).body.user.id).toBe(person.id)
  expect(await till.auth('/oauth/exchange', { ticket })).toMatchObject({
    status: 401,
    body: { code: 'oauth_ticket_expired' },
  })
  // Known from now on by the provider's own name for the person, whatever becomes of the address.
  provider.person = { sub: provider.person.sub, email: 'new@elsewhere.test' }
  // The first walk stored this subject with the account. The new address matches no staff, so the
  // stored subject alone opens the till.
  expect(landing(await walk(toPage()))).toContain('#oauth_ticket=')
  // The next person has the address, and a password from the owner.
  await resetPassword(database(), person.email, 'for-the-next-person')
  // The reset must end the tie between the old subject and the account, or the former holder would
  // still get in.
  expect(landing(await walk(toPage()))).toContain('#oauth_error=signup_disabled')
})

it('opens each of the accounts that stores have given the same address', async () => {
  const other = await newShop()
  const here = await shop.hire('cashier')
  const there = await other.hire('manager', here.email)
  const ask = async ({ slug }: Shop) => {
    const pos_return = `${service.till({ slug }).origin}/`
    const ticket = (landing(await walk({ tenant_slug: slug, pos_return })) ?? '').split('ticket=')[1]
    return (await service.till({ slug }).auth('/oauth/exchange', { ticket })).body.user.id
  }
  const sub = randomUUID()
  provider.person = { sub, email: here.email, email_verified: true }
  // The first walk ties the subject to both accounts at once, and the store that is asked for
  // decides which one opens.
  expect([await ask(shop), await ask(other)]).toEqual([here.id, there.id])
  provider.person = { sub, email: 'new@elsewhere.test' }
  expect([await ask(shop), await ask(other)]).toEqual([here.id, there.id])
})

it.each([
  ['a work account whose registration asks for all claims', { tid: randomUUID(), xms_edov: true }, 'ticket'],
  ['one whose registration does not', { tid: randomUUID() }, 'error'],
  ['a personal account', { tid: '9188040d-6c67-4c5b-b112-36a304b66dad' }, 'ticket'],
])('Microsoft: %s', async (_name, claims, outcome) => {
  // No case has `email_verified`: the address counts for the personal `tid`, and for another `tid`
  // only with `xms_edov`. `walk` starts at the Google route here too, so the claims alone make the
  // difference.
  provider.person = { sub: randomUUID(), email: shop.ownerEmail, ...claims }
  expect(landing(await walk(toPage()))).toContain(`#oauth_${outcome}=`)
})

it.each([
  [
    'an address that nobody here has',
    { email: 'nobody@example.test', email_verified: true },
    {},
    'signup_disabled',
  ],
  ['an address that the provider has not checked', { email: 'owner' }, {}, 'signup_disabled'],
  [
    'a token for another application',
    { email: 'owner', email_verified: true, aud: 'theirs' },
    {},
    'provider_failed',
  ],
  [
    'a token for another sign-in',
    { email: 'owner', email_verified: true, nonce: 'old' },
    {},
    'provider_failed',
  ],
  [
    'a link that somebody else has begun',
    { email: 'owner', email_verified: true },
    { cookie: false },
    'state_mismatch',
  ],
  ['a person who took too long', { email: 'owner', email_verified: true }, { seconds: 601 }, 'state_expired'],
])('refuses %s', async (_name, person, how, code) => {
  // The table is built before `beforeAll` creates the shop, so the word "owner" holds the place of
  // its address.
  const email = person.email === 'owner' ? shop.ownerEmail : person.email
  provider.person = { sub: randomUUID(), ...person, email }
  // 601 seconds exceed the 600 allowed, yet the state is kept for 3600, so even the late person is
  // led back to the till with a reason.
  expect(landing(await walk(toPage(), how))).toBe(`${till.origin}/#oauth_error=${code}`)
})

it.each([
  'https://evil.example/',
  'http://localhost.evil.example:3000/',
  'http://localhost:4000/',
  'javascript:alert(1)',
])('never hands a ticket to %s', async (pos_return) => {
  // The refusal comes at the start, as a plain page: an address that is not ours does not even
  // receive an error.
  expect((await walk({ pos_return })).status).toBe(400)
})

it('believes only a proxy on its own computer that it was reached by HTTPS', async () => {
  const query = new URLSearchParams({ tenant_slug: shop.slug, ...toPage() })
  const startFrom = async (remoteAddress: string) => {
    const headers = { 'x-forwarded-proto': 'https' }
    // Hono hands this object to the routes as `c.env`, where the Node server puts the real
    // connection.
    const env = { incoming: { socket: { remoteAddress } } }
    return (await service.app.request(`${portal}/auth/v1/oauth/google/start?${query}`, { headers }, env))
      .status
  }
  expect(await startFrom('203.0.113.5')).toBe(302)
  // What begins on an encrypted page never ends on an open one.
  expect(await startFrom('127.0.0.1')).toBe(400)
})

it('hands a store’s own domain the tickets of that store alone', async () => {
  const other = await newShop()
  const host = `${other.slug}.example`
  await database().platform((db) => db.rows`update stores set host = ${host} where id = ${other.id}`)
  const ask = (tenant_slug: string, email: string) => {
    provider.person = { sub: randomUUID(), email, email_verified: true }
    return walk({ tenant_slug, pos_return: `https://${host}/` })
  }
  const refused = `https://${host}/#oauth_error=signup_disabled`
  // The page's host decides the store, whatever slug is sent along, so an owner from elsewhere is
  // refused.
  expect(landing(await ask(shop.slug, shop.ownerEmail))).toBe(refused)
  expect(landing(await ask('', shop.ownerEmail))).toBe(refused)
  expect(landing(await ask('', other.ownerEmail))).toContain('#oauth_ticket=')
})

it('an application gets its ticket after the person has said that it is theirs', async () => {
  provider.person = { sub: randomUUID(), email: shop.ownerEmail, email_verified: true }
  // 32 bytes make 43 base64url characters, the exact length that the start accepts.
  const handoff_key = randomBytes(32).toString('base64url')
  const poll = async () => (await till.auth('/oauth/handoff', { handoff_key })).body
  // The foreign scheme is not refused but replaced by our own, as the link below shows.
  const page = await (await walk({ app_scheme: 'evil.app', handoff_key })).text()
  expect(page).toContain(`متجر ${shop.slug}`)
  expect(await poll()).toEqual({ status: 'pending' })

  const confirmation = page.match(/name="confirmation" value="([^"]+)"/)?.[1] ?? ''
  const confirmed = await service.app.request(`${portal}/auth/v1/oauth/confirm`, {
    method: 'POST',
    body: new URLSearchParams({ confirmation }),
  })
  const link = confirmed.headers.get('refresh') ?? ''
  expect(link).toMatch(/^0;url=vantupos:\/\/oauth\?oauth_ticket=/)
  // Confirming gives out two separate tickets for the same member, one by polling and one in the
  // link, so using the first does not spend the second.
  for (const ticket of [(await poll()).ticket, link.split('oauth_ticket=')[1]]) {
    expect((await till.auth('/oauth/exchange', { ticket })).body.user.email).toBe(shop.ownerEmail)
  }
})
