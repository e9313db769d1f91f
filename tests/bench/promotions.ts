/*
 * Runs the promotion engine and the cart store in this process, without a server or a browser. A
 * cart of 100 lines is changed 1,000 times, and after each change only the working out of the
 * discounts and their storing are timed. Random promotions and quantities come from one seeded
 * generator, so the order of its calls decides what is measured.
 */
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { cartSubtotal } from '#src/domain/cart/totals.ts'
import { posProduct } from '#src/domain/catalogue/records.ts'
import { computeRuleDiscounts } from '#src/domain/promotions/engine.ts'
import { promotion } from '#src/domain/promotions/promotion.ts'
import { randomPromotion } from '#tests/harness/promotions-by-hand.ts'
import { seeded } from '#tests/harness/seeded.ts'

const ids = Array.from({ length: 100 }, (_, place) => `product-${place}`)
const categories = ['drinks', 'bread', 'fruit', 'sweets']
const goods = ids.map((id, place) =>
  posProduct.parse({
    id,
    name: `صنف ${place}`,
    sell_price: 1 + ((place * 37) % 90) / 4,
    category_id: categories[place % 4],
    stock_qty: 1_000_000,
  }),
)

/** What follows a scan before the line can be drawn: all promotions are worked out anew, and their discounts put on the cart. */
export async function bench(): Promise<Array<{ name: string; value: string; aim?: string }>> {
  const random = seeded(100)
  const running = ids.map((id) =>
    promotion.parse({ id: `offer of ${id}`, name: 'عرض', ...randomPromotion(random, ids, categories) }),
  )
  const cart = cartStore.getState()
  // The store is shared by the whole process, so the cart is emptied before and after.
  cart.clear()
  for (const product of goods) cart.addItem(product, { qty: 1 + Math.floor(random() * 12) })
  const times: number[] = []
  for (let scan = 0; scan < 1_000; scan += 1) {
    const place = scan % goods.length
    // The quantity is read from a fresh state, as the one taken above does not follow later
    // changes.
    cart.updateQty(place, (cartStore.getState().items[place]?.quantity ?? 0) + 1)
    const { items, applyRuleDiscounts } = cartStore.getState()
    const start = performance.now()
    const discounts = computeRuleDiscounts(running, {
      lines: items,
      subtotal: cartSubtotal(items),
      // Cuts off the eight characters of "product-" and repeats the rule by which the goods got
      // their category: product-37 gives 37 % 4 = 1, bread.
      categoryOf: (id) => categories[Number(id.slice(8)) % 4] ?? null,
      customerType: null,
    })
    applyRuleDiscounts(discounts)
    times.push(performance.now() - start)
  }
  cart.clear()
  // The first 200 runs are dropped as warm-up, which has to happen before sorting. Of the 800
  // left, index 760 is taken, so 39 are slower at most.
  const steady = times.slice(200).sort((a, b) => a - b)
  const slowest = steady[Math.floor(steady.length * 0.95)] ?? 0
  return [
    {
      name: '100 promotions over a cart of 100 lines, with their discounts on it (95 of 100 changes)',
      value: `${slowest.toFixed(2)} ms`,
      aim: 'under 2 ms',
    },
  ]
}
