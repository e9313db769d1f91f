/*
 * Makes the model of the printed receipt from a checkout that has been sold. The figures come from
 * the payment as it was confirmed, the number and the table from the server's outcome, and date,
 * notes and meta from saleOfCheckout, so that paper and stored sale agree. Only the signed-in
 * session is read from shared state.
 */
import { useAppStore } from '#src/core/app-store.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { sessionDisplayName } from '#src/core/session.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { lineDiscount, lineNet } from '#src/domain/cart/totals.ts'
import type { TaxRate } from '#src/domain/catalogue/records.ts'
import { saleTime, soldLineMeta } from '#src/domain/sales/sale-payload.ts'
import type { ReceiptItem, ReceiptModel } from '#src/print/receipt-model.ts'
import { saleOfCheckout } from './sale-of-checkout.ts'
import type { SoldCheckout } from './sell-cart.ts'

/**
 * Item discounts are added back to the subtotal and counted in the discount: with 90 left after 10
 * off the lines and 5 off the invoice, the paper says 100 less 15. Of 115 due, 100 paid puts 15 on
 * account, and 200 paid puts nothing there but gives 85 change.
 */
export function receiptOfCheckout(sold: SoldCheckout, taxRates: readonly TaxRate[]): ReceiptModel {
  const { figures, customer, form, rules, outcome } = sold
  const { totals, due, paid } = figures
  const { session } = useAppStore.getState()
  const { saleDate, notes, dueDate, meta } = saleOfCheckout(sold)
  // A line without a rate, or with one that isn't in the list, gets null as its code.
  const codes = new Map(taxRates.map((rate) => [rate.id, rate.zatca_code]))
  return {
    invoiceNumber: outcome.invoiceNumber,
    createdAt: saleTime(saleDate, sold.now).toISOString(),
    customerId: customer?.id ?? null,
    customerName: customer?.name ?? null,
    customerVat: customer?.vat_number ?? null,
    // Somebody else may have signed in before the paper comes.
    cashierName: session?.user.id === sold.userId ? sessionDisplayName(session) : null,
    subtotal: totals.subtotal + totals.itemDiscount,
    discount: totals.itemDiscount + totals.effectiveInvoiceDiscount,
    tax: totals.tax.totalTax,
    total: totals.total,
    paid,
    changeAmount: roundMoney(paid - due, rules.decimals),
    paymentMethod: form.method,
    notes: notes ?? null,
    dueDate: dueDate ?? null,
    extraFee: figures.fee,
    extraFeeLabel: form.feeLabel,
    prevBalance: customer?.balance ?? null,
    onAccount: roundMoney(Math.max(0, due - paid) + figures.advance, rules.decimals),
    meta: { ...meta, ...(outcome.tableName && { table_name: outcome.tableName }) },
    items: totals.tax.items.map((line) => receiptItem(line, codes.get(line.taxRateId ?? '') ?? null)),
  }
}

/**
 * Serials and batches are copied, so the receipt shares no list with the cart line.
 */
const receiptItem = (line: CartLine, zatcaCode: string | null): ReceiptItem => ({
  name: line.productName,
  quantity: line.quantity,
  unitPrice: line.unitPrice,
  discount: lineDiscount(line),
  total: lineNet(line),
  unitName: line.unitName,
  serials: [...line.serials],
  taxRate: line.taxRate,
  taxAmount: line.taxAmount,
  zatcaCode,
  batches: line.batchPicks.map(({ batchNumber, expiryDate, qty }) => ({ batchNumber, expiryDate, qty })),
  meta: soldLineMeta(line) ?? {},
})
