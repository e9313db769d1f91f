import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { type PostedEntry, reverseEntry } from '../books/ledger.ts'
import { unbookMoney } from './party-payment.ts'
import { correctClosedShift } from './shifts.ts'

/** What was posted under an identifier, as it was answered then; also of a document that was deleted since. */
export type PostedBefore = { amount: number } & Record<string, unknown>

export const deletedDocument = (db: Db, id: string) =>
  db.value<PostedBefore>`select answer from deleted_documents where id = ${id}`

/** A dialog whose answer was lost may be sent again with another amount: whoever does that is told what stands. */
export async function assertSameAmount(db: Db, before: PostedBefore, amount: number): Promise<void> {
  const isSame = await db.value<boolean>`select app.money(${amount}::numeric) = ${before.amount}::numeric`
  if (isSame) return
  throw new Refusal(`سُجّل هذا المستند من قبل بمبلغ ${before.amount} — أغلق النافذة وراجع القائمة`, {
    status: 409,
    code: 'already_recorded',
  })
}

/**
 * Undoes what a document has booked, once its row is gone: its money comes back, its entry is reversed.
 * The identifier stays taken; `posted` is what a late copy of the document gets as its answer.
 */
export async function takeBackDocument(
  db: Db,
  document: { id: string; entryId: string | null; posted: PostedBefore; description: string },
): Promise<PostedEntry | null> {
  const { id, entryId, posted, description } = document
  await db.rows`insert into deleted_documents (id, answer) values (${id}, ${JSON.stringify(posted)}::jsonb)`
  const shifts = await unbookMoney(db, id)
  const reversal = entryId
    ? await reverseEntry(db, entryId, { sourceType: 'reversal', sourceId: id, description })
    : null
  for (const shift of shifts) await correctClosedShift(db, shift)
  return reversal
}
