import type { AppState } from '#src/core/app-store.ts'
import { countryProfile, resolveCountryCode } from '#src/core/countries.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { serviceChargeConfig } from '#src/domain/orders/service-charge.ts'
import { numericSetting } from '#src/domain/settings/numeric-setting.ts'
import { parseExchangeRates, parseWallets } from './setting-lists.ts'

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
  const isLoyal = settings.loyalty_enabled === '1'
  return {
    decimals: currency.decimals,
    /** Percent. */
    defaultTaxRate: numericSetting(settings, 'tax_rate', country.defaultTaxRate),
    isSudan: country.isSudan,
    /** The till holds a restaurant order beside its cart. */
    isFoodService: Boolean(features.kitchen || features.dine_in),
    /** What restaurants add for serving. */
    service: serviceChargeConfig(features.dine_in ? settings : {}),
    isWholesale: features.wholesale === true,
    defaultDueDays: Math.max(1, Math.round(numericSetting(settings, 'default_due_days', 0)) || 30),
    warnsOverLimit: settings.credit_limit_mode === 'warn',
    /** Points for each 100 of the total. */
    earnRate: isLoyal ? Math.max(0, numericSetting(settings, 'loyalty_earn_rate', 1)) : 0,
    /** What one point is worth. */
    pointValue: isLoyal ? Math.max(0, numericSetting(settings, 'loyalty_redeem_value', 0)) : 0,
    maySellBackdated: settings.backdate_sales_enabled === '1',
    needsSupervisor: settings.require_supervisor_pin === '1',
    wallets: parseWallets(settings.wallets),
    exchangeRates: parseExchangeRates(settings.exchange_rates),
  }
}

export const lastFourDigits = (text: string): string => normalizeDigits(text).replace(/\D/g, '').slice(0, 4)
