import { expect, it } from 'vitest'
import { printableDocument } from './printable-document.ts'

const store = { name: 'بقالة النور', logo: 'data:image/png;base64,AA', taxNumber: '300000000000003' }
const now = new Date(2026, 11, 19, 14, 5)

it('holds every row, the period, the sums, and whose it is', () => {
  const rows = Array.from({ length: 700 }, (_, index) => [`صنف ${index}`, `${index}.00 ⃁`])
  const html = printableDocument(
    {
      store,
      title: 'أمر شراء',
      subtitle: 'الفترة: 2026/12/01 – 2026/12/19',
      tables: [
        { columns: ['الصنف', 'السعر'], rows, totals: ['الإجمالي', '9.00 ⃁'] },
        { heading: 'فارغ', rows: [] },
      ],
      sums: [['الإجمالي', '9.00 ⃁']],
    },
    now,
  )
  expect(html.match(/<tr>/g)).toHaveLength(702)
  for (const part of [
    'بقالة النور',
    'src="data:image/png;base64,AA"',
    '300000000000003',
    '2026/12/01',
    'class="sums"',
  ]) {
    expect(html).toContain(part)
  }
  expect(html).toContain('2026/12/19 14:05')
  expect(html).not.toContain('فارغ')
})

it.each([
  ['<b>سارة</b> & co', '&lt;b&gt;سارة&lt;/b&gt; &amp; co'],
  ['فاتورة INV-1042', 'فاتورة <bdi dir="ltr">INV-1042</bdi>'],
  ['-5.00 ⃁', '<bdi dir="ltr">-5.00 ⃁</bdi>'],
  ['− 3.000 د.ك', '<bdi dir="ltr">− 3.000 د.ك</bdi>'],
  ['قميص - 42', 'قميص - <bdi dir="ltr">42</bdi>'],
  ['5 قطع', '<bdi dir="ltr">5</bdi> قطع'],
])('prints %s in its order', (text, html) => {
  const page = printableDocument({ store, title: 'ت', tables: [{ rows: [[text]] }] }, now)
  expect(page).toContain(`<td>${html}</td>`)
})
