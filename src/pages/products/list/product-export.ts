/*
 * Turns products into plain tables for saving, in two forms. One takes its columns from the
 * import's definitions, so that the saved file can be read back; the other is a fixed report with
 * formatted money and a total of the stock value.
 */
import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import type { ProductFeatures } from '#src/domain/catalogue/product-features.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { type ExportTable, exportCsv } from '#src/ui/csv.ts'
import { productExportColumns } from '../import/product-columns.ts'

type FileFeatures = ProductFeatures & { variantColors: boolean }

/** Saves products as a file that can be changed in a spreadsheet and imported again. */
export function exportProductsCsv(products: readonly ProductRecord[], features: FileFeatures): void {
  exportCsv(productsFile(products, features))
}

/**
 * Headers, cells and code positions all derive from the same column list, which keeps them aligned
 * whatever the features switch on.
 */
export function productsFile(products: readonly ProductRecord[], features: FileFeatures): ExportTable {
  const columns = productExportColumns(features)
  // Code columns are given by position counted from 0: if only the second column is a code, the
  // list is [1]. flatMap drops the empty arrays of the others.
  return {
    title: 'المنتجات',
    fileBaseName: 'products',
    columns: columns.map(({ header }) => header),
    rows: products.map((product) => columns.map(({ cell }) => cell(product))),
    codeColumns: columns.flatMap(({ isCode }, place) => (isCode ? place : [])),
  }
}

/** The shown products as they are saved and printed. */
export function productsReportTable(
  products: readonly ProductRecord[],
  range: DateRange,
  money: MoneyFormatter,
): ExportTable {
  // Stock at cost: 3 pieces at 10 and 2 at 5 make 40. No products give 0. The footer has six cells
  // to match the six columns, with this sum under the quantity.
  const value = products.reduce((sum, { cost_price, stock_qty }) => sum + cost_price * stock_qty, 0)
  return {
    title: 'تقرير المنتجات',
    fileBaseName: 'products_report',
    subtitle: dateRangeLabel(range),
    columns: ['الاسم', 'الباركود', 'القسم', 'سعر البيع', 'سعر التكلفة', 'الكمية'],
    rows: products.map((product) => [
      product.name,
      product.barcode || '—',
      product.category_name || '—',
      money.format(product.sell_price),
      money.format(product.cost_price),
      formatQtyCompact(product.stock_qty),
    ]),
    footerTotals: ['', '', '', '', 'قيمة المخزون', money.format(value)],
  }
}
