import { answerWithin } from '#src/core/answer-within.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { getBusinessName } from '#src/core/brand/business-name.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { whenIdle } from '#src/core/when-idle.ts'
import type { TaxRate } from '#src/domain/catalogue/records.ts'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import type { ReceiptOptions } from '#src/domain/sales/receipt-options.ts'
import { receiptTemplateDefaults } from '#src/domain/sales/receipt-template.ts'
import { renewListsOf } from '#src/domain/sales/renew-lists.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import { printSale } from '#src/print/print-sale.ts'
import { readSaleReceipt } from '#src/print/reprint-sale.ts'
import { toast } from '#src/ui/toast.tsx'
import { receiptOfCheckout } from './receipt-of-checkout.ts'
import { notifyHighDebt, notifyLowStockAfterSale } from './sale-notices.ts'
import type { SoldCheckout } from './sell-cart.ts'
import { type Paper, unprintedReceipts } from './unprinted-receipts.ts'

type ReceiptSources = {
  taxRates: readonly TaxRate[]
  /** Undefined while nobody knows them yet, as in the first sale of a day. */
  receiptOptions: ReceiptOptions | null | undefined
}

/** Milliseconds that a receipt waits for the words of its template. */
const templatePatience = 2000

/** Notices, signature and receipt. Nobody waits for any of it: the next customer is being served. */
export function afterCheckout(
  api: ApiClient,
  sold: SoldCheckout,
  { taxRates, receiptOptions }: ReceiptSources,
): void {
  const { customer, figures, form, outcome, source, userId } = sold
  const { pending, reconciliationPending, saleId } = outcome
  const isSigned = !pending && !reconciliationPending && saleId !== ''
  const paper = { saleId, userId, pending, isSigned, receipt: receiptOfCheckout(sold, taxRates) }
  const isPrinted = useDevicePrefs.getState().autoPrint
  if (isPrinted) unprintedReceipts.keep(paper)
  whenIdle(() => {
    if (source && !pending) void renewListsOf(source.id)
    // Without paper the sale is signed all the same.
    const done = isPrinted ? printPaper(api, paper, receiptOptions) : signatureOf(api, paper)
    void done.then(
      () => unprintedReceipts.printed(saleId),
      (failure) => {
        toast.error(failure)
        if (isPrinted) unprintedReceipts.failed(paper)
      },
    )
    notifyHighDebt({ paymentMethod: form.method, customer, due: figures.due + figures.advance })
    void notifyLowStockAfterSale(api, figures.totals.tax.items, outcome)
  })
}

const signatureOf = async (api: ApiClient, { isSigned, saleId }: Paper) =>
  isSigned ? zatcaService.signSafe(api, 'sale', saleId) : null

/** The signature first, since its code stands on the receipt. */
export async function printPaper(
  api: ApiClient,
  paper: Paper,
  receiptOptions?: ReceiptSources['receiptOptions'],
): Promise<void> {
  const [signed, templateOptions] = await Promise.all([
    signatureOf(api, paper),
    receiptOptions === undefined
      ? answerWithin(templatePatience, receiptTemplateDefaults.defaultOptions(api), null)
      : receiptOptions,
  ])
  const { settings, currency } = useAppStore.getState()
  await printSale(paper.receipt, {
    settings,
    currency,
    businessName: getBusinessName(settings),
    templateOptions,
    signedQr: signed?.qr ?? null,
    provisional: paper.pending,
  })
}

/** The receipt of a sale whose own page was gone before it was answered. */
export async function printSoldReceipt(api: ApiClient, saleId: string): Promise<void> {
  const sale = await salesApi.byId(api, saleId)
  if (!sale) throw new Error('الفاتورة غير موجودة')
  const { receipt } = await readSaleReceipt(api, sale)
  await printPaper(api, {
    saleId,
    userId: null,
    pending: false,
    isSigned: sale.status === 'completed',
    receipt,
  })
}
