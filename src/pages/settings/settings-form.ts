import { useAppStore } from '#src/core/app-store.ts'
import { currentBrand } from '#src/core/brand/brand.ts'
import { currentCountry } from '#src/core/current-country.ts'
import { deviceSettingsTable } from '#src/core/settings/device-settings-table.ts'
import {
  type AnySetting,
  intOrDefault,
  type StoredSettings,
  settingText,
  type TypedOf,
} from '#src/core/settings/setting-kinds.ts'
import { storeSettingsTable } from '#src/core/settings/store-settings-table.ts'
import {
  parseWeightBarcodeFormat,
  serializeWeightBarcodeFormat,
  type WeightBarcodeFormat,
  weightValueDigits,
} from '#src/domain/catalogue/weight-barcode.ts'
import { isSaudiVatNumber, plainDigits, vatNumberFault } from '#src/domain/einvoice/unit.ts'
import { isDeviceLocalSetting, storeSettings } from '#src/domain/settings/store-settings.ts'

/** Every setting that the page edits, as a row of one table: what a field is called, holds, defaults to and refuses. */
export const settingsTable = { ...storeSettingsTable, ...deviceSettingsTable }

type SettingsTable = typeof settingsTable
export type SettingKey = keyof SettingsTable

/** The one setting that is typed into several fields. */
interface WeightFields {
  weight_prefix: string
  weight_plu_digits: string
  weight_value_kind: string
  weight_decimals: string
  weight_check_digit: boolean
}

/** What the page's fields hold. Numbers are texts as typed. */
export type SettingsForm = {
  [Key in Exclude<SettingKey, 'weight_barcode_format'>]: TypedOf<SettingsTable[Key]>
} & WeightFields

export type SettingsErrors = { [Field in keyof SettingsForm]?: string }

const rows = Object.entries(settingsTable).filter(([key]) => key !== 'weight_barcode_format') as [
  Exclude<SettingKey, 'weight_barcode_format'>,
  AnySetting,
][]

export function settingsFormFromStore(settings: StoredSettings): SettingsForm {
  const { tenant } = useAppStore.getState()
  const store = { ...tenant, name: tenant?.name || currentBrand().name }
  const saved = (key: string) => (isDeviceLocalSetting(key) ? storeSettings.get(key) : settings[key])
  const fields = rows.map(([key, row]) => [key, row.typed(settingText(row, saved(key), settings, store))])
  const weight = parseWeightBarcodeFormat(settings.weight_barcode_format)
  return {
    ...Object.fromEntries(fields),
    weight_prefix: weight.prefix,
    weight_plu_digits: String(weight.pluDigits),
    weight_value_kind: weight.valueKind,
    weight_decimals: String(weight.decimals),
    weight_check_digit: weight.checkDigit,
  }
}

/** As `storeSettings.setMany` takes them. */
export function settingsFormToStore(form: SettingsForm): Record<SettingKey, string> {
  return {
    ...(Object.fromEntries(rows.map(([key, row]) => [key, row.text(form[key])])) as Record<
      SettingKey,
      string
    >),
    weight_barcode_format: serializeWeightBarcodeFormat(weightFormatFromForm(form)),
  }
}

/** What a save has to write: the settings whose text is no longer what was last read or saved. */
export function changedSettings(form: SettingsForm, read: SettingsForm): Partial<Record<SettingKey, string>> {
  const before = settingsFormToStore(read)
  const texts = Object.entries(settingsFormToStore(form)) as [SettingKey, string][]
  return Object.fromEntries(texts.filter(([key, text]) => text !== before[key]))
}

/** The form over newer settings: what was typed since the last reading stays, and all else follows. */
export function followSettings(form: SettingsForm, read: SettingsForm, newer: SettingsForm): SettingsForm {
  const isTyped = (field: keyof SettingsForm) => JSON.stringify(form[field]) !== JSON.stringify(read[field])
  const typed = (Object.keys(form) as (keyof SettingsForm)[]).filter(isTyped)
  return { ...newer, ...Object.fromEntries(typed.map((field) => [field, form[field]])) }
}

/** By field; empty when the form may be saved. `read` is what the store has now. */
export function validateSettingsForm(form: SettingsForm, read?: SettingsForm): SettingsErrors {
  const faults = rows.map(([key, row]) => [key, row.fault?.(form[key])])
  const taxNumber = form.tax_number !== read?.tax_number && taxNumberFault(form.tax_number)
  return Object.fromEntries(
    [...faults, ['tax_number', taxNumber], ...weightFaults(form)].filter(([, fault]) => fault),
  )
}

const taxNumberFault = (typed: string) =>
  currentCountry().isSaudi && typed.trim() !== '' && !isSaudiVatNumber(plainDigits(typed)) && vatNumberFault

function weightFaults(form: SettingsForm): [keyof WeightFields, string | false][] {
  const prefix = form.weight_prefix.trim()
  const hasPrefix = /^\d{1,3}$/.test(prefix)
  const pluDigits = intOrDefault(form.weight_plu_digits, 0)
  const isWithin = pluDigits >= 1 && pluDigits <= 9
  const leavesRoom = !hasPrefix || weightValueDigits({ prefix, pluDigits }) >= 1
  const decimals = intOrDefault(form.weight_decimals, -1)
  return [
    ['weight_prefix', !hasPrefix && 'بادئة باركود الوزن 1–3 أرقام'],
    [
      'weight_plu_digits',
      isWithin
        ? !leavesRoom && 'لا يبقى مكان لحقل الوزن/السعر — قلّل أرقام كود الصنف'
        : 'أرقام كود الصنف بين 1 و9',
    ],
    ['weight_decimals', !(decimals >= 0 && decimals <= 4) && 'المنازل العشرية بين 0 و4'],
  ]
}

/** The layout that the five fields come to, also while one of them holds what a save would refuse. */
export const weightFormatFromForm = (form: WeightFields): WeightBarcodeFormat =>
  parseWeightBarcodeFormat(
    JSON.stringify({
      prefix: form.weight_prefix,
      pluDigits: form.weight_plu_digits,
      valueKind: form.weight_value_kind,
      decimals: form.weight_decimals,
      checkDigit: form.weight_check_digit,
    }),
  )

export const invoiceNumberExample = (prefix: string): string => `${prefix.trim() || 'INV'}-000001`

export function barcodeNumberExample(prefix: string, digits: string): string {
  const width = Math.min(20, Math.max(1, intOrDefault(digits, 6)))
  return prefix.trim() + '1'.padStart(width, '0')
}
