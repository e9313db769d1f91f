import { type Prices, revaluedPrices } from '#src/domain/catalogue/revaluation.ts'
import type { Db } from '../../database/connection.ts'
import { revalueStock } from './stock-value.ts'

export interface Revaluation {
  factor: number
  /** Prices become multiples of it; 0 keeps the currency's decimals. */
  step: number
  categoryId: string | null
  includeCost: boolean
}

/** Moves all prices of the products that have one, and answers how many products changed. */
export async function revaluePrices(
  db: Db,
  { factor, step, categoryId, includeCost }: Revaluation,
): Promise<number> {
  const decimals = (await db.value<number>`select app.decimals()`) ?? 2
  const products = await db.rows<Prices & { id: string }>`
    select id, sell_price, wholesale_price, price_tiers, units_json from products
     where sell_price > 0 and (${categoryId}::uuid is null or category_id = ${categoryId}::uuid)
     order by id for no key update`
  const revalued = products.map((product) => ({
    id: product.id,
    ...revaluedPrices(product, factor, step, decimals),
  }))
  const changed = await db.rows<{ id: string }>`
    update products p
       set sell_price = n.sell_price, wholesale_price = n.wholesale_price, price_tiers = n.price_tiers,
           units_json = n.units_json,
           cost_price = case when ${includeCost} then round(p.cost_price * ${factor}::numeric, 4) else p.cost_price end
      from jsonb_populate_recordset(null::products, ${JSON.stringify(revalued)}::jsonb) n
     where p.tenant_id = app.store_id() and p.id = n.id
       and (${includeCost} or (p.sell_price, p.wholesale_price, p.price_tiers, p.units_json)
              is distinct from (n.sell_price, n.wholesale_price, n.price_tiers, n.units_json))
    returning p.id`
  if (includeCost) {
    await revalueStock(
      db,
      changed.map(({ id }) => id),
      { isGeneral: true },
    )
  }
  return changed.length
}
