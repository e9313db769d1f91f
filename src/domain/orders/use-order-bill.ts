/*
 * Gathers tax rates, settings, currency, offers and customers from their hooks, and returns a
 * function that prices the dishes of one order by handing all of it to orderBill. The hooks run on
 * each render, the returned function whenever a bill is wanted, with the values of the render that
 * made it.
 */
import { useAppStore, useFeatures } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { usePosTaxRates } from '../catalogue/use-catalogue.ts'
import { usePosCustomers } from '../customers/use-pos-customers.ts'
import { isPromotionActiveOn, normalizeStacking } from '../promotions/promotion.ts'
import { useRunningPromotions } from '../promotions/running-promotions.ts'
import { usePosTaxSettings } from '../settings/pos-settings.ts'
import { type BilledLine, type OrderBill, orderBill } from './order-bill.ts'
import type { DineOrder } from './records.ts'
import { serviceChargeConfig } from './service-charge.ts'

/** What the till will ask for dishes of an order. A preorder is sold on another day, when other offers run. */
export function useOrderBill() {
  const { data: rates = [] } = usePosTaxRates()
  const { taxRate, settings } = usePosTaxSettings()
  const { decimals } = useAppStore((state) => state.currency)
  const { promotions: hasPromotions = false } = useFeatures()
  const { data: known = [] } = useRunningPromotions({ enabled: hasPromotions })
  const today = todayIso(presentTime())
  // The feature is checked here too, so that offers already loaded count for nothing once it is
  // off.
  const running = hasPromotions ? known.filter((each) => isPromotionActiveOn(each, today)) : []
  // True only when a running offer is limited to certain customer types; nothing else here needs
  // the customers.
  const { data: customers } = usePosCustomers(running.some(({ rules }) => rules.customer_types?.length))
  const service = serviceChargeConfig(settings)
  const stacking = normalizeStacking(settings.promotions_stacking)
  return (
    { order_type: orderType, customer_id: customerId }: Pick<DineOrder, 'order_type'> & Partial<DineOrder>,
    dishes: readonly BilledLine[],
    deliveryFee?: number,
  ): OrderBill => {
    const promotions = orderType === 'preorder' ? [] : running
    // Null as well while the customers are not loaded or the order names none.
    const customerType = customers?.find(({ id }) => id === customerId)?.customer_type ?? null
    const rules = { rates, taxRate, service, decimals, promotions, stacking }
    return orderBill({ orderType, customerType, deliveryFee }, dishes, rules)
  }
}
