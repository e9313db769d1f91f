import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { newId } from '#src/core/new-id.ts'
import { optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { type RefundableSale, refundableSale } from './refund-plan.ts'
import {
  type PostedRefund,
  postedRefund,
  type RefundItemRow,
  type RefundRow,
  refundItemRow,
  refundRow,
  type ZatcaDocumentRef,
} from './sale-records.ts'
import { zatcaDocument } from './sales.ts'

const refundListRow = refundRow
  .pick({
    id: true,
    refund_number: true,
    sale_id: true,
    user_id: true,
    total: true,
    reason: true,
    created_at: true,
  })
  .extend({ user_name: optionalText, invoice_number: optionalText, exchange_sale_id: optionalText })
export type RefundListRow = z.output<typeof refundListRow>

const sum = z.object({ count: z.number(), total: z.number() })
const refundList = z.object({
  /** All that the filters leave, on whatever page. */
  found: sum,
  /** Whatever the filters say. */
  today: sum,
  rows: z.array(z.unknown()),
})

export type RefundsQuery = {
  /** Part of the number of the invoice or the refund, or of the name of who took the goods back. */
  search?: string
  date?: DateRange
  userId?: string | null
  /** Counted from 0. */
  page?: number
  pageSize?: number
}

export type RefundInput = {
  saleId: string
  reason?: string | null
  /** Where the goods are handed in; the branch that sold them when left out. */
  branchId?: string | null
  items: readonly {
    /** The sale's line that they come from. */
    sale_item_id?: string | null
    product_id: string | null
    product_name: string
    quantity: number
    unit_price: number
    /** The serial numbers that come back, where only some of a line's do. */
    serials?: readonly string[]
  }[]
}

export type RefundResult = {
  id: string
  refundNumber: string | null
  total: number
  /** What the cashier hands over; of an exchange, what pays for the new goods first. */
  cash: number
  /** What came off the customer's debt. */
  offDebt: number
  /** What is back on the customer's own account. */
  deposit: number
}

const refundReply = z
  .object({
    id: z.union([z.string(), z.number()]).nullish(),
    refund_number: z.union([z.string(), z.number()]).nullish(),
    total: z.coerce.number().catch(0),
    cash: z.coerce.number().catch(0),
    off_debt: z.coerce.number().catch(0),
    deposit: z.coerce.number().catch(0),
  })
  .transform(
    (row): RefundResult => ({
      id: String(row.id ?? ''),
      refundNumber: row.refund_number == null ? null : String(row.refund_number),
      total: row.total,
      cash: row.cash,
      offDebt: row.off_debt,
      deposit: row.deposit,
    }),
  )

const readRefundableSale = rpcObject('refundable_sale', refundableSale)
const postRefund = rpcObject('post_refund', refundReply)

const readRefunds = rpcObject('list_refunds', refundList)

export const refundsApi = {
  /** Newest first. */
  async list(
    api: ApiClient,
    { search = '', date = allDatesRange, userId = null, page = 0, pageSize = 50 }: RefundsQuery = {},
  ) {
    const { rows, ...sums } = await readRefunds(api, {
      ...dateRangeParams(date),
      p_search: search,
      p_user_id: userId,
      p_limit: pageSize,
      p_offset: page * pageSize,
    })
    return { ...sums, rows: validateRows(refundListRow, rows) }
  },

  async byId(api: ApiClient, id: string): Promise<PostedRefund | null> {
    const rows = await api.select('refunds', { filters: { id: `eq.${id}` }, limit: 1 })
    return validateRows(postedRefund, rows)[0] ?? null
  },

  async items(api: ApiClient, refundId: string): Promise<RefundItemRow[]> {
    const rows = await api.select('refund_items', { filters: { refund_id: `eq.${refundId}` } })
    return validateRows(refundItemRow, rows)
  },

  async bySale(api: ApiClient, saleId: string): Promise<RefundRow[]> {
    const rows = await api.select('refunds', {
      filters: { sale_id: `eq.${saleId}` },
      order: 'created_at.desc',
    })
    return validateRows(refundRow, rows)
  },

  /** The sale with what of its lines can still come back: `planRefund` says what that is worth. */
  refundableSale: (api: ApiClient, saleId: string): Promise<RefundableSale> =>
    readRefundableSale(api, { p_sale_id: saleId }),

  /** The id is made once per confirmed dialog, so that a second press after a lost answer pays back once. */
  async create(api: ApiClient, input: RefundInput, id: string = newId()): Promise<RefundResult> {
    return postRefund(api, {
      p_refund: {
        id,
        sale_id: input.saleId,
        reason: input.reason?.trim() || null,
        branch_id: input.branchId ?? null,
        shift_id: useAppStore.getState().shift?.id ?? null,
      },
      p_items: input.items.map(({ sale_item_id, product_id, quantity, unit_price, serials }) => ({
        ...(sale_item_id && { sale_item_id }),
        ...(serials?.length && { serials: [...serials] }),
        product_id,
        quantity: round4(quantity),
        unit_price: round4(unit_price),
      })),
    })
  },

  async zatcaByRefund(api: ApiClient, refundId: string): Promise<ZatcaDocumentRef | null> {
    const columns = 'id,icv,doc_type,status,subtype,uuid,signed_xml,errors'
    return (await zatcaDocument(api, columns, { refund_id: `eq.${refundId}` })) as ZatcaDocumentRef | null
  },
}
