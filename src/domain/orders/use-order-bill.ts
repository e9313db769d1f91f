import { useAppStore } from '#src/core/app-store.ts'
import { usePosTaxRates } from '../catalogue/use-catalogue.ts'
import { usePosTaxSettings } from '../settings/pos-settings.ts'
import { type BilledLine, orderBill } from './order-bill.ts'
import { serviceChargeConfig } from './service-charge.ts'

/** What the till will ask for dishes of an order. */
export function useOrderBill() {
  const { data: rates = [] } = usePosTaxRates()
  const { taxRate, settings } = usePosTaxSettings()
  const { decimals } = useAppStore((state) => state.currency)
  const rules = { rates, taxRate, service: serviceChargeConfig(settings), decimals }
  return (orderType: string, dishes: readonly BilledLine[]): number => orderBill(orderType, dishes, rules)
}
