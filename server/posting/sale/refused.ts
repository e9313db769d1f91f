import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { lockDocument } from '../lock-document.ts'

/** Somebody has asked for the document, was told that it isn't there, and may have posted it anew. */
export async function assertNotRefused(db: Db, id: string): Promise<void> {
  const isRefused = await db.value<boolean>`select exists (select from refused_postings where id = ${id})`
  if (!isRefused) return
  const reason = 'وصلت هذه العملية بعد أن أُبلغ الكاشير بأنها لم تُسجَّل — لا تُسجَّل مرة أخرى'
  throw new Refusal(reason, { status: 409, code: 'posting_refused' })
}

/** What `find` has found; a document that isn't there is refused from now on. */
export async function foundOrRefused<Row>(
  db: Db,
  id: string,
  find: () => Promise<Row | null | undefined>,
): Promise<Row | null> {
  // Waits until its posting has ended.
  await lockDocument(db, id)
  const found = await find()
  if (found) return found
  await db.rows`insert into refused_postings (id) values (${id}) on conflict do nothing`
  return null
}
