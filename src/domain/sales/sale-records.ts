import { z } from 'zod'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'

const meta = z.record(z.string(), z.unknown()).nullish()
/** A column that may also come as null. */
const amount = z
  .number()
  .nullish()
  .transform((value) => value ?? 0)

export const saleRow = z.object({
  id: z.string(),
  invoice_number: z.string(),
  customer_id: optionalText,
  user_id: optionalText,
  shift_id: optionalText,
  branch_id: optionalText,
  subtotal: amount,
  /** Of the whole invoice; the subtotal is already without the discounts of the lines. */
  discount: amount,
  line_discount: amount,
  tax: amount,
  total: amount,
  paid: amount,
  change_amount: amount,
  payment_method: textOr('cash'),
  /** `completed`, `pending` (a transfer that nobody has found yet), `held` or `voided`. */
  status: textOr('completed'),
  notes: optionalText,
  payment_details: z.unknown().optional(),
  due_date: optionalText,
  sale_channel: optionalText,
  extra_fee: amount,
  prev_balance: z.number().nullish(),
  coupon_code: optionalText,
  /** The provisional number of a sale that was made without a connection. */
  offline_ref: optionalText,
  created_at: z.string(),
  meta,
  credit_party_id: optionalText,
  customers: z
    .object({ name: optionalText, phone: optionalText, vat_number: optionalText })
    .nullable()
    .default(null),
})
export type SaleRow = z.output<typeof saleRow>

export type SaleListRow = SaleRow & {
  customer_name: string | null
  customer_phone: string | null
  customer_vat: string | null
  user_name: string | null
}

/** The fields of a sale's line that refunds need. */
export const saleItemLight = z.object({
  id: z.string(),
  sale_id: z.string(),
  /** Empty once the product has been deleted; its name stays. */
  product_id: textOr(''),
  product_name: z.string(),
  quantity: amount,
  unit_price: amount,
  cost_price: amount,
  discount: amount,
  total: amount,
  unit_name: optionalText,
  free_qty: amount,
  serials_json: z.unknown().optional(),
  tax_rate_id: optionalText,
  tax_rate: amount,
  tax_amount: amount,
})
export type SaleItemLight = z.output<typeof saleItemLight>

export const saleItemRow = saleItemLight.extend({ meta })
export type SaleItemRow = z.output<typeof saleItemRow>

export const saleItemBatch = z
  .object({
    sale_item_id: z.string(),
    qty: amount,
    product_batches: z
      .object({ batch_number: optionalText, expiry_date: optionalText })
      .nullable()
      .default(null),
  })
  .transform(({ sale_item_id, qty, product_batches }) => ({
    saleItemId: sale_item_id,
    qty,
    batchNumber: product_batches?.batch_number ?? '',
    expiryDate: product_batches?.expiry_date ?? null,
  }))
export type SaleItemBatch = z.output<typeof saleItemBatch>

export const saleLookupRow = z.object({
  id: z.string(),
  invoice_number: z.string(),
  status: z.string().nullish(),
  payment_method: z.string().nullish(),
  total: amount,
  created_at: z.string(),
  customer_id: optionalText,
  user_id: optionalText,
  notes: optionalText,
  tax: amount,
})
export type SaleLookupRow = z.output<typeof saleLookupRow>

export const refundRow = z.object({
  id: z.string(),
  refund_number: optionalText,
  sale_id: z.string(),
  user_id: optionalText,
  total: amount,
  reason: optionalText,
  branch_id: optionalText,
  created_at: z.string(),
  sales: z.object({ invoice_number: optionalText }).nullable().default(null),
})
export type RefundRow = z.output<typeof refundRow>

/** A refund with what its paper says. */
export const postedRefund = refundRow.extend({
  tax: amount,
  /** The parts of the total that were not paid out: the other party's, and what came off the customer's debt. */
  credit_party_amount: amount,
  debt_amount: amount,
  exchange_sale_id: optionalText,
})
export type PostedRefund = z.output<typeof postedRefund>

export const refundItemRow = z.object({
  id: z.string(),
  refund_id: z.string(),
  product_id: textOr(''),
  product_name: z.string(),
  quantity: numberOrZero,
  unit_price: numberOrZero,
  /** With tax. */
  total: numberOrZero,
  tax_amount: numberOrZero,
  /** The line that it was sold on. */
  sale_item_id: optionalText,
  serials_json: z.unknown().optional(),
})
export type RefundItemRow = z.output<typeof refundItemRow>

/** What the tax authority's register says of a document, as the server sends it. */
export type ZatcaDocumentRef = {
  id: string
  icv: number | null
  doc_type?: string | null
  status: string | null
  subtype: string | null
  uuid: string | null
  signed_xml: string | null
  /** Why it was refused. */
  errors?: readonly { message: string }[]
}
