import type { IncomingMessage } from 'node:http'
import type { Context } from 'hono'
import { Refusal } from '../refusal.ts'

const megabyte = 1024 * 1024

/** Bytes of a request, by who sends it and what for. */
export const largestBody = {
  /** Signing in, and whatever else needs no session. */
  stranger: megabyte,
  /** An import of twenty thousand rows, with room to spare. */
  staff: 8 * megabyte,
  pictures: 32 * megabyte,
}

const tooLarge = () => new Refusal('البيانات المرسلة أكبر من المسموح', { status: 413, code: 'too_large' })

const unreadable = () => new Refusal('البيانات المرسلة غير صالحة', { code: 'PGRST102' })

/** Looks at what the request says of itself, before any of it is read; it can't send more than that. */
export function assertSize(c: Context, largest: number): void {
  if (c.req.header('transfer-encoding'))
    throw new Refusal('طلب غير مفهوم', { status: 411, code: 'no_length' })
  if (Number(c.req.header('content-length') ?? 0) > largest) throw tooLarge()
}

/** The request's body; an empty one is an empty record. */
export async function readJson(c: Context, largest: number): Promise<unknown> {
  assertSize(c, largest)
  const text = await c.req.text()
  if (!text) return {}
  let body: unknown
  try {
    body = JSON.parse(text)
  } catch {
    throw unreadable()
  }
  assertSane(body, largest === largestBody.pictures, 0)
  return body
}

/**
 * Reads what is left of a refused request and keeps nothing of it. A browser that is still sending would hear of a broken
 * connection in place of the refusal, and a till would believe that it is offline.
 */
export async function hearOut(c: Context): Promise<void> {
  const incoming: IncomingMessage | undefined = c.env?.incoming
  if (incoming?.complete !== false || incoming.destroyed) return
  let left = largestBody.pictures * 2
  await new Promise<void>((resolve) => {
    incoming.on('data', (part: Buffer) => {
      left -= part.length
      if (left < 0) resolve()
    })
    for (const end of ['end', 'close', 'error']) incoming.once(end, () => resolve())
    incoming.resume()
  })
}

/** Records of ours are a few levels deep; thousands break whatever reads them next, here or in the database. */
const deepest = 50
/** Characters: a thousand buttons of a till, kept as one setting, and far more than the longest note. */
const longestText = 50_000

function assertSane(value: unknown, hasPictures: boolean, depth: number): void {
  if (typeof value === 'string') {
    const isPicture = hasPictures && value.startsWith('data:image/')
    if (value.length > longestText && !isPicture) throw tooLarge()
  } else if (typeof value === 'object' && value !== null) {
    if (depth === deepest) throw unreadable()
    for (const inner of Object.values(value)) assertSane(inner, hasPictures, depth + 1)
  }
}
