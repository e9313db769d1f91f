import { z } from 'zod'
import { rpcObject } from '#src/core/rpc.ts'
import { orderHeader } from '#src/domain/orders/order-header.ts'
import { orderItem } from '#src/domain/orders/records.ts'
import { dishChange, seenDish } from '#src/domain/sales/seen-dishes.ts'

export const orderKind = z.enum(['takeaway', 'dine_in', 'delivery'])

/** Answered with the pieces that are left to pay. */
const openItem = orderItem.transform((item) => ({ ...item, paid_qty: 0 }))

const upsertReply = z.object({
  order_id: z.string(),
  order_number: z.string(),
  order_type: orderKind,
  status: z.string(),
  /** Where it is by now: somebody may have moved it, or merged it into another one. */
  table_id: z.string().nullish(),
  table_name: z.string().nullish(),
  header: orderHeader.optional().catch(undefined),
  items: z.array(seenDish).default([]),
  /** Paid or taken back on another device. */
  changes: z.array(dishChange).default([]),
  /** On the order and not in this till. */
  others: z.array(openItem).catch([]),
})

/** Without items only what was typed for the order is written. */
export const callUpsert = rpcObject('pos_upsert_food_order', upsertReply)

type Arguments<Fields> = { [Name in keyof Fields & string as `p_${Name}`]: Fields[Name] }

export const asArguments = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [`p_${name}`, value])) as Arguments<Fields>
