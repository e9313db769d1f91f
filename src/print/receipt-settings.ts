import type { StoreSetting } from '#src/core/settings/store-settings-table.ts'

export type PaperSize = StoreSetting<'paper_size'>
export type ReceiptLanguage = StoreSetting<'receipt_lang'>

export const isThermalPaper = (size: PaperSize): boolean => size === '58' || size === '80'
