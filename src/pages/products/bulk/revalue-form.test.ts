/*
 * Holds the arguments and the verdict for the same form side by side, as the two are worked out
 * separately, and checks the rounding step that a currency starts with.
 */
import { expect, it } from 'vitest'
import { emptyRevalueForm, type RevalueForm, revalueArguments, revalueProblem } from './revalue-form.ts'

const rates = { mode: 'multiplier' as const, value: '1.10' }
const noValue = 'أدخل نسبة أو معامل سعر صرف صحيح أولاً'
const outOfRange = 'النسبة يجب أن تكون بين -90% و +1000%'

it.each<[string, Partial<RevalueForm>, number | null, string | null]>([
  ['a percentage', { value: '-90' }, -90, null],
  ['a percentage below the least', { value: '-95' }, -95, outOfRange],
  ['a percentage above the most', { value: '1001' }, 1001, outOfRange],
  ['a percentage that leaves nothing', { value: '-100' }, -100, noValue],
  ['no number', { value: 'x' }, 0, noValue],
  ['two rates', { ...rates, oldRate: '2500', newRate: '٢٧٥٠' }, 1.1, null],
  ['one rate, so that the factor counts', { ...rates, value: '1.25', newRate: '2750' }, 1.25, null],
  ['a factor of 0', { ...rates, value: '0' }, 0, noValue],
])('takes or refuses %s', (_case, typed, value, problem) => {
  const form = { ...emptyRevalueForm('SDG'), ...typed }
  // The arguments do not refuse anything themselves: -95 is passed on as -95 and "x" becomes 0.
  // Only the verdict on the next line stops them, so a caller has to ask for it first.
  expect(revalueArguments(form).p_value).toBe(value)
  expect(revalueProblem(form)).toBe(problem)
})

it('rounds to hundreds only where the currency is the Sudanese pound', () => {
  expect(revalueArguments(emptyRevalueForm('SDG')).p_round_to).toBe(100)
  expect(revalueArguments(emptyRevalueForm('KWD')).p_round_to).toBe(0)
})
