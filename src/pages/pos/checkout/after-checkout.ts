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
import { printSale } from '#src/print/print-sale.ts'
import { toast } from '#src/ui/toast.tsx'
import { receiptOfCheckout } from './receipt-of-checkout.ts'
import { notifyHighDebt, notifyLowStockAfterSale } from './sale-notices.ts'
import type { SoldCheckout } from './submit-checkout.ts'

type ReceiptSources = {
  taxRates: readonly TaxRate[]
  /** Undefined while nobody knows them yet, as in the first sale of a day. */
  receiptOptions: ReceiptOptions | null | undefined
}

/** Milliseconds that a receipt waits for the words of its template. */
const templatePatience = 2000

/** Notices, signature and receipt. Nobody waits for any of it: the next customer is being served. */
export function afterCheckout(api: ApiClient, sold: SoldCheckout, sources: ReceiptSources): void {
  const { customer, figures, form, outcome } = sold
  whenIdle(() => {
    void signAndPrint(api, sold, sources).catch(toast.error)
    notifyHighDebt({ paymentMethod: form.method, customer, due: figures.due })
    void notifyLowStockAfterSale(api, figures.totals.tax.items, outcome)
  })
}

/** The signature first, since its code stands on the receipt. */
async function signAndPrint(
  api: ApiClient,
  sold: SoldCheckout,
  { taxRates, receiptOptions }: ReceiptSources,
): Promise<void> {
  const { pending, reconciliationPending, saleId } = sold.outcome
  const isFinal = !pending && !reconciliationPending && saleId !== ''
  const [signed, templateOptions] = await Promise.all([
    isFinal ? zatcaService.signSafe(api, 'sale', saleId) : null,
    receiptOptions === undefined
      ? answerWithin(templatePatience, receiptTemplateDefaults.defaultOptions(api), null)
      : receiptOptions,
  ])
  if (!useDevicePrefs.getState().autoPrint) return
  const { settings, currency } = useAppStore.getState()
  await printSale(receiptOfCheckout(sold, taxRates), {
    settings,
    currency,
    businessName: getBusinessName(settings),
    templateOptions,
    signedQr: signed?.qr ?? null,
    provisional: pending,
  })
}
