import { z } from 'zod'
import { round4, roundMoney } from '#src/core/rounding.ts'
import type { Db } from '../../database/connection.ts'
import { type PaidDocument, paidKinds } from '../document-kinds.ts'
import { isOwnAccount, type SaleInput } from '../sale-input.ts'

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

/** The entries that a sale on the customer's own account uses up first: the deposits for its documents, and what came back. */
export const depositEntries = async (db: Db, saleId: string): Promise<string[]> =>
  (
    await db.rows<{ id: string }>`
      select p.entry_id as id from paid_documents d join customer_payments p on p.document_id = d.document_id
       where d.sale_id = ${saleId} and p.entry_id is not null
      union all
      select e.id from refunds r join journal_entries e on e.source_id = r.id and e.source_type = 'refund'
       where r.exchange_sale_id = ${saleId}`
  ).map(({ id }) => id)

/**
 * What is left of documents' deposits on the customers' accounts, by how they were paid: their sales use them up, like
 * everything that a customer has bought on credit since or was paid back.
 */
export const heldDeposits = (db: Db, documents: readonly string[]) =>
  db.rows<{ document_id: string; customer_id: string; method: string; amount: number; entries: string[] }>`
    select p.document_id, p.customer_id, p.payment_method as method, sum(l.amount_residual) as amount, array_agg(p.entry_id) as entries
      from customer_payments p join journal_entry_lines l on l.entry_id = p.entry_id and l.party_id = p.customer_id
     where p.document_id = any(${documents}::uuid[]) and l.account_code = '1103' and l.credit > 0 and l.amount_residual > 0
     group by p.document_id, p.customer_id, p.payment_method order by min(p.created_at)`

/** `customerId` asks for what this customer can pay with: nobody else's deposit. */
export async function heldDeposit(
  db: Db,
  documentId: string,
  customerId: string | null = null,
): Promise<number> {
  const held = await heldDeposits(db, [documentId])
  const theirs = held.filter((deposit) => customerId === null || deposit.customer_id === customerId)
  return round4(theirs.reduce((sum, { amount }) => sum + amount, 0))
}

/**
 * What the sale of these documents leaves on the customers' accounts: somebody may have paid more while the cart lay in the
 * till, or takes only a part of the goods. `waits`: so much of it goes when its transfer has been found.
 */
export async function tellOfDeposits(
  db: Db,
  documents: readonly { id: string; label: string; rule: PaidDocument }[],
  { decimals, waits }: { decimals: number; waits: number },
): Promise<string[]> {
  const told: string[] = []
  for (const { id, label, rule } of documents) {
    const left = rule.takesDeposits ? roundMoney((await heldDeposit(db, id)) - waits, decimals) : 0
    if (left > 0) told.push(`يبقى ${left.toFixed(decimals)} من عربون ${label} رصيداً على حساب العميل`)
  }
  return told
}

/** What of a sale is no new debt of its customer: its document's deposit, or what has come back of one in an exchange. */
export async function paidInAdvance(db: Db, sale: SaleInput): Promise<number> {
  if (!isOwnAccount(sale)) return 0
  const held = sale.exchange_refund_id
    ? await db.value<number>`
        select r.credit_party_amount from refunds r join sales s on s.id = r.sale_id
         where r.id = ${sale.exchange_refund_id} and s.customer_id = ${sale.customer_id} and s.credit_party_id = s.customer_id`
    : sale.source_document && (await heldDeposit(db, sale.source_document.id, sale.customer_id))
  return Math.min(held ?? 0, sale.credit_party_amount)
}

/**
 * Goods have come back that a deposit had paid: it waits for its document again, and what came back pays the sale in its
 * place.
 */
export async function releaseDeposit(db: Db, saleId: string, entryId: string, amount: number): Promise<void> {
  await db.rows`
    with used as (
      select s.id, s.debit_line_id, s.credit_line_id, s.amount, sum(s.amount) over (order by s.created_at, s.id) - s.amount as before
        from journal_entry_lines own join settlements s on s.debit_line_id = own.id
        join journal_entry_lines l on l.id = s.credit_line_id
        join customer_payments p on p.customer_id = l.party_id and p.entry_id = l.entry_id
        join paid_documents d on d.document_id = p.document_id and d.sale_id = ${saleId} and d.kind = any(${reopenedKinds}::text[])
       where own.entry_id = ${entryId} and own.account_code = '1103'
    ), freed as (
      select *, least(amount, ${amount}::numeric - before) as part from used where before < ${amount}::numeric
    ), deleted as (
      delete from settlements s using freed where s.tenant_id = app.store_id() and s.id = freed.id and freed.part = freed.amount
    ), lowered as (
      update settlements s set amount = s.amount - freed.part
        from freed where s.tenant_id = app.store_id() and s.id = freed.id and freed.part < freed.amount
    )
    update journal_entry_lines l set amount_residual = l.amount_residual + opened.amount
      from (select line, sum(part) as amount
              from (select debit_line_id as line, part from freed union all select credit_line_id, part from freed) both_sides
             group by line) opened
     where l.tenant_id = app.store_id() and l.id = opened.line`
}

/** Those that ask for their price again when all their goods have come back. */
const reopenedKinds = [...paidKinds].flatMap(([kind, rule]) =>
  rule.opensWithRefund && rule.takesDeposits ? kind : [],
)
