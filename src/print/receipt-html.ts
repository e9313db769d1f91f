/*
 * Draws a receipt as HTML with the styles for its paper. buildReceiptDocument joins the styles
 * from receiptCss with the markup from renderReceiptHtml, which asks describeReceipt for the
 * blocks and turns them into markup one by one. Class names tie the two halves together, so a
 * class renamed in one must be renamed in the other. The table of papers and the font size feed
 * both the styles and the estimate of how many digits fit, which keeps the squeezing of figures in
 * step with the real width.
 */
import { code128Encode, code128Path, quietZone } from '#src/ui/code128.ts'
import { htmlEscape } from '#src/ui/printable-document.ts'
import { documentFontFaces, printedText } from '#src/ui/report-print.ts'
import { qrSvg } from './qr-svg.ts'
import {
  type AmountRow,
  describeReceipt,
  type ItemsBlock,
  type ReceiptBlock,
  type TextRole,
} from './receipt-blocks.ts'
import type { ReceiptContext, ReceiptModel } from './receipt-model.ts'
import { isThermalPaper, type PaperSize, type ReceiptLanguage } from './receipt-settings.ts'
import { receiptDirection } from './receipt-texts.ts'

/** The whole page, for a printer of pages, a shell or the browser's dialog. */
export function buildReceiptDocument(receipt: ReceiptModel, context: ReceiptContext): string {
  // The page itself stays Arabic and right to left; an English receipt is turned round by the
  // data-lang rule in the styles. Browsers commonly suggest the title as the file name when
  // printing to PDF.
  return `<!doctype html>
<html lang="ar" dir="rtl">
<head>
<meta charset="utf-8">
<title>${htmlEscape(receipt.invoiceNumber)}</title>
<style>${receiptCss(context)}</style>
</head>
<body>${renderReceiptHtml(receipt, context)}</body>
</html>`
}

/**
 * The markup alone, for a page that brings the styles of receiptCss itself.
 */
export function renderReceiptHtml(receipt: ReceiptModel, context: ReceiptContext): string {
  // The context is passed on as given, since describeReceipt applies the template's options on its
  // own. blockHtml reads the column switches straight from those options.
  const blocks = describeReceipt(receipt, context).map((block) => blockHtml(block, context))
  const design = receiptDesign(context.template)
  return `<div class="receipt tpl-${design}" data-lang="${context.lang}">${blocks.join('\n')}</div>`
}

/** Of the designs that can be saved, the ones that have rules of their own. */
export const receiptDesign = (template: string): 'classic' | 'modern' | 'compact' =>
  template === 'modern' || template === 'compact' ? template : 'classic'

/**
 * Attributes for each role, written into the tag as they stand. The record type demands an entry
 * for every new role, and the classes have their looks in receiptCss.
 */
const roleAttributes: Record<TextRole, string> = {
  store: 'class="c title"',
  head: 'class="c sm"',
  provisional: 'class="c sm prov"',
  docTitle: 'class="c b doc-title" data-testid="receipt-doc-title"',
  cashier: 'class="sm"',
  customer: 'class="sm"',
  footer: 'class="c sm"',
  thanks: 'class="c"',
  words: 'class="taf"',
  codeTitle: 'class="c sm"',
  certified: 'class="c sm b" data-testid="receipt-zatca-phase2"',
  brand: 'class="c sig"',
}

function blockHtml(block: ReceiptBlock, context: ReceiptContext): string {
  switch (block.kind) {
    case 'logo':
      return `<div class="c"><img class="logo" src="${htmlEscape(block.address)}" alt=""></div>`
    case 'text':
      return `<div ${roleAttributes[block.role]}>${linesHtml(block.text, context.lang)}</div>`
    case 'rule':
      return '<div class="sep"></div>'
    case 'number':
      // Left to right even on an Arabic receipt, so that the # stays in front of the number and
      // the parts of the time keep their order.
      return `<div class="r"><b dir="ltr">${htmlEscape(block.number)}</b><span class="sm" dir="ltr">${block.time}</span></div>`
    case 'section':
      return `<div class="sec sec-${block.place}" data-place="${block.place}">${block.lines
        .map((line) => `<div class="sm">${linesHtml(line, context.lang)}</div>`)
        .join('')}</div>`
    case 'items':
      return itemsHtml(block, context)
    case 'rows':
      return rowsHtml(block, context.lang)
    case 'code':
      // 96 CSS pixels are one inch, about 25 mm on paper. A text too long for a code gives an
      // empty string, and the frame stays empty.
      return `<div class="c qr">${qrSvg(block.data, 96)}</div>`
    case 'bars':
      // The number has already passed fitsCode128 in describeReceipt, so only texts that Code 128
      // can hold get here.
      return `<div class="c bars">${barsSvg(block.text)}</div>`
  }
}

function barsSvg(text: string): string {
  const code = code128Encode(text)
  // Blank space is counted on both sides, as scanners need it to find the ends. At four units to a
  // millimetre, 120 units become 30 mm; the height of 36 units is likewise 9 mm, as the styles
  // say.
  const width = code.width + 2 * quietZone
  // A quarter of a millimetre each: thinner bars run together on paper.
  return `<svg viewBox="0 0 ${width} 36" preserveAspectRatio="none" style="width: ${width / 4}mm" role="img"><path d="${code128Path(code, 36)}"/></svg>`
}

/**
 * Line breaks become tags only after printedText has dealt with the text, so that it works on
 * plain text and not on markup.
 */
const linesHtml = (text: string, lang: ReceiptLanguage): string =>
  printedText(text, receiptDirection(lang)).replaceAll('\n', '<br/>')

/**
 * Estimates how many characters the figures need beside each other and picks the layout from that:
 * names beside the figures, names on a row of their own, or that with smaller figures as well.
 */
function itemsHtml({ heads, lines }: ItemsBlock, context: ReceiptContext): string {
  const { templateOptions } = context
  // For each column its class, its field in a line and the template's switch; a missing switch
  // leaves the column on.
  const figures = [
    ['q', 'quantity', templateOptions?.colQty],
    ['p', 'price', templateOptions?.colPrice],
    ['t', 'amount', templateOptions?.colTotal],
  ] as const
  const shown = figures.filter(([, , isOn]) => isOn !== false)
  // The widest entry of each column, plus one for the gap: "1250.00" counts as 8. The two
  // languages of a head are measured apart because they are stacked. The head also keeps the
  // maximum finite when there are no lines.
  const letters = shown.map(([, field]) =>
    Math.max(
      ...heads[field].split(' / ').map(({ length }) => length + 1),
      ...lines.map((line) => line[field].length + 1),
    ),
  )
  const together = letters.reduce((sum, count) => sum + count, 0)
  const room = lettersInLine(context)
  // Past 70% of the width too little is left for names. At normal letter size on 80 mm paper about
  // 42 digits fit, so names move to their own row from 30 on; at 50 the figures also shrink, by 42
  // / 50 = 0.84.
  const isCrowded = together > room * 0.7
  // An amount must never lose a digit at the edge of the paper.
  const squeezed = together > room ? ` style="--squeeze: ${(room / together).toFixed(2)}"` : ''
  // Two languages stand over each other: the columns of figures are narrow.
  const head = (text: string) => text.split(' / ').map(htmlEscape).join('<br/>')
  const rows = lines.map((line) => {
    const name = linesHtml(line.name, context.lang)
    const cells = shown.map(([column, field]) => {
      const value = field === 'amount' ? `<b>${line.amount}</b>` : line[field]
      return `<td class="${column}" dir="ltr">${value}</td>`
    })
    // One item takes up to three rows: the name if crowded, the figures, and the discount if there
    // is one. The class open drops the line beneath a row, so that they read as one item. Rows not
    // needed are falsy here and filtered out below.
    return [
      isCrowded && `<tr class="open"><td class="n" colspan="4">${name}</td></tr>`,
      `<tr${line.discount ? ' class="open"' : ''}><td class="n">${isCrowded ? '' : name}</td>${cells.join('')}</tr>`,
      line.discount && `<tr class="disc"><td colspan="4">${linesHtml(line.discount, context.lang)}</td></tr>`,
    ]
  })
  // The head splits in two in the same way as the items, and the empty first cell keeps the
  // figures under their own heads. The styles draw the upper line on the first head row and the
  // lower one on the last, so one row or two both work.
  return `<table class="items"${squeezed}><thead>${isCrowded ? `<tr><th class="n" colspan="4">${head(heads.name)}</th></tr>` : ''}
<tr><th class="n">${isCrowded ? '' : head(heads.name)}</th>${shown
    .map(([column, field]) => `<th class="${column}">${head(heads[field])}</th>`)
    .join('')}</tr></thead>
<tbody>${rows.flat().filter(Boolean).join('\n')}</tbody></table><div class="solid"></div>`
}

/**
 * Classes defined in receiptCss; a row without a weight gets none and keeps the usual size.
 */
const weightClass = { total: 'lg', bold: 'b', small: 'sm' }

function rowsHtml({ part, rows }: Extract<ReceiptBlock, { kind: 'rows' }>, lang: ReceiptLanguage): string {
  const written = rows.map((row) => rowHtml(row, lang)).join('')
  // The box and the taxes get a frame to style or find them by, while sums stand directly in the
  // receipt.
  if (part === 'box') return `<div class="box">${written}</div>`
  return part === 'taxes' ? `<div class="tax" data-testid="receipt-tax-groups">${written}</div>` : written
}

function rowHtml({ label, value, weight }: AmountRow, lang: ReceiptLanguage): string {
  // Only the label may run over several lines; the value is kept left to right and unbroken by the
  // class v.
  return `<div class="r${weight ? ` ${weightClass[weight]}` : ''}"><span>${linesHtml(label, lang)}</span><span class="v">${htmlEscape(value)}</span></div>`
}

/** How many digits fit side by side into the table. */
function lettersInLine(context: ReceiptContext): number {
  // Font size in points, times the 0.85em of the table's cells, with a digit taken as 0.6 of that,
  // then turned from points into millimetres. On 80 mm paper this gives 9 × 0.85 × 0.6 × 0.353,
  // about 1.62 mm. A change to the cells' size in the styles must be made here too.
  const digitMm = fontSizeOf(context) * 0.85 * 0.6 * (25.4 / 72)
  // The side padding of 2 mm on each edge of a roll, which lies inside the receipt's width; sheets
  // have none. For 80 mm paper that leaves 72 - 4 = 68 mm.
  const margins = isThermalPaper(context.paperSize) ? 4 : 0
  return (papers[context.paperSize].width - margins) / digitMm
}

/**
 * The measures of one kind of paper. Apart from the width and the scale they are finished CSS
 * values, put into the styles unchanged.
 */
interface Paper {
  page: string
  margin: string
  /** Of the receipt on it, in millimetres. */
  width: number
  padding: string
  /**
   * Multiplies the base of 9 points, and the template's own scale comes on top: 0.82 gives 7.38
   * points on the narrow roll.
   */
  fontScale: number
  /** Of quantity, price and amount. */
  columns: readonly [string, string, string]
}

const roll = { margin: '2mm 0', padding: '1mm 2mm' }
/**
 * On a sheet the receipt is a centred column of 90 mm, not as wide as the page, and A4 and A5
 * share it.
 */
const sheet = { margin: '10mm', width: 90, padding: '0', fontScale: 1.08 }
const wide = ['9mm', '13mm', '15mm'] as const

/**
 * A new paper size needs an entry here, as the styles and the digit count look it up without a
 * fallback.
 */
const papers: Record<PaperSize, Paper> = {
  58: { ...roll, page: '58mm auto', width: 48, fontScale: 0.82, columns: ['7mm', '9.5mm', '11mm'] },
  80: { ...roll, page: '80mm auto', width: 72, fontScale: 1, columns: wide },
  a5: { ...sheet, page: '148mm 210mm', columns: wide },
  a4: { ...sheet, page: '210mm 297mm', columns: wide },
}

/** In points. */
const fontSizeOf = ({ paperSize, templateOptions }: ReceiptContext) =>
  9 * papers[paperSize].fontScale * (templateOptions?.fontScale ?? 1)

/**
 * Builds the styles for one context: the paper sets page, width and columns, the template sets
 * font scale and design. Apart from the page and body rules, selectors start at the receipt's own
 * class, so other parts of a host page are left alone.
 */
export function receiptCss(context: ReceiptContext): string {
  const { paperSize, template } = context
  const paper = papers[paperSize]
  const isRoll = isThermalPaper(paperSize)
  // Thermal printers make dots of grey, in which small letters break up.
  const muted = isRoll ? '#000' : '#555'
  // Starting widths only: figures do not wrap, so a long amount can still widen its column.
  const [quantity, price, amount] = paper.columns
  // Order matters. The design's rules follow the common ones and win where selectors weigh the
  // same, and the screen rules come last to give the preview its margin and shadow without
  // touching print. The squeeze set by itemsHtml is read with 1 as its default.
  return `${documentFontFaces}
@page { size: ${paper.page}; margin: ${paper.margin}; }
html, body { margin: 0; padding: 0; background: #fff; color: #000; }
.receipt { box-sizing: border-box; width: ${paper.width}mm; padding: ${paper.padding}; margin: 0 auto; direction: rtl; font: 500 ${fontSizeOf(context).toFixed(2)}pt/1.35 "Cairo", "SaudiRiyal", "Segoe UI", Tahoma, Arial, sans-serif; font-variant-numeric: tabular-nums; overflow-wrap: break-word; -webkit-print-color-adjust: exact; print-color-adjust: exact; }
.receipt[data-lang="en"] { direction: ltr; }
.receipt .c { text-align: center; }
.receipt .sm { font-size: 0.85em; }
.receipt .b, .receipt .prov { font-weight: 700; }
.receipt .title { font-size: 1.55em; font-weight: 800; line-height: 1.25; }
.receipt .doc-title { margin-top: 0.8mm; }
.receipt .logo { max-width: 80%; max-height: 14mm; object-fit: contain; }
.receipt .sep { margin: 1.2mm 0; border-top: 1px dashed #000; }
.receipt .solid { border-top: 0.8px solid #000; margin-bottom: 1mm; }
.receipt .sec { margin: 1mm 0; padding: 0.6mm 0; border: dotted #000; border-width: 0.3px 0; text-align: center; }
.receipt .sep + .sec, .receipt .solid + .sec { border-top: 0; }
.receipt .sec:has(+ .sep) { border-bottom: 0; }
.receipt .r { display: flex; justify-content: space-between; align-items: baseline; flex-wrap: wrap; column-gap: 2mm; }
.receipt .r > span:first-child { flex: 1 1 0; min-width: 35%; }
.receipt .v { margin-inline-start: auto; direction: ltr; unicode-bidi: isolate; white-space: nowrap; }
.receipt .lg { font-size: 1.25em; font-weight: 800; }
.receipt .items { width: 100%; border-spacing: 0; }
.receipt .items th { padding: 0.8mm 0; background: #eee; font-size: 0.9em; font-weight: 700; line-height: 1.15; }
/* A real border on top of a repeated head would also show at the foot of the page before it. */
.receipt .items thead tr:first-child th { background: linear-gradient(transparent 1px, #000 1px 1.8px, #eee 1.8px); }
.receipt .items thead tr:last-child th { border-bottom: 0.8px solid #000; }
.receipt .items td { padding: 0.7mm 0; border-bottom: 0.3px solid #bbb; font-size: 0.85em; vertical-align: top; }
.receipt .items .n { text-align: start; overflow-wrap: anywhere; }
.receipt .items .q, .receipt .items .p, .receipt .items .t { padding-inline: 0.4mm; text-align: center; white-space: nowrap; }
.receipt .items td:not(.n) { font-size: calc(0.85em * var(--squeeze, 1)); }
.receipt .items .q { width: ${quantity}; }
.receipt .items .p { width: ${price}; }
.receipt .items .t { width: ${amount}; }
.receipt .items tr { break-inside: avoid; }
.receipt .items tbody tr:last-child td { border-bottom: 0; }
.receipt .items .open td { padding-bottom: 0; border-bottom: 0; }
.receipt .items .disc td { padding-top: 0; color: ${muted}; font-size: 0.7em; }
.receipt .box { margin: 1.5mm 0; padding: 1mm 1.5mm; border: 0.5px solid #000; border-radius: 1mm; break-inside: avoid; }
.receipt .taf { margin: 1.2mm 0; padding: 0.8mm 1mm; background: #f2f2f2; font-size: 0.85em; text-align: center; }
.receipt .qr { margin: 1mm 0; line-height: 0; break-inside: avoid; }
.receipt .bars { margin: 1.5mm 0; line-height: 0; }
.receipt .bars svg { max-width: 100%; height: 9mm; }
.receipt .sig { color: ${muted}; font-size: 0.65em; }
${designRules[receiptDesign(template)]}
@media screen {
body { background: #e8eaed; }
.receipt { margin: 4mm auto; padding: 4mm; box-sizing: content-box; background: #fff; box-shadow: 0 1px 8px rgb(0 0 0 / 0.25); }
}`
}

/**
 * What each design changes in the common rules, which by themselves are the classic look. The
 * modern table has a full border, so its upper head line and the solid line below it are switched
 * off to avoid doubling.
 */
const designRules = {
  classic: '',
  modern: `.receipt .sep { border-top-style: solid; }
.receipt .items { border: 0.8px solid #000; }
.receipt .items thead tr:first-child th { background: #eee; }
.receipt .items + .solid { border: 0; }
.receipt .items td { border-bottom-color: #777; }
.receipt .items th, .receipt .items td { padding-inline: 0.8mm; }`,
  compact: `.receipt { line-height: 1.2; }
.receipt .items td { padding-block: 0.3mm; }`,
}
