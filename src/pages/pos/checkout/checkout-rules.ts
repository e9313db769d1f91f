import type { AppState } from '#src/core/app-store.ts'
import { countryProfile, resolveCountryCode } from '#src/core/countries.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { numberOrDefault } from '#src/core/settings/setting-kinds.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { loyaltySettings } from '#src/domain/customers/loyalty.ts'
import { serviceChargeConfig } from '#src/domain/orders/service-charge.ts'

/** What the store's settings and profile say about paying. */
export type CheckoutRules = ReturnType<typeof readCheckoutRules>

export function readCheckoutRules({
  settings,
  profile,
  tenant,
  currency,
}: Pick<AppState, 'settings' | 'profile' | 'tenant' | 'currency'>) {
  const country = countryProfile(resolveCountryCode(tenant?.country, settings.country))
  const features = profile?.features ?? {}
  const loyalty = loyaltySettings(settings)
  return {
    decimals: currency.decimals,
    /** Percent. */
    defaultTaxRate: storeSetting('tax_rate', settings, tenant ?? undefined),
    isSudan: country.isSudan,
    /** The till holds a restaurant order beside its cart. */
    isFoodService: Boolean(features.kitchen || features.dine_in),
    /** What restaurants add for serving. */
    service: serviceChargeConfig(features.dine_in ? settings : {}),
    isWholesale: features.wholesale === true,
    defaultDueDays: storeSetting('default_due_days', settings),
    warnsOverLimit: storeSetting('credit_limit_mode', settings) === 'warn',
    /** Points for each 100 of the total. */
    earnRate: loyalty.enabled ? loyalty.earnRate : 0,
    /** What one point is worth. */
    pointValue: loyalty.enabled ? loyalty.pointValue : 0,
    maySellBackdated: storeSetting('backdate_sales_enabled', settings),
    needsSupervisor: storeSetting('require_supervisor_pin', settings),
    wallets: storeSetting('wallets', settings).filter(({ name }) => name !== ''),
    /** What one unit of a foreign currency is worth in the store's. */
    exchangeRates: storeSetting('exchange_rates', settings).map(({ code, rate }) => ({
      code,
      rate: numberOrDefault(rate, 0),
    })),
  }
}

export const lastFourDigits = (text: string): string => normalizeDigits(text).replace(/\D/g, '').slice(0, 4)
