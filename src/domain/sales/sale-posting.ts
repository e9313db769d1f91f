import { z } from 'zod'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import type { SignedDocument } from '#src/auth/posting-key.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError, offlineOperationMessage } from '#src/core/api-error.ts'
import { whenIdle } from '#src/core/when-idle.ts'
import { leaveClosedShift } from '../shifts/closed-elsewhere.ts'
import { beginDocument, countMoved, endDocument } from '../shifts/device-shifts.ts'
import { movedBySale } from '../shifts/queued-figures.ts'
import { renewShiftFigures } from '../shifts/shift-figures.ts'
import { takeOrderChanges } from './order-changes.ts'

export type PostSaleResult = {
  saleId: string
  invoiceNumber: string
  warnings: string[]
  /** The server had this sale already, and changed nothing. */
  duplicate: boolean
  total: number | null
  paid: number | null
  changeAmount: number | null
  /** A bank transfer that somebody still has to find on the account. */
  reconciliationPending?: boolean
  trxLast4?: string | null
  /** Where its cash counts; undefined when the answer does not say. */
  shiftId?: string | null | undefined
  /** Where the guests of a restaurant sit by now. */
  tableName?: string | null | undefined
}

const text = z.string().nullish()
const amount = z.number().nullish()

const saleReply = z.object({
  id: text,
  sale_id: text,
  invoice_number: text,
  status: text,
  reconciliation_status: text,
  trx_last4: text,
  total: amount,
  paid: amount,
  change_amount: amount,
  warnings: z.array(z.string()).nullish(),
  duplicate: z.boolean().nullish(),
  offline_ref: text,
  shift_id: text,
  table_name: text,
})

/** The number is empty when the answer cannot be read. */
export function parsePostSaleResult(reply: unknown, saleId: string): PostSaleResult {
  const answer: unknown = Array.isArray(reply) ? reply[0] : reply
  const row = saleReply.safeParse(answer).data
  if (!row) {
    const invoiceNumber = typeof answer === 'string' ? answer : ''
    return {
      saleId,
      invoiceNumber,
      warnings: [],
      duplicate: false,
      total: null,
      paid: null,
      changeAmount: null,
    }
  }
  return {
    saleId: row.sale_id ?? row.id ?? saleId,
    invoiceNumber: row.invoice_number ?? '',
    warnings: (row.warnings ?? []).filter((warning) => warning.trim() !== ''),
    duplicate: row.duplicate === true,
    total: row.total ?? null,
    paid: row.paid ?? null,
    changeAmount: row.change_amount ?? null,
    reconciliationPending: row.status === 'pending' || row.reconciliation_status === 'pending',
    trxLast4: row.trx_last4 ?? null,
    shiftId: row.shift_id,
    tableName: row.table_name,
  }
}

/**
 * What the maker of a sale signs at the press: sent by whoever comes next, it is theirs all the same. Its provisional
 * number isn't known yet, and travels beside it.
 */
export const signedSaleText = (sale: Record<string, unknown>, items: readonly Record<string, unknown>[]) =>
  JSON.stringify({
    path: '/rpc/post_sale',
    body: { p_sale: { ...sale, offline_synced: true }, p_items: items },
  })

async function send(
  api: ApiClient,
  sale: Record<string, unknown>,
  items: readonly Record<string, unknown>[],
  signed: SignedDocument | null,
): Promise<unknown> {
  if (signed) {
    const document = { ...signed, offline_ref: sale.offline_ref }
    try {
      return (await api.send('POST', `${api.cfg.authUrl}/posting`, document)).data
    } catch (error) {
      // The maker's word does not count any more: the sale is booked all the same, on that of whoever sends it.
      if (!(error instanceof ApiError && error.status === 403)) throw error
    }
  }
  // A queue may hand on what an older version of the application wrote; the server reads what it can of it.
  const args = { p_sale: sale, p_items: items } as unknown as ProcedureArgs['post_sale']
  return api.rpc('post_sale', args)
}

export const salePostingApi = {
  async postSale(
    api: ApiClient,
    sale: Record<string, unknown>,
    items: readonly Record<string, unknown>[],
    /** With it the sale goes out in the name of who signed it. */
    signed: SignedDocument | null = null,
  ): Promise<PostSaleResult> {
    const id = String(sale.id)
    beginDocument(id)
    const reply = await send(api, sale, items, signed).catch((error) => {
      endDocument(id)
      takeOrderChanges(error, id)
      throw error
    })
    const posted = parsePostSaleResult(reply, String(sale.id ?? ''))
    // Every posted sale has a number. Whoever answered without one was not the server: the sale is sent again.
    if (!posted.invoiceNumber) {
      endDocument(id)
      throw new ApiError(offlineOperationMessage, null, 'network', reply)
    }
    const { shift_id: shiftId, offline_synced: isQueued } = sale
    const { shiftId: drawer } = posted
    if (drawer && isQueued) {
      // Before it leaves the queue: the line may be gone before newer figures come. Those that hold it already say so.
      await countInDrawer(api, drawer, sale)
    } else if (drawer && !posted.duplicate) {
      whenIdle(() => countInDrawer(api, drawer, sale))
    } else {
      endDocument(id)
      // Whether it was counted here with its first answer, nobody knows: that may have been lost.
      if (drawer) void renewShiftFigures(api, drawer)
    }
    if (
      !signed &&
      typeof shiftId === 'string' &&
      posted.shiftId !== undefined &&
      posted.shiftId !== shiftId
    ) {
      // An online sale says it among its warnings.
      leaveClosedShift(shiftId, { isTold: !isQueued })
    }
    return posted
  },
}

/** Sales after which the server's own figures are due. */
const manySales = 40

/** For a closing without a line. Nobody waits for it. */
async function countInDrawer(api: ApiClient, shiftId: string, sale: Record<string, unknown>): Promise<void> {
  const id = String(sale.id)
  const sent = await countMoved(shiftId, movedBySale(id, sale), { isNamed: sale.shift_id === shiftId })
  endDocument(id)
  if (sent >= manySales) void renewShiftFigures(api, shiftId)
}
