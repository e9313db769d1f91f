import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { numberOrZero, optionalText, strictFlag, textOr, wholeListOf } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { statusTable } from '#src/ui/status-table.ts'
import { unitPack } from '../catalogue/records.ts'
import { branchesApi } from '../stock/branches.ts'

export const purchaseOrderStatuses = statusTable([
  { key: 'pending', label: 'قيد الانتظار', tone: 'warning' },
  { key: 'partial', label: 'مستلمة جزئياً', tone: 'primary' },
  { key: 'received', label: 'مستلمة', tone: 'success' },
  { key: 'cancelled', label: 'ملغى', tone: 'danger' },
])

export const purchaseOrderStatusLabel = (status: string | null | undefined): string =>
  purchaseOrderStatuses.label(
    purchaseOrderStatuses.rows.some(({ key }) => key === status) ? status : 'pending',
  )

/** Those that still wait for goods. */
export const isOpenOrder = ({ status }: { status: string }): boolean =>
  status === 'pending' || status === 'partial'

const supplierName = z.object({ name: optionalText }).nullable().default(null)

const purchaseOrder = z
  .object({
    id: z.string(),
    po_number: optionalText,
    supplier_id: optionalText,
    user_id: optionalText,
    total: numberOrZero,
    tax_amount: numberOrZero,
    /** The prices of its items hold the tax already. */
    tax_inclusive: z.boolean().default(false),
    branch_id: optionalText,
    /** So much of what has come in is paid. */
    paid: numberOrZero,
    status: textOr('pending'),
    notes: optionalText,
    created_at: z.string(),
    updated_at: optionalText,
    suppliers: supplierName,
  })
  .transform(({ suppliers, ...order }) => ({ ...order, supplier_name: suppliers?.name ?? null }))
export type PurchaseOrder = z.output<typeof purchaseOrder>

const orderedProduct = z.object({
  track_batch: strictFlag,
  track_serial: strictFlag,
  barcode: optionalText,
  unit: optionalText,
  units_json: wholeListOf(unitPack),
})

/** Quantities and the price are of the product's base unit, whatever pack was ordered. */
const purchaseOrderItem = z
  .object({
    id: z.string(),
    purchase_order_id: z.string(),
    product_id: z.string(),
    product_name: z.string(),
    quantity: numberOrZero,
    unit_price: numberOrZero,
    total: numberOrZero,
    /** Of the ordered quantity; free pieces come in beside it. */
    received_qty: numberOrZero,
    free_qty: numberOrZero,
    batch_number: optionalText,
    created_at: z.string().optional(),
    products: orderedProduct.nullable().default(null),
  })
  .transform(({ products, ...item }) => ({
    ...item,
    track_batch: products?.track_batch ?? false,
    track_serial: products?.track_serial ?? false,
    /** What the quantities count, said where the product is bought in packs too. */
    unit: products && products.units_json.length > 0 ? products.unit : null,
    /** Of the product and of its packs. */
    barcodes: [products?.barcode, ...(products?.units_json ?? []).map(({ barcode }) => barcode)].filter(
      Boolean,
    ),
  }))
export type PurchaseOrderItem = z.output<typeof purchaseOrderItem>

export type PurchaseOrderItemInput = {
  product_id: string
  product_name: string
  quantity: number
  unit_price: number
  free_qty: number
  batch_number: string | null
}

export type PurchaseOrderInput = {
  supplierId: string | null
  notes: string | null
  taxAmount: number
  taxInclusive: boolean
  items: readonly PurchaseOrderItemInput[]
}

export type ReceiveLine = {
  item_id: string
  /** Base units of the ordered quantity; 0 for a line that has free pieces alone. */
  qty: number
  /** As the order was shown: the server refuses what somebody else has received meanwhile. */
  received_qty?: number
  batch_number?: string
  expiry_date?: string
  serials?: string[]
}

export type PurchaseReceiptInput = {
  orderId: string
  lines: readonly ReceiveLine[]
  taxAmount: number
  taxInclusive: boolean
  /** The main branch when it is left out. */
  orderBranchId?: string | null
}

export type PurchaseOrderFilter = { status: 'all' | 'pending' | 'received'; date: DateRange }

const statusFilters = {
  all: {},
  pending: { status: 'in.(pending,partial)' },
  received: { status: 'eq.received' },
}

const createOrder = rpcObject('create_purchase_order', z.object({ id: textOr(''), po_number: textOr('') }))
const receiveOrder = rpcObject('receive_purchase_order', z.object({ status: z.string() }))

const table = 'purchase_orders'
const select = '*,suppliers(name)'

export const purchaseOrdersApi = {
  table,

  /** Newest first. */
  async list(api: ApiClient, { status, date }: PurchaseOrderFilter): Promise<PurchaseOrder[]> {
    const filters = { ...dateRangeFilter(date), ...statusFilters[status] }
    return validateRows(purchaseOrder, await api.select(table, { select, filters, order: 'created_at.desc' }))
  },

  async get(api: ApiClient, id: string): Promise<PurchaseOrder | null> {
    const rows = await api.select(table, { select, filters: { id: `eq.${id}` }, limit: 1 })
    return validateRows(purchaseOrder, rows)[0] ?? null
  },

  /** In the order in which they were entered. */
  async items(api: ApiClient, orderId: string): Promise<PurchaseOrderItem[]> {
    const rows = await api.select('purchase_order_items', {
      select: '*,products(track_batch,track_serial,barcode,unit,units_json)',
      filters: { purchase_order_id: `eq.${orderId}` },
      order: 'created_at.asc',
    })
    return validateRows(purchaseOrderItem, rows)
  },

  async create(
    api: ApiClient,
    { supplierId, notes, taxAmount, taxInclusive, items }: PurchaseOrderInput,
    idempotencyKey?: string,
  ): Promise<{ id: string; po_number: string }> {
    if (items.length === 0) throw new Error('أمر الشراء بلا أصناف')
    const order = {
      supplier_id: supplierId,
      notes,
      tax_amount: Math.max(0, taxAmount),
      tax_inclusive: taxInclusive,
      created_at: presentTime().toISOString(),
    }
    return createOrder(api, { p_order: order, p_items: [...items] }, { idempotencyKey })
  },

  /** Goods arrive, with the tax that the supplier's bill says; the order's total follows it. */
  async receive(
    api: ApiClient,
    { orderId, lines, taxAmount, taxInclusive, orderBranchId }: PurchaseReceiptInput,
    idempotencyKey?: string,
  ): Promise<{ status: string }> {
    if (lines.length === 0) throw new Error('لا بنود للاستلام')
    const branch = orderBranchId ?? (await branchesApi.main(api))?.id
    const receipt = {
      p_order_id: orderId,
      p_items: [...lines],
      p_tax: { amount: Math.max(0, taxAmount), inclusive: taxInclusive },
      ...(branch && { p_branch_id: branch }),
    }
    return receiveOrder(api, receipt, { idempotencyKey })
  },

  /** Answers how many went: none when goods have come in since. One that is gone already, after a lost answer, counts. */
  async remove(api: ApiClient, orderId: string): Promise<number> {
    const removed = await api.delete(table, { id: `eq.${orderId}`, status: 'eq.pending' })
    return removed > 0 || (await purchaseOrdersApi.get(api, orderId)) ? removed : 1
  },
}
