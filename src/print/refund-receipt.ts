import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { currentCountry } from '#src/core/current-country.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { refundsApi } from '#src/domain/sales/refunds.ts'
import type { PostedRefund, RefundItemRow, SaleItemRow, SaleListRow } from '#src/domain/sales/sale-records.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import { toast } from '#src/ui/toast.tsx'
import { recordPrintedDrawer } from './drawer-log.ts'
import { printSale } from './print-sale.ts'
import type { PrintSaleOptions, ReceiptModel } from './receipt-model.ts'
import { readZatcaCodes, reprintSale, useSalePrintOptions } from './reprint-sale.ts'
import { serialsOf } from './sale-receipt.ts'

/** A refund as the customer's credit note: what had been paid for the goods, and the invoice that it changes. */
function refundToReceipt(
  refund: PostedRefund,
  items: readonly RefundItemRow[],
  sale: Pick<SaleListRow, 'invoice_number' | 'customer_id' | 'customer_name' | 'customer_vat'>,
  sold: readonly SaleItemRow[],
  zatcaCodes: ReadonlyMap<string, string | null>,
): ReceiptModel {
  const { decimals } = useAppStore.getState().currency
  const lines = items.map((item) => {
    const line = sold.find(({ id }) => id === item.sale_item_id)
    const net = item.total - item.tax_amount
    return {
      name: item.product_name,
      quantity: item.quantity,
      unitPrice: item.unit_price,
      discount: Math.max(0, roundMoney(item.quantity * item.unit_price - net, decimals)),
      total: net,
      unitName: line?.unit_name ?? null,
      serials: serialsOf(item),
      taxRate: line?.tax_rate,
      taxAmount: item.tax_amount,
      zatcaCode: zatcaCodes.get(line?.tax_rate_id ?? '') ?? null,
      batches: [],
      meta: {},
    }
  })
  const discount = lines.reduce((sum, line) => sum + line.discount, 0)
  const cash = roundMoney(refund.total - refund.credit_party_amount - refund.debt_amount, decimals)
  return {
    docKind: 'credit_note',
    originalInvoiceNumber: sale.invoice_number,
    invoiceNumber: refund.refund_number ?? '',
    createdAt: refund.created_at,
    customerId: sale.customer_id ?? null,
    customerName: sale.customer_name,
    customerVat: sale.customer_vat,
    subtotal: refund.total - refund.tax + discount,
    discount,
    tax: refund.tax,
    total: refund.total,
    // What came off a debt was never in anybody's hand.
    paymentMethod: cash > 0 ? 'cash' : 'credit',
    paid: cash > 0 ? cash : refund.total,
    changeAmount: 0,
    notes: refund.reason ?? null,
    dueDate: null,
    extraFee: 0,
    extraFeeLabel: null,
    prevBalance: null,
    meta: {},
    items: lines,
  }
}

/** A posted refund with all that its credit note says, and the code that the tax authority's register has for it. */
export async function readCreditNote(
  api: ApiClient,
  refund: PostedRefund,
): Promise<{ note: ReceiptModel; signedQr: string | null }> {
  const sale = await salesApi.byId(api, refund.sale_id)
  if (!sale) throw new Error('تعذّر تحميل المرتجع')
  const [items, sold, zatcaCodes, signedQr] = await Promise.all([
    refundsApi.items(api, refund.id),
    salesApi.items(api, sale.id),
    readZatcaCodes(api),
    signedCode(api, refund),
  ])
  return { note: refundToReceipt(refund, items, sale, sold, zatcaCodes), signedQr }
}

/** Prints a refund's credit note, and after it the receipt of what was taken instead. */
export async function printRefund(
  api: ApiClient,
  refundId: string,
  options: PrintSaleOptions,
): Promise<void> {
  const refund = await refundsApi.byId(api, refundId)
  if (!refund) throw new Error('تعذّر تحميل المرتجع')
  const { note, signedQr } = await readCreditNote(api, refund)
  void recordPrintedDrawer(api, `طباعة مرتجع ${refund.refund_number ?? ''}`, refund.sale_id)
  // What the extensions say belongs to sales.
  await printSale(note, { ...options, signedQr, sections: [] })
  const taken = refund.exchange_sale_id ? await salesApi.byId(api, refund.exchange_sale_id) : null
  if (!taken) return
  await zatcaService.signSafe(api, 'sale', taken.id)
  await reprintSale(api, taken, options)
}

/** Refund and exchange may have been posted a moment ago: their documents are signed before they are printed. */
async function signedCode(
  api: ApiClient,
  { id, refund_number: number }: PostedRefund,
): Promise<string | null> {
  if (!currentCountry().isSaudi || !number) return null
  await zatcaService.signSafe(api, 'refund', id)
  return salesApi.zatcaQr(api, number)
}

/** What a finished refund does: the lists are read again, and paper comes out where sales print by themselves. */
export function useAfterRefund(refresh: () => void): (done: { refundId: string }) => void {
  const api = useApi()
  const options = useSalePrintOptions()
  return ({ refundId }) => {
    refresh()
    if (useDevicePrefs.getState().autoPrint) void printRefund(api, refundId, options).catch(toast.error)
  }
}
