import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import { serial } from '#src/core/single-flight.ts'
import { useSyncStatus } from '#src/core/sync-status.ts'
import { changedLine, changedLines } from '#src/domain/cart/cart-state.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { type CartLine, effectiveUnitPrice } from '#src/domain/cart/line.ts'
import { withQuantity } from '#src/domain/cart/repricing.ts'
import { startingPrice } from '#src/domain/cart/unit-price.ts'
import { isBundleProduct } from '#src/domain/catalogue/bundles.ts'
import { priceInPack } from '#src/domain/catalogue/packs.ts'
import { productsByIds } from '#src/domain/catalogue/product-lookup.ts'
import { isAlwaysThere, type PosProduct } from '#src/domain/catalogue/records.ts'
import { toast } from '#src/ui/toast.tsx'

/** Scans within so many milliseconds are asked about in one request. */
const gathering = 250

type ServerCheck = {
  api: ApiClient
  isWholesale: () => boolean
  /** The next scan of the same goods would bring the old price back. */
  renewCopy: () => void
}

/**
 * Asks the server about goods that were sold from the device's copy of the catalogue, behind the cashier's back, and
 * mends the cart where the copy was old.
 */
export function createServerCheck({ api, isWholesale, renewCopy }: ServerCheck): (sold: PosProduct) => void {
  const unchecked = new Map<string, PosProduct>()
  const check = serial(async () => {
    if (unchecked.size === 0) return
    await new Promise((resolve) => setTimeout(resolve, gathering))
    const sold = [...unchecked.values()]
    unchecked.clear()
    // Until the server has all that this device has sold, its stock is not what lies on the shelf.
    const isStockKnown = useSyncStatus.getState().counts.pending === 0
    const current = await productsByIds(
      api,
      sold.map(({ id }) => id),
    )
    const notes = sold.flatMap((product) => {
      const { items, tieredPricingEnabled, replaceItems } = cartStore.getState()
      const now = current.find(({ id }) => id === product.id)
      const mended = mendLines(items, product, now, {
        tiered: tieredPricingEnabled,
        wholesale: isWholesale(),
        isStockKnown,
        format: (price) => useAppStore.getState().money.format(price),
      })
      if (mended.items !== items) replaceItems(mended.items)
      return mended.notes
    })
    if (notes.length === 0) return
    toast.warning(notes.join('\n'))
    renewCopy()
  })
  return (sold) => {
    unchecked.set(sold.id, sold)
    // Without an answer the cart stays as it is: the posting of the sale looks at the goods once more.
    check().catch(() => undefined)
  }
}

type Knowledge = {
  tiered: boolean
  wholesale: boolean
  isStockKnown: boolean
  format: (price: number) => string
}

/** The lines as they would be, had the server been asked first; `now` is missing when the product is gone. */
export function mendLines(
  items: readonly CartLine[],
  sold: PosProduct,
  now: PosProduct | undefined,
  known: Knowledge,
): { items: readonly CartLine[]; notes: string[] } {
  const { id, name } = sold
  if (!items.some((line) => line.productId === id)) return { items, notes: [] }
  if (!now?.is_active) {
    return {
      items: items.filter((line) => line.productId !== id),
      notes: [`${name}: أُوقف بيعه — تم حذفه`],
    }
  }
  const priced = changedLines(items, (line) =>
    line.productId === id
      ? withNewPrice(changedLine(line, { taxRateId: now.tax_rate_id }), sold, now, known)
      : line,
  )
  const dearer = priced.find((line, index) => line.unitPrice !== items[index]?.unitPrice)
  const notes = dearer ? [`${name}: تغيّر سعره إلى ${known.format(dearer.unitPrice)}`] : []
  if (!known.isStockKnown || isAlwaysThere(now) || isBundleProduct(now)) return { items: priced, notes }
  const stocked = withinStock(priced, now, known.tiered)
  return { items: stocked.items, notes: [...notes, ...stocked.notes] }
}

/** A typed price stays, and so does a customer's own. */
function withNewPrice(line: CartLine, sold: PosProduct, now: PosProduct, known: Knowledge): CartLine {
  if (line.manualPrice) {
    const isOfPack = priceInPack(sold.units_json, line) === line.unitPrice
    const unitPrice = isOfPack ? priceInPack(now.units_json, line) : null
    return changedLine(line, { unitPrice: unitPrice ?? line.unitPrice })
  }
  const basePrice = startingPrice(now, known.wholesale)
  const isSame = JSON.stringify(sold.price_tiers) === JSON.stringify(now.price_tiers)
  const priceTiers = isSame ? line.priceTiers : now.price_tiers
  const next = changedLine(line, { basePrice, priceTiers })
  if (next === line || line.priceLabel !== null) return next
  return {
    ...next,
    unitPrice: effectiveUnitPrice({ ...next, unitPrice: basePrice }, line.quantity, known.tiered),
  }
}

/** What the shelf doesn't have leaves the cart, from the last line on. */
function withinStock(
  items: readonly CartLine[],
  { id, name, stock_qty: stock }: PosProduct,
  tiered: boolean,
) {
  const wanted = round4(items.reduce((sum, line) => sum + (line.productId === id ? line.quantity : 0), 0))
  const kept = Math.max(0, Math.min(wanted, stock))
  let left = kept
  const lines = items.flatMap((line) => {
    if (line.productId !== id) return line
    const quantity = Math.min(line.quantity, left)
    left = round4(left - quantity)
    if (quantity <= 0) return []
    const known = changedLine(line, { stockQty: stock })
    return quantity === line.quantity ? known : withQuantity(known, quantity, tiered)
  })
  if (kept === wanted) {
    return { items: lines.every((line, index) => line === items[index]) ? items : lines, notes: [] }
  }
  const note =
    kept > 0
      ? `${name}: الكمية خُفضت من ${formatQty(wanted)} إلى ${formatQty(kept)}`
      : `${name}: نفد من المخزون — تم حذفه`
  return { items: lines, notes: [note] }
}
