/*
 * Checks which KPI cards an employee gets and in what order, by joining their keys into one
 * string. Each case names a role, the counters, a business group and type, and the keys expected;
 * labels, values and tones are not covered.
 */
import { expect, it } from 'vitest'
import type { VerticalCounters } from '#src/domain/workforce/staff-audit.ts'
import { employeeVerticalKpis } from './vertical-work.ts'

/**
 * Any counter a case does not name reads as 0. A plain partial object would give undefined, and
 * sums such as takeaway plus delivery would turn into NaN.
 */
const did = (counters: Partial<VerticalCounters>) =>
  new Proxy(counters as VerticalCounters, { get: (own, task) => Reflect.get(own, task) ?? 0 })
const none = did({})

it.each([
  [
    'a cashier of a restaurant',
    'cashier',
    none,
    'food',
    'restaurant',
    'orders_total dine_in takeaway_delivery',
  ],
  [
    'a bakery bakes, also when nobody did',
    'cashier',
    none,
    'food',
    'bakery',
    'orders_total dine_in takeaway_delivery production',
  ],
  [
    'the storeman of a restaurant',
    'warehouse',
    none,
    'food',
    'cafe',
    'orders_total dine_in takeaway_delivery inv_counts stock_moves po_retail',
  ],
  [
    'a pharmacist who has counted',
    'cashier',
    did({ inventory_counts_done: 1 }),
    'medical',
    'pharmacy',
    'rx_dispensed med_counts med_po stock_moves',
  ],
  [
    'orders alone are a wholesaler’s own work',
    'cashier',
    did({ po_created_count: 2 }),
    'wholesale_trade',
    'wholesale',
    'quotations delivery_notes po_created',
  ],
  [
    'a shop',
    'cashier',
    did({ delivery_notes_count: 1 }),
    'retail',
    'general',
    'inv_counts stock_moves po_retail quotes_dn',
  ],
])('%s', (_case, role, vertical, group, type, keys) => {
  // `String` stands in for the money formatter, since amounts do not affect the keys.
  const cards = employeeVerticalKpis({ role, vertical }, group, type, String)
  expect(cards.map(({ key }) => key).join(' ')).toBe(keys)
})
