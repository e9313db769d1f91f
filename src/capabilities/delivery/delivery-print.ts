/*
 * Builds the printed delivery note as an HTML page. The facts go into two columns above the table
 * of items, followed by notes, signature lines and the confirmation of receipt. It is a pure
 * function of its arguments: the invoice number has to be passed in, as the note itself holds just
 * the id of the sale.
 */
import { formatDate } from '#src/core/dates.ts'
import { formatQty } from '#src/core/numbers.ts'
import { documentHead, documentPage, printedTable } from '#src/ui/printable-document.ts'
import type { PrintedStore } from '#src/ui/printed-store.ts'
import { printedText } from '#src/ui/report-print.ts'
import type { DeliveryNote } from './delivery-notes.ts'

// untranslated file: the paper is Arabic, whatever the language of the screen

/** The paper that the driver takes along and the customer signs. */
export function deliveryNoteHtml(
  note: DeliveryNote,
  { store, invoiceNumber }: { store: PrintedStore; invoiceNumber: string | null },
): string {
  // A fact that is null or empty leaves out its whole row, label included. The labels are fixed
  // texts and go in as they are; the values pass through printedText.
  const column = (facts: readonly (readonly [string, string | null])[]) =>
    `<dl>${facts
      .map(([label, value]) => (value ? `<div><dt>${label}:</dt><dd>${printedText(value)}</dd></div>` : ''))
      .join('')}</dl>`
  // Lines are numbered from 1 in stored order. An empty item note prints as a dash, an empty unit
  // as an empty cell.
  const table = printedTable({
    columns: ['#', 'الصنف', 'الكمية', 'الوحدة', 'ملاحظة'],
    rows: note.items_json.map((item, index) => [
      String(index + 1),
      item.name,
      formatQty(item.quantity),
      item.unit,
      item.note || '-',
    ]),
  })
  // The style centres every column but the second, which holds the item names.
  return documentPage({
    title: `سند توصيل ${note.note_number}`,
    style: `@page { margin: 10mm; }
.sides { display: grid; grid-template-columns: 1fr 1fr; gap: 0 24px; }
.sides dt { min-width: 80px; }
th:not(:nth-child(2)), td:not(:nth-child(2)) { text-align: center; }
.closing { margin-top: 20px; color: #4b5768; font-size: 11px; }`,
    body: `${documentHead(store, `<h1>سند توصيل: ${printedText(note.note_number)}</h1>`)}
<div class="sides">
${column([
  ['العميل', note.customer_name],
  ['عنوان التسليم', note.address],
  ['رقم الفاتورة', invoiceNumber],
])}
${column([
  ['السائق', note.driver_name],
  ['رقم المركبة', note.vehicle_no],
  ['التاريخ', formatDate(note.created_at)],
])}
</div>
${table}
${note.notes ? `<p class="notes"><strong>ملاحظات:</strong> ${printedText(note.notes)}</p>` : ''}
<div class="signatures"><span>توقيع السائق</span><span>توقيع المستلم</span></div>
<p class="closing">استلمتُ البضاعة الموضحة أعلاه كاملة وبحالة سليمة.</p>`,
  })
}
