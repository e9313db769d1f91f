/*
 * Keeps the prices agreed with a single customer, one row for a customer and product. Reads join
 * each row with its product and flatten the two, so callers get the agreed price beside the usual
 * ones. Writes go by two ways: `save` starts from a row that was opened, `setPrice` from the
 * customer and product alone.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { byArabicName } from '../catalogue/snapshot-products.ts'

/**
 * A row whose product is missing still parses: its name becomes empty and its sell price 0, while
 * a missing wholesale price stays null and so can be told from a price of 0.
 */
const customerPrice = z
  .object({
    id: z.string(),
    product_id: z.string(),
    price: numberOrZero,
    updated_at: optionalText,
    products: z
      .object({
        name: optionalText,
        sell_price: z.number().nullable().default(null),
        wholesale_price: z.number().nullable().default(null),
      })
      .nullable()
      .default(null),
  })
  .transform(({ products, ...row }) => ({
    ...row,
    product_name: products?.name ?? '',
    sell_price: products?.sell_price ?? 0,
    wholesale_price: products?.wholesale_price ?? null,
  }))
export type CustomerPriceRow = z.output<typeof customerPrice>

const prices = tableCrud('customer_prices', customerPrice)
const { table } = prices
/**
 * Must keep in step with the schema above: a `sell_price` left out here would quietly read as 0.
 */
const select = 'id,product_id,price,updated_at,products(name,sell_price,wholesale_price)'

/** Prices that one customer has for single products: at most one a product. */
export const customerPricesApi = {
  async listFor(api: ApiClient, customerId: string): Promise<CustomerPriceRow[]> {
    const rows = await api.select(table, {
      select,
      filters: { customer_id: `eq.${customerId}` },
    })
    return validateRows(customerPrice, rows).sort((a, b) =>
      byArabicName({ name: a.product_name }, { name: b.product_name }),
    )
  },

  get: (api: ApiClient, id: string) => prices.get(api, id, select),

  /** Writes what has changed since the form was opened. */
  save: (api: ApiClient, opened: CustomerPriceRow, price: number): Promise<CustomerPriceRow> =>
    prices.save(api, opened, { price: round4(price) }),

  async setPrice(api: ApiClient, customerId: string, productId: string, price: number): Promise<void> {
    const filters = { customer_id: `eq.${customerId}`, product_id: `eq.${productId}` }
    // Looks first, since the caller doesn't know whether the pair has a row: a known one gets the
    // new price, otherwise one is added.
    const [known] = await api.select(table, { select: 'id', filters, limit: 1 })
    const rounded = round4(price)
    if (known) await api.update(table, { price: rounded }, filters)
    else await api.insert(table, { customer_id: customerId, product_id: productId, price: rounded })
  },

  async remove(api: ApiClient, rowId: string): Promise<void> {
    await api.delete(table, { id: `eq.${rowId}` })
  },
}
