import type { PrintSaleOptions, ReceiptContext, ReceiptModel } from './receipt-model.ts'
import { normalizePaperSize, normalizeReceiptLanguage } from './receipt-settings.ts'

export async function loadReceiptContext(
  _receipt: ReceiptModel,
  { settings, currency, businessName, templateOptions, provisional = false }: PrintSaleOptions,
): Promise<ReceiptContext> {
  return {
    businessName,
    taxNumber: settings.tax_number ?? '',
    crNumber: null,
    companyAddress: null,
    businessPhone: null,
    headerText: null,
    footerText: null,
    paperSize: normalizePaperSize(settings.paper_size),
    logoUrl: null,
    template: 'classic',
    zatcaQrData: null,
    zatcaPhase2: false,
    countryCode: 'SA',
    showTafqeet: false,
    showBalance: false,
    currency,
    provisional,
    templateOptions,
    lang: normalizeReceiptLanguage(settings.receipt_lang),
    sections: [],
  }
}
