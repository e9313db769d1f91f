import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { type CouponTerms, couponDiscount, couponRefusal } from '#src/domain/cart/coupon.ts'
import type { UnderpricedLine } from './price-rights.ts'
import type { RunningPromotion } from './running-promotions.ts'
import {
  bundleComponents,
  modifierComponents,
  ruleDiscounts,
  type SaleInput,
  type SaleItemInput,
} from './sale-input.ts'
import type { SourceDocument } from './source-documents.ts'

export interface SaleProduct {
  id: string
  name: string
  cost_price: number
  is_service: boolean
  is_active: boolean
  track_batch: boolean
  warranty_months: number
}

/** What the store knows about a sale before it is posted. */
export interface SaleFacts {
  settings: StoredSettings
  customer: { name: string; balance: number; credit_limit: number; loyalty_points: number } | null
  coupon: (CouponTerms & { id: string }) | null
  /** Of those that the sale names. */
  promotions: ReadonlyMap<string, RunningPromotion>
  /** The stored document that the cart was taken over from. */
  source: SourceDocument | null
  underpriced: readonly UnderpricedLine[]
  /** A supervisor's word for this cashier's discounts that no sale has used up yet. */
  hasApproval: boolean
  mayDiscount: boolean
  isAdmin: boolean
  /** How many days before the store's today the sale is dated. */
  daysOff: number
  /** The store's wall clock. */
  now: Date
}

/** Cents may be lost between lines rounded one by one and a total rounded once. */
const tolerance = (items: readonly SaleItemInput[]) => 0.011 + items.length * 0.0051

/** Price and quantity travel with four decimals: the more pieces, or the dearer, the more that leaves open. */
const lineTolerance = ({ quantity, unit_price }: SaleItemInput) => 0.011 + (quantity + unit_price) * 0.00006

export interface SaleObjection {
  reason: string
  code?: string
  details?: unknown
}

/** Everything that speaks against the sale, in the order in which a cashier should hear it. */
export function saleObjections(
  sale: SaleInput,
  items: readonly SaleItemInput[],
  facts: SaleFacts,
): SaleObjection[] {
  const withReason = (reason: string): SaleObjection => ({ reason })
  return [
    ...sumObjections(sale, items).map(withReason),
    ...dateObjections(facts).map(withReason),
    ...discountObjections(sale, items, facts),
    ...creditObjections(sale, facts).map(withReason),
    ...loyaltyObjections(sale, facts).map(withReason),
  ]
}

function sumObjections(sale: SaleInput, items: readonly SaleItemInput[]): string[] {
  const close = (a: number, b: number) => Math.abs(a - b) <= tolerance(items)
  const subtotal = items.reduce((sum, item) => sum + item.total, 0)
  const lineTaxes = items.reduce((sum, item) => sum + item.tax_amount, 0)
  const addsUp =
    items.every(
      (item) => item.quantity > 0 && item.free_qty >= 0 && item.unit_price >= 0 && item.discount >= -0.0001,
    ) &&
    items.every(
      (item) => Math.abs(item.unit_price * item.quantity - item.discount - item.total) <= lineTolerance(item),
    ) &&
    close(subtotal, sale.subtotal) &&
    close(sale.subtotal - sale.discount + sale.tax + sale.extra_fee, sale.total) &&
    // The fee may be taxed too, never the other way round.
    sale.tax >= lineTaxes - tolerance(items) &&
    sale.tax <= lineTaxes + sale.extra_fee + tolerance(items) &&
    sale.discount >= 0 &&
    sale.extra_fee >= 0 &&
    sale.total >= 0 &&
    sale.paid >= 0 &&
    sale.credit_party_amount >= 0 &&
    sale.credit_party_amount <= (sale.credit_party_id ? sale.total : 0)
  return addsUp ? [] : ['مبالغ الفاتورة لا تتطابق مع بنودها — أعد احتسابها ثم حاول مجدداً']
}

/** A device's clock may be a day off; more than that is a sale of another day, which the store must allow. */
function dateObjections(facts: SaleFacts): string[] {
  const isAllowed = Math.abs(facts.daysOff) <= 1 || storeSetting('backdate_sales_enabled', facts.settings)
  return isAllowed ? [] : ['تاريخ الفاتورة غير مسموح به — إن لم تختره فصحّح ساعة هذا الجهاز ثم أعد المحاولة']
}

export const missingApproval = 'الخصم اليدوي يحتاج صلاحية أو موافقة مشرف'

function discountObjections(
  sale: SaleInput,
  items: readonly SaleItemInput[],
  facts: SaleFacts,
): SaleObjection[] {
  const refusedCoupon = sale.coupon_code ? couponRefusal(facts.coupon, sale.subtotal, facts.now) : null
  if (refusedCoupon) return [{ reason: refusedCoupon }]
  if (facts.hasApproval || !needsApproval(sale, items, facts)) return []
  const cheap = tooCheap(items, facts)
  if (cheap.length === 0) return [{ reason: missingApproval }]
  // The price may have risen while the goods lay in the cart: then the till takes over what this names.
  const prices = cheap.map(({ name, price }) => `${name} ${price.toFixed(2)}`).join('، ')
  return [
    {
      reason: `الأسعار الحالية: ${prices} — البيع بأقل منها يحتاج صلاحية أو موافقة مشرف`,
      code: 'price_changed',
      details: cheap.map(({ current }) => current),
    },
  ]
}

/** Whether the sale gives away what only a supervisor's word allows this cashier: a discount, a price, free pieces. */
export function needsApproval(sale: SaleInput, items: readonly SaleItemInput[], facts: SaleFacts): boolean {
  if (facts.isAdmin) return false
  const isDiscounted = typedDiscount(sale, items, facts) > tolerance(items)
  if (facts.mayDiscount) return isDiscounted && storeSetting('require_supervisor_pin', facts.settings)
  return isDiscounted || items.some((item) => item.free_qty > 0) || tooCheap(items, facts).length > 0
}

/** Lines below every price of the product that the sale's document does not grant either. */
function tooCheap(items: readonly SaleItemInput[], facts: SaleFacts): UnderpricedLine[] {
  if (facts.underpriced.length === 0) return []
  const prices = new Map(items.map((item) => [item.id, item.unit_price]))
  const granted = grantedLines(items, facts.source)
  return facts.underpriced.filter(
    ({ itemId }) =>
      (prices.get(itemId) ?? 0) < (granted.get(itemId)?.price ?? Number.POSITIVE_INFINITY) - 0.0001,
  )
}

/** What the document grants each line: a price, where it holds all the pieces, and what may be taken off. */
function grantedLines(items: readonly SaleItemInput[], source: SourceDocument | null) {
  const granted = new Map<string, { price: number; discount: number }>()
  if (!source) return granted
  const left = new Map(source.lines.map((line) => [line, line.quantity]))
  // The same product may stand there at several prices: the cheapest piece is that of the cheapest line.
  const byPrice = (a: { unit_price: number }, b: { unit_price: number }) => a.unit_price - b.unit_price
  const linesOf = Map.groupBy(source.lines.toSorted(byPrice), (line) => line.product_id)
  for (const item of items.toSorted(byPrice)) {
    let open = item.quantity
    const grant = { price: 0, discount: 0 }
    for (const line of linesOf.get(item.product_id ?? '') ?? []) {
      const part = Math.min(open, left.get(line) ?? 0)
      if (part <= 0) continue
      open -= part
      left.set(line, (left.get(line) ?? 0) - part)
      grant.price += (line.unit_price * part) / item.quantity
      grant.discount += (line.discount * part) / line.quantity
    }
    granted.set(item.id, { ...grant, price: open > 0.0001 ? Number.POSITIVE_INFINITY : grant.price })
  }
  return granted
}

/** The discount that a handed-over cart carries for its whole document. */
const documentRule = 'handoff_discount'

/** What somebody typed, as opposed to what promotions, a coupon, loyalty points or the sale's document took off. */
function typedDiscount(sale: SaleInput, items: readonly SaleItemInput[], facts: SaleFacts): number {
  const granted = grantedLines(items, facts.source)
  const claimed = new Map<string, { amount: number; worth: number }>()
  /** What of a discount no rule claims. */
  const unclaimed = (discount: number, meta: SaleInput['meta'], worth: number) => {
    let open = discount
    for (const [id, alike] of Map.groupBy(ruleDiscounts(meta?.rule_discounts), (rule) => rule.rule_id)) {
      const amount = alike.reduce((sum, rule) => sum + rule.amount, 0)
      const part = Math.min(Math.max(0, open), amount)
      const before = claimed.get(id) ?? { amount: 0, worth: 0 }
      claimed.set(id, { amount: before.amount + part, worth: before.worth + worth })
      open -= part
    }
    return open
  }
  const worthOf = (item: SaleItemInput) => item.unit_price * item.quantity
  const goods = items.reduce((sum, item) => sum + worthOf(item), 0)
  const coupon = sale.coupon_code && facts.coupon ? couponDiscount(facts.coupon, sale.subtotal) : 0
  const onInvoice =
    unclaimed(sale.discount, sale.meta, goods) - coupon - sale.loyalty_redeem * pointValue(facts)
  const onLines = items.reduce((sum, item) => {
    const open = unclaimed(item.discount, item.meta, worthOf(item)) - (granted.get(item.id)?.discount ?? 0)
    return sum + Math.max(0, open)
  }, 0)
  const beyondRules = [...claimed].reduce((sum, [id, claim]) => {
    const promotion = facts.promotions.get(id)
    const byPromotion = promotion ? mostOff(promotion, Math.min(goods, claim.worth)) : 0
    const most = id === documentRule ? (facts.source?.discount ?? 0) : byPromotion
    return sum + Math.max(0, claim.amount - most)
  }, 0)
  return Math.max(0, onInvoice) + onLines + beyondRules
}

/** The most that a promotion can take off goods of this worth, whichever they are. */
function mostOff({ discount_type, discount_value, rules }: RunningPromotion, worth: number): number {
  const rule = (key: string) => Math.max(0, Number(rules[key] ?? 0) || 0)
  switch (discount_type) {
    case 'percentage':
      return (worth * Math.min(100, discount_value)) / 100
    case 'fixed':
      return discount_value
    case 'bogo':
      return (worth * rule('get_qty')) / (rule('buy_qty') + rule('get_qty') || 1)
    case 'bundle_price':
    case 'mix_match':
      return Math.max(0, worth - rule('bundle_price'))
  }
  return worth
}

function creditObjections(sale: SaleInput, facts: SaleFacts): string[] {
  if (sale.payment_method === 'credit' && !sale.customer_id) return ['يجب اختيار العميل للبيع الآجل']
  // Whatever the method is called: what is not paid goes on the customer's account.
  const unpaid = sale.total - sale.credit_party_amount - sale.paid
  if (!facts.customer || unpaid < 0.011) return []
  // What they had paid in advance lowers their balance until the sale has used it up.
  const due = unpaid + (sale.credit_party_id === sale.customer_id ? sale.credit_party_amount : 0)
  const { balance, credit_limit: limit } = facts.customer
  const warns = storeSetting('credit_limit_mode', facts.settings) === 'warn'
  if (limit <= 0 || warns || balance + due <= limit + 0.005) return []
  const figure = (amount: number) => amount.toFixed(2)
  return [
    `تجاوز سقف الدين: ${figure(balance)} + ${figure(due)} = ${figure(balance + due)} > الحد ${figure(limit)}`,
  ]
}

function loyaltyObjections(sale: SaleInput, facts: SaleFacts): string[] {
  if (sale.loyalty_redeem <= 0) return []
  const enough = facts.customer && facts.customer.loyalty_points + 0.0001 >= sale.loyalty_redeem
  return enough && pointValue(facts) > 0 ? [] : ['رصيد نقاط الولاء لا يكفي']
}

const isLoyal = (facts: SaleFacts) => storeSetting('loyalty_enabled', facts.settings)
const pointValue = (facts: SaleFacts) =>
  isLoyal(facts) ? storeSetting('loyalty_redeem_value', facts.settings) : 0

/** Points that the sale earns: so many for each hundred of its total. */
export const earnedPoints = (sale: SaleInput, facts: SaleFacts): number =>
  sale.loyalty_earn > 0 && isLoyal(facts)
    ? (sale.total / 100) * storeSetting('loyalty_earn_rate', facts.settings)
    : 0

export interface LeavingGoods {
  itemId: string
  productId: string
  quantity: number
}

/**
 * What leaves the shelf for each line: the parts of a bundle, the ingredients of a recipe, else the product itself, and
 * what its modifiers add. Services leave nothing.
 */
export function goodsLeaving(
  items: readonly SaleItemInput[],
  products: ReadonlyMap<string, SaleProduct>,
  recipes: ReadonlyMap<string, readonly { product_id: string; qty: number }[]>,
): LeavingGoods[] {
  return items.flatMap((item) => {
    const units = item.quantity + item.free_qty
    const bundle = bundleComponents(item.meta?.bundle_components)
    const recipe = (item.product_id && recipes.get(item.product_id)) || []
    const itself = item.product_id ? [{ product_id: item.product_id, qty: 1 }] : []
    const parts = bundle.length > 0 ? bundle : recipe.length > 0 ? recipe : itself
    const extras = modifierComponents(item.meta?.modifiers).map((modifier) => ({
      product_id: modifier.component_product_id,
      qty: modifier.component_qty,
    }))
    return [...parts, ...extras]
      .filter((part) => products.get(part.product_id)?.is_service === false)
      .map((part) => ({ itemId: item.id, productId: part.product_id, quantity: part.qty * units }))
  })
}

export interface Batch {
  id: string
  product_id: string
  qty: number
  is_expired: boolean
}

export interface BatchDraw {
  itemId: string
  productId: string
  batchId: string | null
  quantity: number
}

/**
 * Says which batches the goods come from: those that were picked, then the first to expire. Expired ones are drawn on
 * only when the goods have already left; what no batch holds comes from none.
 */
export function drawBatches(
  goods: readonly LeavingGoods[],
  picks: ReadonlyMap<string, readonly { batch_id: string; qty: number }[]>,
  tracked: (productId: string) => boolean,
  batches: readonly Batch[],
  alreadyHappened: boolean,
): { draws: BatchDraw[]; short: Set<string>; expired: Set<string> } {
  const left = new Map(batches.map((batch) => [batch.id, batch.qty]))
  const batchesOf = Map.groupBy(batches, (batch) => batch.product_id)
  const short = new Set<string>()
  const expired = new Set<string>()
  const draws = goods.flatMap(({ itemId, productId, quantity }): BatchDraw[] => {
    if (!tracked(productId)) return [{ itemId, productId, batchId: null, quantity }]
    const own = batchesOf.get(productId) ?? []
    const picked = picks.get(itemId) ?? []
    const order = [
      ...picked.flatMap((pick) =>
        own.filter((batch) => batch.id === pick.batch_id).map((batch) => ({ batch, most: pick.qty })),
      ),
      ...own.filter((batch) => !batch.is_expired).map((batch) => ({ batch, most: Number.POSITIVE_INFINITY })),
      ...(alreadyHappened ? own.filter((batch) => batch.is_expired) : []).map((batch) => ({
        batch,
        most: Number.POSITIVE_INFINITY,
      })),
    ]
    let open = quantity
    const taken: BatchDraw[] = []
    for (const { batch, most } of order) {
      const part = Math.min(open, most, left.get(batch.id) ?? 0)
      if (part <= 1e-9) continue
      left.set(batch.id, (left.get(batch.id) ?? 0) - part)
      if (batch.is_expired) expired.add(productId)
      taken.push({ itemId, productId, batchId: batch.id, quantity: part })
      open -= part
    }
    if (open > 1e-9) {
      short.add(productId)
      taken.push({ itemId, productId, batchId: null, quantity: open })
    }
    return taken
  })
  return { draws, short, expired }
}
