/*
 * Pins down the two halves of the batch plan: what is proposed for a quantity, and whether typed
 * figures are accepted or refused with a message.
 */
import { expect, it } from 'vitest'
import { productBatch } from '#src/domain/catalogue/stock-records.ts'
import { planBatchPicks, proposedQuantities } from './batch-plan.ts'

const batch = (id: string, qty: number, expiry_date: string | null = null) =>
  productBatch.parse({ id, product_id: 'p', batch_number: id, qty, expiry_date })

/**
 * 2001 has expired on any day the tests run and 2999 has not; b has no date and is taken after a.
 */
const old = batch('old', 3, '2001-01-01')
const a = batch('a', 5, '2999-01-01')
const b = batch('b', 10)

it.each([
  ['first what expires first', [a, b], 7, { a: '5', b: '2' }],
  ['nothing that has expired', [old, a, b], 4, { a: '4' }],
  ['as much as there is', [a], 7, { a: '5' }],
  ['parts with three decimals', [batch('a', 1.25), b], 2.5, { a: '1.250', b: '1.250' }],
  ['all of a part with four', [batch('a', 1.6667), b], 3, { a: '1.6667', b: '1.3333' }],
])('proposes %s', (_rule, batches, qty, proposed) => {
  expect(proposedQuantities(batches, qty)).toEqual(proposed)
})

// In the first case the sum is right, 5.001 + 1.999 = 7, so only the limit of the single batch can
// refuse it.
it.each([
  ['more than a batch has', { a: '5.001', b: '1.999' }, 7, 'كمية الدفعة a أكبر من المتاح (5)'],
  ['too little', { a: '5' }, 7, 'المجموع المختار 5 والمطلوب 7'],
  ['too much', { a: '5', b: '3' }, 7, 'المجموع المختار 8 والمطلوب 7'],
])('refuses %s', (_case, typed, qty, refusal) => {
  expect(planBatchPicks([a, b], typed, qty)).toEqual({ refusal })
})

it('takes what was typed, in Arabic figures too and from an expired batch, but for a hair', () => {
  // 2 + 5.00005 is 0.00005 over 7 and a is 0.00005 over its stock, both within the 0.0001 allowed.
  // The empty field of b counts as 0 and gives no pick.
  const plan = planBatchPicks([old, a, b], { old: '٢', a: '5.00005', b: '' }, 7)
  expect(plan).toEqual({
    refusal: null,
    picks: [
      { batchId: 'old', batchNumber: 'old', qty: 2, expiryDate: '2001-01-01' },
      { batchId: 'a', batchNumber: 'a', qty: 5.00005, expiryDate: '2999-01-01' },
    ],
  })
})
