import { useAppStore } from '#src/core/app-store.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { usePosTaxSettings } from '../settings/pos-settings.ts'
import { resolveTaxRate } from './tax.ts'
import { usePosTaxRates } from './use-catalogue.ts'

/** What a customer pays for one piece, and the tax in it in percent: prices are kept before tax. */
export function usePriceWithTax() {
  const { data: rates = [] } = usePosTaxRates()
  const { taxRate } = usePosTaxSettings()
  const { decimals } = useAppStore((state) => state.currency)
  return (price: number, taxRateId: string | null) => {
    const percent = resolveTaxRate(rates, taxRateId, taxRate)
    return { percent, price: roundMoney(price * (1 + percent / 100), decimals) }
  }
}
