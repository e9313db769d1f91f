import type { ApiClient } from '#src/core/api-client.ts'
import { changedFields } from '#src/core/changed-fields.ts'
import { newId } from '#src/core/new-id.ts'
import { round4 } from '#src/core/rounding.ts'
import { categoriesApi } from '#src/domain/catalogue/categories.ts'
import type { ImportedRow, ImportStockMode } from '#src/domain/catalogue/imported-product.ts'
import { type ImportProgress, importProducts } from '#src/domain/catalogue/product-import.ts'
import type { ProductImportAnalysis } from './analyze-import.ts'
import { normalizeArabicHeader } from './import-headers.ts'
import type { PriceField, ProductImportRow } from './read-row.ts'

/** What becomes of the stock of known products; `keep` leaves it alone. */
export type StockChoice = ImportStockMode | 'keep'

/** Whether a row gives a known product another stock than it has. */
export function changesStock({ action, stock, stockNow }: ProductImportRow, choice: StockChoice): boolean {
  if (action !== 'update' || stock === null || stockNow === null || choice === 'keep') return false
  return round4(choice === 'set' ? stock - stockNow : stock) !== 0
}

/** Whether a row gives a known product another price than it has. */
export function changesPrice({ action, fields, known }: ProductImportRow, field: PriceField): boolean {
  return action === 'update' && known !== null && fields[field] !== undefined
}

/** What a row writes: of a known product only what it changes, since somebody may change the rest until then. */
function fieldsToWrite({ fields, category, known }: ProductImportRow, categoryId: string | null | undefined) {
  if (!known) return { ...fields, category_id: categoryId }
  const { attrs, ...changes } = changedFields(fields, known)
  const isOwnCategory =
    normalizeArabicHeader(category ?? '') === normalizeArabicHeader(known.category_name ?? '')
  return {
    ...changes,
    ...(attrs && { attrs: changedFields(attrs, known.attrs) }),
    ...(!isOwnCategory && { category_id: categoryId }),
  }
}

/** An import once it has begun. It is kept until it has ended, so that it can go on after the line broke. */
export interface StartedImport {
  runId: string
  rows: ImportedRow[]
  stockMode: ImportStockMode
  /** The names of those that it made. */
  categoriesCreated: string[]
}

export interface ProductImportResult {
  created: number
  updated: number
  /** The rows that were not written: those with errors, and those that the server refused. */
  failed: { rowNumber: number; name: string; reasons: readonly string[] }[]
  categoriesCreated: readonly string[]
}

/** Makes the categories that the store lacks and gives each row its own. */
export async function startImport(
  api: ApiClient,
  analysis: ProductImportAnalysis,
  stockChoice: StockChoice,
): Promise<StartedImport> {
  const ids = new Map<string, string>()
  const remember = (rows: readonly { id: string; name: string }[]) => {
    for (const { id, name } of rows) ids.set(normalizeArabicHeader(name), id)
  }
  remember(await categoriesApi.list(api))
  // Two ways of writing one name make one category, named as the file writes it first.
  const missing = new Map<string, string>()
  for (const name of analysis.newCategories) {
    const key = normalizeArabicHeader(name)
    if (!ids.has(key) && !missing.has(key)) missing.set(key, name)
  }
  const created = await categoriesApi.createMany(api, [...missing.values()])
  remember(created)

  const toRow = (row: ProductImportRow): ImportedRow[] => {
    const { id, action, category, stock } = row
    if (action === 'error' || action === 'total') return []
    const category_id = category ? (ids.get(normalizeArabicHeader(category)) ?? null) : category
    // Where the file has what the store had, what is sold until this row is written must not come back.
    const isKept = action === 'update' && !changesStock(row, stockChoice)
    return [{ id, action, fields: fieldsToWrite(row, category_id), stock_qty: isKept ? null : stock }]
  }
  return {
    runId: newId(),
    rows: analysis.rows.flatMap(toRow),
    stockMode: stockChoice === 'add' ? 'add' : 'set',
    categoriesCreated: created.map(({ name }) => name),
  }
}

/** Writes the rows from where `from` stands, as `importProducts` does, and tells the refused ones by their place in the file. */
export async function runProductImport(
  api: ApiClient,
  { rows }: ProductImportAnalysis,
  started: StartedImport,
  from: ImportProgress,
  report: (progress: ImportProgress) => void,
): Promise<ProductImportResult> {
  const { created, updated, failed } = await importProducts(api, started, from, report)
  const reasons = new Map(failed.map(({ id, reason }) => [id, reason]))
  return {
    created,
    updated,
    failed: rows.flatMap(({ id, rowNumber, fields: { name }, errors }) => {
      const refused = reasons.get(id)
      const all = refused === undefined ? errors : [refused]
      return all.length === 0 ? [] : { rowNumber, name, reasons: all }
    }),
    categoriesCreated: started.categoriesCreated,
  }
}
