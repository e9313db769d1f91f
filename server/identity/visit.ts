import type { Context } from 'hono'
import type { z } from 'zod'
import type { Caller } from '../caller.ts'
import type { Database } from '../database/connection.ts'
import { clientAddress, isBehindProxy } from '../http/address.ts'
import { type IsLong, largestBody, readJson } from '../http/read-json.ts'
import { Refusal } from '../refusal.ts'
import type { Providers } from './providers.ts'
import { verifyToken } from './tokens.ts'

/** What every part of the sign-in service works with. */
export interface Identity {
  database: Database
  /** The domain below which the stores have their addresses; it may carry a port. Empty: none. */
  siteDomain: string
  providers: Providers
  now(): Date
}

/** From where and when somebody asks. */
export interface Visit {
  now: Date
  address: string | null
  /** The page that asks. */
  page: URL
  /** Where this server was reached. */
  server: URL
}

export function visitOf(identity: Identity, c: Context): Visit {
  const server = new URL(c.req.url)
  const forwarded = c.req.header('x-forwarded-proto')?.split(',')[0]?.trim()
  if (forwarded === 'https' && isBehindProxy(c)) server.protocol = 'https:'
  const origin = c.req.header('origin') ?? ''
  return {
    now: identity.now(),
    address: clientAddress(c),
    page: URL.canParse(origin) ? new URL(origin) : server,
    server,
  }
}

export async function readBody<Schema extends z.ZodType>(
  c: Context,
  schema: Schema,
  { largest = largestBody.stranger, isLong }: { largest?: number; isLong?: IsLong } = {},
): Promise<z.output<Schema>> {
  const body = await readJson(c, largest, isLong)
  const parsed = schema.safeParse(body)
  if (parsed.success) return parsed.data
  const details = parsed.error.issues[0]?.path.join('.')
  throw new Refusal('البيانات المرسلة غير صالحة', { code: 'validation_failed', details })
}

const bearerOf = (c: Context) => c.req.header('authorization')?.replace(/^bearer\s+/i, '') ?? ''

/** Who sends this request, if anybody has signed in. */
export function callerOf(identity: Identity, c: Context): Caller | null {
  const caller = verifyToken(bearerOf(c), identity.now().getTime())
  return caller && { ...caller, address: clientAddress(c) }
}

/** Signing out works with a token that has run out overnight. */
export function leavingCaller(c: Context): Caller | null {
  const caller = verifyToken(bearerOf(c), 0)
  return caller && { ...caller, address: clientAddress(c) }
}
