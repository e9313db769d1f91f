import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { toNumber } from '#src/core/numbers.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { rpcFigures } from '#src/core/rpc.ts'

const valuationRow = z.object({
  product_id: z.string(),
  name: textOr(''),
  barcode: optionalText,
  category_name: textOr('بلا قسم'),
  qty: numberOrZero,
  /** What a unit of the stock stands in the books for. */
  cost: numberOrZero,
  value: numberOrZero,
  /** Percent of the whole. */
  share: numberOrZero,
})
export type ValuationRow = z.output<typeof valuationRow>

export interface ValuationQuery {
  asOf: string
  branchId: string | null
  categoryId: string | null
  search: string | null
}

export interface InventoryValuation {
  asOf: string
  /** The balance of the stock account on that day. Null for a part of the stock, with which it can't be compared. */
  glBalance: number | null
  rows: ValuationRow[]
}

const readRows = rpcFigures('inventory_valuation', valuationRow)

export const inventoryValuationService = {
  async valuation(api: ApiClient, query: ValuationQuery): Promise<InventoryValuation> {
    const { asOf, branchId, categoryId, search } = query
    const isWhole = !(branchId || categoryId || search)
    const [rows, balance] = await Promise.all([
      readRows(api, {
        p_as_of: asOf,
        p_branch_id: branchId,
        p_category_id: categoryId,
        p_search: search,
      }),
      isWhole ? api.rpc('inventory_gl_balance', { p_as_of: asOf }) : null,
    ])
    return { asOf, glBalance: isWhole ? toNumber(balance as number) : null, rows }
  },
}

const worthOf = (rows: readonly ValuationRow[]) =>
  round4(rows.reduce((sum, { qty, cost }) => sum + round4(qty * cost), 0))

/** Less than half of the smallest coin that any currency here has with two decimals. */
const isNothing = (amount: number) => Math.abs(amount) < 0.005

/** What the stock is worth, and how far the stock account is from it. */
export function valuationSummary({ glBalance, rows }: InventoryValuation) {
  const stockValue = worthOf(rows)
  return {
    stockValue,
    itemCount: rows.length,
    negativeQtyCount: rows.filter(({ qty }) => qty < 0).length,
    ...(glBalance !== null && { match: matchOf(stockValue, glBalance) }),
  }
}

function matchOf(stockValue: number, glBalance: number) {
  const variance = round4(stockValue - glBalance)
  const isMatched = isNothing(variance)
  const ofNothing = isMatched ? 0 : 100
  return {
    glBalance,
    variance,
    variancePct: isNothing(glBalance) ? ofNothing : (variance / glBalance) * 100,
    isMatched,
  }
}

export interface CategoryValuation {
  name: string
  itemCount: number
  qty: number
  value: number
  /** Percent of the whole. */
  share: number
}

/** The dearest first. */
export function valuationByCategory(rows: readonly ValuationRow[]): CategoryValuation[] {
  const total = worthOf(rows)
  return [...Map.groupBy(rows, ({ category_name: name }) => name)]
    .map(([name, own]) => {
      const value = worthOf(own)
      return {
        name,
        itemCount: own.length,
        qty: round4(own.reduce((sum, { qty }) => sum + qty, 0)),
        value,
        share: isNothing(total) ? 0 : (value / total) * 100,
      }
    })
    .sort((one, other) => other.value - one.value)
}
