/*
 * Builds the printed quotation as one HTML string out of a stored quotation, the store's details,
 * the terms and a money formatter. It reads the stored totals and does not recompute them; only
 * the total of a line is worked out here, by quotationLineTotal. The pieces are made first, then
 * set into the page in the order head, facts, table, sums, notes, terms and footer. Nothing is
 * fetched or changed on the way.
 */
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import { documentHead, documentPage, printedTable } from '#src/ui/printable-document.ts'
import type { PrintedStore } from '#src/ui/printed-store.ts'
import { printedText } from '#src/ui/report-print.ts'
import { type Quotation, quotationLineTotal } from './quotations.ts'

// untranslated file: the paper is Arabic, whatever the language of the screen

interface PrintContext {
  /** From `usePrintedStore`. */
  store: PrintedStore
  /** Empty prints none. */
  terms: string
  money: MoneyFormatter
}

/** The offer as the customer takes it home. */
export function quotationHtml(quoted: Quotation, { store, terms, money }: PrintContext): string {
  const number = (amount: number) => money.number(amount)
  // Only the value goes through printedText. The label enters the markup as it is, so it must stay
  // fixed wording and never carry typed text.
  const fact = (label: string, value: string) => `<div><dt>${label}:</dt><dd>${printedText(value)}</dd></div>`
  // The discount is stored as a positive amount and negated here, so the column adds up: 35, -5,
  // 4.5, then 34.5. A zero discount or tax yields false, which the filter drops together with its
  // row.
  const sums = [
    ['المجموع', quoted.subtotal],
    quoted.discount > 0 && ['الخصم', -quoted.discount],
    quoted.tax > 0 && ['الضريبة', quoted.tax],
    ['الإجمالي', quoted.total],
  ].filter((row): row is [string, number] => row !== false)
  // Cells are handed over as plain text, because printedTable does the escaping: the test expects
  // a name typed with angle brackets to come out as entities.
  const table = printedTable({
    columns: ['#', 'الصنف', 'الكمية', 'السعر', 'خصم', 'الإجمالي'],
    rows: quoted.items_json.map((item, index) => [
      String(index + 1),
      item.product_name,
      formatQty(item.quantity),
      number(item.unit_price),
      item.discount === 0 ? '-' : number(item.discount),
      number(quotationLineTotal(item)),
    ]),
  })
  return documentPage({
    title: `عرض سعر ${quoted.quote_number}`,
    style: `@page { margin: 10mm; }
.facts { columns: auto; display: flex; flex-wrap: wrap; justify-content: space-between; gap: 2px 24px; }
.facts dt { min-width: 0; }
th, td { text-align: center; }
th:nth-child(2), td:nth-child(2) { text-align: start; }
.sums { width: 240px; min-width: 0; }
.terms { margin-top: 12px; padding: 8px 10px; border: 1px dashed #4b5768; border-radius: 6px; white-space: pre-line; break-inside: avoid; }`,
    body: `${documentHead(store, `<h1>عرض سعر: ${printedText(quoted.quote_number)}</h1>`)}
<dl class="facts">${fact('العميل', quoted.customer_name || '-')}${fact('التاريخ', formatDate(quoted.created_at))}${
      quoted.valid_until ? fact('صالح حتى', formatDate(quoted.valid_until.slice(0, 10))) : ''
    }</dl>
${table}
<dl class="sums">${sums.map(([label, sum]) => `<div><dt>${label}</dt><dd>${printedText(number(sum))}</dd></div>`).join('')}</dl>
${quoted.notes ? `<p class="notes"><strong>ملاحظات:</strong> ${printedText(quoted.notes)}</p>` : ''}
${terms.trim() ? `<p class="terms"><strong>الشروط:</strong> ${printedText(terms.trim())}</p>` : ''}
<footer>هذا عرض سعر وليس فاتورة ضريبية — الأسعار قابلة للتغيير بعد انتهاء فترة الصلاحية.</footer>`,
  })
}
