/*
 * Reads and writes the branches and reads the stock they hold. Rows are checked against a schema
 * before they are handed on; `qtyOf` alone converts its single number itself. Plain reads go to
 * the tables, while the summary and the change of main branch go through server procedures.
 * `balances` and `qtyOf` answer zero for a product without a row, whereas `summary` leaves such a
 * branch out.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { searched } from '#src/core/search-filter.ts'
import { insertOnce, tableCrud } from '#src/core/table-crud.ts'
import { type Branch, type BranchStock, branch, branchStock } from '../catalogue/stock-records.ts'

/**
 * The main flag is not among these fields: it moves through `setMain`.
 */
export type BranchInput = Pick<Branch, 'name' | 'code' | 'kind' | 'address' | 'phone' | 'is_active'>

const branchStockSummary = z.object({ branch_id: z.string(), products: numberOrZero, qty: numberOrZero })
export type BranchStockSummary = z.output<typeof branchStockSummary>

const balance = z.object({ product_id: z.string(), qty: numberOrZero })

const readSummary = rpcRows('branch_stock_summary', branchStockSummary)

const branches = tableCrud('branches', branch)
const { table } = branches

/** Branches and warehouses: the places that hold stock. */
export const branchesApi = {
  table,

  /** The main branch first. */
  async list(api: ApiClient, activeOnly = false): Promise<Branch[]> {
    // At most 500 places come back. Since the main branch sorts first, the limit can't cut it off.
    return validateRows(
      branch,
      await api.select(table, {
        filters: activeOnly ? { is_active: 'is.true' } : {},
        order: 'is_main.desc,name.asc',
        limit: 500,
      }),
    )
  },

  // Null when no branch is marked as main.
  async main(api: ApiClient): Promise<Branch | null> {
    const rows = await api.select(table, { filters: { is_main: 'is.true' }, limit: 1 })
    return validateRows(branch, rows)[0] ?? null
  },

  // The id is optional: a caller that passes one decides the key of the new row.
  async create(api: ApiClient, input: BranchInput, id?: string): Promise<Branch> {
    const [created] = validateRows(branch, await insertOnce(api, table, { id, ...input }))
    // An empty answer counts as a failure, so callers can rely on getting a branch.
    if (!created) throw new Error('لم يُرجِع الخادم الفرع المُنشأ')
    return created
  },

  get: branches.get,

  /** Writes what has changed since the form was opened. */
  save: (api: ApiClient, opened: Branch, fields: Partial<BranchInput>): Promise<Branch> =>
    branches.save(api, opened, fields),

  // One procedure call makes the change, so the client doesn't send separate updates for the old
  // and the new main branch.
  async setMain(api: ApiClient, id: string): Promise<void> {
    await api.rpc('set_main_branch', { p_branch_id: id })
  },

  async remove(api: ApiClient, id: string): Promise<void> {
    await api.delete(table, { id: `eq.${id}` })
  },

  /** What each place holds, by its id; a place that never held anything is missing. */
  async summary(api: ApiClient): Promise<Map<string, BranchStockSummary>> {
    // Should an id come twice, the later row wins.
    return new Map((await readSummary(api, {})).map((row) => [row.branch_id, row]))
  },

  async qtyOf(api: ApiClient, productId: string, branchId: string): Promise<number> {
    const filters = { product_id: `eq.${productId}`, branch_id: `eq.${branchId}` }
    const [row] = (await api.select('branch_stock', { select: 'qty', filters, limit: 1 })) as {
      qty?: number
    }[]
    // A missing row, a null and text that is no number all give 0; a quantity sent as text, such
    // as "12.5", becomes 12.5.
    return Number(row?.qty ?? 0) || 0
  },

  /** What a place holds of some products, by their ids; of one that was never there nothing. */
  async balances(
    api: ApiClient,
    branchId: string,
    productIds: readonly string[],
  ): Promise<Map<string, number>> {
    const filters = { branch_id: `eq.${branchId}`, product_id: `in.(${productIds.join(',')})` }
    const rows = await api.select('branch_stock', { select: 'product_id,qty', filters })
    const held = new Map(validateRows(balance, rows).map(({ product_id, qty }) => [product_id, qty]))
    // Built from the ids asked for, not from the rows found: asked for a, b and c with rows a = 5
    // and c = 2, it answers 5, 0 and 2 in that order.
    return new Map(productIds.map((id) => [id, held.get(id) ?? 0]))
  },

  /** By product name; a search looks at name and barcode. */
  async stock(api: ApiClient, branchId: string, search = ''): Promise<BranchStock[]> {
    const rows = await api.select('branch_stock', {
      select: 'id,product_id,branch_id,qty,products(name,unit,barcode)',
      filters: { branch_id: `eq.${branchId}` },
    })
    // The search runs here, over all rows of the place. Filtering makes a new array, so sorting it
    // in place changes nobody else's.
    return stockFound(validateRows(branchStock, rows), search).sort((a, b) =>
      byName.compare(a.product_name, b.product_name),
    )
  },
}

/** By a part of the name or barcode. */
export function stockFound(rows: readonly BranchStock[], search: string): BranchStock[] {
  // The test is prepared once and then applied to each row.
  const isFound = searched(search)
  return rows.filter(({ product_name, barcode }) => isFound(product_name, barcode))
}

/**
 * Sorts by Arabic collation instead of by character codes. Being declared below its use is fine,
 * since `stock` runs only after the module has loaded.
 */
const byName = new Intl.Collator('ar')
