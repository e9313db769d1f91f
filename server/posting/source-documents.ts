import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import { type Caller, can, isAdmin } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { settingsInForce } from '../store-settings.ts'
import { givenAway, spendDiscountApproval, worthOfFree } from './price-rights.ts'
import type { SaleInput } from './sale-input.ts'
import { missingApproval } from './sale-measure.ts'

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
  /** Given on top of the quantity. */
  free_qty: number
  meta?: Record<string, unknown> | null | undefined
}

interface Kind {
  /**
   * The document's lines as JSON, and what is taken off the whole. Where they hold for a time only, `valid_until` says the
   * last day; `origin` is the document that a parked cart belongs to.
   */
  read: string
  /** The same of single lines that were just written, where they have a table of their own. */
  readRows?: string
  /** Its lines know themselves what is left to sell of them. */
  isPaidByPiece?: true
  /** The till would ask a supervisor for its discounts: where the store wants that, also of those who may give them. */
  asksSupervisor?: true
  /** What its sale does to the document. A kind without it is paid by the piece, or is no document. */
  paid?: PaidDocument
  /** The cart or document that written rows belong to, for which a supervisor may have given their word. */
  ownerOf?: string
}

/** How a document is paid by one sale as a whole. `paid-documents.ts` carries it out. */
export interface PaidDocument {
  table: string
  /** The column that people know it by, and what they call such a document. */
  number: string
  label: (number: string) => string
  /** Whose sale pays it: that of the cart which it handed over, that which names it under this key of its `meta`, or both. */
  by: { cart?: true; meta?: string }
  /** What its sale writes beside `sale_id`: the status, and the column that takes the sale's time. */
  closed: { status: string; at?: string }
  /** The status that it has again when no sale stands that paid it. */
  open?: string
  /** Goods that have all come back open it, too. */
  opensWithRefund?: true
  /** In these states nobody may sell it. */
  refuses?: readonly string[]
  /** Takes deposits, whose sum stands on it; some kinds note the payment in their `meta`. */
  takesDeposits?: 'noted' | 'summed'
  /**
   * The key of the sale's `meta` that says when the document was last changed before the cart took it over: what was changed
   * after that is not what the cart holds.
   */
  seen?: string
  /** It may be sold again and again. */
  repeats?: true
  /** It is sold at the present prices: what it cost when it was written says nothing. */
  atPresentPrices?: true
}

const rowsOf = (table: string, quantity: string, owner: string, document: string): Kind => {
  const lines = `select 0 as discount, (select customer_id from ${document} where id = (array_agg(l.${owner}))[1]) as customer_id,
                        jsonb_agg(jsonb_build_object('product_id', product_id, 'quantity', ${quantity},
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
  quotation: {
    read: `select 0 as discount, customer_id, items_json as lines, valid_until from quotations where id = $1`,
    asksSupervisor: true,
    // Marked as converted when it goes to the till: that alone doesn't mean that anybody has paid.
    paid: {
      table: 'quotations',
      number: 'quote_number',
      label: (number) => `عرض السعر ${number}`,
      by: { cart: true },
      closed: { status: 'converted' },
      repeats: true,
    },
  },
  // Guests pay an order by the piece, in many sales: `order-payment.ts`. Its dishes may have been merged into another one.
  order: {
    ...rowsOf('order_items', 'quantity', 'order_id', 'orders'),
    read: `with recursive present (id, into_id) as (
             select id, app.as_uuid(meta ->> 'merged_into') from orders where id = $1
             union select o.id, app.as_uuid(o.meta ->> 'merged_into') from present p join orders o on o.id = p.into_id
           )
           select 0 as discount, (select customer_id from orders where id = $1) as customer_id,
                  jsonb_agg(jsonb_build_object('product_id', product_id, 'quantity', quantity - paid_qty,
                    'unit_price', unit_price, 'meta', meta)) as lines
             from order_items where order_id in (select id from present) and quantity > paid_qty`,
    isPaidByPiece: true,
  },
  preorder: {
    ...rowsOf('order_items', 'quantity', 'order_id', 'orders'),
    paid: {
      table: 'orders',
      number: 'order_number',
      label: (number) => `الطلب المسبق ${number}`,
      by: { cart: true },
      closed: { status: 'delivered', at: 'closed_at' },
      open: 'ready',
      refuses: ['cancelled'],
      takesDeposits: 'noted',
    },
  },
  repair: {
    ...rowsOf('repair_order_items', 'qty', 'repair_id', 'repair_orders'),
    paid: {
      table: 'repair_orders',
      number: 'ticket_number',
      label: (number) => `تذكرة الصيانة ${number}`,
      by: { cart: true },
      closed: { status: 'delivered', at: 'delivered_at' },
      open: 'ready',
      opensWithRefund: true,
      refuses: ['cancelled'],
      takesDeposits: 'summed',
    },
  },
  appointment: {
    read: `select 0 as discount, jsonb_agg(jsonb_build_object('product_id', p.id, 'unit_price', p.sell_price)) as lines
             from appointments a join products p on p.id = a.service_product_id where a.id = $1`,
    paid: {
      table: 'appointments',
      number: 'patient_name',
      label: (patient) => `موعد ${patient}`,
      by: { cart: true, meta: 'appointment_id' },
      closed: { status: 'done' },
      open: 'arrived',
      opensWithRefund: true,
      atPresentPrices: true,
    },
  },
  prescription: {
    read: `select 0 as discount, jsonb_agg(jsonb_build_object('product_id', p.id, 'unit_price', p.sell_price,
                  'quantity', i -> 'qty')) as lines
             from prescriptions r cross join jsonb_array_elements(r.items) i
             join products p on p.id::text = i ->> 'product_id' where r.id = $1`,
    paid: {
      table: 'prescriptions',
      number: 'rx_number',
      label: (number) => `الوصفة ${number}`,
      // One whose medicines were all taken out of the cart stays a draft, wherever the cart came from.
      by: { meta: 'prescription_id' },
      seen: 'prescription_seen',
      closed: { status: 'dispensed', at: 'dispensed_at' },
      open: 'draft',
      opensWithRefund: true,
      refuses: ['cancelled'],
      atPresentPrices: true,
    },
  },
  held: {
    read: `select 0 as discount, meta ->> 'customer_id' as customer_id, held_items as lines, meta #> '{handover,origin}' as origin
             from sales where id = $1 and status = 'held'`,
    ownerOf: `select app.as_uuid(meta ->> 'sale_id') as id from sales where id = any($1::uuid[])`,
  },
} satisfies Record<string, Kind>

/** Every kind of document that one sale pays as a whole. */
export const paidKinds: ReadonlyMap<string, PaidDocument> = new Map(
  Object.entries<Kind>(kinds).flatMap(([kind, { paid }]) => (paid ? [[kind, paid]] : [])),
)

export type DocumentKind = keyof typeof kinds

const lineShape = z.object({
  product_id: z.guid(),
  quantity: z.coerce.number().positive().default(1),
  unit_price: z.coerce.number().min(0).default(0),
  discount: z.coerce.number().min(0).default(0),
  free_qty: z.coerce.number().min(0).default(0),
  meta: z.record(z.string(), z.unknown()).nullish().catch(null),
})

interface ReadDocument extends SourceDocument {
  /** Whose prices it has. */
  customerId: string | null
  validUntil: string | null
  origin: unknown
}

async function readDocument(db: Db, statement: string, key: unknown): Promise<ReadDocument | null> {
  const [found] = await db.query<{
    discount: number
    lines: unknown
    customer_id?: string | null
    valid_until?: string | null
    origin?: unknown
  }>(statement, [key])
  if (!found) return null
  const { discount, valid_until: validUntil = null, origin } = found
  const lines = Array.isArray(found.lines) ? found.lines : []
  return {
    discount,
    customerId: z.guid().safeParse(found.customer_id).data ?? null,
    validUntil,
    origin,
    lines: lines.flatMap((line) => lineShape.safeParse(line).data ?? []),
  }
}

/** The lines of a document as they stand on it. */
export const documentLines = async (db: Db, kind: string, id: string): Promise<SourceLine[]> =>
  Object.hasOwn(kinds, kind)
    ? ((await readDocument(db, kinds[kind as DocumentKind].read, id))?.lines ?? [])
    : []

const originShape = z
  .object({ source: z.string(), refId: z.guid() })
  .transform(({ source, refId }) => ({ kind: source, id: refId }))

/** The sale with the document that its parked cart belongs to, whatever the till says. */
export async function withParkedSource(db: Db, sale: SaleInput): Promise<SaleInput> {
  // Its prices are for one sale: the next one waits until the row has gone with the first.
  if (sale.held_id)
    await db.row`select 1 from sales where id = ${sale.held_id} and status = 'held' for update`
  const parked = sale.held_id && (await readDocument(db, kinds.held.read, sale.held_id))
  const origin = parked && originShape.safeParse(parked.origin).data
  return origin ? { ...sale, source_document: origin } : sale
}

/** What the sale's document still grants: each of its pieces is sold at its price once. */
export async function sourceDocument(
  db: Db,
  sale: Pick<SaleInput, 'source_document' | 'held_id' | 'customer_id' | 'created_at'>,
): Promise<SourceDocument | null> {
  const parked = sale.held_id && (await readDocument(db, kinds.held.read, sale.held_id))
  if (!parked) return grantedByDocument(db, sale)
  // It has its customer's prices for that customer alone.
  const isForOther = parked.customerId !== null && parked.customerId !== sale.customer_id
  const { kind, id } = originShape.safeParse(parked.origin).data ?? {}
  if (!kind || !id) return isForOther ? null : parked
  const granted = await grantedByDocument(db, { ...sale, source_document: { kind, id } })
  if (isForOther) return granted
  // What had come to the document's lines was believed when the cart was parked; the row goes with the sale.
  const added = beyondGrant(parked.lines, await documentLines(db, kind, id))
  return { discount: granted?.discount ?? 0, lines: [...(granted?.lines ?? []), ...added] }
}

async function grantedByDocument(
  db: Db,
  sale: Pick<SaleInput, 'source_document' | 'created_at'>,
): Promise<SourceDocument | null> {
  if (!sale.source_document || !Object.hasOwn(kinds, sale.source_document.kind)) return null
  const { kind, id } = sale.source_document
  // Two tills may sell it at the same moment.
  await db.row`select pg_advisory_xact_lock(hashtextextended(${id}, 0))`
  const { read, isPaidByPiece }: Kind = kinds[kind as DocumentKind]
  const document = await readDocument(db, read, id)
  if (!document || isPaidByPiece) return document
  const { validUntil } = document
  const isOver =
    validUntil !== null &&
    (await db.value<boolean>`
      select ${validUntil}::date < app.local_date(coalesce(${sale.created_at ?? null}::timestamptz, app.now()))`)
  if (isOver) return null
  const sold = await db.rows<{ product_id: string; quantity: number }>`
    select i.product_id, sum(i.quantity - coalesce((
             select sum(r.quantity) from refund_items r where r.sale_item_id = i.id), 0)) as quantity
      from sales s join sale_items i on i.sale_id = s.id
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
  cartId?: string | null,
): Promise<void> {
  const { read, readRows, ownerOf, asksSupervisor }: Kind = kinds[kind]
  const mayGive = can(caller, 'price_edit')
  const isAsked = asksSupervisor && !isAdmin(caller) && (await settingsInForce(db))('require_supervisor_pin')
  if (mayGive && !isAsked) return
  const written = await (readRows
    ? readDocument(db, readRows, rows)
    : Promise.all(rows.map((id) => readDocument(db, read, id))))
  let given = 0
  for (const document of [written].flat()) {
    if (!document) continue
    const lines = await ownLines(db, document)
    given += mayGive ? takenOff(lines) : await givenAway(db, lines, document)
  }
  if (given === 0) return
  const owners = ownerOf ? await db.query<{ id: string | null }>(ownerOf, [rows]) : []
  await assertApproved(db, given, [...rows, ...owners.map(({ id }) => id), cartId])
}

/** Discounts and free pieces: prices are for those who may change them. */
const takenOff = (lines: readonly SourceLine[]): number =>
  lines.reduce((sum, line) => sum + line.discount + worthOfFree(line.free_qty, line.unit_price), 0)

/** What of a parked cart its document doesn't grant anyway. */
async function ownLines(db: Db, { lines, origin }: ReadDocument): Promise<SourceLine[]> {
  const document = originShape.safeParse(origin).data
  const granted = document && (await grantedByDocument(db, { source_document: document }))
  return granted ? beyondGrant(lines, granted.lines) : lines
}

/** The pieces and discounts of lines that go beyond those of others. */
function beyondGrant(lines: readonly SourceLine[], grant: readonly SourceLine[]): SourceLine[] {
  const left = grant.map((line) => ({ ...line }))
  return lines.flatMap((line) => {
    let { quantity, discount, free_qty } = line
    for (const granted of left) {
      if (granted.product_id !== line.product_id || granted.unit_price > line.unit_price + 0.0001) continue
      const part = Math.min(quantity, granted.quantity)
      if (part <= 0) continue
      const share = part / granted.quantity
      const off = granted.discount * share
      const free = granted.free_qty * share
      discount = Math.max(0, discount - off)
      free_qty = Math.max(0, free_qty - free)
      granted.discount -= off
      granted.free_qty -= free
      granted.quantity -= part
      quantity -= part
    }
    const isMore = [quantity, discount, free_qty].some((part) => part > 0.0001)
    return isMore ? { ...line, quantity: quantity || line.quantity, discount, free_qty } : []
  })
}

/** The same for prices of single customers: their sales may have them from then on. */
export async function grantSpecialPrices(db: Db, caller: Caller, rows: readonly string[]): Promise<void> {
  if (can(caller, 'price_edit')) return
  const prices = await db.rows<{ customer_id: string; product_id: string; unit_price: number }>`
    select customer_id, product_id, price as unit_price from customer_prices where id = any(${rows}::uuid[]) and price > 0`
  let given = 0
  for (const [customerId, own] of Map.groupBy(prices, (price) => price.customer_id)) {
    const lines = own.map((price) => ({ ...price, quantity: 1, discount: 0, free_qty: 0 }))
    given += await givenAway(db, lines, { customerId, isOwn: true })
  }
  if (given > 0) await assertApproved(db, given, rows)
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
  // The page asks a supervisor for this sum and sends the document again.
  const details = { needs_approval: round4(given) }
  throw new Refusal(missingApproval, { status: 403, code: 'approval_needed', details })
}
