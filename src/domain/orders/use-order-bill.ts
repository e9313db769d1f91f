import { useAppStore } from '#src/core/app-store.ts'
import { cartSubtotal, splitTaxByRate, totalDue } from '../cart/totals.ts'
import { resolveTaxRate } from '../catalogue/tax.ts'
import { usePosTaxRates } from '../catalogue/use-catalogue.ts'
import { usePosTaxSettings } from '../settings/pos-settings.ts'
import type { DineOrderItem } from './records.ts'
import { serviceChargeAmount, serviceChargeConfig, servicePercent } from './service-charge.ts'

export type BilledLine = { item: Pick<DineOrderItem, 'unit_price' | 'products'>; quantity: number }

/** What the till will ask for dishes of an order: with tax and service charge, by the till's own arithmetic. */
export function useOrderBill() {
  const { data: rates = [] } = usePosTaxRates()
  const { taxRate, settings } = usePosTaxSettings()
  const { decimals } = useAppStore((state) => state.currency)
  return (orderType: string, dishes: readonly BilledLine[]): number => {
    const lines = dishes.map(({ item, quantity }) => ({
      unitPrice: item.unit_price,
      quantity,
      discount: 0,
      ruleDiscounts: [],
      taxRate: resolveTaxRate(rates, item.products?.tax_rate_id ?? null, taxRate),
    }))
    const fee = serviceChargeAmount(lines, servicePercent(serviceChargeConfig(settings), orderType))
    const { totalTax } = splitTaxByRate(lines, 0, fee, taxRate, decimals)
    return totalDue(cartSubtotal(lines), { discount: 0, tax: totalTax, fee }, decimals)
  }
}
