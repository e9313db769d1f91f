import { brokenOff, type Direction, directionOf, inReadingOrder } from '#src/core/reading-order.ts'

/** One thing that is drawn; all measures are the printer's dots. */
type Mark = { top: number; bottom: number } & (
  | {
      kind: 'text'
      text: string
      font: string
      x: number
      baseline: number
      align: 'left' | 'center' | 'right'
      direction: Direction
    }
  | { kind: 'rule'; x: number; width: number; dashes?: readonly [on: number, off: number] }
  | { kind: 'code'; x: number; path: string; module: number }
)

export interface TextOptions {
  bold?: boolean
  /** `start` is the right edge, on English receipts the left one. */
  align?: 'start' | 'center' | 'end'
  /** In place of the edge or the middle of the paper. */
  x?: number
  /** In place of the paper's: amounts stand before their currency in every language. */
  direction?: Direction
  maxWidth?: number
}

const family = '"Cairo Variable", "SaudiRiyal", "Segoe UI", Tahoma, Arial, sans-serif'
const fontOf = (size: number, bold = false) => `${bold ? 700 : 500} ${size}px ${family}`

/** A letter of each file that the fonts are made of. */
const lettersOfAllFonts = 'اAş\u20C1' // untranslated: letters, no word

/** Without them the first receipt of a day would show another face. */
export async function loadReceiptFonts(): Promise<void> {
  const missing = [fontOf(20), fontOf(20, true)].filter(
    (font) => !document.fonts.check(font, lettersOfAllFonts),
  )
  if (missing.length === 0) return
  const loading = Promise.allSettled(missing.map((font) => document.fonts.load(font, lettersOfAllFonts)))
  // A font that can't be had, or not soon, must not keep a receipt from its customer.
  await Promise.race([loading, new Promise((resolve) => setTimeout(resolve, 1500))])
}

/**
 * A receipt on its way to the printer: texts find their place first and are drawn afterwards, piece by piece, so that
 * it can be as long as it needs to be.
 */
export class ReceiptLayout {
  readonly width: number
  readonly pad = 8
  /** Where the next thing begins. */
  y = 8
  private readonly marks: Mark[] = []
  private readonly pen: CanvasRenderingContext2D
  private readonly direction: Direction

  constructor(width: number, direction: Direction) {
    this.width = width
    this.pen = drawingPen(1, 1)
    this.direction = direction
  }

  get innerWidth(): number {
    return this.width - 2 * this.pad
  }

  textWidth(text: string, size: number, bold = false): number {
    this.pen.font = fontOf(size, bold)
    return this.pen.measureText(text).width
  }

  /** One line at the cursor, which stays. */
  drawText(text: string, size: number, options: TextOptions = {}): void {
    const { bold, align = 'start', x, direction = directionOf(text) } = options
    const isLeft = (align === 'start') === (this.direction === 'ltr')
    const side = align === 'center' ? 'center' : isLeft ? 'left' : 'right'
    const edge = { left: this.pad, center: this.width / 2, right: this.width - this.pad }[side]
    this.marks.push({
      kind: 'text',
      text,
      font: fontOf(size, bold),
      direction,
      x: x === undefined ? edge : this.placed(x),
      baseline: this.y + Math.round(size * 1.05),
      align: side,
      // Marks above and below the letters reach out of the line.
      top: this.y - size,
      bottom: this.y + 2 * size,
    })
  }

  /** As many lines as the text needs. */
  drawTextLines(text: string, size: number, options: TextOptions = {}): void {
    const { direction = this.direction } = options
    const ordered = options.direction ? text : inReadingOrder(text, direction)
    for (const paragraph of ordered.split('\n')) {
      for (const line of brokenOff(this.wrap(paragraph, size, options))) {
        this.drawText(line, size, { ...options, direction })
        this.y += lineHeight(size)
      }
    }
  }

  dashedRule(): void {
    this.rule(this.y + 3, 2, [4, 3])
    this.y += 10
  }

  solidRule(thickness = 2): void {
    this.rule(this.y + 2, thickness)
    this.y += 6 + thickness
  }

  /** Between the lines of a table. Printers know no grey, so single dots stand for it. */
  hairline(): void {
    this.rule(this.y, 1, [1, 3])
    this.y += 4
  }

  private rule(top: number, thickness: number, dashes?: readonly [on: number, off: number]): void {
    this.marks.push({
      kind: 'rule',
      dashes,
      x: this.pad,
      width: this.innerWidth,
      top,
      bottom: top + thickness,
    })
  }

  /** Label and amount in one line; a long label takes several, or the amount a line of its own. */
  amountRow(label: string, value: string, size: number, bold = false): void {
    const room = this.innerWidth - this.textWidth(value, size, bold) - size / 2
    const isBeside = room >= Math.min(this.innerWidth * 0.35, this.textWidth(label, size, bold))
    const figure = { bold, align: 'end', direction: 'ltr' } as const
    if (isBeside) this.drawText(value, size, figure)
    this.drawTextLines(label, size, { bold, maxWidth: isBeside ? room : undefined })
    if (!isBeside) this.drawTextLines(value, size, figure)
  }

  /** Dark modules in the middle of the paper; width and height are counted in them, and each is so many dots. */
  code(path: string, width: number, height: number, module: number): void {
    const x = Math.round((this.width - width * module) / 2)
    const bottom = this.y + height * module
    this.marks.push({ kind: 'code', x, path, module, top: this.y, bottom })
    this.y = bottom
  }

  /** The rows from `top` on, as many as the surface is high. */
  drawOn(pen: CanvasRenderingContext2D, top = 0): void {
    const { width, height } = pen.canvas
    pen.setTransform(1, 0, 0, 1, 0, 0)
    pen.fillStyle = '#fff'
    pen.fillRect(0, 0, width, height)
    pen.setTransform(1, 0, 0, 1, 0, -top)
    for (const mark of this.marks) if (mark.bottom > top && mark.top < top + height) draw(pen, mark)
  }

  /** Distances are counted from the side on which amounts stand. */
  private placed(x: number): number {
    return this.direction === 'ltr' ? this.width - x : x
  }

  private wrap(text: string, size: number, { bold, maxWidth = this.innerWidth }: TextOptions): string[] {
    this.pen.font = fontOf(size, bold)
    const fits = (line: string) => this.pen.measureText(line).width <= maxWidth
    return fits(text) ? [text] : wrapped(text, fits)
  }
}

export const lineHeight = (size: number): number => Math.round(size * 1.45)

/** Broken between words, and inside a word that is longer than a line. */
function wrapped(text: string, fits: (line: string) => boolean): string[] {
  const lines: string[] = []
  let line = ''
  for (const word of text.split(' ')) {
    const longer = line ? `${line} ${word}` : word
    if (fits(longer)) {
      line = longer
      continue
    }
    if (line) lines.push(line)
    line = ''
    for (const letter of word) {
      if (line && !fits(line + letter)) {
        lines.push(line)
        line = ''
      }
      line += letter
    }
  }
  return [...lines, line]
}

function draw(pen: CanvasRenderingContext2D, mark: Mark): void {
  const height = mark.bottom - mark.top
  pen.fillStyle = '#000'
  switch (mark.kind) {
    case 'text':
      pen.font = mark.font
      pen.textAlign = mark.align
      pen.direction = mark.direction
      pen.fillText(mark.text, mark.x, mark.baseline)
      break
    case 'rule': {
      const [on, off] = mark.dashes ?? [mark.width, 0]
      for (let x = 0; x < mark.width; x += on + off) pen.fillRect(mark.x + x, mark.top, on, height)
      break
    }
    case 'code':
      pen.save()
      pen.translate(mark.x, mark.top)
      pen.scale(mark.module, mark.module)
      pen.fill(new Path2D(mark.path))
      pen.restore()
  }
}

/** For a surface whose dots are read: it stays in memory instead of travelling to the graphics card and back. */
export function drawingPen(width: number, height: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const pen = canvas.getContext('2d', { willReadFrequently: true })
  if (!pen) throw new Error('تعذّر تهيئة لوحة الرسم')
  return pen
}
