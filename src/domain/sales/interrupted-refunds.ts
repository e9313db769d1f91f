import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { rpcObject } from '#src/core/rpc.ts'
import type { SyncEngine } from '#src/core/sync-status.ts'
import { type Finding, journal, keepOnScreen, type UnreadPosting } from '#src/offline/journal.ts'
import { countMoved } from '../shifts/device-shifts.ts'
import type { RefundResult } from './refunds.ts'
import { isUndecided } from './submit-sale.ts'

/** A refund as it was confirmed. Nothing of it can be sent again: whoever did it may have paid out, or may not. */
export type RefundEntry = UnreadPosting<
  'refund',
  {
    invoiceNumber: string
    total: number
    /** The sale that replaces the goods, in an exchange. */
    exchangeSaleId: string | null
  }
> & {
  /** What the server said of it, for whoever signs in without a line. */
  found?: Finding
}

const storeId = () => useAppStore.getState().tenant?.id ?? ''

/** On the disk before it is on the wire. */
export async function keepRefund({ id, ...work }: { id: string } & RefundEntry['work']): Promise<void> {
  const userId = useAppStore.getState().session?.user.id ?? null
  const entry: RefundEntry = { id, tenantId: storeId(), userId, kind: 'refund', work }
  keepOnScreen(id)
  await journal.write(entry)
}

/** Refused in front of whoever made it. */
export const dropRefund = (id: string): Promise<void> =>
  journal.drop({ tenantId: storeId(), id }).catch(() => undefined) // Then the server is asked once more.

/** What it took out of the drawer, for a closing without a line. */
export async function countRefund({ id, total, cash }: RefundResult): Promise<void> {
  const { shift } = useAppStore.getState()
  const changes = { total_refunds: total, cash_refunds: cash, expected_cash: -cash }
  if (shift) await countMoved(shift.id, { id, changes })
}

const askOutcome = rpcObject(
  'refund_outcome',
  z.object({
    refund: z.object({ refund_number: z.string(), total: z.number(), cash: z.number() }).nullable(),
    sale: z.object({ invoice_number: z.string(), total: z.number() }).nullable(),
  }),
)

const money = (amount: number) => useAppStore.getState().money.format(amount)

export const firstOfRefund = (entry: RefundEntry): Finding => entry.found ?? unknownRefund(entry)

const unknownRefund = ({ work }: RefundEntry): Finding => ({
  state: 'unknown',
  message: work.exchangeSaleId
    ? `انقطع استبدال من الفاتورة ${work.invoiceNumber} بمبلغ ${money(work.total)} — لا تُعِده حتى يُعرف مصيره عند عودة الاتصال`
    : `انقطع مرتجع من الفاتورة ${work.invoiceNumber} بمبلغ ${money(work.total)} — لا تُعِده حتى يُعرف مصيره عند عودة الاتصال`,
})

/** Asks the server, which from then on takes nothing of it that it does not have yet. */
export async function settleRefund(api: ApiClient, engine: SyncEngine, entry: RefundEntry): Promise<Finding> {
  const found = await findOut(api, engine, entry)
  if (found.state !== 'unknown') await journal.write({ ...entry, found } as RefundEntry)
  return found
}

async function findOut(api: ApiClient, engine: SyncEngine, entry: RefundEntry): Promise<Finding> {
  const { id, work } = entry
  const { invoiceNumber, exchangeSaleId } = work
  if (engine.isOffline) return unknownRefund(entry)
  // The new goods may have gone out while the line was down.
  const queued = exchangeSaleId ? await engine.queue.byId(exchangeSaleId) : undefined
  const asked = { p_refund_id: id, p_exchange_sale_id: queued ? null : exchangeSaleId }
  let answer: Awaited<ReturnType<typeof askOutcome>>
  try {
    answer = await askOutcome(api, asked)
  } catch (error) {
    if (isUndecided(error)) return unknownRefund(entry)
    throw error
  }
  const { refund, sale } = answer
  if (!refund) {
    const message = `لم يُسجَّل المرتجع الذي انقطع من الفاتورة ${invoiceNumber} بمبلغ ${money(work.total)} — أعد إدخاله`
    return { state: 'refused', message }
  }
  const number = refund.refund_number
  const replacement = queued?.invoiceNumber ?? queued?.offlineRef ?? sale?.invoice_number
  if (replacement) {
    const message = `الاستبدال الذي انقطع مسجَّل: المرتجع ${number} والبديل ${replacement} — لا تُعِد إدخاله`
    return { state: 'done', message }
  }
  const message = exchangeSaleId
    ? `من الاستبدال الذي انقطع سُجّل المرتجع ${number} وحده، ونقده للعميل ${money(refund.cash)} — بِع البديل بفاتورة جديدة`
    : `المرتجع الذي انقطع مسجَّل بالرقم ${number}، ونقده للعميل ${money(refund.cash)} — لا تُعِد إدخاله`
  return { state: 'done', message }
}
