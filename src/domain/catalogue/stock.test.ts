/*
 * Exercises the stock rules the till relies on: which batches are sold and when goods count as
 * expired, how many bundles can be made, what queued sales take from stock, and which tax rate
 * applies. Most cases pass in a fixed day or plain data. The server clock test is different, as it
 * changes a clock offset shared by the module and has to set it back.
 */
import { describe, expect, it } from 'vitest'
import { compareClocks } from '#src/core/server-clock.ts'
import { bundleAvailableSets, parseBundleComponents } from './bundles.ts'
import { allocateBatchesFefo, batchAvailability, expiryRefusal, expiryText } from './expiry.ts'
import { applyQueuedStock, queuedQuantities } from './queued-stock.ts'
import { posProduct } from './records.ts'
import { resolveTaxRate } from './tax.ts'

/**
 * Months count from 0, so this is 10 March 2026, at three in the afternoon local time.
 */
const now = new Date(2026, 2, 10, 15)
const batch = (id: string, qty: number, expiry_date: string | null) => ({ id, qty, expiry_date })

describe('batches', () => {
  const batches = [
    batch('gone', 3, '2026-03-09'),
    batch('today', 2, '2026-03-10'),
    batch('empty', 0, '2026-04-01'),
    batch('never', 4, null),
  ]

  it('sells first what expires first, until the end of its last day', () => {
    // 'gone' expired the day before and 'empty' has nothing, so 2 come from 'today' and the other
    // 3 from 'never', which is last because it has no date.
    expect([...allocateBatchesFefo(batches, 5, now)]).toEqual([
      ['today', 2],
      ['never', 3],
    ])
    // Asking for 99 hands out the 6 that are there, without an error.
    expect([...allocateBatchesFefo(batches, 99, now).values()]).toEqual([2, 4])
    expect(batchAvailability(batches, now)).toEqual({ valid: 6, expired: 3 })
  })

  it.each([
    [null, 'بلا تاريخ'],
    ['2026-03-07', 'منتهية منذ 3 يوم'],
    ['2026-03-10', 'تنتهي اليوم'],
    ['2026-03-31', 'تنتهي خلال 21 يوم'],
  ])('%s', (expiry_date, text) => {
    expect(expiryText({ expiry_date }, now)).toBe(text)
  })
})

it.each([
  ['yesterday', '2026-03-09T00:00:00', false, true],
  ['today', '2026-03-10', false, false],
  ['never', null, false, false],
  ['by its batches', '2026-03-09', true, false],
])('a product that expires %s', (_when, expiry_date, track_batch, refused) => {
  // With `track_batch` on, the product's own date no longer refuses it, even when that date has
  // passed.
  expect(expiryRefusal({ name: 'لبن', expiry_date, track_batch }, '2026-03-10') !== null).toBe(refused)
})

it.each([
  ['the scarcest part decides', { a: 9, b: 100 }, 3],
  ['a part that is missing', { a: 9 }, 0],
  ['stock below zero', { a: -4, b: 1 }, 0],
])('bundles: %s', (_rule, stock: Record<string, number>, sets) => {
  const parts = parseBundleComponents({
    bundle_components: [
      { product_id: 'a', qty: '3' },
      { product_id: 'b', qty: 1 },
      { product_id: 'c', qty: 0 },
      7,
    ],
  })
  // Part `c` is unknown here, yet the first case still gives 3 sets, so a part with quantity 0
  // does not count. There 9 of `a` at 3 a set make 3, and 100 of `b` would make 100.
  const lookUp = (id: string) =>
    id in stock ? { stock_qty: stock[id] ?? 0, is_service: false, has_recipe: false } : null
  expect(bundleAvailableSets(parts, lookUp)).toBe(sets)
})

it('goods expire by the server’s clock, also on a device that lives in another year', () => {
  const year = 365 * 86_400_000
  // About eleven months ago by the device, but a month ahead for a server whose clock is a year
  // behind it.
  const nextMonth = new Date(Date.now() - year + year / 12).toISOString().slice(0, 10)
  const milk = { name: 'لبن', expiry_date: nextMonth, track_batch: false }
  expect(expiryRefusal(milk)).toContain('منتهي الصلاحية')
  // From here on the expiry functions, called without a time, reckon with the server's year, so
  // the same milk is accepted.
  compareClocks(new Date(Date.now() - year).toISOString(), Date.now())
  expect([expiryRefusal(milk), batchAvailability([batch('new', 2, nextMonth)]).valid]).toEqual([null, 2])
  // Sets the two clocks equal again; otherwise the offset would stay for the tests that follow.
  compareClocks(new Date().toISOString(), Date.now())
})

it('queued sales take their goods, the parts of bundles and what modifiers add', () => {
  const sale = (status: 'pending' | 'synced', items: Record<string, unknown>[], tenantId = 'own') => ({
    status,
    items,
    tenantId,
  })
  const set = {
    product_id: 'set',
    quantity: 2,
    meta: {
      bundle_components: [{ product_id: 'a', qty: 3 }],
      modifiers: [{ component_product_id: 'milk' }, { component_product_id: 'sugar', component_qty: 0 }],
    },
  }
  const taken = queuedQuantities(
    [
      sale('pending', [{ product_id: 'a', quantity: 2, free_qty: 1 }, set]),
      sale('synced', [{ product_id: 'a', quantity: 50 }]),
      sale('pending', [{ product_id: 'a', quantity: 50 }], 'other'),
    ],
    'own',
  )
  // Of `a`, 2 sold and 1 free, plus 2 sets of 3, make 9. Milk names no quantity and counts 1 per
  // set, so 2; sugar with 0 gets no entry. The synced sale and the other tenant's add nothing.
  expect(Object.fromEntries(taken)).toEqual({ a: 9, milk: 2 })

  const product = posProduct.parse({ id: 'a', name: 'أ', stock_qty: 10 })
  expect(applyQueuedStock(product, taken).stock_qty).toBe(1)
  // A service keeps its figure, whatever the queue has taken.
  expect(applyQueuedStock({ ...product, is_service: true }, taken).stock_qty).toBe(10)
})

it.each([
  ['its own rate', 'low', 5],
  ['an inactive one gives way to the default', 'old', 15],
  ['none of its own', null, 15],
])('tax: %s', (_rule, id, rate) => {
  const rates = [
    { id: 'low', rate: 5, is_active: true, is_default: false },
    { id: 'old', rate: 10, is_active: false, is_default: false },
    { id: 'std', rate: 15, is_active: true, is_default: true },
  ]
  expect(resolveTaxRate(rates, id, 7)).toBe(rate)
  // With no rates at all, the last argument is the answer, even for a product that names a rate.
  expect(resolveTaxRate([], id, 7)).toBe(7)
})
