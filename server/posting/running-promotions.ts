import type { Db } from '../database/connection.ts'
import { ruleDiscounts, type SaleInput, type SaleItemInput } from './sale-input.ts'

export interface RunningPromotion {
  id: string
  discount_type: string
  discount_value: number
  rules: Readonly<Record<string, unknown>>
}

/**
 * Of the promotions that a sale names, those that ran when it was made. Tills look for changes every five minutes, so one
 * that has just ended still counts.
 */
export async function runningPromotions(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
): Promise<Map<string, RunningPromotion>> {
  const named = [sale, ...items].flatMap(({ meta }) =>
    ruleDiscounts(meta?.rule_discounts).map((rule) => rule.rule_id),
  )
  if (named.length === 0) return new Map()
  const rows = await db.rows<RunningPromotion>`
    select p.id, p.discount_type, p.discount_value, p.rules
      from promotions p cross join (select coalesce(${sale.created_at ?? null}::timestamptz, app.now()) as at) sale
     where p.id::text = any (${[...new Set(named)]}::text[])
       and (p.is_active or p.updated_at > sale.at - interval '10 minutes')
       and coalesce(nullif(p.start_date, '')::date <= app.local_date(sale.at), true)
       and coalesce(nullif(p.end_date, '')::date >= app.local_date(sale.at - interval '10 minutes'), true)`
  return new Map(rows.map((promotion) => [promotion.id, promotion]))
}
