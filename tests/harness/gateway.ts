import { once } from 'node:events'
import { request as ask, createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { getRequestListener } from '@hono/node-server'
import { Hono } from 'hono'
import { pageFiles } from '#server/http/page.ts'
import { testServer } from './run.ts'
import { type RunningServer, runServer } from './server.ts'

/**
 * What happens to a posting on its way: it gets this status and no more, or some other system's page; or it is posted,
 * and the answer is lost, cut in the middle, or stops there without an end.
 */
export type Accident = 'lost' | 'cut' | 'stopped' | 'login page' | 429 | 500 | 502

const tillPage = fileURLToPath(new URL('../../.cache/till', import.meta.url))

export type Gateway = Awaited<ReturnType<typeof openGateway>>

/**
 * A server of its own for one test, on the database of all, behind a proxy that serves the page with the till of the
 * journeys. The address stays the same while the server is stopped and started.
 */
export async function openGateway() {
  const { databaseUrl, dataFolder } = testServer()
  const settings = { DATABASE_URL: databaseUrl, DATA_FOLDER: dataFolder }
  const page = getRequestListener(new Hono().get('*', pageFiles({ page: tillPage })).fetch)
  let server: RunningServer | null = await runServer(settings)

  const gateway = {
    port: 0,
    /** For the next postings, one each. */
    accidents: [] as Accident[],
    /** Every sale that the server was given, in the order of its coming, and whether it came out of a queue. */
    sales: [] as { id: string; queued: boolean }[],
    /** How many postings got 429 or 500, of which the cashier hears. */
    refused: 0,
    get isUp() {
      return server !== null
    },
    async stop(signal: 'SIGTERM' | 'SIGKILL') {
      const stopped = server
      server = null
      await stopped?.end(signal)
    },
    async start() {
      server ??= await runServer(settings)
    },
    async close() {
      listener.close()
      listener.closeAllConnections()
      await gateway.stop('SIGTERM')
    },
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { method, url = '', headers } = request
    if (!server) return request.socket.destroy()
    if (!/^\/(rest|auth|api|media)\/|^\/(config\.json|manifest\.webmanifest)/.test(url)) {
      return page(request, response)
    }
    const body = Buffer.concat(await request.toArray())
    const isPosting = method === 'POST' && /\/rpc\/(post|open|close)_|\/(customers|posting)$/.test(url)
    const accident = isPosting ? gateway.accidents.shift() : undefined
    if (typeof accident === 'number') {
      if (accident < 502) gateway.refused += 1
      return response.writeHead(accident).end()
    }
    if (accident === 'login page') return response.writeHead(200).end('<html>Welcome to our network</html>')
    if (url.endsWith('/rpc/post_sale')) {
      const { id, offline_synced: queued = false } = JSON.parse(body.toString()).p_sale
      gateway.sales.push({ id, queued })
    }
    // No connection is kept: a server that is told to end would wait for it.
    const { port } = new URL(server.origin)
    ask(
      { port, method, path: url, headers: { ...headers, connection: 'close' }, agent: false },
      async (answered) => {
        if (accident === 'lost') answered.resume().once('end', () => request.socket.destroy())
        else if (accident) {
          const whole = Buffer.concat(await answered.toArray())
          response.writeHead(200, { 'Content-Type': 'application/json' }).write(whole.subarray(0, 20))
          if (accident === 'cut') response.end()
        }
        // The page may have gone while the server was at work.
        else if (response.destroyed) answered.resume()
        else
          pipeline(
            answered,
            response.writeHead(answered.statusCode ?? 500, answered.headers),
            () => undefined,
          )
      },
    )
      .on('error', () => request.socket.destroy())
      .end(body)
  }

  const listener = createServer((request, response) => {
    // The browser may be gone before its request has been read.
    answer(request, response).catch(() => request.socket.destroy())
  })
  listener.listen(0, '127.0.0.1')
  await once(listener, 'listening')
  gateway.port = (listener.address() as AddressInfo).port
  return gateway
}
