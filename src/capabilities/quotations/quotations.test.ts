/*
 * Checks the rules of quotations from the sums to the paper: totals, the validity flag, the
 * proposed last day, the handoff to the till, the printed page, due dates, credit warnings and
 * receipt lines. Most cases share one fixed moment, `now`, and one quotation, `quoted`, which they
 * vary by spreading changes over a copy. The handoff is tested as a round trip, written by
 * sendQuotationToTill and read back by readCartHandoff.
 */
import { expect, it, vi } from 'vitest'
import { currencyByCode, MoneyFormatter } from '#src/core/money.ts'
import { readCartHandoff } from '#src/domain/sales/handoff-record.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { quotationHtml } from './quotation-print.ts'
import {
  computeQuotationTotals,
  proposedValidity,
  type Quotation,
  quotationValidityFlag,
  sendQuotationToTill,
} from './quotations.ts'
import quotationReceiptLines from './receipt.ts'
import { quotationSettings } from './settings.ts'
import { creditHoldText, dueDateFromTerms } from './trade-credit.ts'

/**
 * Half an hour before midnight on 20 January, local time (months count from 0). West of UTC the
 * UTC date is already the 21st there, so code that took its day from UTC would fail these tests.
 */
const now = new Date(2026, 0, 20, 23, 30)
const lines = [
  { product_id: 'p1', product_name: 'أرز <بسمتي>', quantity: 3, unit_price: 10, discount: 5 },
  { product_id: 'p2', product_name: 'زيت', quantity: 2, unit_price: 2.5, discount: 0 },
]
/**
 * Still open to the till at `now`: five days are left and no sale is attached. The handoff cases
 * each upset one of these conditions.
 */
const quoted: Quotation = {
  id: 'q1',
  quote_number: 'QT-000007',
  customer_id: null,
  customer_name: 'سعد',
  items_json: lines,
  ...computeQuotationTotals(lines, 15),
  notes: null,
  status: 'accepted',
  valid_until: '2026-01-25',
  sale_id: null,
  user_id: null,
  created_at: '2026-01-10T09:00:00Z',
  updated_at: null,
}

// 3 × 10 + 2 × 2.5 = 35; less 5 leaves 30; 15% of that is 4.5, which makes 34.5.
it('adds up what is offered, with the tax on what the discounts leave', () => {
  expect(computeQuotationTotals(lines, 15)).toEqual({ subtotal: 35, discount: 5, tax: 4.5, total: 34.5 })
})

// Pins both edges: the last day itself counts as soon, three days ahead still does, four does not.
// Converted and expired quotations get no flag even when the day is past.
it.each([
  ['2026-01-19', 'accepted', 'lapsed'],
  ['2026-01-20', 'draft', 'soon'],
  ['2026-01-23', 'draft', 'soon'],
  ['2026-01-24', 'draft', null],
  ['2026-01-19', 'converted', null],
  ['2026-01-19', 'expired', null],
  [null, 'draft', null],
])('valid until %s and %s: %s', (valid_until, status, flag) => {
  expect(quotationValidityFlag({ valid_until, status }, now)).toBe(flag)
})

// Without a setting the default of 15 days leads to 4 February. 2.5 is rounded to 3 days, and a
// negative number is raised to 0, which proposes no day.
it.each([
  [undefined, '2026-02-04'],
  ['', '2026-02-04'],
  ['2.5', '2026-01-23'],
  ['0', ''],
  ['-3', ''],
])('a setting of %j days proposes “%s”', (quotations_valid_days, day) => {
  const { validDays } = quotationSettings(
    quotations_valid_days === undefined ? {} : { quotations_valid_days },
  )
  expect(proposedValidity(validDays, now)).toBe(day)
})

// The template carries a sale_id and still keeps its discount, since a missing id outweighs the
// other conditions. Stock is known for p1 only, so p2 arrives with 0.
it.each([
  ['while its prices hold', {}, { refId: 'q1', atPresentPrices: false }, 5],
  ['after its last day', { valid_until: '2026-01-19' }, { atPresentPrices: true }, 0],
  ['once it has been sold', { sale_id: 's1' }, { atPresentPrices: true }, 0],
  ['as a template', { id: '', quote_number: '', sale_id: 's1' }, { refId: '', atPresentPrices: false }, 5],
])('goes to the till %s', (_case, change, cart, discount) => {
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  sendQuotationToTill({ ...quoted, ...change }, new Map([['p1', 9]]), now)
  const handed = readCartHandoff()
  expect(handed).toMatchObject({ source: 'quotation', customerName: 'سعد', ...cart })
  expect(handed?.items.map((item) => [item.stockQty, item.discount])).toEqual([
    [9, discount],
    [0, 0],
  ])
})

it('prints what there is to say, and nothing that was typed as HTML', () => {
  const context = {
    store: { name: 'متجر', taxNumber: '300' },
    terms: '',
    money: new MoneyFormatter(currencyByCode('SAR')),
  }
  const paper = quotationHtml(quoted, context)
  expect(paper).toContain('أرز &lt;بسمتي&gt;')
  expect(paper).toMatch(/الضريبة<\/dt>/)
  expect(paper).not.toContain('الشروط')
  const plain = { ...quoted, discount: 0, tax: 0, valid_until: null }
  expect(quotationHtml(plain, { ...context, terms: 'نقداً' })).not.toMatch(/الضريبة<|الخصم<|صالح حتى/)
})

// From 20 January, 45 days are 11 in January, 28 in February and 6 in March. Negative terms count
// as none, and 2.5 rounds up to 3.
it('names a day for terms, never one before today', () => {
  expect([45, 0, -4, 2.5].map((days) => dueDateFromTerms(now, days))).toEqual([
    '2026-03-06',
    '2026-01-20',
    '2026-01-20',
    '2026-01-23',
  ])
})

// A balance of 100 alone gives no warning; an overdue amount does. With on_hold set, the text also
// names the limit of 10 days from hold_days.
it('warns of what is overdue, and of a hold before that', () => {
  const money = new MoneyFormatter(currencyByCode('SAR'))
  const status = {
    customer_id: 'c',
    customer_name: 'سعد',
    terms_days: 30,
    credit_limit: 0,
    balance: 100,
    open_total: 100,
    overdue_total: 0,
    max_overdue_days: 0,
    hold_days: 10,
    on_hold: false,
  }
  const late = { ...status, overdue_total: 60, max_overdue_days: 12 }
  expect(creditHoldText(status, money)).toBeNull()
  expect(creditHoldText(late, money)).toMatch(/60\.00.*تجاوزت شروطه \(30 يوماً\) بـ 12/)
  expect(creditHoldText({ ...late, on_hold: true }, money)).toMatch(/محجوز.*60\.00.*12.*تتجاوز 10/)
})

const terms = { terms_days: 30, due_by_terms: '2026-02-19' }
// Terms appear for credit sales only, while the representative appears for either kind and is
// trimmed. When neither line is left, the result is an empty list and not a block without lines.
it.each([
  ['credit', { ...terms, rep_name: ' هند ' }, ['شروط الائتمان: 30 يوماً', 'المندوب: هند']],
  ['cash', { ...terms, rep_name: 'هند' }, ['المندوب: هند']],
  ['credit', { terms_days: 'x', due_by_terms: '', rep_name: null }, null],
])('the receipt of a %s sale with %j', (paymentMethod, meta, expected) => {
  const sale = { createdAt: '', paymentMethod, items: [], meta }
  const fmt = String
  const contributed = quotationReceiptLines(sale, { fmt, currency: currencyByCode('SAR') })
  expect(contributed).toEqual(expected ? [{ place: 'beforeQr', lines: expected }] : [])
})
