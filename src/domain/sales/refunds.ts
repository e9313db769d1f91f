import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { round4 } from '../cart/rounding.ts'
import {
  type RefundItemRow,
  type RefundRow,
  refundItemRow,
  refundRow,
  type SaleItemLight,
  saleItemLight,
  type ZatcaDocumentRef,
} from './sale-records.ts'
import { zatcaDocument } from './sales.ts'
import { staffNamesCache } from './staff-names.ts'

export type RefundListRow = Pick<
  RefundRow,
  'id' | 'refund_number' | 'sale_id' | 'user_id' | 'total' | 'reason' | 'created_at'
> & { user_name: string | null; invoice_number: string | null }

export type SaleItemWithRemaining = SaleItemLight & { remaining_qty: number }

export type RefundInput = {
  saleId: string
  reason?: string | null
  branchId?: string | null
  items: readonly { product_id: string; product_name: string; quantity: number; unit_price: number }[]
}

export type RefundResult = { id: string; refundNumber: string | null; total: number }

const refundReply = z
  .object({
    id: z.union([z.string(), z.number()]).nullish(),
    refund_number: z.union([z.string(), z.number()]).nullish(),
    total: z.coerce.number().catch(0),
  })
  .transform(
    (row): RefundResult => ({
      id: String(row.id ?? ''),
      refundNumber: row.refund_number == null ? null : String(row.refund_number),
      total: row.total,
    }),
  )

const postRefund = rpcObject('post_refund', refundReply)

function listRow(refund: RefundRow, names?: ReadonlyMap<string, string>): RefundListRow {
  const { id, refund_number, sale_id, user_id, total, reason, created_at, sales } = refund
  return {
    id,
    refund_number,
    sale_id,
    user_id,
    user_name: (user_id && names?.get(user_id)) || null,
    total,
    reason,
    created_at,
    invoice_number: sales?.invoice_number ?? null,
  }
}

const refunded = z.object({
  sale_item_id: z.string().nullish(),
  product_id: z.string().nullish(),
  quantity: z.number(),
})

export const refundsApi = {
  /** Newest first. */
  async list(
    api: ApiClient,
    { userId, limit = 500 }: { userId?: string | null; limit?: number } = {},
  ): Promise<RefundListRow[]> {
    const [rows, names] = await Promise.all([
      api.select('refunds', {
        select: '*,sales(invoice_number)',
        filters: userId ? { user_id: `eq.${userId}` } : {},
        order: 'created_at.desc',
        limit,
      }),
      staffNamesCache.read(api),
    ])
    return validateRows(refundRow, rows).map((refund) => listRow(refund, names))
  },

  async items(api: ApiClient, refundId: string): Promise<RefundItemRow[]> {
    const rows = await api.select('refund_items', { filters: { refund_id: `eq.${refundId}` } })
    return validateRows(refundItemRow, rows)
  },

  async bySale(api: ApiClient, saleId: string): Promise<RefundListRow[]> {
    const rows = await api.select('refunds', {
      filters: { sale_id: `eq.${saleId}` },
      order: 'created_at.desc',
    })
    return validateRows(refundRow, rows).map((refund) => listRow(refund))
  },

  /** The lines of a sale with what of each can still come back. */
  async saleItemsWithRemaining(api: ApiClient, saleId: string): Promise<SaleItemWithRemaining[]> {
    const rows = await api.select('sale_items', { filters: { sale_id: `eq.${saleId}` } })
    const items = validateRows(saleItemLight, rows)
    if (items.length === 0) return []
    const refunds = (await api.select('refunds', { select: 'id', filters: { sale_id: `eq.${saleId}` } })) as {
      id: string
    }[]
    const returned =
      refunds.length === 0
        ? []
        : await api.select('refund_items', {
            select: 'sale_item_id,product_id,quantity',
            filters: { refund_id: `in.(${refunds.map(({ id }) => `"${id}"`).join(',')})` },
          })
    return withRemaining(items, validateRows(refunded, returned))
  },

  /** The key is made once per confirmed dialog, so that a second press after a lost answer pays back once. */
  async create(api: ApiClient, input: RefundInput, idempotencyKey?: string): Promise<RefundResult> {
    return postRefund(
      api,
      {
        p_refund: {
          sale_id: input.saleId,
          reason: input.reason?.trim() || null,
          branch_id: input.branchId ?? null,
          created_at: new Date().toISOString(),
        },
        p_items: input.items.map(({ product_id, product_name, quantity, unit_price }) => ({
          product_id,
          product_name,
          quantity: round4(quantity),
          unit_price: round4(unit_price),
          total: round4(quantity * unit_price),
        })),
      },
      idempotencyKey ? { idempotencyKey } : {},
    )
  },

  async zatcaByRefund(api: ApiClient, refundId: string): Promise<ZatcaDocumentRef | null> {
    const columns = 'id,icv,doc_type,status,subtype,uuid,signed_xml'
    return (await zatcaDocument(api, columns, { refund_id: `eq.${refundId}` })) as ZatcaDocumentRef | null
  },
}

/** Each refund counts against the line that it came from: two lines of one product are two stories. */
export function withRemaining(
  items: readonly SaleItemLight[],
  returned: readonly z.output<typeof refunded>[],
): SaleItemWithRemaining[] {
  const back = new Map<string, number>()
  for (const { sale_item_id, product_id, quantity } of returned) {
    const key = sale_item_id ?? product_id ?? ''
    back.set(key, (back.get(key) ?? 0) + quantity)
  }
  return items.map((item) => {
    const gone = (back.get(item.id) ?? 0) + (item.product_id ? (back.get(item.product_id) ?? 0) : 0)
    // A refund names products: what was deleted since cannot come back.
    return { ...item, remaining_qty: item.product_id ? round4(item.quantity - gone) : 0 }
  })
}
