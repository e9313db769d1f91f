/*
 * Checks the statement reader from raw text to dated, signed lines: how it finds the table and its
 * columns, settles the sign and reports rows it can't read. The first group feeds whole texts to
 * the parser, mostly through `read`. The two tables after it check the readers of a single date
 * cell and a single amount cell directly.
 */
import { describe, expect, it } from 'vitest'
import { normalizeStatementDate, parseBankStatementCsv, parseStatementAmount } from './statement-file.ts'

/**
 * Turns a result into strings, good lines first and then errors, whatever their order in the text.
 * Null becomes an empty part, so a fee of `-25.50` without a reference ends in `||-25.5`. Left
 * out, `decimals` falls to the parser's default of 2.
 */
const read = (text: string, decimals?: number) => {
  const { lines, errors } = parseBankStatementCsv(text, decimals)
  return [
    ...lines.map((line) => [line.date, line.description ?? '', line.reference ?? '', line.amount].join('|')),
    ...errors,
  ]
}

describe('a statement of a bank', () => {
  // Row numbers in the errors skip blank rows but count the title and the head. In the case whose
  // title has dates of its own, two title rows, the head and one good movement come before the bad
  // date, so it is row 5 although a blank row lies between.
  it.each([
    [
      'a signed amount without a head',
      '2026-04-02,رسوم تحويل,REF1,-25.50\n2026-04-03,إيداع,,"1,250.75"',
      ['2026-04-02|رسوم تحويل|REF1|-25.5', '2026-04-03|إيداع||1250.75'],
    ],
    [
      'what went out and what came in, with zeros between',
      'Date,Description,Debit,Credit\r\n2026-04-02,Fee,25.50,0.00\r\n\r\n2026-04-03,Sales,0.00,100',
      ['2026-04-02|Fee||-25.5', '2026-04-03|Sales||100'],
    ],
    [
      'a value date, which is never the amount',
      'Date,Value Date,Details,Amount\n2026-04-02,2026-04-03,Fee,-5',
      ['2026-04-02|Fee||-5'],
    ],
    [
      'what was left, which is no movement',
      'التاريخ;البيان;الرصيد الدائن;مدين;دائن\n٠٢/٠٤/٢٠٢٦;رسوم;٩٠٠;٢٥٫٥٠;',
      ['2026-04-02|رسوم||-25.5'],
    ],
    [
      'a title above the table, with other separators and dates of its own',
      'مصرف التجربة, فرع العليا\nالفترة من;01/04/2026;إلى;30/04/2026\n\nتاريخ;بيان;مبلغ\n02/04/2026;رسوم;-25,50\n31/04/2026;وهم;5',
      ['2026-04-02|رسوم||-25.5', 'سطر 5: تاريخ غير صالح (31/04/2026)'],
    ],
    ['a title above movements without a head', 'My bank\n2026-04-02,Fee,-5', ['2026-04-02|Fee||-5']],
    [
      'a column that gives the sign',
      'Date,Narration,Amount,DR/CR\n2026-04-02,Fee,25.50,DR\n2026-04-03,Sales,100,CR',
      ['2026-04-02|Fee||-25.5', '2026-04-03|Sales||100'],
    ],
    [
      'the same without a head',
      '2026-04-02\tFee\tR1\t25.50\tD\n2026-04-03\tSales\tR2\t100\tC',
      ['2026-04-02|Fee|R1|-25.5', '2026-04-03|Sales|R2|100'],
    ],
    [
      'rows that say too much or too little',
      'Date,Debit,Credit\n2026-04-02,5,7\n2026-04-02,,\n2026-04-03,,9\nTotal,5,16',
      [
        '2026-04-03|||9',
        'سطر 2: فيه سحب وإيداع معاً',
        'سطر 3: مبلغ غير صالح',
        'سطر 5: تاريخ غير صالح (Total)',
      ],
    ],
    [
      'a head without an amount, which nobody guesses',
      'Date,Description,Sum\n2026-04-02,Fee,25',
      ['سطر 2: مبلغ غير صالح'],
    ],
    [
      'the same, above a row in which something is missing',
      'تاريخ الحركة,النوع,البيان,له,عليه,الرصيد\n02/04/2026,رسوم,شهرية,,10,990\n03/04/2026,حوالة,إيداع,500,,1490',
      ['سطر 2: مبلغ غير صالح', 'سطر 3: مبلغ غير صالح'],
    ],
    [
      'days of both calendars',
      'التاريخ الهجري,التاريخ الميلادي,الوصف,المبلغ\n1447-10-14,2026-04-02,رسوم,-10',
      ['2026-04-02|رسوم||-10'],
    ],
    [
      'the month first, as one of its days shows',
      '12/31/2026,Rent,-900\n12/05/2026,Fee,-5',
      ['2026-12-31|Rent||-900', '2026-12-05|Fee||-5'],
    ],
    [
      'both orders, of which nobody knows which is right',
      'Date,Narrative,Amount\n12/31/2026,Rent,-900\n31/12/2026,Fee,-5',
      ['2026-12-31|Fee||-5', 'سطر 2: تاريخ غير صالح (12/31/2026)'],
    ],
    ['nothing', '\uFEFF \n', ['الملف فارغ']],
    ['separators alone', ',,\n;', ['لا توجد أسطر في الملف']],
  ])('with %s', (_rule, text, expected) => {
    expect(read(text)).toEqual(expected)
  })

  // A date may lie one calendar year outside the period, so for December 2026 the years 2025 to
  // 2027 pass, while 2016 and 1448 give the two errors.
  it('knows the years that its statement can’t hold', () => {
    const text = '2025-12-31,Old,1\n2016-12-05,Typed,2\n1448-07-01,Hijri,3'
    const { lines, errors } = parseBankStatementCsv(text, 2, { from: '2026-12-01', to: '2026-12-31' })
    expect(lines.map(({ description }) => description)).toEqual(['Old'])
    expect(errors).toHaveLength(2)
  })

  // With three decimals 1.2345 becomes 1.235; the default of two would leave 1.23.
  it('keeps the decimals of the currency', () => {
    expect(read('2026-04-02,Fee,1.2345', 3)).toEqual(['2026-04-02|Fee||1.235'])
  })
})

// With no order given, `2/4/2026` is 2 April. A year of two digits is refused, and so are days
// that don't exist: 2026 is no leap year, so it has no 29 February.
it.each([
  ['2026-4-2', '2026-04-02'],
  ['2026.04.02 10:30', '2026-04-02'],
  ['٢٠٢٦-٠٤-٠٢', '2026-04-02'],
  ['2/4/2026', '2026-04-02'],
  ['04/02/26', null],
  ['2026-13-40', null],
  ['2026-02-29', null],
])('the day %s is %s', (text, expected) => {
  expect(normalizeStatementDate(text)).toBe(expected)
})

// Brackets and a minus at the end both mean money out, and a sign inside brackets doesn't cancel
// them: `(-5)` stays -5. An empty cell gives null like other text without a readable number, so it
// can't pass for a real 0.
it.each([
  ['(1,250.75)', -1250.75],
  ['1250.75-', -1250.75],
  ['(-5)', -5],
  ['١٢٥٠٫٧٥-', -1250.75],
  ['1,250.75', 1250.75],
  ['SAR 25', null],
  ['', null],
])('the amount %s is %s', (text, expected) => {
  expect(parseStatementAmount(text)).toBe(expected)
})
