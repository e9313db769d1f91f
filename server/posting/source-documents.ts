import { z } from 'zod'
import { type Caller, can } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { isBelowPrice, spendDiscountApproval } from './price-rights.ts'
import type { SaleInput } from './sale-input.ts'
import { missingApproval } from './sale-measure.ts'

/** What a stored document grants: its sale may have these prices and discounts, whoever rings it up. */
export interface SourceDocument {
  lines: SourceLine[]
  /** Off the whole document. */
  discount: number
  /** Whose prices it has. */
  customer_id: string | null
}

export interface SourceLine {
  product_id: string
  quantity: number
  unit_price: number
  /** Off the whole line. */
  discount: number
  /** Given on top of the quantity. */
  free_qty: number
  meta?: Record<string, unknown> | null | undefined
}

interface Kind {
  /** The document's lines as JSON, and what is taken off the whole. */
  read: string
  /** The same of single lines that were just written, where they have a table of their own. */
  readRows?: string
}

const rowsOf = (table: string, quantity: string, owner: string, document: string): Kind => {
  const lines = `select 0 as discount, (select customer_id from ${document} where id = (array_agg(l.${owner}))[1]) as customer_id,
                        jsonb_agg(jsonb_build_object('product_id', product_id, 'quantity', ${quantity},
                        'unit_price', unit_price, 'meta', to_jsonb(l) -> 'meta')) as lines from ${table} l`
  return { read: `${lines} where ${owner} = $1`, readRows: `${lines} where id = any($1::uuid[])` }
}

/**
 * How each kind of document keeps its lines and what it takes off, by the name that the till gives the kind. A kind that
 * is missing here grants nothing: its sale is checked like any other.
 */
const kinds = {
  quotation: { read: `select 0 as discount, customer_id, items_json as lines from quotations where id = $1` },
  order: rowsOf('order_items', 'quantity', 'order_id', 'orders'),
  preorder: rowsOf('order_items', 'quantity', 'order_id', 'orders'),
  repair: rowsOf('repair_order_items', 'qty', 'repair_id', 'repair_orders'),
  held: {
    read: `select 0 as discount, meta ->> 'customer_id' as customer_id, held_items as lines
             from sales where id = $1 and status = 'held'`,
  },
} satisfies Record<string, Kind>

export type DocumentKind = keyof typeof kinds

const lineShape = z.object({
  product_id: z.guid(),
  quantity: z.coerce.number().positive().default(1),
  unit_price: z.coerce.number().min(0).default(0),
  discount: z.coerce.number().min(0).default(0),
  free_qty: z.coerce.number().min(0).default(0),
  meta: z.record(z.string(), z.unknown()).nullish().catch(null),
})

async function readDocument(db: Db, statement: string, key: unknown): Promise<SourceDocument | null> {
  const [found] = await db.query<{ discount: number; customer_id: string | null; lines: unknown }>(
    statement,
    [key],
  )
  if (!found) return null
  const lines = Array.isArray(found.lines) ? found.lines : []
  const customerId = z.guid().safeParse(found.customer_id).data ?? null
  return {
    ...found,
    customer_id: customerId,
    lines: lines.flatMap((line) => lineShape.safeParse(line).data ?? []),
  }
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
    const share = quantity / line.quantity
    return quantity > 0
      ? { ...line, quantity, discount: line.discount * share, free_qty: line.free_qty * share }
      : []
  })
  return { ...document, lines, discount: gone.size > 0 ? 0 : document.discount }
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
): Promise<void> {
  if (can(caller, 'price_edit')) return
  const { read, readRows }: Kind = kinds[kind]
  const written = await (readRows
    ? readDocument(db, readRows, rows)
    : Promise.all(rows.map((id) => readDocument(db, read, id))))
  for (const document of [written].flat()) {
    if (!document) continue
    const { lines, customer_id: customerId } = document
    const isGiven = lines.some((line) => line.discount > 0 || line.free_qty > 0)
    if (isGiven || (await isBelowPrice(db, lines, { customerId }))) return assertApproved(db)
  }
}

/** The same for prices of single customers: their sales may have them from then on. */
export async function grantSpecialPrices(db: Db, caller: Caller, rows: readonly string[]): Promise<void> {
  if (can(caller, 'price_edit')) return
  const prices = await db.rows<{ customer_id: string; product_id: string; unit_price: number }>`
    select customer_id, product_id, price as unit_price from customer_prices where id = any(${rows}::uuid[]) and price > 0`
  for (const [customerId, own] of Map.groupBy(prices, (price) => price.customer_id)) {
    const lines = own.map((price) => ({ ...price, quantity: 1 }))
    if (await isBelowPrice(db, lines, { customerId, isOwn: true })) return assertApproved(db)
  }
}

async function assertApproved(db: Db): Promise<void> {
  if (await spendDiscountApproval(db)) return
  throw new Refusal(missingApproval, { status: 403, code: 'approval_needed' })
}
