import { useAppStore } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { type Direction, inReadingOrder } from '#src/core/reading-order.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import type { ExportTable } from './csv.ts'
import { printHtmlDocument } from './print-html.ts'
import { storeLogo } from './printed-store.ts'

const timeLimitMs = 12_000

export function printReport(table: ExportTable, businessName: string): Promise<void> {
  const state = useAppStore.getState()
  const taxNumber = storeSetting('tax_number', state.settings)
  const html = buildReportHtml(table, businessName, new Date(), storeLogo(state), taxNumber)
  return printHtmlDocument(html, timeLimitMs, table.title || 'Vantu Report')
}

/** Prints a complete document that a screen has built: a voucher, a statement, a ticket. */
export function printDocumentHtml(html: string): Promise<void> {
  return printHtmlDocument(html, timeLimitMs, 'Vantu Document')
}

// untranslated: reports are Arabic documents, whatever the language of the screen
const countedAs = 'سجل'
// untranslated: the same
const taxNumberLabel = 'الرقم الضريبي'

export function buildReportHtml(
  table: ExportTable,
  businessName: string,
  now: Date = new Date(),
  logo?: string | null,
  taxNumber = '',
): string {
  const { title, subtitle, columns, rows, footerTotals, strong = [], isStatement = false } = table
  const about = [
    `${businessName}${subtitle ? ` — ${subtitle}` : ''}`,
    isStatement && taxNumber && `${taxNumberLabel}: ${taxNumber}`,
    formatDateTime(now),
    !isStatement && `${rows.length} ${countedAs}`,
  ]
  const line = about.filter(Boolean).join(' · ')
  const cells = (tag: 'th' | 'td', texts: readonly string[]) =>
    `<tr>${texts.map((text) => `<${tag}>${printedText(text)}</${tag}>`).join('')}</tr>`
  return `<!doctype html>
<html dir="rtl" lang="ar">
<head>
<meta charset="utf-8">
<title>${escapeHtmlText(title)}</title>
<style>${reportStyle}${columns.length > 7 ? wideTableStyle : ''}</style>
</head>
<body>
${logo ? `<img class="logo" src="${escapeHtmlText(logo).replaceAll('"', '&quot;')}" alt="">` : ''}
<h1>${printedText(title)}</h1>
<div class="sub">${printedText(line)}</div>
<table>
<thead>${cells('th', columns)}</thead>
<tbody>${rows.map((row, place) => cells(strong.includes(place) ? 'th' : 'td', row)).join('\n')}</tbody>
${footerTotals ? `<tfoot>${cells('th', footerTotals)}</tfoot>` : ''}
</table>
</body>
</html>`
}

export function escapeHtmlText(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}

/** A text as HTML for paper, on which names, numbers and amounts keep their order. */
export const printedText = (text: string, page?: Direction): string =>
  escapeHtmlText(inReadingOrder(text, page)).replace(/[\u2066\u2067\u2069]/g, (mark) => isolates[mark] ?? '')

/** What is copied out of a document that was saved is free of these marks. */
const isolates: Record<string, string> = {
  '\u2066': '<bdi dir="ltr">',
  '\u2067': '<bdi dir="rtl">',
  '\u2069': '</bdi>',
}

/**
 * The page's own fonts, for documents that are printed from it. Cairo has no riyal sign and must not be asked for it:
 * from its memory Chromium would now and then print the empty box that it found there.
 */
export const documentFontFaces = `
@font-face { font-family: "Cairo"; src: url("/fonts/Cairo-Variable.ttf") format("truetype"); font-weight: 200 1000; unicode-range: U+0-20C0, U+20C2-FFFF; }
@font-face { font-family: "SaudiRiyal"; src: url("/fonts/saudi-riyal-regular.woff2") format("woff2"); font-weight: 100 599; unicode-range: U+20C1, U+E900; }
@font-face { font-family: "SaudiRiyal"; src: url("/fonts/saudi-riyal-bold.woff2") format("woff2"); font-weight: 600 900; unicode-range: U+20C1, U+E900; }`

const reportStyle = `${documentFontFaces}
body { font-family: "Cairo", "SaudiRiyal", "Segoe UI", Tahoma, Arial, sans-serif; color: #1a1a2e; margin: 16px; font-size: 12px; }
.logo { float: left; max-width: 72px; max-height: 48px; }
h1 { font-size: 18px; margin: 0 0 2px; color: #1a3a5c; }
.sub { color: #6b7280; font-size: 11px; margin-bottom: 12px; }
table { width: 100%; border-collapse: collapse; }
th, td { border: 0.5px solid #e5e7eb; padding: 6px 8px; text-align: start; vertical-align: middle; }
th { background: #f0f2f5; font-weight: 700; color: #374151; }
tr { break-inside: avoid; }
tfoot { display: table-row-group; } /* Otherwise the totals of the whole list would end each of its pages. */
tfoot th { background: #dce5ee; }
@page { margin: 10mm; }
@media print { body { margin: 0 1px; } }
`

/** On an upright sheet the last columns would lie beyond its edge. */
const wideTableStyle = `
@page { size: landscape; }
th, td { padding: 5px; font-size: 11px; }
`
