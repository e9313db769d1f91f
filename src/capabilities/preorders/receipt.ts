// untranslated file: receipts are printed in the language of their template
import { formatTime } from '#src/core/dates.ts'
import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

const amount = (value: unknown): number => Number(value) || 0

function dueText(due: string): string {
  const date = new Date(due)
  if (Number.isNaN(date.getTime())) return due
  return `${date.getDate()}/${date.getMonth() + 1}/${date.getFullYear()} ${formatTime(date)}`
}

/** Which preorder was handed over, and what of its deposit this invoice has used up. */
const preorderReceiptLines: ReceiptFunction = ({ meta }, { fmt }) => {
  const { preorder_number, due_at: due, deposit, deposit_applied: applied } = meta
  const number = typeof preorder_number === 'string' ? preorder_number.trim() : ''
  if (!number) return []
  const lines = [`طلب مسبق: ${number}`]
  if (typeof due === 'string' && due) lines.push(`موعد الاستلام: ${dueText(due)}`)
  if (amount(deposit) > 0) {
    lines.push(
      amount(applied) > 0
        ? `العربون المدفوع: ${fmt(amount(applied))} (مخصوم من هذه الفاتورة)`
        : `العربون المدفوع: ${fmt(amount(deposit))} (يبقى رصيداً للعميل)`,
    )
  }
  return [{ place: 'afterHeader', lines }]
}

export default preorderReceiptLines
