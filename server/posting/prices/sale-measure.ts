import { round4, roundMoney } from '#src/core/rounding.ts'
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import type { LineCorrection, SaleCorrections } from '#src/domain/cart/corrections.ts'
import { type CouponTerms, couponDiscount } from '#src/domain/cart/coupon.ts'
import {
  lostOnTheWay,
  type MeasuredLine,
  measureSince,
  type TillPrices,
  totalOf,
} from '#src/domain/cart/measure.ts'
import { startingPrice } from '#src/domain/cart/unit-price.ts'
import {
  type ModifierChoice,
  priceWithModifiers,
  readModifierChoices,
} from '#src/domain/catalogue/modifiers.ts'
import type { PromotionTerms } from '#src/domain/promotions/promotion.ts'
import { claimedRules, leftOpen, type SaleInput, type SaleItemInput } from '../sale-input.ts'
import { worthOfFree } from './price-rights.ts'
import { type GivenDiscounts, givenDiscounts, sumOf } from './sale-promotions.ts'
import type { SourceDocument, SourceLine } from './source-documents.ts'

/** What goods cost and promotions took off at one time. */
export interface PriceTerms {
  prices: TillPrices
  /** Left out where the sale names none. */
  promotions?: PromotionTerms | null
}

/** What the price of a sale and the right to go below it follow from. */
export interface PriceFacts extends PriceTerms {
  settings: StoredSettings
  /** What has held since a queued sale was made, and holds no more. */
  former?: readonly PriceTerms[]
  coupon: CouponTerms | null
  /** The stored document that the cart was taken over from. */
  source: SourceDocument | null
  /** What a supervisor has allowed this cashier to take off this very cart; null without such a word. */
  approved: number | null
  /** So much may be missing from a payment. */
  smallChange: number
  mayDiscount: boolean
  isAdmin: boolean
}

export interface PriceObjection {
  /** For the cashier, who can still do something about it. */
  reason: string
  /** The same of a sale that has happened. */
  fault: string
  code: 'price_changed' | 'sale_refused'
  /** For the till to take over, or the sum that a supervisor has to allow. */
  details?: SaleCorrections | { needs_approval: number }
  /** What the sale should have cost. */
  due: number
}

export interface SaleMeasure {
  objection: PriceObjection | null
  /** What the sale gives away that this cashier may give on a supervisor's word alone: discounts, prices, free pieces. */
  given: number
}

export const missingApproval = 'الخصم اليدوي يحتاج صلاحية أو موافقة مشرف'
const missingOrChanged =
  'الخصم اليدوي يحتاج صلاحية أو موافقة مشرف — إن عُدّل عرض السعر بعد أن أخذته السلة فخذه إليها من جديد'
export const wrongSums = 'مبالغ الفاتورة لا تتطابق مع بنودها — أعد احتسابها ثم حاول مجدداً'

type Line = MeasuredLine & {
  item: SaleItemInput
  position: number
  /** Sold below every price that this sale may have. */
  short: number
  /** So many pieces that a document lends a lower price, and that have no other. */
  keeps: number
  /** Taken off by hand. */
  typed: number
  /** Taken off in the name of promotions beyond what they give; below zero where they give more. */
  claimed: number
}

/**
 * Works the sale out anew and says what is missing from its total. Rights, approvals and the sale's document allow prices,
 * discounts and free pieces; nothing allows another tax, other parts or a promotion that doesn't run.
 */
export function measureSale(
  sale: SaleInput,
  items: readonly SaleItemInput[],
  facts: PriceFacts,
): SaleMeasure {
  const { prices, former = [], settings, source } = facts
  const granted = grantedLines(items, source)
  const promoted = mostGiven([facts, ...former].map((terms) => givenDiscounts(sale, items, terms)))
  const lists = [prices, ...former.map((terms) => terms.prices)] as const
  const lines = items.map((item, position): Line => {
    const measured = measureSince(item, lists)
    const grant = granted.get(item.id)
    const own = item.quantity > 0 ? measured.least / item.quantity : 0
    const lent = (grant?.pieces ?? [])
      .map(({ of, quantity }) => ({ quantity, price: lentPrice(of, item, measured.options) }))
      .filter(({ price }) => price < own - lostOnTheWay)
    const least = lent.reduce((sum, { price, quantity }) => sum - (own - price) * quantity, measured.least)
    const asked = item.quantity > 0 ? measured.sold / item.quantity : 0
    const claimed = sumOf(claimedRules(item))
    return {
      ...measured,
      item,
      position,
      short: least - measured.sold > lostOnTheWay ? least - measured.sold : 0,
      keeps: lent
        .filter(({ price }) => price <= asked + lostOnTheWay)
        .reduce((sum, { quantity }) => sum + quantity, 0),
      typed: Math.max(0, item.discount - claimed - (grant?.discount ?? 0)),
      claimed: claimed - (promoted.lines[position] ?? 0),
    }
  })
  const discount = sale.discount - sumOf(claimedRules(sale)) + promoted.invoice
  const promised = Math.min(discount, promisedDiscount(sale, items, facts) + promoted.invoice)
  const defaultTaxRate = Math.min(...lists.map((list) => list.defaultTaxRate))
  const due = (without: (line: Line) => number, taken: number) =>
    totalOf(
      lines.map((line) => ({
        net: line.item.total + line.claimed + without(line),
        taxRate: Math.max(line.item.tax_rate, line.taxRate),
      })),
      { discount: taken, fee: sale.extra_fee },
      { ...prices, defaultTaxRate },
    )
  const isShort = (total: number) => total - sale.total > 1.001 * 10 ** -prices.decimals

  /** What only a supervisor's word allows this cashier. */
  function givenAway(): number {
    const off = lines.reduce((sum, { typed }) => sum + typed, discount - promised)
    if (facts.mayDiscount) {
      const mustAsk = storeSetting('require_supervisor_pin', settings)
      return mustAsk && isShort(due(({ typed }) => typed, promised)) ? off : 0
    }
    const free = lines.reduce((sum, { item, least }) => {
      const pieces = item.free_qty - (granted.get(item.id)?.free ?? 0)
      return sum + worthOfFree(pieces, item.quantity > 0 ? least / item.quantity : 0)
    }, 0)
    return isShort(inFull) || free > 0 ? lines.reduce((sum, { short }) => sum + short, off + free) : 0
  }

  const asAllowed = due(() => 0, discount)
  const inFull = due(({ short, typed }) => short + typed, promised)
  const given = facts.isAdmin ? 0 : round4(givenAway())
  const mayNot = given > 0 && (facts.approved === null || given > facts.approved + 10 ** -prices.decimals)
  const isBeyondRules = isShort(asAllowed)
  const isWrong = isBeyondRules || lines.some((line) => line.off.parts || line.off.optionParts)
  if (!mayNot && !isWrong) return { objection: null, given }
  const total = mayNot ? inFull : asAllowed
  const promotions = isBeyondRules ? facts.promotions : null
  const objection = objectionTo(sale, lines, mayNot ? given : 0, { ...facts, promotions })
  return { objection: { ...objection, due: total }, given }
}

const mostGiven = (given: readonly GivenDiscounts[]): GivenDiscounts => {
  const worth = ({ lines, invoice }: GivenDiscounts) => lines.reduce((sum, amount) => sum + amount, invoice)
  return given.reduce((most, one) => (worth(one) > worth(most) ? one : most))
}

/** What comes off the whole sale without anybody's word, beside promotions. */
function promisedDiscount(
  sale: SaleInput,
  items: readonly SaleItemInput[],
  { settings, coupon, source, prices }: PriceFacts,
): number {
  const subtotal = items.reduce((sum, item) => sum + item.total, 0)
  const byCoupon = sale.coupon_code && coupon ? couponDiscount(coupon, subtotal) : 0
  const byPoints = sale.loyalty_redeem * pointValue(settings)
  return roundMoney(Math.min(subtotal, byCoupon + byPoints + (source?.discount ?? 0)), prices.decimals)
}

export const pointValue = (settings: StoredSettings): number =>
  storeSetting('loyalty_enabled', settings) ? storeSetting('loyalty_redeem_value', settings) : 0

interface Grant {
  /** All others of the line have the till's price. */
  pieces: { of: SourceLine; quantity: number }[]
  discount: number
  free: number
}

/** What the document grants each line. */
function grantedLines(items: readonly SaleItemInput[], source: SourceDocument | null): Map<string, Grant> {
  const granted = new Map<string, Grant>()
  if (!source) return granted
  const left = new Map(source.lines.map((line) => [line, line.quantity]))
  // The same product may stand there at several prices: the cheapest piece is that of the cheapest line.
  const byPrice = (a: { unit_price: number }, b: { unit_price: number }) => a.unit_price - b.unit_price
  const linesOf = Map.groupBy(source.lines.toSorted(byPrice), (line) => line.product_id)
  for (const item of items.toSorted(byPrice)) {
    let open = item.quantity
    const grant: Grant = { pieces: [], discount: 0, free: 0 }
    for (const line of linesOf.get(item.product_id ?? '') ?? []) {
      if (line.sold_by && line.sold_by !== item.id) continue
      const part = Math.min(open, left.get(line) ?? 0)
      if (part <= 0) continue
      open -= part
      left.set(line, (left.get(line) ?? 0) - part)
      grant.pieces.push({ of: line, quantity: part })
      grant.discount += (line.discount * part) / line.quantity
      grant.free += (line.free_qty * part) / line.quantity
    }
    granted.set(item.id, grant)
  }
  return granted
}

/** The lines with pieces that were made for the sale's document: all others have to be on the shelf. */
export const madeLines = (items: readonly SaleItemInput[], source: SourceDocument | null): Set<string> =>
  new Set(
    [...grantedLines(items, source)].flatMap(([id, { pieces }]) =>
      pieces.some(({ of }) => of.is_made) ? id : [],
    ),
  )

/**
 * A document's price is for the options that stand there: what the till has added costs what it does. What it took off a dish
 * of an order goes, too; in other documents callers have written themselves what options cost.
 */
function lentPrice(line: SourceLine, { meta }: SaleItemInput, options: Line['options']): number {
  const agreed = readModifierChoices(line.meta ?? {})
  const sold = new Set([...options.map(({ id }) => id), ...choiceIds(readModifierChoices(meta ?? {}))])
  const added = options.filter(({ id }) => !choiceIds(agreed).includes(id))
  const gone = line.sold_by ? agreed.filter((choice) => !sold.has(choice.option_id)) : []
  const less = gone.map(({ price_delta }) => ({ price_delta: -price_delta }))
  return priceWithModifiers(line.unit_price, [...added, ...less])
}

const choiceIds = (choices: readonly ModifierChoice[]) => choices.map((choice) => choice.option_id)

/** Names what is off, so that the till can put it on its lines and the next press goes through. */
function objectionTo(
  sale: SaleInput,
  lines: readonly Line[],
  given: number,
  { prices, promotions, source, smallChange }: PriceFacts,
): Omit<PriceObjection, 'due'> {
  const found = lines.flatMap((line) => {
    const correction = correctionOf(line, given > 0 && line.short > 0, prices)
    return whatIsOff(correction) ? { line, correction } : []
  })
  const rules = promotions
    ? [sale, ...lines.map(({ item }) => item)].flatMap(claimedRules).map(({ rule_id }) => rule_id)
    : []
  if (found.length === 0 && rules.length === 0) {
    if (given === 0) return { reason: wrongSums, fault: wrongSums, code: 'sale_refused' }
    // The till asks a supervisor for this sum and sends the sale again.
    const details = { needs_approval: round4(given + leftOpen(sale, smallChange)) }
    // Of all documents, quotations alone bring discounts of lines along.
    const isQuoted = sale.source_document?.kind === 'quotation' && lines.some(({ typed }) => typed > 0)
    const reason = isQuoted ? missingOrChanged : missingApproval
    return { reason, fault: missingApproval, code: 'sale_refused', details }
  }
  const details = {
    lines: found.map(({ correction }) => correction),
    rules: [...new Set(rules)],
    ...(promotions && { promotions }),
  }
  const objection = { code: 'price_changed', details } as const
  const nameOf = ({ product, item }: Line) => product?.name ?? item.product_name
  if (found.length === 0) {
    const reason = 'تغيّرت العروض السارية — راجع الإجمالي ثم أكّد مرة أخرى'
    return { ...objection, reason, fault: 'خصم أكبر مما تمنحه العروض' }
  }
  const fault = found.map(({ line, correction }) => `${nameOf(line)} (${whatIsOff(correction)})`).join('، ')
  if (found.some(({ correction }) => whatIsOff(correction) !== priceAlone)) {
    const reason = `تغيّرت بنود منذ أُضيفت إلى السلة: ${fault} — راجع الإجمالي ثم أكّد مرة أخرى`
    return { ...objection, reason, fault }
  }
  const named = found.map(({ line }) => `${nameOf(line)} ${line.price.toFixed(Math.max(2, prices.decimals))}`)
  const present = named.join('، ')
  // The cart may hold the document as it was before somebody changed it: only the present one grants its prices.
  const reason = source
    ? `الأسعار الحالية: ${present} — إن عُدّل المستند بعد أن أخذته السلة فخذه إليها من جديد، وإلا فالبيع بأقل منها يحتاج صلاحية أو موافقة مشرف`
    : `الأسعار الحالية: ${present} — البيع بأقل منها يحتاج صلاحية أو موافقة مشرف`
  return { ...objection, reason, fault }
}

const priceAlone = 'السعر'

const whatIsOff = ({ price, options, tax, parts }: LineCorrection): string =>
  [price && priceAlone, options && 'الإضافات', tax && 'الضريبة', parts && 'المكوّنات']
    .filter(Boolean)
    .join('، ')

function correctionOf(line: Line, isTooCheap: boolean, prices: TillPrices): LineCorrection {
  const { product, off, position, item, options, taxRate } = line
  const hasOptionsOff = off.optionParts || (isTooCheap && off.optionPrices)
  return {
    position,
    product_id: item.product_id,
    ...(isTooCheap &&
      off.price &&
      product && {
        price: {
          unit: line.price,
          ...(line.keeps > 0 && line.keeps < item.quantity && { except: round4(line.keeps) }),
          start: startingPrice(product, prices.isWholesale),
          price_tiers: product.price_tiers,
        },
      }),
    ...(hasOptionsOff && {
      options: options.map(({ id, products: _, ...option }) => ({ option_id: id, ...option })),
    }),
    ...(off.tax && { tax: { tax_rate_id: product?.tax_rate_id ?? null, rate: taxRate } }),
    ...(off.parts && { parts: [...(product?.parts ?? [])] }),
  }
}
