import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import { lostOnTheWay, type TillPrices } from '#src/domain/cart/measure.ts'
import { type Caller, can, isAdmin } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { settingsInForce } from '../../store-settings.ts'
import { type DocumentKind, type Kind, kinds } from '../document-kinds.ts'
import type { SaleInput } from '../sale-input.ts'
import {
  givenAway,
  spendDiscountApproval,
  tillPricesSince,
  worthAtTill,
  worthOfFree,
} from './price-rights.ts'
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
  /** The customer whose own prices it may have, and when it got its price. */
  priced_for?: string | null | undefined
  priced_at?: string | null | undefined
  /** The one line of a sale that has this price: it pays this very dish of an order. */
  sold_by?: string
}

const lineShape = z.object({
  product_id: z.guid(),
  quantity: z.coerce.number().positive().default(1),
  unit_price: z.coerce.number().min(0).default(0),
  discount: z.coerce.number().min(0).default(0),
  free_qty: z.coerce.number().min(0).default(0),
  meta: z.record(z.string(), z.unknown()).nullish().catch(null),
  priced_for: z.guid().nullish(),
  priced_at: z.string().nullish(),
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
    priced_for?: string | null
    priced_at?: string | null
    origin?: unknown
  }>(statement, [key])
  if (!found) return null
  const { discount, valid_until: validUntil = null, priced_for, priced_at, origin } = found
  // Lines that callers have written as a whole say nothing of their customer themselves.
  const ofAll = priced_at ? { priced_for, priced_at } : {}
  const lines = Array.isArray(found.lines) ? found.lines : []
  return {
    discount,
    customerId: z.guid().safeParse(found.customer_id).data ?? null,
    validUntil,
    origin,
    lines: lines.flatMap((line) => lineShape.safeParse({ ...line, ...ofAll }).data ?? []),
  }
}

/** The lines of a document as they stand on it. */
export const documentLines = async (db: Db, kind: string, id: string): Promise<SourceLine[]> =>
  Object.hasOwn(kinds, kind)
    ? ((await readDocument(db, kinds[kind as DocumentKind].read, id))?.lines ?? [])
    : []

const originShape = z
  .object({ source: z.string(), refId: z.guid(), seen: z.array(z.guid()).optional().catch(undefined) })
  .transform(({ source, refId, seen }) => ({ kind: source, id: refId, seen }))

/** The sale with the document that its parked cart belongs to, whatever the till says. */
export async function withParkedSource(db: Db, sale: SaleInput): Promise<SaleInput> {
  // Its prices are for one sale: the next one waits until the row has gone with the first.
  if (sale.held_id)
    await db.row`select 1 from sales where id = ${sale.held_id} and status = 'held' for update`
  const parked = sale.held_id && (await readDocument(db, kinds.held.read, sale.held_id))
  const origin = parked && originShape.safeParse(parked.origin).data
  return origin ? { ...sale, source_document: origin } : sale
}

/** What a parked cart grants by itself: `grantPrices` has noted it when it was asked for. The row goes with the sale. */
const parkedGrant = `select 0 as discount, meta #> '{granted,lines}' as lines, meta ->> 'customer_id' as priced_for,
                            meta #>> '{granted,at}' as priced_at from sales where id = $1 and status = 'held'`

/** What the sale's document still grants: each of its pieces is sold at its price once. `dishes` are those that it pays. */
export async function sourceDocument(
  db: Db,
  sale: Pick<SaleInput, 'source_document' | 'held_id' | 'customer_id' | 'created_at'>,
  dishes: readonly SourceLine[],
): Promise<SourceDocument | null> {
  const parked = sale.held_id && (await readDocument(db, parkedGrant, sale.held_id))
  const kind = kinds[sale.source_document?.kind as DocumentKind] as Kind | undefined
  const document = kind?.lendsNothing ? null : await grantedByDocument(db, sale)
  if (!parked && !document && dishes.length === 0) return null
  const lines = [...dishes, ...(document?.lines ?? []), ...(parked ? parked.lines : [])]
  return { discount: document?.discount ?? 0, lines: await pricedFor(db, sale.customer_id, lines) }
}

/**
 * What a document costs less because of its customer's own prices is for him alone. A price below all that he has had at the
 * till since it was written was agreed, and holds for whoever pays. Otherwise somebody else has his own, the lowest since then.
 */
async function pricedFor(db: Db, payer: string | null, lines: readonly SourceLine[]): Promise<SourceLine[]> {
  const prices = new Map<SourceLine, number>()
  const ofOthers = lines.filter((line) => line.priced_for && line.priced_for !== payer)
  for (const [customerId, theirs] of Map.groupBy(ofOthers, (line) => line.priced_for ?? null)) {
    const [since = null] = theirs.map((line) => line.priced_at ?? null).sort()
    const [isKnown, owners, payers] = await Promise.all([
      // Nobody can tell what a customer had who was deleted.
      db.value<boolean>`select exists (select from customers where id = ${customerId})`,
      tillPricesSince(db, theirs, { customerId, since }),
      tillPricesSince(db, theirs, { customerId: payer, since }),
    ])
    for (const line of theirs) {
      const total = line.unit_price * line.quantity
      const isAgreed = isKnown && total < cheapest(line, owners) - lostOnTheWay
      if (!isAgreed) prices.set(line, Math.max(total, cheapest(line, payers)) / line.quantity)
    }
  }
  return lines.map((line) => ({ ...line, unit_price: prices.get(line) ?? line.unit_price }))
}

const cheapest = (line: SourceLine, times: readonly TillPrices[]): number =>
  Math.min(...times.map((prices) => worthAtTill(line, prices)))

async function grantedByDocument(
  db: Db,
  sale: Pick<SaleInput, 'source_document' | 'created_at'>,
): Promise<SourceDocument | null> {
  if (!sale.source_document || !Object.hasOwn(kinds, sale.source_document.kind)) return null
  const { kind, id } = sale.source_document
  // Two tills may sell it at the same moment.
  await db.row`select pg_advisory_xact_lock(hashtextextended(${id}, 0))`
  const { read, lendsNothing }: Kind = kinds[kind as DocumentKind]
  const document = await readDocument(db, read, id)
  if (!document || lendsNothing) return document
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
  const { read, readRows, noteCustomer, ownerOf, asksSupervisor }: Kind = kinds[kind]
  if (noteCustomer) await db.query(noteCustomer, [rows])
  const mayGive = can(caller, 'price_edit')
  const isAsked = asksSupervisor && !isAdmin(caller) && (await settingsInForce(db))('require_supervisor_pin')
  if (mayGive && !isAsked && kind !== 'held') return
  let given = 0
  for (const key of readRows ? [rows] : rows) {
    const document = await readDocument(db, readRows ?? read, key)
    if (!document) continue
    const lines = await ownLines(db, document)
    if (kind === 'held') await noteGranted(db, key, lines)
    given += mayGive ? (isAsked ? takenOff(lines) : 0) : await givenAway(db, lines, document)
  }
  if (given === 0) return
  const owners = ownerOf ? await db.query<{ id: string | null }>(ownerOf, [rows]) : []
  await assertApproved(db, given, [...rows, ...owners.map(({ id }) => id), cartId])
}

const noteGranted = (db: Db, cart: unknown, lines: readonly SourceLine[]) =>
  db.query(
    `update sales set meta = coalesce(meta, '{}') || jsonb_build_object('granted',
                               jsonb_build_object('at', app.now(), 'lines', $2::jsonb)) where id = $1`,
    [cart, JSON.stringify(lines)],
  )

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
