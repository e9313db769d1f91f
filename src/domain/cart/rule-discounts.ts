import type { RuleDiscount } from './line.ts'
import { lineNet, type PricedLine } from './totals.ts'

/** The discount that a handed-over cart carries for its whole document. All other rules are promotions. */
export const documentRule = 'handoff_discount'

export type RuleDiscountRequest = RuleDiscount & {
  /** Without it the discount is for the whole invoice. */
  lineId?: string | null
}

type DiscountedLine = PricedLine & { lineId: string }
type Discounted<Line> = { items: readonly Line[]; invoiceRuleDiscounts: readonly RuleDiscount[] }

/**
 * Replaces what the named rules take off; a request of 0 only removes its rule. Answers null when all stays as it is,
 * since a promotion that renews its discounts after each change of the cart would otherwise never come to rest.
 */
export function planRuleDiscounts<Line extends DiscountedLine>(
  cart: Discounted<Line>,
  requests: readonly RuleDiscountRequest[],
): Discounted<Line> | null {
  const rules = new Set(requests.map((request) => request.ruleId).filter(Boolean))
  if (rules.size === 0) return null
  const others = (discounts: readonly RuleDiscount[]) => discounts.filter(({ ruleId }) => !rules.has(ruleId))
  const invoice = others(cart.invoiceRuleDiscounts)
  const lines = new Map(
    cart.items.map((line) => {
      const ruleDiscounts = others(line.ruleDiscounts)
      return [line.lineId, { ruleDiscounts, left: lineNet({ ...line, ruleDiscounts }) }]
    }),
  )
  for (const { ruleId, amount, label, lineId } of requests) {
    if (!ruleId || !(amount > 0)) continue
    const named = { ruleId, label: label.trim() || ruleId }
    if (!lineId) {
      invoice.push({ ...named, amount })
      continue
    }
    const line = lines.get(lineId)
    const part = line ? Math.min(amount, line.left) : 0
    // What is left of a line that costs nothing any more is no discount.
    if (line && part > 1e-9) {
      line.ruleDiscounts.push({ ...named, amount: part })
      line.left -= part
    }
  }

  const same = (a: readonly RuleDiscount[], b: readonly RuleDiscount[]) =>
    JSON.stringify(a) === JSON.stringify(b)
  const items = cart.items.map((line) => {
    const ruleDiscounts = lines.get(line.lineId)?.ruleDiscounts ?? []
    return same(line.ruleDiscounts, ruleDiscounts) ? line : { ...line, ruleDiscounts }
  })
  const isSameInvoice = same(cart.invoiceRuleDiscounts, invoice)
  if (isSameInvoice && items.every((line, index) => line === cart.items[index])) return null
  return { items, invoiceRuleDiscounts: isSameInvoice ? cart.invoiceRuleDiscounts : invoice }
}
