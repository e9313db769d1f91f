import { round4 } from '#src/core/rounding.ts'
import { tierPrice } from '#src/domain/cart/line.ts'
import { packUnitPrice, priceInPack } from '#src/domain/catalogue/packs.ts'
import { posProduct, type UnitPack } from '#src/domain/catalogue/records.ts'
import type { Db } from '../database/connection.ts'
import { chosenOptions, type SaleItemInput } from './sale-input.ts'

/** A line that costs less than the product costs anybody. */
export interface UnderpricedLine {
  itemId: string
  name: string
  /** What the till starts from today, so that it can take it over. */
  current: {
    product_id: string
    price: number
    price_tiers: { qty: number; price: number }[]
    units_json?: UnitPack[]
  }
  /** Today's price for this quantity. */
  price: number
}

type PricedLine = Pick<SaleItemInput, 'id' | 'product_id' | 'unit_price' | 'quantity' | 'meta'>

/**
 * The lines below every price that the product has: retail, wholesale, by quantity, by the pack, in a list, for a
 * customer. Prices are compared as the till sells, without tax and for one base unit.
 */
export async function underpricedLines(
  db: Db,
  lines: readonly PricedLine[],
  /** `given`: special prices that are being written, and can't speak for themselves. */
  { isWholesale = false, given = [] }: { isWholesale?: boolean; given?: readonly string[] } = {},
): Promise<UnderpricedLine[]> {
  const wanted = lines.map(({ id, product_id, unit_price, quantity, meta }) => {
    const options = chosenOptions(meta?.modifiers).map((option) => option.option_id)
    return { id, product_id, unit_price, quantity, options }
  })
  // Hardly any line is below the retail price; only those are looked into.
  const rows = await db.rows<{
    item: string
    unit_price: number
    quantity: number
    extra: number
    least: number
  }>`
    select i.id as item, i.unit_price, i.quantity, p.id, p.name, p.sell_price, p.wholesale_price, p.price_tiers, p.units_json,
           (select coalesce(sum(price_delta), 0) from modifier_options o where o.id = any (i.options)) as extra,
           least((select min(price) from customer_prices c
                   where c.product_id = p.id and price > 0 and c.id <> all (${given}::uuid[])),
                 (select min(price) from price_list_items l join price_lists t on t.id = l.price_list_id and t.is_active
                   where l.product_id = p.id and price > 0)) as least
      from jsonb_to_recordset(${JSON.stringify(wanted)}::jsonb)
        as i (id uuid, product_id uuid, unit_price numeric, quantity numeric, options uuid[])
      join products p on p.tenant_id = app.store_id() and p.id = i.product_id and i.unit_price < p.sell_price - 0.0001`
  return rows.flatMap((row) => {
    const product = posProduct.parse(row)
    const prices = [
      product.sell_price,
      product.wholesale_price ?? 0,
      row.least,
      ...product.price_tiers.map((tier) => tier.price),
      ...product.units_json.map((pack) => packUnitPrice(pack) ?? 0),
    ].filter((price) => price > 0)
    // A price by the pack rarely comes out even: four decimals travel.
    if (row.unit_price > Math.min(...prices) + Math.min(0, row.extra) - 0.0001) return []
    const { price_tiers, units_json } = product
    const meta = lines.find((line) => line.id === row.item)?.meta ?? {}
    const start = (isWholesale ? product.wholesale_price : null) ?? product.sell_price
    return {
      itemId: row.item,
      name: product.name,
      current: { product_id: product.id, price: start, price_tiers, units_json },
      price: round4(priceInPack(units_json, meta) ?? tierPrice(price_tiers, row.quantity, start)),
    }
  })
}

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
