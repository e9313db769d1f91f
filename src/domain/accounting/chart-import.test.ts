import { expect, it } from 'vitest'
import { orderChartRows, parseChartCsv } from './chart-import.ts'

const existing = [
  { code: '5200', type: 'expense', parent_code: null },
  { code: '5300', type: 'expense', parent_code: null },
  { code: '5301', type: 'expense', parent_code: '5300' },
] as const
const moved = new Set(['5300', '5301'])
const read = (text: string) => parseChartCsv(text, existing, moved)
const problems = (text: string) => read(text).rows.map(({ problem }) => problem)

it.each([
  [
    'semicolons, a mark at the start and a comma in a name',
    '\uFEFFالكود;الاسم;النوع\n5205;إهلاك, سنوي;مصروفات\n',
    null,
  ],
  ['heads and types written otherwise', ' CODE ,رمز,اسم الحساب, نوع الحساب\n1,x,س,Assets', null],
  ['hamza and ha', 'الكود,الاسم,النوع,الاب\n5205,إهلاك,المصروفات,5200\n3101,راس المال,حقوق ملكيه,', null],
  ['only a head', 'الكود,الاسم,النوع', 'الملف فارغ أو بلا صفوف بيانات'],
  ['no types', 'الكود,الاسم\n1,2', 'رأس الأعمدة غير مفهوم — المطلوب: الكود، الاسم، النوع (والأب اختياري)'],
  ['nothing usable', 'الكود,الاسم,النوع\n5200,س,أصول', 'لا توجد صفوف صالحة في الملف'],
])('reads a chart with %s', (_rule, text, error) => {
  expect(read(text).error).toBe(error)
  if (!error) expect(problems(text).every((problem) => problem === null)).toBe(true)
})

it('names what is wrong with each row, and makes parents before their accounts', () => {
  const text = `code,name,type,parent
5212,ب,expense,5211
5211,أ,expense,5200
5211,ج,expense,
5200,موجود,expense,
,د,expense,
5213,,expense,
5214,هـ,نفقات,
5215,و,expense,9999
61,ز,asset,62
62,ح,asset,61
٥٢٠٠,مكرر,expense,
٥٢١٦,ط,expense,٥٢٠٠
5217,ي,expense,5301
5218,ك,expense,5300
5219,ل,asset,5200
5220,م,revenue,5211`
  expect(problems(text)).toEqual([
    null,
    null,
    'مكرر في الملف',
    'موجود، سيُتخطى',
    'الكود مطلوب',
    'الاسم مفقود',
    'نوع غير صالح: نفقات',
    'الأب 9999 غير موجود',
    null,
    null,
    'مكرر في الملف',
    null,
    'الأب 5301 عليه حركات',
    null,
    'الأب 5200 من نوع آخر',
    'الأب 5211 من نوع آخر',
  ])
  const { ordered, failed } = orderChartRows(read(text).rows, existing)
  expect(ordered.map(({ code }) => code)).toEqual(['5211', '5216', '5218', '5212'])
  expect(failed).toEqual(['61: تعذّر ترتيبه — الأب 62 مفقود', '62: تعذّر ترتيبه — الأب 61 مفقود'])
})
