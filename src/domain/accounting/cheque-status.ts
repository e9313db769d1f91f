import { withEnglish } from '#src/core/language/language.ts'
import type { ChequeDirection, ChequeStatus } from './cheque-rules.ts'

const labels: Record<ChequeDirection, Partial<Record<ChequeStatus, string>>> = {
  in: { pending: 'تحت التحصيل', deposited: 'مودع', cleared: 'محصَّل', bounced: 'مرتد' },
  out: { pending: 'لم يُصرف', cleared: 'مصروف', cancelled: 'ملغى' },
}

export function chequeStatusLabel(direction: ChequeDirection, status: string): string {
  const label = labels[direction][status as ChequeStatus] ?? status
  // Elsewhere the same word is an expense.
  return label === 'مصروف' ? withEnglish(label, 'Cashed') : label
}

/** Those that a cheque of this direction can have. */
export const chequeStatusOptions = (direction: ChequeDirection) =>
  (Object.keys(labels[direction]) as ChequeStatus[]).map((value) => ({
    value,
    label: chequeStatusLabel(direction, value),
  }))
