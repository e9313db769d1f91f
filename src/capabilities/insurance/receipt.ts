/*
 * Adds the insurer, its share and the patient's part to a receipt, placed before the QR code. The
 * claim is read as unknown data, and without a positive share nothing is printed.
 */
import { contributionFormatter, type ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

const words = (value: unknown): string =>
  typeof value === 'string' ? value.trim() : typeof value === 'number' ? String(value) : ''

/**
 * The check for empty text is needed because `Number('')` is 0. '125.88' becomes 125.88, while ' '
 * and 'many' become null.
 */
const figure = (value: unknown): number | null => {
  const text = words(value)
  return text !== '' && Number.isFinite(Number(text)) ? Number(text) : null
}

/** Who pays which part of an insured sale. */
// untranslated: receipts are Arabic
const insuranceReceipt: ReceiptFunction = ({ meta }, context) => {
  // `typeof null` is 'object', hence the second test.
  const claim = (typeof meta.claim === 'object' && meta.claim) || {}
  const { insurer_name, policy_no, share, copay, copay_pct } = claim as Record<string, unknown>
  const [insured, own] = [figure(share), figure(copay)]
  if (insured === null || insured <= 0) return []
  const money = contributionFormatter(context)
  const policy = words(policy_no)
  return [
    {
      place: 'beforeQr',
      lines: [
        `شركة التأمين: ${words(insurer_name) || '—'}${policy && ` — بوليصة ${policy}`}`,
        `حصة التأمين (ذمة على الشركة): ${money(insured)}`,
        ...(own === null ? [] : [`حصة المريض (تحمّل ${figure(copay_pct) ?? 0}%): ${money(own)}`]),
      ],
    },
  ]
}

export default insuranceReceipt
