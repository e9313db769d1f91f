import { z } from 'zod'
import type { Db } from '../../database/connection.ts'
import { paidKinds } from '../document-kinds.ts'

/** The ticket or preorder that a customer's deposit is for. */
export const depositDocument = z.object({ kind: z.string(), id: z.guid() })

interface Deposit {
  id: string
  customerId: string
  amount: number
  method: string
  at: string
  document: z.output<typeof depositDocument>
}

/** Before the customer is locked: documents come first. */
export async function lockDepositDocument(db: Db, document: Deposit['document'] | null): Promise<void> {
  const rule = document && paidKinds.get(document.kind)
  if (!rule?.takesDeposits) return
  await db.query(`select 1 from ${rule.table} where id = $1 for no key update`, [document?.id])
}

/**
 * Adds a payment that has just been written to what its document has had in advance, and answers the sum. Null where there
 * is no such document of this customer: the money is on their account all the same.
 */
export async function addDeposit(db: Db, deposit: Deposit): Promise<number | null> {
  const { id, customerId, amount, method, at, document } = deposit
  const rule = paidKinds.get(document.kind)
  if (!rule?.takesDeposits) return null
  const noted = rule.takesDeposits === 'noted'
  const note = JSON.stringify({ deposit_payment_id: id, deposit_method: method, deposit_paid_at: at })
  const [row] = await db.query<{ deposit: number }>(
    `update ${rule.table} set deposit = deposit + $3::numeric${noted ? ', meta = meta || $4::jsonb' : ''}
      where id = $1 and customer_id = $2 returning deposit`,
    [document.id, customerId, amount, ...(noted ? [note] : [])],
  )
  if (!row) return null
  await db.query('update customer_payments set document_id = $2 where id = $1', [id, document.id])
  return row.deposit
}

/** The entries of what was paid in advance for a document. */
export const depositEntries = async (db: Db, documentId: string | null): Promise<string[]> =>
  documentId === null
    ? []
    : (
        await db.rows<{ id: string }>`
          select entry_id as id from customer_payments where document_id = ${documentId} and entry_id is not null`
      ).map(({ id }) => id)

/**
 * What is left of a document's deposits on the customer's account: its sale uses them up, like everything that the
 * customer has bought on credit since or was paid back.
 */
export const heldDeposit = async (db: Db, documentId: string): Promise<number> =>
  (await db.value<number>`
    select coalesce(sum(l.amount_residual), 0)
      from customer_payments p join journal_entry_lines l on l.entry_id = p.entry_id and l.party_id = p.customer_id
     where p.document_id = ${documentId} and l.account_code = '1103' and l.credit > 0`) ?? 0
