import type { CartState } from './cart-state.ts'
import type { CartLine, RuleDiscount } from './line.ts'
import { lineNet } from './totals.ts'

export type RuleDiscountRequest = RuleDiscount & {
  /** Without it the discount is for the whole invoice. */
  lineId?: string | null
}

type Discounted = Pick<CartState, 'items' | 'invoiceRuleDiscounts'>

/**
 * Replaces what the named rules take off; a request of 0 only removes its rule. Answers null when all stays as it is,
 * since a promotion that renews its discounts after each change of the cart would otherwise never come to rest.
 */
export function planRuleDiscounts(
  cart: Discounted,
  requests: readonly RuleDiscountRequest[],
): Discounted | null {
  const rules = new Set(requests.map((request) => request.ruleId).filter(Boolean))
  if (rules.size === 0) return null
  const others = (discounts: readonly RuleDiscount[]) => discounts.filter(({ ruleId }) => !rules.has(ruleId))
  const invoice = others(cart.invoiceRuleDiscounts)
  const lines = new Map<string, CartLine>(
    cart.items.map((line) => [line.lineId, { ...line, ruleDiscounts: others(line.ruleDiscounts) }]),
  )
  for (const { ruleId, amount, label, lineId } of requests) {
    if (!ruleId || !(amount > 0)) continue
    const named = { ruleId, label: label.trim() || ruleId }
    if (!lineId) {
      invoice.push({ ...named, amount })
      continue
    }
    const line = lines.get(lineId)
    const part = line ? Math.min(amount, lineNet(line)) : 0
    if (line && part > 0) {
      lines.set(lineId, { ...line, ruleDiscounts: [...line.ruleDiscounts, { ...named, amount: part }] })
    }
  }

  const same = (a: readonly RuleDiscount[], b: readonly RuleDiscount[]) =>
    JSON.stringify(a) === JSON.stringify(b)
  const items = cart.items.map((line) => {
    const next = lines.get(line.lineId) ?? line
    return same(line.ruleDiscounts, next.ruleDiscounts) ? line : next
  })
  const isSameInvoice = same(cart.invoiceRuleDiscounts, invoice)
  if (isSameInvoice && items.every((line, index) => line === cart.items[index])) return null
  return { items, invoiceRuleDiscounts: isSameInvoice ? cart.invoiceRuleDiscounts : invoice }
}
