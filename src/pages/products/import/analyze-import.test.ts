/*
 * Runs whole files, given as lines of text, through the import analysis and checks what each row
 * would do to the store. `analyze` joins the lines, completes the partial products through
 * `product` and supplies the tax rates; the result holds the rows, their counts and what is true
 * of the file as a whole. Some cases call the readers of headings, numbers and days directly.
 * Others first go through the export or the template, to prove that the shop's own files can be
 * read back.
 */
import { describe, expect, it } from 'vitest'
import { parseImportNumber } from '#src/core/import-numbers.ts'
import type { KnownProduct } from '#src/domain/catalogue/products.ts'
import { productRecord } from '#src/domain/catalogue/records.ts'
import { toCsv } from '#src/ui/csv.ts'
import { everyColumn } from '#tests/harness/spreadsheet.ts'
import { productsFile } from '../list/product-export.ts'
import { analyzeProductImport, type FileReading } from './analyze-import.ts'
import { mapImportHeaders } from './import-headers.ts'
import { buildProductTemplate } from './product-columns.ts'
import { parseImportDate } from './read-row.ts'
import { changesStock } from './run-import.ts'

/**
 * The identifier falls back to the name, so a case can expect the name where a row finds its
 * product.
 */
const product = (known: Partial<KnownProduct>): KnownProduct => ({
  id: known.name ?? '',
  name: '',
  barcode: null,
  category_name: null,
  cost_price: 0,
  sell_price: 0,
  wholesale_price: null,
  stock_qty: 0,
  min_stock: 0,
  warranty_months: 0,
  unit: 'قطعة',
  is_service: false,
  expiry_date: null,
  tax_rate_id: null,
  color: null,
  size: null,
  scientific_name: null,
  description: null,
  attrs: {},
  ...known,
})

const analyze = (
  lines: readonly string[],
  products: readonly Partial<KnownProduct>[] = [],
  categories: string[] = [],
  reading: FileReading = {},
) => {
  const taxRate = (id: string | null) => (id === 'free' ? 0 : 15)
  const store = { products: products.map(product), categories, taxRate }
  return analyzeProductImport(lines.join('\n'), store, reading)
}

it('knows columns by what people call them; of two that fit, the first counts', () => {
  const header = ['الكميه', 'سعر  البيع (ر.س)*', 'اسم المُنتج', 'المجموعة', 'القسم', 'المجموعة', 'name', '']
  // The numbers are places in the header. The heading at 3 takes the category, so the one at 4
  // gets nothing, while the repeated heading at 5 still finds a field of its own.
  expect([...mapImportHeaders(header)]).toEqual([
    ['stock_qty', 0],
    ['sell_price', 1],
    ['name', 2],
    ['category', 3],
    ['season', 5],
  ])
})

// A lone comma before three digits parts thousands, as in 1,250, unless only a zero stands before
// it: 0,250 is a fraction. Where both signs occur, the last one parts the decimals.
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
  // A cell like 1,250 says nothing by itself, so the numbers of the whole file decide. 1,5 makes
  // the comma the decimal sign, which turns 1,250 into 1.25 and 1.250 into 1250; 1.5 does the
  // opposite.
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
  // A day that can't be read is only a warning, so row 6 still counts as valid beside row 2. Its
  // empty quantity is null, which must not turn into 0.
  expect(rows[4]).toMatchObject({ warnings: ['تاريخ الانتهاء غير مقروء'], stock: null })
  expect(counts).toMatchObject({ createCount: 2, updateCount: 0, errorCount: 4, validCount: 2 })
})

it('never loses rows to a quotation mark that nobody closed', () => {
  // The line break in the first description is properly quoted, and the text after it splits into
  // two cells, fewer than the three columns. The mark after 55 opens a quotation that swallows
  // both rows below; each of them has three cells, which gives the fault away.
  const lines = ['الاسم,الوصف,السعر', 'شاي,"سطر\nثانٍ, وفاصلة",5', 'شاشة 55",,900', 'كابل,,20', 'سلك,,3']
  const { rows, errorCount } = analyze(lines)
  expect(rows).toHaveLength(2)
  expect([errorCount, rows[1]?.action]).toEqual([1, 'error'])
})

it('changes of a known product only what the file says', () => {
  const { rows, newCategories } = analyze(
    ['الاسم,الباركود,القسم,السعر,الوحدة,الوصف', 'شاي,٦٢٨١,اغذيه,,,', "'=x,9,جديد,2,كيس,"],
    [{ id: 'tea', barcode: '6281' }],
    ['أغذية'],
  )
  // The Arabic digits ٦٢٨١ are read as 6281 and find the product. اغذيه equals the store's أغذية
  // once spelling is evened out, so it is no new category.
  expect(rows[0]).toMatchObject({ id: 'tea', action: 'update', category: 'اغذيه', stock: null })
  expect(rows[0]?.fields).toEqual({ name: 'شاي', barcode: '6281', description: null })
  expect(rows[1]).toMatchObject({ action: 'create', fields: { name: '=x', sell_price: 2, unit: 'كيس' } })
  expect(newCategories).toEqual(['جديد'])
})

it('knows a product without a barcode by its name, once', () => {
  const lines = ['الاسم,الباركود,السعر', 'قهوة,77,11', 'قهوة,,9', 'قهوة,,10', 'شاي,88,5', 'شاي,99,6']
  const { rows } = analyze(lines, [
    { name: 'قهوة', id: 'coffee' },
    { name: 'شاي', id: 'tea' },
  ])
  // The row with code 77 comes first but doesn't take the stored coffee, which has no code: the
  // row without one gets it.
  expect(rows.map(({ id, action }) => (action === 'update' ? id : action))).toEqual([
    'create',
    'coffee',
    // Nobody could tell it from the one above.
    'error',
    // Exported without a barcode, it comes back with one.
    'tea',
    'create',
  ])
})

it.each([
  [
    'a title and the day stand above it',
    ['متجر النور', 'الأسعار في 1/1/2027;;;', '', 'الاسم;الباركود;بيع;شراء'],
  ],
  ['merged cells stand above its head', ['الاسم;الباركود;الأسعار;', ';;بيع;شراء']],
  ['its title is the name of a column', ['المنتج', 'الاسم;الباركود;بيع;شراء']],
  ['the merged cells are the first line', ['الصنف;;الأسعار;', 'الاسم;الباركود;بيع;شراء']],
])('finds a list where %s', (_case, head) => {
  const { rows } = analyze([...head, 'شاي;1;5;4', 'المشروبات;;;'])
  // Titles, blank lines and both lines of a head count too, so that a row number is the place in
  // the file.
  expect(rows.map(({ rowNumber, fields }) => [rowNumber, fields.sell_price, fields.cost_price])).toEqual([
    [head.length + 1, 5, 4],
    [head.length + 2, undefined, undefined],
  ])
  expect(rows.map(({ warnings }) => warnings.length)).toEqual([0, 1])
})

it('reads of merged cells that the tax is in the prices below', () => {
  // The merged heading also covers the empty cell to its right, so both prices hold the tax: 11.5
  // / 1.15 is 10 and 4.6 / 1.15 is 4. Nothing stands below الكمية, which therefore keeps its own
  // text.
  const lines = ['الصنف;الأسعار (شاملة الضريبة);;الكمية', ';بيع;شراء;', 'شاي;11.5;4.6;3']
  expect(analyze(lines).rows[0]).toMatchObject({ fields: { sell_price: 10, cost_price: 4 }, stock: 3 })
})

it.each(['5.00 ر.س', 'SAR 5', '\u200F٥٫٠٠ ر.س.\u200F', '5 ريال سعودي', '$5'])(
  'reads the price %s',
  (price) => {
    expect(analyze(['الاسم;السعر', `شاي;${price}`]).rows[0]?.fields.sell_price).toBe(5)
  },
)

it('takes «كود الصنف» for the barcode where no other column is, and says who has the name of a new product', () => {
  const store = [{ name: 'شاي', barcode: 'S-1' }, { name: 'سكر', barcode: '5' }, { name: 'ملح' }]
  const read = (...lines: string[]) =>
    analyze(lines, store).rows.map(({ id, action, errors, warnings }) => [
      action === 'update' ? id : action,
      ...errors,
      ...warnings,
    ])
  expect(read('كود الصنف,الصنف', 'S-1,شاي أخضر', 'S-9,سكر')).toEqual([
    ['شاي'],
    ['create', 'في المتجر منتج بهذا الاسم، باركوده 5'],
  ])
  expect(read('الباركود,كود المنتج,الصنف', ',S-1,ملح')).toEqual([['ملح']])
  // Without a code, a name finds only a product that has none either: شاي has S-1 and gives an
  // error, while ملح is found.
  expect(read('الصنف,السعر', 'شاي,5', 'ملح,2', 'أرز,3')).toEqual([
    ['error', 'في المتجر منتج بهذا الاسم، باركوده S-1'],
    ['ملح'],
    ['create'],
  ])
})

it('names new colours and sizes as the product form does, and finds them again', () => {
  const shirt = { name: 'قميص قطن - أبيض - L', color: 'أبيض', size: 'L' }
  const old = { name: 'حذاء', size: '42.50' }
  const store = [shirt, old, { ...shirt, name: 'معطف - أبيض - L', barcode: '7' }]
  const { rows } = analyze(
    [
      'الاسم,الباركود,اللون,المقاس',
      'قميص قطن,,أبيض,L',
      'قميص قطن,,أبيض,XL',
      'قميص قطن أسود,,أسود,M',
      // As it was exported, and as its supplier calls it.
      'حذاء,,,42.5',
      'معطف,7,أبيض,L',
      'عباءة,,,4-Dec',
    ],
    store,
  )
  // Name, colour and size are joined before the search, so قميص قطن, أبيض and L find the stored
  // shirt. A colour that the name has already is not added again. The product found by code 7
  // keeps its stored name, since the file gives the same one without its endings.
  expect(rows.map(({ id, action, fields }) => [action === 'update' ? id : action, fields.name])).toEqual([
    [shirt.name, shirt.name],
    ['create', 'قميص قطن - أبيض - XL'],
    ['create', 'قميص قطن أسود - M'],
    ['حذاء', 'حذاء'],
    ['معطف - أبيض - L', 'معطف - أبيض - L'],
    ['error', 'عباءة'],
  ])
  const renamed = analyze(['الاسم,الباركود', 'معطف صوف,7'], store).rows[0]
  expect(renamed?.fields.name).toBe('معطف صوف - أبيض - L')
})

it('writes no price that the product has, also where a spreadsheet has rounded it', () => {
  const tea = { name: 'شاي', sell_price: 2.1739, cost_price: 11, wholesale_price: null }
  const { rows } = analyze(
    ['الاسم,السعر,التكلفة,سعر الجملة', 'شاي,2.17,10,', 'أرز,2.2,,1'],
    [tea, { ...tea, name: 'أرز' }],
  )
  // 2.17 is 2.1739 at two decimals and counts as the same price. 2.2 is written as a new one,
  // although it is 2.1739 at one decimal.
  expect(rows.map(({ fields }) => fields)).toEqual([
    { name: 'شاي', cost_price: 10 },
    { name: 'أرز', sell_price: 2.2, wholesale_price: 1 },
  ])
  expect(rows[0]?.known).toMatchObject({ cost_price: 11 })
  expect(analyze(['الاسم,السعر (شامل الضريبة)', 'شاي,2.5'], [tea]).rows[0]?.fields).toEqual({ name: 'شاي' })
})

it('takes nothing of what an old code page has made question marks of', () => {
  const juice = { name: 'عصير ٥٠٠ مل', sell_price: 4.5, color: 'أحمر', category_name: 'قسم ١' }
  const store = [
    juice,
    { name: 'ماء ٣٣٠', barcode: '1' },
    { name: 'ماء ٥٠٠', barcode: '2' },
    ...['زيت ١', 'زيت ٢'].map((name) => ({ name })),
  ]
  // Each `?` stands for one lost character. عصير ??? مل fits one product and takes its name, but
  // زيت ? fits two and خل ?? none. Code 2 settles which ماء is meant; code 1 does so too, yet the
  // price 6?5 can't be restored and makes that row an error.
  const lines = [
    'الاسم,الباركود,السعر,القسم',
    'عصير ??? مل,,4?5,قسم ?',
    'ماء ???,2,6,مشروبات ?',
    'ماء ???,1,6?5,',
    'زيت ?,,5,',
    'خل ??,,5,',
    'كم؟,,5,',
  ]
  const { rows, newCategories } = analyze(lines, store, ['قسم ١', 'قسم ٢', 'مشروبات ٣'], { isLossy: true })
  const lost = 'ضاعت حروف من هذا الصف وصارت «?» — احفظ الملف بصيغة CSV UTF-8'
  expect(rows.map(({ action, fields, errors }) => [action, fields.name, ...errors])).toEqual([
    ['update', juice.name],
    ['update', 'ماء ٥٠٠'],
    ['error', 'ماء ٣٣٠', lost],
    ['error', 'زيت ?', lost],
    ['error', 'خل ??', lost],
    ['create', 'كم؟'],
  ])
  expect(rows[0]).toMatchObject({ category: undefined, fields: { barcode: null } })
  expect([rows[1]?.category, newCategories]).toEqual(['مشروبات ٣', []])
  expect(analyze(lines, store).rows[0]?.action).toBe('error')
})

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
  const stored = productRecord.parse({
    ...values,
    id: 'p',
    stock_qty: 7.5,
    created_at: '2027-01-01',
    categories: { name: 'ملابس' },
  })
  // The known product has little but its barcode, so the other values count as changes and show up
  // in `fields`. The quotes and the line break must survive both writing and reading.
  const [row] = analyze([toCsv(productsFile([stored], everyColumn))], [{ id: 'p', barcode: '0012' }]).rows
  expect(row).toMatchObject({
    id: 'p',
    action: 'update',
    fields: values,
    category: 'ملابس',
    stock: 7.5,
    errors: [],
  })
})

it('reads lines that a spreadsheet has kept in one cell each, since it parts cells by semicolons', () => {
  const tea = { id: 'tea', name: 'شاي', barcode: '000005', sell_price: 5, created_at: '2027-01-01' }
  const text = toCsv(productsFile([productRecord.parse(tea)], everyColumn))
  // Does what such a spreadsheet does on saving: a line with quotes is wrapped in another pair and
  // has its own doubled, while the others stay as they are. The analysis has to parse such a cell
  // a second time.
  const saved = text
    .split('\r\n')
    .map((line) => (line.includes('"') ? `"${line.replaceAll('"', '""')}"` : line))
  expect(analyze(saved, [{ ...tea, sell_price: 4 }]).rows).toMatchObject([
    { id: 'tea', fields: { name: 'شاي', barcode: '000005', sell_price: 5 } },
  ])
})

it('leaves out the template’s example, unless somebody has made a product of it', () => {
  const { columns, rows } = buildProductTemplate(everyColumn)
  const [example = []] = rows
  const own = example.map((cell, place) => (columns[place] === 'سعر البيع' ? '6' : cell))
  const lines = (...records: string[][]) => [columns, ...records].map((record) => record.join(','))
  expect(analyze(lines(example)).fatalError).toContain('فارغ')
  // The example is dropped but its line still counts, so the changed copy below it is row 3.
  expect(analyze(lines(example, own)).rows.map(({ rowNumber }) => rowNumber)).toEqual([3])
})

describe('a list that was saved in a spreadsheet', () => {
  const day = (lines: readonly string[], known: readonly Partial<KnownProduct>[] = [], turned?: boolean) => {
    const { rows, dayOrder } = analyze(['الاسم,الانتهاء', ...lines], known, [], { monthFirst: turned })
    return { days: rows.map(({ fields }) => fields.expiry_date), dayOrder }
  }

  it('has its days in one order; where any could be either, both readings of the first are shown', () => {
    // 12/31 can only be month first and makes 1/5 the 5th of January; 31/12 makes it the 1st of
    // May. `toEqual` would fail here if an open `dayOrder` came back.
    expect(day(['شاي,1/5/2027', 'أرز,12/31/2027'])).toEqual({ days: ['2027-01-05', '2027-12-31'] })
    expect(day(['شاي,1/5/2027', 'أرز,31/12/2027'])).toEqual({ days: ['2027-05-01', '2027-12-31'] })
    expect(day(['شاي,5/5/2027', 'أرز,2027-01-05'])).toEqual({ days: ['2027-05-05', '2027-01-05'] })

    // 12/31 and 31/12 contradict each other, so the order stays open and the given answer counts.
    // Month first then leaves 31/12 without a day.
    const mixed = ['شاي,1/5/2027', 'أرز,12/31/2027', 'سكر,31/12/2027']
    expect(day(mixed, [], true)).toMatchObject({
      days: ['2027-01-05', '2027-12-31', undefined],
      dayOrder: {},
    })

    const open = ['ملح,5/5/2027', 'شاي,1/5/2027', 'أرز,3/2/2027']
    const first = [
      { day: '2027-05-01', monthFirst: false },
      { day: '2027-01-05', monthFirst: true },
    ]
    expect(day(open)).toEqual({
      days: ['2027-05-05', '2027-05-01', '2027-02-03'],
      dayOrder: { written: '1/5/2027', monthFirst: false, first },
    })
    expect(day(open, [], true)).toMatchObject({
      days: ['2027-05-05', '2027-01-05', '2027-03-02'],
      dayOrder: { monthFirst: true, first },
    })
    // What the products had so far says which reading is likelier.
    const known = [{ name: 'أرز', expiry_date: '2027-03-02' }]
    // 3/2/2027 read month first is the day that أرز has already: one match against none. An answer
    // given by the caller, as in the next line, goes before this guess.
    expect(day(open, known)).toMatchObject({ dayOrder: { monthFirst: true } })
    expect(day(open, known, false)).toMatchObject({ dayOrder: { monthFirst: false } })
  })

  // A spreadsheet that takes 000005 for a number leaves 5, so name and code decide together. A
  // product whose code is exactly 5 keeps it, unless the row has the name of the longer code's
  // product and no other row brings that code. Where two readings remain, the row is an error.
  it.each([
    ['with its name it is that product', [['000005', 'شاي']], ['شاي,5'], ['شاي 000005']],
    ['with another name it is new', [['000005', 'شاي']], ['سكر,5'], ['سكر 5 !']],
    ['of an own product it changes the name', [['5', 'شاي']], ['سكر,5'], ['شاي 5']],
    [
      'and names the longer code’s product where that is missing',
      [
        ['000005', 'شاي'],
        ['5', 'سكر'],
      ],
      ['شاي,5'],
      ['شاي 000005'],
    ],
    [
      'and is its own beside the longer one',
      [
        ['000005', 'شاي'],
        ['5', 'سكر'],
      ],
      ['شاي,000005', 'شاي,5'],
      ['شاي 000005', 'سكر 5'],
    ],
    [
      'and is nobody’s where it stands for both',
      [
        ['000005', 'شاي'],
        ['5', 'سكر'],
      ],
      ['شاي,5', 'سكر,5'],
      ['error', 'error'],
    ],
    [
      'and is nobody’s where two have the name',
      [
        ['05', 'شاي'],
        ['005', 'شاي'],
      ],
      ['شاي,5'],
      ['error'],
    ],
    ['and is not written twice', [['000005', 'شاي']], ['شاي,5', 'شاي,000005'], ['شاي 000005', 'error']],
  ] as const)('a code may have lost its zeros: %s', (_rule, known, lines, expected) => {
    const products = known.map(([barcode, name]) => ({ barcode, name }))
    const { rows } = analyze(['الاسم,الباركود', ...lines], products)
    const told = rows.map(({ id, action, fields, warnings }) =>
      action === 'error'
        ? action
        : `${action === 'update' ? id : fields.name} ${fields.barcode}${warnings.length > 0 ? ' !' : ''}`,
    )
    expect(told).toEqual(expected)
  })

  it('says whose code a new one resembles, and never guesses between two products of one name', () => {
    const { rows } = analyze(
      ['الاسم,الباركود', 'سكر,5', 'قهوة,'],
      [{ name: 'شاي', barcode: '000005' }, { name: 'قهوة' }, { name: 'قهوة' }],
    )
    expect(rows[0]?.warnings).toEqual(['الباركود يشبه باركود «شاي» (000005)'])
    expect(rows[1]?.errors).toEqual(['في المتجر أكثر من منتج بهذا الاسم بلا باركود'])
  })

  it('tells its total and leaves it out; a lone dash is an empty cell', () => {
    const { rows, newCategories, ...counts } = analyze([
      'الاسم,الباركود,القسم,السعر,الكمية',
      'شاي,—,-,5,–',
      'الإجمالي,7,,5,1',
      'الإجمالي:,—,12 صنف,قيمة,460',
      '12 صنف,الإجمالي,,,460',
      'المجموع الفرعي,,,,3',
      'إجمالي الكميات,,,,460',
      'صافي القيمة,,,2990,',
      'ضريبة القيمة المضافة (15%),,,448.5,',
      'مجموع أعشاب,,,5,2',
      'صافي لبن,,,5,2',
    ])
    // الإجمالي with code 7 is a product, while the same word beside an empty code is a total.
    // مجموع أعشاب and صافي لبن only begin like totals and are created as products.
    expect(rows.map(({ action, stock }) => [action, stock])).toEqual([
      ['create', null],
      ['create', 1],
      ['total', 460],
      ['total', 460],
      ['total', 3],
      ['total', 460],
      ['total', null],
      ['total', null],
      ['create', 2],
      ['create', 2],
    ])
    expect(rows[0]?.fields).toMatchObject({ barcode: null, sell_price: 5 })
    // Totals count neither as valid nor as errors, and the text in their category column makes no
    // category.
    expect([newCategories, counts.validCount, counts.errorCount]).toEqual([[], 4, 0])
  })

  it('reads a second table by its own head, and drops one that stands on each page', () => {
    const { rows, hadTax } = analyze([
      'الاسم,السعر,الكمية',
      'شاي,5,30',
      'الاسم,السعر,الكمية',
      'سكر,6,40',
      'الصنف,الكمية,السعر (شامل الضريبة)',
      'زيت,50,69',
    ])
    const read = rows.map(({ rowNumber, fields, stock }) => [rowNumber, fields.sell_price, stock])
    expect(read).toEqual([
      [2, 5, 30],
      [4, 6, 40],
      [6, 60, 50],
    ])
    expect(hadTax).toBe(true)
  })

  it.each([
    ['4-5', '4-5'],
    ['="4-5"', '4-5'],
    ['"=""012"""', '012'],
    ['5-Apr', undefined],
    ['02-يناير', undefined],
    ['Dec-18', undefined],
    ['1/2/2003', undefined],
    ['5-Pack', '5-Pack'],
  ])('the size %s becomes %s', (written, size) => {
    const { rows } = analyze(['الاسم,الباركود,المقاس', `قميص,1,${written}`], [{ name: 'قميص', barcode: '1' }])
    expect(rows[0]).toMatchObject({ action: 'update', errors: [] })
    // A size that has become a day can't be restored, so it is left out with a warning. 5-Pack has
    // a similar shape but names no month.
    expect(rows[0]?.fields.size).toBe(size)
    expect(rows[0]?.warnings).toHaveLength(size ? 0 : 1)
  })

  // Rounded to 6.28E+12, a code has lost its last digits. Unlike a lost size, this stops the row.
  it.each(['6.28E+12', '6E+12', '٦٫٢٨E+12', '5-Apr', '1/2/2003'])(
    'the code %s is lost, and makes no product',
    (code) => {
      expect(analyze(['الاسم,الباركود', `شاي,${code}`]).rows[0]?.action).toBe('error')
    },
  )

  it.each(['6281000123456.00', '6,281,000,123,456', '٦٢٨١٠٠٠١٢٣٤٥٦٫٠٠'])(
    'the code %s was shown as a number',
    (code) => {
      const { rows } = analyze(
        ['الاسم,الباركود', `شاي,"${code}"`],
        [{ name: 'شاي', barcode: '6281000123456' }],
      )
      expect(rows[0]).toMatchObject({ action: 'update', fields: { barcode: '6281000123456' } })
    },
  )

  it('leaves a product the code that only looks like a day', () => {
    const lines = ['الاسم,الباركود,السعر', 'قميص,Dec-18,5']
    // Such a code would otherwise be an error, but a stored product has exactly this one, so it is
    // taken as written.
    expect(analyze(lines, [{ name: 'قميص', barcode: 'Dec-18' }]).rows[0]?.action).toBe('update')
  })

  it.each([
    ['السعر (شامل الضريبة)', [60, 4.3478, 5]],
    ['سعر البيع شامل ضريبة القيمة المضافة', [60, 4.3478, 5]],
    ['السعر (بعد الضريبة)', [60, 4.3478, 5]],
    ['سعر البيع يشمل الضريبة', [60, 4.3478, 5]],
    ['السعر (Incl. VAT)', [60, 4.3478, 5]],
    ['سعر البيع including tax', [60, 4.3478, 5]],
    ['السعر (Excl. VAT)', [69, 5, 5]],
    ['السعر before tax', [69, 5, 5]],
    ['السعر (غير شامل الضريبة)', [69, 5, 5]],
    ['السعر لا يشمل الضريبة', [69, 5, 5]],
    ['السعر قبل الضريبة', [69, 5, 5]],
    ['السعر', [69, 5, 5]],
  ])('a price below %s is kept before tax', (head, prices) => {
    const known = [{ name: 'خبز', tax_rate_id: 'free' }]
    const { rows, hadTax } = analyze([`الاسم,${head},التكلفة`, 'زيت,69.00,5', 'شاي,5,5', 'خبز,5,5'], known)
    // غير شامل and Excl. VAT mention the tax as well, so the mention alone must not lower a price.
    // Where it is included, 69 becomes 60 and 5 becomes 4.3478, but خبز has a rate of 0 and keeps
    // its 5.
    expect(rows.map(({ fields }) => fields.sell_price)).toEqual(prices)
    expect(rows.map(({ fields }) => fields.cost_price)).toEqual([5, 5, 5])
    expect(hadTax).toBe(prices[0] === 60)
  })
})

it.each([
  ['set', [true, false, false, false]],
  ['add', [true, true, false, false]],
  ['keep', [false, false, false, false]],
] as const)('says which rows change the stock: %s', (choice, expected) => {
  // Setting شاي to 460 changes its 453. أرز has 7 already, so setting 7 does nothing while adding
  // 7 does. Neither the service nor the new product counts.
  const { rows } = analyze(
    ['الاسم,الكمية', 'شاي,460', 'أرز,7', 'توصيل,3', 'جديد,5'],
    [
      { name: 'شاي', stock_qty: 453 },
      { name: 'أرز', stock_qty: 7 },
      { name: 'توصيل', is_service: true },
    ],
  )
  expect(rows.map((row) => changesStock(row, choice))).toEqual(expected)
})
