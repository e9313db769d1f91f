import { withEnglish } from '#src/core/language/language.ts'
import type { ChequeDirection, ChequeStatus } from './cheque-rules.ts'

const labels: Record<ChequeDirection, Partial<Record<ChequeStatus, string>>> = {
  in: { pending: 'تحت التحصيل', deposited: 'مودع', cleared: 'محصَّل', bounced: 'مرتد' },
  out: { pending: 'لم يُصرف', cleared: 'مصروف', cancelled: 'ملغى' },
}

export const chequeStatusLabel = (direction: ChequeDirection, status: string): string =>
  labels[direction][status as ChequeStatus] ?? status

/** For screens, which may be English: elsewhere the same word is an expense. */
export function shownChequeStatus(direction: ChequeDirection, status: string): string {
  const label = chequeStatusLabel(direction, status)
  return label === 'مصروف' ? withEnglish(label, 'Cleared') : label
}

/** Those that a cheque of this direction can have. */
export const chequeStatusOptions = (direction: ChequeDirection) =>
  (Object.keys(labels[direction]) as ChequeStatus[]).map((value) => ({
    value,
    label: shownChequeStatus(direction, value),
  }))
