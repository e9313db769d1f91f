import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { SyncEngine } from '#src/core/sync-status.ts'
import { classifySyncError, failureMessage, withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'
import { type Finding, journal } from '#src/offline/journal.ts'
import { cartStore } from '../cart/cart-store.ts'
import { noHandover } from './handover.ts'
import { heldSalesStore } from './held-sales.ts'
import {
  isUndecided,
  keepOutcome,
  postOnline,
  queuedResult,
  queueSale,
  type SaleEntry,
  type SubmitSaleResult,
} from './submit-sale.ts'
import { bringBackCart } from './till-work.ts'

/** `sold` is all that the sale's own page would have been answered, `total` what it came to, as people read it. */
export type SaleFinding = Finding & { sold?: SubmitSaleResult; total?: string }

const totalOf = ({ work }: SaleEntry) => useAppStore.getState().money.format(Number(work.sale.total))

const unknownSale = (entry: SaleEntry): SaleFinding => ({
  state: 'unknown',
  total: totalOf(entry),
  message: `انقطع بيع بمبلغ ${totalOf(entry)} قبل وصول الرد — لا تُعِد إدخاله، فسيُعرف مصيره عند عودة الاتصال`,
})

export const firstOfSale = (entry: SaleEntry): SaleFinding =>
  entry.sold ? sold(entry, entry.sold) : unknownSale(entry)

/**
 * Finds out what became of a sale that was cut off. Its own cashier sends it again as the online sale that it was, and has
 * a refused one back in the cart; anybody else sends it as one that has happened, in its maker's name.
 */
export async function settleSale(api: ApiClient, engine: SyncEngine, entry: SaleEntry): Promise<SaleFinding> {
  const finding = await outcomeOf(api, engine, entry)
  if (finding.sold?.pending === false) await keepOutcome(entry, finding.sold)
  return finding
}

async function outcomeOf(api: ApiClient, engine: SyncEngine, entry: SaleEntry): Promise<SaleFinding> {
  if (entry.refusal !== undefined) return refused(entry, entry.refusal)
  const queued = await engine.queue.byId(entry.id)
  if (queued) return sold(entry, queuedResult(queued))
  if (entry.userId !== useAppStore.getState().session?.user.id) {
    const waiting = await queueSale(engine, entry)
    // Its final number, where that can be had at once.
    if (!engine.isOffline) await withinTime(browserHost, engine.retry(entry.id), 3_000).catch(() => undefined)
    const sent = await engine.queue.byId(entry.id)
    return sold(entry, sent ? queuedResult(sent) : waiting)
  }
  if (engine.isOffline) return unknownSale(entry)
  try {
    return sold(entry, await postOnline(api, entry))
  } catch (error) {
    // A server in trouble has looked at nothing, and may have had the sale since the first try.
    if (isUndecided(error) || classifySyncError(error) === 'transient') return unknownSale(entry)
    const refusal = failureMessage(error)
    await journal.write({ ...entry, refusal })
    return refused(entry, refusal)
  }
}

const sold = (entry: SaleEntry, result: SubmitSaleResult): SaleFinding => ({
  state: 'done',
  sold: result,
  total: totalOf(entry),
  message: `البيع بمبلغ ${totalOf(entry)} مسجَّل بالرقم ${result.invoiceNumber} — لا تُعِد إدخاله`,
})

function refused(entry: SaleEntry, refusal: string): SaleFinding {
  putBack(entry)
  return {
    state: 'refused',
    message: `لم يُسجَّل البيع الذي انقطع بمبلغ ${totalOf(entry)} وأصنافه محفوظة في السلة: ${refusal}`,
  }
}

/** Into the cart, or among the parked ones when the cart is in use. */
function putBack({ id: saleId, work: { till } }: SaleEntry): void {
  const { items, saleId: inCart } = cartStore.getState()
  const { held, add } = heldSalesStore.getState()
  if ((items.length > 0 && inCart === saleId) || held.some((sale) => sale.saleId === saleId)) return
  if (items.length === 0) {
    bringBackCart(till)
    return
  }
  const { items: lines = [], foodOrder, priceCustomerId: customerId = null } = till.cart
  const { heldId } = till.handoff
  add({
    id: `pending-${Date.now()}`,
    label: 'بيع لم يكتمل',
    items: lines,
    saleId,
    customerId,
    handover: { ...noHandover, ...till.handoff },
    ...(foodOrder && { foodOrder }),
    ...(heldId && { backedBy: heldId }),
    heldAt: new Date(),
  })
}
