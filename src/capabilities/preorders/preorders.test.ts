/*
 * Pins down the edges of the preorder rules: how odd stored settings fall back, which orders count
 * as late, and what the receipt says of a deposit. The functions are called directly with small
 * literals, without a server or a rendered page.
 */
import { expect, it } from 'vitest'
import { isPreorderOverdue, preorderSettings } from './preorders.ts'
import preorderReceiptLines from './receipt.ts'

// Values out of range fall back to 50 and 1. An empty percentage counts as 0, and 2.6 days are
// rounded to 3.
it.each([
  [{}, 50, 1],
  [{ preorder_deposit_pct: '120', preorder_alert_days: '-1' }, 50, 1],
  [{ preorder_deposit_pct: '', preorder_alert_days: '2.6' }, 0, 3],
  [{ preorder_deposit_pct: '100', preorder_alert_days: '0' }, 100, 0],
])('settings %j', (stored, depositPct, alertDays) => {
  expect(preorderSettings(stored)).toEqual({ depositPct, alertDays })
})

it('only what is still waited for can be late', () => {
  const now = Date.parse('2026-05-01T12:00:00Z')
  const late = (status: string, due_at: string | null) => isPreorderOverdue({ status, due_at }, now)
  // One minute before `now`, so the status alone decides between the first two cases.
  const before = '2026-05-01T11:59:00Z'
  expect([late('ready', before), late('delivered', before), late('new', null)]).toEqual([true, false, false])
})

// With 250 of 300 applied the receipt names the 250; with nothing applied it names the full 300.
it.each([
  ['taken off', { deposit: 300, deposit_applied: 250 }, 'العربون المدفوع: 250.00 (مخصوم من هذه الفاتورة)'],
  ['left', { deposit: 300, deposit_applied: 0 }, 'العربون المدفوع: 300.00 (يبقى رصيداً للعميل)'],
])('a receipt says of a deposit that it was %s', (_how, deposit, line) => {
  const linesOf = (meta: object) =>
    preorderReceiptLines(
      { items: [], meta } as never,
      { fmt: (amount: number) => amount.toFixed(2) } as never,
    )
  // The spaces around the number are there to show that they get trimmed. Without these two fields
  // a deposit alone yields no lines.
  const known = { preorder_number: ' PRE-7 ', due_at: '2026-05-03T09:05:00' }
  const lines = ['طلب مسبق: PRE-7', 'موعد الاستلام: 3/5/2026 09:05']
  expect(linesOf({ ...known, ...deposit })).toEqual([{ place: 'afterHeader', lines: [...lines, line] }])
  expect(linesOf(known)).toEqual([{ place: 'afterHeader', lines }])
  expect(linesOf(deposit)).toEqual([])
})
