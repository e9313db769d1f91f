import { roundMoney } from '#src/core/rounding.ts'
import type { Promotion, PromotionRules, PromotionStacking } from './promotion.ts'

export type PricingLine = { lineId: string; productId: string; quantity: number; unitPrice: number }

export type PromotionContext = {
  /** In the order of the cart. */
  lines: readonly PricingLine[]
  /** Of the till: without what was taken off by hand. Only minimums are measured by it. */
  subtotal: number
  categoryOf: (productId: string) => string | null
  /** Without one the customer counts as `retail`. */
  customerType: string | null
  stacking?: PromotionStacking
  /** Of the currency. */
  decimals?: number
}

export type PromotionEvaluation = {
  ruleId: string
  label: string
  /** Line id → what comes off it. */
  lines: ReadonlyMap<string, number>
  /** What comes off the whole invoice. */
  invoice: number
  total: number
}

/** Without `lineId` it is for the whole invoice; an amount of 0 takes back what the rule gave before. */
export type RuleDiscountEntry = { ruleId: string; lineId?: string; amount: number; label: string }

/** What one promotion takes off, as if it were alone. */
export const evaluatePromotion = (promotion: Promotion, context: PromotionContext): PromotionEvaluation =>
  evaluate(promotion, readCart(context))

/** What all promotions together take off, in their order. */
export function computeRuleDiscounts(
  promotions: readonly Promotion[],
  context: PromotionContext,
): RuleDiscountEntry[] {
  if (promotions.length === 0) return []
  const cart = readCart(context)
  const evaluations = promotions.map((promotion) => evaluate(promotion, cart))
  const best =
    context.stacking === 'best'
      ? evaluations.reduce<PromotionEvaluation | null>(
          (most, each) => (each.total > (most?.total ?? 0) ? each : most),
          null,
        )
      : null
  return evaluations.flatMap((evaluation) => {
    const { ruleId, label, lines, invoice, total } = evaluation
    if (total <= 0 || (best && best !== evaluation)) return { ruleId, label, amount: 0 }
    const entries: RuleDiscountEntry[] = []
    for (const [lineId, amount] of lines) if (amount > 0) entries.push({ ruleId, label, lineId, amount })
    if (invoice > 0) entries.push({ ruleId, label, amount: invoice })
    return entries
  })
}

type Line = PricingLine & { gross: number; category: string | null; whole: number }

/** The cart as all promotions look at it. */
interface Cart {
  lines: readonly Line[]
  /** Cheapest and dearest first; of equal prices the earlier line. */
  cheapest: readonly Line[]
  dearest: readonly Line[]
  subtotal: number
  customerType: string
  decimals: number
}

function readCart({ lines, subtotal, categoryOf, customerType, decimals = 2 }: PromotionContext): Cart {
  const sold = lines
    .filter(({ quantity, unitPrice }) => quantity > 0 && unitPrice > 0)
    .map(({ lineId, productId, quantity, unitPrice }) => ({
      lineId,
      productId,
      quantity,
      unitPrice,
      gross: unitPrice * quantity,
      category: categoryOf(productId),
      whole: Math.floor(quantity + 1e-9),
    }))
  return {
    lines: sold,
    cheapest: sold.toSorted((a, b) => a.unitPrice - b.unitPrice),
    dearest: sold.toSorted((a, b) => b.unitPrice - a.unitPrice),
    subtotal,
    customerType: customerType?.trim() || 'retail',
    decimals,
  }
}

function evaluate(promotion: Promotion, cart: Cart): PromotionEvaluation {
  const { id: ruleId, name: label, rules, min_amount: minimum } = promotion
  const amounts = new Map<string, number>()
  const nothing = { ruleId, label, lines: amounts, invoice: 0, total: 0 }
  const { customer_types: types = [] } = rules
  if (types.length > 0 && !types.includes(cart.customerType)) return nothing
  // A sum of prices may lie a hair below what it is.
  if (minimum > 0 && cart.subtotal + 1e-6 < minimum) return nothing
  const isFor = scopeOf(promotion)
  const lines = isFor ? cart.lines.filter(isFor) : cart.lines
  if (lines.length === 0) return nothing

  const taken = new Taken()
  const worth = lines.reduce((sum, line) => sum + line.gross, 0)
  const ofInvoice = discountOf[promotion.discount_type]({
    promotion,
    lines,
    worth,
    isForAll: isFor === null,
    // Only they have to look at the pieces by their price.
    sorted: (order) => (isFor ? cart[order].filter(isFor) : cart[order]),
    taken,
  })

  const money = (amount: number) => roundMoney(amount, cart.decimals)
  const invoice = money(Math.min(ofInvoice, worth))
  let total = invoice
  for (const [line, amount] of taken.lines) {
    const off = money(Math.min(amount, line.gross))
    amounts.set(line.lineId, off)
    total += off
  }
  return { ...nothing, invoice, total: money(total) }
}

/** Which lines the promotion is for; null when it is for all of them. */
function scopeOf({ discount_type, apply_to, category_id, product_id, rules }: Promotion) {
  const { product_ids: products = [] } = rules
  if (products.length > 0 || discount_type === 'bundle_price') {
    const wanted = setOf(products)
    return (line: Line) => wanted.has(line.productId)
  }
  if (apply_to === 'product') return (line: Line) => product_id !== null && line.productId === product_id
  if (apply_to === 'category') return (line: Line) => category_id !== null && line.category === category_id
  return null
}

/** A promotion for hundreds of products is asked after every scan. */
const sets = new WeakMap<readonly string[], ReadonlySet<string>>()

function setOf(ids: readonly string[]): ReadonlySet<string> {
  const known = sets.get(ids)
  if (known) return known
  const made = new Set(ids)
  sets.set(ids, made)
  return made
}

/** What has been taken off the lines so far. */
class Taken {
  readonly lines = new Map<Line, number>()

  add(line: Line, amount: number): void {
    if (amount > 0) this.lines.set(line, (this.lines.get(line) ?? 0) + amount)
  }

  /** Each part bears as much as it is worth. */
  spread(amount: number, parts: readonly { line: Line; worth: number }[]): void {
    const worth = parts.reduce((sum, part) => sum + part.worth, 0)
    if (worth > 0) for (const part of parts) this.add(part.line, (amount * part.worth) / worth)
  }
}

interface Application {
  promotion: Promotion
  lines: readonly Line[]
  worth: number
  isForAll: boolean
  sorted: (order: 'cheapest' | 'dearest') => readonly Line[]
  taken: Taken
}

const positive = (value: number | undefined): number =>
  value !== undefined && Number.isFinite(value) && value > 0 ? value : 0

/** Each takes off the lines what is theirs, and answers what comes off the whole invoice. */
const discountOf: Record<Promotion['discount_type'], (application: Application) => number> = {
  percentage({ promotion, lines, worth, isForAll, taken }) {
    const share = Math.min(100, positive(promotion.discount_value)) / 100
    if (isForAll) return worth * share
    for (const line of lines) taken.add(line, line.gross * share)
    return 0
  },

  fixed({ promotion, lines, worth, isForAll, taken }) {
    const amount = Math.min(worth, positive(promotion.discount_value))
    if (isForAll) return amount
    const parts = lines.map((line) => ({ line, worth: line.gross }))
    taken.spread(amount, parts)
    return 0
  },

  bogo({ promotion: { rules }, lines, sorted, taken }) {
    const buy = wholeNumber(rules.buy_qty)
    const get = wholeNumber(rules.get_qty)
    if (buy === 0 || get === 0) return 0
    const pieces = lines.reduce((sum, line) => sum + line.whole, 0)
    let free = Math.floor(pieces / (buy + get)) * get
    if (free === 0) return 0
    for (const line of sorted('cheapest')) {
      const given = Math.min(free, line.whole)
      taken.add(line, given * line.unitPrice)
      free -= given
      if (free === 0) break
    }
    return 0
  },

  mix_match({ promotion: { rules }, sorted, taken }) {
    const size = wholeNumber(rules.bundle_qty)
    const price = positive(rules.bundle_price)
    if (size === 0 || price === 0) return 0
    /** The group that has begun on an earlier line. */
    let group: { line: Line; worth: number }[] = []
    let missing = size
    for (const line of sorted('dearest')) {
      let left = line.whole
      if (missing < size) {
        const joining = Math.min(left, missing)
        group.push({ line, worth: joining * line.unitPrice })
        missing -= joining
        left -= joining
        if (missing > 0) continue
        const saving = group.reduce((sum, part) => sum + part.worth, 0) - price
        if (saving > 0) taken.spread(saving, group)
      }
      taken.add(line, Math.floor(left / size) * (size * line.unitPrice - price))
      const rest = left % size
      group = [{ line, worth: rest * line.unitPrice }]
      missing = size - rest
    }
    return 0
  },

  bundle_price({ promotion: { rules }, lines, taken }) {
    const price = positive(rules.bundle_price)
    const members = [...setOf(rules.product_ids ?? [])].map((id) =>
      lines.filter((line) => line.productId === id),
    )
    const counts = members.map((own) => own.reduce((sum, line) => sum + line.whole, 0))
    const bundles = counts.length > 0 ? Math.min(...counts) : 0
    if (price === 0 || bundles === 0) return 0
    // A product may lie on several lines: its first pieces belong to the bundles.
    const parts = members.flatMap((own) => {
      let left = bundles
      return own.map((line) => {
        const pieces = Math.min(left, line.whole)
        left -= pieces
        return { line, worth: pieces * line.unitPrice }
      })
    })
    const saving = parts.reduce((sum, part) => sum + part.worth, 0) - price * bundles
    if (saving > 0) taken.spread(saving, parts)
    return 0
  },

  qty_break({ promotion: { rules }, lines, taken }) {
    for (const line of lines) taken.add(line, breakDiscount(line, rules))
    return 0
  },
}

const wholeNumber = (value: number | undefined) => Math.floor(positive(value))

/** Each line by itself, with the highest break that its quantity reaches. */
function breakDiscount(line: Line, { breaks = [] }: PromotionRules): number {
  const reached = breaks.findLast(({ qty }) => qty > 0 && qty <= line.quantity + 1e-9)
  if (!reached) return 0
  const { price, pct } = reached
  if (price !== null && price > 0 && price < line.unitPrice) return (line.unitPrice - price) * line.quantity
  return (line.gross * Math.min(100, positive(pct ?? 0))) / 100
}
