import type { ApiClient } from '#src/core/api-client.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { pricingApi } from '#src/domain/catalogue/pricing.ts'
import { posCustomersApi } from '#src/domain/customers/pos-customers.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { toast } from '#src/ui/toast.tsx'

/**
 * Gives the cart the prices that this customer pays, or those of everybody. `isWanted` says whether the choice still
 * stands: answers may come after the next one.
 */
export async function priceCartFor(
  api: ApiClient,
  customer: Customer | null,
  isWanted: () => boolean,
): Promise<void> {
  const specials = customer ? await specialPrices(api, customer.id) : new Map<string, number>()
  if (!isWanted()) return
  cartStore.getState().setResolver((request) => pricingApi.resolvePrice(api, request))
  try {
    const listName = customer && (await pricingApi.listNameFor(api, customer))
    if (!isWanted()) return
    await cartStore.getState().applyPriceList({ customerId: customer?.id ?? null, listName, specials })
  } catch {
    // Without its list the cart has at least the customer's own prices.
    if (isWanted()) cartStore.getState().applyCustomerPrices(specials)
  }
}

async function specialPrices(api: ApiClient, customerId: string): Promise<Map<string, number>> {
  try {
    return await posCustomersApi.specialPrices(api, customerId)
  } catch (error) {
    // Without a connection the dialog says already that it works with what the device knows.
    if (!isConnectivityError(error)) toast.error(error)
    return new Map()
  }
}
