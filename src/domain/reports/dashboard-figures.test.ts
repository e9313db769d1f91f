/*
 * Pins down the arithmetic and wording of the dashboard figures, above all at the edges: zero
 * totals, hours outside the day, moments in the future and unknown payment methods. The functions
 * are pure, so the cases need no setup, and the current time is passed in where it matters.
 */
import { expect, it } from 'vitest'
import {
  agingBucketTotals,
  exchangeDifference,
  grossMarginPercent,
  growthPercent,
  hourlySalesBuckets,
  lastPurchaseText,
  paymentMethodShortLabel,
  percentOf,
  todayNetProfit,
} from './dashboard-figures.ts'

it('net profit counts what exchanges brought and took', () => {
  const trade = {
    today_sales: 1000,
    today_cogs: 600,
    today_expenses: 100,
    today_refunds: 50,
    today_refunds_cogs: 30,
    today_exchanges: 40,
    today_exchange_sales: 75,
  }
  // 1000 + 75 - 600 - 100 - 50 - 40 + 30 = 315. Every input differs, so a swapped sign or field
  // shows up.
  expect(todayNetProfit(trade)).toBe(315)
  expect(exchangeDifference(trade)).toBe(-35)
})

it.each([
  ['growth from nothing', growthPercent(500, 0), 0],
  ['growth to nothing', growthPercent(0, 200), -100],
  ['margin without sales', grossMarginPercent(0, 50), 0],
  ['margin', grossMarginPercent(200, 142), 29],
  ['a third', percentOf(1, 3), 33],
  ['a share of nothing', percentOf(1, 0), 0],
])('%s', (_case, value, expected) => {
  expect(value).toBe(expected)
})

it('finds the busiest hour, the earlier one of two, and passes by what is no hour', () => {
  const row = (key: string, total: number) => ({ key, total, invoices: 2 })
  // The hours come in descending order, so 9 can't win the tie just by standing first in the
  // input. 24, -1 and x carry the largest totals, to show that they are dropped and not counted
  // elsewhere.
  const hours = hourlySalesBuckets([
    row('21', 80),
    row('09', 80),
    row('24', 900),
    row('-1', 900),
    row('x', 900),
  ])
  expect(hours.peak).toBe(9)
  expect(hours.buckets.filter(({ total }) => total > 0)).toEqual([
    { hour: 9, total: 80, invoices: 2 },
    { hour: 21, total: 80, invoices: 2 },
  ])
  // A row exists, but an hour that sold nothing is no peak.
  expect(hourlySalesBuckets([row('7', 0)]).peak).toBeNull()
})

it('adds up what customers owe by age', () => {
  const row = { current_due: 1, d1_30: 2, d31_60: 3, d61_90: 4, d90_plus: 5, total: 15, party_name: '' }
  expect(agingBucketTotals([row, row])).toEqual({
    current: 2,
    d1_30: 4,
    d31_60: 6,
    d61_90: 8,
    d90_plus: 10,
    total: 30,
  })
})

// The first date lies a minute after "now" and still reads as today. The one of 18 March is 49
// hours back, which makes two whole days. The last two stand on either side of the change of
// plural between 10 and 11.
it.each([
  [null, 'لم يشترِ بعد'],
  ['never', '—'],
  ['2026-03-20T12:01:00Z', 'اليوم'],
  ['2026-03-19T12:00:00Z', 'منذ يوم'],
  ['2026-03-18T11:00:00Z', 'منذ يومَين'],
  ['2026-03-10T12:00:00Z', 'منذ 10 أيام'],
  ['2026-03-09T12:00:00Z', 'منذ 11 يوماً'],
])('a customer whose last purchase was %s', (lastSale, text) => {
  expect(lastPurchaseText(lastSale, Date.parse('2026-03-20T12:00:00Z'))).toBe(text)
})

it('has a word for every way of paying, also for one that it does not know', () => {
  expect(['transfer', 'barter', ''].map(paymentMethodShortLabel)).toEqual(['شبكة', 'أخرى', '—'])
})
