import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { singleFlight } from '#src/core/single-flight.ts'
import { getSyncEngine, type SyncEngine } from '#src/core/sync-status.ts'
import { failureMessage } from '#src/offline/failures.ts'
import { cartStore } from '../cart/cart-store.ts'
import { restoreHandover } from './cart-handoff.ts'
import { heldSalesStore } from './held-sales.ts'
import { type SaleUnderWay, salesUnderWay, unlessSelling } from './sales-under-way.ts'
import { isUndecided, postOnline, queuedResult, type SubmitSaleResult } from './submit-sale.ts'

/**
 * Finds out what became of the sales that this person had on the way when the page was reloaded or killed: each goes
 * out again as the online sale that it was. Those of another person wait for their own cashier.
 */
export const settleInterruptedSales = singleFlight(async (api: ApiClient): Promise<SaleUnderWay[]> => {
  const engine = getSyncEngine()
  const userId = useAppStore.getState().session?.user.id
  if (!engine || !userId) return []
  const sales = (await salesUnderWay.list(engine.tenantId)).filter((sale) => sale.userId === userId)
  const settled: SaleUnderWay[] = []
  for (const sale of sales) {
    const found = await unlessSelling(sale, () => settle(api, engine, sale))
    if (found) settled.push(found)
  }
  return settled
})

async function settle(api: ApiClient, engine: SyncEngine, sale: SaleUnderWay): Promise<SaleUnderWay | null> {
  if (sale.outcome) return sale
  // Its own page may have ended it since the list was read.
  if (!(await salesUnderWay.isKept(sale))) return null
  const outcome = await outcomeOf(api, engine, sale)
  if (!outcome) return sale
  const settled = { ...sale, outcome }
  return (await salesUnderWay.writeOutcome(settled)) ? settled : null
}

async function outcomeOf(
  api: ApiClient,
  engine: SyncEngine,
  sale: SaleUnderWay,
): Promise<SaleUnderWay['outcome']> {
  const queued = await engine.queue.byId(sale.sale.id)
  if (queued) return { sold: queuedResult(queued) }
  if (engine.isOffline) return undefined
  try {
    return { sold: await postOnline(api, sale) }
  } catch (error) {
    return isUndecided(error) ? undefined : { refusal: failureMessage(error) }
  }
}

export type InterruptedSale = {
  saleId: string
  state: 'sold' | 'refused' | 'unknown'
  /** The sale's number and all else that its own page would have been answered. */
  sold?: SubmitSaleResult
  /** What the cashier must know, so that nothing is rung up again. */
  message: string
}

/**
 * For the till when it opens: what became of the sales that were cut off. Each outcome is told once; a refused sale is
 * back in the cart, or among the held ones when the cart is in use.
 */
export async function takeInterruptedSales(api: ApiClient): Promise<InterruptedSale[]> {
  const sales = await settleInterruptedSales(api)
  const taken: InterruptedSale[] = []
  for (const sale of sales) {
    taken.push(describe(sale))
    if (!sale.outcome) continue
    if ('refusal' in sale.outcome) putBack(sale)
    await salesUnderWay.forget(sale)
  }
  return taken
}

function describe({ sale, outcome }: SaleUnderWay): InterruptedSale {
  const total = useAppStore.getState().money.format(Number(sale.total))
  if (!outcome) {
    const message = `انقطع بيع بمبلغ ${total} قبل وصول الرد — لا تُعِد إدخاله، فسيُعرف مصيره عند عودة الاتصال`
    return { saleId: sale.id, state: 'unknown', message }
  }
  if ('refusal' in outcome) {
    const message = `لم يُسجَّل البيع الذي انقطع بمبلغ ${total} وأصنافه محفوظة في السلة: ${outcome.refusal}`
    return { saleId: sale.id, state: 'refused', message }
  }
  const { sold } = outcome
  const message = `البيع الذي انقطع بمبلغ ${total} مسجَّل بالرقم ${sold.invoiceNumber} — لا تُعِد إدخاله`
  return { saleId: sale.id, state: 'sold', sold, message }
}

function putBack({ input, sale }: SaleUnderWay): void {
  const { items, setItems } = cartStore.getState()
  const { handover, heldId } = input
  if (items.length === 0) {
    setItems(input.items, sale.id)
    restoreHandover(handover, heldId)
  } else {
    heldSalesStore.getState().add({
      id: `pending-${Date.now()}`,
      label: 'بيع لم يكتمل',
      items: input.items,
      saleId: sale.id,
      handover,
      ...(heldId && { backedBy: heldId }),
      heldAt: new Date(),
    })
  }
}
