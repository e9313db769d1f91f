// untranslated file: receipts are printed in the language of their template
import { orderTypes } from '#src/domain/orders/records.ts'
import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

/** Where the guests sat, and which part of a split bill this is. */
const dineInReceiptLines: ReceiptFunction = ({ meta }) => {
  const text = (key: string) => String(meta[key] ?? '').trim()
  const number = (key: string) => Number(text(key)) || 0
  const [order, table, type] = [text('order_number'), text('table_name'), text('order_type')]
  if (!order && !table) return []
  const guests = number('guests')
  const facts = [
    order && `طلب: ${order}`,
    type && orderTypes.label(type),
    table && (/^\d/.test(table) ? `طاولة: ${table}` : table),
    guests > 0 && `الضيوف: ${guests}`,
  ]
  const [part, parts] = [number('split_part'), number('split_parts')]
  const lines = [facts.filter(Boolean).join(' · ')]
  if (part > 0 && parts > 1) lines.push(`فاتورة ${part} من ${parts} (تقسيم بالتساوي)`)
  return [{ place: 'afterHeader', lines }]
}

export default dineInReceiptLines
