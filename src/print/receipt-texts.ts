// untranslated file: receipts have a language of their own, whatever the language of the screen

import { currentBrand, receiptBrandLines } from '#src/core/brand/brand.ts'
import { localMidnight } from '#src/core/dates.ts'
import type { Direction } from '#src/core/reading-order.ts'
import { isSaudiVatNumber, plainDigits } from '#src/domain/einvoice/unit.ts'
import type { ReceiptPlace } from '#src/extensions/receipt-contribution.ts'
import type { ReceiptContext, ReceiptItem, ReceiptModel } from './receipt-model.ts'
import type { ReceiptLanguage } from './receipt-settings.ts'

/** The fixed labels, Arabic and English. */
export const receiptDictionary: Readonly<Record<string, string>> = {
  الصنف: 'Item',
  الكمية: 'Qty',
  السعر: 'Price',
  المبلغ: 'Amount',
  المجموع: 'Subtotal',
  الخصم: 'Discount',
  الضريبة: 'VAT',
  الإجمالي: 'Total',
  الباقي: 'Change',
  'الكاشير:': 'Cashier:',
  'العميل:': 'Customer:',
  'الرقم الضريبي:': 'VAT No.:',
  'الرقم الضريبي للعميل:': 'Customer VAT No.:',
  'السجل التجاري:': 'CR No.:',
  'الهاتف:': 'Tel:',
  'مرجع الفاتورة الأصلية:': 'Original Invoice:',
  'شكراً لزيارتكم': 'Thank you for your visit',
  'فاتورة ضريبية مبسّطة': 'Simplified Tax Invoice',
  'فاتورة ضريبية': 'Tax Invoice',
  'إشعار دائن ضريبي': 'Tax Credit Note',
  'إشعار دائن للفاتورة الضريبية المبسّطة': 'Simplified Tax Credit Note',
  'إشعار مرتجع': 'Credit Note',
  'فاتورة إلكترونية موثّقة (زاتكا 2)': 'ZATCA Phase 2 Certified',
  'رسوم إضافية (شحن/خدمة)': 'Extra fee (delivery/service)',
  'تاريخ الاستحقاق': 'Due date',
  'الرصيد السابق': 'Previous balance',
  'هذه الفاتورة': 'This invoice',
  'الرصيد الجديد': 'New balance',
  'خصم:': 'Discount:',
  نقدي: 'Cash',
  شبكة: 'Card',
  بنكك: 'Bankak',
  'تحويل بنكي': 'Bank transfer',
  محفظة: 'Wallet',
  آجل: 'Credit',
  مقسم: 'Split',
  'تشغيلة:': 'Batch:',
  'ينتهي:': 'Exp.:',
}

export function receiptBilingual(lang: ReceiptLanguage, arabic: string, english: string): string {
  if (lang === 'both') return `${arabic} / ${english}`
  return lang === 'en' ? english : arabic
}

export const receiptDirection = (lang: ReceiptLanguage): Direction => (lang === 'en' ? 'ltr' : 'rtl')

export function receiptLabel(lang: ReceiptLanguage, arabic: string): string {
  return receiptBilingual(lang, arabic, receiptDictionary[arabic] ?? arabic)
}

const paymentLabels: Readonly<Record<string, string>> = {
  cash: 'نقدي',
  card: 'شبكة',
  transfer: 'شبكة',
  bankak: 'بنكك',
  bank_transfer: 'تحويل بنكي',
  wallet: 'محفظة',
  credit: 'آجل',
  split: 'مقسم',
}

/** A method that has no label is printed as it is, in every language. */
export function paymentMethodLabel(method: string, lang: ReceiptLanguage = 'ar'): string {
  const label = Object.hasOwn(paymentLabels, method) ? paymentLabels[method] : undefined
  return label ? receiptLabel(lang, label) : method
}

/** A buyer with a VAT number gets a tax invoice instead of a simplified one, as his signed document is. */
export function hasBuyerVatNumber({ customerVat }: Pick<ReceiptModel, 'customerVat'>): boolean {
  return isSaudiVatNumber(plainDigits(customerVat ?? ''))
}

export function receiptDocTitle(
  receipt: Pick<ReceiptModel, 'customerVat' | 'docKind'>,
  lang: ReceiptLanguage,
): string {
  const isCreditNote = receipt.docKind === 'credit_note'
  if (hasBuyerVatNumber(receipt))
    return receiptLabel(lang, isCreditNote ? 'إشعار دائن ضريبي' : 'فاتورة ضريبية')
  return receiptLabel(lang, isCreditNote ? 'إشعار دائن للفاتورة الضريبية المبسّطة' : 'فاتورة ضريبية مبسّطة')
}

export const isSaudiCountry = (code: string | null | undefined): boolean =>
  code?.trim().toUpperCase() === 'SA'

export const isSaudiReceipt = ({ countryCode }: Pick<ReceiptContext, 'countryCode'>): boolean =>
  isSaudiCountry(countryCode)

export const isCustomerHidden = ({ templateOptions }: Pick<ReceiptContext, 'templateOptions'>): boolean =>
  templateOptions?.showCustomer === false

export const provisionalReceiptNote = 'رقم مؤقت — يُستبدل برقم رسمي عند الاتصال'

/** `2` or `1.250` */
export const formatReceiptQty = (quantity: number): string =>
  Number.isInteger(quantity) ? String(quantity) : quantity.toFixed(3)

/** `5/3/2025 9:07`, in the device's time zone. */
export function formatReceiptDateTime(time: string): string {
  const date = new Date(time)
  const day = `${date.getDate()}/${date.getMonth() + 1}/${date.getFullYear()}`
  return `${day} ${date.getHours()}:${String(date.getMinutes()).padStart(2, '0')}`
}

/** What stands in the column of names: under the name its serial numbers and batches, each on a line. */
export function receiptLineName(line: ReceiptItem, lang: ReceiptLanguage): string {
  const unit = line.unitName?.trim()
  const serials = line.serials.map((serial) => serial.trim()).filter(Boolean)
  return [
    unit && !Number.isInteger(line.quantity) ? `${line.name} (${unit})` : line.name,
    ...(serials.length > 0 ? [`SN: ${serials.join('، ')}`] : []),
    ...receiptBatchLines(lang, line),
  ].join('\n')
}

export function receiptBatchLines(
  lang: ReceiptLanguage,
  { batches }: Pick<ReceiptItem, 'batches'>,
): string[] {
  return batches
    .filter((batch) => batch.batchNumber.trim())
    .map((batch) => {
      const expiry = printedDay(batch.expiryDate)
      const ends = expiry && ` · ${receiptLabel(lang, 'ينتهي:')} ${expiry}`
      return `${receiptLabel(lang, 'تشغيلة:')} ${batch.batchNumber.trim()}${ends}`
    })
}

const isoDay = (text: string | null) => text?.trim().slice(0, 10) ?? ''
const printedDay = (text: string | null) => isoDay(text).replaceAll('-', '/')

/** Whole days between the two, as the calendar counts them; null when the second is no date. */
export function daysUntilDate(from: string, day: string): number | null {
  const end = /^\d{4}-\d{2}-\d{2}$/.test(day) ? localMidnight(day).getTime() : Number.NaN
  if (Number.isNaN(end)) return null
  // Rounded, because a night on which the clocks change is not 24 hours long.
  return Math.round((end - new Date(from).setHours(0, 0, 0, 0)) / 86_400_000)
}

/** Empty without a due date. */
export function dueDateText(
  lang: ReceiptLanguage,
  { dueDate, createdAt }: Pick<ReceiptModel, 'dueDate' | 'createdAt'>,
): string {
  const days = daysUntilDate(createdAt, isoDay(dueDate)) ?? 0
  const wait = days > 0 ? ` (${receiptBilingual(lang, `بعد ${days} يوماً`, `in ${days} days`)})` : ''
  return printedDay(dueDate) + wait
}

/** What the extensions say at one place. */
export function receiptSectionLines(
  { sections }: Pick<ReceiptContext, 'sections'>,
  place: ReceiptPlace,
): string[] {
  return sections
    .filter((section) => section.place === place)
    .flatMap(({ lines }) => lines)
    .map((line) => line.trim())
    .filter(Boolean)
}

/** Whose system printed it, at the very foot. */
export function resolveReceiptBrandLines(
  context: Pick<ReceiptContext, 'signature' | 'supportLine' | 'poweredBy'>,
): string[] {
  const own = receiptBrandLines(currentBrand())
  return (['signature', 'supportLine', 'poweredBy'] as const)
    .map((name) => (context[name] === undefined ? own[name] : context[name])?.trim() ?? '')
    .filter(Boolean)
}
