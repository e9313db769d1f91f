/*
 * Defines how rows for batches, serial numbers, branches and branch stock are read. Batches and
 * serials each have a small base schema and a fuller record built on it. Where a row carries its
 * product nested under `products`, the final transform removes that object and puts the fields it
 * needs directly on the record.
 */
import { z } from 'zod'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { statusTable } from '#src/ui/status-table.ts'

/** A batch as the till reads it. Without an expiry date it never expires. */
export const productBatch = z.object({
  id: z.string(),
  product_id: z.string(),
  batch_number: textOr(''),
  expiry_date: optionalText,
  qty: numberOrZero,
  cost_price: numberOrZero,
})
export type ProductBatch = z.output<typeof productBatch>

/**
 * The nested product may be missing or null, so a row whose product is not there still parses.
 */
const productName = z.object({ name: optionalText }).nullable().default(null)

/**
 * Stricter than `productBatch` on one point: the batch number must be present instead of falling
 * back to empty text. The extension comes before the transform, because a transformed schema can
 * no longer be extended.
 */
export const batchRecord = productBatch
  .extend({
    batch_number: z.string(),
    purchase_order_id: optionalText,
    branch_id: optionalText,
    created_at: z.string(),
    products: productName,
  })
  .transform(({ products, ...batch }) => ({ ...batch, product_name: products?.name ?? null }))
export type BatchRecord = z.output<typeof batchRecord>

export const serialNumber = z.object({
  id: z.string(),
  product_id: z.string(),
  serial: z.string(),
  status: optionalText,
  warranty_until: optionalText,
})
export type SerialNumber = z.output<typeof serialNumber>

/**
 * A row that does not give its status counts as in stock here, whereas `serialNumber` leaves the
 * status open.
 */
export const serialRecord = serialNumber
  .extend({
    status: textOr('in_stock'),
    purchase_order_id: optionalText,
    sale_id: optionalText,
    refund_id: optionalText,
    branch_id: optionalText,
    notes: optionalText,
    created_at: z.string(),
    updated_at: optionalText,
    products: productName,
  })
  .transform(({ products, ...serial }) => ({ ...serial, product_name: products?.name ?? null }))
export type SerialRecord = z.output<typeof serialRecord>

/** Only what is in stock can be sold. */
export const serialStatuses = statusTable([
  { key: 'in_stock', label: 'في المخزون', tone: 'success' },
  { key: 'sold', label: 'مُباع' },
  { key: 'returned', label: 'مرتجع', english: 'Returned', tone: 'warning' },
  { key: 'defective', label: 'تالف', tone: 'danger' },
  { key: 'transferred', label: 'محوَّل', tone: 'primary' },
])

/**
 * Null, undefined and empty text share one wording for an unspecified status; other values go to
 * the table.
 */
export const serialStatusLabel = (status: string | null | undefined): string =>
  status ? serialStatuses.label(status) : 'غير محدد'

export const branch = z.object({
  id: z.string(),
  name: z.string(),
  code: optionalText,
  kind: textOr('branch'),
  is_main: z.boolean().default(false),
  is_active: z.boolean().default(true),
  address: optionalText,
  phone: optionalText,
  created_at: z.string(),
  updated_at: optionalText,
})
export type Branch = z.output<typeof branch>

/**
 * `kind` on a branch accepts other texts too, and for those a lookup here gives undefined.
 */
export const branchKindLabels: Readonly<Record<string, string>> = { branch: 'فرع', warehouse: 'مستودع' }

/**
 * Without a product, the name and unit become empty text and the barcode null; batch and serial
 * records use null for a missing name.
 */
export const branchStock = z
  .object({
    id: z.string(),
    product_id: z.string(),
    branch_id: z.string(),
    qty: numberOrZero,
    products: z
      .object({ name: optionalText, unit: optionalText, barcode: optionalText })
      .nullable()
      .default(null),
  })
  .transform(({ products, ...stock }) => ({
    ...stock,
    product_name: products?.name ?? '',
    unit: products?.unit ?? '',
    barcode: products?.barcode ?? null,
  }))
export type BranchStock = z.output<typeof branchStock>
