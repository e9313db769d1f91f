import { z } from 'zod'
import { isSame } from '#src/core/changed-fields.ts'
import type { Activity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { invoiceMark } from '../books/numbers.ts'
import { type PaidDocument, paidKinds } from '../document-kinds.ts'
import { heldDeposit } from '../money/deposits.ts'
import { lockOrdersOf } from '../orders/order-payment.ts'
import { documentLines, type SourceLine } from '../prices/source-documents.ts'
import { isOwnAccount, type Objection, type SaleInput, type SaleItemInput } from '../sale-input.ts'

/** A document that a sale pays as a whole, locked for as long as its posting takes. */
export interface NamedDocument {
  kind: string
  id: string
  rule: PaidDocument
  /** As people call it. */
  label: string
  /** Somebody else's sale has paid it already. */
  isPaid: boolean
  /** It was paid by the sale whose goods are exchanged, at that moment; so much of them was the document's, from 0 to 1. */
  replaced?: { at: string; share: number }
  /** It is no longer what the cart took over. */
  isChanged: boolean
}

const identifier = z.guid()
const moment = z.iso.datetime({ offset: true })

/**
 * The documents that the sale pays: the one that handed its cart over, and those that its `meta` names. What was paid or
 * cancelled meanwhile speaks against the sale. Call it before customers are locked.
 */
export async function documentsOfSale(db: Db, sale: SaleInput, object: Objection): Promise<NamedDocument[]> {
  const replaced = await replacedDocuments(db, sale.exchange_refund_id)
  // In one order, so that two sales never wait for each other.
  const named = [...namedDocuments(sale), ...replaced].sort((a, b) => a.id.localeCompare(b.id))
  const documents: NamedDocument[] = []
  const refused: { reason: string; kind: string; id: string }[] = []
  for (const { kind, id, rule, ...more } of named) {
    // By itself: whoever had to wait must see what the other sale has written.
    await lockRow(db, rule, id)
    const seen = rule.seen && moment.safeParse(sale.meta?.[rule.seen]).data
    const found = await db.query<{
      number: string | null
      status: string
      invoice: string | null
      changed: boolean
      other: boolean
    }>(
      `select d.${rule.number} as number, d.status, not (${rule.only ?? 'true'}) as other, ${seen ? 'coalesce(d.updated_at, d.created_at) > $2::timestamptz' : 'false'} as changed, (
         select coalesce(s.invoice_number, s.offline_ref, '') from paid_documents p join sales s on s.id = p.sale_id
          where p.document_id = d.id and p.stands order by p.created_at limit 1) as invoice
         from ${rule.table} d where d.id = $1`,
      seen ? [id, seen] : [id],
    )
    const [document] = found
    if (!document) continue
    if (document.other) {
      object(`المستند ${document.number} من نوع آخر — خذه إلى السلة من شاشته`, 'other_document')
      continue
    }
    const label = rule.label(document.number ?? '').trim()
    const { invoice, status } = document
    const isRefused = rule.refuses?.includes(status) === true
    const isPaid = invoice !== null || isRefused
    documents.push({ kind, id, rule, label, isPaid, isChanged: document.changed, ...more })
    if ('replaced' in more) continue
    if (invoice !== null && !rule.repeats) {
      refused.push({ kind, id, reason: `سبق دفع ${label} بالفاتورة ${invoice}` })
    } else if (isRefused) {
      refused.push({ kind, id, reason: `سبق إلغاء ${label}` })
    } else {
      const source = sale.source_document
      const change = await changeSince(db, { rule, id, label, ...document }, source?.id === id && source.seen)
      if (change) object(change, 'document_changed')
    }
  }
  const spent = refused.length === 0 && (await spentDeposit(db, sale, documents))
  if (spent) object(spent, 'deposit_spent')
  if (refused.length > 0) {
    const reason = refused.map((document) => document.reason).join('، ')
    object(reason, 'document_paid', { documents: refused.map(({ kind, id }) => ({ kind, id })) })
  }
  return documents
}

/** What has become of a document since its cart took it over. Of its lines only those count that an invoice can hold. */
async function changeSince(
  db: Db,
  { rule, id, label, changed }: Pick<NamedDocument, 'rule' | 'id' | 'label'> & { changed: boolean },
  seen: readonly string[] | undefined | false,
): Promise<string | null> {
  const isOther = `تغيّر محتوى ${label} بعد أن أخذته السلة — خذه إلى السلة من جديد`
  if (changed) return isOther
  if (!seen) return null
  if (rule.marks) {
    const [row] = await db.query<Record<string, unknown>>(
      `select ${rule.marks.columns} from ${rule.table} where id = $1`,
      [id],
    )
    return row && isSame(rule.marks.of(row), seen) ? null : isOther
  }
  if (!rule.lines) return null
  const { table, owner } = rule.lines
  const present = await db.query<{ id: string; name: string }>(
    `select id, product_name as name from ${table} where ${owner} = $1 and product_id is not null`,
    [id],
  )
  const added = present.filter((line) => !seen.includes(line.id)).map(({ name }) => `«${name}»`)
  if (added.length === 0) return present.length < seen.length ? isOther : null
  return `أُضيف إلى ${label} بعد أن أخذتها السلة: ${added.join('، ')} — خذها إلى السلة من جديد`
}

/** A part on the customer's own account is the document's deposit, which may have been paid back or used up meanwhile. */
async function spentDeposit(
  db: Db,
  sale: SaleInput,
  documents: readonly NamedDocument[],
): Promise<string | null> {
  const document = documents.find(
    ({ id, rule }) => rule.takesDeposits !== undefined && id === sale.source_document?.id,
  )
  if (!document || !isOwnAccount(sale) || sale.credit_party_amount < 0.01) return null
  const held = await heldDeposit(db, document.id, sale.customer_id)
  if (sale.credit_party_amount <= held + 0.005) return null
  return `لم يبقَ من عربون ${document.label} إلا ${held} — افتحه من شاشته من جديد، أو أوقف خصم العربون`
}

function namedDocuments({ source_document: source, meta }: SaleInput) {
  return [...paidKinds].flatMap(([kind, rule]) => {
    const ofCart = rule.by.cart && source?.kind === kind ? source.id : null
    const one = rule.by.meta && meta?.[rule.by.meta]
    // Where the cart may hold several, a list under the plural says which of them are left in it.
    const several = rule.by.meta && meta?.[`${rule.by.meta}s`]
    const all = Array.isArray(several) ? several.slice(0, 100) : [ofCart, one]
    const ids = new Set(all.map((id) => identifier.safeParse(id).data))
    return [...ids].flatMap((id) => (id ? { kind, id, rule } : []))
  })
}

/** New goods take the place of others: what those had paid stays paid. */
async function replacedDocuments(db: Db, refundId: string | null) {
  if (!refundId) return []
  const paid = await db.rows<{ kind: string; id: string; at: string; back: SoldItem[] }>`
    select distinct on (d.document_id) d.kind, d.document_id as id, s.created_at as at, (
             select jsonb_agg(jsonb_build_object('product_id', product_id, 'quantity', quantity, 'free_qty', 0,
                      'unit_price', unit_price, 'total', total - tax_amount)) from refund_items where refund_id = r.id) as back
      from refunds r join sales s on s.id = r.sale_id join paid_documents d on d.sale_id = s.id where r.id = ${refundId}`
  const found = paid.map(async ({ kind, id, at, back }) => {
    const rule = paidKinds.get(kind)
    const subtotal = back.reduce((sum, item) => sum + item.total, 0)
    const own = soldOfDocument(await documentLines(db, kind, id), back, { subtotal, discount: 0 })
    return rule ? { kind, id, rule, replaced: { at, share: subtotal > 0 ? own.paid / subtotal : 0 } } : []
  })
  return (await Promise.all(found)).flat()
}

/**
 * Marks the documents as paid by this sale, once it is written; the first sale stays named on a document that has several.
 * Answers what the activity log should say of those that were sold in part or for less.
 */
export async function closeDocuments(
  db: Db,
  documents: readonly NamedDocument[],
  sale: SaleInput,
  items: readonly SaleItemInput[],
  { at, decimals }: { at: string; decimals: number },
): Promise<Activity[]> {
  const short: Activity[] = []
  for (const { kind, id, rule, label, isPaid, replaced } of documents) {
    const sold = replaced
      ? { worth: 0, paid: (sale.subtotal - sale.discount) * replaced.share, lacksPieces: false }
      : soldOfDocument(await documentLines(db, kind, id), items, sale)
    await db.query(
      `insert into paid_documents (sale_id, kind, document_id, earned) values ($1, $2, $3, round($4::numeric, 4))`,
      [sale.id, kind, id, sold.paid],
    )
    if (!isPaid) {
      const { status, at: column } = rule.closed
      await db.query(
        `update ${rule.table} set sale_id = $2, status = $3${column ? `, ${column} = $4::timestamptz` : ''} where id = $1`,
        [id, sale.id, status, ...(column ? [replaced?.at ?? at] : [])],
      )
    }
    const worth = sold.worth + (replaced ? 0 : await worthOfOthers(db, rule, id))
    const isCheap = !rule.atPresentPrices && worth - sold.paid > 1.01 * 10 ** -decimals
    if (!isCheap && !sold.lacksPieces) continue
    const sums = [worth, sold.paid].map((sum) => sum.toFixed(decimals))
    const details = `${invoiceMark}: ${label} قيمته ${sums[0]} وبيع منه بمبلغ ${sums[1]}`
    short.push({ action: 'document_paid_short', details })
  }
  return short
}

/** Of the lines that no invoice can hold: their money is in no book. */
async function worthOfOthers(db: Db, { lines }: PaidDocument, id: string): Promise<number> {
  if (!lines) return 0
  const [found] = await db.query<{ worth: number }>(
    `select coalesce(sum(${lines.worth}), 0) as worth from ${lines.table} where ${lines.owner} = $1 and product_id is null`,
    [id],
  )
  return found?.worth ?? 0
}

/** What the document's lines are worth and what the sale asks for them, both before tax. */
export function soldOfDocument(
  lines: readonly SourceLine[],
  items: readonly SoldItem[],
  { subtotal, discount }: Pick<SaleInput, 'subtotal' | 'discount'>,
): { worth: number; paid: number; lacksPieces: boolean } {
  const left = items.map((item) => ({ item, quantity: item.quantity + item.free_qty }))
  const afterDiscount = subtotal > 0 ? Math.max(0, 1 - discount / subtotal) : 1
  const sold = { worth: 0, paid: 0, lacksPieces: false }
  for (const line of lines) {
    sold.worth += line.unit_price * line.quantity - line.discount
    let open = line.quantity
    // Of a product that stands there at several prices, the pieces nearest to the document's are the document's.
    const alike = left
      .filter(({ item }) => item.product_id === line.product_id)
      .sort((a, b) => priceGap(a.item, line) - priceGap(b.item, line))
    for (const piece of alike) {
      const part = Math.min(open, piece.quantity)
      if (part <= 0) continue
      piece.quantity -= part
      open -= part
      sold.paid += (piece.item.total * part * afterDiscount) / (piece.item.quantity + piece.item.free_qty)
    }
    if (open > 0.0001) sold.lacksPieces = true
  }
  return sold
}

type SoldItem = Pick<SaleItemInput, 'product_id' | 'quantity' | 'free_qty' | 'unit_price' | 'total'>

const priceGap = (item: SoldItem, line: SourceLine) => Math.abs(item.unit_price - line.unit_price)

/** Before customers are locked: documents come first. */
export async function lockDocumentsOf(db: Db, saleId: string): Promise<void> {
  await lockOrdersOf(db, saleId)
  for (const { kind, document_id: id } of await paidBy(db, saleId)) {
    const rule = paidKinds.get(kind)
    if (rule) await lockRow(db, rule, id)
  }
}

const lockRow = (db: Db, { table }: PaidDocument, id: string) =>
  db.query(`select 1 from ${table} where id = $1 for no key update`, [id])

/**
 * The sale was taken back. What it had paid is open again, unless another sale that stands has paid it too: then that one
 * takes its place.
 */
export async function reopenDocuments(db: Db, saleId: string): Promise<void> {
  await lockDocumentsOf(db, saleId)
  await reopen(db, saleId, () => true)
}

/**
 * The same for a sale of which the last piece has come back, and for those kinds alone that this opens. Its documents are
 * locked already.
 */
export async function reopenRefunded(db: Db, saleId: string): Promise<void> {
  const isWhole = await db.value<boolean>`
    select not exists (
      select from sale_items i where i.sale_id = ${saleId}
         and i.quantity > 0.0001 + coalesce((select sum(quantity) from refund_items r where r.sale_item_id = i.id), 0))`
  if (isWhole) await reopen(db, saleId, (rule) => rule.opensWithRefund === true)
}

async function reopen(db: Db, saleId: string, opens: (rule: PaidDocument) => boolean): Promise<void> {
  for (const { kind, document_id: id } of await paidBy(db, saleId)) {
    const rule = paidKinds.get(kind)
    if (!rule || !opens(rule)) continue
    await db.query(
      `update paid_documents set stands = false where sale_id = $1 and kind = $2 and document_id = $3`,
      [saleId, kind, id],
    )
    const other = await db.value<string>`
      select sale_id from paid_documents where document_id = ${id} and stands order by created_at limit 1`
    const { closed, open } = rule
    // What somebody has made of it since stays.
    const isOpen = `$3::uuid is null and status = '${closed.status}'`
    const reopened = [
      open && `status = case when ${isOpen} then '${open}' else status end`,
      open && closed.at && `${closed.at} = case when ${isOpen} then null else ${closed.at} end`,
    ].filter(Boolean)
    await db.query(
      `update ${rule.table} set ${['sale_id = $3::uuid', ...reopened].join(', ')}
        where id = $1 and sale_id = $2`,
      [id, saleId, other ?? null],
    )
  }
}

const paidBy = (db: Db, saleId: string) =>
  db.rows<{ kind: string; document_id: string }>`
    select kind, document_id from paid_documents where sale_id = ${saleId} and stands order by document_id::text`
