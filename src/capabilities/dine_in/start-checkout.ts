import { type DineOrder, deliveryFeeOf, salesOfOrder } from '#src/domain/orders/records.ts'
import { deliveryFeeLabel } from '#src/domain/orders/service-charge.ts'
import { type SplitChoice, type SplitLine, splitBillQuantities } from '#src/domain/orders/split-bill.ts'
import { writeCartHandoff } from '#src/domain/sales/handoff-record.ts'

/** What the till keeps of the order while its bill is being paid, and writes into the sale. */
export type OrderNote = {
  order_id: string
  order_number: string
  order_type: string
  table_name: string | null
  guests: number
  /** Of an equal split. */
  split_part: number | null
  split_parts: number | null
  /** So many dishes, where the bill isn't for all that is left. */
  dishes: number | null
}

export const paidParts = (order: DineOrder): number[] => salesOfOrder(order).flatMap(({ part }) => part ?? [])

export const linesOfChoice = (order: DineOrder, choice: SplitChoice): SplitLine[] =>
  splitBillQuantities(order, choice, order.meta.split_parts ? paidParts(order) : [])

/** Leaves the bill for the till: open `/pos` next. Each line names its dish, so that its sale pays just that. */
export function startOrderCheckout(order: DineOrder, choice: SplitChoice = { mode: 'full' }): void {
  const lines = linesOfChoice(order, choice)
  const isEqual = choice.mode === 'equal'
  const note: OrderNote = {
    order_id: order.id,
    order_number: order.order_number,
    order_type: order.order_type,
    table_name: order.dining_tables?.name ?? null,
    guests: order.guests,
    split_part: isEqual ? choice.part : null,
    split_parts: isEqual ? choice.parts : null,
    dishes: choice.mode === 'items' ? lines.length : null,
  }
  writeCartHandoff({
    source: 'order',
    refId: order.id,
    refLabel: order.order_number || null,
    customerId: order.customer_id,
    customerName: order.customer_name,
    customerPhone: order.phone,
    extraFee: deliveryFeeOf(order),
    extraFeeLabel: deliveryFeeLabel,
    noted: { order: note },
    items: lines.map(({ item, quantity, share }) => {
      const { sale_id, invoice_number, ...meta } = item.meta
      return {
        productId: item.product_id ?? '',
        productName: item.product_name,
        quantity,
        unitPrice: item.unit_price,
        note: item.notes,
        meta: {
          ...meta,
          dishes: [{ id: item.id, pieces: quantity, price: item.unit_price, ...(share && { share }) }],
        },
      }
    }),
  })
}
