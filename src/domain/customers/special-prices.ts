import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { byArabicName } from '../catalogue/snapshot-products.ts'

const customerPrice = z
  .object({
    id: z.string(),
    product_id: z.string(),
    price: numberOrZero,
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

const table = 'customer_prices'

/** Prices that one customer has for single products: at most one a product. */
export const customerPricesApi = {
  async listFor(api: ApiClient, customerId: string): Promise<CustomerPriceRow[]> {
    const rows = await api.select(table, {
      select: 'id,product_id,price,updated_at,products(name,sell_price,wholesale_price)',
      filters: { customer_id: `eq.${customerId}` },
    })
    return validateRows(customerPrice, rows).sort((a, b) =>
      byArabicName({ name: a.product_name }, { name: b.product_name }),
    )
  },

  async setPrice(api: ApiClient, customerId: string, productId: string, price: number): Promise<void> {
    const filters = { customer_id: `eq.${customerId}`, product_id: `eq.${productId}` }
    const [known] = await api.select(table, { select: 'id', filters, limit: 1 })
    const rounded = round4(price)
    if (known) await api.update(table, { price: rounded, updated_at: new Date().toISOString() }, filters)
    else await api.insert(table, { customer_id: customerId, product_id: productId, price: rounded })
  },

  async remove(api: ApiClient, rowId: string): Promise<void> {
    await api.delete(table, { id: `eq.${rowId}` })
  },
}
