import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { depositLeft } from '#src/domain/customers/customer-payments.ts'
import { writeCartHandoff } from '#src/domain/sales/handoff-record.ts'
import type { Preorder } from './preorders.ts'

/** What the till keeps of the preorder for as long as its cart lies there. */
const preorderNote = z.object({
  id: z.string(),
  number: textOr(''),
  dueAt: optionalText,
  deposit: numberOrZero,
})
type PreorderNote = z.output<typeof preorderNote>

export const readPreorderNote = (noted: Readonly<Record<string, unknown>>): PreorderNote | null =>
  preorderNote.safeParse(noted.preorder).data ?? null

/** What the sale keeps of it, for the receipt; without a preorder nothing. */
export const preorderCheckoutValues = (note: PreorderNote | null, applied: number) => ({
  preorder_id: note?.id ?? null,
  preorder_number: note?.number ?? null,
  due_at: note?.dueAt ?? null,
  deposit: note?.deposit ?? null,
  deposit_applied: note ? applied : null,
})

/** Leaves the preorder for the till, with what its deposit still holds. Their sale delivers it. */
export async function sendPreorderToTill(api: ApiClient, order: Preorder): Promise<void> {
  const { id, order_number: number, customer_id: customerId, customer_name: customerName } = order
  const items = order.order_items.filter(({ product_id }) => product_id)
  if (items.length === 0) throw new Error('بنود الطلب غير مرتبطة بمنتجات — لا يمكن التسليم من الكاشير')
  const held = await depositLeft(api, order)
  const note: PreorderNote = { id, number, dueAt: order.due_at, deposit: order.deposit }
  writeCartHandoff({
    source: 'preorder',
    refId: id,
    refLabel: number || null,
    customerId,
    customerName,
    customerPhone: order.phone,
    advance: customerId && held > 0 ? { customerId, amount: held } : null,
    noted: { preorder: note },
    items: items.map((item) => ({
      productId: item.product_id ?? '',
      productName: item.product_name,
      quantity: item.quantity,
      unitPrice: item.unit_price,
      note: item.notes,
    })),
  })
}
