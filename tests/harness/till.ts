/*
 * Puts test data into a store and sends sales to it. Products, customers and menu options are
 * inserted through the owner's client, and their ids come back for use in later calls. A sale
 * takes two steps: `saleOf` works out lines, tax and totals in memory without touching the store,
 * and `sell` posts the result through whichever client it is given, so the same sale can be tried
 * under different roles.
 */
import { randomUUID } from 'node:crypto'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { round2, round4 } from '#src/core/rounding.ts'
import type { TestStore } from './store.ts'

export interface TestProduct {
  id: string
  name: string
  sell_price: number
}

export interface Answer {
  id: string
  invoice_number: string
  status: string
  total: number
  warnings: string[]
  duplicate: boolean
}

/** A product with stock, as its editor makes one. */
export async function newProduct(
  shop: TestStore,
  product: Partial<Record<string, unknown>> & { stock_qty?: number } = {},
): Promise<TestProduct> {
  // The caller's fields are spread last and win over the defaults: a test that names no price
  // sells at 10.
  const [row] = await shop.owner.insert('products', {
    name: `منتج ${randomUUID().slice(0, 6)}`,
    sell_price: 10,
    cost_price: 6,
    stock_qty: 100,
    ...product,
  })
  return row as unknown as TestProduct
}

/** A customer with room for debt, whose balance can be asked for. */
export async function newCustomer(shop: TestStore, customer: Record<string, unknown> = {}) {
  const [row] = (await shop.owner.insert('customers', {
    name: `عميل ${randomUUID().slice(0, 6)}`,
    credit_limit: 100_000,
    ...customer,
  })) as { id: string }[]
  const id = String(row?.id)
  const read = async () =>
    (await shop.owner.select('customers', { filters: { id: `eq.${id}` } }))[0] as {
      balance: number
      loyalty_points: number
    }
  // Both getters select the row anew at each call, so they show what a sale or refund has changed
  // since.
  return {
    id,
    balance: async () => (await read()).balance,
    points: async () => (await read()).loyalty_points,
  }
}

/** Somebody for whom the insurer pays, all of it unless the policy says otherwise. */
export const newPatient = (shop: TestStore, insurer: { id: string }, policy: object = {}) =>
  newCustomer(shop, { name: 'سالم', attrs: { insurance: { insurer_id: insurer.id, ...policy } } })

type Sold = { product: TestProduct; quantity: number; discount?: number; extra?: Record<string, unknown> }

/** The sale as the till sends it: 15 percent tax on top, of a fee too, paid in full unless said otherwise. */
export function saleOf(lines: readonly Sold[], header: Record<string, unknown> = {}) {
  const items = lines.map(({ product, quantity, discount = 0, extra }) => {
    const total = round4(product.sell_price * quantity - discount)
    // `extra` is spread last and may replace `total`; the subtotal below then adds up the replaced
    // figure.
    return {
      id: randomUUID(),
      product_id: product.id,
      product_name: product.name,
      quantity,
      unit_price: product.sell_price,
      discount,
      total,
      free_qty: 0,
      tax_rate: 15,
      tax_amount: round4(total * 0.15),
      ...extra,
    }
  })
  const subtotal = items.reduce((sum, item) => sum + item.total, 0)
  const discount = Number(header.discount ?? 0)
  const fee = Number(header.extra_fee ?? 0)
  const onGoods = round4((subtotal - discount) * 0.15)
  const tax = round2(onGoods + fee * 0.15)
  const total = round4(subtotal - discount + tax + fee)
  // The tax on goods is shared out by line total, after the header's discount, and replaces a
  // `tax_amount` set above. Lines of 60 and 40 with a discount of 10 give 90 × 0.15 = 13.5, split
  // into 8.1 and 5.4. The fee's tax stays out of the lines. A subtotal of 0 would divide by zero,
  // hence the check.
  const taxed = items.map((item) => ({
    ...item,
    tax_amount: subtotal > 0 ? round4((item.total / subtotal) * onGoods) : 0,
  }))
  // `paid` follows the computed total, so a header that overrides `total` alone leaves `paid` as
  // it was.
  return {
    p_sale: {
      id: randomUUID(),
      subtotal,
      discount,
      tax,
      total,
      paid: header.payment_method === 'credit' ? 0 : total,
      payment_method: 'cash',
      status: 'completed',
      created_at: new Date().toISOString(),
      ...header,
    },
    p_items: taxed,
  }
}

export const sell = (till: ApiClient, sale: ReturnType<typeof saleOf>) =>
  till.rpc('post_sale', sale as ProcedureArgs['post_sale']) as Promise<Answer>

/** An option that the dish is offered with, as a line's `meta.modifiers` names it. */
export async function newOption(
  shop: TestStore,
  dish: TestProduct,
  option: { price_delta?: number; component_product_id?: string; component_qty?: number } = {},
) {
  const insert = async (table: string, row: object) =>
    (await shop.owner.insert(table, row as Record<string, unknown>))[0] as { id: string }
  // The group comes first, because both the link to the dish and the option need its id.
  const group = await insert('modifier_groups', { name: 'إضافات', max_select: 3 })
  await insert('product_modifier_groups', { product_id: dish.id, group_id: group.id })
  const { id } = await insert('modifier_options', { group_id: group.id, name: 'خيار', ...option })
  return { option_id: id, group_id: group.id, group_name: 'إضافات', name: 'خيار', price_delta: 0, ...option }
}
