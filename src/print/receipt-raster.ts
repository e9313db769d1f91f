import { code128Encode, code128Path, quietZone } from '#src/ui/code128.ts'
import { qrMatrix } from '#src/ui/qr-matrix.ts'
import { buildEscPosRaster, concatBytes, printerDotsForPaper, rgbaToGray } from './escpos.ts'
import { describeReceipt, type ItemsBlock, type ReceiptBlock, type TextRole } from './receipt-blocks.ts'
import {
  drawingPen,
  lineHeight,
  loadReceiptFonts,
  ReceiptLayout,
  type TextOptions,
} from './receipt-layout.ts'
import type { ReceiptContext, ReceiptModel } from './receipt-model.ts'
import { receiptDirection } from './receipt-texts.ts'

export interface ReceiptJobOptions {
  cut?: boolean
  feedLines?: number
  /** The job opens the cash drawer as well. */
  openDrawer?: boolean
}

/** Two of the printer's longest bands: a key that is pressed meanwhile isn't felt to wait. */
const pieceRows = 510

/** What a thermal printer takes: the receipt as a picture, in the printer's own commands. */
export async function receiptToEscPos(
  receipt: ReceiptModel,
  context: ReceiptContext,
  paperWidthMm: number,
  { cut = true, feedLines = 3, openDrawer = false }: ReceiptJobOptions = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const layout = await layOutReceipt(receipt, context, paperWidthMm)
  const pen = drawingPen(layout.width, pieceRows)
  const pieces: Uint8Array[] = []
  for (let top = 0; top < layout.y; top += pieceRows) {
    await othersFirst()
    const rows = Math.min(pieceRows, layout.y - top)
    const isLast = top + rows === layout.y
    layout.drawOn(pen, top)
    const { data } = pen.getImageData(0, 0, layout.width, rows)
    pieces.push(
      buildEscPosRaster(rgbaToGray(data, layout.width, rows), layout.width, {
        trimMargins: false,
        initialize: top === 0,
        openDrawer: openDrawer && top === 0,
        cut: cut && isLast,
        feedLines: isLast ? feedLines : 0,
      }),
    )
  }
  return concatBytes(pieces)
}

/** The same receipt in one piece. */
export async function drawReceiptCanvas(
  receipt: ReceiptModel,
  context: ReceiptContext,
  paperWidthMm: number,
): Promise<HTMLCanvasElement> {
  const layout = await layOutReceipt(receipt, context, paperWidthMm)
  const pen = drawingPen(layout.width, layout.y)
  layout.drawOn(pen)
  return pen.canvas
}

/** Lets keys and clicks that have come in meanwhile be answered. */
function othersFirst(): Promise<void> {
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

async function layOutReceipt(
  receipt: ReceiptModel,
  context: ReceiptContext,
  paperWidthMm: number,
): Promise<ReceiptLayout> {
  const blocks = describeReceipt(receipt, context)
  await loadReceiptFonts()
  const width = printerDotsForPaper(paperWidthMm)
  const layout = new ReceiptLayout(width, receiptDirection(context.lang))
  // As large on paper whatever the printer's dots are; a narrow roll has somewhat smaller letters.
  const size = width > 384 ? Math.round((22 / 576) * width) : 19
  const large = Math.round(size * (context.templateOptions?.fontScale ?? 1))
  const sizes = { large, small: Math.round(large * 0.85) }
  for (const block of blocks) place(layout, block, sizes)
  layout.y += 6
  return layout
}

interface Sizes {
  large: number
  small: number
}

/** Size as a share of the small or large one, and what stands above. */
const roleLook: Record<TextRole, TextOptions & { large?: number; small?: number; above?: number }> = {
  store: { large: 1.45, bold: true },
  head: { small: 1 },
  provisional: { small: 1, bold: true },
  docTitle: { large: 1, bold: true },
  cashier: { small: 1, align: 'start' },
  customer: { small: 1, align: 'start' },
  footer: { small: 1 },
  thanks: { large: 1 },
  words: { small: 0.9, above: 4 },
  codeTitle: { small: 1 },
  certified: { small: 1, bold: true },
  brand: { small: 0.75 },
}

function place(layout: ReceiptLayout, block: ReceiptBlock, sizes: Sizes): void {
  switch (block.kind) {
    case 'logo':
      break // Its greys would print as spots.
    case 'text': {
      const { large, small = 1, above = 0, bold, align = 'center' } = roleLook[block.role]
      const size = Math.round(large ? sizes.large * large : sizes.small * small)
      layout.y += above
      layout.drawTextLines(block.text, size, { bold, align })
      break
    }
    case 'rule':
      layout.dashedRule()
      break
    case 'number':
      placeNumber(layout, block, sizes)
      break
    case 'section':
      layout.y += 2
      for (const line of block.lines) layout.drawTextLines(line, sizes.small, { align: 'center' })
      layout.y += 2
      break
    case 'items':
      placeItems(layout, block, sizes)
      break
    case 'rows':
      if (block.part === 'box') layout.y += 4
      for (const { label, value, weight } of block.rows) {
        const size = { total: sizes.large * 1.15, small: sizes.small * 0.85, bold: sizes.small }[
          weight ?? 'bold'
        ]
        layout.amountRow(label, value, Math.round(size), weight === 'total' || weight === 'bold')
      }
      break
    case 'code': {
      const matrix = qrMatrix(block.data, 'L')
      if (!matrix) break
      const room = Math.min(200, layout.width * 0.4)
      const module = Math.max(2, Math.floor(room / matrix.size))
      // Readers need white round the code, four modules wide.
      layout.y += 3 * module
      layout.code(matrix.path, matrix.size, matrix.size, module)
      layout.y += 4 * module
      break
    }
    case 'bars': {
      const code = code128Encode(block.text)
      const wide = code.width + 2 * quietZone
      const height = 30
      layout.y += 8
      // The margins of the paper are white as well.
      layout.code(code128Path(code, height), wide, height, 2 * code.width <= layout.width ? 2 : 1)
      layout.y += 8
    }
  }
}

function placeNumber(
  layout: ReceiptLayout,
  { number, time }: Extract<ReceiptBlock, { kind: 'number' }>,
  { large, small }: Sizes,
): void {
  const both = layout.textWidth(number, large, true) + layout.textWidth(time, small) + small
  const isOneLine = both <= layout.innerWidth
  if (isOneLine) layout.drawText(time, small, { align: 'end' })
  layout.drawTextLines(number, large, { bold: true, direction: 'ltr' })
  if (!isOneLine) layout.drawTextLines(time, small, { align: 'end' })
}

/** Four columns: each figure gets the room that the widest of its kind needs, the name all that is left. */
function placeItems(layout: ReceiptLayout, { heads, lines }: ItemsBlock, { small }: Sizes): void {
  const gap = Math.round(small * 0.6)
  const widest = (field: 'quantity' | 'price' | 'amount', bold: boolean) => {
    const longest = lines.reduce((text, line) => (line[field].length > text.length ? line[field] : text), '')
    const heading = headLines(heads[field]).map((text) => layout.textWidth(text, small, true))
    // No digit is wider than a nought.
    return Math.max(layout.textWidth(longest.replace(/\d/g, '0'), small, bold), ...heading) + gap
  }
  const wanted = [widest('amount', true), widest('price', false), widest('quantity', false)]
  const together = wanted.reduce((sum, width) => sum + width, 0)
  // An amount must never lose a digit at the edge of the paper.
  const fit = Math.min(1, layout.innerWidth / together)
  const figure = Math.floor(small * fit)
  // Short figures leave the table its usual proportions.
  const spare = Math.max(0, layout.width * 0.44 - together) / 3
  let edge = layout.pad
  const [amount = 0, price = 0, quantity = 0] = wanted.map((width) => {
    const start = edge
    edge += width * fit + spare
    return Math.round((start + edge) / 2)
  })
  const nameWidth = layout.width - layout.pad - edge - gap
  // Long figures on a narrow roll leave no room for names: those take lines of their own.
  const isCrowded = nameWidth < layout.width * 0.28
  const nameAbove = (name: string, bold?: boolean) => isCrowded && layout.drawTextLines(name, small, { bold })
  const nameBeside = (name: string) => (isCrowded ? '' : name)

  nameAbove(heads.name, true)
  const top = layout.y
  for (const [text, x] of [
    [nameBeside(heads.name), undefined],
    [heads.quantity, quantity],
    [heads.price, price],
    [heads.amount, amount],
  ] as const) {
    layout.y = top
    for (const line of headLines(text)) {
      layout.drawText(line, x === undefined ? small : figure, {
        bold: true,
        x,
        align: x === undefined ? 'start' : 'center',
      })
      layout.y += lineHeight(small)
    }
  }
  layout.solidRule(1)

  for (const [index, line] of lines.entries()) {
    if (index > 0) layout.hairline()
    nameAbove(line.name)
    layout.drawText(line.quantity, figure, { x: quantity, align: 'center' })
    layout.drawText(line.price, figure, { x: price, align: 'center' })
    layout.drawText(line.amount, figure, { x: amount, align: 'center', bold: true })
    layout.drawTextLines(nameBeside(line.name), small, { maxWidth: nameWidth })
    if (line.discount) layout.drawTextLines(line.discount, Math.round(small * 0.8))
  }
  layout.solidRule()
}

/** Two languages stand over each other. */
const headLines = (text: string) => text.split(' / ')
