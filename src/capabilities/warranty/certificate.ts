/*
 * Builds the printable warranty certificate of one serial number as an HTML document. The facts of
 * the sale become rows of label and value, placed between the store's head and the note from the
 * settings. It only returns text; printing is up to the caller.
 */
import { formatDate } from '#src/core/dates.ts'
import { documentHead, documentPage } from '#src/ui/printable-document.ts'
import type { PrintedStore } from '#src/ui/printed-store.ts'
import { printedText } from '#src/ui/report-print.ts'
import { type WarrantyLookupRow, warrantyMonthsText } from './warranties.ts'

// untranslated file: the paper is Arabic, whatever the language of the screen

/** What the customer keeps of one device. */
export function warrantyCertificateHtml(
  sold: WarrantyLookupRow,
  serial: string,
  /** `store` from `usePrintedStore`, `note` from the settings. */
  { store, note }: { store: PrintedStore; note: string },
): string {
  // Joins whichever of name and phone exist, so no stray dash is left when the phone is missing.
  // The row itself depends on the name.
  const customer = [sold.customer_name, sold.customer_phone].filter(Boolean).join(' — ')
  // The second entry of each pair goes into the page as HTML, so stored text must pass through
  // `printedText` before any tag is put around it. A new row has to do the same.
  const rows = [
    ['الصنف', printedText(sold.product_name)],
    ['الرقم التسلسلي', `<b>${printedText(serial)}</b>`],
    ['رقم الفاتورة', printedText(sold.invoice_number)],
    ['تاريخ الشراء', printedText(formatDate(sold.created_at))],
    ['مدة الضمان', printedText(warrantyMonthsText(sold.warranty_months))],
    ['ينتهي في', `<b>${printedText(formatDate(sold.warranty_end))}</b>`],
    ...(sold.customer_name ? [['العميل', printedText(customer)]] : []),
  ]
  // `pre-line` keeps the line breaks typed into the note, which HTML would otherwise fold into
  // spaces.
  return documentPage({
    title: 'شهادة ضمان',
    style: `@page { margin: 16mm; }
.facts-table th { width: 32%; }
.note { margin-top: 12px; font-size: 11px; white-space: pre-line; }`,
    body: `${documentHead(store, '<h1>شهادة ضمان</h1>')}
<table class="facts-table">${rows.map(([label, html]) => `<tr><th>${label}</th><td>${html}</td></tr>`).join('\n')}</table>
<p class="note">${printedText(note)}</p>`,
  })
}
