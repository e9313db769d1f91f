import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import { type Caller, can } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { spendDiscountApproval, underpricedLines } from './price-rights.ts'
import type { SaleInput } from './sale-input.ts'
import { missingApproval } from './sale-rules.ts'

/** What a stored document grants: its sale may have these prices and discounts, whoever rings it up. */
export interface SourceDocument {
  lines: SourceLine[]
  /** Off the whole document. */
  discount: number
}

export interface SourceLine {
  product_id: string
  quantity: number
  unit_price: number
  /** Off the whole line. */
  discount: number
  meta?: Record<string, unknown> | null | undefined
}

interface Kind {
  /** The document's lines as JSON, and what is taken off the whole. */
  read: string
  /** The same of single lines that were just written, where they have a table of their own. */
  readRows?: string
  /** The cart or document that written rows belong to, for which a supervisor may have given their word. */
  ownerOf?: string
}

const rowsOf = (table: string, quantity: string, owner: string): Kind => {
  const lines = `select 0 as discount, jsonb_agg(jsonb_build_object('product_id', product_id, 'quantity', ${quantity},
                        'unit_price', unit_price, 'meta', to_jsonb(l) -> 'meta')) as lines from ${table} l`
  return {
    read: `${lines} where ${owner} = $1`,
    readRows: `${lines} where id = any($1::uuid[])`,
    ownerOf: `select ${owner} as id from ${table} where id = any($1::uuid[])`,
  }
}

/**
 * How each kind of document keeps its lines and what it takes off, by the name that the till gives the kind. A kind that
 * is missing here grants nothing: its sale is checked like any other.
 */
const kinds = {
  quotation: { read: `select 0 as discount, items_json as lines from quotations where id = $1` },
  order: rowsOf('order_items', 'quantity', 'order_id'),
  preorder: rowsOf('order_items', 'quantity', 'order_id'),
  repair: rowsOf('repair_order_items', 'qty', 'repair_id'),
  held: {
    read: `select 0 as discount, held_items as lines from sales where id = $1 and status = 'held'`,
    ownerOf: `select app.as_uuid(meta ->> 'sale_id') as id from sales where id = any($1::uuid[])`,
  },
} satisfies Record<string, Kind>

export type DocumentKind = keyof typeof kinds

const lineShape = z.object({
  product_id: z.guid(),
  quantity: z.coerce.number().positive().default(1),
  unit_price: z.coerce.number().min(0).default(0),
  discount: z.coerce.number().min(0).default(0),
  meta: z.record(z.string(), z.unknown()).nullish().catch(null),
})

async function readDocument(db: Db, statement: string, key: unknown): Promise<SourceDocument | null> {
  const [found] = await db.query<{ discount: number; lines: unknown }>(statement, [key])
  if (!found) return null
  const lines = Array.isArray(found.lines) ? found.lines : []
  return { discount: found.discount, lines: lines.flatMap((line) => lineShape.safeParse(line).data ?? []) }
}

/** What the sale's document still grants: each of its pieces is sold at its price once. */
export async function sourceDocument(db: Db, sale: SaleInput): Promise<SourceDocument | null> {
  if (!sale.source_document || !Object.hasOwn(kinds, sale.source_document.kind)) return null
  const { kind, id } = sale.source_document
  // Two tills may sell it at the same moment.
  await db.row`select pg_advisory_xact_lock(hashtextextended(${id}, 0))`
  const document = await readDocument(db, kinds[kind as DocumentKind].read, id)
  if (!document) return null
  const sold = await db.rows<{ product_id: string; quantity: number }>`
    select i.product_id, sum(i.quantity) as quantity from sales s join sale_items i on i.sale_id = s.id
     where s.source_id = ${id} and s.status in ('completed', 'pending') and i.product_id is not null group by i.product_id`
  const gone = new Map(sold.map((row) => [row.product_id, row.quantity]))
  const lines = document.lines.flatMap((line) => {
    const taken = Math.min(line.quantity, gone.get(line.product_id) ?? 0)
    gone.set(line.product_id, (gone.get(line.product_id) ?? 0) - taken)
    const quantity = line.quantity - taken
    return quantity > 0 ? { ...line, quantity, discount: (line.discount * quantity) / line.quantity } : []
  })
  return { lines, discount: gone.size > 0 ? 0 : document.discount }
}

/**
 * Asks for the right to give discounts when a document is written, since its sale is believed later. Without the right a
 * supervisor's word does, which is used up. `rows` are those that were written.
 */
export async function grantPrices(
  db: Db,
  caller: Caller,
  kind: DocumentKind,
  rows: readonly string[],
  cartId?: string | null,
): Promise<void> {
  if (can(caller, 'price_edit')) return
  const { read, readRows, ownerOf }: Kind = kinds[kind]
  const written = await (readRows
    ? readDocument(db, readRows, rows)
    : Promise.all(rows.map((id) => readDocument(db, read, id))))
  const lines = [written].flat().flatMap((document) => document?.lines ?? [])
  const given = await givenAway(db, lines)
  if (given === 0) return
  const owners = ownerOf ? await db.query<{ id: string | null }>(ownerOf, [rows]) : []
  await assertApproved(db, given, [...rows, ...owners.map(({ id }) => id), cartId])
}

/** The same for prices of single customers: the till believes the lowest, whoever buys. */
export async function grantSpecialPrices(db: Db, caller: Caller, rows: readonly string[]): Promise<void> {
  if (can(caller, 'price_edit')) return
  const prices = await db.rows<{ id: string; product_id: string; unit_price: number }>`
    select id, product_id, price as unit_price from customer_prices where id = any(${rows}::uuid[]) and price > 0`
  const lines = prices.map((price) => ({ ...price, quantity: 1, discount: 0, meta: null }))
  const given = await givenAway(db, lines, rows)
  if (given > 0) await assertApproved(db, given, rows)
}

/** What such lines cost less than they would cost anybody. */
async function givenAway(db: Db, lines: readonly SourceLine[], special?: readonly string[]): Promise<number> {
  const named = lines.map((line) => ({ ...line, id: randomUUID() }))
  const prices = new Map(
    (await underpricedLines(db, named, { given: special })).map(({ itemId, price }) => [itemId, price]),
  )
  const worth = ({ id, unit_price, quantity, discount }: (typeof named)[number]) =>
    discount + ((prices.get(id) ?? unit_price) - unit_price) * quantity
  return round4(named.reduce((sum, line) => sum + worth(line), 0))
}

async function assertApproved(
  db: Db,
  given: number,
  documents: readonly (string | null | undefined)[],
): Promise<void> {
  const approved = await spendDiscountApproval(
    db,
    documents.filter((id) => id != null),
  )
  if (approved !== null && given <= approved + 0.01) return
  throw new Refusal(missingApproval, { status: 403, code: 'approval_needed' })
}
