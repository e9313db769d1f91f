import { useAppStore } from '#src/core/app-store.ts'
import { encodeZatcaTlv, isPhase2Qr } from '#src/domain/einvoice/qr-content.ts'
import { collectReceiptContributions } from '#src/extensions/receipts.ts'
import { storeLogo } from '#src/ui/printed-store.ts'
import type { PrintSaleOptions, ReceiptContext, ReceiptModel } from './receipt-model.ts'
import { normalizePaperSize, normalizeReceiptLanguage } from './receipt-settings.ts'
import { isSaudiCountry } from './receipt-texts.ts'

/** The store's side of a receipt, with what the extensions add to it. */
export async function loadReceiptContext(
  receipt: ReceiptModel,
  options: PrintSaleOptions,
): Promise<ReceiptContext> {
  // A receipt without their lines is better than none.
  const sections = options.sections ?? (await collectReceiptContributions(receipt).catch(() => []))
  return buildReceiptContext(receipt, { ...options, sections })
}

export function buildReceiptContext(receipt: ReceiptModel, options: PrintSaleOptions): ReceiptContext {
  const { settings, businessName } = options
  const { tenant } = useAppStore.getState()
  const setting = (key: string) => settings[key]?.trim() || null
  const countryCode = (setting('country') ?? (tenant?.country.trim() || 'SD')).toUpperCase()
  const taxNumber = settings.tax_number || settings.vat_number || ''
  const zatcaQrData = isSaudiCountry(countryCode)
    ? options.signedQr ||
      encodeZatcaTlv({
        sellerName: businessName,
        vatNumber: taxNumber,
        timestamp: new Date(receipt.createdAt),
        total: receipt.total,
        vatAmount: receipt.tax,
      })
    : null
  return {
    businessName,
    taxNumber,
    crNumber: setting('cr_number'),
    companyAddress: setting('company_address') ?? setting('business_address'),
    businessPhone: setting('business_phone'),
    headerText: setting('receipt_header'),
    footerText: setting('receipt_footer'),
    paperSize: normalizePaperSize(settings.paper_size),
    logoUrl: storeLogo({ settings, tenant }),
    template: settings.receipt_template || 'classic',
    zatcaQrData,
    zatcaPhase2: isPhase2Qr(zatcaQrData),
    countryCode,
    showTafqeet: settings.invoice_tafqeet !== '0',
    showBalance: settings.invoice_show_balance !== '0',
    currency: options.currency,
    provisional: options.provisional ?? false,
    templateOptions: options.templateOptions,
    lang: normalizeReceiptLanguage(settings.receipt_lang),
    sections: options.sections ?? [],
  }
}

/** The template's texts stand where the store has none of its own; its thank-you line is added to the footer. */
export function applyReceiptOptions(context: ReceiptContext): ReceiptContext {
  const options = context.templateOptions
  if (!options) return context
  const footer = context.footerText || options.footerText.trim()
  return {
    ...context,
    headerText: context.headerText || options.headerText.trim() || null,
    footerText: [footer, options.thankYouLine.trim()].filter(Boolean).join('\n') || null,
    logoUrl: options.showLogo ? context.logoUrl : null,
    zatcaQrData: options.showQr ? context.zatcaQrData : null,
  }
}
