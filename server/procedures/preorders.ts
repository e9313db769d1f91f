import { z } from 'zod'
import { text } from '../arguments.ts'
import { period } from '../period.ts'
import {
  cancelPreorder,
  createPreorder,
  newPreorder,
  preordersByDay,
  produceOrdered,
} from '../posting/orders/preorders.ts'
import { procedure } from '../procedure.ts'

export const preorder_create = procedure({
  may: 'pos',
  args: z.object({ p_order: newPreorder }),
  run: (db, { p_order }, caller) => createPreorder(db, caller, p_order),
})

/** Plans a batch for each of its lines. */
export const preorder_produce = procedure({
  may: 'pos',
  args: z.object({ p_order_id: z.guid() }),
  run: (db, { p_order_id }) => produceOrdered(db, p_order_id),
})

export const preorder_cancel = procedure({
  may: 'pos',
  args: z.object({
    p_order_id: z.guid(),
    /** As the deposit was paid, when absent. */
    p_refund_method: z.enum(['cash', 'card', 'bank_transfer']).nullish(),
    p_note: text,
  }),
  run: (db, { p_order_id, p_refund_method, p_note }, caller) =>
    cancelPreorder(db, caller, { id: p_order_id, refundMethod: p_refund_method ?? null, note: p_note }),
})

/** The open preorders by the day on which they are fetched. */
export const preorders_due = procedure({
  may: ['pos', 'reports'],
  args: z.object(period),
  run: (db, { p_from, p_to }) => preordersByDay(db, p_from, p_to),
})

declare module './contract.ts' {
  interface Areas {
    preorders: typeof import('./preorders.ts')
  }
}
