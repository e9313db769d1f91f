/*
 * Checks the delivery helpers that need no server: splitting the driver list, taking returns off a
 * sale, and the printed paper. The last test builds its note from the sale prefill, so it covers
 * that step as well.
 */
import { expect, it } from 'vitest'
import {
  buildDeliveryPrefill,
  type DeliveryNote,
  parseDriverList,
  withoutReturned,
} from './delivery-notes.ts'
import { deliveryNoteHtml } from './delivery-print.ts'

it('knows each driver once, however the names were separated', () => {
  // The blank between the two semicolons is dropped, and the second علي merges with the first.
  expect(parseDriverList('علي، سعد\nعلي; ;ناصر')).toEqual(['علي', 'سعد', 'ناصر'])
  expect(parseDriverList(undefined)).toEqual([])
})

it('lists what was sold and has not come back', () => {
  const sold = [
    { id: 'a', quantity: 3 },
    { id: 'b', quantity: 0.3 },
    { id: 'c', quantity: 2 },
  ]
  const returned = [
    { sale_item_id: 'a', quantity: 1 },
    { sale_item_id: 'a', quantity: 1 },
    { sale_item_id: 'b', quantity: 0.1 },
    { sale_item_id: 'b', quantity: 0.2 },
  ]
  // a is 3 − 1 − 1 = 1; b comes to 0 and disappears; c has no returns and keeps its 2.
  expect(withoutReturned(sold, returned)).toEqual([
    { id: 'a', quantity: 1 },
    { id: 'c', quantity: 2 },
  ])
})

it('prints the lines that have something to say, and always its date', () => {
  const items = [{ product_name: 'سجاد', quantity: 2.5, unit_name: null }]
  const note: DeliveryNote = {
    ...buildDeliveryPrefill({ invoiceNumber: 'INV-7', customerName: 'منى', address: null }, items),
    id: 'n1',
    note_number: 'DN-000001',
    customer_id: null,
    sale_id: null,
    status: 'pending',
    total: 0,
    created_at: '2026-01-10T09:00:00Z',
    delivered_at: null,
  }
  const store = { name: 'متجر' }
  const paper = deliveryNoteHtml(note, { store, invoiceNumber: null })
  // The prefilled notes do mention the invoice, but as من الفاتورة, which this pattern does not
  // match.
  expect(paper).not.toMatch(/عنوان التسليم|رقم الفاتورة|السائق&lrm;|الرقم الضريبي/)
  expect(paper).toMatch(/التاريخ.*2026\/01\/10/)
  // 2.5 prints with three decimals, and the missing item note prints as a dash.
  expect(paper).toMatch(/2\.500.*<td>-<\/td>/)
  expect(deliveryNoteHtml(note, { store, invoiceNumber: 'INV-7' })).toContain('رقم الفاتورة')
})
