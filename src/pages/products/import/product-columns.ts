// untranslated file: the import finds the columns by these words
import type { ProductFeatures } from '#src/domain/catalogue/product-features.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { attrText } from '#src/domain/catalogue/variants.ts'

export type ProductFileColumn = {
  header: string
  cell: (product: ProductRecord) => string
  /** Spreadsheets would take it for a number or a day. */
  isCode?: true
  /** What the template shows in this column. */
  example: string
}

/** The row that shows how the template is filled in. */
export const exampleProduct = { name: 'مثال: بسكويت شاي', cost: 3, sell: 5, stock: 100 }

const text = (value: string | number | null) => String(value ?? '')

/** The columns of product files, as they are written and read again. */
export function productExportColumns(
  features: ProductFeatures & { variantColors: boolean },
): ProductFileColumn[] {
  const { wholesale, expiry, variants, variantColors, scientificName, warranty } = features
  const columns: (ProductFileColumn | false)[] = [
    { header: 'الاسم', cell: ({ name }) => name, isCode: true, example: exampleProduct.name },
    {
      header: 'الباركود',
      cell: ({ barcode }) => text(barcode),
      isCode: true,
      example: '6281000123456',
    },
    { header: 'القسم', cell: ({ category_name }) => text(category_name), example: 'أغذية' },
    { header: 'سعر الشراء', cell: ({ cost_price }) => text(cost_price), example: text(exampleProduct.cost) },
    { header: 'سعر البيع', cell: ({ sell_price }) => text(sell_price), example: text(exampleProduct.sell) },
    wholesale && {
      header: 'سعر الجملة',
      cell: ({ wholesale_price }) => text(wholesale_price),
      example: '4',
    },
    { header: 'الكمية', cell: ({ stock_qty }) => text(stock_qty), example: text(exampleProduct.stock) },
    { header: 'الحد الأدنى', cell: ({ min_stock }) => text(min_stock), example: '10' },
    { header: 'الوحدة', cell: ({ unit }) => unit, example: 'قطعة' },
    expiry && {
      header: 'تاريخ الانتهاء',
      cell: ({ expiry_date }) => text(expiry_date).slice(0, 10),
      example: '2027-12-31',
    },
    variants &&
      variantColors && { header: 'اللون', cell: ({ color }) => text(color), isCode: true, example: 'أحمر' },
    variants && {
      header: variantColors ? 'المقاس' : 'الحجم',
      cell: ({ size }) => text(size),
      isCode: true,
      example: variantColors ? 'L' : 'وسط',
    },
    variants && {
      header: 'الموسم',
      cell: ({ attrs }) => attrText(attrs, 'season'),
      isCode: true,
      example: 'شتاء 2026',
    },
    variants && {
      header: 'الماركة',
      cell: ({ attrs }) => attrText(attrs, 'brand'),
      isCode: true,
      example: '',
    },
    scientificName && {
      header: 'الاسم العلمي',
      cell: ({ scientific_name }) => text(scientific_name),
      example: '',
    },
    warranty && { header: 'الضمان', cell: ({ warranty_months }) => text(warranty_months), example: '0' },
    { header: 'الوصف', cell: ({ description }) => text(description), example: 'اختياري' },
  ]
  return columns.filter((column) => column !== false)
}

/** The file that people fill in: the star marks what no product can be without. */
export function buildProductTemplate(features: Parameters<typeof productExportColumns>[0]) {
  const columns = productExportColumns(features)
  return {
    columns: columns.map(({ header }, index) => (index === 0 ? `${header}*` : header)),
    rows: [columns.map(({ example }) => example)],
  }
}
