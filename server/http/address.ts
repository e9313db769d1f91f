import { type BlockList, isIP } from 'node:net'
import { getConnInfo } from '@hono/node-server/conninfo'
import type { Context } from 'hono'
import { readProxies } from '../settings.ts'

const loopback = /^(::1|127\.|::ffff:127\.)/

let proxies = readProxies()

/** Called at start, before the first request: who is believed in what they say of other people's requests. */
export function believeProxies(believed: BlockList): void {
  proxies = believed
}

const isProxy = (address: string | null): boolean =>
  address !== null && proxies.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')

const peer = (c: Context): string | null => (c.env?.incoming ? (getConnInfo(c).remote.address ?? null) : null)

export const isBehindProxy = (c: Context): boolean => isProxy(peer(c))

/** Where a request comes from: each proxy on its way has added whom it heard it from. */
export function clientAddress(c: Context): string | null {
  const from = peer(c)
  if (!isProxy(from)) return from
  const named = (c.req.header('x-forwarded-for') ?? '').split(',').flatMap((part) => part.trim() || [])
  return named.findLast((address) => !isProxy(address)) ?? named[0] ?? from
}

export const isLocal = (c: Context): boolean => loopback.test(clientAddress(c) ?? '::1')
