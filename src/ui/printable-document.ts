/*
 * Builds printable documents as strings, without touching the DOM. Callers join the fragments from
 * documentHead and printedTable into the `body` that documentPage sets in a full page with the
 * shared styles. Names, cells and headings are escaped through printedText, the title and the
 * logo's address through htmlEscape. `body`, `style` and `what` go in as they are, so whoever
 * builds them must escape the texts inside.
 */
import type { PrintedStore } from './printed-store.ts'
import { documentFontFaces, escapeHtmlText, printedText } from './report-print.ts'

export interface PrintedTable {
  heading?: string
  columns?: readonly string[]
  /**
   * Cells meet their columns by position alone; a short row is not filled up.
   */
  rows: readonly (readonly string[])[]
  /** One text a column. */
  totals?: readonly string[]
  /** Shares its line with the next table that says so. */
  half?: boolean
}

/** A complete page for `printDocumentHtml`, in the look that all documents of the store share; `style` goes over it. */
export function documentPage({
  title,
  direction = 'rtl',
  style,
  body,
}: Record<'title' | 'style' | 'body', string> & { direction?: 'rtl' | 'ltr' }): string {
  // `style` follows the shared rules, so at equal specificity its own win.
  return `<!doctype html>
<html dir="${direction}" lang="${direction === 'rtl' ? 'ar' : 'en'}">
<head>
<meta charset="utf-8">
<title>${htmlEscape(title)}</title>
<style>${documentStyle}
${style}</style>
</head>
<body>
${body}
</body>
</html>`
}

/** Whose paper it is, by `usePrintedStore`, and at the end of the line what it is, as HTML. */
export function documentHead(store: PrintedStore, what: string, taxLabel = 'الرقم الضريبي'): string {
  // A null or empty logo leaves out the picture, an empty tax number its label too. The logo
  // stands in a quoted attribute, where a bare double quote would end the value.
  return `<header>
${store.logo ? `<img src="${htmlEscape(store.logo)}" alt="">` : ''}
<div class="store"><b>${printedText(store.name)}</b>${store.taxNumber ? `<span>${printedText(taxLabel)}: ${printedText(store.taxNumber)}</span>` : ''}</div>
<div class="title">${what}</div>
</header>`
}

/** One table with its heading, as HTML. */
export function printedTable({ heading, columns, rows, totals, half }: PrintedTable): string {
  const line = (tag: 'th' | 'td', cells: readonly string[]) =>
    `<tr>${cells.map((cell) => `<${tag}>${printedText(cell)}</${tag}>`).join('')}</tr>`
  // Totals stand in a second `tbody`, since browsers may repeat a `tfoot` on each printed page as
  // they do the `thead`. Their `th` cells take the look of the headings.
  return `<section${half ? ' class="half"' : ''}>${heading ? `<h2>${printedText(heading)}</h2>` : ''}
<table>${columns ? `<thead>${line('th', columns)}</thead>` : ''}
<tbody>${rows.map((row) => line('td', row)).join('\n')}</tbody>
${totals ? `<tbody class="totals">${line('th', totals)}</tbody>` : ''}</table></section>`
}

/** Also fit for attributes in double quotes. */
export const htmlEscape = (text: string): string => escapeHtmlText(text).replaceAll('"', '&quot;')

/**
 * Two half sections of 50% - 8px and the 16px gap between them fill one line; a lone one grows to
 * the full width. This works only inside `main`, which is the flex container, so callers must wrap
 * their tables in it.
 */
const documentStyle = `
${documentFontFaces}
* { box-sizing: border-box; }
body { margin: 16px; color: #1a1a2e; font: 12px/1.5 "Cairo", "SaudiRiyal", "Segoe UI", Tahoma, Arial, sans-serif; font-variant-numeric: tabular-nums; }
header { display: flex; align-items: center; gap: 12px; padding-bottom: 8px; margin-bottom: 10px; border-bottom: 2px solid #12203a; }
header img { max-width: 64px; max-height: 56px; object-fit: contain; }
.store b, .store span { display: block; }
.store b { font-size: 15px; }
.title { margin-inline-start: auto; text-align: end; }
h1 { margin: 0; font-size: 18px; }
h2 { margin: 0 0 4px; font-size: 14px; }
p { margin: 0; }
header p, header span, footer { color: #4b5768; font-size: 11px; }
dl { margin: 0 0 10px; }
dl div { display: flex; gap: 8px; }
dt { color: #4b5768; }
dd { margin: 0; font-weight: 700; }
.facts { columns: 2; }
.facts dt { min-width: 90px; }
main { display: flex; flex-wrap: wrap; gap: 12px 16px; }
section { flex: 1 0 100%; }
section.half { flex-basis: calc(50% - 8px); break-inside: avoid; }
table { width: 100%; border-collapse: collapse; }
th, td { padding: 5px 7px; border: 0.5px solid #c9d2d8; text-align: start; }
th { background: #edf2f3; font-weight: 700; }
tr { break-inside: avoid; }
.totals th { border-top: 1.5px solid #12203a; }
.sums { width: max-content; min-width: 45%; margin: 10px 0; margin-inline-start: auto; break-inside: avoid; }
.sums div { justify-content: space-between; padding: 2px 7px; }
.sums div:last-child { border-top: 1.5px solid #12203a; font-size: 15px; }
.notes { margin-top: 10px; white-space: pre-line; }
.signatures { display: flex; gap: 40px; margin-top: 48px; break-inside: avoid; }
.signatures span { flex: 1; padding-top: 4px; border-top: 1px solid #4b5768; text-align: center; }
footer { margin-top: 12px; }
@media print { body { margin: 0; -webkit-print-color-adjust: exact; print-color-adjust: exact; } }
`
