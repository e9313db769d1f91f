import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import type { Context } from 'hono'
import { isLocal } from './address.ts'
import type { Body } from './json-list.ts'

export type Encoding = 'br' | 'gzip'

export function encodingFor(c: Context): Encoding | null {
  const accepted = c.req.header('accept-encoding') ?? ''
  if (/\bbr\b/.test(accepted)) return 'br'
  return /\bgzip\b/.test(accepted) ? 'gzip' : null
}

const packWithBrotli = promisify(brotliCompress)
const packWithGzip = promisify(gzip)

export async function compressed(bytes: Uint8Array, encoding: Encoding): Promise<Uint8Array<ArrayBuffer>> {
  if (encoding === 'gzip') return packWithGzip(bytes, { level: 6 })
  return packWithBrotli(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } })
}

/** Smaller answers fit into the first packets anyway. */
const worthPacking = 8 * 1024

/** Records are packed for the way through a network; on the same computer that would only take time. */
export async function packedJson(c: Context, body: Body): Promise<Body> {
  const isLarge = body instanceof ReadableStream || body.length >= worthPacking
  if (!isLarge || isLocal(c) || !/\bgzip\b/.test(c.req.header('accept-encoding') ?? '')) return body
  c.header('Content-Encoding', 'gzip')
  c.header('Vary', 'Accept-Encoding')
  if (body instanceof ReadableStream) return body.pipeThrough(new CompressionStream('gzip'))
  const known = packed.get(body) ?? packWithGzip(body, { level: 4 })
  packed.set(body, known)
  return known
}

/** All tills of a shop may share one copy of its catalogue. */
const packed = new WeakMap<Uint8Array, Promise<Uint8Array<ArrayBuffer>>>()
