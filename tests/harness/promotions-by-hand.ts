/*
 * Works out discounts by brute force and makes up random promotions to try them on.
 * `discountsByHand` first asks `oneByHand` about each promotion alone, as if there were no other,
 * and only then adds the answers up or keeps the best one. Within `oneByHand` amounts gather
 * unrounded per line in `off`, and are capped and rounded once at the end.
 */
import type { Promotion } from '#src/domain/promotions/promotion.ts'

export type HandLine = { lineId: string; productId: string; quantity: number; unitPrice: number }

/**
 * Without `stacking` the promotions add up, without `decimals` money has two, and a `customerType`
 * of null counts as retail.
 */
export type HandContext = {
  subtotal: number
  categoryOf: (productId: string) => string | null
  customerType: string | null
  stacking?: 'all' | 'best'
  decimals?: number
}

/** One thing on the counter. */
type Piece = { line: HandLine; price: number }

/**
 * What promotions give, worked out as somebody would do it with the goods on the counter, piece by piece: slow, and without
 * a line of the engine that it is held against. Answers what comes off each line and off the whole invoice.
 */
export function discountsByHand(
  promotions: readonly Promotion[],
  lines: readonly HandLine[],
  context: HandContext,
): { lines: Map<string, number>; invoice: number } {
  const each = promotions.map((promotion) => oneByHand(promotion, lines, context))
  const worth = each.map(({ off, invoice }) =>
    [...off.values()].reduce((sum, amount) => sum + amount, invoice),
  )
  const highest = Math.max(...worth)
  // Of promotions worth the same, the first wins; the tolerance keeps float noise from deciding.
  const winner = worth.findIndex((total) => Math.abs(total - highest) < 1e-9)
  const all = { lines: new Map<string, number>(), invoice: 0 }
  each.forEach(({ off, invoice }, place) => {
    if (context.stacking === 'best' && place !== winner) return
    all.invoice += invoice
    for (const line of lines) {
      const before = all.lines.get(line.lineId) ?? 0
      // A line never gives more than it costs: if 7 and then 5 come off a line of 10, the second
      // gets only 3.
      const left = line.quantity * line.unitPrice - before
      all.lines.set(line.lineId, before + Math.max(0, Math.min(left, off.get(line.lineId) ?? 0)))
    }
  })
  return all
}

function oneByHand(promotion: Promotion, all: readonly HandLine[], context: HandContext) {
  const { discount_type: type, discount_value: value, rules, apply_to, category_id, product_id } = promotion
  const off = new Map<string, number>()
  const coin = 10 ** (context.decimals ?? 2)
  const rounded = () => {
    // The small addition lifts halves that floats put just below: 1.005 becomes 1.01, not 1.00.
    // Lines without a discount get a 0.
    for (const line of lines) {
      const amount = Math.min(off.get(line.lineId) ?? 0, line.quantity * line.unitPrice)
      off.set(line.lineId, Math.round(amount * coin + 1e-6) / coin)
    }
    return off
  }
  const take = (line: HandLine, amount: number) => off.set(line.lineId, (off.get(line.lineId) ?? 0) + amount)
  const isFor = (types: readonly string[]) => types.includes(context.customerType ?? 'retail')
  const listed = rules.product_ids ?? []
  // A list of products overrules `apply_to`, and a bundle goes by its list alone.
  const lines = all.filter(({ productId }) => {
    if (type === 'bundle_price' || listed.length > 0) return listed.includes(productId)
    if (apply_to === 'product') return productId === product_id
    return apply_to === 'all' || context.categoryOf(productId) === category_id
  })
  const isLeftOut = rules.customer_types?.length && !isFor(rules.customer_types)
  // The minimum is held against the subtotal of the context, not against the matching lines.
  if (isLeftOut || context.subtotal < promotion.min_amount - 1e-6) return { off, invoice: 0 }

  const sum = lines.reduce((total, line) => total + line.quantity * line.unitPrice, 0)
  const isEverything = apply_to === 'all' && listed.length === 0
  if (type === 'percentage' || type === 'fixed') {
    const amount = type === 'fixed' ? Math.min(value, sum) : (sum * Math.min(value, 100)) / 100
    if (isEverything) return { off, invoice: Math.round(amount * coin + 1e-6) / coin }
    // Shared out by worth: a fixed 10 on lines of 30 and 10 takes 7.50 and 2.50.
    for (const line of lines) take(line, (amount * line.quantity * line.unitPrice) / sum)
  }
  if (type === 'qty_break') {
    for (const line of lines) {
      // The last break reached counts, so `breaks` has to stand in ascending order. With breaks at
      // 3 and 10, a quantity of 12 takes the second; at a price of 8 instead of 10 that gives 24.
      const [reached] = (rules.breaks ?? []).filter(({ qty }) => qty <= line.quantity).toReversed()
      if (reached?.price && reached.price < line.unitPrice)
        take(line, line.quantity * line.unitPrice - line.quantity * reached.price)
      else if (reached?.pct) take(line, (line.quantity * line.unitPrice * reached.pct) / 100)
    }
  }

  // Only whole pieces take part: a quantity of 2.7 lays down two.
  const pieces = lines.flatMap((line): Piece[] =>
    Array.from({ length: Math.floor(line.quantity) }, () => ({ line, price: line.unitPrice })),
  )
  // Sells a group for one price and spreads the saving by piece price: 12 and 8 for 15 take off 3
  // and 2. A group that is no dearer than the price gives nothing.
  const together = (group: readonly Piece[], price: number) => {
    const whole = group.reduce((total, piece) => total + piece.price, 0)
    for (const piece of group) if (whole > price) take(piece.line, (piece.price * (whole - price)) / whole)
  }
  const { buy_qty: buy = 0, get_qty: get = 0, bundle_qty: size = 0, bundle_price: price = 0 } = rules
  if (type === 'bogo') {
    // Buy 2, get 1 with seven pieces: two full rounds, so the two cheapest are free.
    const free = Math.floor(pieces.length / (buy + get)) * get
    for (const piece of pieces.toSorted((a, b) => a.price - b.price).slice(0, free))
      take(piece.line, piece.price)
  }
  if (type === 'mix_match') {
    // Groups form from the dearest down, and what is left over at the end keeps its price.
    const dearest = pieces.toSorted((a, b) => b.price - a.price)
    while (dearest.length >= size) together(dearest.splice(0, size), price)
  }
  if (type === 'bundle_price') {
    const own = listed.map((id) => pieces.filter(({ line }) => line.productId === id))
    // The scarcest product sets the number: three of one and two of another make two bundles.
    const bundles = Math.min(...own.map(({ length }) => length))
    together(
      own.flatMap((each) => each.slice(0, bundles)),
      price * bundles,
    )
  }
  return { off: rounded(), invoice: 0 }
}

/** The columns of some promotion for some of these products and categories. */
export function randomPromotion(
  random: () => number,
  products: readonly string[],
  categories: readonly string[],
): Record<string, unknown> {
  const upTo = (most: number) => 1 + Math.floor(random() * most)
  const some = <Item>(all: readonly Item[]) => all[upTo(all.length) - 1] as Item
  const several = () => [...new Set([some(products), some(products), some(products)])]
  const type = some(['percentage', 'fixed', 'bogo', 'bundle_price', 'mix_match', 'qty_break'])
  const scope = some([
    {},
    { apply_to: 'category', category_id: some(categories) },
    { apply_to: 'product', product_id: some(products) },
  ])
  // Rules are drawn for each type, whichever was chosen. The breaks ascend, as `oneByHand` needs
  // them.
  const rules: Record<string, object> = {
    bogo: { buy_qty: upTo(4), get_qty: upTo(2) },
    bundle_price: { bundle_price: upTo(20) },
    mix_match: { bundle_qty: 1 + upTo(4), bundle_price: upTo(25) },
    qty_break: {
      breaks: [
        { qty: 3, pct: upTo(30) },
        { qty: 10, price: upTo(8) },
      ],
    },
  }
  // A fixed discount goes in quarters from 0.25 to 10. A bundle always gets a product list and
  // never a scope.
  return {
    discount_type: type,
    discount_value: type === 'percentage' ? upTo(60) : type === 'fixed' ? upTo(40) / 4 : 0,
    min_amount: random() < 0.3 ? upTo(40) : 0,
    ...(type !== 'bundle_price' && scope),
    rules: {
      ...rules[type],
      ...((type === 'bundle_price' || random() < 0.2) && { product_ids: several() }),
      ...(random() < 0.2 && { customer_types: [some(['retail', 'wholesale'])] }),
    },
  }
}
