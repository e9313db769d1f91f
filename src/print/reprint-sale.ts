import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import { currentCountry } from '#src/core/current-country.ts'
import { posTaxRatesApi } from '#src/domain/catalogue/pos-catalogue.ts'
import { useDefaultReceiptOptions } from '#src/domain/sales/receipt-template.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import type { SalesRegisterRow } from '#src/domain/sales/sales-register.tsx'
import { toast } from '#src/ui/toast.tsx'
import { recordPrintedDrawer } from './drawer-log.ts'
import { downloadSaleEscpos, printSale } from './print-sale.ts'
import type { PrintSaleOptions, ReceiptModel } from './receipt-model.ts'
import { saleToReceipt } from './sale-receipt.ts'

/** What every reprint says of the store. */
export function useSalePrintOptions(): PrintSaleOptions {
  const settings = useAppStore((state) => state.settings)
  const currency = useAppStore((state) => state.currency)
  const businessName = useBusinessName()
  const templateOptions = useDefaultReceiptOptions().data ?? null
  return { settings, currency, businessName, templateOptions }
}

/** Prints the receipt of a past sale again, or saves what a thermal printer would get. */
export async function reprintSale(
  api: ApiClient,
  sale: SalesRegisterRow,
  baseOptions: PrintSaleOptions,
  mode: 'print' | 'escpos' = 'print',
): Promise<void> {
  const { receipt, signedQr } = sale.offline_pending
    ? { receipt: saleToReceipt(sale, sale.offline_pending.items), signedQr: null }
    : await readSaleReceipt(api, sale)
  const options = { ...baseOptions, signedQr, provisional: sale.offline_pending !== undefined }
  // A file opens the drawer only once somebody prints it.
  void recordPrintedDrawer(api, `إعادة طباعة ${sale.invoice_number ?? ''}`, sale.id)
  await (mode === 'escpos' ? downloadSaleEscpos(receipt, options) : printSale(receipt, options))
}

/** A posted sale with all that its receipt says, and the code that the tax authority's register has for it. */
export async function readSaleReceipt(
  api: ApiClient,
  sale: SalesRegisterRow,
): Promise<{ receipt: ReceiptModel; signedQr: string | null }> {
  const [items, signedQr] = await Promise.all([
    salesApi.items(api, sale.id),
    currentCountry().isSaudi ? salesApi.zatcaQr(api, sale.invoice_number) : null,
  ])
  const [zatcaCodes, batches] = await Promise.all([
    readZatcaCodes(api),
    salesApi.itemBatches(
      api,
      items.map((item) => item.id),
    ),
  ])
  return { receipt: saleToReceipt(sale, items, { zatcaCodes, batches }), signedQr }
}

/** The tax authority's category by the id of the rate. Without any a paper still says what was paid. */
export async function readZatcaCodes(api: ApiClient): Promise<Map<string, string | null>> {
  const rates = await posTaxRatesApi.all(api).catch(() => [])
  return new Map(rates.map((rate) => [rate.id, rate.zatca_code ?? null]))
}

/** The same for a button: says how it went, and never fails. */
export async function reprintSaleWithNotice(...args: Parameters<typeof reprintSale>): Promise<void> {
  try {
    await reprintSale(...args)
    if (args[3] === 'escpos') toast.success('تم تنزيل ملف الطباعة ESC/POS')
  } catch {
    toast.error('حدث خطأ أثناء الطباعة')
  }
}
