/*
 * Pins down how stored settings become thresholds, where a card's tone turns, how an age is
 * worded, and how dishes are split by station and dated.
 */
import { expect, it } from 'vitest'
import { orderItem } from '#src/domain/orders/records.ts'
import { filterByStation, kitchenAgeText, kitchenThresholds, kitchenTone, queueAge } from './thresholds.ts'

/**
 * Both what unset settings must give and the limits for the tone checks below.
 */
const usual = { warnMin: 10, lateMin: 20, refreshSec: 10, sound: true }

it.each([
  ['nothing set', {}, usual],
  [
    'late is never before the warning',
    { kitchen_warn_min: '30', kitchen_late_min: '15' },
    { warnMin: 30, lateMin: 30 },
  ],
  [
    'what is out of reach counts as unset',
    { kitchen_warn_min: '300', kitchen_refresh_sec: '2', kitchen_late_min: '' },
    usual,
  ],
  ['only 0 is silent', { kitchen_sound: '0' }, { sound: false }],
])('%s', (_rule, settings, expected) => {
  // toMatchObject compares just the keys a row lists, so the last row looks at the sound alone.
  expect(kitchenThresholds(settings)).toMatchObject(expected)
})

it('a card turns at its thresholds, and says how long in words', () => {
  // Both limits are inclusive: 9 is still normal, 10 already warns and 20 is already late.
  expect([9, 10, 20].map((minutes) => kitchenTone(minutes, usual))).toEqual(['normal', 'warn', 'late'])
  expect([0, 1, 2, 7, 11, 60, 125, 180].map(kitchenAgeText)).toEqual([
    'الآن',
    'منذ دقيقة',
    'منذ دقيقتين',
    'منذ 7 دقائق',
    'منذ 11 دقيقة',
    'منذ ساعة',
    'منذ ساعتين',
    'منذ 3 ساعات',
  ])
})

it('a dish waits from when it was sent, and is cooked at its own station', () => {
  // Each dish is created at 10:00, before any sending time, so an age taken from created_at would
  // fail the checks.
  const dish = (id: string, category_id: string, sent_at: string | null) =>
    orderItem.parse({
      id,
      product_name: id,
      sent_at,
      created_at: '2026-01-01T10:00:00Z',
      products: { category_id },
    })
  const order = {
    order_items: [
      dish('a', 'grill', '2026-01-01T10:20:00Z'),
      dish('b', 'bar', '2026-01-01T10:05:00Z'),
      dish('c', 'grill', null),
    ],
  }
  // The earliest sending wins, not the first dish in the list: b at 10:05 comes before a at 10:20,
  // and the unsent c adds no time.
  expect(queueAge(order)).toBe('2026-01-01T10:05:00Z')
  const [grill, ...more] = filterByStation([order, { order_items: [dish('d', 'bar', null)] }], 'grill')
  expect(more).toEqual([])
  expect(grill?.order_items.map(({ id }) => id)).toEqual(['a', 'c'])
  // With b filtered away the grill's own age starts later, at 10:20.
  expect(grill && queueAge(grill)).toBe('2026-01-01T10:20:00Z')
})
