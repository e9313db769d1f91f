import { parseNumber } from '#src/core/numbers.ts'
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'

// untranslated: printed on certificates, which are Arabic
export const defaultCertificateText =
  'يغطي الضمان عيوب التصنيع فقط ولا يشمل سوء الاستخدام أو الأضرار الناتجة عن السوائل أو الكسر.'

/** What the store's settings say of warranties. */
export const warrantySettings = (stored: StoredSettings) => ({
  /** Of a product whose field is left empty; 0 promises nothing. */
  defaultMonths: storeDefaultWarrantyMonths(stored),
  /** How long before its end a warranty counts as ending soon. */
  alertDays: alertDays(stored.warranty_alert_days),
  certificateText: stored.warranty_certificate_text?.trim() || defaultCertificateText,
})

export const toTenth = (months: number): number => Math.round(months * 10) / 10

export function storeDefaultWarrantyMonths({ warranty_default_months: text }: StoredSettings): number {
  const months = parseNumber(text ?? '') ?? 0
  return months > 0 ? toTenth(months) : 0
}

function alertDays(text: string | null | undefined): number {
  const days = parseNumber(text ?? '') ?? 0
  return days > 0 ? Math.round(days) : 30
}

/** What a product's field means: nothing typed is the store's usual warranty; null can't be read. */
export function resolveWarrantyMonths(text: string, storeDefault: number): number | null {
  if (text.trim() === '') return Math.max(0, storeDefault)
  const months = parseNumber(text)
  return months === null || months < 0 ? null : toTenth(months)
}
