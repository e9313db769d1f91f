/*
 * Rings up random carts with the till's own pricing and expects the server to take each of them
 * without a warning. One furnished store serves all carts of a case. The cart store is shared
 * state, so ringUp empties it first and then goes in a fixed order: goods, customer's prices, tax
 * rates, promotions, coupon. It answers a function rather than a sale, because the test sends the
 * same cart more than once. Carts without a customer are also sent a little too cheap, and that
 * must be refused.
 */
import { randomUUID } from 'node:crypto'
import { expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { round4 } from '#src/core/rounding.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { packLabel } from '#src/domain/catalogue/packs.ts'
import { posProductsApi, posTaxRatesApi } from '#src/domain/catalogue/pos-catalogue.ts'
import { pricingApi } from '#src/domain/catalogue/pricing.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { posCustomersApi } from '#src/domain/customers/pos-customers.ts'
import { computeRuleDiscounts } from '#src/domain/promotions/engine.ts'
import { normalizeStacking } from '#src/domain/promotions/promotion.ts'
import { runningPromotionsApi } from '#src/domain/promotions/running-promotions.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { couponsApi } from '#src/domain/sales/coupons.ts'
import { buildSaleItemsPayload, buildSalePayload } from '#src/domain/sales/sale-payload.ts'
import { randomPromotion } from '#tests/harness/promotions-by-hand.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newOption, newProduct, type saleOf, sell, type TestProduct } from '#tests/harness/till.ts'
import { addDishWithModifiers } from '../catalogue/add-dish.ts'
import { checkoutFigures } from './checkout-figures.ts'
import { openingForm } from './checkout-form.ts'
import { readCheckoutRules } from './checkout-rules.ts'
import { priceCartFor } from './price-cart-for.ts'
import { saleOfCheckout } from './sale-of-checkout.ts'

/** Goods of every kind, and customers with prices of their own. */
async function furnish(shop: TestStore) {
  const { owner } = shop
  // Answers the id of the new row, since the later rows point to it.
  const insert = async (table: string, row: Record<string, unknown>) =>
    String(((await owner.insert(table, row))[0] as { id: string }).id)
  // With the store's rate at 15, one product at zero percent makes carts with mixed tax.
  const free = await insert('tax_rates', { name: 'صفرية', rate: 0, kind: 'zero', zatca_code: 'Z' })
  // Goes into both the bundle and the dish's options. The stock is large, so that no cart of the
  // run fails for want of goods.
  const part = await newProduct(shop, { stock_qty: 1e6 })
  // The order counts: later code finds these by position. 0 is the dish with options and a
  // wholesale price, 1 is untaxed and costs less than one unit, 2 has a price tier, 3 comes in
  // packs of seven, and 4 is a service made of two parts.
  const goods = [
    await newProduct(shop, { sell_price: 7.35, wholesale_price: 6.2, stock_qty: 1e6 }),
    await newProduct(shop, { sell_price: 0.333, tax_rate_id: free, stock_qty: 1e6 }),
    await newProduct(shop, { sell_price: 10, stock_qty: 1e6, price_tiers: [{ qty: 5, price: 9.05 }] }),
    await newProduct(shop, {
      sell_price: 10,
      stock_qty: 1e6,
      units_json: [{ name: 'كرتون', factor: 7, price: 50 }],
    }),
    await newProduct(shop, {
      sell_price: 21.5,
      is_service: true,
      attrs: { bundle_components: [{ product_id: part.id, qty: 2 }] },
    }),
  ]
  const dish = goods[0] as TestProduct
  // One option makes the dish dearer, one cheaper, and one leaves its price alone.
  const options = await Promise.all(
    [2.25, -1.1, 0].map((price_delta) =>
      newOption(shop, dish, { price_delta, component_product_id: part.id, component_qty: 0.1 }),
    ),
  )
  // One list is given to a customer by name, the other is the store's default.
  const [list, standard] = [
    await insert('price_lists', { name: 'الموزعون' }),
    await insert('price_lists', { name: 'العامة', is_default: true }),
  ]
  // Here the quantity decides: on the first list the third product costs 8, but 7.777 from three
  // pieces on.
  await owner.insert('price_list_items', [
    { price_list_id: list, product_id: goods[2]?.id, price: 8, min_qty: 0 },
    { price_list_id: list, product_id: goods[2]?.id, price: 7.777, min_qty: 3 },
    { price_list_id: standard, product_id: goods[1]?.id, price: 0.3, min_qty: 2 },
  ])
  const saad = await insert('customers', { name: 'سعد', price_list_id: list })
  const mona = await insert('customers', { name: 'منى' })
  // The second customer has no list but a price of her own: 5.55 for the dish in place of 7.35.
  await owner.insert('customer_prices', { customer_id: mona, product_id: dish.id, price: 5.55 })
  // Enough points for the whole run: 25 carts, sold twice with 7 points each, take 350 at most.
  for (const p_customer_id of [saad, mona])
    await owner.rpc('loyalty_adjust', { p_customer_id, p_points: 5_000, p_note: 'هدية' })
  await owner.insert('coupons', { code: 'TEN', discount_value: 10 })
  const drinks = await insert('categories', { name: 'مشروبات' })
  // Just two of the five products are in the category, so a promotion on it reaches a part of a
  // mixed cart.
  await owner.update('products', { category_id: drinks }, { id: `in.(${goods[0]?.id},${goods[2]?.id})` })
  // The fixed seed draws the same numbers in every run.
  const random = seeded(27)
  const ids = goods.map(({ id }) => id)
  for (let count = 0; count < 8; count += 1)
    await insert('promotions', { name: `عرض ${count}`, ...randomPromotion(random, ids, [drinks]) })
  return { goods, options, customers: [saad, mona] }
}

type Furnished = Awaited<ReturnType<typeof furnish>>

/** As the till's own pricing does it at every change. */
async function givePromotions(till: ApiClient, customerType: string | null): Promise<void> {
  // Needs the final unit prices: the subtotal is worked out from the lines as they are now, less
  // their own discounts.
  const { items, applyRuleDiscounts } = cartStore.getState()
  const { settings, currency } = useAppStore.getState()
  applyRuleDiscounts(
    computeRuleDiscounts(await runningPromotionsApi.all(till), {
      lines: items,
      subtotal: items.reduce((sum, line) => sum + line.unitPrice * line.quantity - line.discount, 0),
      // Looks among the lines in the cart; a product that isn't there has no category.
      categoryOf: (id) => items.find((line) => line.productId === id)?.categoryId ?? null,
      customerType,
      stacking: normalizeStacking(settings.promotions_stacking),
      decimals: currency.decimals,
    }),
  )
}

/** Every price that the till asks for, also behind the cashier's back. */
const askedPrices = vi.spyOn(pricingApi, 'resolvePrice')

/** Fills the cart as a cashier does, and answers the sale that the payment sends. */
async function ringUp(till: ApiClient, random: () => number, { goods, options, customers }: Furnished) {
  const pick = <T>(all: readonly T[]) => all[Math.floor(random() * all.length)] as T
  const rules = readCheckoutRules(useAppStore.getState())
  const products = await posProductsApi.byIds(
    till,
    goods.map(({ id }) => id),
  )
  // Good for its actions only. The items in this snapshot get old with the first change, so later
  // steps call getState again.
  const cart = cartStore.getState()
  cart.clear()
  handoffStore.getState().clear()
  const useWholesale = rules.isWholesale
  // One to six lines, and the same product may be picked more than once.
  for (let count = 1 + Math.floor(random() * 6); count > 0; count--) {
    const product = pick(products) as PosProduct
    const [pack] = product.units_json
    const { bundle_components } = product.attrs
    // The options were made for the first product, so no other one is added as a dish.
    if (product.id === goods[0]?.id && random() < 0.6) {
      const chosen = options.filter(() => random() < 0.5)
      // The option is spread last: what it says of its component wins over these defaults.
      const choices = chosen.map((option) => ({ component_product_id: null, component_qty: 1, ...option }))
      await addDishWithModifiers(till, product, choices, '', { wholesale: useWholesale })
    } else if (pack && random() < 0.6) {
      // Whole packs, counted in pieces: three cartons are 21 pieces at 50 / 7 each, a price that
      // no rounding has touched yet.
      const qty = pack.factor * Math.ceil(random() * 100)
      cart.addItem(product, {
        qty,
        priceOverride: (pack.price ?? 0) / pack.factor,
        meta: { pack: packLabel(pack) },
      })
    } else {
      // Some goods are weighed, with up to four decimals. The 0.001 keeps the quantity above zero.
      const qty = random() < 0.3 ? round4(random() * 3 + 0.001) : Math.ceil(random() * 12)
      cart.addItem(product, {
        qty,
        useWholesale,
        ...(bundle_components ? { meta: { bundle_components }, bundleSets: 1e5 } : {}),
      })
    }
  }
  // The customer comes after the goods, so the full cart has to be priced again.
  const customer = random() < 0.5 ? await posCustomersApi.byId(till, pick(customers)) : null
  if (customer) await priceCartFor(till, customer, () => true)
  // A cashier changes his mind.
  if (random() < 0.3) cartStore.getState().updateQty(0, Math.ceil(random() * 8))
  // Adding goods or changing a quantity may leave a price request on its way. Without this wait
  // the sale could be built from prices that still change.
  await Promise.all(askedPrices.mock.results.map(({ value }) => value))
  cartStore.getState().resolveTaxRates(await posTaxRatesApi.all(till), rules.defaultTaxRate)
  await givePromotions(till, customer?.customer_type ?? null)
  if (random() < 0.3) cartStore.getState().setCoupon(await couponsApi.byCode(till, 'TEN'))

  const opened = openingForm({
    initialMethod: 'cash',
    autoConfirm: false,
    preselectedCustomerId: null,
    handoff: handoffStore.getState(),
    foodOrder: cartStore.getState().foodOrder,
    rules,
  })
  const redeemPoints = random() < 0.5 ? 7 : 0
  const form = { ...opened, fee: random() < 0.3 ? '12.5' : '', redeemPoints }
  // Read anew after the last change, so that figures and sale come from the same cart.
  const state = cartStore.getState()
  const figures = checkoutFigures(state, form, customer, rules)
  const sale = saleOfCheckout({
    form,
    figures,
    customer,
    rules,
    cart: state,
    source: null,
    heldId: null,
    userId: null,
    shiftId: null,
    now: new Date(),
  })
  // A new sale id at every call, or the server could take the second sending for a repetition of
  // the first.
  return () =>
    ({
      p_sale: buildSalePayload({ ...sale, id: randomUUID() }),
      p_items: buildSaleItemsPayload(sale.items),
    }) as unknown as ReturnType<typeof saleOf>
}

// Country, decimals of the currency, and the features switched on. Between them the cases cover
// retail and wholesale, and pricing with and without tiers.
it.each([
  ['a shop', 'SA', 2, { tiered_pricing: true, wholesale: false, promotions: true }],
  ['a wholesaler with three decimals', 'KW', 3, { tiered_pricing: true, wholesale: true, promotions: true }],
  ['a shop without decimals', 'IQ', 0, { tiered_pricing: false, wholesale: false, promotions: true }],
])(
  '%s: the server works out what the till did, whatever lies in the cart',
  async (_shop, country, decimals, p) => {
    const shop = await newStore({ country })
    const profile = await shop.owner.rpc('console_set_features', { p })
    // Both ways of combining promotions get a turn: 'best' in the case with three decimals, 'all'
    // in the others.
    const promotions_stacking = decimals === 3 ? 'best' : 'all'
    const settings = {
      country,
      tax_rate: '15',
      loyalty_enabled: '1',
      loyalty_redeem_value: '0.37',
      promotions_stacking,
    }
    await shop.owner.insert(
      'settings',
      Object.entries(settings).map(([key, value]) => ({ key, value })),
      { upsert: true },
    )
    const app = useAppStore.getState()
    // The till and the server must round alike, so the decimals are set here and in the store's
    // own row.
    useAppStore.setState({ currency: { ...app.currency, decimals } })
    await database().platform((db) => db.rows`update stores set decimals = ${decimals} where id = ${shop.id}`)
    app.setSettings(settings)
    useAppStore.setState({ profile: profile as never, tenant: null })
    cartStore.getState().setTieredPricing(p.tiered_pricing)
    const furnished = await furnish(shop)
    const cashier = await shop.as('cashier')
    // Seeded by the first letter of the country, so each case has its own carts, and the same ones
    // at every run.
    const random = seeded(country.charCodeAt(0))
    let promoted = 0
    for (let cart = 0; cart < 25; cart++) {
      const sale = await ringUp(cashier, random, furnished)
      const full = sale()
      const { p_sale, p_items } = full
      const shown = JSON.stringify({ cart, p_sale, p_items })
      if (shown.includes('rule_discounts')) promoted += 1
      // The same cart goes once as a sale made online and once as one synced later. A refusal is
      // turned into its message, so the comparison with an empty list shows what was wrong.
      const answers = [{}, { offline_synced: true }].map((way) => {
        const again = sale()
        return sell(cashier, { ...again, p_sale: { ...again.p_sale, ...way } }).then(
          ({ warnings }) => warnings,
          (error) => error.message,
        )
      })
      expect(await Promise.all(answers), shown).toEqual([[], []])
      // Two coins less are missed, so it was not charged more either.
      const less = 2.5 * 10 ** -decimals
      const [dearest, ...others] = p_items.toSorted((a, b) => b.total - a.total)
      // Left out are carts whose dearest line is smaller than the cut, and carts with a customer.
      if (!dearest || dearest.total < less || ('customer_id' in p_sale && p_sale.customer_id)) continue
      // The cut is 0.025 with two decimals and 2.5 with none. It is entered as a discount on the
      // line and taken from the sums too, so the sale still adds up and just the price is wrong.
      const cheaper = { ...dearest, discount: dearest.discount + less, total: dearest.total - less }
      const lower = {
        ...p_sale,
        id: randomUUID(),
        subtotal: p_sale.subtotal - less,
        total: p_sale.total - less,
      }
      const items = [cheaper, ...others].map((item) => ({ ...item, id: randomUUID() }))
      await expect(
        sell(cashier, { p_sale: lower, p_items: items } as typeof full),
        shown,
      ).rejects.toMatchObject({
        // A few coins can also be what an offer's least sum was reached by.
        message: expect.stringMatching(/موافقة مشرف|تغيّرت العروض/),
      })
    }
    // Guards the test itself: if promotions hardly ever applied, equal prices would say little
    // about them.
    expect(promoted).toBeGreaterThan(10)
  },
)
