import { expect, it } from 'vitest'
import { splitPrintDocument } from './print-html.ts'
import { buildReportHtml } from './report-print.ts'

const table = {
  title: 'المبيعات',
  columns: ['العميل', 'المبلغ'],
  rows: [
    ['<b>سارة</b> & co', '-5.00 ر.س'],
    ['صافي', '\u2212 7.00 ر.س'],
  ],
}
const now = new Date(2026, 11, 19, 14, 5)

it('prints texts as texts, and the sign of a figure before it', () => {
  const html = buildReportHtml(table, 'متجر', now)
  expect(html).toContain('<td>&lt;b&gt;سارة&lt;/b&gt; &amp; co</td>')
  expect(html).toContain('<td><bdi dir="ltr">-5.00</bdi> ر.س</td>')
  expect(html).toContain('<td><bdi dir="ltr">\u2212 7.00</bdi> ر.س</td>')
  expect(html).not.toContain('<tfoot>')
  expect(buildReportHtml({ ...table, strong: [1] }, 'متجر', now)).toContain('<td>&lt;b&gt;سارة')
  expect(buildReportHtml({ ...table, strong: [1] }, 'متجر', now)).toContain('<th>صافي</th>')
})

it('says whose report it is, of when and how long', () => {
  expect(buildReportHtml(table, 'متجر', now)).toContain('>متجر · 2026/12/19 14:05 · 2 سجل<')
  expect(buildReportHtml({ ...table, subtitle: 'الفترة: أمس' }, 'متجر', now)).toContain(
    '>متجر — الفترة: أمس · 2026/',
  )
  expect(buildReportHtml({ ...table, isStatement: true }, 'متجر', now, null, '300000000000003')).toContain(
    '>متجر · الرقم الضريبي: 300000000000003 · 2026/12/19 14:05<',
  )
})

it('takes a document apart for printing inside the page', () => {
  const { styles, bodyHtml, dir } = splitPrintDocument(
    '<html dir="ltr"><head><style>html, body { margin: 0 } .body { color: red }</style></head><body class="a">x<script>alert(1)</script></body></html>',
  )
  expect(styles).toBe('#__vantu_print_mount__ { margin: 0 } .body { color: red }')
  expect(bodyHtml).toBe('x')
  expect(dir).toBe('ltr')
})
