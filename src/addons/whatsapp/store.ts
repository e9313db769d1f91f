/*
 * Gathers what the WhatsApp messages need from the store's settings. The defaults are filled in by
 * a plain function, which the settings page also applies to values not yet saved, and the hook
 * adds the store's name and tax number.
 */
import { useAppStore } from '#src/core/app-store.ts'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import { useCountry } from '#src/core/current-country.ts'
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { defaultDebtWaTemplate, defaultSaleWaTemplate } from './messages.ts'

/** The store's settings for its messages; `phoneCode` is its country's. */
export const waSettings = (stored: StoredSettings, phoneCode: string) => ({
  countryCode: stored.wa_country_code?.trim() || phoneCode,
  saleTemplate: stored.wa_sale_template?.trim() || defaultSaleWaTemplate,
  debtTemplate: stored.wa_debt_template?.trim() || defaultDebtWaTemplate,
})

/** What every message needs to know of the store. */
export function useWaStore() {
  // The country's code is only the fallback; one stored in the settings goes before it.
  const { phoneCode } = useCountry()
  const settings = useAppStore((state) => state.settings)
  return {
    ...waSettings(settings, phoneCode),
    businessName: useBusinessName(),
    taxNumber: storeSetting('tax_number', settings),
  }
}
