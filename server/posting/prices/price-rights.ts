import { round4 } from '#src/core/rounding.ts'
import { lostOnTheWay, measureLine, type TillPrices } from '#src/domain/cart/measure.ts'
import type { Db } from '../../database/connection.ts'
import { knownIn, type PriceRows, type PricingStore, priceRows, tillPricesOf } from './sale-pricing.ts'

type PricedLine = {
  product_id: string
  quantity: number
  unit_price: number
  meta?: Readonly<Record<string, unknown>> | null | undefined
}
type AgreedLine = PricedLine & { discount: number; free_qty: number }

/** The till's prices of these products, for this customer. */
export async function tillPrices(
  db: Db,
  lines: readonly TillLine[],
  { customerId = null }: { customerId?: string | null } = {},
): Promise<TillPrices> {
  const [now] = await tillPricesSince(db, lines, { customerId, since: null })
  return now
}

type TillLine = { product_id: string | null; meta?: PricedLine['meta'] }

/** The same, followed by what they cost before each change since that moment. */
export async function tillPricesSince(
  db: Db,
  lines: readonly TillLine[],
  asked: { customerId: string | null; since: string | null },
): Promise<[TillPrices, ...TillPrices[]]> {
  const [store, [now, ...former]] = await Promise.all([
    db.row<PricingStore>`
      select business_type, overrides, country, decimals, '[]'::jsonb as tax_rates from stores where id = app.store_id()`,
    priceRows(db, lines, asked),
  ])
  if (!store) throw new Error('a store to price for is missing')
  const listOf = (rows: PriceRows) => tillPricesOf(store, {}, knownIn(rows))
  return [listOf(now), ...former.map(listOf)]
}

/** What such a line costs at the till, at least. */
export const worthAtTill = (line: PricedLine, prices: TillPrices): number =>
  measureLine({ ...line, total: line.unit_price * line.quantity, discount: 0, tax_rate: 0 }, prices).least

/**
 * What these lines bring in less than this customer would pay for them at the till, discounts and free pieces included.
 * `isOwn`: they are the customer's own prices, which can't speak for themselves.
 */
export async function givenAway(
  db: Db,
  lines: readonly AgreedLine[],
  { customerId, isOwn = false }: { customerId: string | null; isOwn?: boolean },
): Promise<number> {
  const prices = await tillPrices(db, lines, { customerId })
  let short = 0
  let taken = 0
  for (const line of lines) {
    const product = prices.products.get(line.product_id)
    const products = new Map(
      product && [[product.id, isOwn ? { ...product, offers: product.offers.slice(1) } : product]],
    )
    const least = worthAtTill(line, { ...prices, products })
    const total = line.unit_price * line.quantity
    short += Math.max(0, least - total)
    taken += line.discount + worthOfFree(line.free_qty, Math.max(least, total) / line.quantity)
  }
  return round4((short > 10 ** -prices.decimals ? short : 0) + taken)
}

/** A free piece of what costs nothing is still one. */
export const worthOfFree = (pieces: number, price: number): number =>
  pieces > lostOnTheWay ? Math.max(pieces * price, 0.01) : 0

/**
 * Uses up a supervisor's word for the discounts of one of these carts or documents, and answers the sum that it allowed:
 * two postings at the same moment can't both live on it.
 */
export async function spendDiscountApproval(db: Db, documents: readonly string[]): Promise<number | null> {
  const spent = await db.rows<{ amount: number }>`
    update approvals set used_at = app.now() where cashier_id = app.user_id() and used_at is null
       and document_id = any(${documents}::uuid[]) and amount is not null
       and action in ('pos_line_discount', 'pos_invoice_discount')
    returning amount`
  return spent.length > 0 ? Math.max(...spent.map(({ amount }) => amount)) : null
}
