import { localMidnight } from '#src/core/dates.ts'
import {
  parseWarrantyLines,
  type WarrantyLine,
  warrantyEndDate,
} from '#src/domain/warranty/warranty-terms.ts'
import type { Db } from '../../database/connection.ts'
import { countWarranties } from '../books/numbers.ts'
import type { SaleInput, SaleItemInput } from '../sale-input.ts'
import type { SaleProduct } from './sale-rules.ts'

/* What a product is promised with is noted on the line that sold it, and counted by the day on which it ends. */

/** What the goods of a sale are promised with, by the line's id. */
export type Warranties = ReadonlyMap<string, { months: number; until: string }>

/** Longer than anybody promises; a year with five digits would be no date. */
const longest = 1200

/**
 * As long as the product's warranty is. A sale from a queue has been promised already, on paper, what the device knew of
 * its products.
 */
export function warrantiesOf(
  sale: Pick<SaleInput, 'meta' | 'offline_synced'>,
  items: readonly SaleItemInput[],
  products: ReadonlyMap<string, Pick<SaleProduct, 'is_service' | 'warranty_months'>>,
  day: string,
): Warranties {
  const promised = new Map(
    (sale.offline_synced ? parseWarrantyLines(sale.meta?.warranty) : []).map((line) => [
      line.product_id,
      line.months,
    ]),
  )
  return new Map(
    items.flatMap(({ id, product_id }) => {
      const product = products.get(product_id ?? '')
      const months = Math.min(longest, promised.get(product_id ?? '') ?? product?.warranty_months ?? 0)
      if (!product || product.is_service || months <= 0) return []
      return [[id, { months, until: warrantyEndDate(localMidnight(day), months) }] as const]
    }),
  )
}

/** The sale's `meta` with the same on it, for its receipts: also of an exchange, which no checkout has written them for. */
export function withWarranties(
  { meta }: Pick<SaleInput, 'meta'>,
  items: readonly SaleItemInput[],
  warranties: Warranties,
): SaleInput['meta'] {
  if (warranties.size === 0 && !meta?.warranty) return meta
  const lines = new Map<string, WarrantyLine>()
  for (const { id, product_id, product_name } of items) {
    const months = warranties.get(id)?.months
    if (months && product_id && !lines.has(product_id)) {
      lines.set(product_id, { product_id, product_name, months })
    }
  }
  const { warranty: _, ...rest } = meta ?? {}
  return lines.size > 0 ? { ...rest, warranty: [...lines.values()] } : rest
}

/** What has come back has no warranty: all of a sale, or the lines of which nothing is left with the customer. */
export async function endWarranties(db: Db, saleId: string, lines?: readonly string[]): Promise<void> {
  const ended = await db.rows<{ until: string }>`
    with ended as (
      select id, warranty_until from sale_items
       where sale_id = ${saleId} and warranty_until is not null
         and (${lines ?? null}::uuid[] is null or id = any(${lines ?? null}::uuid[])) for update
    )
    update sale_items i set warranty_until = null from ended where i.id = ended.id returning ended.warranty_until as until`
  countWarranties(
    db,
    ended.map(({ until }) => until),
    -1,
  )
}
