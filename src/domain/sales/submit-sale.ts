import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { sessionDisplayName, sessionRole } from '#src/core/session.ts'
import { getSyncEngine, type SyncEngine } from '#src/core/sync-status.ts'
import { computeIntegrityHash } from '#src/offline/integrity-hash.ts'
import { isWaitingHere } from '#src/offline/outbox-counts.ts'
import {
  buildSaleItemsPayload,
  buildSalePayload,
  type SaleItemPayload,
  type SalePayload,
  type SubmitSaleInput,
} from './sale-payload.ts'
import { salePostingApi } from './sale-posting.ts'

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

/** Posts a sale, or keeps it on the device when the server is out of reach. It goes out under one id, however often. */
export async function submitSale(api: ApiClient, input: CartSale): Promise<SubmitSaleResult> {
  if (input.items.length === 0) {
    throw new ApiError('السلة فارغة — لا يوجد ما يُباع', 400, 'empty_cart')
  }
  const { session } = useAppStore.getState()
  const cashier = session && sessionDisplayName(session)
  const meta = { ...(cashier && { cashier_name: cashier }), ...input.meta }
  const sale = buildSalePayload({ ...input, id: input.saleId, meta })
  const items = buildSaleItemsPayload(input.items)
  const engine = getSyncEngine()
  if (engine && (engine.isOffline || (await isWaitingHere(input.customerId)))) {
    return queueSale(engine, sale, items, input)
  }
  try {
    const posted = await salePostingApi.postSale(api, sale, items)
    return {
      saleId: posted.saleId,
      invoiceNumber: posted.invoiceNumber,
      pending: false,
      reconciliationPending: posted.reconciliationPending ?? false,
      trxLast4: posted.trxLast4 ?? null,
      warnings: posted.warnings,
      duplicate: posted.duplicate,
    }
  } catch (error) {
    if (!engine || !(error instanceof ApiError) || !error.isNetwork) throw error
    engine.reportNetworkFailure()
    return queueSale(engine, sale, items, input)
  }
}

/** Nobody has looked at the sale: no answer came, or the session has ended and the customer stands here. */
export const isUndecided = (error: unknown): error is ApiError =>
  error instanceof ApiError && (error.isNetwork || error.isUnauthorized)

async function queueSale(
  engine: SyncEngine,
  sale: SalePayload,
  items: SaleItemPayload[],
  { userId, shiftId, paid }: SubmitSaleInput,
): Promise<SubmitSaleResult> {
  const { session, tenant } = useAppStore.getState()
  const tenantId = tenant?.id || engine.tenantId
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
  return {
    saleId: queued.id,
    invoiceNumber: queued.offlineRef,
    pending: true,
    warnings: [],
    duplicate: false,
  }
}
