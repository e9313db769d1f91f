import { randomBytes } from 'node:crypto'
import { type Database, openDatabase } from '#server/database/connection.ts'
import { hashSecret } from '#server/identity/passwords.ts'
import { addMember, createStore } from '#server/seed/stores.ts'
import { ApiClient } from '#src/core/api-client.ts'
import type { PlatformConfig } from '#src/core/config.ts'
import { testServer } from './run.ts'

export interface TestStore {
  id: string
  slug: string
  /** Signed in as the owner. */
  owner: ApiClient
  /** Signed in as somebody of this role; the same person each time, unless permissions are given. */
  as(role: string, permissions?: Record<string, boolean>): Promise<ApiClient>
  /** Where a browser finds the store. */
  address: string
  signIn: { email: string; password: string }
}

export const testPassword = 'vantu-test-password'

/** A store that no other test knows, so that tests run side by side and in any order. */
export async function newStore(wanted: { type?: string; country?: string } = {}): Promise<TestStore> {
  const slug = `t${randomBytes(6).toString('hex')}`
  const email = `owner@${slug}.test`
  const { storeId } = await createStore(database(), {
    slug,
    name: 'متجر التجربة',
    businessType: wanted.type,
    country: wanted.country,
    owner: { email, name: 'المالك', password: testPassword },
  })
  const people = new Map<string, Promise<ApiClient>>()
  const port = new URL(testServer().origin).port
  return {
    id: storeId,
    slug,
    address: `http://${slug}.localhost:${port}`,
    signIn: { email, password: testPassword },
    owner: await signedIn(slug, email),
    as(role, permissions) {
      const known = permissions ? undefined : people.get(role)
      const person = known ?? hire(storeId, slug, role, permissions)
      if (!permissions) people.set(role, person)
      return person
    },
  }
}

async function hire(storeId: string, slug: string, role: string, permissions?: Record<string, boolean>) {
  const email = `${role}.${randomBytes(4).toString('hex')}@${slug}.test`
  const passwordHash = await hashSecret(testPassword)
  await database().platform(async (db) => {
    await db.value`select set_config('vantu.store', ${storeId}, true)`
    await addMember(db, { email, name: role, role, passwordHash, permissions })
  })
  return signedIn(slug, email)
}

/** The same person at a second device. */
export async function atAnotherTill({ slug }: TestStore, person: ApiClient): Promise<ApiClient> {
  const { email } = (await person.auth('/user', undefined, { method: 'GET' })) as { email: string }
  return signedIn(slug, email, 'other')
}

async function signedIn(slug: string, email: string, device = 'test'): Promise<ApiClient> {
  let token: string | null = null
  const client = new ApiClient(await configOf(slug), () => token)
  const answer = (await client.auth('/token?grant_type=password', {
    email,
    password: testPassword,
    surface: 'pos',
    tenant_slug: slug,
    // Everybody stands at a device of their own.
    device_key: `${device}-${email.replace(/\W/g, '-')}`,
    device: { platform: 'web', form_factor: 'desktop', standalone: false },
  })) as { access_token: string }
  token = answer.access_token
  return client
}

/** What a page of this store works with. */
export async function configOf(slug: string | null): Promise<PlatformConfig> {
  const { origin } = testServer()
  const { anonKey, siteDomain } = await published(origin)
  return {
    apiUrl: origin,
    anonKey,
    siteDomain,
    sitePort: null,
    portalUrl: null,
    restUrl: `${origin}/rest/v1`,
    authUrl: `${origin}/auth/v1`,
    tenantSlug: slug,
    host: '127.0.0.1',
    customHost: false,
  }
}

let config: Promise<{ anonKey: string; siteDomain: string }> | undefined
const published = (origin: string) => {
  config ??= fetch(`${origin}/config.json`).then((reply) => reply.json())
  return config
}

let opened: Database | undefined
/** For what no address offers: making stores, and looking at what really stands in the tables. */
export function database(): Database {
  opened ??= openDatabase(testServer().databaseUrl, 2)
  return opened
}
