/*
 * Plans the monthly write-off of one asset and compares the instalments due and the closed months
 * skipped. The rows change one base asset and choose which months are known and closed; no
 * database is needed.
 */
import { expect, it } from 'vitest'
import { type Depreciable, type Month, planDepreciation } from './depreciation.ts'

/** From January 2026 on; the closed ones by their number. */
const months = (count: number, closed: readonly number[] = []): Month[] =>
  Array.from({ length: count }, (_, place) => {
    // Place 12 starts the next year, as 2027-01.
    const period = `${2026 + Math.floor(place / 12)}-${String((place % 12) + 1).padStart(2, '0')}`
    // Places start at 0 and the closed months are numbered from 1. Every month has a day 28.
    return { period, day: `${period}-28`, isOpen: !closed.includes(place + 1) }
  })

/**
 * The 100 to write off over 6 months give 16.67 a month. Five of them are 83.35, so the last is
 * 16.65.
 */
const van: Depreciable = {
  purchase_date: '2026-01-20',
  cost: 110,
  salvage_value: 10,
  life_months: 6,
  accumulated_depreciation: 0,
  depreciated_before: 0,
  periods: [],
}

// Columns: changes to the van, known months, expected amounts, skipped months. With 66.68 used up
// before, four instalments are covered and 33.32 remains, as 16.67 and 16.65.
it.each<[string, Partial<Depreciable>, Month[], number[], string[]]>([
  ['the last instalment takes the rest', {}, months(12), [16.67, 16.67, 16.67, 16.67, 16.67, 16.65], []],
  ['only what has come is due', {}, months(2), [16.67, 16.67], []],
  ['nothing precedes the purchase', { purchase_date: '2026-03-31' }, months(4), [16.67, 16.67], []],
  [
    'closed months follow after the end',
    {},
    months(8, [2, 3]),
    [16.67, 16.67, 16.67, 16.67, 16.67, 16.65],
    ['2026-02', '2026-03'],
  ],
  [
    'one a month, also after the end',
    {},
    months(7, [2, 3]),
    [16.67, 16.67, 16.67, 16.67, 16.67],
    ['2026-02', '2026-03'],
  ],
  [
    'what was posted out of order counts',
    { accumulated_depreciation: 16.67, periods: ['2026-04'] },
    months(12),
    [16.67, 16.67, 16.67, 16.67, 16.65],
    [],
  ],
  [
    'parts of a coin are gathered to coins',
    { cost: 0.13, salvage_value: 0.1 },
    months(12),
    [0.01, 0.01, 0.01],
    [],
  ],
  [
    'what was used up before covers the first months',
    { accumulated_depreciation: 66.68, depreciated_before: 66.68 },
    months(12),
    [16.67, 16.65],
    [],
  ],
  [
    'the last month takes what was left, however little',
    { accumulated_depreciation: 95, depreciated_before: 95 },
    months(12),
    [5],
    [],
  ],
  ['nothing to write off', { salvage_value: 200 }, months(12), [], []],
])('%s', (_rule, change, known, amounts, closed) => {
  const plan = planDepreciation({ ...van, ...change }, known, 2)
  expect(plan.due.map(({ amount }) => amount)).toEqual(amounts)
  // Closed months are reported, and their instalments move behind the end.
  expect(plan.closed).toEqual(closed)
})
