import { formatDate } from '#src/core/dates.ts'
import { documentHead, documentPage, figures, htmlEscape } from '#src/ui/printable-document.ts'
import type { PrintedStore } from '#src/ui/printed-store.ts'
import { type WarrantyLookupRow, warrantyMonthsText } from './warranties.ts'

// untranslated file: the paper is Arabic, whatever the language of the screen

const ltr = (text: string) => `<bdi dir="ltr">${htmlEscape(text)}</bdi>`

/** What the customer keeps of one device. */
export function warrantyCertificateHtml(
  sold: WarrantyLookupRow,
  serial: string,
  /** `store` from `usePrintedStore`, `note` from the settings. */
  { store, note }: { store: PrintedStore; note: string },
): string {
  const phone = sold.customer_phone ? ` — ${ltr(sold.customer_phone)}` : ''
  const rows = [
    ['الصنف', figures(sold.product_name)],
    ['الرقم التسلسلي', `<b>${ltr(serial)}</b>`],
    ['رقم الفاتورة', ltr(sold.invoice_number)],
    ['تاريخ الشراء', ltr(formatDate(sold.created_at))],
    ['مدة الضمان', htmlEscape(warrantyMonthsText(sold.warranty_months))],
    ['ينتهي في', `<b>${ltr(formatDate(sold.warranty_end))}</b>`],
    ...(sold.customer_name ? [['العميل', figures(sold.customer_name) + phone]] : []),
  ]
  return documentPage({
    title: 'شهادة ضمان',
    style: `@page { margin: 16mm; }
.facts-table th { width: 32%; }
.note { margin-top: 12px; font-size: 11px; white-space: pre-line; }`,
    body: `${documentHead(store, '<h1>شهادة ضمان</h1>')}
<table class="facts-table">${rows.map(([label, html]) => `<tr><th>${label}</th><td>${html}</td></tr>`).join('\n')}</table>
<p class="note">${figures(note)}</p>`,
  })
}
