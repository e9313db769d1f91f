import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { statusTable } from '#src/ui/status-table.ts'

const text = z.string().nullish()
const status = z.enum(['pending', 'matched', 'rejected'])

/** A bank transfer that paid a sale, and whether somebody has found it on the account. */
const transferRow = z.object({
  id: z.string(),
  sale_id: z.string(),
  invoice_number: z.string(),
  branch_name: text,
  /** `split_bankak` is the part of a sale whose rest was paid in cash. */
  payment_method: z.string().default('bankak'),
  amount: z.number(),
  sale_total: z.number(),
  /** Goes back to the customer when the transfer is rejected. */
  cash_paid: z.number(),
  /** Of the number on the bank's notice. */
  trx_last4: z.string(),
  customer_name: text,
  customer_phone: text,
  cashier_name: text,
  status,
  matched_by_name: text,
  matched_at: text,
  decision_note: text,
  created_at: z.string(),
})
export type TransferRow = z.output<typeof transferRow>

/** What somebody is about to say of a transfer. */
export type Decision = { transfer: TransferRow; kind: 'match' | 'reject' }

const summary = z.object({
  pending_count: z.number(),
  pending_amount: z.number(),
  matched_count: z.number(),
  matched_amount: z.number(),
  rejected_count: z.number(),
  rejected_amount: z.number(),
})
export type TransferSummary = z.output<typeof summary>

const listTransfers = rpcObject(
  'list_transfer_reconciliations',
  z.object({ summary, rows: z.array(z.unknown()) }),
)
const decideTransfer = rpcObject(
  'reconcile_transfer_payment',
  z.object({ invoice_number: z.string(), status, trx_last4: z.string() }),
)

export type TransferTab = z.output<typeof status> | 'all'
export type TransfersQuery = {
  status: TransferTab
  date: DateRange
  search: string
  page: number
  pageSize: number
}

export const transfersApi = {
  /** The summary counts all that search and period leave, whatever their state. */
  async list(api: ApiClient, query: TransfersQuery) {
    const answer = await listTransfers(api, {
      ...dateRangeParams(query.date),
      p_status: query.status,
      p_search: query.search.trim() || null,
      p_limit: query.pageSize,
      p_offset: query.page * query.pageSize,
    })
    return { summary: answer.summary, rows: validateRows(transferRow, answer.rows) }
  },

  decide: (
    api: ApiClient,
    { id, decision, note }: { id: string; decision: 'match' | 'reject'; note: string },
    idempotencyKey: string,
  ) =>
    decideTransfer(api, { p_id: id, p_decision: decision, p_note: note.trim() || null }, { idempotencyKey }),
}

export const transferStates = statusTable([
  { key: 'pending', label: 'بانتظار المطابقة', tone: 'warning' },
  { key: 'matched', label: 'تم الاعتماد', tone: 'success' },
  { key: 'rejected', label: 'مرفوضة', tone: 'danger' },
])
