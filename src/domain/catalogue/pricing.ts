import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { toNumber } from '#src/core/numbers.ts'
import type { Customer } from '../customers/records.ts'

export type PriceRequest = {
  productId: string | null
  customerId: string | null
  qty: number
  /** The answer when nobody has a price of their own for it. */
  basePrice: number
}

const priceRow = z.object({ price: z.union([z.number(), z.string()]).nullish() })
const listRow = z.object({
  id: z.string().optional(),
  name: z.string().nullish(),
  is_active: z.boolean().nullish(),
})
const ownListRow = z.object({ price_list_id: z.string().nullish() })

async function first<T>(
  api: ApiClient,
  table: string,
  row: z.ZodType<T>,
  select: string,
  filters: Record<string, string>,
) {
  const [found] = await api.select(table, { select, filters, limit: 1 })
  return row.safeParse(found).data
}

const defaultList = (api: ApiClient, select: string) =>
  first(api, 'price_lists', listRow, select, { is_default: 'is.true' })

/** What a product costs this customer. Nothing is kept between calls: a changed list counts at once. */
export const pricingApi = {
  /** The list that the customer's prices come from, for the label on the lines. */
  async listNameFor(
    api: ApiClient,
    customer: Pick<Customer, 'price_list_id'> | null,
  ): Promise<string | null> {
    const ownId = customer?.price_list_id
    const own = ownId && (await first(api, 'price_lists', listRow, 'name', { id: `eq.${ownId}` }))?.name
    return own || (await defaultList(api, 'name'))?.name || null
  },

  /** The list's price for that quantity; null when the list is off or has none. */
  async tierPrice(
    api: ApiClient,
    listId: string,
    productId: string,
    quantity: number,
  ): Promise<number | null> {
    const [list, [item]] = await Promise.all([
      first(api, 'price_lists', listRow, 'is_active', { id: `eq.${listId}` }),
      api.select('price_list_items', {
        select: 'price',
        filters: {
          price_list_id: `eq.${listId}`,
          product_id: `eq.${productId}`,
          min_qty: `lte.${quantity > 0 ? quantity : 1}`,
          price: 'gt.0',
        },
        order: 'min_qty.desc',
        limit: 1,
      }),
    ])
    const price = priceRow.safeParse(item).data
    return !list || list.is_active === false || !price ? null : toNumber(price.price)
  },

  /** The customer's own price, else the customer's list, else the store's default list, else the base price. */
  async resolvePrice(
    api: ApiClient,
    { productId, customerId, qty, basePrice }: PriceRequest,
  ): Promise<number> {
    if (!productId) return basePrice
    const [special, customer, standard] = await Promise.all([
      customerId &&
        first(api, 'customer_prices', priceRow, 'price', {
          customer_id: `eq.${customerId}`,
          product_id: `eq.${productId}`,
        }),
      customerId && first(api, 'customers', ownListRow, 'price_list_id', { id: `eq.${customerId}` }),
      defaultList(api, 'id'),
    ])
    const own = toNumber(special ? special.price : 0)
    if (own > 0) return own
    const lists = new Set([customer ? customer.price_list_id : null, standard?.id])
    for (const listId of lists) {
      const price = listId ? await this.tierPrice(api, listId, productId, qty) : null
      if (price !== null) return price
    }
    return basePrice
  },
}
