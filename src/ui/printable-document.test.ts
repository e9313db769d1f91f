/*
 * Checks the HTML that the document builders return as plain strings: one test joins head and
 * table into a whole page, the other follows single texts through a table cell.
 */
import { expect, it } from 'vitest'
import { documentHead, documentPage, printedTable } from './printable-document.ts'

it('holds every row, the totals, and whose it is', () => {
  const store = { name: 'بقالة النور', logo: 'data:image/png;base64,AA', taxNumber: '300000000000003' }
  const rows = Array.from({ length: 700 }, (_, index) => [`صنف ${index}`, `${index}.00 ⃁`])
  const table = printedTable({ columns: ['الصنف', 'السعر'], rows, totals: ['الإجمالي', '9.00 ⃁'] })
  const html = documentPage({
    title: 'أمر شراء <1>',
    style: '@page { size: A5 }',
    body: documentHead(store, '<h1>أمر شراء</h1>') + table,
  })
  // 700 rows, one line of column headings and one of totals.
  expect(html.match(/<tr>/g)).toHaveLength(702)
  for (const part of [
    'بقالة النور',
    'src="data:image/png;base64,AA"',
    '300000000000003',
    '<title>أمر شراء &lt;1&gt;</title>',
    '@page { size: A5 }',
  ]) {
    expect(html).toContain(part)
  }
})

// The direction marks U+2069 and U+2066 are dropped and tags are escaped; digits after Arabic
// words get their own left-to-right run, while a text with its number first is held together as
// right-to-left.
it.each([
  ['<b>سارة</b> & co', '<bdi dir="ltr">&lt;b&gt;سارة&lt;/b&gt; &amp; co</bdi>'],
  ['\u2069</td><script>\u2066', '<bdi dir="ltr">&lt;/td&gt;&lt;script&gt;</bdi>'],
  ['-5.00 ⃁', '<bdi dir="ltr">-5.00 ⃁</bdi>'],
  ['قميص - 42', 'قميص - <bdi dir="ltr">42</bdi>'],
  ['5 قطع', '<bdi dir="rtl">5 قطع</bdi>'],
])('prints %s in its order', (text, html) => {
  expect(printedTable({ rows: [[text]] })).toContain(`<td>${html}</td>`)
})
