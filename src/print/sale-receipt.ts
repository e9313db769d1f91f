/*
 * Builds the receipt model from a sale's row and its items without asking the server. Callers
 * fetch tax categories and batches first and pass them in; a sale without them still gives a full
 * receipt, with null categories and empty batch lists. Amounts are copied or added up, with no
 * rounding here.
 */
import type { SaleItemBatch, SaleItemRow } from '#src/domain/sales/sale-records.ts'
import type { SalesRegisterRow } from '#src/domain/sales/sales-register.tsx'
import type { ReceiptModel } from './receipt-model.ts'

export interface SoldLineDetails {
  /** The tax authority's category by the id of the rate. */
  zatcaCodes?: ReadonlyMap<string, string | null>
  /**
   * Matched to a line by saleItemId; one line may have drawn from several.
   */
  batches?: readonly SaleItemBatch[]
}

/** A past sale as its receipt. */
export function saleToReceipt(
  sale: SalesRegisterRow,
  items: readonly SaleItemRow[],
  { zatcaCodes, batches = [] }: SoldLineDetails = {},
): ReceiptModel {
  const feeLabel = sale.meta?.extra_fee_label
  // Another party's share is that party's debt; what the customer has paid in advance stood on their own account.
  const details = sale.payment_details as { party_id?: unknown; credit?: unknown } | null | undefined
  // With a total of 100, 50 paid and 30 owed by another party, onAccount comes to 20. If that
  // party is the customer, the share is 0 and onAccount is 50. A credit that isn't a number counts
  // as 0.
  const partyShare =
    details?.party_id && details.party_id !== sale.customer_id ? Number(details.credit) || 0 : 0
  // The first paper named them among the invoice's discounts.
  const lineDiscounts = items.reduce((sum, item) => sum + item.discount, 0)
  // Line discounts go onto both subtotal and discount, so their difference stays: 29 and 0 become
  // 30 and 1.
  return {
    invoiceNumber: sale.invoice_number,
    createdAt: sale.created_at,
    customerId: sale.customer_id ?? null,
    customerName: sale.customer_name,
    customerVat: sale.customer_vat,
    cashierName: sale.user_name,
    subtotal: sale.subtotal + lineDiscounts,
    discount: sale.discount + lineDiscounts,
    tax: sale.tax,
    total: sale.total,
    paid: sale.paid,
    changeAmount: sale.change_amount,
    paymentMethod: sale.payment_method,
    notes: sale.notes ?? null,
    dueDate: sale.due_date ?? null,
    extraFee: sale.extra_fee,
    extraFeeLabel: typeof feeLabel === 'string' ? feeLabel : null,
    prevBalance: sale.prev_balance ?? null,
    onAccount: Math.max(0, sale.total - partyShare - sale.paid),
    meta: sale.meta ?? {},
    items: items.map((item) => ({
      name: item.product_name,
      quantity: item.quantity,
      unitPrice: item.unit_price,
      discount: item.discount,
      total: item.total,
      unitName: item.unit_name ?? null,
      serials: serialsOf(item),
      taxRate: item.tax_rate,
      taxAmount: item.tax_amount,
      zatcaCode: (item.tax_rate_id && zatcaCodes?.get(item.tax_rate_id)) || null,
      batches: batches
        .filter((batch) => batch.saleItemId === item.id)
        .map(({ batchNumber, expiryDate, qty }) => ({ batchNumber, expiryDate, qty })),
      meta: item.meta ?? {},
    })),
  }
}

/**
 * Anything but an array gives no serials, and numbers in it become text.
 */
export const serialsOf = ({ serials_json: serials }: { serials_json?: unknown }): string[] =>
  Array.isArray(serials) ? serials.map(String) : []
