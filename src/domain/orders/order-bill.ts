import { cartSubtotal, splitTaxByRate, totalDue } from '../cart/totals.ts'
import { resolveTaxRate } from '../catalogue/tax.ts'
import { type ServiceCharge, serviceChargeAmount, servicePercent } from './service-charge.ts'

export type BilledLine = {
  item: { unit_price: number; products?: { tax_rate_id: string | null } | null | undefined }
  quantity: number
}

/** What bills of a store depend on beside their dishes. */
export interface BillRules {
  rates: Parameters<typeof resolveTaxRate>[0]
  /** Where the store has no rates of its own. */
  taxRate: number
  service: ServiceCharge
  decimals: number
}

/** What the till will ask for dishes of an order: with tax and service charge, by the till's own arithmetic. */
export function orderBill(
  orderType: string,
  dishes: readonly BilledLine[],
  { rates, taxRate, service, decimals }: BillRules,
): number {
  const lines = dishes.map(({ item, quantity }) => ({
    unitPrice: item.unit_price,
    quantity,
    discount: 0,
    ruleDiscounts: [],
    taxRate: resolveTaxRate(rates, item.products?.tax_rate_id ?? null, taxRate),
  }))
  const fee = serviceChargeAmount(lines, servicePercent(service, orderType))
  const { totalTax } = splitTaxByRate(lines, 0, fee, taxRate, decimals)
  return totalDue(cartSubtotal(lines), { discount: 0, tax: totalTax, fee }, decimals)
}
