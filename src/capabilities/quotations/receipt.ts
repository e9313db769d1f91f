import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

const words = (value: unknown): string =>
  typeof value === 'string' ? value.trim() : typeof value === 'number' ? String(value) : ''

/** The terms of a sale on account, and who made the sale. */
// untranslated: receipts are Arabic
const quotationReceiptLines: ReceiptFunction = ({ meta, paymentMethod }) => {
  const days = Number(words(meta.terms_days) || Number.NaN)
  const hasTerms = paymentMethod === 'credit' && Number.isFinite(days) && days > 0 && words(meta.due_by_terms)
  const representative = words(meta.rep_name)
  const lines = [
    hasTerms && `شروط الائتمان: ${days} يوماً`,
    representative && `المندوب: ${representative}`,
  ].flatMap((line) => line || [])
  return lines.length > 0 ? [{ place: 'beforeQr', lines }] : []
}

export default quotationReceiptLines
