import { assertMayKeep } from '#src/auth/support-preview.ts'
import { type ApiClient, answerLimitMs } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { sessionDisplayName, sessionRole } from '#src/core/session.ts'
import { getSyncEngine, type QueuedSale, type SyncEngine } from '#src/core/sync-status.ts'
import { withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'
import { computeIntegrityHash } from '#src/offline/integrity-hash.ts'
import { isWaitingHere } from '#src/offline/outbox-counts.ts'
import { cartStore } from '../cart/cart-store.ts'
import { type SaleCorrections, saleCorrections } from '../cart/corrections.ts'
import { buildSaleItemsPayload, buildSalePayload, type SubmitSaleInput } from './sale-payload.ts'
import { salePostingApi } from './sale-posting.ts'
import { type SaleUnderWay, salesUnderWay, whileSelling } from './sales-under-way.ts'

export type CartSale = SubmitSaleInput & {
  /** The cart's own. A dialog that sells without the cart makes one when it opens. */
  saleId: string
}

export type SubmitSaleResult = {
  saleId: string
  /** Provisional while `pending`. */
  invoiceNumber: string
  /** The sale waits on this device for the connection. */
  pending: boolean
  reconciliationPending?: boolean
  trxLast4?: string | null
  warnings: string[]
  duplicate: boolean
}

/** Longer than any disk takes. A device that cannot write still sells online. */
const diskLimitMs = 2_000

/**
 * Sells a cart: it is posted and has its number, or it waits on this device under a provisional one. A refusal is
 * thrown with the reason, and the cart stays as it is: sent again, however often, it is sold once.
 */
export async function submitSale(api: ApiClient, input: CartSale): Promise<SubmitSaleResult> {
  if (input.items.length === 0) {
    throw new ApiError('السلة فارغة — لا يوجد ما يُباع', 400, 'empty_cart')
  }
  const { session, tenant } = useAppStore.getState()
  assertMayKeep(session)
  const cashier = session && sessionDisplayName(session)
  const meta = { ...(cashier && { cashier_name: cashier }), ...input.meta }
  const engine = getSyncEngine()
  const sale: SaleUnderWay = {
    tenantId: tenant?.id || engine?.tenantId || '',
    userId: session?.user.id ?? null,
    input,
    sale: buildSalePayload({ ...input, id: input.saleId, meta }),
    items: buildSaleItemsPayload(input.items),
  }
  if (!engine) return postOnline(api, sale)
  if (engine.isOffline || (await waitsForOthers(input))) return queueSale(engine, sale)
  return whileSelling(sale, () => postOrQueue(api, engine, sale))
}

/** On the disk before it is on the wire: a browser that dies on the way has the next start find out what became of it. */
async function postOrQueue(
  api: ApiClient,
  engine: SyncEngine,
  sale: SaleUnderWay,
): Promise<SubmitSaleResult> {
  const keeping = salesUnderWay.keep(sale)
  await withinTime(browserHost, keeping, diskLimitMs).catch((failure) =>
    console.warn('The sale is sent without a copy on this device', failure),
  )
  try {
    return await postOnline(api, sale)
  } catch (error) {
    if (!isUndecided(error)) throw error
    if (error.isNetwork) engine.reportNetworkFailure()
    return await queueSale(engine, sale)
  } finally {
    keeping.then(() => salesUnderWay.forget(sale)).catch(() => undefined) // What is left is looked into again.
  }
}

/** Nobody has looked at the sale: no answer came, or the session has ended and the customer stands here. */
export const isUndecided = (error: unknown): error is ApiError =>
  error instanceof ApiError && (error.isNetwork || error.isUnauthorized)

/** What a refused sale has to say otherwise; null for every other failure. */
export const correctionsIn = (error: unknown): SaleCorrections | null =>
  error instanceof ApiError && error.code === 'price_changed'
    ? (saleCorrections.safeParse(error.details).data ?? null)
    : null

/** Its customer, or the shift whose drawer has the money, was made without a connection and goes out first. */
const waitsForOthers = ({ customerId, shiftId }: CartSale) =>
  withinTime(browserHost, Promise.all([customerId, shiftId].map(isWaitingHere)), diskLimitMs).then(
    (waiting) => waiting.includes(true),
    () => false,
  )

export async function postOnline(
  api: ApiClient,
  { sale, items, input }: SaleUnderWay,
): Promise<SubmitSaleResult> {
  const posting = salePostingApi.postSale(api, sale, items)
  const posted = await withinTime(browserHost, posting, answerLimitMs).catch((error) => {
    // What changed while the goods lay in the cart: the cashier sees the new total, and the next press goes through.
    const corrections = correctionsIn(error)
    if (corrections) cartStore.getState().takeCorrections(input.items, corrections)
    throw error
  })
  return {
    saleId: posted.saleId,
    invoiceNumber: posted.invoiceNumber,
    pending: false,
    reconciliationPending: posted.reconciliationPending ?? false,
    trxLast4: posted.trxLast4 ?? null,
    warnings: posted.warnings,
    duplicate: posted.duplicate,
  }
}

async function queueSale(
  engine: SyncEngine,
  { tenantId, sale, items, input }: SaleUnderWay,
): Promise<SubmitSaleResult> {
  const { session } = useAppStore.getState()
  const { userId, shiftId, paid } = input
  const sealed = {
    id: sale.id,
    tenantId,
    userId: userId ?? undefined,
    shiftId: shiftId ?? undefined,
    itemsCount: items.length,
    paid: paid ?? undefined,
  }
  const queued = await engine.queue.enqueue(sale, items, tenantId, userId ?? null, {
    actorName: session && sessionDisplayName(session),
    actorRole: session && sessionRole(session),
    shiftId: shiftId ?? null,
    integrityHash: await computeIntegrityHash(JSON.stringify(sealed)),
  })
  return queuedResult(queued)
}

export const queuedResult = ({ id, offlineRef }: QueuedSale): SubmitSaleResult => ({
  saleId: id,
  invoiceNumber: offlineRef,
  pending: true,
  warnings: [],
  duplicate: false,
})
