import { createHash } from 'node:crypto'
import type { Caller } from '../caller.ts'
import type { Database, Db } from '../database/connection.ts'
import { longestText, tooLarge } from '../http/read-json.ts'
import { Refusal } from '../refusal.ts'
import { longestSide } from './picture-size.ts'

/** How the files of each kind begin. An SVG can hold a program: it is served so that a browser only draws it. */
const beginnings: Readonly<Record<string, RegExp>> = {
  'image/png': /^\x89PNG\r\n/,
  'image/jpeg': /^\xff\xd8\xff/,
  'image/webp': /^RIFF[\s\S]{4}WEBP/,
  'image/gif': /^GIF8/,
  'image/avif': /^[\s\S]{4}ftyp(?:avi[fs]|mif1|msf1)/,
  'image/svg+xml': /^(?:\xef\xbb\xbf)?\s*<(?:svg|\?xml|!DOCTYPE\s+svg|!--)/i,
}

/**
 * A picture sent as a data address is stored once, and its own address kept in the row instead: lists that show
 * thousands of products would otherwise carry all their pictures each time.
 */
export async function keepPictures(
  db: Db,
  caller: Caller,
  rows: ReadonlyArray<Record<string, unknown>>,
  columns: readonly string[],
): Promise<Iterable<Picture>> {
  const pictures = new Map<string, Picture>()
  for (const row of rows) {
    for (const column of columns) {
      const address = row[column]
      if (typeof address !== 'string') continue
      if (/^\s*data:/i.test(address)) {
        const picture = readPicture(address)
        const hash = createHash('sha256').update(picture.bytes).digest('hex')
        pictures.set(hash, picture)
        row[column] = `/media/${caller.storeId}/${hash}`
      } else if (address.length > longestText) throw tooLarge()
    }
  }
  for (const [hash, { type, bytes }] of pictures) {
    await db.rows`insert into media (hash, content_type, bytes) values (${hash}, ${type}, ${bytes}) on conflict do nothing`
  }
  return pictures.values()
}

interface Picture {
  type: string
  bytes: Buffer
}

/** A few kilobytes can hold a side of thirty thousand dots, which every till would have to unpack. */
const mostDots = 4096

/**
 * The same for products, whose pictures are on everybody's screen: a small drawing can keep a browser busy for hours, and at an
 * address elsewhere one can take the picture's place. A logo, which takes the right to settings, may be either.
 */
export async function keepPhotos(
  db: Db,
  caller: Caller,
  rows: ReadonlyArray<Record<string, unknown>>,
  columns: readonly string[],
): Promise<void> {
  for (const { type, bytes } of await keepPictures(db, caller, rows, columns)) {
    if (longestSide(type, bytes) > mostDots) {
      throw new Refusal(`صورة المنتج أكبر من ${mostDots} نقطة في أحد ضلعيها — صغّرها ثم ارفعها`, {
        code: 'bad_picture',
      })
    }
  }
  const addresses = rows.flatMap((row) => columns.map((column) => row[column])).filter(Boolean)
  if (addresses.length === 0) return
  const hashes = addresses.map((address) => {
    const [, store, hash] = /^\/media\/([\w-]+)\/([\w-]+)$/.exec(String(address)) ?? []
    return store === caller.storeId ? hash : undefined
  })
  const isDrawn = await db.value`
    select 1 from media where hash = any(${hashes}::text[]) and content_type = 'image/svg+xml' limit 1`
  if (isDrawn || hashes.includes(undefined)) {
    throw new Refusal(
      'صورة المنتج لا تكون رسماً ولا رابطاً خارجياً — ارفع صورة PNG أو JPEG أو WebP أو GIF أو AVIF',
      {
        code: 'bad_picture',
      },
    )
  }
}

function readPicture(address: string): Picture {
  const comma = address.indexOf(',')
  const [type = '', ...terms] = address.slice(0, comma).trim().slice('data:'.length).toLowerCase().split(';')
  const content = address.slice(comma + 1)
  const bytes = terms.includes('base64') ? Buffer.from(content, 'base64') : Buffer.from(unescaped(content))
  const beginning = Object.hasOwn(beginnings, type) ? beginnings[type] : undefined
  const isDrawn = type !== 'image/svg+xml' || bytes.includes('<svg')
  if (comma < 0 || !isDrawn || !beginning?.test(bytes.toString('latin1', 0, 200))) {
    throw new Refusal('هذا الملف ليس صورة يمكن عرضها — اختر صورة PNG أو JPEG أو WebP أو GIF أو SVG', {
      code: 'bad_picture',
    })
  }
  return { type, bytes }
}

function unescaped(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export const findPicture = (database: Database, storeId: string, hash: string) =>
  database.platform(
    (db) => db.row<{ content_type: string; bytes: Buffer }>`
      select content_type, bytes from media where tenant_id = ${storeId} and hash = ${hash}`,
  )
