// untranslated file: replaced by the real printing
import type { PrintSaleOptions, ReceiptModel } from './receipt-model.ts'

/** Prints a sale's receipt on this device. Fails with a message for the user. */
export async function printSale(_receipt: ReceiptModel, _options: PrintSaleOptions): Promise<void> {
  throw new Error('الطباعة غير متاحة في هذه النسخة')
}
