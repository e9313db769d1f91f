/*
 * Lists goods sent back to suppliers, reads the items of one return and posts new ones. Reading
 * goes through table selects whose rows are validated here, while a new return goes to the server
 * as one call with its header and items together. The list joins in the supplier's name on the
 * server and adds the staff name on the client.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { searched } from '#src/core/search-filter.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { statusTable } from '#src/ui/status-table.ts'
import { staffNamesCache } from '../sales/staff-names.ts'

export const supplierReturnStatuses = statusTable([
  { key: 'completed', label: 'مكتمل', tone: 'success' },
  { key: 'pending', label: 'قيد الانتظار', tone: 'warning' },
])

const supplierReturn = z
  .object({
    id: z.string(),
    return_number: optionalText,
    supplier_id: z.string(),
    user_id: optionalText,
    total: numberOrZero,
    /** Inside the total. */
    tax_amount: numberOrZero,
    branch_id: optionalText,
    status: textOr('completed'),
    notes: optionalText,
    created_at: z.string(),
    suppliers: z.object({ name: optionalText }).nullable().default(null),
  })
  .transform(({ suppliers, ...row }) => ({ ...row, supplier_name: suppliers?.name ?? null }))
/**
 * `user_name` isn't in the row: `list` adds it after validation, and it is null where no name is
 * known for the `user_id`.
 */
export type SupplierReturn = z.output<typeof supplierReturn> & { user_name: string | null }

const supplierReturnItem = z.object({
  id: z.string(),
  return_id: z.string(),
  product_id: z.string(),
  product_name: z.string(),
  quantity: numberOrZero,
  unit_price: numberOrZero,
  total: numberOrZero,
})
export type SupplierReturnItem = z.output<typeof supplierReturnItem>

export type SupplierReturnItemInput = {
  product_id: string
  product_name: string
  quantity: number
  unit_price: number
}

export type SupplierReturnInput = {
  supplierId: string
  notes: string | null
  /**
   * Part of what the items come to, not added to it: 4 at 5.75 with a tax of 3 total 23.
   */
  taxAmount: number
  items: readonly SupplierReturnItemInput[]
}

export type SupplierReturnFilter = { search: string; date: DateRange }

const postReturn = rpcObject('post_supplier_return', z.object({ id: textOr(''), total: numberOrZero }))

const table = 'supplier_returns'

export const supplierReturnsApi = {
  table,

  /** Newest first, with who recorded them; the search looks at the supplier's name. */
  async list(api: ApiClient, { search, date }: SupplierReturnFilter): Promise<SupplierReturn[]> {
    // Neither read needs the other, so they run side by side; if one fails, the list fails.
    const [rows, names] = await Promise.all([
      api.select(table, {
        select: '*,suppliers(name)',
        filters: dateRangeFilter(date),
        order: 'created_at.desc',
      }),
      staffNamesCache.read(api),
    ])
    // The dates narrow the rows on the server, the search only here, after all rows of that range
    // were asked for.
    const isFound = searched(search)
    return validateRows(supplierReturn, rows)
      .filter((row) => isFound(row.supplier_name))
      .map((row) => ({ ...row, user_name: names.get(row.user_id ?? '') ?? null }))
  },

  async items(api: ApiClient, returnId: string): Promise<SupplierReturnItem[]> {
    const rows = await api.select('supplier_return_items', {
      filters: { return_id: `eq.${returnId}` },
      order: 'created_at.asc',
    })
    return validateRows(supplierReturnItem, rows)
  },

  async create(
    api: ApiClient,
    { supplierId, notes, taxAmount, items }: SupplierReturnInput,
    idempotencyKey?: string,
  ): Promise<{ id: string; total: number }> {
    // Refused before anything is sent.
    if (items.length === 0) throw new Error('المرتجع بلا أصناف')
    // A negative tax is sent as 0. The header has no total; the server answers with it.
    const header = {
      supplier_id: supplierId,
      notes,
      tax_amount: Math.max(0, taxAmount),
      created_at: presentTime().toISOString(),
    }
    // To repeat a request after a lost answer, pass the same key: the server then gives the first
    // answer again instead of posting a second return.
    return postReturn(api, { p_return: header, p_items: [...items] }, { idempotencyKey })
  },
}
