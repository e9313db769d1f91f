import { getConnInfo } from '@hono/node-server/conninfo'
import type { Context } from 'hono'

const loopback = /^(::1|127\.|::ffff:127\.)/

const peer = (c: Context): string | null => (c.env?.incoming ? (getConnInfo(c).remote.address ?? null) : null)

/** Where a request comes from. Only a proxy on this computer is believed when it names somebody else. */
export function clientAddress(c: Context): string | null {
  const address = peer(c)
  if (!address || !loopback.test(address)) return address
  return c.req.header('x-forwarded-for')?.split(',').at(-1)?.trim() || address
}

export const isLocal = (c: Context): boolean => loopback.test(clientAddress(c) ?? '::1')
