import { newId } from '#src/core/new-id.ts'
import { parseNumber, parseQuantity } from '#src/core/numbers.ts'
import type { ProductInput } from '#src/domain/catalogue/products.ts'
import { quickProductInput } from '#src/domain/catalogue/quick-product.ts'

/** A product as it is typed into the table. */
export interface BulkEntryRow {
  /** Of the product that it becomes, so that a repeat after a lost answer makes no second one. */
  id: string
  name: string
  sell: string
  cost: string
  stock: string
  barcode: string
}

export const newBulkEntryRows = (count: number): BulkEntryRow[] =>
  Array.from({ length: count }, () => ({ id: newId(), name: '', sell: '', cost: '', stock: '', barcode: '' }))

/** A cost or a quantity alone says nothing. */
export const isFilled = ({ name, sell, barcode }: BulkEntryRow): boolean =>
  [name, sell, barcode].some((text) => text.trim() !== '')

/** An empty quantity means that nothing lies on the shelf yet. */
export const hasStock = ({ stock }: BulkEntryRow): boolean => (parseQuantity(stock) ?? 0) > 0

/** A code that was scanned into the wrong cell is no figure. */
const isBad = (text: string, read = parseNumber) => !((read(text) ?? -1) >= 0)

/** What is wrong with the first wrong row, by its number in the table. */
export function bulkEntryProblem(rows: readonly BulkEntryRow[], isService: boolean): string | null {
  if (!rows.some(isFilled)) return 'أدخل بيانات صنف واحد على الأقل'
  for (const [index, row] of rows.entries()) {
    if (!isFilled(row)) continue
    const number = index + 1
    const name = row.name.trim()
    if (name === '') return `الصف #${number}: اسم الصنف مطلوب`
    if (isBad(row.sell)) return `الصف #${number} («${name}»): أدخل سعر بيع صحيح`
    if (row.cost.trim() !== '' && isBad(row.cost)) return `الصف #${number} («${name}»): سعر التكلفة غير صحيح`
    if (!isService && row.stock.trim() !== '' && isBad(row.stock, parseQuantity))
      return `الصف #${number} («${name}»): الكمية غير صحيحة`
  }
  return null
}

/** The first barcode that two rows have. */
export function repeatedBarcode(codes: readonly string[]): string | undefined {
  return codes.find((code, index) => code !== '' && codes.indexOf(code) !== index)
}

export interface SharedFields {
  categoryId: string
  unit: string
  isService: boolean
  round: (amount: number) => number
}

export function bulkEntryProduct(row: BulkEntryRow, shared: SharedFields): ProductInput {
  const { id, name, sell, cost, stock, barcode } = row
  const { categoryId, isService, unit, round } = shared
  const quantity = stock.trim() || '0'
  const input = quickProductInput(
    { name, sellPrice: sell, cost, barcode, isService, quantity, categoryId },
    unit,
  )
  return { ...input, id, sell_price: round(input.sell_price), cost_price: round(input.cost_price) }
}
