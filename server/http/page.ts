import {
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { Context, Handler } from 'hono'
import { compressed, encodingFor } from './compression.ts'

export interface PageFolders {
  /** The built application. */
  page: string
  /** Where files of earlier builds are kept for pages that are still open. */
  earlier?: string | undefined
}

const types: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.cjs': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}
const isPacked = /\.(ico|jpg|png|webp|woff2)$/

/** Names with a hash of their content never change what they hold. */
const isHashed = /^\/assets\/.+-[\w-]{8}\.\w+$/

const cachingOf = (path: string) => {
  if (isHashed.test(path)) return 'public, max-age=31536000, immutable'
  return path.startsWith('/fonts/') ? 'public, max-age=2592000' : 'no-cache'
}

/**
 * The page may load from its own origin only; logos may come from anywhere, and the print agent answers on this
 * computer. Styles stand inside printed documents and on elements, scripts only in files.
 */
const contentPolicy = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https: http:",
  "font-src 'self' data:",
  "media-src 'self' data: blob:",
  "connect-src 'self' data: blob: http://127.0.0.1:* http://localhost:* http://*.localhost:*",
  "worker-src 'self' blob:",
  "frame-src 'self' blob: data:",
  "frame-ancestors 'self'",
  "object-src 'none'",
  "base-uri 'self'",
  "form-action 'self'",
].join('; ')

/** Files of the built application; every path that is no file is a screen of it. */
export function pageFiles({ page, earlier }: PageFolders): Handler {
  if (earlier) keepAssets(join(page, 'assets'), earlier)
  return async (c) => {
    const path = cleanPath(c.req.path)
    if (!path) return c.notFound()
    const place = join(page, path)
    const file =
      (await openFile(place)) ??
      (earlier && isHashed.test(path) ? await openFile(join(earlier, path.slice(8))) : null)
    if (file) return answer(c, path, file)
    if (extname(path)) return c.notFound()
    const index = await openFile(join(page, 'index.html'))
    if (!index) return c.text('The page has not been built yet: npm start builds it.', 503)
    return answer(c, '/index.html', index)
  }
}

function cleanPath(path: string): string | null {
  try {
    const plain = decodeURIComponent(path)
    return /(^|\/)\.|[\\\0]/.test(plain) ? null : plain
  } catch {
    // A percent sign that begins nothing: no file has such a name.
    return null
  }
}

interface File {
  place: string
  version: string
}

async function openFile(place: string): Promise<File | null> {
  const found = await stat(place).catch(() => null)
  return found?.isFile()
    ? { place, version: `${found.size.toString(36)}-${found.mtimeMs.toString(36)}` }
    : null
}

/** What was sent before, packed already; a new build changes the version and so the entry. */
const contents = new Map<string, { version: string; bytes: Promise<Uint8Array<ArrayBuffer>> }>()

async function answer(c: Context, path: string, { place, version }: File): Promise<Response> {
  const encoding = isPacked.test(path) ? null : encodingFor(c)
  const tag = `"${version}${encoding ? `-${encoding}` : ''}"`
  c.header('ETag', tag)
  c.header('Cache-Control', cachingOf(path))
  c.header('Vary', 'Accept-Encoding')
  if (path.endsWith('.html')) c.header('Content-Security-Policy', contentPolicy)
  if (c.req.header('if-none-match') === tag) return c.body(null, 304)

  const key = `${encoding} ${place}`
  let content = contents.get(key)
  if (content?.version !== version) {
    const bytes = readFile(place).then((raw) => (encoding ? compressed(raw, encoding) : raw))
    content = { version, bytes }
    contents.set(key, content)
    bytes.catch(() => contents.delete(key))
  }
  c.header('Content-Type', types[extname(path)] ?? 'application/octet-stream')
  if (encoding) c.header('Content-Encoding', encoding)
  return c.body(await content.bytes)
}

const keptFor = 30 * 24 * 60 * 60 * 1000

/**
 * A page that was opened before an update still asks for its own parts. Each build adds its files here, and what has been in
 * no use for thirty days is removed.
 */
function keepAssets(assets: string, earlier: string): void {
  if (!existsSync(assets)) return
  mkdirSync(earlier, { recursive: true })
  const now = new Date()
  // The files of the last start have one time, and were in use until now, however long ago that was.
  const usedAt = new Map(readdirSync(earlier).map((name) => [name, statSync(join(earlier, name)).mtimeMs]))
  const lastStart = Math.max(...usedAt.values())
  // A second less than those of this start, so that the next one doesn't take them for its files.
  const untilNow = new Date(now.getTime() - 1000)
  for (const [name, time] of usedAt) {
    if (time === lastStart) utimesSync(join(earlier, name), untilNow, untilNow)
  }
  for (const name of readdirSync(assets)) {
    if (!isHashed.test(`/assets/${name}`)) continue
    const kept = join(earlier, name)
    if (!existsSync(kept)) copyFileSync(join(assets, name), kept, constants.COPYFILE_FICLONE)
    utimesSync(kept, now, now)
  }
  for (const name of readdirSync(earlier)) {
    const kept = join(earlier, name)
    if (now.getTime() - statSync(kept).mtimeMs > keptFor) rmSync(kept, { force: true })
  }
}
