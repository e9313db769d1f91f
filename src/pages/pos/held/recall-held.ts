import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { formatQty } from '#src/core/numbers.ts'
import { serial } from '#src/core/single-flight.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { withQuantity } from '#src/domain/cart/repricing.ts'
import { bundleAvailableSets, parseBundleComponents } from '#src/domain/catalogue/bundles.ts'
import { posProductsApi } from '#src/domain/catalogue/pos-catalogue.ts'
import { isAlwaysThere, type PosProduct } from '#src/domain/catalogue/records.ts'
import { tellInterrupted } from '#src/domain/interrupted/interrupted.ts'
import { restoreHandover } from '#src/domain/sales/cart-handoff.ts'
import { type HeldSale, heldSalesApi, heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { isConnectivityError, withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'
import { diskLimitMs, journal } from '#src/offline/journal.ts'
import { toast } from '#src/ui/toast.tsx'
import { emptyCart, giveUpOrder } from '../food/food-orders.ts'
import { comingBack, holdCart, isOnlyHere, newIdHere, takeFromList, thisTill } from './hold-cart.ts'

/**
 * Puts the held sale at this place of the list back into the cart, whose own lines are parked. False when another till
 * has it, or had it a moment before; what can't be asked now is thrown, and the sale stays where it is.
 */
export async function recallHeldSale(api: ApiClient, index: number): Promise<boolean> {
  // The list may change before its turn comes.
  const sale = heldSalesStore.getState().held[index]
  return sale ? recall(api, sale) : false
}

const recall = serial(async (api: ApiClient, sale: HeldSale): Promise<boolean> => {
  if (!isListed(sale)) return false
  comingBack.add(sale.saleId)
  const [isOurs, products, isSold] = await Promise.all([
    takeBack(api, sale),
    presentProducts(api, sale.items),
    wasSoldHere(sale),
  ]).finally(() => comingBack.delete(sale.saleId))
  if (!isListed(sale)) return false
  if (isSold) {
    takeFromList(api, sale)
    toast.warning(`«${sale.label}» دُفع على هذا الجهاز من قبل — لا تبعه مرة أخرى`)
    // Its answer may have been lost: refused, it comes back into the cart.
    void tellInterrupted(api).catch((failure) => console.warn('What was cut off could not be read', failure))
    return false
  }
  if (!isOurs) {
    takeFromList(api, sale)
    toast.warning(`«${sale.label}» ليس معلّقاً بعد الآن — استرجعه كاشير آخر`)
    return false
  }

  const { items, foodOrder: left } = cartStore.getState()
  if (items.length > 0) void holdCart(api, items)
  else void giveUpOrder(api, left).catch(toast.error)
  takeFromList(api, sale)
  emptyCart()
  const { foodOrder, handover } = sale
  // Dishes that the kitchen has made are owed for, however little is left, and cakes that were ordered ahead.
  const isOwed = Boolean(foodOrder?.orderId) || handover?.origin?.source === 'preorder'
  const { lines, notes } =
    products && !isOwed ? withPresentStock(sale.items, products) : { lines: sale.items, notes: [] }
  if (notes.length > 0) toast.warning(notes.join('\n'))
  // Nothing of it can be sold: its customer, document and table would be the next customer's.
  if (lines.length === 0) return true
  cartStore.getState().setItems(lines, sale.saleId)
  if (foodOrder) {
    const { orderId, seen } = foodOrder
    // Its table may have been free then, and have other guests by now. One whose answer was lost is known by its cart.
    const known = orderId ? seen : seen && { ...seen, tableId: null }
    cartStore.getState().patchFoodOrder({ ...foodOrder, seen: known })
  }
  // Its row backs the prices until the cart is sold, and goes with the sale.
  const customerId = handover?.customerId ?? sale.customerId ?? null
  restoreHandover({ ...handover, customerId }, isOnlyHere(sale) ? sale.backedBy : sale.id)
  return true
})

const isListed = ({ saleId }: HeldSale) =>
  heldSalesStore.getState().held.some((entry) => entry.saleId === saleId)

/** Milliseconds that the customer waits for a server that does not answer. */
const patience = 5_000

/** In another window, which has taken it back without a line, too. */
const wasSoldHere = ({ saleId: id }: HeldSale): Promise<boolean> =>
  withinTime(
    browserHost,
    journal.knows({ tenantId: getSyncEngine()?.tenantId ?? '', id }),
    diskLimitMs,
  ).catch(() => false)

/** Without a line the customer is served all the same: two tills with one cart sell it once. */
async function takeBack(api: ApiClient, sale: HeldSale): Promise<boolean> {
  const engine = getSyncEngine()
  if (isOnlyHere(sale) || engine?.isOffline) return true
  try {
    return await withinTime(browserHost, heldSalesApi.take(api, sale.id, thisTill), patience)
  } catch (error) {
    if (!isConnectivityError(error)) throw error
    if (error instanceof ApiError && error.isNetwork) engine?.reportNetworkFailure()
    return true
  }
}

/** With the parts of bundles; null when nobody answers, and the lines then come back as they were. */
async function presentProducts(api: ApiClient, lines: readonly CartLine[]): Promise<PosProduct[] | null> {
  if (getSyncEngine()?.isOffline) return null
  const parts = lines.flatMap((line) => parseBundleComponents(line.meta)).map((part) => part.product_id)
  const ids = [...new Set([...lines.map((line) => line.productId), ...parts])]
  return withinTime(browserHost, posProductsApi.byIds(api, ids), patience).catch(() => null)
}

/** What is left of the lines, with a word on each that has become less. */
export function withPresentStock(
  lines: readonly CartLine[],
  products: readonly PosProduct[],
): { lines: CartLine[]; notes: string[] } {
  const byId = new Map(products.map((product) => [product.id, product]))
  const { tieredPricingEnabled } = cartStore.getState()
  const notes: string[] = []
  const left = lines.flatMap((line): CartLine[] => {
    const product = byId.get(line.productId)
    const parts = parseBundleComponents(line.meta)
    if (parts.length === 0 && product && isAlwaysThere(product)) return [line]
    const stock = !product
      ? 0
      : parts.length > 0
        ? bundleAvailableSets(parts, (id) => byId.get(id))
        : product.stock_qty
    if (stock === Number.POSITIVE_INFINITY) return [line]
    if (stock <= 0) {
      notes.push(`${line.productName}: نفد من المخزون — تم حذفه`)
      return []
    }
    if (stock >= line.quantity) return [{ ...line, stockQty: stock }]
    notes.push(`${line.productName}: الكمية خُفضت من ${formatQty(line.quantity)} إلى ${formatQty(stock)}`)
    return [withQuantity({ ...line, stockQty: stock }, stock, tieredPricingEnabled)]
  })
  return { lines: left, notes }
}

/** Throws when the server keeps its copy, which then comes back the next time the till opens. */
export async function removeHeldSale(api: ApiClient, index: number): Promise<void> {
  const sale = heldSalesStore.getState().held[index]
  if (!sale) return
  takeFromList(api, sale)
  // Another till that has taken it back still serves its order.
  const isGone = isOnlyHere(sale) || (await heldSalesApi.remove(api, sale.id)) > 0
  if (!isGone) return
  await giveUpOrder(api, sale.foodOrder).catch((error) => {
    // The server has let go of the cart.
    heldSalesStore.getState().add({ ...sale, id: newIdHere() })
    throw error
  })
}
