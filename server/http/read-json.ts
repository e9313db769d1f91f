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

export const tooLarge = () =>
  new Refusal('البيانات المرسلة أكبر من المسموح', { status: 413, code: 'too_large' })

const unreadable = () => new Refusal('البيانات المرسلة غير صالحة', { code: 'PGRST102' })

/** Looks at what the request says of itself, before any of it is read; it can't send more than that. */
export function assertSize(c: Context, largest: number): void {
  if (c.req.header('transfer-encoding'))
    throw new Refusal('طلب غير مفهوم', { status: 411, code: 'no_length' })
  if (Number(c.req.header('content-length') ?? 0) > largest) throw tooLarge()
}

/** Whether this member of a sent record may be longer than any text that people write. */
export type IsLong = (record: Readonly<Record<string, unknown>>, key: string) => boolean

/** The request's body; an empty one is an empty record. */
export async function readJson(c: Context, largest: number, isLong: IsLong = () => false): Promise<unknown> {
  assertSize(c, largest)
  const text = await c.req.text()
  if (!text) return {}
  const body = parseJson(text)
  for (const record of Array.isArray(body) ? body : [body]) {
    if (typeof record !== 'object' || record === null) assertSane(record, 1)
    else for (const [key, value] of Object.entries(record)) if (!isLong(record, key)) assertSane(value, 2)
  }
  return body
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw unreadable()
  }
}

/** JSON that came as a text inside of another record. */
export function readInnerJson(text: string): unknown {
  const value = parseJson(text)
  assertSane(value, 0)
  return value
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
export const longestText = 50_000

function assertSane(value: unknown, depth: number): void {
  if (typeof value === 'string') {
    if (value.length > longestText) throw tooLarge()
  } else if (typeof value === 'object' && value !== null) {
    if (depth >= deepest) throw unreadable()
    for (const inner of Object.values(value)) assertSane(inner, depth + 1)
  }
}
