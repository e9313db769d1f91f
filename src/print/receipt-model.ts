import type { Currency } from '#src/core/money.ts'
import type { ReceiptOptions } from '#src/domain/sales/receipt-options.ts'
import type { ReceiptContribution } from '#src/extensions/receipt-contribution.ts'
import type { ExtensionValues } from '#src/extensions/slots.ts'
import type { PaperSize, ReceiptLanguage } from './receipt-settings.ts'

/** The sale on a receipt. Amounts are in the store's currency. */
export interface ReceiptModel {
  /** The number of the posted sale, or the provisional one of a sale that still waits on the device. */
  invoiceNumber: string
  /** ISO time. */
  createdAt: string
  customerId: string | null
  customerName: string | null
  customerVat: string | null
  /** Who sold it. */
  cashierName?: string | null
  /** Before any discount. */
  subtotal: number
  discount: number
  tax: number
  total: number
  paid: number
  changeAmount: number
  paymentMethod: string
  notes: string | null
  /** `YYYY-MM-DD`, or a text that begins so. */
  dueDate: string | null
  extraFee: number
  extraFeeLabel: string | null
  /** What the customer owed before this sale. */
  prevBalance: number | null
  /** What of the total goes on the customer's account. Left out, a credit sale does so whole. */
  onAccount?: number
  /** Extensions read it; the receipt itself doesn't. */
  meta: ExtensionValues
  docKind?: 'credit_note'
  originalInvoiceNumber?: string
  items: ReceiptItem[]
}

export interface ReceiptItem {
  name: string
  quantity: number
  unitPrice: number
  discount: number
  /** After the discount. */
  total: number
  unitName: string | null
  serials: string[]
  /** Percent. */
  taxRate?: number
  taxAmount?: number
  /** `S`, `Z`, `E` or `O`: the tax authority's category of the line's rate. */
  zatcaCode: string | null
  batches: ReceiptBatch[]
  meta: ExtensionValues
}

export interface ReceiptBatch {
  batchNumber: string
  /** `YYYY-MM-DD`, or a text that begins so. */
  expiryDate: string | null
  qty: number
}

/** What the caller says of the store and of this one print. */
export interface PrintSaleOptions {
  settings: Readonly<Record<string, string>>
  currency: Currency
  businessName: string
  /** Of the store's default template. */
  templateOptions: ReceiptOptions | null
  /** The signed code of this invoice; without one, Saudi receipts carry a simplified code of their own. */
  signedQr?: string | null
  /** The sale waits on the device, and its number will change. */
  provisional?: boolean
  /** Collected from the extensions when left out. */
  sections?: ReceiptContribution[]
}

/** The store on a receipt. */
export interface ReceiptContext {
  businessName: string
  taxNumber: string
  crNumber: string | null
  companyAddress: string | null
  businessPhone: string | null
  headerText: string | null
  footerText: string | null
  paperSize: PaperSize
  logoUrl: string | null
  /** The design's name as it was saved; see `receiptDesign`. */
  template: string
  zatcaQrData: string | null
  zatcaPhase2: boolean
  /** Two letters. */
  countryCode: string
  showTafqeet: boolean
  showBalance: boolean
  currency: Currency
  provisional: boolean
  templateOptions: ReceiptOptions | null
  lang: ReceiptLanguage
  sections: ReceiptContribution[]
  /** In place of the brand's lines at the foot; null prints none. */
  signature?: string | null
  supportLine?: string | null
  poweredBy?: string | null
}
