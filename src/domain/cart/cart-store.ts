/*
 * Keeps the till's one cart in a zustand store and offers the actions that change it. An action
 * reads the current state, lets a helper work out new lines, and returns a refusal before anything
 * is written. Prices come in two steps: one known here is set at once, and a customer's list may
 * answer later through the resolver, when the state must be read again because the cashier has
 * gone on. Helpers hand back the same line or list where nothing changed, and screens rely on that
 * identity. Removing and replacing lines goes through one function that decides whether the cart
 * has ended.
 */
import { createStore, useStore } from 'zustand'
import { newId } from '#src/core/new-id.ts'
import { round4 } from '#src/core/rounding.ts'
import type { PosProduct, TaxRate } from '../catalogue/records.ts'
import { resolveTaxRate } from '../catalogue/tax.ts'
import { type AddItemOptions, planAddition } from './adding.ts'
import {
  type CartState,
  changedLine,
  changedLines,
  type FoodOrderDraft,
  isBegun,
  newCart,
  newFoodOrder,
  type PriceResolver,
  type SpecialPrices,
  wholeNumbers,
  withLine,
} from './cart-state.ts'
import { type SaleCorrections, withCorrection } from './corrections.ts'
import type { CartCoupon } from './coupon.ts'
import { agreedPrice, type BatchPick, type CartLine } from './line.ts'
import { furtherPieces, priceRequest, withMore, withResolvedPrice, withSpecialPrice } from './repricing.ts'
import { planRuleDiscounts, type RuleDiscountRequest } from './rule-discounts.ts'

/**
 * A field left out keeps the line's own value. A blank note counts as none, and a price given here
 * is treated as typed by hand.
 */
export type LinePatch = {
  quantity?: number
  unitPrice?: number
  note?: string | null
  /** Written over the line's own; a null or undefined value takes its key away. */
  meta?: Readonly<Record<string, unknown>>
}

/**
 * An empty customer id counts as no customer.
 */
export type CustomerPricing = {
  customerId: string | null
  listName: string | null
  specials: SpecialPrices
}

/** Why an action was refused, in words for the cashier; null when it was done. */
type Refusal = string | null

/**
 * Actions that change a line by its index do nothing when there is no such line; patchLine goes by
 * id and refuses instead, since its line may have gone in the meantime.
 */
type CartActions = {
  setTieredPricing(on: boolean): void
  setResolver(resolver: PriceResolver | null): void
  select(index: number | null): void
  patchFoodOrder(patch: Partial<FoodOrderDraft>): void
  resetFoodOrder(): void
  addItem(product: PosProduct, options?: AddItemOptions): Refusal
  updateQty(index: number, quantity: number): Refusal
  removeItem(index: number): void
  updateDiscount(index: number, amount: number): void
  updatePrice(index: number, price: number): void
  updateFreeQty(index: number, quantity: number): Refusal
  updateSerials(index: number, serials: readonly string[]): void
  updateSerialSelection(index: number, serials: readonly string[], serialIds: readonly string[]): void
  updateBatchPicks(index: number, picks: readonly BatchPick[]): void
  patchLine(lineId: string, patch: LinePatch): Refusal
  applyRuleDiscounts(requests: readonly RuleDiscountRequest[]): void
  setCoupon(coupon: CartCoupon | null): void
  /** Only the lines. */
  replaceItems(items: readonly CartLine[]): void
  /** Another cart: a recalled or handed-over one. One that was in a till before brings the id of its sale along. */
  setItems(items: readonly CartLine[], saleId?: string): void
  clear(): void
  resolveTaxRates(rates: readonly TaxRate[], defaultRate: number): void
  applyCustomerPrices(prices: SpecialPrices): void
  clearCustomerPrices(): void
  /** What the server has said of the sale of these lines: it changes what is off, and nothing else. */
  takeCorrections(sold: readonly CartLine[], corrections: SaleCorrections): void
  /** Fails when a price cannot be had; the lines then keep theirs. */
  applyPriceList(pricing: CustomerPricing): Promise<void>
}

/** Lines whose prices are asked for at the same time. */
const askedAtOnce = 6

/** The cart of the till. It lives as long as the page. */
export const cartStore = createStore<CartState & CartActions>()((set, get) => {
  // Writes nothing when the index has no line. A patch with equal values gives back the same line
  // and list, but a new array counts as a change even with equal contents. Lowering price or
  // quantity may shrink the discount as well.
  const patchAt = (index: number, patch: (line: CartLine) => Partial<CartLine>) => {
    const { items } = get()
    const line = items[index]
    if (line) set({ items: withLine(items, index, changedLine(line, patch(line))) })
  }

  /** Asks for the line's price behind the cashier's back; without an answer the line keeps what it has. */
  async function reprice(lineId: string): Promise<void> {
    const { items, resolver, priceCustomerId } = get()
    const line = items.find((item) => item.lineId === lineId)
    // Without a chosen customer there is no list to ask, and a typed price must not be
    // overwritten.
    if (!resolver || priceCustomerId === null || !line || line.manualPrice) return
    const asked = priceRequest(line, get())
    const price = await resolver(asked)
    // Read again after the wait, because the lines may have changed. The request goes along with
    // the answer, so that a price for an earlier quantity can be told from a current one.
    const state = get()
    const settled = changedLines(state.items, (item) =>
      item.lineId === lineId ? withResolvedPrice(item, asked, price, state) : item,
    )
    if (settled !== state.items) set({ items: settled })
  }
  // The catch keeps a failed request from becoming an unhandled rejection; the line simply keeps
  // its price.
  const repriceBehind = (lineId: string) => void reprice(lineId).catch(() => undefined)

  /**
   * Whatever takes the last line away ends the cart: the next customer has no prices and no approvals of this one. An order
   * goes on with all that was typed for it, and may get another dish.
   */
  const withLines = (items: readonly CartLine[]): Partial<CartState> => {
    const { items: before, tieredPricingEnabled, resolver, foodOrder, saleId } = get()
    // Only the step from some lines to none ends the cart. One that was empty already keeps its
    // sale id and its chosen customer.
    if (items.length > 0 || before.length === 0) return { items }
    // False when no order was begun, and spreading false adds nothing, so the new cart's own id
    // and blank order stand. A begun order puts its id back over the new one.
    const order = isBegun(foodOrder) && { foodOrder, saleId }
    return { ...newCart(), tieredPricingEnabled, resolver, ...order }
  }

  return {
    ...newCart(),

    setTieredPricing: (tieredPricingEnabled) => set({ tieredPricingEnabled }),
    setResolver: (resolver) => set({ resolver }),
    select: (selectedRow) => set({ selectedRow }),
    patchFoodOrder: (patch) => set(({ foodOrder }) => ({ foodOrder: { ...foodOrder, ...patch } })),
    resetFoodOrder: () => set({ foodOrder: newFoodOrder() }),

    // The plan carries either a refusal or the whole new list with the id of the line concerned.
    // Lines and kitchen flag are written in one step, and an order that had been sent counts as
    // unsent again.
    addItem(product, options) {
      const state = get()
      const plan = planAddition(state, product, options)
      if (plan.refusal !== null) return plan.refusal
      const { foodOrder } = state
      set({
        items: plan.items,
        ...(foodOrder.sentToKitchen && { foodOrder: { ...foodOrder, sentToKitchen: false } }),
      })
      // Only after the lines are stored, as the line is looked up in the store. It appears at once
      // with the price known here, and the customer's list follows.
      repriceBehind(plan.lineId)
      return null
    },

    updateQty(index, wanted) {
      const { items, tieredPricingEnabled, removeItem } = get()
      const line = items[index]
      // Rounded before the checks, so that a remainder too small to keep counts as zero and
      // removes the line, and the stock is compared without floating-point noise.
      const quantity = round4(wanted)
      if (!line) return null
      if (quantity <= 0) {
        removeItem(index)
        return null
      }
      const refusal = beyondStock(line, quantity)
      if (refusal) return refusal
      // The growth may open a line of its own: with two pieces at an agreed price, asking for
      // three leaves those two and prices the third apart. Hence the returned id is repriced and
      // not the line at the index.
      const grown = withMore(items, index, quantity, tieredPricingEnabled)
      set({ items: grown.items })
      repriceBehind(grown.lineId)
      return null
    },

    removeItem(index) {
      const { items, selectedRow } = get()
      if (!items[index]) return
      const isAfter = selectedRow !== null && selectedRow > index
      // With row 2 selected, removing row 0 gives 1, and removing row 2 itself gives null. The
      // lines are spread last, so that a cart which ends here also resets the selection.
      set({
        selectedRow: isAfter ? selectedRow - 1 : selectedRow === index ? null : selectedRow,
        ...withLines(items.toSpliced(index, 1)),
      })
    },

    updateDiscount: (index, discount) => patchAt(index, () => ({ discount })),

    // The manual mark keeps later list prices off the line, and the label goes because it named
    // where the old price came from.
    updatePrice: (index, unitPrice) =>
      patchAt(index, () => ({ unitPrice, manualPrice: true, priceLabel: null })),

    // Paid and free pieces leave the same shelf: 12 and 9 make 21 and are refused at a stock of
    // 20. A stock of zero or less sets no limit, and a negative wish counts as 0.
    updateFreeQty(index, quantity) {
      const line = get().items[index]
      if (!line) return null
      const freeQty = Math.max(0, quantity)
      const sum = round4(line.quantity + freeQty)
      if (line.stockQty > 0 && sum > line.stockQty) {
        const [wanted, stock] = wholeNumbers(sum, line.stockQty)
        return `الكمية + المجاني (${wanted}) تتجاوز المخزون (${stock})`
      }
      patchAt(index, () => ({ freeQty }))
      return null
    },

    // Blank entries are dropped after trimming, so an empty input row does not count as a serial.
    updateSerials: (index, serials) =>
      patchAt(index, () => ({ serials: serials.map((serial) => serial.trim()).filter(Boolean) })),

    updateSerialSelection: (index, serials, serialIds) => patchAt(index, () => ({ serials, serialIds })),

    updateBatchPicks: (index, batchPicks) => patchAt(index, () => ({ batchPicks })),

    patchLine(lineId, patch) {
      const index = get().items.findIndex((item) => item.lineId === lineId)
      // An unknown id gives index -1, which reads as undefined and ends in the refusal below.
      const line = get().items[index]
      if (!line) return 'البند لم يُعثر عليه في السلة'
      const refusal = patchRefusal(line, patch)
      if (refusal) return refusal
      const { quantity = line.quantity, unitPrice, note, meta } = patch
      // The quantity is set in place, without the tier prices or the splitting of updateQty. Batch
      // picks and serial ids were chosen for the old quantity, so a new one empties them.
      patchAt(index, () => ({
        quantity,
        ...(unitPrice !== undefined && { unitPrice, manualPrice: true, priceLabel: null }),
        ...(quantity !== line.quantity && { batchPicks: [], serialIds: [] }),
        ...(note !== undefined && { note: note?.trim() || null }),
        ...(meta && { meta: mergedMeta(line.meta, meta) }),
      }))
      return null
    },

    applyRuleDiscounts(requests) {
      // No plan means that nothing would change; skipping the write keeps the state object the
      // same and wakes no screen.
      const plan = planRuleDiscounts(get(), requests)
      if (plan) set(plan)
    },

    setCoupon: (coupon) => set({ coupon }),

    // An empty list ends the cart just as removing the last line does.
    replaceItems: (items) => set(withLines([...items])),

    // Without an id from the caller a fresh one is made for each call. The lines are spread last:
    // emptying a filled cart this way starts a new sale, whatever id was passed.
    setItems: (items, saleId = newId()) =>
      // The promotions of another day, or of another customer, are worked out anew.
      set({
        saleId,
        selectedRow: null,
        invoiceRuleDiscounts: [],
        promotionTerms: null,
        ...withLines(
          items.map((line) => (line.ruleDiscounts.length > 0 ? { ...line, ruleDiscounts: [] } : line)),
        ),
      }),

    // Drops a begun order too, unlike losing the last line. The resolver and the tier switch
    // belong to the till and not to the customer, so they stay.
    clear() {
      const { tieredPricingEnabled, resolver } = get()
      set({ ...newCart(), tieredPricingEnabled, resolver })
    },

    // Lines whose rate stays the same remain the same objects, and if that holds for all of them
    // nothing is written.
    resolveTaxRates(rates, defaultRate) {
      const { items } = get()
      const taxed = changedLines(items, (line) =>
        changedLine(line, { taxRate: resolveTaxRate(rates, line.taxRateId, defaultRate) }),
      )
      if (taxed !== items) set({ items: taxed })
    },

    // Works without waiting, from prices already at hand; an empty map takes the special prices
    // back.
    applyCustomerPrices: (customerPrices) =>
      set(({ items, tieredPricingEnabled }) => ({
        customerPrices,
        items: changedLines(items, (line) => withSpecialPrice(line, customerPrices, tieredPricingEnabled)),
      })),

    clearCustomerPrices: () => get().applyCustomerPrices(new Map()),

    takeCorrections(sold, { lines, rules, promotions }) {
      // Positions refer to the list as it was sent, so they are turned into line ids first. Lines
      // may have been removed since, and an index into today's cart would hit the wrong one.
      const corrections = new Map(lines.map((line) => [sold[line.position]?.lineId, line]))
      const { items, tieredPricingEnabled, applyRuleDiscounts } = get()
      // A document lends its price to its own pieces: further ones become a line of their own.
      const pieces = items.flatMap((line) => {
        // With five pieces of which the document covers two, the line keeps 2 at its agreed price
        // and the other 3 get a line of their own. The correction moves over to that new line, so
        // that the agreed price is not touched.
        const correction = corrections.get(line.lineId)
        const kept = correction?.price?.except
        if (!correction || !kept || kept >= line.quantity) return line
        const more = furtherPieces(line, round4(line.quantity - kept), tieredPricingEnabled)
        corrections.delete(line.lineId)
        corrections.set(more.lineId, correction)
        const priceLabel = line.priceLabel ?? agreedPrice
        return [changedLine(line, { quantity: kept, manualPrice: true, priceLabel }), more]
      })
      // The flattened list is a new array even when nothing was split, so its length decides;
      // otherwise the old list goes on and can keep its identity.
      const corrected = changedLines(pieces.length > items.length ? pieces : items, (line) => {
        const correction = corrections.get(line.lineId)
        const categoryId = promotions?.categories[line.productId]
        return changedLine(
          correction ? withCorrection(line, correction) : line,
          categoryId === undefined ? {} : { categoryId },
        )
      })
      set({ items: corrected, ...(promotions && { promotionTerms: promotions }) })
      // An amount of 0 takes the rule's discount off, so each rule named by the server is dropped.
      applyRuleDiscounts(rules.map((ruleId) => ({ ruleId, amount: 0, label: '' })))
      // Last, because the questions are built from the stored, corrected lines. Only those with a
      // corrected price ask again.
      for (const line of corrected) if (corrections.get(line.lineId)?.price) repriceBehind(line.lineId)
    },

    async applyPriceList({ customerId, listName, specials }) {
      const priceCustomerId = customerId || null
      // Set before the first question, so that goods added while the answers are under way are
      // already priced for this customer.
      set({ priceCustomerId, priceListName: listName, customerPrices: specials })
      const { items, resolver } = get()
      if (!resolver || priceCustomerId === null) {
        get().applyCustomerPrices(specials)
        return
      }
      // Typed prices are left out. Each request is kept beside its line id, to be compared with
      // the line when the answer is in.
      const requests = items
        .filter((line) => !line.manualPrice)
        .map((line) => ({ lineId: line.lineId, asked: priceRequest(line, get()) }))
      const answers = new Map<string, { asked: (typeof requests)[number]['asked']; price: number }>()
      // Fourteen lines go out as 6, 6 and 2. A failure leaves the loop before any line is written,
      // so there is no cart with half its prices from the list.
      for (let start = 0; start < requests.length; start += askedAtOnce) {
        await Promise.all(
          requests.slice(start, start + askedAtOnce).map(async ({ lineId, asked }) => {
            answers.set(lineId, { asked, price: await resolver(asked) })
          }),
        )
      }
      // The cashier may have gone on meanwhile: only the lines that are still there, and still as asked, take a price.
      const state = get()
      const repriced = changedLines(state.items, (line) => {
        const answer = answers.get(line.lineId)
        return answer ? withResolvedPrice(line, answer.asked, answer.price, state) : line
      })
      if (repriced !== state.items) set({ items: repriced })
    },
  }
})

/** The part of the cart that a screen reads; it is drawn again only when that part changes. */
export const useCart = <T>(selector: (cart: CartState & CartActions) => T): T => useStore(cartStore, selector)

/**
 * Stock of zero or less is taken as no limit, and asking for exactly what is there is allowed.
 */
function beyondStock(line: CartLine, quantity: number): Refusal {
  if (line.stockQty <= 0 || quantity <= line.stockQty) return null
  const [wanted, stock] = wholeNumbers(quantity, line.stockQty)
  return `الكمية (${wanted}) تتجاوز المخزون (${stock})`
}

function patchRefusal(line: CartLine, { quantity, unitPrice }: LinePatch): Refusal {
  if (quantity !== undefined) {
    // Written as a negation so that not-a-number is refused as well; a plain comparison with zero
    // would let it pass.
    if (!(quantity > 0)) return 'الكمية يجب أن تكون أكبر من صفر'
    const refusal = beyondStock(line, quantity)
    if (refusal) return refusal
  }
  // A price of 0 is accepted, so goods can be given away.
  return unitPrice !== undefined && unitPrice < 0 ? 'السعر لا يكون سالباً' : null
}

/** A null or undefined value takes its key away. */
export const mergedMeta = (own: CartLine['meta'], patch: CartLine['meta']): CartLine['meta'] =>
  Object.fromEntries(
    Object.entries({ ...own, ...patch }).filter(([, value]) => value !== null && value !== undefined),
  )
