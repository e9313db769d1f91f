/*
 * Runs the server's app in the test's own process and calls it without opening a port.
 * `signInService` builds the app round a movable clock, and its `till` gives a client that speaks
 * for one store from one device and network address. `newShop` writes a store and its owner
 * straight into the database that the app also uses, so a test makes a shop, puts a till in front
 * of it and signs in.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Hono } from 'hono'
import { createApp } from '#server/http/app.ts'
import { hashSecret } from '#server/identity/passwords.ts'
import { identityRoutes } from '#server/identity/routes.ts'
import { addMember, createStore } from '#server/seed/stores.ts'
import { database } from './harness/store.ts'

/**
 * Shared by `newShop`, `hire` and the till's defaults, so a test names a password only when it
 * wants a different one.
 */
export const password = 'right-password'

/** The whole server inside the test, with a clock that the test turns and settings that it chooses. */
export async function signInService(env: Record<string, string> = {}) {
  // Stands still until `pass` moves it, so a test reaches an expiry without waiting: `pass(60)`
  // adds 60,000 ms.
  let now = Date.now()
  // `env` is spread last, so a test can replace even the secret. The random folder name keeps
  // services apart.
  const identity = identityRoutes({
    database: database(),
    dataFolder: join(tmpdir(), `vantu-${randomUUID()}`),
    env: { SERVER_SECRET: 'a secret of the tests, long enough to do', ...env },
    now: () => new Date(now),
  })
  const app = await createApp({ database: database(), identity })
  return {
    app,
    now: () => new Date(now),
    pass(seconds: number) {
      now += seconds * 1000
    },
    /** A till in front of this store. */
    till: (store: { slug: string }, address = '10.0.0.1') => new Till(app, store.slug, address),
  }
}

export type SignInService = Awaited<ReturnType<typeof signInService>>

export interface Answer {
  status: number
  // biome-ignore lint/suspicious/noExplicitAny: each test knows what it asked for.
  body: any
  headers: Headers
}

export class Till {
  /**
   * One for the life of the till, so two tills of the same store count as two devices.
   */
  readonly deviceKey = `till-${randomUUID()}`
  readonly origin: string
  private readonly app: Hono
  private readonly slug: string
  private readonly address: string

  constructor(app: Hono, slug: string, address: string) {
    this.app = app
    this.slug = slug
    this.address = address
    this.origin = `http://${slug}.localhost:3000`
  }

  /**
   * A string body goes out as it stands, which lets a test send broken JSON; anything else is
   * serialised. Headers given here win over the defaults, the origin included.
   */
  async send(
    method: string,
    path: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<Answer> {
    // The third argument becomes Hono's `env`, shaped like that of its Node adapter, so the app
    // can find a caller's address without a socket.
    const answer = await this.app.request(
      `${this.origin}${path}`,
      {
        method,
        headers: { origin: this.origin, 'content-type': 'application/json', ...headers },
        ...(body !== undefined && { body: typeof body === 'string' ? body : JSON.stringify(body) }),
      },
      { incoming: { socket: { remoteAddress: this.address } } },
    )
    const text = await answer.text()
    const isJson = answer.headers.get('content-type')?.includes('json')
    // An empty body stays an empty string even when it is labelled JSON, because parsing it would
    // throw.
    return { status: answer.status, headers: answer.headers, body: isJson && text ? JSON.parse(text) : text }
  }

  /** A call of the sign-in service, as the login screen makes it. */
  auth(path: string, body: object = {}, token?: string, method = 'POST'): Promise<Answer> {
    // `body` comes last, so a test can pose as another device, surface or store.
    const said = {
      surface: 'pos',
      tenant_slug: this.slug,
      device_key: this.deviceKey,
      device: { platform: 'web', form_factor: 'desktop', standalone: false, label: 'صندوق 1' },
      ...body,
    }
    // A `Request` with the method GET may not carry a body, so the device's details are left out.
    const isRead = method === 'GET'
    return this.send(method, `/auth/v1${path}`, isRead ? undefined : said, bearer(token))
  }

  signIn(email: string, typed = password): Promise<Answer> {
    return this.auth('/token?grant_type=password', { email, password: typed })
  }

  /** Types the password again, as whoever changes it or sets up an authenticator app must. */
  prove(email: string, token: string, typed = password): Promise<Answer> {
    return this.auth('/token?grant_type=password', { email, password: typed, verify_only: true }, token)
  }

  refresh(refreshToken: string): Promise<Answer> {
    return this.auth('/token?grant_type=refresh_token', { refresh_token: refreshToken })
  }

  rpc(name: string, args: object, token: string): Promise<Answer> {
    return this.send('POST', `/rest/v1/rpc/${name}`, args, bearer(token))
  }
}

const bearer = (token?: string): Record<string, string> => (token ? { authorization: `Bearer ${token}` } : {})

export interface Shop {
  id: string
  slug: string
  ownerId: string
  ownerEmail: string
  /** With an account of another store they share it, as could be until each store made its own. */
  hire(role: string, email?: string, accountId?: string): Promise<{ id: string; email: string }>
}

export async function newShop(): Promise<Shop> {
  // Twelve random hex digits keep shops apart in a database that tests share; the owner's address
  // is built on them too.
  const slug = `s${randomBytes(6).toString('hex')}`
  const ownerEmail = `owner@${slug}.test`
  const { storeId, ownerId } = await createStore(database(), {
    slug,
    name: `متجر ${slug}`,
    owner: { email: ownerEmail, name: 'المالك', password },
  })
  return {
    id: storeId,
    slug,
    ownerId,
    ownerEmail,
    async hire(role, email = `${role}-${randomBytes(3).toString('hex')}@${slug}.test`, accountId) {
      const passwordHash = await hashSecret(password)
      const id = await database().platform(async (db) => {
        // `true` limits the setting to the current transaction, so it has to be made on the same
        // `db` as `addMember`, and before it.
        await db.value`select set_config('vantu.store', ${storeId}, true)`
        return addMember(db, { email, name: role, role, passwordHash, accountId })
      })
      return { id, email }
    },
  }
}
