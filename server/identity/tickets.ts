import { createHash, randomBytes } from 'node:crypto'
import type { Db } from '../database/connection.ts'

/** What is handed out once and must come back soon, with what the server has to remember until then. */
export interface Tickets {
  /** The second step of a sign-in. */
  mfa: { accountId: string; storeId: string }
  passkey_login: { challenge: string; origin: string; rpId: string }
  passkey_registration: { challenge: string; origin: string; rpId: string; accountId: string }
  biometric_login: { challenge: string; credentialId: string }
  /** A sign-in at an outside provider that is on its way. */
  oauth_state: OauthState
  /** Signed in at the provider; the person still has to say that they asked for it. */
  oauth_confirmation: { accountId: string; storeId: string; app: AppReturn }
  /** What an application that polls will find. */
  oauth_handoff: { accountId: string; storeId: string } | { error: string }
  oauth: { accountId: string; storeId: string }
  sso: { accountId: string; storeId: string }
}

export interface OauthState {
  provider: string
  storeSlug: string
  startedAt: number
  nonce: string
  verifier: string
  /** SHA-256 of the browser's cookie: whoever started comes back. */
  browser: string
  redirectUri: string
  back: { page: string } | AppReturn
}

export interface AppReturn {
  scheme: string
  handoffKey: string
}

export const randomText = (): string => randomBytes(32).toString('base64url')

export const sha256 = (text: string): Buffer => createHash('sha256').update(text).digest()

export async function giveTicket<Kind extends keyof Tickets>(
  db: Db,
  kind: Kind,
  content: Tickets[Kind],
  { seconds, now, text = randomText() }: { seconds: number; now: Date; text?: string },
): Promise<string> {
  await db.rows`delete from platform.tickets where expires_at < now() - interval '1 hour'`
  await db.rows`
    insert into platform.tickets (key, kind, content, expires_at)
    values (${sha256(text)}, ${kind}, ${JSON.stringify(content)}, ${new Date(now.getTime() + seconds * 1000)})
    on conflict (key) do update set content = excluded.content, expires_at = excluded.expires_at
      where tickets.kind = excluded.kind`
  return text
}

/** The content of a ticket, once. */
export async function takeTicket<Kind extends keyof Tickets>(
  db: Db,
  kind: Kind,
  text: string,
  now: Date,
): Promise<Tickets[Kind] | undefined> {
  return db.value<Tickets[Kind]>`
    delete from platform.tickets where key = ${sha256(text)} and kind = ${kind} and expires_at > ${now}
    returning content`
}

/** The content of a ticket that stays good: a mistyped code may be typed again. */
export async function readTicket<Kind extends keyof Tickets>(
  db: Db,
  kind: Kind,
  text: string,
  now: Date,
): Promise<Tickets[Kind] | undefined> {
  return db.value<Tickets[Kind]>`
    select content from platform.tickets where key = ${sha256(text)} and kind = ${kind} and expires_at > ${now}`
}
