import { businessTypeById } from '#src/access/business-types.ts'
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import type { KnownOption, KnownProduct, PriceList } from '#src/domain/cart/measure.ts'
import { parseBundleComponents } from '#src/domain/catalogue/bundles.ts'
import { type PriceTier, posProduct } from '#src/domain/catalogue/records.ts'
import type { Db } from '../../database/connection.ts'
import { chosenOptions } from '../sale-input.ts'

/** A store as far as prices follow from it. */
export interface PricingStore {
  business_type: string
  overrides: Readonly<Record<string, boolean>>
  country: string
  decimals: number
  tax_rates: PriceList['taxRates']
}

type PricedLine = { product_id: string | null; meta?: Readonly<Record<string, unknown>> | null | undefined }

type Known = Pick<PriceList, 'products' | 'options'>

/**
 * Reads what the lines' products and options cost and are made of, in one trip. `since` is the moment at which a queued
 * sale was made: what has changed after it says nothing about that sale.
 */
export async function knownPrices(
  db: Db,
  lines: readonly PricedLine[],
  { customerId = null, since = null }: { customerId?: string | null; since?: string | null },
): Promise<Known> {
  const ids = [...new Set(lines.flatMap((line) => line.product_id ?? []))]
  const chosen = [...new Set(lines.flatMap(({ meta }) => chosenOptions(meta?.modifiers)))].map(
    (choice) => choice.option_id,
  )
  const [products, options] = await Promise.all([
    db.rows<ProductRow>`
      select p.id, p.name, p.sell_price, p.wholesale_price, p.price_tiers, p.units_json, p.tax_rate_id,
             p.attrs -> 'bundle_components' as parts, p.has_recipe,
             case when ${customerId}::uuid is not null then jsonb_build_array(
               (select jsonb_build_array(jsonb_build_object('qty', 0, 'price', price)) from customer_prices c
                 where c.customer_id = ${customerId} and c.product_id = p.id and price > 0),
               (select jsonb_agg(jsonb_build_object('qty', min_qty, 'price', i.price) order by min_qty)
                  from customers c join price_lists l on l.id = c.price_list_id and l.is_active
                  join price_list_items i on i.price_list_id = l.id and i.price > 0
                 where c.id = ${customerId} and i.product_id = p.id),
               (select jsonb_agg(jsonb_build_object('qty', min_qty, 'price', i.price) order by min_qty)
                  from price_lists l join price_list_items i on i.price_list_id = l.id and i.price > 0
                 where l.is_default and l.is_active and i.product_id = p.id)) end as offers,
             case when ${since}::timestamptz is not null then exists (select from price_changes h
               where h.about in (p.id, ${customerId}, p.tenant_id) and h.changed_at > ${since}) else false end as has_changed
        from products p where p.tenant_id = app.store_id() and p.id = any(${ids}::uuid[])`,
    chosen.length > 0
      ? db.rows<KnownOption & { has_changed: boolean }>`
          select o.id, o.group_id, g.name as group_name, o.name, o.price_delta, o.component_product_id, o.component_qty,
                 array(select product_id from product_modifier_groups l
                        where l.group_id = g.id and l.product_id = any(${ids}::uuid[])) as products,
                 exists (select from price_changes h where h.about = o.id and h.changed_at > ${since}) as has_changed
            from modifier_options o join modifier_groups g on g.id = o.group_id where o.id = any(${chosen}::uuid[])`
      : [],
  ])
  const ofChangedOptions = new Set(options.flatMap((option) => (option.has_changed ? option.products : [])))
  return {
    products: new Map(
      products.map((row) => [
        row.id,
        { ...knownProduct(row), hasChanged: row.has_changed || ofChangedOptions.has(row.id) },
      ]),
    ),
    options: new Map(options.map(({ has_changed: _, ...option }) => [option.id, option])),
  }
}

type ProductRow = Pick<KnownProduct, 'id' | 'name' | 'sell_price' | 'wholesale_price' | 'tax_rate_id'> & {
  price_tiers: unknown
  units_json: unknown
  parts: unknown
  has_recipe: boolean
  offers: (PriceTier[] | null)[] | null
  has_changed: boolean
}

const { price_tiers: tiers, units_json: packs } = posProduct.shape

const knownProduct = (row: ProductRow): Omit<KnownProduct, 'hasChanged'> => ({
  id: row.id,
  name: row.name,
  sell_price: row.sell_price,
  wholesale_price: row.wholesale_price,
  tax_rate_id: row.tax_rate_id,
  // Hardly any product has them.
  price_tiers: row.price_tiers ? tiers.parse(row.price_tiers) : [],
  units_json: row.units_json ? packs.parse(row.units_json) : [],
  parts: row.parts ? parseBundleComponents({ bundle_components: row.parts }) : [],
  hasRecipe: row.has_recipe,
  offers: row.offers ?? [],
})

export const featuresOf = (store: PricingStore): Readonly<Record<string, boolean>> => ({
  ...businessTypeById(store.business_type)?.defaultFeatures,
  ...store.overrides,
})

/** What the till reads of its store's profile and settings. */
export function priceListOf(store: PricingStore, settings: StoredSettings, known: Known): PriceList {
  const features = featuresOf(store)
  return {
    ...known,
    isWholesale: features.wholesale ?? false,
    isTiered: features.tiered_pricing ?? false,
    taxRates: store.tax_rates,
    defaultTaxRate: storeSetting('tax_rate', settings, { country: store.country }),
    decimals: store.decimals,
  }
}
