import { signDocument } from '#src/auth/posting-key.ts'
import { assertMayKeep } from '#src/auth/support-preview.ts'
import { type ApiClient, answerLimitMs } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { sessionDisplayName, sessionRole } from '#src/core/session.ts'
import { getSyncEngine, type QueuedSale, type SyncEngine } from '#src/core/sync-status.ts'
import { withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'
import { computeIntegrityHash } from '#src/offline/integrity-hash.ts'
import {
  diskLimitMs,
  journal,
  journalRecord,
  keepOnScreen,
  leaveScreen,
  type UnreadPosting,
  whileSending,
} from '#src/offline/journal.ts'
import { isWaitingHere } from '#src/offline/outbox-counts.ts'
import { cartStore } from '../cart/cart-store.ts'
import { type SaleCorrections, saleCorrections } from '../cart/corrections.ts'
import {
  buildSaleItemsPayload,
  buildSalePayload,
  type SaleItemPayload,
  type SalePayload,
  type SubmitSaleInput,
} from './sale-payload.ts'
import { salePostingApi, signedSaleText } from './sale-posting.ts'
import { presentCart, type TillCart } from './till-work.ts'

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
  /** Where the guests sit by now: they may have moved since the cart got their bill. */
  tableName?: string | null
  warnings: string[]
  duplicate: boolean
}

/** A sale as it was handed over, with the cart that it came from. */
export type SaleEntry = UnreadPosting<
  'sale',
  {
    sale: SalePayload
    items: SaleItemPayload[]
    till: TillCart
    /** As the payment gave it; null where it was left out. */
    paid: number | null
    shiftId: string | null
    actorName: string | null
    actorRole: string | null
  }
> & {
  /** The answer has come, and its page had no time to have it read. */
  sold?: SubmitSaleResult
}

/**
 * Sells a cart: it is posted and has its number, or it waits on this device under a provisional one. A refusal is
 * thrown with the reason, and the cart stays as it is: sent again, however often, it is sold once. Whoever shows the
 * outcome says so with `outcomeIsShown`.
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
  const sale = buildSalePayload({ ...input, id: input.saleId, meta })
  const items = buildSaleItemsPayload(input.items)
  const { cart, handoff } = presentCart()
  const userId = session?.user.id ?? null
  const entry: SaleEntry = {
    id: sale.id,
    tenantId: tenant?.id || engine?.tenantId || '',
    kind: 'sale',
    userId,
    work: {
      sale,
      items,
      till: { cart: { ...cart, items: input.items, saleId: sale.id }, handoff },
      paid: input.paid ?? null,
      shiftId: input.shiftId ?? null,
      actorName: cashier || null,
      actorRole: session && sessionRole(session),
    },
  }
  if (!engine) return postOnline(api, entry)
  entry.signed = await signDocument(userId, signedSaleText(sale, items))
  // The other half of an exchange stands in the entry of its refund: it is never sent again by itself.
  const isKept = !input.exchangeRefundId
  return whileSending(entry.id, async () => {
    const mayLieElsewhere = Boolean(input.heldId) && !triedHere.has(entry.id)
    if (mayLieElsewhere) await assertUnsold(engine, entry)
    triedHere.add(entry.id)
    if (isKept) keepOnScreen(entry.id)
    try {
      if (engine.isOffline) return await queueSale(engine, entry, isKept)
      if (isKept) await journal.write(entry)
      if (await waitsForOthers(input)) return await queueSale(engine, entry)
      const sold = await postOrQueue(api, engine, entry)
      if (sold.duplicate && mayLieElsewhere) throw soldBefore(sold.invoiceNumber)
      if (isKept && !sold.pending) void keepOutcome(entry, sold)
      return sold
    } catch (error) {
      const isRefused = error instanceof ApiError && error.code !== 'storage' && !isUndecided(error)
      if (isKept && isRefused) await journal.drop(entry).catch(() => undefined) // What is left is looked into again.
      leaveScreen(entry.id)
      throw error
    }
  })
}

/** Sales that this page has sent: what is known of them may be its own doing. */
const triedHere = new Set<string>()

/**
 * A parked cart may have come back in two windows or tills. When one of them has sold it, nobody must read in the other that
 * its payment is booked, too.
 */
async function assertUnsold(engine: SyncEngine, entry: SaleEntry): Promise<void> {
  const reading = Promise.all([engine.queue.byId(entry.id), journal.find(entry), journal.knows(entry)])
  // With a line the server knows it better than a device that can't read.
  const [queued, unread, isKnown] = await withinTime(browserHost, reading, diskLimitMs).catch(() => [])
  if (queued) throw soldBefore(queued.invoiceNumber ?? queued.offlineRef)
  if (engine.isOffline && isKnown) throw soldBefore((unread as SaleEntry | null)?.sold?.invoiceNumber)
}

const soldBefore = (number?: string) =>
  new ApiError(
    number
      ? `هذه السلة بيعت من قبل بالرقم ${number} — لا تقبض مبلغها مرة أخرى، وافتح فاتورة جديدة لما أُضيف بعدها وحده`
      : 'هذه السلة بيعت من قبل على هذا الجهاز — لا تقبض مبلغها مرة أخرى، وافتح فاتورة جديدة لما أُضيف بعدها وحده',
    409,
    'sale_changed',
  )

/** The server has it: what there is to tell is what it came to and its number, and nothing of whom it was for. */
export function keepOutcome({ work, ...entry }: SaleEntry, sold: SubmitSaleResult): Promise<void> {
  const told = { ...entry, work: { sale: { total: work.sale.total } }, signed: null, sold }
  return journal.write(told)
}

async function postOrQueue(api: ApiClient, engine: SyncEngine, entry: SaleEntry): Promise<SubmitSaleResult> {
  try {
    return await postOnline(api, entry)
  } catch (error) {
    if (!isUndecided(error)) throw error
    if (error.isNetwork) engine.reportNetworkFailure()
    return queueSale(engine, entry)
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

export async function postOnline(api: ApiClient, { work }: SaleEntry): Promise<SubmitSaleResult> {
  const posting = salePostingApi.postSale(api, work.sale, work.items)
  const posted = await withinTime(browserHost, posting, answerLimitMs).catch((error) => {
    // What changed while the goods lay in the cart: the cashier sees the new total, and the next press goes through.
    const corrections = correctionsIn(error)
    if (corrections) cartStore.getState().takeCorrections(work.till.cart.items ?? [], corrections)
    throw error
  })
  return {
    saleId: posted.saleId,
    invoiceNumber: posted.invoiceNumber,
    pending: false,
    reconciliationPending: posted.reconciliationPending ?? false,
    trxLast4: posted.trxLast4 ?? null,
    tableName: posted.tableName ?? null,
    warnings: posted.warnings,
    duplicate: posted.duplicate,
  }
}

/** Under the name of whoever made it, whoever is signed in by now. */
export async function queueSale(
  engine: SyncEngine,
  entry: SaleEntry,
  /** One that isn't in the journal yet comes there with it. */
  isNew = false,
): Promise<SubmitSaleResult> {
  const { tenantId, userId, work, signed } = entry
  const { sale, items, paid, shiftId, actorName, actorRole } = work
  const sealed = {
    id: sale.id,
    tenantId,
    userId: userId ?? undefined,
    shiftId: shiftId ?? undefined,
    itemsCount: items.length,
    paid: paid ?? undefined,
  }
  const queued = await engine.queue.enqueue(sale, items, tenantId, userId, {
    actorName,
    actorRole,
    shiftId,
    integrityHash: await computeIntegrityHash(JSON.stringify(sealed)),
    signed: signed ?? null,
    ...(isNew && { alongside: journalRecord(entry) }),
  })
  return queuedResult(queued)
}

/** A sale that has been posted since has the server's own number. */
export const queuedResult = ({ id, offlineRef, invoiceNumber, warnings }: QueuedSale): SubmitSaleResult => ({
  saleId: id,
  invoiceNumber: invoiceNumber ?? offlineRef,
  pending: invoiceNumber === null,
  warnings: [...warnings],
  duplicate: false,
})
