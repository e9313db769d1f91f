/*
 * Gathers what a receipt needs beyond the sale itself: the store's details, settings, currency,
 * Saudi QR content and extension lines. loadReceiptContext waits for the extensions and hands over
 * to buildReceiptContext, which is synchronous and takes the country and logo partly from the
 * tenant in the app store. The template's choices are only carried along at that point.
 * applyReceiptOptions lays them over the context later, when describeReceipt starts, and must do
 * so once per context.
 */
import { useAppStore } from '#src/core/app-store.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { encodeZatcaTlv, isPhase2Qr } from '#src/domain/einvoice/qr-content.ts'
import { collectReceiptContributions } from '#src/extensions/receipts.ts'
import { storeLogo } from '#src/ui/printed-store.ts'
import type { PrintSaleOptions, ReceiptContext, ReceiptModel } from './receipt-model.ts'
import { isSaudiCountry } from './receipt-texts.ts'

/** The store's side of a receipt, with what the extensions add to it. */
export async function loadReceiptContext(
  receipt: ReceiptModel,
  options: PrintSaleOptions,
): Promise<ReceiptContext> {
  // A receipt without their lines is better than none.
  const sections = options.sections ?? (await collectReceiptContributions(receipt).catch(() => []))
  // The sections come after the spread so that the collected ones replace a missing value in the
  // options.
  return buildReceiptContext(receipt, { ...options, sections })
}

export function buildReceiptContext(receipt: ReceiptModel, options: PrintSaleOptions): ReceiptContext {
  const { settings, businessName } = options
  const { tenant } = useAppStore.getState()
  // A blank setting counts as none, so the fallbacks below also work for a field that was saved
  // empty.
  const setting = (key: string) => settings[key]?.trim() || null
  // The store's setting goes before the tenant's country, and SD stands in when both are blank.
  // Upper case makes a saved "sa" count as SA.
  const countryCode = (setting('country') ?? (tenant?.country.trim() || 'SD')).toUpperCase()
  const taxNumber = storeSetting('tax_number', settings)
  // A signed code wins over one encoded here, and outside Saudi Arabia neither is used. The time
  // is that of the sale rather than of printing, so a reprint encodes the same moment.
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
    companyAddress: storeSetting('company_address', settings) || null,
    businessPhone: setting('business_phone'),
    headerText: setting('receipt_header'),
    // A template has words of its own where the store has saved none.
    footerText: options.templateOptions
      ? setting('receipt_footer')
      : storeSetting('receipt_footer', settings) || null,
    paperSize: storeSetting('paper_size', settings),
    logoUrl: storeLogo({ settings, tenant }),
    template: storeSetting('receipt_template', settings),
    zatcaQrData,
    zatcaPhase2: isPhase2Qr(zatcaQrData),
    countryCode,
    showTafqeet: storeSetting('invoice_tafqeet', settings),
    showBalance: storeSetting('invoice_show_balance', settings),
    currency: options.currency,
    provisional: options.provisional ?? false,
    templateOptions: options.templateOptions,
    lang: storeSetting('receipt_lang', settings),
    sections: options.sections ?? [],
  }
}

/** The template's texts stand where the store has none of its own; its thank-you line is added to the footer. */
export function applyReceiptOptions(context: ReceiptContext): ReceiptContext {
  const options = context.templateOptions
  // Without a template the same object comes back, not a copy.
  if (!options) return context
  // A saved footer "من المتجر" with the thank-you line "شكراً" becomes two lines; if both parts
  // are blank, the footer is null.
  const footer = context.footerText || options.footerText.trim()
  // The switches can only take away: turning on the logo or the code does not create one that the
  // store lacks.
  return {
    ...context,
    headerText: context.headerText || options.headerText.trim() || null,
    footerText: [footer, options.thankYouLine.trim()].filter(Boolean).join('\n') || null,
    logoUrl: options.showLogo ? context.logoUrl : null,
    zatcaQrData: options.showQr ? context.zatcaQrData : null,
  }
}
