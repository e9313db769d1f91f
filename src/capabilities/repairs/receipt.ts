/*
 * Adds lines about the paid repair ticket below a receipt's header, from the sale's `meta`. That
 * data is untyped, so each field is checked before use, and a sale without a ticket adds nothing.
 */
import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

/**
 * Numbers become text, so a ticket number stored as 7 still prints; other types count as blank.
 */
const words = (value: unknown): string =>
  typeof value === 'string' ? value.trim() : typeof value === 'number' ? String(value) : ''
const amount = (value: unknown): number => (typeof value === 'number' ? value : 0)

/** Which ticket was paid, and what of its deposit this invoice has used up. */
// untranslated: receipts are Arabic
const repairReceiptLines: ReceiptFunction = ({ meta }, { fmt }) => {
  const ticket = meta.repair
  if (typeof ticket !== 'object' || ticket === null) return []
  const { ticket_number, device, serial, deposit, deposit_applied } = ticket as Record<string, unknown>
  if (!words(ticket_number) && !words(device)) return []
  // With a deposit of 50 and 20 of it applied, only the 20 is named.
  const lines = [
    words(ticket_number) && `تذكرة صيانة: ${words(ticket_number)}`,
    words(device) && `الجهاز: ${words(device)}`,
    words(serial) && `IMEI/SN: ${words(serial)}`,
    amount(deposit_applied) > 0
      ? `العربون المدفوع: ${fmt(amount(deposit_applied))} (مخصوم من هذه الفاتورة)`
      : amount(deposit) > 0 && `العربون المدفوع: ${fmt(amount(deposit))} (يبقى رصيداً للعميل)`,
  ]
  return [{ place: 'afterHeader', lines: lines.flatMap((line) => line || []) }]
}

export default repairReceiptLines
