import { usePosTaxSettings } from '../settings/pos-settings.ts'
import { resolveTaxRate } from './tax.ts'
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

interface TaxedGoods {
  qty: number
  unit_price: number
  products?: { tax_rate_id: string | null } | null | undefined
}

/** What the till will add to goods at their prices. */
export function useTaxOn(): (goods: readonly TaxedGoods[]) => number {
  const { data: rates = [] } = usePosTaxRates()
  const { taxRate } = usePosTaxSettings()
  return (goods) =>
    goods.reduce((tax, { qty, unit_price: price, products }) => {
      const rate = resolveTaxRate(rates, products?.tax_rate_id ?? null, taxRate)
      return tax + (qty * price * rate) / 100
    }, 0)
}
