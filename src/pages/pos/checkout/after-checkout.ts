import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { getBusinessName } from '#src/core/brand/business-name.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { whenIdle } from '#src/core/when-idle.ts'
import type { TaxRate } from '#src/domain/catalogue/records.ts'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import type { ReceiptOptions } from '#src/domain/sales/receipt-options.ts'
import { printSale } from '#src/print/print-sale.ts'
import { toast } from '#src/ui/toast.tsx'
import { receiptOfCheckout } from './receipt-of-checkout.ts'
import { notifyHighDebt, notifyLowStockAfterSale } from './sale-notices.ts'
import type { SoldCheckout } from './submit-checkout.ts'

type ReceiptSources = { taxRates: readonly TaxRate[]; receiptOptions: ReceiptOptions | null }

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
  const signed = isFinal ? await zatcaService.signSafe(api, 'sale', saleId) : null
  if (!useDevicePrefs.getState().autoPrint) return
  const { settings, currency } = useAppStore.getState()
  await printSale(receiptOfCheckout(sold, taxRates), {
    settings,
    currency,
    businessName: getBusinessName(settings),
    templateOptions: receiptOptions,
    signedQr: signed?.qr ?? null,
    provisional: pending,
  })
}
