import { createHash } from 'node:crypto'
import type { Caller } from '../caller.ts'
import type { Database, Db } from '../database/connection.ts'

/** Pictures that a browser only ever draws. An SVG can hold a program, so it stays in the row as it was sent. */
const pictureAddress = /^data:(image\/(?:png|jpeg|webp|gif|avif));base64,([A-Za-z0-9+/=\s]+)$/

/**
 * A picture sent as a data address is stored once, and its own address kept in the row instead: lists that show
 * thousands of products would otherwise carry all their pictures each time.
 */
export async function keepPictures(
  db: Db,
  caller: Caller,
  rows: ReadonlyArray<Record<string, unknown>>,
  columns: readonly string[],
): Promise<void> {
  const pictures = new Map<string, { type: string; bytes: Buffer }>()
  for (const row of rows) {
    for (const column of columns) {
      const [, type, content] = String(row[column] ?? '').match(pictureAddress) ?? []
      if (!type || !content) continue
      const bytes = Buffer.from(content, 'base64')
      const hash = createHash('sha256').update(bytes).digest('hex')
      pictures.set(hash, { type, bytes })
      row[column] = `/media/${caller.storeId}/${hash}`
    }
  }
  for (const [hash, { type, bytes }] of pictures) {
    await db.rows`insert into media (hash, content_type, bytes) values (${hash}, ${type}, ${bytes}) on conflict do nothing`
  }
}

export const findPicture = (database: Database, storeId: string, hash: string) =>
  database.platform(
    (db) => db.row<{ content_type: string; bytes: Buffer }>`
      select content_type, bytes from media where tenant_id = ${storeId} and hash = ${hash}`,
  )
