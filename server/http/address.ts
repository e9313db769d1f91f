import { getConnInfo } from '@hono/node-server/conninfo'
import type { Context } from 'hono'

const loopback = /^(::1|127\.|::ffff:127\.)/

const peer = (c: Context): string | null => (c.env?.incoming ? (getConnInfo(c).remote.address ?? null) : null)

/** Only a proxy on this computer is believed in what it says of a request. */
export const isBehindProxy = (c: Context): boolean => loopback.test(peer(c) ?? '')

/** Where a request comes from. */
export function clientAddress(c: Context): string | null {
  const forwarded = isBehindProxy(c) && c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim()
  return forwarded || peer(c)
}

export const isLocal = (c: Context): boolean => loopback.test(clientAddress(c) ?? '::1')
