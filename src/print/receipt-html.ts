import type { ReceiptContext, ReceiptModel } from './receipt-model.ts'

export const buildReceiptDocument = (receipt: ReceiptModel, _context: ReceiptContext): string =>
  `<!doctype html><html dir="rtl"><body>#${receipt.invoiceNumber} ${receipt.total}</body></html>`
