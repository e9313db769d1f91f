import '#src/styles.css'
import { defaultReceiptOptions } from '#src/domain/sales/receipt-options.ts'
import { rgbaToEscPos } from '#src/print/escpos.ts'
import { buildReceiptContext } from '#src/print/receipt-context.ts'
import { buildReceiptDocument } from '#src/print/receipt-html.ts'
import type { ReceiptModel } from '#src/print/receipt-model.ts'
import { drawReceiptCanvas, receiptToEscPos } from '#src/print/receipt-raster.ts'
import { printOnThermal } from '#tests/harness/thermal-printer.ts'
import { receiptSamples, sampleOptions } from './receipt-samples.ts'

/**
 * One receipt as a page and as a thermal printer prints it, beside each other. `?sample=grocery|pharmacy|dear|long`; every
 * other word of the address is a setting of the store: `?paper_size=58&receipt_lang=both`. `?font=1.4` is the
 * template's, `?width=72` the printer's, `?signed=…` the code of a signed invoice, and `?bars` prints its number as a barcode.
 */
const address = new URLSearchParams(location.search)
const receipt = receiptSamples[address.get('sample') ?? 'grocery']
if (!receipt) throw new Error('No such sample')
const options = sampleOptions(Object.fromEntries(address))
const fontScale = Number(address.get('font') ?? 1)
const context = buildReceiptContext(receipt, {
  ...options,
  signedQr: address.get('signed'),
  sections: [
    { place: 'afterHeader', lines: ['طاولة 7 · محلي'] },
    { place: 'afterItems', lines: ['Adol 500mg: 2 حبة — 3 مرات يومياً', 'رصيد النقاط: 220'] },
    { place: 'footer', lines: ['@alnoor.store'] },
    { place: 'beforeQr', lines: ['احتفظ بالفاتورة للضمان'] },
  ],
  templateOptions: { ...defaultReceiptOptions, fontScale, showBarcode: address.has('bars') },
})

const frame = document.createElement('iframe')
frame.srcdoc = buildReceiptDocument(receipt, context)
frame.style.cssText = `border: 0; width: ${{ 58: 260, 80: 350 }[context.paperSize as '58'] ?? 480}px`
frame.onload = () => {
  frame.style.height = `${frame.contentDocument?.documentElement.scrollHeight}px`
}

const paperWidth = Number(address.get('width') ?? (context.paperSize === '58' ? 58 : 80))
const job = await receiptToEscPos(receipt, context, paperWidth)
const { width, height, dots } = printOnThermal(job)
const paper = document.createElement('canvas')
Object.assign(paper, { width, height })
const picture = new ImageData(width, height)
for (const [dot, isBlack] of dots.entries())
  picture.data.set([...Array(3).fill(isBlack ? 0 : 255), 255], dot * 4)
paper.getContext('2d')?.putImageData(picture, 0, 0)
document.querySelector('main')?.append(frame, paper)

declare global {
  interface Window {
    isSeamless: typeof isSeamless
    printReceipts: typeof printReceipts
  }
}

/** The same receipt drawn in one piece makes the same job. */
async function isSeamless(): Promise<boolean> {
  const whole = await drawReceiptCanvas(receipt as ReceiptModel, context, 80)
  const dots = whole.getContext('2d')?.getImageData(0, 0, whole.width, whole.height)
  const expected = rgbaToEscPos(dots?.data ?? new Uint8Array(), whole.width, whole.height, 80, {
    trimMargins: false,
  })
  return expected.length === job.length && expected.every((byte, index) => byte === job[index])
}

/** Prints so many receipts, and answers the longest time in which the page did nothing else, in milliseconds. */
async function printReceipts(lines: number, prints: number): Promise<number> {
  const long = receiptSamples.long as ReceiptModel
  const waits: number[] = []
  for (let print = 0; print < prints; print += 1) {
    let [longest, lastFree] = [0, performance.now()]
    const look = () => {
      longest = Math.max(longest, performance.now() - lastFree)
      lastFree = performance.now()
    }
    const looking = setInterval(look, 1)
    await receiptToEscPos({ ...long, items: long.items.slice(0, lines) }, context, 80)
    look()
    clearInterval(looking)
    waits.push(longest)
  }
  // A busy machine adds to each print, but hardly to every one.
  return Math.min(...waits)
}

window.isSeamless = isSeamless
window.printReceipts = printReceipts
