/*
 * Turns the warranty promises noted in a sale's meta into receipt lines after the items, with the
 * duration and the end date counted from the sale's creation.
 */
import { parseWarrantyLines, warrantyEndDate } from '#src/domain/warranty/warranty-terms.ts'
import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'
import { warrantyMonthsText } from './warranties.ts'

/** How long each product is under warranty, once. */
// untranslated: receipts are Arabic
const warrantyReceiptLines: ReceiptFunction = ({ createdAt, items, meta }) => {
  const promised = new Map(parseWarrantyLines(meta.warranty).map((line) => [line.product_name, line.months]))
  // Promises are matched by product name. The set keeps the order of first appearance, so a name
  // sold on two lines prints once.
  const lines = [...new Set(items.map(({ name }) => name))].flatMap((name) => {
    const months = promised.get(name)
    if (!months) return []
    const end = warrantyEndDate(new Date(createdAt), months)
    return [`ضمان ${name}: ${warrantyMonthsText(months)} حتى ${end}`]
  })
  return lines.length > 0 ? [{ place: 'afterItems', lines }] : []
}

export default warrantyReceiptLines
