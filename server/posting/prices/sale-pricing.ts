/*
 * Loads the rows that prices depend on and turns them into the price lists that carts are measured
 * against, for the present and for earlier moments. priceRows fetches the current rows together
 * with the logged changes, and undone applies those changes backwards, so an earlier state has the
 * same shape as the present one. knownIn joins such a state into products and options, and
 * tillPricesOf adds the store's features, tax and decimals. tillPricesIn does both steps for rows
 * that include the store and its settings.
 */
import { businessTypeById } from '#src/access/business-types.ts'
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import type { KnownOption, KnownProduct, TillPrices } from '#src/domain/cart/measure.ts'
import { parseBundleComponents } from '#src/domain/catalogue/bundles.ts'
import { type PriceTier, posProduct } from '#src/domain/catalogue/records.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { chosenOptions } from '../sale-input.ts'

/** A store as far as prices follow from it. */
export interface PricingStore {
  business_type: string
  overrides: Readonly<Record<string, boolean>>
  country: string
  decimals: number
  /**
   * Comes from a table of its own, so the rows in PriceRows leave it out and tillPricesIn puts it
   * back.
   */
  tax_rates: TillPrices['taxRates']
}

type PricedLine = { product_id: string | null; meta?: Readonly<Record<string, unknown>> | null | undefined }

type Known = Pick<TillPrices, 'products' | 'options'>

/**
 * undone finds a row by this id, so each source has to select one; settings use their key for it.
 */
type Named<Row> = Row & { id: string }

/** The rows that the prices of some lines follow from, by their tables. */
export interface PriceRows {
  /** `day` is the one on which the sale was made. */
  stores: Named<Omit<PricingStore, 'tax_rates'> & { day: string }>[]
  settings: Named<{ value: string }>[]
  tax_rates: Named<PricingStore['tax_rates'][number]>[]
  products: ProductRow[]
  /**
   * Loaded only when the lines name options, and only for the products of these lines.
   */
  product_modifier_groups: Named<{ product_id: string; group_id: string }>[]
  modifier_options: Omit<KnownOption, 'products'>[]
  customers: Named<{ price_list_id: string | null; customer_type: string }>[]
  customer_prices: Named<{ product_id: string; price: number }>[]
  price_lists: Named<{ is_default: boolean; is_active: boolean }>[]
  /**
   * When a past moment is asked for, items of other lists are loaded too, as the customer's list
   * or the default may have been another one then. customerOffers picks the ones that count.
   */
  price_list_items: Named<{ price_list_id: string; product_id: string; min_qty: number; price: number }>[]
  promotions: Named<object>[]
}

type ProductRow = Pick<KnownProduct, 'id' | 'name' | 'sell_price' | 'wholesale_price' | 'tax_rate_id'> & {
  price_tiers: unknown
  units_json: unknown
  category_id: string | null
  bundle_components: unknown
  has_recipe: boolean
}

/** `$1` are the products, `$2` the options, `$3` the customer, `$4` whether promotions are named, `$5` since when it is asked. */
const sources: Record<keyof PriceRows, string> = {
  stores: `select id, business_type, overrides, country, decimals, app.local_date(coalesce($5::timestamptz, app.now())) as day
             from stores where id = app.store_id()`,
  settings: `select key as id, value from settings where key in ('tax_rate', 'promotions_stacking')`,
  tax_rates: 'select id, rate, is_default, is_active from tax_rates',
  products: `select id, name, sell_price, wholesale_price, price_tiers, units_json, tax_rate_id, category_id, has_recipe,
                    attrs -> 'bundle_components' as bundle_components
               from products where tenant_id = app.store_id() and id = any($1::uuid[])`,
  product_modifier_groups: `select id, product_id, group_id from product_modifier_groups
                             where cardinality($2::uuid[]) > 0 and product_id = any($1::uuid[])`,
  modifier_options: `select o.id, o.group_id, g.name as group_name, o.name, o.price_delta, o.component_product_id, o.component_qty
                       from modifier_options o join modifier_groups g on g.id = o.group_id where o.id = any($2::uuid[])`,
  customers: 'select id, price_list_id, customer_type from customers where id = $3::uuid',
  customer_prices: `select id, product_id, price from customer_prices
                     where customer_id = $3::uuid and product_id = any($1::uuid[])`,
  price_lists: 'select id, is_default, is_active from price_lists where $3::uuid is not null',
  price_list_items: `select i.id, price_list_id, product_id, min_qty, price
                       from price_list_items i join price_lists l on l.id = i.price_list_id
                      where $3::uuid is not null and product_id = any($1::uuid[])
                        and ($5::timestamptz is not null or l.is_default or l.id = (select price_list_id from customers where id = $3::uuid))`,
  // There may be many that are over.
  promotions: `select * from promotions
                where $4::boolean and is_active and (end_date = '' or end_date >= app.local_date(coalesce($5::timestamptz, app.now()))::text)
                order by created_at, id`,
}

/**
 * Each table becomes one column with a JSON array, so the present state arrives as a single row
 * keyed like PriceRows. Without the coalesce, a table with no matching rows would give null
 * instead of an empty array, and the filters and maps below would fail.
 */
const statement = `select ${Object.entries(sources)
  .map(([table, source]) => `(select coalesce(jsonb_agg(r), '[]') from (${source}) r) as ${table}`)
  .join(', ')}`

interface Asked {
  customerId?: string | null
  /** A queued sale may have had any price since this moment. */
  since?: string | null
  withPromotions?: boolean
}

/** More changes than that only make a warning of a queued sale. */
const mostTimes = 100

/** What the lines' prices follow from: now, and before each change since the moment that is asked for, the last one first. */
export async function priceRows(
  db: Db,
  lines: readonly PricedLine[],
  { customerId = null, since = null, withPromotions = false }: Asked,
): Promise<[PriceRows, ...PriceRows[]]> {
  // Lines without a product drop out here, and repeated ones are asked for once.
  const products = [...new Set(lines.flatMap((line) => line.product_id ?? []))]
  const chosen = lines.flatMap(({ meta }) => chosenOptions(meta?.modifiers))
  const options = [...new Set(chosen.map((choice) => choice.option_id))]
  // Without a moment the change log isn't read and the present state is the only result. Otherwise
  // the changes must come newest first, because undone steps back from the present. A null
  // customer in the array matches no change.
  const [found, changes] = await Promise.all([
    db.query<PriceRows>(statement, [products, options, customerId, withPromotions, since], 'price_rows'),
    since === null
      ? []
      : db.rows<PriceChange>`
          select source, row_id, before, changed_at from price_changes
           where about = any(${[...products, ...options, customerId]}::uuid[] || app.store_id()) and changed_at > ${since}
             and (customer_id is null or customer_id = ${customerId}) and (source <> 'promotions' or ${withPromotions}::boolean)
             -- An option was in no sale before its dish was offered with it: it was never free.
             and (source <> 'product_modifier_groups' or before is not null)
           order by sequence desc limit 5000`,
  ])
  // With 130 earlier states, the slice drops the 30 most recent and keeps the 100 oldest.
  const [now] = found as [PriceRows]
  // The sale itself was made at the earliest of them.
  return [now, ...[...undone(now, changes)].slice(-mostTimes)]
}

interface PriceChange {
  source: keyof PriceRows
  row_id: string
  /** Null for a row that was new. */
  before: object | null
  changed_at: string
}

/**
 * Replaces the state instead of altering it, so the present rows and the states already yielded
 * stay as they were.
 */
function* undone(now: PriceRows, changes: readonly PriceChange[]): Generator<PriceRows> {
  let then = now
  // Groups keep the order in which their moments first appear, so newest first holds between them
  // and within them: a row changed twice at one moment ends with its oldest values.
  for (const together of Map.groupBy(changes, (change) => change.changed_at).values()) {
    for (const { source, row_id: id, before } of together) {
      const row = then[source].find((one) => one.id === id)
      const others = then[source].filter((one) => one !== row)
      // The old values are laid over the later row, and columns they don't mention keep what they
      // had: a price of 12 with a former 10 becomes 10 under the same name. A deleted row has no
      // later version and is rebuilt from the old values alone. A row that was new disappears.
      then = { ...then, [source]: before ? [...others, { ...row, ...before, id }] : others }
    }
    // Yielded once per moment, so a state with only half of a joint change isn't offered as a
    // price.
    yield then
  }
}

/** What the store knows of these products and options. */
export function knownIn(rows: PriceRows): Known {
  const offersOf = customerOffers(rows)
  const products = rows.products.map(
    (row): KnownProduct => ({
      id: row.id,
      name: row.name,
      sell_price: row.sell_price,
      wholesale_price: row.wholesale_price,
      tax_rate_id: row.tax_rate_id,
      // Hardly any product has them.
      price_tiers: row.price_tiers ? tiers.parse(row.price_tiers) : [],
      units_json: row.units_json ? packs.parse(row.units_json) : [],
      parts: row.bundle_components ? parseBundleComponents(row) : [],
      hasRecipe: row.has_recipe,
      offers: offersOf(row.id),
    }),
  )
  const options = rows.modifier_options.map((option): KnownOption => {
    // An option belongs to the dishes that offer its group, as far as they are among the loaded
    // products.
    const dishes = rows.product_modifier_groups.filter(({ group_id: id }) => id === option.group_id)
    return { ...option, products: dishes.map((dish) => dish.product_id) }
  })
  return {
    products: new Map(products.map((product) => [product.id, product])),
    options: new Map(options.map((option) => [option.id, option])),
  }
}

const { price_tiers: tiers, units_json: packs } = posProduct.shape

/** What the customer pays for a product: by a price of their own, by their list, and by the one for all customers. */
function customerOffers({ customers: [customer], ...rows }: PriceRows) {
  // An inactive list counts neither as the customer's own nor as the default.
  const active = rows.price_lists.filter((list) => list.is_active)
  const lists = [
    active.find(({ id }) => id === customer?.price_list_id),
    active.find((list) => list.is_default),
  ]
  // A price of zero or less is no offer.
  const isPrice = ({ price }: { price: number }) => price > 0
  const ownOf = Map.groupBy(rows.customer_prices.filter(isPrice), (own) => own.product_id)
  const itemsOf = Map.groupBy(rows.price_list_items.filter(isPrice), (item) => item.product_id)
  // The result has three places in fixed order, empty where nothing applies: own price, customer's
  // list, default list. givenAway relies on this when it cuts off the first one. Items with
  // minimums 10 and 1 come out as 1, then 10.
  return (productId: string): PriceTier[][] => [
    (ownOf.get(productId) ?? []).map(({ price }) => ({ qty: 0, price })),
    ...lists.map((list) =>
      (itemsOf.get(productId) ?? [])
        .filter((item) => item.price_list_id === list?.id)
        .map(({ min_qty: qty, price }) => ({ qty, price }))
        .sort((a, b) => a.qty - b.qty),
    ),
  ]
}

/**
 * Overrides are spread last and win over the defaults of the business type; for an unknown type
 * they are all there is.
 */
export const featuresOf = (
  store: Pick<PricingStore, 'business_type' | 'overrides'>,
): Readonly<Record<string, boolean>> => ({
  ...businessTypeById(store.business_type)?.defaultFeatures,
  ...store.overrides,
})

/** What the till reads of its store's profile and settings. */
export function tillPricesOf(store: PricingStore, settings: StoredSettings, known: Known): TillPrices {
  const features = featuresOf(store)
  // tillPricesSince passes empty settings and tax rates, so the tax in its result doesn't reflect
  // the store's own. worthAtTill measures with a tax rate of 0.
  return {
    ...known,
    isWholesale: features.wholesale ?? false,
    isTiered: features.tiered_pricing ?? false,
    taxRates: store.tax_rates,
    defaultTaxRate: storeSetting('tax_rate', settings, { country: store.country }),
    decimals: store.decimals,
  }
}

/**
 * Takes an earlier state from priceRows as well as the present one.
 */
export function tillPricesIn(rows: PriceRows): TillPrices {
  const [store] = rows.stores
  if (!store) throw new Refusal('المتجر غير موجود', { status: 404 })
  const settings = Object.fromEntries(rows.settings.map(({ id, value }) => [id, value]))
  return tillPricesOf({ ...store, tax_rates: rows.tax_rates }, settings, knownIn(rows))
}
