import { z } from 'zod'
import { optionalText, textOr } from '#src/core/record-fields.ts'
import { writeCartHandoff } from '#src/domain/sales/handoff-record.ts'
import { type RepairItem, type RepairTicket, repairItemsTotal } from './tickets.ts'

/** What the till keeps of the ticket for as long as its cart lies there. */
const repairNote = z.object({
  id: z.string(),
  ticket_number: textOr(''),
  device: textOr(''),
  serial: optionalText,
})
type RepairNote = z.output<typeof repairNote>

export const readRepairNote = (noted: Readonly<Record<string, unknown>>): RepairNote | null =>
  repairNote.safeParse(noted.repair).data ?? null

/** Lines that an invoice can hold, and those that it can't, with their sum. */
export function billableItems(items: readonly RepairItem[]) {
  const left = items.filter((item) => !item.product_id)
  return { billable: items.filter((item) => item.product_id), left, leftTotal: repairItemsTotal(left) }
}

/** Leaves the ticket's goods and services for the till. Their sale closes the ticket. */
export function sendRepairToTill(
  ticket: RepairTicket,
  items: readonly RepairItem[],
  stock: ReadonlyMap<string, number>,
): void {
  const { id, ticket_number, device, serial, deposit, customer_id, customer_name } = ticket
  const note: RepairNote = { id, ticket_number, device, serial }
  const { billable } = billableItems(items)
  writeCartHandoff({
    source: 'repair',
    refId: id,
    refLabel: ticket_number,
    seen: billable.map((item) => item.id),
    customerId: customer_id,
    customerName: customer_name,
    advance: customer_id ? { customerId: customer_id, amount: deposit } : null,
    noted: { repair: note },
    items: billable.map(({ product_id: productId, product_name: productName, unit_price, qty }) => ({
      productId: productId ?? '',
      productName,
      unitPrice: unit_price,
      quantity: qty,
      stockQty: stock.get(productId ?? '') ?? 0,
    })),
  })
}
