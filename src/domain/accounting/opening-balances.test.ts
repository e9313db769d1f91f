/*
 * Gives spreadsheet text to the parser and checks the rows, the reasons for leaving some out, and
 * the totals of the rest. No store is needed: the short list of accounts below stands in for the
 * chart in every case.
 */
import { expect, it } from 'vitest'
import { isImportableOpeningRow, openingTotals, parseOpeningCsv } from './opening-balances.ts'

/**
 * 1202 and 4103 open against the side of their type: the asset on credit, the revenue on debit.
 */
const accounts = [
  { code: '1101', name: 'الصندوق', type: 'asset' },
  { code: '1202', name: 'مجمع الإهلاك', type: 'asset' },
  { code: '2103', name: 'ضريبة مستحقة', type: 'liability' },
  { code: '4103', name: 'خصومات', type: 'revenue' },
] as const

it('each line of a file brings a balance on its account’s own side, or says why it brings none', () => {
  const { rows } = parseOpeningCsv(
    [
      '\uFEFFCode;Debit;Credit',
      '1101;1.234,50;',
      '٢١٠٣;;١٢٠',
      '1202;;30',
      '4103;7;',
      '1101;5;',
      '3101;;90',
      '1103;5;',
      '7777;5;',
      ';9;',
    ].join('\r\n'),
    accounts,
  )
  // Nine records give eight rows, as the one without a code is dropped. 1103 is not in the list
  // either, yet it gets its own reason, because that check comes before the one for unknown
  // accounts.
  expect(rows.map(({ code, amount, problem }) => [code, amount, problem])).toEqual([
    ['1101', 1234.5, null],
    ['2103', 120, null],
    ['1202', 30, null],
    ['4103', 7, null],
    ['1101', 5, 'مكرر — سيُتخطى'],
    ['3101', 90, 'رأس المال يُوازَن تلقائياً — يُتخطى'],
    ['1103', 5, 'لا يُدخل رصيده هنا — يُتخطى'],
    ['7777', 5, 'غير موجود'],
  ])
  // The repeated 1101 has to be filtered out first, or its 5 would replace 1234.5 under the same
  // key.
  const amounts = Object.fromEntries(
    rows.filter(isImportableOpeningRow).map(({ code, amount }) => [code, amount]),
  )
  // Debit is 1234.5 + 7, credit 120 + 30.
  expect(openingTotals(amounts, accounts)).toEqual({ debit: 1241.5, credit: 150, diff: 1091.5 })
})

// In the second case a liability with 500 on debit comes to 0 - 500, below zero.
it.each([
  ['an amount that nobody can read', 'الكود,الرصيد\n1101,5 آلاف', 'مبلغ غير مقروء: 5 آلاف'],
  ['a balance on the wrong side', 'الحساب,مدين\n2103,500', 'رصيد عكسي غير مدعوم'],
])('%s is named, and no zero', (_what, text, problem) => {
  expect(parseOpeningCsv(text, accounts).rows).toMatchObject([{ problem }])
})

it.each([
  ['', 'الملف فارغ أو بلا صفوف بيانات'],
  ['الكود,مدين', 'الملف فارغ أو بلا صفوف بيانات'],
  ['الاسم,مدين\nالصندوق,5', 'رأس الأعمدة غير مفهوم — المطلوب: الكود ثم مدين/دائن (أو الرصيد)'],
  ['الكود,مدين\n,5', 'لا توجد صفوف صالحة في الملف'],
])('the file %j can’t be used', (text, error) => {
  expect(parseOpeningCsv(text, accounts)).toEqual({ rows: [], error })
})
