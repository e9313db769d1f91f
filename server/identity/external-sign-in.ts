import { type Context, Hono } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import { z } from 'zod'
import { appIdentifier, shortAppScheme } from '#src/core/app-links.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { isOwnPage, storeOf } from './addresses.ts'
import { memberOf } from './members.ts'
import { authorizationAddress, type OutsidePerson, type ProviderName, redeemCode } from './providers.ts'
import { type RefusedSignIn, recordRefusedSignIn } from './refused-sign-ins.ts'
import { askSecondFactor } from './second-factor.ts'
import { envelope, openSession } from './sessions.ts'
import {
  type AppReturn,
  giveTicket,
  type OauthState,
  randomText,
  readTicket,
  sha256,
  takeTicket,
} from './tickets.ts'
import { type Identity, readBody, type Visit, visitOf } from './visit.ts'
import { confirmationPage, refusedPage, returnPage } from './web-pages.ts'

/** How long a person may take at the provider, in seconds. */
const patience = 600
/** Whoever comes back too late is still led to where they belong. */
const remembered = patience * 6
const ticketSeconds = 120
const browserCookie = 'vantu_oauth'

const startQuery = z.object({
  tenant_slug: z.string().max(63).default(''),
  pos_return: z.url().optional(),
  app_scheme: z.string().optional(),
  handoff_key: z
    .string()
    .regex(/^[\w-]{43}$/)
    .optional(),
})
const ticketBody = z.object({ ...envelope, ticket: z.string().min(20).max(200) })

type Outcome = { ticket: string } | { error: string }
type FoundMember = { accountId: string; storeId: string; storeName: string }

/** Sign-in with an account at Google or Microsoft, by OpenID Connect. */
export function externalSignInRoutes(identity: Identity): Hono {
  const { database } = identity
  const now = () => identity.now()

  return (
    new Hono()
      .get('/oauth/:provider/start', async (c) => {
        const name = c.req.param('provider') as ProviderName
        const visit = visitOf(identity, c)
        const query = startQuery.safeParse(c.req.query())
        const back = query.success && (await returnOf(visit, query.data))
        if (!back) return refusedPage(c)
        const provider = Object.hasOwn(identity.providers, name) ? identity.providers[name] : undefined
        if (!provider) return goBack(c, back, { error: `${name}_disabled` })

        const browser = randomText()
        const state = randomText()
        const content: OauthState = {
          provider: name,
          storeSlug: query.data.tenant_slug,
          startedAt: visit.now.getTime(),
          nonce: randomText(),
          verifier: randomText(),
          browser: sha256(browser).toString('base64url'),
          redirectUri: `${visit.server.origin}${c.req.path.replace(/start$/, 'callback')}`,
          back,
        }
        const address = await authorizationAddress(provider, content, state).catch(reportProvider)
        if (!address) return goBack(c, back, { error: 'provider_failed' })
        await database.platform((db) =>
          giveTicket(db, 'oauth_state', content, { seconds: remembered, now: visit.now, text: state }),
        )
        setCookie(c, browserCookie, browser, {
          path: c.req.path.replace(/start$/, ''),
          httpOnly: true,
          sameSite: 'Lax',
          secure: visit.server.protocol === 'https:',
          maxAge: remembered,
        })
        return c.redirect(address)
      })

      .get('/oauth/:provider/callback', async (c) => {
        const visit = visitOf(identity, c)
        const { state = '', code = '', error } = c.req.query()
        const started = await database.platform((db) => takeTicket(db, 'oauth_state', state, visit.now))
        if (!started) return refusedPage(c)
        const { back } = started
        const name = started.provider as ProviderName
        const provider = identity.providers[name]
        const browser = sha256(getCookie(c, browserCookie) ?? '').toString('base64url')
        // Somebody else's sign-in, sent here as a link, would put this person into that account.
        if (browser !== started.browser || name !== c.req.param('provider')) {
          return goBack(c, back, { error: 'state_mismatch' })
        }
        if (visit.now.getTime() - started.startedAt > patience * 1000) {
          return goBack(c, back, { error: 'state_expired' })
        }
        if (error || !provider) {
          return goBack(c, back, { error: error === 'access_denied' ? 'cancelled' : 'provider_failed' })
        }
        const person = await redeemCode(provider, code, started, visit.now).catch(reportProvider)
        if (!person) return goBack(c, back, { error: 'provider_failed' })

        let turnedAway: RefusedSignIn | undefined
        const found = await database
          .platform(async (db): Promise<{ error: string } | FoundMember> => {
            // The ticket goes to the page that asked, so that page's address decides.
            const page = 'page' in back ? new URL(back.page) : visit.page
            const store = await storeOf(db, identity, { ...visit, page }, started.storeSlug)
            const accounts = await accountsOf(db, name, person)
            if (accounts.length === 0) return { error: 'signup_disabled' }
            if (store) turnedAway = { store, accounts, deviceKey: undefined }
            const { accountId, storeId } = await memberOf(db, accounts, store)
            return { accountId, storeId, storeName: store?.name ?? '' }
          })
          .catch(async (refusal) => {
            const outcome = refusedMember(refusal)
            const reason = refusal.message
            if (turnedAway) await recordRefusedSignIn(database, { ...turnedAway, reason }, visit)
            return outcome
          })
        if ('error' in found) return goBack(c, back, found)
        const { accountId, storeId } = found
        if ('page' in back) {
          const ticket = await database.platform((db) =>
            giveTicket(db, 'oauth', { accountId, storeId }, { seconds: ticketSeconds, now: visit.now }),
          )
          return goBack(c, back, { ticket })
        }
        // An application waits for the ticket on the strength of a key that came with the link. Whoever was sent such
        // a link by somebody else must see what they are about to open.
        const confirmation = await database.platform((db) =>
          giveTicket(
            db,
            'oauth_confirmation',
            { accountId, storeId, app: back },
            { seconds: patience, now: visit.now },
          ),
        )
        return confirmationPage(c, { action: '../confirm', confirmation, storeName: found.storeName })
      })

      .post('/oauth/confirm', async (c) => {
        const { confirmation } = await c.req.parseBody()
        const answer = await database.platform(async (db) => {
          const confirmed = await takeTicket(db, 'oauth_confirmation', String(confirmation), now())
          if (!confirmed) return null
          const { app, ...member } = confirmed
          const options = { seconds: ticketSeconds, now: now() }
          await giveTicket(db, 'oauth_handoff', member, { ...options, text: app.handoffKey })
          return { app, ticket: await giveTicket(db, 'oauth', member, options) }
        })
        if (!answer) return refusedPage(c)
        return returnPage(c, appLink(answer.app, { ticket: answer.ticket }))
      })

      // The same answer again until it runs out: a phone that was asleep may have missed the first.
      .post('/oauth/handoff', async (c) => {
        const body = await readBody(c, z.object({ handoff_key: z.string().max(100) }))
        const answer = await database.platform(async (db) => {
          const found = await readTicket(db, 'oauth_handoff', body.handoff_key, now())
          if (!found) return { status: 'pending' }
          if ('error' in found) return { status: 'error', error: found.error }
          const ticket = await giveTicket(db, 'oauth', found, { seconds: ticketSeconds, now: now() })
          return { status: 'ready', ticket }
        })
        return c.json(answer)
      })

      .post('/oauth/exchange', async (c) => {
        const visit = visitOf(identity, c)
        const body = await readBody(c, ticketBody)
        const { member, challenge } = await database.platform(async (db) => {
          const member = await memberBehind(db, 'oauth', body.ticket, visit.now)
          return { member, challenge: await askSecondFactor(db, member, visit.now) }
        })
        return c.json(challenge ?? (await openSession(database, member, body, visit, 'بحساب خارجي')))
      })

      .post('/sso/pos-exchange', async (c) => {
        const visit = visitOf(identity, c)
        const body = await readBody(c, ticketBody)
        const member = await database.platform((db) => memberBehind(db, 'sso', body.ticket, visit.now))
        return c.json(await openSession(database, member, body, visit, 'من منطقة الإدارة', { byLink: true }))
      })
  )

  async function returnOf(
    visit: Visit,
    asked: z.output<typeof startQuery>,
  ): Promise<OauthState['back'] | null> {
    if (asked.handoff_key) {
      // Only our own application may be opened with a ticket.
      const scheme = asked.app_scheme === appIdentifier ? appIdentifier : shortAppScheme
      return { scheme, handoffKey: asked.handoff_key }
    }
    const page = asked.pos_return ? new URL(asked.pos_return) : null
    if (!page || !(await database.platform((db) => isOwnPage(db, identity, visit, page)))) return null
    return { page: `${page.origin}${page.pathname}` }
  }

  async function goBack(c: Context, back: OauthState['back'], outcome: Outcome): Promise<Response> {
    if ('page' in back) {
      const [name, value] = Object.entries(outcome)[0] as [string, string]
      return c.redirect(`${back.page}#oauth_${name}=${encodeURIComponent(value)}`)
    }
    if ('error' in outcome) {
      await database.platform((db) =>
        giveTicket(db, 'oauth_handoff', outcome, {
          seconds: ticketSeconds,
          now: now(),
          text: back.handoffKey,
        }),
      )
    }
    return returnPage(c, appLink(back, outcome))
  }
}

function appLink({ scheme }: AppReturn, outcome: Outcome): string {
  const [name, value] = Object.entries(outcome)[0] as [string, string]
  return `${scheme}://oauth?oauth_${name}=${encodeURIComponent(value)}`
}

function reportProvider(error: unknown): null {
  console.error('Outside sign-in failed:', error instanceof Error ? error.message : error)
  return null
}

/** The accounts that this person has used before, and those with the address that the provider vouches for. */
async function accountsOf(db: Db, provider: string, { subject, email }: OutsidePerson): Promise<string[]> {
  await db.rows`
    insert into platform.provider_identities (provider, subject, account_id)
    select ${provider}, ${subject}, user_id from staff where email = ${email} on conflict do nothing`
  const known = await db.rows<{ account_id: string }>`
    select account_id from platform.provider_identities where provider = ${provider} and subject = ${subject}`
  return known.map(({ account_id }) => account_id)
}

function refusedMember(error: unknown): { error: string } {
  if (!(error instanceof Refusal)) throw error
  return { error: error.code === 'user_banned' ? 'user_banned' : 'signup_disabled' }
}

async function memberBehind(db: Db, kind: 'oauth' | 'sso', ticket: string, now: Date) {
  const found = await takeTicket(db, kind, ticket, now)
  if (!found) {
    throw new Refusal('انتهت صلاحية تذكرة الدخول الفوري — سجّل الدخول بالبريد أو عبر Google', {
      status: 401,
      code: `${kind}_ticket_expired`,
    })
  }
  return memberOf(db, found.accountId, { id: found.storeId })
}
