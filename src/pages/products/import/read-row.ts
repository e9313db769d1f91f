import { parseImportNumber } from '#src/core/import-numbers.ts'
import { currencyTable } from '#src/core/money.ts'
import { newId } from '#src/core/new-id.ts'
import { round4, roundMoney } from '#src/core/rounding.ts'
import { directionMarks } from '#src/core/telephone.ts'
import { type ImportedFields, importedFields, importedStock } from '#src/domain/catalogue/imported-product.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import type { KnownProduct } from '#src/domain/catalogue/products.ts'
import { attrText, fullVariantName, variantBaseName } from '#src/domain/catalogue/variants.ts'
import { readDateCell } from '#src/ui/read-date.ts'
import { becameDay } from './became-day.ts'
import { type FoundProduct, isSameSize, seenName } from './find-products.ts'
import { type ImportField, isTotal } from './import-headers.ts'
import { isCopyOf } from './lost-letters.ts'

const priceFields = ['cost_price', 'sell_price', 'wholesale_price'] as const
export type PriceField = (typeof priceFields)[number]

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
  /** The product as it is now. */
  known: KnownProduct | null
  errors: string[]
  warnings: string[]
}

/** The text of a field in one row; undefined where the file has no such column. */
export type Cells = (field: ImportField) => string | undefined

export interface Line {
  rowNumber: number
  record: readonly string[]
  cell: Cells
  /** The fields whose prices have the tax in them. */
  withTax: ReadonlySet<ImportField>
}

export const numberFields = [...priceFields, 'stock_qty', 'min_stock', 'warranty_months'] as const

export interface ReadingRules {
  decimalCommas: boolean
  monthFirst: boolean
  /** In percent, by the product's own tax template. */
  taxRate: (taxRateId: string | null) => number
  /** The store's categories, for a file that has lost letters. */
  lostFrom: readonly string[] | null
}

/** What a row means for the product that it names, or for a new one. */
export function readRow(
  { cell, record, rowNumber, withTax }: Line,
  { product, warning, error }: FoundProduct,
  { decimalCommas, monthFirst, taxRate, lostFrom }: ReadingRules,
): ProductImportRow {
  /** Undefined also for what is stored, where the file has only lost letters of it. */
  const written = (field: ImportField, stored: string | null | undefined) => {
    const text = cell(field)
    return lostFrom && text && isCopyOf(text, stored) ? undefined : text
  }
  const text = (field: 'scientific_name' | 'color' | 'size' | 'description') => {
    const found = written(field, product?.[field])
    return found === undefined ? undefined : found || null
  }
  // An empty cell says nothing, so that an update keeps what the product has. What is no number stays wrong: never 0.
  let isFigureLost = false
  const number = (field: (typeof numberFields)[number]) => {
    const figure = figureIn(cell, field)
    if (!figure) return undefined
    if (!lostFrom || !figure.includes('?')) return parseImportNumber(figure, decimalCommas) ?? Number.NaN
    // Saudi computers write ٫ before decimals, which such a file lacks too.
    isFigureLost ||= parseImportNumber(figure.replace('?', '.')) !== product?.[field]
    return undefined
  }
  /** Undefined also for the price that the product has: somebody may raise it before this row is written. */
  const price = (field: PriceField) => {
    const typed = number(field)
    const now = product?.[field]
    const tax = 1 + (withTax.has(field) ? taxRate(product?.tax_rate_id ?? null) : 0) / 100
    if (typed === undefined || (now != null && isSamePrice(typed, now * tax))) return undefined
    return tax > 1 ? round4(typed / tax) : typed
  }

  const hasLeftWholesale = cell('wholesale_price') === '' && product?.wholesale_price !== null
  const code = codeIn(cell)
  // Who has the codes or the lines' numbers in the first column writes it there.
  const isSum = isTotal(code || cell('name') || (record.find((each) => each.trim()) ?? ''))
  const expiry = figureIn(cell, 'expiry_date')
  const expiryDate = expiry ? parseImportDate(expiry, monthFirst) : null
  const size = sizeIn(cell)
  const isSizeSpoilt = size === null
  const isOwnSize = Boolean(
    product?.size && isSameSize(lostFrom ? size?.replace('?', '.') : size, product.size),
  )
  const wholeName = nameOf(
    cell('name') ?? '',
    { color: text('color'), size: isSizeSpoilt || isOwnSize ? undefined : text('size') },
    product,
  )
  const isOwnName =
    product &&
    (seenName(wholeName) === seenName(product.name) || (lostFrom && isCopyOf(wholeName, product.name)))
  const name = isOwnName ? product.name : wholeName
  const category = categoryMeant(written('category', product?.category_name), lostFrom ?? [])
  const attr = (key: 'season' | 'brand') => written(key, product && attrText(product.attrs, key)) || undefined
  const [season, brand] = [attr('season'), attr('brand')]
  const fields = withoutGaps({
    name,
    // A product keeps the zeros that a spreadsheet has dropped.
    barcode: code === undefined ? undefined : product?.barcode || code || null,
    cost_price: price('cost_price'),
    sell_price: price('sell_price'),
    wholesale_price: hasLeftWholesale ? null : price('wholesale_price'),
    min_stock: number('min_stock'),
    unit: written('unit', product?.unit) || undefined,
    expiry_date: expiry === undefined || (expiry && !expiryDate) ? undefined : expiryDate,
    scientific_name: text('scientific_name'),
    warranty_months: number('warranty_months'),
    color: text('color'),
    size: isSizeSpoilt || isOwnSize ? undefined : text('size'),
    description: text('description'),
    attrs: season || brand ? withoutGaps({ season, brand }) : undefined,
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
  const told = [name === product?.name ? '' : name, code, category, fields.color, fields.size]
  if (isFigureLost || (lostFrom && told.some((text) => text?.includes('?')))) {
    errors.push('ضاعت حروف من هذا الصف وصارت «?» — احفظ الملف بصيغة CSV UTF-8')
  } else if (error) errors.push(error)
  // A new product's name says which size it is.
  if (isSizeSpoilt && !product) {
    errors.push('حوّل Excel المقاس إلى تاريخ — اجعل عموده نصاً ثم أعد كتابته')
  }
  const isAlone = cell('sell_price') === '' && record.filter((each) => each.trim()).length === 1
  const warnings = [
    expiry && !expiryDate && 'تاريخ الانتهاء غير مقروء',
    isAlone && !product && 'ليس في الصف غير الاسم — إن كان عنواناً فاحذفه من الملف',
    isSizeSpoilt && product && 'حوّل Excel المقاس إلى تاريخ، فلم يُؤخذ',
    warning,
  ]
  return {
    id: product?.id ?? newId(),
    rowNumber,
    action: isSum ? 'total' : product ? 'update' : 'create',
    fields,
    category: isSum || category === undefined ? undefined : category || null,
    stock,
    stockNow: product && !product.is_service ? product.stock_qty : null,
    known: product ?? null,
    errors: isSum ? [] : errors,
    warnings: isSum ? [] : warnings.flatMap((each) => each || []),
  }
}

/** Null where a spreadsheet has made a day of it. */
export const sizeIn = (cell: Cells): string | null | undefined => {
  const size = figureIn(cell, 'size')
  return size && (parseImportDate(size) || parseImportDate(size, true) || becameDay(size)) ? null : size
}

/** A spreadsheet shows prices with two decimals, and saves what it shows: 2.17 is still 2.1739. */
function isSamePrice(written: number, now: number): boolean {
  const decimals = Math.min(4, Math.max(2, String(written).split('.')[1]?.length ?? 0))
  return roundMoney(now, decimals) === roundMoney(written, decimals)
}

/**
 * New products are named as the product form names them. A known one keeps its name where the file only leaves out, or has
 * beside it, what the name says of colour and size.
 */
function nameOf(
  written: string,
  variant: { color: string | null | undefined; size: string | null | undefined },
  product: KnownProduct | undefined,
): string {
  const { color = product?.color ?? null, size = product?.size ?? null } = variant
  const whole = written && fullVariantName({ name: written, color, size })
  if (!product) return whole
  const isNamedByVariant = variantBaseName(product) !== product.name.trim()
  return written !== product.name.trim() && isNamedByVariant ? whole : written
}

/** The only one of these whose letters the file may have lost. */
function categoryMeant(written: string | undefined, categories: readonly string[]): string | undefined {
  const [meant, another] = categories.filter((name) => written && isCopyOf(written, name))
  return meant && !another ? meant : written
}

/** The text of a code, a number or a day, round which Arabic programs write marks of the direction, and currencies. */
export function figureIn(cell: Cells, field: ImportField): string | undefined {
  const text = cell(field)?.replace(directionMarks, '')
  return priceFields.some((price) => price === field) ? text?.trim().replace(currency, '') : text
}

// untranslated: as spreadsheets write them beside a price
const currencies = currencyTable
  .flatMap(({ code, symbol, nameAr }) => [nameAr, symbol, code])
  .concat('ر.س', '\uFDFC', 'SR', 'ريال', 'درهم', 'دينار', 'جنيه')
  .map((sign) => sign.replace(/[.$]/g, '\\$&'))
  .join('|')
const currency = new RegExp(
  `^(?:${currencies})\\.?\\s*(?=[\\d٠-٩-])|(?<=[\\d٠-٩])\\s*(?:${currencies})\\.?$`,
  'i',
)

export const codeIn = (cell: Cells) => {
  const written = figureIn(cell, 'barcode')
  return (
    written && cleanCode(written).replace(codeAsNumber, (_whole, code: string) => code.replace(/\D/g, ''))
  )
}

/** `6281000123456.00` and `6,281,000,123,456`: so it stands where somebody had the column shown as numbers to see it whole. */
const codeAsNumber = /^(\d{1,3}(?:[,٬]\d{3})+|\d+)(?:[.,٫]0+)?$/

/**
 * `2027/12/31` or `31-12-2027`, with anything behind it, as `YYYY-MM-DD`; null for what is no day. Saudi computers may
 * write the years of the Hijra, in which nothing expires.
 */
export function parseImportDate(text: string, monthFirst = false): string | null {
  const day = readDateCell(text, monthFirst)
  return day && day > '1900' ? day : null
}

/** Without the keys that have no value: a row writes only what it names. */
const withoutGaps = <Fields extends object>(fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields
