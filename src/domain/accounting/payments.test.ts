/*
 * Pins down the edges of two rules: how far a payment may go beyond what is left, and how many
 * days lie between a date text and a moment on the clock.
 */
import { expect, it } from 'vitest'
import { validatePaymentAmount } from './payment-amount.ts'
import { openItemAgeDays, openItemOverdueDays } from './payments.ts'

it.each([
  ['half a coin more is forgiven', 60.005, false, null],
  ['a little more than that is not', 60.006, false, 'المبلغ يتجاوز المتبقّي (60)'],
  ['an advance may be larger', 900, true, null],
  ['what cannot be read pays nothing', Number.NaN, true, 'أدخل مبلغاً موجباً'],
])('%s', (_rule, amount, mayExceed, message) => {
  expect(validatePaymentAmount(amount, 60, mayExceed, String)).toBe(message)
})

it('counts whole days of the calendar, whatever the hour', () => {
  // Months count from 0, so this is 1 March, five minutes past midnight.
  const now = new Date(2026, 2, 1, 0, 5)
  expect(openItemAgeDays({ entry_date: '2026-02-28' }, now)).toBe(1)
  expect(
    ['2026-02-27', '2026-03-01', '2026-03-02', null].map((due_date) =>
      openItemOverdueDays({ due_date }, now),
    ),
  ).toEqual([2, 0, 0, 0])
})
