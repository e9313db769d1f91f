import { randomUUID } from 'node:crypto'
import { type Context, Hono, type MiddlewareHandler } from 'hono'
import { cors } from 'hono/cors'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { fallbackAnonKey } from '#src/core/build-settings.ts'
import { isUuid } from '#src/domain/is-uuid.ts'
import type { Caller } from '../caller.ts'
import type { Database } from '../database/connection.ts'
import { FileAnswer } from '../file-answer.ts'
import { storeNamedBy, verifyToken } from '../identity/tokens.ts'
import { callProcedure, JsonText } from '../procedure.ts'
import { loadProcedures } from '../procedures/registry.ts'
import { Refusal } from '../refusal.ts'
import { findPicture } from '../tables/pictures.ts'
import { clientAddress } from './address.ts'
import { packedJson } from './compression.ts'
import { failureOf } from './failure.ts'
import { type PageFolders, pageFiles } from './page.ts'
import { assertSize, hearOut, largestBody, readJson } from './read-json.ts'
import { tableRoutes } from './tables.ts'

export interface AppOptions {
  database: Database
  /** The domain below which each store has its address; it may carry a port. */
  siteDomain?: string | undefined
  /** The account portal that the page links to. */
  portalUrl?: string | undefined
  /** What callers without a session show. It opens only what everybody may see. */
  anonKey?: string | undefined
  /** The sign-in service, below `/auth/v1`. */
  identity?: Hono | undefined
  /** Without them somebody else serves the page. */
  files?: PageFolders | undefined
}

/** Everything that the server answers. */
export async function createApp(options: AppOptions): Promise<Hono> {
  const { database, anonKey = fallbackAnonKey } = options
  const procedures = await loadProcedures()
  const app = new Hono()

  app.onError(async (error, c) => {
    await hearOut(c)
    const id = c.res.headers.get('x-request-id') ?? ''
    const store = storeNamedBy(tokenOf(c)) ?? new URL(c.req.url).hostname
    const asked = { id, store, request: `${c.req.method} ${c.req.path}`, isTold: database.isOut(error) }
    const { status, body } = failureOf(error, asked)
    return c.json(body, status as ContentfulStatusCode)
  })
  app.use((c, next) => {
    c.header('X-Content-Type-Options', 'nosniff')
    c.header('Referrer-Policy', 'strict-origin-when-cross-origin')
    c.header('X-Request-Id', randomUUID().slice(0, 8))
    return next()
  })
  // Native shells, and stores whose page lies on a host of its own, ask from other origins. Who somebody is stands in
  // the token that the request carries, never in a cookie, so any origin may ask.
  const preflight = cors({ origin: '*', maxAge: 86_400 })
  const anywhere: MiddlewareHandler = (c, next) => {
    if (c.req.method === 'OPTIONS') return preflight(c, next)
    // That middleware would have the bytes of every answer copied piece by piece.
    c.header('Access-Control-Allow-Origin', '*')
    c.header('Access-Control-Expose-Headers', 'Content-Range,Date,X-Request-Id')
    return next()
  }
  for (const path of ['/rest/*', '/auth/*', '/media/*', '/api/*', '/config.json']) app.use(path, anywhere)
  // A browser would answer the next person at the till from its own copy, whoever the first one was.
  for (const path of ['/rest/*', '/auth/*']) {
    app.use(path, async (c, next) => {
      await next()
      if (!c.res.headers.has('Cache-Control')) c.header('Cache-Control', 'no-store')
    })
  }

  const tokenOf = (c: Context) => c.req.header('authorization')?.replace(/^bearer\s*/i, '') ?? ''
  const callerOf = (c: Context): Caller | null => {
    const token = tokenOf(c)
    if (!token || token === anonKey || token === fallbackAnonKey) return null
    const caller = verifyToken(token)
    if (!caller) throw new Refusal('انتهت الجلسة — أعد تسجيل الدخول', { status: 401, code: 'PGRST301' })
    return { ...caller, address: clientAddress(c) }
  }

  app.use('/auth/*', (c, next) => {
    // A signed sale may have as many lines as any other; everything else that signs people in is short.
    const isPosting = c.req.path === '/auth/v1/posting' && verifyToken(tokenOf(c)) !== null
    assertSize(c, isPosting ? largestBody.staff : largestBody.stranger)
    return next()
  })

  app.all('/rest/v1/rpc/:name', async (c) => {
    const name = c.req.param('name')
    const called = procedures.get(name)
    const isFileAsked = c.req.method === 'GET' && name === 'brand_asset'
    if (!called || !(c.req.method === 'POST' || isFileAsked)) {
      throw new Refusal('الإجراء غير موجود', { status: 404, code: 'PGRST202', details: name })
    }
    // Who asks comes first: nobody reads megabytes from strangers.
    const caller = callerOf(c)
    const args = isFileAsked
      ? c.req.query()
      : await readJson(c, caller ? largestBody.staff : largestBody.stranger)
    const key = c.req.header('idempotency-key')?.slice(0, 200) ?? null
    const answer = await callProcedure(database, name, called, args, caller, key, c.req.raw.signal)
    if (answer instanceof FileAnswer) {
      return c.body(answer.bytes, 200, {
        'Content-Type': answer.contentType,
        'Cache-Control': 'public, max-age=86400',
        'Content-Security-Policy': sealedContent,
      })
    }
    const body = await packedJson(
      c,
      isBytes(answer)
        ? answer
        : Buffer.from(answer instanceof JsonText ? answer.text : JSON.stringify(answer ?? null)),
    )
    return c.body(body, 200, { 'Content-Type': 'application/json' })
  })
  app.route('/rest/v1', tableRoutes(database, callerOf))
  if (options.identity) app.route('/auth/v1', options.identity)

  const configuration = async (c: Context) => {
    // Devices ask this to learn whether they are online, and without the database they are not.
    await database.ping()
    const siteDomain = options.siteDomain ?? 'localhost'
    const port = Number(new URL(c.req.url).port)
    const sitePort = port && !siteDomain.includes(':') ? { sitePort: port } : {}
    const portal = options.portalUrl ? { portalUrl: options.portalUrl } : {}
    const answer = { anonKey, siteDomain, apiUrl: '', ...sitePort, ...portal }
    return c.json(answer, 200, { 'Cache-Control': 'no-store' })
  }
  app.get('/config.json', configuration)
  app.get('/api/v1/mobile-config', configuration)

  app.get('/manifest.webmanifest', async (c) => {
    const called = procedures.get('pos_manifest')
    const host = new URL(c.req.url).hostname
    const manifest = called && (await callProcedure(database, 'pos_manifest', called, { p_host: host }, null))
    return c.body(JSON.stringify(manifest), 200, {
      'Content-Type': 'application/manifest+json',
      'Cache-Control': 'no-cache',
    })
  })

  app.get('/media/:store/:hash', async (c) => {
    const { store, hash } = c.req.param()
    const picture = isUuid(store) && /^[0-9a-f]{64}$/.test(hash) && (await findPicture(database, store, hash))
    if (!picture) return c.notFound()
    return c.body(new Uint8Array(picture.bytes), 200, {
      'Content-Type': picture.content_type,
      'Cache-Control': 'public, max-age=31536000, immutable',
      'Content-Security-Policy': sealedContent,
    })
  })

  for (const path of ['/rest/*', '/auth/*', '/api/*', '/media/*']) {
    app.all(path, () => {
      throw new Refusal('المسار غير موجود', { status: 404, code: 'not_found' })
    })
  }
  if (options.files) app.get('*', pageFiles(options.files))
  return app
}

/** JSON as the database wrote it. */
const isBytes = (answer: unknown): answer is Buffer<ArrayBuffer> => answer instanceof Buffer

/** Content that stores and resellers sent: opened by itself it may load and run nothing. */
const sealedContent = "default-src 'none'; style-src 'unsafe-inline'; sandbox"
