/*
 * Checks that a sale's rule discounts are grouped, summed and printed as expected, with one shared
 * `sale` feeding both tests.
 */
import { expect, it } from 'vitest'
import promotionsReceipt, { savingsOf } from './receipt.ts'

const rule = (rule_id: unknown, amount: unknown, label?: unknown) => ({ rule_id, amount, label })
/**
 * Rule `a` stands on the invoice as 2 and on a line as the text '1.5', which makes 3.5 under its
 * first label, trimmed. Rule `b` at 0 and the bare 'x' drop out.
 */
const sale = {
  createdAt: '2025-03-01',
  paymentMethod: 'cash',
  meta: { rule_discounts: [rule('a', 2, ' أسبوع التوفير '), rule('b', 0, 'لا شيء'), 'x'] },
  items: [
    { name: 'ماء', quantity: 1, meta: { rule_discounts: [rule('a', '1.5', 'آخر'), rule('c', 9, 'هدية')] } },
    { name: 'تمر', quantity: 1, meta: { rule_discounts: [rule('', 0.25), rule(null, 0.25, undefined)] } },
    { name: 'خبز', quantity: 1, meta: null },
  ],
}

it('adds up what each offer took off the invoice and off its lines, largest first', () => {
  // The two quarters have neither a usable `rule_id` nor a label, so they share one group of 0.5,
  // and 9 + 3.5 + 0.5 gives 13.
  expect(savingsOf(sale)).toEqual({
    total: 13,
    rules: [
      { label: 'هدية', amount: 9 },
      { label: 'أسبوع التوفير', amount: 3.5 },
      { label: 'عرض', amount: 0.5 },
    ],
  })
})

it('says so on the receipt, and nothing where nothing was saved', () => {
  const context = { currency: {} as never, fmt: (amount: number) => amount.toFixed(3) }
  expect(promotionsReceipt(sale, context)).toEqual([
    {
      place: 'afterItems',
      lines: ['★ وفّرت اليوم 13.000', 'عرض: هدية −9.000', 'عرض: أسبوع التوفير −3.500', 'عرض: عرض −0.500'],
    },
  ])
  expect(promotionsReceipt({ ...sale, meta: {}, items: [] }, context)).toEqual([])
})
