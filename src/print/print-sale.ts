import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { downloadBlob } from '#src/ui/csv.ts'
import { printHtmlDocument } from '#src/ui/print-html.ts'
import { loadReceiptContext } from './receipt-context.ts'
import { buildReceiptDocument } from './receipt-html.ts'
import type { PrintSaleOptions, ReceiptContext, ReceiptModel } from './receipt-model.ts'
import { receiptToEscPos } from './receipt-raster.ts'

/** Prints a sale's receipt on this device. Fails with a message for the user. */
export async function printSale(receipt: ReceiptModel, options: PrintSaleOptions): Promise<void> {
  await printReceipt(receipt, await loadReceiptContext(receipt, options))
}

export function printReceipt(receipt: ReceiptModel, context: ReceiptContext): Promise<void> {
  const html = buildReceiptDocument(receipt, context)
  return printHtmlDocument(html, undefined, `Receipt-${receipt.invoiceNumber}`)
}

/** Saves what a thermal printer would get. */
export async function downloadSaleEscpos(receipt: ReceiptModel, options: PrintSaleOptions): Promise<void> {
  const { paperWidthMm, openCashDrawer } = useDevicePrefs.getState()
  const context = await loadReceiptContext(receipt, options)
  const job = await receiptToEscPos(receipt, context, paperWidthMm, { openDrawer: openCashDrawer })
  downloadBlob(new Blob([job], { type: 'application/octet-stream' }), `${receipt.invoiceNumber}.escpos.bin`)
}
