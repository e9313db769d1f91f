/*
 * Turns the rule discounts kept in the `meta` of a sale and of its items into savings lines for
 * the receipt. `discountsIn` picks out the entries that are objects, `savingsOf` groups and sums
 * them, and the default export formats the result, or adds nothing when the total is not above
 * zero.
 */
import { roundMoney } from '#src/core/rounding.ts'
import {
  contributionFormatter,
  type ReceiptFunction,
  type ReceiptSale,
} from '#src/extensions/receipt-contribution.ts'

export type Savings = {
  total: number
  /** Largest first. */
  rules: { label: string; amount: number }[]
}

// untranslated: receipts are Arabic
const unnamed = 'عرض'

/** What a sale's rules have taken off, of the invoice and of its lines together. */
export function savingsOf({ meta, items }: Pick<ReceiptSale, 'meta' | 'items'>): Savings {
  const groups = new Map<string, { label: string; amount: number }>()
  let total = 0
  for (const entry of [meta, ...items.map((item) => item.meta)].flatMap(discountsIn)) {
    const amount = Number(entry.amount)
    // Runs before the grouping, so a rule that took nothing off, or whose amount is no number,
    // gets no line of its own.
    if (!Number.isFinite(amount) || amount <= 0) continue
    const label = typeof entry.label === 'string' ? entry.label.trim() : ''
    // Entries without a usable `rule_id` are grouped by their label instead; those that have no
    // label either all meet under the key 'undefined'.
    const key = typeof entry.rule_id === 'string' && entry.rule_id ? entry.rule_id : String(entry.label)
    // The first entry of a group gives it its label, and later entries add only their amount.
    const group = groups.get(key) ?? { label: label || unnamed, amount: 0 }
    group.amount += amount
    total += amount
    groups.set(key, group)
  }
  return { total: roundMoney(total, 3), rules: [...groups.values()].sort((a, b) => b.amount - a.amount) }
}

const discountsIn = (meta: ReceiptSale['meta'] | null | undefined): Record<string, unknown>[] =>
  (Array.isArray(meta?.rule_discounts) ? meta.rule_discounts : []).filter(
    (entry) => typeof entry === 'object' && entry !== null,
  )

/** What the customer has saved today, and by which offers. */
// untranslated: receipts are Arabic
const promotionsReceipt: ReceiptFunction = (sale, context) => {
  const { total, rules } = savingsOf(sale)
  if (total <= 0) return []
  const money = contributionFormatter(context)
  const lines = rules.map(({ label, amount }) => `عرض: ${label} −${money(amount)}`)
  return [{ place: 'afterItems', lines: [`★ وفّرت اليوم ${money(total)}`, ...lines] }]
}

export default promotionsReceipt
