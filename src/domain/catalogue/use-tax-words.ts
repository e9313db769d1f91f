import { usePosTaxSettings } from '../settings/pos-settings.ts'
import { usePosTaxRates } from './use-catalogue.ts'

/** For lists of prices that somebody copies from the shelf, where customers read them with the tax. */
export const pricesBeforeTax = 'الأسعار هنا قبل الضريبة، والكاشير يضيفها عند البيع.'

/** Says of an amount whether the tax is in it. A store without tax needs neither word. */
export function useTaxWords(): { withTax?: string; beforeTax?: string } {
  const { data: rates = [] } = usePosTaxRates()
  const { taxRate } = usePosTaxSettings()
  const isTaxed = rates.length > 0 ? rates.some(({ rate, is_active }) => is_active && rate > 0) : taxRate > 0
  return isTaxed ? { withTax: 'شامل الضريبة', beforeTax: 'قبل الضريبة' } : {}
}
