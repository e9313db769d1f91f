/*
 * Pins down how a duration is worded and which sessions reach the receipt. The receipt cases share
 * one sample session and a helper that calls the contribution with only the inputs it reads.
 */
import { describe, expect, it } from 'vitest'
import sessionsReceipt from './receipt.ts'
import { sessionDurationText } from './sessions.ts'

it.each([
  [0, '0 د'],
  [59.6, '1 س'],
  [61, '1 س 1 د'],
  [120, '2 س'],
])('%f minutes are %s', (minutes, text) => {
  expect(sessionDurationText(minutes)).toBe(text)
})

describe('a receipt', () => {
  // `minutes` and `amount` are left out on purpose of the sample's shape: the parse has to accept
  // a session without them.
  const session = {
    session_number: 'SES-1',
    started_at: '2026-05-01T18:05:00',
    ended_at: '2026-05-01T19:05:00',
    billable_minutes: 60,
    rate_per_hour: 20,
    per_head: true,
    guests: 4,
  }
  const linesOf = (items: object[], meta: object = {}) =>
    sessionsReceipt({ items, meta } as never, { fmt: (amount: number) => amount.toFixed(2) } as never)

  it('says from when to when the guests are charged', () => {
    const text = 'جلسة SES-1: من 18:05 إلى 19:05 — 60 د × 20.00/س × 4 ضيوف'
    const order_lines = [{ meta: { session: { ...session, session_number: 'SES-2' } } }]
    expect(linesOf([{ meta: { session } }], { order_lines })).toEqual([
      { place: 'afterItems', lines: [text] },
    ])
    // An item without a session makes the receipt fall back to the order lines, hence SES-2. In
    // the next case the empty end fails the schema and no order lines exist, so no block is
    // printed.
    expect(linesOf([{}], { order_lines })[0]?.lines).toEqual([text.replace('SES-1', 'SES-2')])
    expect(linesOf([{ meta: { session: { ...session, ended_at: '' } } }])).toEqual([])
  })
})
