import { measureLine } from '#src/domain/cart/measure.ts'
import type { Db } from '../database/connection.ts'
import { knownPrices, type PricingStore, priceListOf } from './sale-pricing.ts'

type AgreedLine = {
  product_id: string
  quantity: number
  unit_price: number
  meta?: Readonly<Record<string, unknown>> | null | undefined
}

/**
 * Whether these lines bring in less than this customer would pay for them at the till. `isOwn`: they are the customer's
 * own prices, which can't speak for themselves.
 */
export async function isBelowPrice(
  db: Db,
  lines: readonly AgreedLine[],
  { customerId, isOwn = false }: { customerId: string | null; isOwn?: boolean },
): Promise<boolean> {
  const [store, known] = await Promise.all([
    db.row<PricingStore>`
      select business_type, overrides, country, decimals, '[]'::jsonb as tax_rates from stores where id = app.store_id()`,
    knownPrices(db, lines, { customerId }),
  ])
  if (!store) return false
  const prices = priceListOf(store, {}, known)
  const missing = lines.map((line) => {
    const product = prices.products.get(line.product_id)
    const products = new Map(
      product && [[product.id, isOwn ? { ...product, offers: product.offers.slice(1) } : product]],
    )
    const sold = { ...line, total: line.unit_price * line.quantity, discount: 0, tax_rate: 0 }
    const { least } = measureLine(sold, { ...prices, products })
    return Math.max(0, least - sold.total)
  })
  return missing.reduce((sum, amount) => sum + amount, 0) > 10 ** -store.decimals
}

/** One word of a supervisor is for one sale: two at the same moment can't both live on it. */
export async function spendDiscountApproval(db: Db): Promise<boolean> {
  const spent = await db.rows`
    update approvals set used_at = app.now() where cashier_id = app.user_id() and used_at is null
       and action in ('pos_line_discount', 'pos_invoice_discount')
    returning id`
  return spent.length > 0
}
