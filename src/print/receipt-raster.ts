import { buildEscPosRaster, printerDotsForPaper } from './escpos.ts'
import type { ReceiptContext, ReceiptModel } from './receipt-model.ts'

export interface ReceiptJobOptions {
  cut?: boolean
  feedLines?: number
  openDrawer?: boolean
}

/** A blank strip of paper. */
export async function receiptToEscPos(
  _receipt: ReceiptModel,
  _context: ReceiptContext,
  paperWidthMm: number,
  options: ReceiptJobOptions = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const width = printerDotsForPaper(paperWidthMm)
  const strip = { width, height: 40, data: new Uint8Array(width * 40).fill(255) }
  return Uint8Array.from(buildEscPosRaster(strip, width, { ...options, trimMargins: false }))
}
