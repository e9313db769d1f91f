import { round4 } from '#src/core/rounding.ts'
import type { Db } from '../../database/connection.ts'
import { countPromotions } from '../books/numbers.ts'
import type { PromotionCount } from '../books/trade-days.ts'
import { claimedRules, type RuleDiscountInput } from '../sale-input.ts'

interface PromotedSale {
  total: number
  discount: number
  meta: Readonly<Record<string, unknown>> | null
  lines: { id: string; quantity: number; total: number; discount: number; meta: PromotedSale['meta'] }[]
}

/** A part of a sale: the pieces that come back of each line, and what is paid back for them. */
export interface ReturnedPart {
  pieces: ReadonlyMap<string, number>
  total: number
  /** The last of its goods. */
  isLast: boolean
}

/** Counts the promotions of a sale on the day that books it; `sign` -1 takes them back, all or a part of them. */
export async function countSalePromotions(
  db: Db,
  saleId: string,
  { day, sign, part }: { day: string | null; sign: 1 | -1; part?: ReturnedPart },
): Promise<void> {
  const sale = await db.row<PromotedSale>`
    select total, discount, meta,
           (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'quantity', quantity, 'total', total, 'discount', discount,
                                                         'meta', meta)), '[]')
              from sale_items where sale_id = s.id) as lines
      from sales s where id = ${saleId}`
  if (!sale) return
  const isWhole = part === undefined || part.isLast
  const counts = [...promotionsOf(sale)].map(([rule_id, { name, lines }], place): PromotionCount => {
    const sum = (figure: 'discount' | 'quantity') =>
      lines.reduce((all, line) => {
        const share = part ? (part.pieces.get(line.id) ?? 0) / line.quantity : 1
        return all + line[figure] * share
      }, 0)
    return {
      rule_id,
      name,
      day,
      invoices: isWhole && place === 0 ? sign : 0,
      applications: isWhole ? sign : 0,
      discount: sign * round4(sum('discount')),
      quantity: sign * round4(sum('quantity')),
      revenue: sign * (part?.total ?? sale.total),
    }
  })
  countPromotions(db, counts)
}

type PromotedLine = { id: string; quantity: number; discount: number }

/** By promotion what came off each line. What came off the whole invoice is spread by what the lines brought. */
function promotionsOf(sale: PromotedSale): Map<string, { name: string; lines: PromotedLine[] }> {
  const found = new Map<string, { name: string; lines: PromotedLine[] }>()
  const add = (rule: RuleDiscountInput, lines: PromotedLine[]) => {
    const known = found.get(rule.rule_id) ?? { name: rule.label || rule.rule_id, lines: [] }
    known.lines.push(...lines)
    found.set(rule.rule_id, known)
  }
  const subtotal = sale.lines.reduce((sum, line) => sum + line.total, 0)
  for (const rule of claimedRules(sale)) {
    const shareOf = (line: PromotedSale['lines'][number]) => (subtotal > 0 ? line.total / subtotal : 0)
    add(
      rule,
      sale.lines.map((line) => ({ ...line, discount: rule.amount * shareOf(line) })),
    )
  }
  for (const line of sale.lines) {
    for (const rule of claimedRules(line)) add(rule, [{ ...line, discount: rule.amount }])
  }
  return found
}
