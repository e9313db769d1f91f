import { z } from 'zod'
import { largestAmount } from '#src/core/numbers.ts'

/*
 * A product as a file brings it. Only the columns that the file has are named, so that an update leaves the others alone.
 * Page and server read the same rules, and each refusal is the reason that stands beside the row.
 */

const amount = (problem: string, negative = problem) =>
  z.number(problem).min(0, negative).max(largestAmount, problem)
const text = z.string().nullable()

export const importedFields = z.object({
  name: z.string('الاسم مطلوب').trim().min(1, 'الاسم مطلوب'),
  barcode: text.optional(),
  category_id: z.guid('القسم غير موجود').nullable().optional(),
  cost_price: amount('سعر الشراء غير صالح').optional(),
  sell_price: amount('سعر البيع غير صالح', 'سعر البيع سالب').optional(),
  wholesale_price: amount('سعر الجملة غير صالح').nullable().optional(),
  min_stock: amount('الحد الأدنى غير صالح').optional(),
  unit: z.string().min(1).optional(),
  expiry_date: z.iso.date('تاريخ الانتهاء غير مقروء').nullable().optional(),
  scientific_name: text.optional(),
  warranty_months: amount('الضمان غير صالح').optional(),
  color: text.optional(),
  size: text.optional(),
  description: text.optional(),
  /** Added to those that the product has. */
  attrs: z.object({ season: z.string().optional(), brand: z.string().optional() }).optional(),
})
export type ImportedFields = z.output<typeof importedFields>
export const importedChanges = importedFields.partial()

export const importedStock = amount('الكمية غير صالحة').nullish()

export interface ImportedRow {
  /** Made once per row of the file, so that the same row again creates nothing; of an update the product's own. */
  id: string
  action: 'create' | 'update'
  /** All of a new product; of a known one what changes. */
  fields: Partial<ImportedFields>
  /** Missing where the file says nothing: then the stock stays. */
  stock_qty?: number | null
}

/** An update sets the stock to the file's quantity, or adds it. */
export type ImportStockMode = 'set' | 'add'

export interface ImportRefusal {
  id: string
  reason: string
}
