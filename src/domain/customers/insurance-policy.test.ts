/*
 * Pins down how a bill is split between patient and insurer, when cover ends and what counts as a
 * policy, calling the pure functions directly.
 */
import { expect, it } from 'vitest'
import { isPolicyActive, parseInsurancePolicy, splitCopay } from './insurance-policy.ts'

// Half of 10.05 is 5.025: the copay rounds up to 5.03 and the share is the rest, 5.02, so both
// parts still add up to the bill.
it.each([
  ['the odd coin falls to the patient', 10.05, 50, 2, 5.03, 5.02],
  ['a part of a percent counts', 157.35, 20, 2, 31.47, 125.88],
  ['below nought is nought', 100, -5, 2, 0, 100],
  ['above a hundred is a hundred', 100, 150, 2, 100, 0],
  ['no number is nought', 100, Number.NaN, 2, 0, 100],
  ['dinars have three decimals', 10.005, 50, 3, 5.003, 5.002],
  ['pounds without coins have none', 1001, 50, 0, 501, 500],
  ['nothing is owed for a return', -8, 20, 2, 0, 0],
])('%s', (_rule, total, percent, decimals, copay, share) => {
  expect(splitCopay(total, percent, decimals)).toMatchObject({ copay, share })
})

it('covers until the end of the last day', () => {
  const until = (expires_on: string | null) =>
    parseInsurancePolicy({ insurance: { insurer_id: 'x', expires_on } })
  // Only the first ten characters count, so a time of day can't end the cover early.
  expect(isPolicyActive(until('2025-03-31T08:00:00Z'), '2025-03-31')).toBe(true)
  expect(isPolicyActive(until('2025-03-31'), '2025-04-01')).toBe(false)
  // An unreadable date ends the cover, while a missing one leaves it open.
  expect(isPolicyActive(until('soon'), '2025-03-31')).toBe(false)
  expect(isPolicyActive(until(null), '2025-03-31')).toBe(true)
})

it.each([[null], ['x'], [{ insurer_id: '' }], [{ policy_no: '7' }]])('%j is no policy', (insurance) => {
  expect(parseInsurancePolicy({ insurance })).toBeNull()
})
