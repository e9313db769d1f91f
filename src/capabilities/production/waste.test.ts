/*
 * Checks that waste reasons survive being stored in notes and settings, and that shares and tones
 * hold at their limits.
 */
import { expect, it } from 'vitest'
import {
  defaultWasteReasons,
  joinWasteReason,
  productionWasteReasons,
  reasonsOfText,
  splitWasteReason,
  wastePercent,
  wasteTone,
} from './waste.ts'

it.each([
  ['a reason and notes', 'محروق', 'فرن ٢\nالوردية الأولى'],
  ['a reason alone', 'محروق', ''],
  ['notes alone', null, 'فرن ٢'],
])('%s come back from the notes as they went in', (_what, reason, notes) => {
  // Absent notes come back as an empty string, but an absent reason comes back as null.
  expect(splitWasteReason(joinWasteReason(reason, notes))).toEqual({ reason, notes })
})

// Covers values that don't parse, JSON that isn't an array, and an array whose entries are all
// blank after trimming.
it.each([undefined, '', '[]', '{"a":1}', 'محروق', '[" ", null]'])(
  'a store whose reasons are %j has the usual ones',
  (production_waste_reasons) => {
    expect(productionWasteReasons({ production_waste_reasons } as Record<string, string>)).toEqual(
      defaultWasteReasons,
    )
  },
)

it('reasons are listed once, without blanks', () => {
  expect(reasonsOfText(' محروق \n\nسقط\nمحروق')).toEqual(['محروق', 'سقط'])
  expect(productionWasteReasons({ production_waste_reasons: '["محروق"," "]' })).toEqual(['محروق'])
})

// Pins the edges: exactly 5 and exactly 10 are both warnings, and nothing made gives 0 instead of
// dividing by zero.
it.each([
  [95, 5, 5, 'warning'],
  [0, 0, 0, 'success'],
  [90, 10, 10, 'warning'],
  [0, 3, 100, 'danger'],
])('%d good and %d wasted are %d percent', (produced, waste, percent, tone) => {
  expect(wastePercent(produced, waste)).toBe(percent)
  expect(wasteTone(percent)).toBe(tone)
})
