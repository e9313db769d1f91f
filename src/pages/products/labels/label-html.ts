import { readingLine } from '#src/core/reading-order.ts'
import { code128Encode, code128Path, code128Width, quietZone } from '#src/ui/code128.ts'
import { documentFontFaces, escapeHtmlText, printedText } from '#src/ui/report-print.ts'

/** Millimetres, and how many an A4 sheet takes. */
export const labelSizes = {
  small: { label: 'صغير (40×25 مم)', width: 40, height: 25, perRow: 4, perSheet: 40 },
  medium: { label: 'متوسط (58×38 مم)', width: 58, height: 38, perRow: 3, perSheet: 21 },
  large: { label: 'كبير (80×50 مم)', width: 80, height: 50, perRow: 2, perSheet: 10 },
}
export type LabelSize = keyof typeof labelSizes

export interface LabelContent {
  name: string
  barcode: string
  price: string
  store: string
}

const padding = 1.5
/** Of label printers with 203 dpi. Finer ones have a multiple of it. */
const dotsPerMm = 8

/**
 * The room that the bars take across a label, in millimetres. Bars of whole printer dots come out equally wide; where
 * that would leave them a single dot, which scanners miss, they take all the room there is.
 */
export function barsWidth(modules: number, labelWidth: number): number {
  const room = labelWidth - 2 * padding
  const dots = Math.floor((room * dotsPerMm) / modules)
  return dots >= 2 ? (modules * dots) / dotsPerMm : room
}

/** What scanners tell apart, in millimetres: two dots of a label printer, or the finer line of an office printer. */
const narrowestBar = { labels: 2 / dotsPerMm, sheets: 0.17 }

/** The label is printed all the same, but its bars come out too narrow to be read. */
export const isTooLong = (barcode: string, size: LabelSize, onSheets: boolean): boolean =>
  (labelSizes[size].width - 2 * padding) / (code128Width(barcode) + 2 * quietZone) <
  narrowestBar[onSheets ? 'sheets' : 'labels']

/** One label. A text that is left out is not printed. */
export function buildLabelHtml(
  { barcode, ...texts }: Partial<LabelContent> & Pick<LabelContent, 'barcode'>,
  size: LabelSize,
): string {
  const code = code128Encode(barcode)
  const modules = code.width + 2 * quietZone
  // The direction says which end a long name loses.
  const line = (name: keyof typeof texts) =>
    texts[name]
      ? `<div class="${name}" dir="${readingLine(texts[name], 'rtl').direction}">${printedText(texts[name])}</div>`
      : ''
  return `<div class="label">${line('store')}${line('name')}<div class="bars"><svg viewBox="0 0 ${modules} 40" preserveAspectRatio="none" style="width:${barsWidth(modules, labelSizes[size].width)}mm"><path d="${code128Path(code, 40)}"/></svg></div><div class="code">${escapeHtmlText(barcode)}</div>${line('price')}</div>`
}

/** The labels at their true size: on A4 to be cut, or one a page for a label printer. */
// untranslated: labels carry only the store's own texts
export function buildLabelSheetHtml(
  labels: readonly string[],
  size: LabelSize,
  onSheets: boolean,
  title: string,
): string {
  const { width, height } = labelSizes[size]
  const isSmall = size === 'small'
  const layout = onSheets
    ? `@page { size: A4; margin: 8mm; }
.sheet { display: flex; flex-wrap: wrap; gap: 2mm; }
.label { border: 0.2mm dashed #999; break-inside: avoid; }`
    : `@page { size: ${width}mm ${height}mm; margin: 0; }
.label + .label { break-before: page; }`
  return `<!doctype html>
<html dir="rtl" lang="ar">
<head>
<meta charset="utf-8">
<title>${escapeHtmlText(title)}</title>
<style>${documentFontFaces}
body { margin: 0; color: #000; font-family: "Cairo", "SaudiRiyal", Tahoma, Arial, sans-serif; line-height: 1.25; }
.label { box-sizing: border-box; width: ${width}mm; height: ${height}mm; padding: ${padding}mm; overflow: hidden; display: flex; flex-direction: column; align-items: center; justify-content: center; }
/* A line that ends its text with dots cuts what hangs below it. */
.store, .name { line-height: 1.7; }
.store { font-size: 7pt; font-weight: 700; }
.name { max-width: 100%; overflow: hidden; white-space: nowrap; text-overflow: ellipsis; text-align: center; font-size: ${isSmall ? 7 : 8}pt; font-weight: 600; }
.name > bdi:first-child { display: inline-block; max-width: 100%; overflow: hidden; text-overflow: ellipsis; vertical-align: bottom; }
.bars { flex: 1 1 0; min-height: 6mm; width: 100%; display: flex; justify-content: center; }
.bars svg { display: block; height: 100%; fill: #000; shape-rendering: crispEdges; }
.code { direction: ltr; font-family: monospace; font-size: ${isSmall ? 7 : 9}pt; letter-spacing: 1px; }
.price { font-size: ${isSmall ? 8 : 10}pt; font-weight: 800; }
${layout}</style>
</head>
<body>
<div${onSheets ? ' class="sheet"' : ''}>
${labels.join('\n')}
</div>
</body>
</html>`
}
