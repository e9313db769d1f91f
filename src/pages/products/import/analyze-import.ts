import { writesDecimalCommas } from '#src/core/import-numbers.ts'
import type { KnownProduct } from '#src/domain/catalogue/products.ts'
import { plainCsvCell } from '#src/ui/csv.ts'
import { parseCsvText, separatorOf } from '#src/ui/read-csv.ts'
import { writesMonthFirst } from '#src/ui/read-date.ts'
import { findProducts } from './find-products.ts'
import { type ImportField, mapImportHeaders, normalizeArabicHeader, pricesWithTax } from './import-headers.ts'
import { exampleProduct } from './product-columns.ts'
import {
  type Cells,
  codeIn,
  figureIn,
  type Line,
  numberFields,
  type ProductImportRow,
  parseImportDate,
  type ReadingRules,
  readRow,
  sizeIn,
} from './read-row.ts'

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

/** What the store has, and what it knows about prices. */
export interface ImportingStore {
  products: readonly KnownProduct[]
  categories: readonly string[]
  taxRate: ReadingRules['taxRate']
}

interface Head {
  columns: ReadonlyMap<ImportField, number>
  withTax: ReadonlySet<ImportField>
}

export interface FileReading {
  /** How days that can be read in two ways are meant. */
  monthFirst?: boolean
  /** The file was saved in a code page that lacks letters: `?` stands for them. */
  isLossy?: boolean
}

/** Says of each row of a file what it would do, and what is wrong with it. */
export function analyzeProductImport(
  text: string,
  { products, categories, taxRate }: ImportingStore,
  { monthFirst, isLossy = false }: FileReading = {},
): ProductImportAnalysis {
  const { list, above } = fromItsHead(text)
  const [header = [], ...records] = parseCsvText(list)
  if (records.length === 0) return unreadable(emptyFile)
  if (!headIn(header).columns.has('name')) {
    return unreadable('عمود «الاسم» مفقود — حمّل القالب واملأه ثم أعد المحاولة')
  }
  const lines = linesBelow(
    header,
    records.map((record) => unpacked(record, header.length)),
    above,
  )
  const cells = lines.map(({ cell }) => cell)
  const numbers = cells.flatMap((cell) => numberFields.map((field) => figureIn(cell, field) ?? ''))
  const separator = separatorOf(list)
  // Where commas part the cells they don't part decimals too, but for a number or two that somebody typed.
  const decimalCommas = separator !== ',' && writesDecimalCommas(numbers)

  const found = findProducts(
    cells.map((cell) => ({
      name: cell('name') ?? '',
      barcode: codeIn(cell) || null,
      color: cell('color') || null,
      size: sizeIn(cell) || null,
    })),
    products,
    isLossy,
  )
  const days = cells.map((cell) => figureIn(cell, 'expiry_date') ?? '')
  const ownDays = found.map(({ product }) => product?.expiry_date?.slice(0, 10))
  const dayOrder = openDayOrder(days, ownDays, monthFirst)
  const rules: ReadingRules = {
    decimalCommas,
    monthFirst: dayOrder?.monthFirst ?? writesMonthFirst(days),
    taxRate,
    lostFrom: isLossy ? categories : null,
  }

  const seen = new Set<string>()
  const known = new Set(categories.map(normalizeArabicHeader))
  const newCategories = new Set<string>()
  const rows = lines.flatMap((line, index) => {
    const row = readRow(line, found[index] ?? {}, rules)
    if (isExample(row, line)) return []
    const holdsRows = line.record.some((text) => hasRecords(text, separator, header.length))
    if (holdsRows) row.errors.push('علامة " في هذا الصف لم تُغلق، فابتلعت الصفوف التي بعده')
    return row
  })
  if (rows.length === 0) return unreadable(emptyFile)
  for (const row of rows) {
    const { barcode, name } = row.fields
    // Nothing would tell two of one name apart that have no code.
    const twin = barcode ? 'الباركود مكرّر في الملف' : 'الاسم مكرّر في الملف بلا باركود'
    const own = `${twin} ${barcode || name}`
    const isSound = row.action !== 'total' && row.errors.length === 0
    if (barcode || isSound) {
      if (seen.has(own)) row.errors.push(twin)
      else seen.add(own)
    }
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
 * Programs write the shop's name and the day above a list. Its head is the first line that names its columns; a title may
 * be one of their names.
 */
function fromItsHead(text: string): { list: string; above: number } {
  const lines = text.split(/(?<=\n|\r(?!\n))/)
  const recordOf = (line = '') => parseCsvText(line)[0] ?? []
  const isHead = (line?: string) => headIn(recordOf(line)).columns.has('name')
  const isTitle = (line: string) => recordOf(line).filter((cell) => cell.trim()).length === 1
  const place = lines.findIndex((line, index) => isHead(line) && !(isTitle(line) && isHead(lines[index + 1])))
  const above = Math.max(place, 0)
  return { list: lines.slice(above).join(''), above }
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

/**
 * Reports repeat their head on each page, and a second table in the file may have its columns in another order. Where cells
 * of a head are merged, as «الأسعار» over «شراء» and «بيع», it has two lines.
 */
function linesBelow(header: readonly string[], records: readonly string[][], above: number): Line[] {
  let latest = headIn(header)
  const nameColumn = latest.columns.get('name') ?? 0
  return records.flatMap((record, index) => {
    const other = record.some((text) => /\p{Nd}/u.test(text)) ? undefined : headIn(record)
    const isNamed = other?.columns.has('name') && other.columns.size > 1
    if (index === 0 && (isNamed || (other?.columns.size && !record[nameColumn]?.trim()))) {
      latest = headIn(mergedHead(header, record))
      return []
    }
    if (other && isNamed) {
      latest = other
      return []
    }
    const { columns, withTax } = latest
    return { rowNumber: above + index + 2, record, cell: cellsOf(record, columns), withTax }
  })
}

/** What stands over several columns may say that the tax is in them. */
function mergedHead(upper: readonly string[], lower: readonly string[]): string[] {
  let over = ''
  return upper.map((text, column) => {
    over = text.replace(/[()]/g, ' ').trim() || over
    const under = lower[column]?.trim()
    return under ? `${under} (${over})` : text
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
const isExample = ({ fields, stock }: ProductImportRow, { cell }: Line): boolean =>
  cell('name') === exampleProduct.name &&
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
