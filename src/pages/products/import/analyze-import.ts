import { parseImportNumber, writesDecimalCommas } from '#src/core/import-numbers.ts'
import { newId } from '#src/core/new-id.ts'
import { round4 } from '#src/core/rounding.ts'
import { type ImportedFields, importedFields, importedStock } from '#src/domain/catalogue/imported-product.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import type { KnownProduct } from '#src/domain/catalogue/products.ts'
import { plainCsvCell } from '#src/ui/csv.ts'
import { directionMarks, parseCsvText, separatorOf } from '#src/ui/read-csv.ts'
import { readDateCell, writesMonthFirst } from '#src/ui/read-date.ts'
import { becameDay } from './became-day.ts'
import { type FoundProduct, findProducts } from './find-products.ts'
import {
  type ImportField,
  isTotal,
  mapImportHeaders,
  normalizeArabicHeader,
  pricesWithTax,
} from './import-headers.ts'
import { exampleProduct } from './product-columns.ts'

/** What one row of a file would do. */
export interface ProductImportRow {
  /** Of the product that it changes or makes. Made here, so that the row can be sent again and makes no second one. */
  id: string
  /** The head of the file is row 1. */
  rowNumber: number
  /** Totals below the list are told and left out. */
  action: 'create' | 'update' | 'error' | 'total'
  /** Only what the file says. The category is still a name. */
  fields: Omit<ImportedFields, 'category_id'>
  /** Undefined where the file has no such column. */
  category?: string | null
  /** Null where the file says nothing: then the stock stays. */
  stock: number | null
  /** What the store has now of goods that are updated. */
  stockNow: number | null
  errors: string[]
  warnings: string[]
}

export interface ProductImportAnalysis {
  rows: ProductImportRow[]
  createCount: number
  updateCount: number
  errorCount: number
  /** The rows that can be written. */
  validCount: number
  /** Categories to be made, in the order in which the file names them. */
  newCategories: string[]
  /** Where every day of the file can be read in two ways. */
  dayOrder?: DayOrder
  /** The tax was taken out of prices. */
  hadTax: boolean
  /** Why nothing of the file can be read. */
  fatalError?: string
}

/** How the days of a file were read, and the first of them in both ways. */
export interface DayOrder {
  monthFirst: boolean
  written: string
  first: { day: string; monthFirst: boolean }[]
}

const emptyFile = 'الملف فارغ أو لا يحتوي بيانات تحت العناوين'

const unreadable = (fatalError: string): ProductImportAnalysis => ({
  rows: [],
  createCount: 0,
  updateCount: 0,
  errorCount: 0,
  validCount: 0,
  newCategories: [],
  hadTax: false,
  fatalError,
})

/**
 * `2027/12/31` or `31-12-2027`, with anything behind it, as `YYYY-MM-DD`; null for what is no day. Saudi computers may
 * write the years of the Hijra, in which nothing expires.
 */
export function parseImportDate(text: string, monthFirst = false): string | null {
  const day = readDateCell(text, monthFirst)
  return day && day > '1900' ? day : null
}

const numberFields = [
  'cost_price',
  'sell_price',
  'wholesale_price',
  'stock_qty',
  'min_stock',
  'warranty_months',
] as const

/** What the store has, and what it knows about prices. */
export interface ImportingStore {
  products: readonly KnownProduct[]
  categories: readonly string[]
  /** In percent, by the product's own tax template. */
  taxRate: (taxRateId: string | null) => number
}

/** The text of a field in one row; undefined where the file has no such column. */
type Cells = (field: ImportField) => string | undefined

interface Head {
  columns: ReadonlyMap<ImportField, number>
  withTax: ReadonlySet<ImportField>
}

interface Line {
  rowNumber: number
  record: readonly string[]
  cell: Cells
  withTax: Head['withTax']
}

/** Says of each row of a file what it would do, and what is wrong with it. */
export function analyzeProductImport(
  text: string,
  { products, categories, taxRate }: ImportingStore,
  monthFirst?: boolean,
): ProductImportAnalysis {
  const [header = [], ...records] = parseCsvText(text)
  if (records.length === 0) return unreadable(emptyFile)
  const first = headIn(header)
  if (!first.columns.has('name')) {
    return unreadable('عمود «الاسم» مفقود — حمّل القالب واملأه ثم أعد المحاولة')
  }
  const lines = linesBelow(
    first,
    records.map((record) => unpacked(record, header.length)),
  )
  const cells = lines.map(({ cell }) => cell)
  const numbers = cells.flatMap((cell) => numberFields.map((field) => cell(field) ?? ''))
  const separator = separatorOf(text)
  // Where commas part the cells they don't part decimals too, but for a number or two that somebody typed.
  const decimalCommas = separator !== ',' && writesDecimalCommas(numbers)

  const found = findProducts(
    cells.map((cell) => ({ name: cell('name') ?? '', barcode: codeIn(cell) || null })),
    products,
  )
  const days = cells.map((cell) => figureIn(cell, 'expiry_date') ?? '')
  const ownDays = found.map(({ product }) => product?.expiry_date?.slice(0, 10))
  const dayOrder = openDayOrder(days, ownDays, monthFirst)
  const rules: ReadingRules = {
    decimalCommas,
    monthFirst: dayOrder?.monthFirst ?? writesMonthFirst(days),
    taxRate,
  }

  const seen = new Set<string>()
  const known = new Set(categories.map(normalizeArabicHeader))
  const newCategories = new Set<string>()
  const rows = lines.flatMap((line, index) => {
    const row = readRow(line, found[index] ?? {}, rules)
    if (isExample(row)) return []
    const holdsRows = line.record.some((text) => hasRecords(text, separator, header.length))
    if (holdsRows) row.errors.push('علامة " في هذا الصف لم تُغلق، فابتلعت الصفوف التي بعده')
    return row
  })
  if (rows.length === 0) return unreadable(emptyFile)
  for (const row of rows) {
    const { barcode } = row.fields
    if (barcode && seen.has(barcode)) row.errors.push('الباركود مكرّر في الملف')
    else if (barcode) seen.add(barcode)
    if (row.category && !known.has(normalizeArabicHeader(row.category))) newCategories.add(row.category)
    if (row.errors.length > 0) row.action = 'error'
  }
  const count = (wanted: ProductImportRow['action']) => rows.filter(({ action }) => action === wanted).length
  const [createCount, updateCount] = [count('create'), count('update')]
  return {
    rows,
    createCount,
    updateCount,
    errorCount: count('error'),
    validCount: createCount + updateCount,
    newCategories: [...newCategories],
    dayOrder,
    hadTax: lines.some(({ withTax }) => withTax.size > 0),
  }
}

/**
 * Arabic computers part cells by semicolons: their spreadsheets keep a line of ours in one cell, and put quotes round it
 * where it has some.
 */
function unpacked(record: string[], width: number): string[] {
  const [line = '', ...others] = record
  const [inner = [], ...below] = width > 1 && others.length === 0 ? parseCsvText(line) : []
  return inner.length === width && below.length === 0 ? inner : record
}

function headIn(record: readonly string[]): Head {
  const columns = mapImportHeaders(record)
  return { columns, withTax: pricesWithTax(record, columns) }
}

/** Reports repeat their head on each page, and a second table in the file may have its columns in another order. */
function linesBelow(first: Head, records: readonly string[][]): Line[] {
  let latest = first
  return records.flatMap((record, index) => {
    const other = record.some((text) => /\p{Nd}/u.test(text)) ? undefined : headIn(record)
    if (other?.columns.has('name') && other.columns.size > 1) {
      latest = other
      return []
    }
    const { columns, withTax } = latest
    return { rowNumber: index + 2, record, cell: cellsOf(record, columns), withTax }
  })
}

const cellsOf =
  (record: readonly string[], columns: Head['columns']): Cells =>
  (field) => {
    const column = columns.get(field)
    if (column === undefined) return undefined
    const written = plainCsvCell((record[column] ?? '').trim())
    return /^[-\u2013\u2014\u2212]$/.test(written) ? '' : written
  }

/** Left in the template as it came. A spreadsheet may have written its barcode and its date in another way. */
const isExample = ({ fields, stock }: ProductImportRow): boolean =>
  fields.name === exampleProduct.name &&
  fields.cost_price === exampleProduct.cost &&
  fields.sell_price === exampleProduct.sell &&
  stock === exampleProduct.stock

/** Some programs write the inches of a screen as they are: 55" then opens a quotation that runs into the next rows. */
const hasRecords = (cell: string, separator: string, width: number): boolean =>
  width > 1 &&
  cell
    .split(/[\r\n]+/)
    .slice(1)
    .some((line) => line.split(separator).length >= width)

/**
 * Nothing where a day like 12/31 says in which order the file writes them all and none like 31/12 says otherwise, or where
 * none can be read in two ways. What the products had so far is the best guess.
 */
function openDayOrder(
  days: readonly string[],
  ownDays: readonly (string | undefined)[],
  wanted: boolean | undefined,
): DayOrder | undefined {
  const both = days.map((day) => [parseImportDate(day), parseImportDate(day, true)] as const)
  const isOnly = (order: 0 | 1) => both.some((day) => day[order] !== null && day[1 - order] === null)
  if (isOnly(0) !== isOnly(1)) return undefined
  const place = both.findIndex(([one, other]) => one !== other)
  const [dayFirst, monthFirst] = both[place] ?? []
  if (!dayFirst || !monthFirst) return undefined
  const asBefore = (order: 0 | 1) => both.filter((day, index) => day[order] === ownDays[index]).length
  return {
    written: days[place] ?? '',
    monthFirst: wanted ?? asBefore(1) > asBefore(0),
    first: [
      { day: dayFirst, monthFirst: false },
      { day: monthFirst, monthFirst: true },
    ],
  }
}

/** The text of a code, a number or a day, round which Arabic programs write marks of the direction. */
const figureIn = (cell: Cells, field: ImportField) => cell(field)?.replace(directionMarks, '')

const codeIn = (cell: Cells) => {
  const written = figureIn(cell, 'barcode')
  return (
    written && cleanCode(written).replace(codeAsNumber, (_whole, code: string) => code.replace(/\D/g, ''))
  )
}

/** `6281000123456.00` and `6,281,000,123,456`: so it stands where somebody had the column shown as numbers to see it whole. */
const codeAsNumber = /^(\d{1,3}(?:[,٬]\d{3})+|\d+)(?:[.,٫]0+)?$/

interface ReadingRules {
  decimalCommas: boolean
  monthFirst: boolean
  taxRate: ImportingStore['taxRate']
}

function readRow(
  { cell, rowNumber, withTax }: Line,
  { product, warning, error }: FoundProduct,
  { decimalCommas, monthFirst, taxRate }: ReadingRules,
): ProductImportRow {
  const text = (field: ImportField) => (cell(field) === undefined ? undefined : cell(field) || null)
  // An empty cell says nothing, so that an update keeps what the product has. What is no number stays wrong: never 0.
  const number = (field: ImportField) => {
    const written = figureIn(cell, field)
    return written ? (parseImportNumber(written, decimalCommas) ?? Number.NaN) : undefined
  }
  const price = (field: ImportField) => {
    const written = number(field)
    const tax = withTax.has(field) ? taxRate(product?.tax_rate_id ?? null) : 0
    return written && tax ? round4(written / (1 + tax / 100)) : written
  }

  const name = cell('name') ?? ''
  const code = codeIn(cell)
  // Who has the codes in the first column writes it there.
  const isSum = isTotal(code || name)
  const expiry = figureIn(cell, 'expiry_date')
  const expiryDate = expiry ? parseImportDate(expiry, monthFirst) : null
  const size = figureIn(cell, 'size')
  const isSizeSpoilt = Boolean(size && (parseImportDate(size, monthFirst) || becameDay(size)))
  // 7.50 has become 7.5, and 012 has become 12.
  const figure = parseImportNumber(size ?? '')
  const isOwnSize = figure !== null && figure === parseImportNumber(product?.size ?? '')
  const season = cell('season')
  const brand = cell('brand')
  const fields = withoutGaps({
    name,
    // A product keeps the zeros that a spreadsheet has dropped.
    barcode: code === undefined ? undefined : product?.barcode || code || null,
    cost_price: price('cost_price'),
    sell_price: price('sell_price'),
    wholesale_price: cell('wholesale_price') === undefined ? undefined : (price('wholesale_price') ?? null),
    min_stock: number('min_stock'),
    unit: cell('unit') || undefined,
    expiry_date: expiry === undefined || (expiry && !expiryDate) ? undefined : expiryDate,
    scientific_name: text('scientific_name'),
    warranty_months: number('warranty_months'),
    color: text('color'),
    size: isSizeSpoilt || isOwnSize ? undefined : text('size'),
    description: text('description'),
    attrs:
      season || brand ? withoutGaps({ season: season || undefined, brand: brand || undefined }) : undefined,
  })
  const stock = number('stock_qty') ?? null
  const errors = [importedFields.safeParse(fields), importedStock.safeParse(stock)].flatMap(
    (read) => read.error?.issues.map(({ message }) => message) ?? [],
  )
  // A spreadsheet that takes a code for a figure cuts its last digits off for good.
  if (/^\d(?:[.,٫]\d+)?E\+\d+$/i.test(code ?? '')) {
    errors.push('قصّ Excel الباركود — اجعل عموده نصاً ثم أعد كتابته')
  }
  if (code && becameDay(code) && code !== product?.barcode) {
    errors.push('حوّل Excel الباركود إلى تاريخ — اجعل عموده نصاً ثم أعد كتابته')
  }
  if (error) errors.push(error)
  const warnings = [
    expiry && !expiryDate && 'تاريخ الانتهاء غير مقروء',
    isSizeSpoilt && 'حوّل Excel المقاس إلى تاريخ، فلم يُؤخذ',
    warning,
  ]
  return {
    id: product?.id ?? newId(),
    rowNumber,
    action: isSum ? 'total' : product ? 'update' : 'create',
    fields,
    category: isSum ? undefined : text('category'),
    stock,
    stockNow: product && !product.is_service ? product.stock_qty : null,
    errors: isSum ? [] : errors,
    warnings: isSum ? [] : warnings.flatMap((each) => each || []),
  }
}

/** Without the keys that have no value: a row writes only what it names. */
const withoutGaps = <Fields extends object>(fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields
