import { z } from 'zod'
import { parseImportNumber, writesDecimalCommas } from '#src/core/import-numbers.ts'
import { newId } from '#src/core/new-id.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { type ImportedFields, importedFields, importedStock } from '#src/domain/catalogue/imported-product.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import { plainCsvCell } from '#src/ui/csv.ts'
import { parseCsvText, separatorOf } from '#src/ui/read-csv.ts'
import { type ImportField, mapImportHeaders, normalizeArabicHeader } from './import-headers.ts'
import { exampleProduct } from './product-columns.ts'

/** What one row of a file would do. */
export interface ProductImportRow {
  /** Of the product that it changes or makes. Made here, so that the row can be sent again and makes no second one. */
  id: string
  /** The head of the file is row 1. */
  rowNumber: number
  action: 'create' | 'update' | 'error'
  /** Only what the file says. The category is still a name. */
  fields: Omit<ImportedFields, 'category_id'>
  /** Undefined where the file has no such column. */
  category?: string | null
  /** Null where the file says nothing: then the stock stays. */
  stock: number | null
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
  /** Why nothing of the file can be read. */
  fatalError?: string
}

const emptyFile = 'الملف فارغ أو لا يحتوي بيانات تحت العناوين'

const unreadable = (fatalError: string): ProductImportAnalysis => ({
  rows: [],
  createCount: 0,
  updateCount: 0,
  errorCount: 0,
  validCount: 0,
  newCategories: [],
  fatalError,
})

/** `2027/12/31` or `31-12-2027`, with anything behind it, as `YYYY-MM-DD`; null for what is no day. */
export function parseImportDate(text: string): string | null {
  const plain = normalizeDigits(text.trim())
  const [, year, month = '', day = ''] = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})/.exec(plain) ?? []
  const [, dayFirst = '', monthSecond = '', yearLast] = /^(\d{1,2})[-/](\d{1,2})[-/](\d{4})/.exec(plain) ?? []
  const parts = year ? [year, month, day] : [yearLast ?? '', monthSecond, dayFirst]
  return z.iso.date().safeParse(parts.map((part) => part.padStart(2, '0')).join('-')).data ?? null
}

const numberFields = [
  'cost_price',
  'sell_price',
  'wholesale_price',
  'stock_qty',
  'min_stock',
  'warranty_months',
] as const

/** The store's products, as a file can name them. */
export interface KnownProducts {
  idByBarcode: ReadonlyMap<string, string>
  /** Of those that have no barcode: an exported file that comes back must not double them. */
  idByName: ReadonlyMap<string, string>
}

/** Says of each row of a file what it would do, and what is wrong with it. */
export function analyzeProductImport(
  text: string,
  products: KnownProducts,
  categories: readonly string[],
): ProductImportAnalysis {
  const [header = [], ...records] = parseCsvText(text)
  if (records.length === 0) return unreadable(emptyFile)
  const columns = mapImportHeaders(header)
  if (!columns.has('name')) return unreadable('عمود «الاسم» مفقود — حمّل القالب واملأه ثم أعد المحاولة')

  const numbers = numberFields.flatMap((field) => {
    const column = columns.get(field)
    return column === undefined ? [] : records.map((record) => record[column] ?? '')
  })
  const separator = separatorOf(text)
  // Where commas part the cells they don't part decimals too, but for a number or two that somebody typed.
  const decimalCommas = separator !== ',' && writesDecimalCommas(numbers)

  const seen = new Set<string>()
  const known = new Set(categories.map(normalizeArabicHeader))
  const newCategories = new Set<string>()
  const rows = records.flatMap((record, index) => {
    const row = readRow(record, index + 2, columns, decimalCommas)
    if (isExample(row)) return []
    const holdsRows = record.some((cell) => hasRecords(cell, separator, header.length))
    if (holdsRows) row.errors.push('علامة " في هذا الصف لم تُغلق، فابتلعت الصفوف التي بعده')
    return row
  })
  if (rows.length === 0) return unreadable(emptyFile)
  findProducts(rows, products)
  for (const row of rows) {
    const { barcode } = row.fields
    if (barcode && seen.has(barcode)) row.errors.push('الباركود مكرّر في الملف')
    else if (barcode) seen.add(barcode)
    if (row.category && !known.has(normalizeArabicHeader(row.category))) newCategories.add(row.category)
    if (row.errors.length > 0) row.action = 'error'
  }
  const count = (wanted: ProductImportRow['action']) => rows.filter(({ action }) => action === wanted).length
  const errorCount = count('error')
  return {
    rows,
    createCount: count('create'),
    updateCount: count('update'),
    errorCount,
    validCount: rows.length - errorCount,
    newCategories: [...newCategories],
  }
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

/** Turns the rows that name a product of the store into its updates. */
function findProducts(rows: readonly ProductImportRow[], { idByBarcode, idByName }: KnownProducts): void {
  const unclaimed = new Map(idByName)
  const hasCode = ({ fields }: ProductImportRow) => Number(Boolean(fields.barcode))
  // Who exports the catalogue to fill in barcodes brings products back under their names alone. A row that still has none
  // has the better claim.
  for (const row of rows.toSorted((one, other) => hasCode(one) - hasCode(other))) {
    const { barcode, name } = row.fields
    const own = barcode ? idByBarcode.get(barcode) : undefined
    const id = own ?? unclaimed.get(name)
    if (!id) continue
    row.id = id
    row.action = 'update'
    if (own) continue
    unclaimed.delete(name)
    if (barcode) row.warnings.push('باركود جديد للمنتج الموجود بهذا الاسم')
  }
}

function readRow(
  record: readonly string[],
  rowNumber: number,
  columns: ReadonlyMap<ImportField, number>,
  decimalCommas: boolean,
): ProductImportRow {
  /** Undefined where the file has no such column. */
  const cell = (field: ImportField) => {
    const column = columns.get(field)
    return column === undefined ? undefined : plainCsvCell((record[column] ?? '').trim())
  }
  const text = (field: ImportField) => (columns.has(field) ? cell(field) || null : undefined)
  // An empty cell says nothing, so that an update keeps what the product has. What is no number stays wrong: never 0.
  const number = (field: ImportField) => {
    const written = cell(field)
    return written ? (parseImportNumber(written, decimalCommas) ?? Number.NaN) : undefined
  }

  const barcode = text('barcode')
  const expiry = text('expiry_date')
  const expiryDate = expiry && parseImportDate(expiry)
  const season = cell('season')
  const brand = cell('brand')
  const fields = withoutGaps({
    name: cell('name') ?? '',
    barcode: barcode && cleanCode(barcode),
    cost_price: number('cost_price'),
    sell_price: number('sell_price'),
    wholesale_price: columns.has('wholesale_price') ? (number('wholesale_price') ?? null) : undefined,
    min_stock: number('min_stock'),
    unit: cell('unit') || undefined,
    expiry_date: expiry && !expiryDate ? undefined : expiryDate,
    scientific_name: text('scientific_name'),
    warranty_months: number('warranty_months'),
    color: text('color'),
    size: text('size'),
    description: text('description'),
    attrs:
      season || brand ? withoutGaps({ season: season || undefined, brand: brand || undefined }) : undefined,
  })
  const stock = number('stock_qty') ?? null
  const errors = [importedFields.safeParse(fields), importedStock.safeParse(stock)].flatMap(
    ({ error }) => error?.issues.map(({ message }) => message) ?? [],
  )
  // A spreadsheet that takes a code for a figure cuts its last digits off for good.
  if (/^\d[.,]\d+E\+\d+$/i.test(fields.barcode ?? '')) {
    errors.push('قصّ Excel الباركود — اجعل عموده نصاً ثم أعد كتابته')
  }
  return {
    id: newId(),
    rowNumber,
    action: 'create',
    fields,
    category: text('category'),
    stock,
    errors,
    warnings: expiry && !expiryDate ? ['تاريخ الانتهاء غير مقروء'] : [],
  }
}

/** Without the keys that have no value: a row writes only what it names. */
const withoutGaps = <Fields extends object>(fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields
