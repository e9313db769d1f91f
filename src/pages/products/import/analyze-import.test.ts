import { expect, it } from 'vitest'
import { parseImportNumber } from '#src/core/import-numbers.ts'
import { productRecord } from '#src/domain/catalogue/records.ts'
import { toCsv } from '#src/ui/csv.ts'
import { analyzeProductImport, parseImportDate } from './analyze-import.ts'
import { mapImportHeaders } from './import-headers.ts'
import { buildProductTemplate, productExportColumns } from './product-columns.ts'

const analyze = (
  lines: string[],
  products: [barcode: string, id: string][] = [],
  categories: string[] = [],
  named: [name: string, id: string][] = [],
) => {
  const known = { idByBarcode: new Map(products), idByName: new Map(named) }
  return analyzeProductImport(lines.join('\n'), known, categories)
}

it('knows columns by what people call them; of two that fit, the first counts', () => {
  const header = ['الكميه', 'سعر  البيع (ر.س)*', 'اسم المُنتج', 'المجموعة', 'القسم', 'المجموعة', 'name', '']
  expect([...mapImportHeaders(header)]).toEqual([
    ['stock_qty', 0],
    ['sell_price', 1],
    ['name', 2],
    ['category', 3],
    ['season', 5],
  ])
})

it.each([
  ['١٢٫٥', 12.5],
  ['١٬٢٥٠٫٥', 1250.5],
  ['15%', 15],
  ['1,250', 1250],
  ['1,250,000.5', 1250000.5],
  ['1,5', 1.5],
  ['1.234,50', 1234.5],
  ['0,250', 0.25],
  ['abc', null],
])('reads the number %s', (text, expected) => expect(parseImportNumber(text)).toBe(expected))

it.each([
  ['decimal commas', ['شاي;1,5;1,250', 'أرز;12,75;1.250'], [1.5, 1.25, 12.75, 1250]],
  ['decimal points', ['شاي;1.5;1,250', 'أرز;12;1.250'], [1.5, 1250, 12, 1.25]],
])('a file parted by semicolons may have %s', (_case, lines, expected) => {
  const { rows } = analyze(['الاسم;السعر;الكمية', ...lines])
  expect(rows.flatMap(({ fields, stock }) => [fields.sell_price, stock])).toEqual(expected)
})

it.each([
  ['31/12/2027', '2027-12-31'],
  ['2027/12/31', '2027-12-31'],
  ['٢٠٢٧-١-٥ 10:30', '2027-01-05'],
  ['12/31/2027', null],
  ['غداً', null],
])('reads the day %s', (text, expected) => expect(parseImportDate(text)).toBe(expected))

it.each([
  ['', 'الملف فارغ أو لا يحتوي بيانات تحت العناوين'],
  ['الاسم,السعر\n,\n', 'الملف فارغ أو لا يحتوي بيانات تحت العناوين'],
  ['الباركود,السعر\n1,2', 'عمود «الاسم» مفقود — حمّل القالب واملأه ثم أعد المحاولة'],
])('refuses the file %j', (text, reason) => {
  expect(analyze([text])).toMatchObject({ fatalError: reason, rows: [], validCount: 0 })
})

it('says beside each row what is wrong, and never takes a bad number for 0', () => {
  const { rows, ...counts } = analyze([
    'الاسم,الباركود,التكلفة,السعر,الكمية,الانتهاء',
    'شاي,1,3,5,10,31/12/2027',
    'شاي,1,3,5,10,',
    ',2,3,5,10,',
    'سكر,3,abc,-5,-1,',
    'أرز,4,,,,غداً',
    'ملح,6.281E+12,,,,',
  ])
  expect(rows.map(({ rowNumber, errors }) => [rowNumber, ...errors])).toEqual([
    [2],
    [3, 'الباركود مكرّر في الملف'],
    [4, 'الاسم مطلوب'],
    [5, 'سعر الشراء غير صالح', 'سعر البيع سالب', 'الكمية غير صالحة'],
    [6],
    [7, 'قصّ Excel الباركود — اجعل عموده نصاً ثم أعد كتابته'],
  ])
  expect(rows[4]).toMatchObject({ warnings: ['تاريخ الانتهاء غير مقروء'], stock: null })
  expect(counts).toMatchObject({ createCount: 2, updateCount: 0, errorCount: 4, validCount: 2 })
})

it('never loses rows to a quotation mark that nobody closed', () => {
  const lines = ['الاسم,الوصف,السعر', 'شاي,"سطر\nثانٍ, وفاصلة",5', 'شاشة 55",,900', 'كابل,,20', 'سلك,,3']
  const { rows, errorCount } = analyze(lines)
  expect(rows).toHaveLength(2)
  expect([errorCount, rows[1]?.action]).toEqual([1, 'error'])
})

it('changes of a known product only what the file says', () => {
  const { rows, newCategories } = analyze(
    ['الاسم,الباركود,القسم,السعر,الوحدة,الوصف', 'شاي,٦٢٨١,اغذيه,,,', "'=x,9,جديد,2,كيس,"],
    [['6281', 'tea']],
    ['أغذية'],
  )
  expect(rows[0]).toMatchObject({ id: 'tea', action: 'update', category: 'اغذيه', stock: null })
  expect(rows[0]?.fields).toEqual({ name: 'شاي', barcode: '6281', description: null })
  expect(rows[1]).toMatchObject({ action: 'create', fields: { name: '=x', sell_price: 2, unit: 'كيس' } })
  expect(newCategories).toEqual(['جديد'])
})

it('knows a product without a barcode by its name, once', () => {
  const lines = ['الاسم,الباركود,السعر', 'قهوة,77,11', 'قهوة,,9', 'قهوة,,10', 'شاي,88,5', 'شاي,99,6']
  const known: [string, string][] = [
    ['قهوة', 'coffee'],
    ['شاي', 'tea'],
  ]
  const { rows } = analyze(lines, [], [], known)
  expect(rows.map(({ id, action }) => (action === 'update' ? id : action))).toEqual([
    'create',
    'coffee',
    'create',
    // Exported without a barcode, it comes back with one.
    'tea',
    'create',
  ])
})

const all = {
  barcode: true,
  wholesale: true,
  variants: true,
  variantColors: true,
  expiry: true,
  scientificName: true,
  warranty: true,
} as Parameters<typeof productExportColumns>[0]

it('reads back what the catalogue was exported as', () => {
  const values = {
    name: 'قميص، "صيفي"',
    barcode: '0012',
    cost_price: 3.125,
    sell_price: 5,
    wholesale_price: 4,
    min_stock: 2,
    unit: 'حبة',
    expiry_date: '2027-12-31',
    scientific_name: 'X',
    warranty_months: 12,
    color: 'أحمر',
    size: 'L',
    description: 'سطر\nآخر',
    attrs: { season: 'صيف', brand: 'B' },
  }
  const product = productRecord.parse({
    ...values,
    id: 'p',
    stock_qty: 7.5,
    created_at: '2027-01-01',
    categories: { name: 'ملابس' },
  })
  const columns = productExportColumns(all)
  const text = toCsv({
    title: '',
    columns: columns.map(({ header }) => header),
    rows: [columns.map(({ cell }) => cell(product))],
  })
  const [row] = analyze([text], [['0012', 'p']]).rows
  expect(row).toMatchObject({
    id: 'p',
    action: 'update',
    fields: values,
    category: 'ملابس',
    stock: 7.5,
    errors: [],
  })
})

it('leaves out the template’s example, unless somebody has made a product of it', () => {
  const { columns, rows } = buildProductTemplate(all)
  const [example = []] = rows
  const own = example.map((cell, place) => (columns[place] === 'سعر البيع' ? '6' : cell))
  const lines = (...records: string[][]) => [columns, ...records].map((record) => record.join(','))
  expect(analyze(lines(example)).fatalError).toContain('فارغ')
  expect(analyze(lines(example, own)).rows.map(({ rowNumber }) => rowNumber)).toEqual([3])
})
