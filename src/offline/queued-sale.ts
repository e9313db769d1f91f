import type { FlushResult, QueuedSale } from '#src/core/sync-status.ts'

export type SaleStatus = QueuedSale['status']

export const saleStatusLabels: Record<SaleStatus, string> = {
  pending: 'معلّقة',
  posting: 'يُرحَّل…',
  failed: 'فاشلة',
  synced: 'مُرحَّلة',
}

export const emptyFlush: FlushResult = {
  synced: 0,
  failed: 0,
  deferred: 0,
  stoppedByNetwork: false,
  lastError: null,
}

type Sale = QueuedSale['sale']

/** Kinds of documents that are paid as a whole, and offered for payment until the server's list says so. */
const paidAsWhole = ['repair', 'appointment', 'preorder']

/**
 * The documents of these kinds that a sale pays: the one that handed its cart over, and the one that its `meta` names. Where a
 * list stands there, it alone counts, as on the server.
 */
export function documentsPaid({ paid_documents: noted, source_document: source, meta }: Sale): string[] {
  if (noted) return noted as string[]
  const named = (meta ?? {}) as Record<string, unknown>
  const { kind: from, id: handedOver } = (source ?? {}) as Partial<Record<'kind' | 'id', unknown>>
  return paidAsWhole
    .flatMap((kind) => named[`${kind}_ids`] ?? [from === kind && handedOver, named[`${kind}_id`]])
    .filter((id) => typeof id === 'string')
}

/** The pieces of restaurant orders that a sale pays stand in its order as its till had seen it, or in `meta` of its lines. */
function withDishesAlone({ food_order }: Sale): Sale {
  if (!food_order) return {}
  const { seen } = food_order as { seen?: { items?: readonly { id: string; quantity: number }[] } | null }
  return {
    food_order: { seen: { items: (seen?.items ?? []).map(({ id, quantity }) => ({ id, quantity })) } },
  }
}

function dishesOfLine({ quantity, free_qty, meta }: Sale): Sale {
  const { dishes } = (meta ?? {}) as { dishes?: unknown }
  return dishes ? { quantity, free_qty, meta: { dishes } } : {}
}

/** So many of its goods a sale names in the queue's list. */
export const namedGoods = 4

/**
 * What stays of a sale once the server has it: what the queue's list shows of it, and which documents and dishes it paid. Nothing
 * of whom it was for.
 */
export function postedSale({ sale, items, ...queued }: QueuedSale): QueuedSale {
  const paid = documentsPaid(sale)
  // Whether its guests have paid the driver.
  const fees = (sale.meta as Sale | undefined)?.extra_fee_label
  const named = items.filter((item) => item.product_name).slice(0, namedGoods)
  return {
    ...queued,
    status: 'synced',
    sale: {
      total: sale.total,
      payment_method: sale.payment_method,
      ...(paid.length > 0 && { paid_documents: paid }),
      ...withDishesAlone(sale),
      ...(fees ? { meta: { extra_fee_label: fees } } : {}),
    },
    items: items.map((item) => ({
      ...(named.includes(item) && { product_name: item.product_name }),
      ...dishesOfLine(item),
    })),
    lastError: null,
    lastErrorCode: null,
    nextAttemptAt: null,
    userId: null,
    actorName: null,
    actorRole: null,
    shiftId: null,
    integrityHash: null,
    signed: null,
  }
}

/** As the sales were made. Those of two devices, come together in a recovery copy, may share a place. */
export function inPostingOrder(a: QueuedSale, b: QueuedSale): number {
  return a.place - b.place || a.createdAt.localeCompare(b.createdAt)
}
