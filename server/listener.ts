import { addAbortListener } from 'node:events'
import type { RequestListener, Server } from 'node:http'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { Hono } from 'hono'
import type { Database } from './database/connection.ts'
import { eInvoicing } from './einvoice/issue.ts'
import { startSending } from './einvoice/sender.ts'
import { believeProxies } from './http/address.ts'
import { createApp } from './http/app.ts'
import { identityRoutes } from './identity/routes.ts'
import { startRecurring } from './recurring-runner.ts'
import type { Settings } from './settings.ts'

const root = fileURLToPath(new URL('..', import.meta.url))

/**
 * Tables, procedures and sign-in, and the page: as it was built, or straight from its sources. `ending` says that the server
 * has been told to end.
 */
export async function requestListener(
  { dataFolder, siteDomain, portalUrl, proxies, development }: Settings,
  database: Database,
  server: Server,
  ending: AbortSignal,
): Promise<RequestListener> {
  believeProxies(proxies)
  const app = await createApp({
    database,
    siteDomain,
    portalUrl,
    identity: identityRoutes({ database, dataFolder, siteDomain }),
    files: development ? undefined : { page: join(root, 'dist'), earlier: join(dataFolder, 'earlier-pages') },
  })
  if (development) await addSources(app, server, ending)
  const sending = startSending(eInvoicing(database))
  const recurring = startRecurring(database)
  server.once('close', () => {
    void sending.stop()
    void recurring.stop()
  })
  return getRequestListener(app.fetch)
}

async function addSources(app: Hono, server: Server, ending: AbortSignal): Promise<void> {
  const { createServer } = await import('vite')
  // The database writes below the project too. What the server shares with the page begins both anew: a page that was told
  // before would reload while there is no server.
  const ignored = ['data', 'dist', '.cache', 'src/access', 'src/core', 'src/domain']
  const watch = { ignored: ignored.map((folder) => join(root, folder, '**')) }
  const vite = await createServer({ root, server: { middlewareMode: true, hmr: { server }, watch } })
  // An open page keeps its connection to Vite, and the server would wait for that.
  addAbortListener(ending, () => void vite.close())
  app.get('/service-worker.js', (c) => c.body(leavingWorker, 200, { 'Content-Type': 'text/javascript' }))
  app.get('*', (c) => {
    const { incoming, outgoing } = c.env as HttpBindings
    vite.middlewares(incoming, outgoing)
    return RESPONSE_ALREADY_SENT
  })
}

/** Takes the place of the built page's, which would go on showing that page. */
const leavingWorker = `
self.addEventListener('install', () => self.skipWaiting())
self.addEventListener('activate', (event) => event.waitUntil(leave()))

async function leave() {
  await self.registration.unregister()
  for (const page of await self.clients.matchAll()) page.navigate(page.url)
}
`
