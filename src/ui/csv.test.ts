/*
 * Pins down the exact text of exported CSV and the names of the export files. Many cases also go
 * the way back: the written cell passes through `parseCsvText` and then `plainCsvCell`, and must
 * give the original text again. A change to the escaping therefore has to be matched in the
 * unescaping.
 */
import { expect, it } from 'vitest'
import { escapeCsvCell, exportFileName, plainCsvCell, toCsv } from './csv.ts'
import { parseCsvText } from './read-csv.ts'

it('writes header, rows and totals in CR LF lines, without a line end after the last', () => {
  const table = { title: '', columns: ['الاسم', 'المبلغ'], rows: [['أرز', '5.00']] }
  expect(toCsv(table)).toBe('الاسم,المبلغ\r\nأرز,5.00')
  // The total loses its thousands separator and so needs no quotes. Its empty first cell leaves
  // the leading comma.
  expect(toCsv({ ...table, footerTotals: ['', '1,005.00'] })).toBe('الاسم,المبلغ\r\nأرز,5.00\r\n,1005.00')
})

// Amounts lose grouping commas and currency signs, and the minus sign U+2212 becomes a plain
// hyphen. "1,5" is not grouped by thousands, so it stays text and is quoted for its comma.
it.each([
  ['1,026.78 \u20C1', '1026.78'],
  ['-25.00 \u20C1', '-25.00'],
  ['\u221225.00', '-25.00'],
  ['\u2212 1,234,567.125 د.ك', '-1234567.125'],
  ['5.00 $', '5.00'],
  ['2.500', '2.500'],
  ['000005', '000005'],
  ['+966 55 123 4567', '+966 55 123 4567'],
  ['055 123 4567', '055 123 4567'],
  ['12 قطعة', '12 قطعة'],
  ['15%', '15%'],
  ['2027/01/05', '2027/01/05'],
  ['1,5', '"1,5"'],
])('a spreadsheet can add up the amount %s, and codes stay', (text, cell) => {
  // Without columns the header is an empty line, hence the CR LF in front.
  expect(toCsv({ title: '', columns: [], rows: [[text]] })).toBe(`\r\n${cell}`)
})

// A spreadsheet would read 4-5 as a date and drop the zeros of 000005, so such codes are written
// as a formula that yields text: ="4-5", whose quotes CSV then doubles. A code that already looks
// like that formula gets an apostrophe instead, which keeps the two apart on the way back.
it.each([
  ['4-5', '"=""4-5"""'],
  ['1/2', '"=""1/2"""'],
  ['000005', '"=""000005"""'],
  ['6281000123456', '"=""6281000123456"""'],
  ['1.10', '"=""1.10"""'],
  ['1E5', '"=""1E5"""'],
  ['36', '36'],
  ['="4-5"', `"'=""4-5"""`],
  ['=4-5', "'=4-5"],
  ['05*2', '05*2'],
])('the code %s comes back whole from a spreadsheet, and no typed text runs there', (code, cell) => {
  const written = toCsv({ title: '', columns: [], rows: [[code, '1,000']], codeColumns: [0] })
  expect(written).toBe(`\r\n${cell},"1,000"`)
  expect(plainCsvCell(parseCsvText(written)[0]?.[0] ?? '')).toBe(code)
})

it.each([
  [
    'a text with a separator, a quote and a line end stays in one cell',
    'a, "b"\nc;d\te',
    '"a, ""b""\nc;d\te"',
  ],
  ['a formula is shown, not run', '=HYPERLINK("http://x")', '"\'=HYPERLINK(""http://x"")"'],
  ['a command behind a sign', "+cmd|' /C calc'!A0", "'+cmd|' /C calc'!A0"],
  ['a sum behind a figure', '-2+3', "'-2+3"],
  ['an at sign, also after a space', ' @SUM(A1)', "' @SUM(A1)"],
  ['a wide equals sign', '＝1+1', "'＝1+1"],
  ['one that semicolons as separators would make a cell of', 'ماء;=1+1;x', `"ماء;'=1+1;x"`],
  ['so would tabs and line ends, and quotes hide nothing', 'a\t=1\n"@b"', `"a\t'=1\n'""@b"""`],
  ['figures behind a semicolon', '5;-3;+1.5', '"5;-3;+1.5"'],
  ['a negative number stays a number', '-1234.50', '-1234.50'],
  ['a negative amount keeps its currency', '-3.000 د.ك', '-3.000 د.ك'],
  ['the riyal sign is a currency too', '-3.00 \u20C1', '-3.00 \u20C1'],
  ['a telephone number', '+966 55 123 4567', '+966 55 123 4567'],
  ['the dash of an empty value', '-', '-'],
])('%s', (_rule, text, cell) => {
  expect(escapeCsvCell(text)).toBe(cell)
  // The guarding apostrophe may stand inside the cell, after a semicolon, tab or line end, and has
  // to come off there too.
  expect(plainCsvCell(parseCsvText(cell)[0]?.[0] ?? '')).toBe(text)
})

it('gives a guarded text back unchanged, and leaves an apostrophe of the text itself', () => {
  expect(plainCsvCell("'=1+1")).toBe('=1+1')
  expect(plainCsvCell("'n' Roll")).toBe("'n' Roll")
})

it('names the file by its content and the minute', () => {
  // Months count from zero, so 11 is December and gives 1219 in the name.
  const now = new Date(2026, 11, 19, 14, 5)
  expect(exportFileName('تقرير المبيعات/2026', 'csv', now)).toBe('تقرير_المبيعات_2026_20261219_1405.csv')
  expect(exportFileName('', 'csv', now)).toBe('report_20261219_1405.csv')
})
