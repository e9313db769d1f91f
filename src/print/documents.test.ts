/*
 * Builds statements and vouchers as HTML strings and checks the text a reader would see, without a
 * browser. Both use one shared context in SAR; the voucher test overrides its language.
 */
import { expect, it } from 'vitest'
import { currencyByCode, MoneyFormatter } from '#src/core/money.ts'
import { type DocumentPrintContext, statementHtml } from './statement-document.ts'
import { voucherHtml } from './voucher-document.ts'

const currency = currencyByCode('SAR')
const money = new MoneyFormatter(currency)
const context: DocumentPrintContext = {
  businessName: 'بقالة النور',
  taxNumber: '',
  currency,
  fmt: (amount) => money.format(amount),
  lang: 'ar',
}
/**
 * Styles go first, since their rules would count as text. Tags become spaces, so that neighbouring
 * cells don't run together.
 */
const textOf = (html: string) =>
  html
    .replace(/<style>[\s\S]*?<\/style>/, '')
    .replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ')

const entries = [
  { date: '2026-03-01', description: 'فاتورة', debit: 50, credit: 0, reference: 'JE-7' },
  { date: null, description: 'سداد', debit: 0, credit: 30, reference: null },
]

// From 100, a debit of 50 gives 150.00 and a credit of 30 gives 120.00; from 0 the same lines give
// 50.00 and 20.00.
it.each([
  [100, ['رصيد افتتاحي', '150.00', '120.00'], 'الرصيد 120.00'],
  [0, ['50.00', '20.00'], 'الرصيد 20.00'],
])('a statement that opens at %s carries its balance down to the last line', (opening, rows, balance) => {
  const text = textOf(statementHtml({ partyName: 'سارة', opening, periodLabel: null, entries }, context))
  let from = 0
  // Each search starts where the last one hit, which checks the order as well as the presence.
  for (const part of [...rows, 'إجمالي المدين 50.00', 'إجمالي الدائن 30.00', balance]) {
    const at = text.indexOf(part, from)
    expect(at, part).toBeGreaterThan(-1)
    from = at
  }
  expect(text.includes('رصيد افتتاحي')).toBe(opening !== 0)
})

it('a voucher says who paid, how, and the amount in words; names are texts, whatever they hold', () => {
  const voucher = {
    isReceipt: true,
    voucherNumber: 'RV-12',
    partyName: '<b>سارة</b>',
    amount: 3,
    method: 'bank',
    description: ' ',
    date: '2026-03-05',
    userName: 'أحمد',
  }
  const html = voucherHtml(voucher, { ...context, lang: 'both' })
  // Looked for in the raw HTML, because `textOf` would strip a real tag and hide the difference.
  expect(html).toContain('&lt;b&gt;سارة&lt;/b&gt;')
  const text = textOf(html)
  for (const part of [
    'سند قبض / Receipt Voucher',
    'ثلاثة ريالات سعودية فقط لا غير',
    'تحويل بنكي',
    '2026/03/05 ',
  ]) {
    expect(text).toContain(part)
  }
  // A date without a time must not be printed as midnight.
  expect(text).not.toContain('2026/03/05 00:00')
})
