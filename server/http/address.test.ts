/*
 * Sends requests with a made-up peer and forwarded header through a small app and checks whom the
 * server takes for the visitor. The believed proxies are state of the module, so each case sets
 * them first.
 */
import { Hono } from 'hono'
import { afterAll, expect, it } from 'vitest'
import { readProxies } from '../settings.ts'
import { believeProxies, clientAddress, isBehindProxy } from './address.ts'

// Puts back the default list that the cases replaced.
afterAll(() => believeProxies(readProxies()))

const shop = '203.0.113.5'

it.each([
  ['nobody in between', shop, undefined, shop],
  ['a visitor who names somebody else', shop, '198.51.100.1', shop],
  ['a proxy on this computer', '::ffff:127.0.0.1', shop, shop],
  ['one that is named, and a visitor who invents others', '10.0.0.5', `198.51.100.1, ${shop}`, shop],
  ['one behind another', '172.18.0.3', `198.51.100.1, ${shop}, 10.0.0.5`, shop],
  ['one of a network, seen by IPv6', '::ffff:172.18.0.3', '2001:db8::7', '2001:db8::7'],
  ['one that nobody has named', '10.0.0.6', shop, '10.0.0.6'],
  ['a proxy that asks for itself', '10.0.0.5', undefined, '10.0.0.5'],
  ['somebody in the network of the proxies', '127.0.0.1', '172.18.0.9, 172.18.0.3', '172.18.0.9'],
])('%s', async (_way, peer, forwarded, visitor) => {
  believeProxies(readProxies('10.0.0.5, 172.16.0.0/12'))
  const app = new Hono().get('/', (c) => c.json([clientAddress(c), isBehindProxy(c)]))
  const headers = forwarded ? { 'x-forwarded-for': forwarded } : undefined
  // The third argument becomes `c.env`, from which the peer's address is read.
  const reply = await app.request('/', { headers }, { incoming: { socket: { remoteAddress: peer } } })
  const isProxy = peer !== shop && peer !== '10.0.0.6'
  expect(await reply.json()).toEqual([visitor, isProxy])
})

it.each(['10.0.0', '10.0.0.0/33', 'proxy.example', '10.0.0.0/x'])('refuses %s as a proxy', (text) => {
  expect(() => readProxies(text)).toThrow('no address or network')
})
