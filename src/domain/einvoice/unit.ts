import { normalizeDigits } from '#src/core/numbers.ts'

/** A store's e-invoicing unit as its owner describes it to the tax authority. */
export interface ZatcaConfig {
  organization_name: string
  organization_unit: string
  vat_number: string
  cr_number: string
  /** May issue invoices to businesses, to anybody else, or both. */
  invoice_type_flag: '1100' | '0100' | '1000'
  environment: 'mock' | 'sandbox' | 'simulation' | 'production'
  national_address: {
    country: 'SA'
    city: string
    district: string
    street: string
    building_no: string
    additional_no: string
    postal_code: string
  }
}

export type ZatcaDocumentStatus = 'cleared' | 'reported' | 'warning' | 'pending' | 'rejected'

/** Official numbers may be typed in any digits, and in groups. */
export const plainDigits = (text: string): string => normalizeDigits(text).replace(/\s/g, '')

/** Of a plain number. */
export const isSaudiVatNumber = (text: string): boolean => /^3\d{13}3$/.test(text)

export const vatNumberFault = 'الرقم الضريبي السعودي يجب أن يتكون من 15 رقماً يبدأ وينتهي بالرقم 3'

export const unitIncompleteText = 'أكمل بيانات المنشأة والعنوان الوطني قبل الربط الفعلي مع الهيئة'

export type UnitField =
  'organization_name' | 'cr_number' | Exclude<keyof ZatcaConfig['national_address'], 'country'>

/** What keeps a unit from being registered for real, by field. Trials go without: the server fills their gaps. */
export function productionFaults(config: ZatcaConfig): Partial<Record<UnitField, string>> {
  if (config.environment !== 'production') return {}
  const { national_address: address } = config
  const needed = 'مطلوب للربط الفعلي مع الهيئة'
  const rules: [UnitField, string, RegExp, string][] = [
    ['organization_name', config.organization_name, /\S/, needed],
    ['cr_number', config.cr_number, /^\d{10}$/, 'أدخل رقم السجل من 10 أرقام'],
    ['city', address.city, /\S/, needed],
    ['district', address.district, /\S/, needed],
    ['street', address.street, /\S/, needed],
    ['building_no', address.building_no, /^\d{4}$/, 'أدخل رقم المبنى من 4 أرقام'],
    ['additional_no', address.additional_no, /^(\d{4})?$/, 'الرقم الإضافي من 4 أرقام'],
    ['postal_code', address.postal_code, /^\d{5}$/, 'أدخل الرمز البريدي من 5 أرقام'],
  ]
  return Object.fromEntries(
    rules.flatMap(([field, value, pattern, fault]) => (pattern.test(value) ? [] : [[field, fault]])),
  )
}
