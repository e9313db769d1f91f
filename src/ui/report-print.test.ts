/*
 * Checks the HTML of buildReportHtml as text, with a fixed moment passed in so that the printed
 * time is stable, and then how splitPrintDocument divides a finished document.
 */
import { expect, it } from 'vitest'
import type { ExportTable } from './csv.ts'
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
/**
 * Months count from zero: 11 is December.
 */
const now = new Date(2026, 11, 19, 14, 5)

it('prints texts as texts, and the sign of a figure before it', () => {
  const html = buildReportHtml(table, 'متجر', now)
  expect(html).toContain('>&lt;b&gt;سارة&lt;/b&gt; &amp; co<')
  expect(html).toContain('<bdi dir="ltr">-5.00 ر.س</bdi>')
  expect(html).toContain('<bdi dir="ltr">\u2212 7.00 ر.س</bdi>')
  expect(html).not.toContain('<tfoot>')
  // `strong` holds row indexes from zero, so row 1 turns into `th` cells while row 0 keeps `td`.
  expect(buildReportHtml({ ...table, strong: [1] }, 'متجر', now)).toMatch(
    /<td>(<bdi dir="ltr">)?&lt;b&gt;سارة/,
  )
  expect(buildReportHtml({ ...table, strong: [1] }, 'متجر', now)).toContain('<th>صافي</th>')
})

it('says whose report it is, of when and how long', () => {
  // Tags are stripped because printedText may wrap parts of the line in `bdi`, which would break a
  // plain comparison.
  const head = (given: Partial<ExportTable>, taxNumber?: string) =>
    /<div class="sub">(.*)<\/div>/
      .exec(buildReportHtml({ ...table, ...given }, 'متجر', now, null, taxNumber))?.[1]
      ?.replace(/<[^>]*>/g, '')
  expect(head({})).toBe('متجر · 2026/12/19 14:05 · 2 سجل')
  expect(head({ subtitle: 'الفترة: أمس' })).toBe('متجر — الفترة: أمس · 2026/12/19 14:05 · 2 سجل')
  // A statement gains the tax number and loses the row count.
  expect(head({ isStatement: true }, '300000000000003')).toBe(
    'متجر · الرقم الضريبي: 300000000000003 · 2026/12/19 14:05',
  )
})

it('takes a document apart for printing inside the page', () => {
  // The page rule comes out apart from the other styles, `html, body` becomes the mount's
  // selector, and the script is gone from the body.
  const { pageStyles, styles, bodyHtml, dir } = splitPrintDocument(
    '<html dir="ltr"><head><style>@page { margin: 0 }html, body { margin: 0 } .body { color: red }</style></head><body class="a">x<script>alert(1)</script></body></html>',
  )
  expect(pageStyles).toBe('@page { margin: 0 }')
  expect(styles).toBe('#__vantu_print_mount__ { margin: 0 } .body { color: red }')
  expect(bodyHtml).toBe('x')
  expect(dir).toBe('ltr')
})
