/*
 * Drives the cart store through its public actions and compares the state that results, with
 * refusals checked word for word in Arabic. The store is a single module-wide object, so it is
 * emptied before each test and lines are read afresh after each step. Prices come from three
 * sides: the product itself, a customer's special prices and a resolver that answers later. The
 * price-list tests hold the resolver's promises open and settle them by hand, to show which late
 * answers still count. Identity checks with toBe stand beside value checks, because untouched
 * lines have to remain the same objects.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { PriceRequest } from '../catalogue/pricing.ts'
import { type PosProduct, posProduct } from '../catalogue/records.ts'
import { cartStore } from './cart-store.ts'
import { cartCoupon } from './coupon.ts'

/**
 * A function and not a constant: zustand puts a new state object in place on a change, so a kept
 * result would go on showing the old lines.
 */
const cart = () => cartStore.getState()
const lines = () => cart().items.map(({ productId, quantity, unitPrice }) => [productId, quantity, unitPrice])
/**
 * Throws with the index, so that a missing line fails here and not later as a property read on
 * undefined.
 */
const line = (index = 0) => {
  const found = cart().items[index]
  if (!found) throw new Error(`no line ${index}`)
  return found
}
/**
 * The fields are spread over the parsed record, so they bypass the schema and can override the
 * defaults of price 10 and stock 100.
 */
const product = (id: string, fields: Partial<PosProduct> = {}) => ({
  ...posProduct.parse({ id, name: id, sell_price: 10, stock_qty: 100, is_active: true }),
  ...fields,
})
/**
 * From 10 pieces one costs 9 and from 50 it costs 8; below 10 the sell price of 10 holds.
 */
const tiers = [
  { qty: 10, price: 9 },
  { qty: 50, price: 8 },
]

/**
 * Adds 3 to a dish: on a base of 10 the dish costs 13, which the corrections test below starts
 * from.
 */
const cheese = {
  group_id: 'g',
  group_name: 'إضافات',
  option_id: 'cheese',
  name: 'جبن',
  price_delta: 3,
  component_product_id: null,
  component_qty: 1,
}

// Clearing keeps the resolver and the tier switch, so both are put back by hand; otherwise one
// test's resolver would price the lines of the next.
beforeEach(() => {
  cart().clear()
  cart().setResolver(null)
  cart().setTieredPricing(true)
})

describe('adding', () => {
  // Notes are compared trimmed, so the two cold teas become one line of 2, while different meta
  // opens a third line.
  it('joins equal lines, and leaves every other line untouched', () => {
    cart().addItem(product('rice'))
    cart().addItem(product('tea'), { note: ' بارد ' })
    const rice = line()
    cart().addItem(product('tea'), { note: 'بارد' })
    cart().addItem(product('tea'), { meta: { modifiers: [{ option_id: 'milk' }] } })
    expect(lines()).toEqual([
      ['rice', 1, 10],
      ['tea', 2, 10],
      ['tea', 1, 10],
    ])
    // The very same object, not an equal one: a screen that reads this line must not be drawn
    // again.
    expect(line()).toBe(rice)
  })

  // A stock of 2 stops neither 3 nor 40. As updateQty refuses above any positive stock of the
  // line, the line of such a product cannot carry that 2 as its limit.
  it('has no end of what is made when somebody wants it', () => {
    const bun = product('bun', { has_recipe: true, stock_qty: 2 })
    expect([cart().addItem(bun, { qty: 3 }), cart().updateQty(0, 40)]).toEqual([null, null])
    expect(lines()).toEqual([['bun', 40, 10]])
  })

  // The pack's price and meta keep it apart from single pieces: 12 + 12 gives 24 at 8, and the
  // singles make 2 at 10.
  it('sells single pieces at their own price beside a cheaper pack', () => {
    const pack = { qty: 12, priceOverride: 8, meta: { pack: 'علبة × 12' } }
    cart().addItem(product('pills'))
    cart().addItem(product('pills'), pack)
    cart().addItem(product('pills'))
    cart().addItem(product('pills'), pack)
    expect(lines()).toEqual([
      ['pills', 2, 10],
      ['pills', 24, 8],
    ])
  })

  // Two tea lines of 1 with different notes are in the cart already, so 2 more make 4. A stock of
  // 3 refuses that although no single line exceeds it, and the refused call leaves the same items
  // array behind.
  it.each([
    ['over all lines of the product', { stock_qty: 3 }, {}, 'الكمية المطلوبة (4) تتجاوز المخزون المتاح (3)'],
    ['nothing left', { stock_qty: 0 }, {}, 'المنتج "tea" غير متوفر في المخزون'],
    [
      'a bundle, whatever its own stock says',
      { is_service: true },
      { bundleSets: 0 },
      'الطقم "tea" غير متوفر — أحد مكوّناته نفد من المخزون',
    ],
    [
      'more sets than the parts allow',
      {},
      { bundleSets: 3 },
      'الكمية المطلوبة (4) تتجاوز المتاح من الطقم "tea" (3)',
    ],
  ])('refuses %s', (_rule, fields, options, refusal) => {
    cart().addItem(product('tea'))
    cart().addItem(product('tea'), { note: 'حار' })
    const before = cart().items
    expect(cart().addItem(product('tea', fields), { qty: 2, ...options })).toBe(refusal)
    expect(cart().items).toBe(before)
  })

  // Rice reaches 10 pieces with its second addition, and the whole line drops to 9. The later tea
  // joins the line with the forced price and takes its 12. Fifty nuts would cost 8 by tier, but
  // the customer's 4 comes first.
  it('prices by force, else the customer, else the quantity reached, else wholesale or retail', () => {
    cart().addItem(product('rice', { price_tiers: tiers }), { qty: 9 })
    cart().addItem(product('rice', { price_tiers: tiers }))
    cart().addItem(product('oil', { wholesale_price: 7 }), { useWholesale: true })
    cart().addItem(product('tea'), { priceOverride: 12 })
    cart().addItem(product('tea'))
    cart().applyCustomerPrices(new Map([['nut', 4]]))
    cart().addItem(product('nut', { price_tiers: tiers }), { qty: 50 })
    expect(lines()).toEqual([
      ['rice', 10, 9],
      ['oil', 1, 7],
      ['tea', 2, 12],
      ['nut', 50, 4],
    ])
  })

  // Only the sent flag falls back; the number of guests survives the addition.
  it('sends a changed order to the kitchen again', () => {
    cart().patchFoodOrder({ sentToKitchen: true, guests: 4 })
    cart().addItem(product('tea'))
    expect(cart().foodOrder).toMatchObject({ sentToKitchen: false, guests: 4 })
  })
})

describe('editing a line', () => {
  // Gives a, b and c at rows 0, 1 and 2 with one piece each, so the tiers do not apply yet.
  beforeEach(() => {
    for (const id of ['a', 'b', 'c']) cart().addItem(product(id, { stock_qty: 20, price_tiers: tiers }))
  })

  // Row 2 is c. Taking a away moves the selection to 1, where c now stands; taking row 1 away then
  // removes the selected line itself, which leaves no selection and only b.
  it('a quantity of 0 takes it out, and the selection stays on its line', () => {
    cart().select(2)
    cart().updateQty(0, 0)
    expect(cart().selectedRow).toBe(1)
    cart().updateQty(1, 0)
    expect([cart().selectedRow, lines()]).toEqual([null, [['b', 1, 10]]])
  })

  // Twelve pieces reach the tier of 9 and drop the batch picks. Free pieces share the same stock:
  // 12 + 9 is 21 against 20.
  it('checks the stock, reprices and forgets what was picked for the old quantity', () => {
    cart().updateBatchPicks(0, [{ batchId: 'x', batchNumber: '1', qty: 1, expiryDate: null }])
    expect(cart().updateQty(0, 21)).toBe('الكمية (21) تتجاوز المخزون (20)')
    expect(cart().updateQty(0, 12)).toBeNull()
    expect(line()).toMatchObject({ quantity: 12, unitPrice: 9, batchPicks: [] })
    expect(cart().updateFreeQty(0, 9)).toBe('الكمية + المجاني (21) تتجاوز المخزون (20)')
  })

  // Not-a-number is refused like zero. The second patch drops size through its null but keeps
  // color, and a blank note becomes null. The typed 3 then survives 12 pieces, where the tier
  // would give 9.
  it('by its id', () => {
    const { lineId } = line(1)
    expect(cart().patchLine('gone', {})).toBe('البند لم يُعثر عليه في السلة')
    expect(cart().patchLine(lineId, { quantity: Number.NaN })).toBe('الكمية يجب أن تكون أكبر من صفر')
    expect(cart().patchLine(lineId, { unitPrice: -1 })).toBe('السعر لا يكون سالباً')
    cart().patchLine(lineId, { meta: { size: 'L', color: 'red' }, note: 'هدية' })
    cart().patchLine(lineId, { unitPrice: 3, meta: { size: null }, note: ' ' })
    expect(line(1)).toMatchObject({ unitPrice: 3, manualPrice: true, meta: { color: 'red' }, note: null })
    cart().updateQty(1, 12)
    expect(line(1).unitPrice).toBe(3)
  })
})

// In binary floating point 0.1 + 0.2 comes out slightly above 0.3, so without rounding the last of
// the shelf could not be sold. The refusal shows three decimals because 0.4 and 0.3 would both
// read 0 as whole numbers.
it('weights add up to the whole shelf, and a refusal says what is missing', () => {
  const cheese = product('cheese', { stock_qty: 0.3 })
  cart().addItem(cheese, { qty: 0.1 })
  expect(cart().addItem(cheese, { qty: 0.2 })).toBeNull()
  expect(lines()).toEqual([['cheese', 0.3, 10]])
  expect(cart().addItem(cheese, { qty: 0.1 })).toBe('الكمية المطلوبة (0.400) تتجاوز المخزون المتاح (0.300)')
})

// Seven pieces are worth 70, which still covers the 60. Going back to 10 first makes 100 the base
// for the next step: 60 × 20 / 100 is 12. At a price of 3 the two pieces are worth 6, and 12 × 6 /
// 20 is 3.6.
it('a discount shrinks with a line that is worth less than it', () => {
  cart().addItem(product('rice'), { qty: 10 })
  cart().updateDiscount(0, 60)
  cart().updateQty(0, 7)
  expect(line().discount).toBe(60)
  cart().updateQty(0, 10)
  cart().updateQty(0, 2)
  expect(line().discount).toBe(12)
  cart().updatePrice(0, 3)
  expect(line().discount).toBe(3.6)
})

// The 50 is cut to the line's 3 × 10, the label is trimmed, and an empty label gives way to the
// rule's id. Sending the same rules again must not even replace the state object. An amount of 0
// takes promo off and leaves vip alone.
it('rule discounts replace their own rule, never exceed the line, and rest when nothing changes', () => {
  cart().addItem(product('rice'), { qty: 3 })
  cart().addItem(product('tea'))
  const { lineId } = line()
  const rules = [
    { ruleId: 'promo', amount: 50, label: ' عرض ', lineId },
    { ruleId: 'vip', amount: 5, label: '' },
  ]
  const tea = line(1)
  cart().applyRuleDiscounts(rules)
  expect(line().ruleDiscounts).toEqual([{ ruleId: 'promo', amount: 30, label: 'عرض' }])
  expect(cart().invoiceRuleDiscounts).toEqual([{ ruleId: 'vip', amount: 5, label: 'vip' }])
  expect(line(1)).toBe(tea)
  const before = cart()
  cart().applyRuleDiscounts(rules)
  expect(cart()).toBe(before)
  cart().applyRuleDiscounts([{ ruleId: 'promo', amount: 0, label: '' }])
  expect([line().ruleDiscounts, cart().invoiceRuleDiscounts.length]).toEqual([[], 1])
})

describe('a customer’s price list', () => {
  /** Answers when the test says so, the latest question first. */
  function slowResolver(priceOf: (request: PriceRequest) => number) {
    const asked: PriceRequest[] = []
    const open: (() => void)[] = []
    // Newest at the front, so that the answers arrive in the reverse order of the questions.
    cart().setResolver((request) => {
      asked.push(request)
      return new Promise((answer) => open.unshift(() => answer(priceOf(request))))
    })
    // Empties the waiting list before settling it, so a question asked meanwhile waits for the
    // next call. The timer at the end lets the pending promise steps run before the test looks at
    // the lines.
    const answer = async () => {
      for (const each of open.splice(0)) {
        each()
        await Promise.resolve()
      }
      await new Promise((done) => setTimeout(done))
    }
    return { asked, answer }
  }
  const choose = (customerId: string | null, specials = new Map<string, number>()) =>
    cart().applyPriceList({ customerId, listName: 'جملة', specials })

  // For rice the resolver hands back the base price, which at 12 pieces is the tier's 9, so no
  // label appears. Without a customer the resolver is not asked, and tea returns to 10 with its
  // label gone.
  it('falls back on the price that the quantity has reached, and labels only a price of its own', async () => {
    cart().addItem(product('rice', { price_tiers: tiers }), { qty: 12 })
    cart().addItem(product('tea'))
    cart().setResolver(async ({ productId, basePrice }) => (productId === 'tea' ? 9.5 : basePrice))
    await choose('saad')
    expect(cart().items.map((each) => [each.unitPrice, each.priceLabel])).toEqual([
      [9, null],
      [9.5, 'قائمة: جملة'],
    ])
    await choose(null)
    expect(cart().items.map((each) => [each.unitPrice, each.priceLabel])).toEqual([
      [9, null],
      [10, null],
    ])
  })

  // The first tea was priced before there was a resolver, so only the second one asks. The 7 has
  // to find it by line and not by product.
  it('writes an answer to the line that asked, however many lines the product has', async () => {
    cart().addItem(product('tea'))
    await choose('saad')
    const { answer } = slowResolver(() => 7)
    cart().addItem(product('tea'), { note: 'حار' })
    await answer()
    expect(lines()).toEqual([
      ['tea', 1, 10],
      ['tea', 1, 7],
    ])
  })

  // One piece is answered with 7 and two with 6. The typed 3 stands, the removed line stays away,
  // and the second question for two pieces wins over the first for one. All four questions are out
  // before the first wait, because up to six go at once.
  it('drops an answer that comes too late: after a typed price, another quantity or another customer', async () => {
    for (const id of ['typed', 'more', 'gone', 'same']) cart().addItem(product(id))
    const { asked, answer } = slowResolver(({ qty }) => 8 - qty)
    const chosen = choose('saad')
    expect(asked.map(({ productId }) => productId)).toEqual(['typed', 'more', 'gone', 'same'])
    cart().updatePrice(0, 3)
    cart().updateQty(1, 2)
    cart().removeItem(2)
    cart().setResolver(async () => 6)
    cart().addItem(product('new'))
    await answer()
    await chosen
    expect(lines()).toEqual([
      ['typed', 1, 3],
      ['more', 2, 6],
      ['same', 1, 7],
      ['new', 1, 6],
    ])

    // Now the customer changes while the first one's price of 1 is still open; that answer arrives
    // last and must not overwrite the 5 asked for mona.
    const late = slowResolver(() => 1)
    const first = choose('saad')
    cart().setResolver(async () => 5)
    await choose('mona')
    await late.answer()
    await first
    expect(line(2).unitPrice).toBe(5)
  })

  // Choosing the customer reports the failure to its caller, while the repricing behind updateQty
  // swallows it. The timer gives an uncaught rejection the time to show up.
  it('a price that cannot be had leaves the lines alone', async () => {
    cart().addItem(product('tea'))
    cart().setResolver(vi.fn().mockRejectedValue(new Error('offline')))
    await expect(choose('saad')).rejects.toThrow('offline')
    cart().updateQty(0, 2)
    await new Promise((done) => setTimeout(done))
    expect(lines()).toEqual([['tea', 2, 10]])
  })
})

// The discount is worked out when it is read: 10 percent of 20 is 2, of 16 it is 1.6, and 14 lies
// below the minimum of 15. That is also why the coupon can be set on an empty cart.
it('a coupon follows the cart: another customer’s prices change what it takes off, or end it', () => {
  const terms = {
    discount_type: 'percentage',
    discount_value: 10,
    max_uses: 0,
    used_count: 0,
    is_active: true,
  }
  cart().setCoupon({ ...terms, id: 'c', code: 'TEN', min_amount: 15, expires_at: null })
  cart().addItem(product('tea'), { qty: 2 })
  expect(cartCoupon(cart())).toMatchObject({ discount: 2, refusal: null })
  cart().applyCustomerPrices(new Map([['tea', 8]]))
  expect(cartCoupon(cart()).discount).toBeCloseTo(1.6)
  cart().applyCustomerPrices(new Map([['tea', 7]]))
  expect(cartCoupon(cart())).toEqual({ coupon: null, discount: 0, refusal: 'الحد الأدنى للفاتورة 15' })
})

// 1.095 × 60 is 65.70, or about 68.99 with 5 percent tax. At 15 percent one unit costs 69 with
// tax, so the quantity becomes 1 and the unit price remains 60.
it('weighs goods with a price label again for another tax: the label holds it', () => {
  cart().addItem(product('cheese'), { qty: 1.095, priceOverride: 60, meta: { by_price: true } })
  cart().resolveTaxRates([], 5)
  const position = { position: 0, product_id: 'cheese' }
  cart().takeCorrections(cart().items, {
    lines: [{ ...position, tax: { tax_rate_id: null, rate: 15 } }],
    rules: [],
  })
  expect(line()).toMatchObject({ quantity: 1, unitPrice: 60, taxRate: 15 })
})

it('takes over what the server says of its sale, and nothing else', () => {
  cart().addItem(product('tea'), { qty: 12 })
  cart().addItem(product('rice'), { priceOverride: 9 })
  cart().addItem(product('pizza'), { priceOverride: 13, meta: { modifiers: [cheese], modifiers_base: 10 } })
  cart().addItem(product('water'), { qty: 6, priceOverride: 1, meta: { pack: 'شدة × 6' } })
  cart().applyRuleDiscounts([{ ruleId: 'over', amount: 1, label: 'عرض' }])
  cart().addItem(product('cheese'), { qty: 1.2, meta: { by_price: true } })
  // Taken while rice is still in the cart: positions in the corrections count along this list, so
  // position 2 is pizza although it stands at row 1 afterwards.
  const sold = cart().items
  cart().removeItem(1)
  const price = (unit: number) => ({ unit, start: 12, price_tiers: tiers })
  const correct = (position: number, off: object) => ({
    position,
    product_id: sold[position]?.productId ?? null,
    ...off,
  })
  // Rice is gone, so its price of 99 lands nowhere. Pizza rises from 13 to 14 with its dearer
  // option. Cheese was labelled at 1.2 × 10 = 12, so a unit price of 12 leaves a quantity of 1.
  cart().takeCorrections(sold, {
    lines: [
      correct(0, { price: price(9), tax: { tax_rate_id: 'low', rate: 5 } }),
      correct(1, { price: price(99) }),
      correct(2, { options: [{ ...cheese, price_delta: 4 }] }),
      correct(3, { price: price(1.25), parts: [] }),
      correct(4, { price: price(12) }),
    ],
    rules: ['over'],
  })
  expect(lines()).toEqual([
    ['tea', 12, 9],
    ['pizza', 1, 14],
    ['water', 6, 1.25],
    ['cheese', 1, 12],
  ])
  expect(line()).toMatchObject({ taxRateId: 'low', taxRate: 5, meta: {} })
  expect(cart().invoiceRuleDiscounts).toEqual([])
  // Below the first tier the corrected starting price of 12 counts, no longer the product's old
  // 10.
  cart().updateQty(0, 2)
  expect(line().unitPrice).toBe(12)
})

// The order covers two pieces at 7. A third opens a line at 10, and asking for four sends two more
// there, which makes 3. The second half starts with five pieces at 7 and learns of the other price
// only through the correction: two stay and three cost 12.
it('an order lends its price to its own pieces, whenever the other one becomes known', () => {
  cart().addItem(product('tea'), { qty: 2, priceOverride: 7 })
  const dishes = [{ id: '00000000-0000-4000-8000-000000000001', pieces: 2 }]
  const ordered = { ...line(), priceLabel: 'سعر الطلب', meta: { dishes } }
  cart().setItems([ordered])
  const having = (quantity: number) => {
    const tea = cart().items.findIndex((item) => item.unitPrice === 7)
    cart().updateQty(tea, quantity)
    return lines()
  }
  const own = ['tea', 2, 7]
  expect(having(1)).toEqual([['tea', 1, 7]])
  expect(having(2)).toEqual([own])
  expect(having(3)).toEqual([own, ['tea', 1, 10]])
  expect(having(4)).toEqual([own, ['tea', 3, 10]])

  cart().setItems([{ ...ordered, quantity: 5 }])
  const price = { unit: 12, start: 12, price_tiers: [], except: 2 }
  cart().takeCorrections(cart().items, { lines: [{ position: 0, product_id: 'tea', price }], rules: [] })
  expect(lines()).toEqual([own, ['tea', 3, 12]])
})

// Setting the cart's own lines again is enough to strip their rule discounts.
it('a cart that comes back has left its promotions behind', () => {
  cart().addItem(product('tea'), { qty: 12 })
  cart().applyRuleDiscounts([{ ruleId: 'yesterday', amount: 1, label: 'عرض', lineId: line().lineId }])
  expect(line().ruleDiscounts).toHaveLength(1)
  cart().setItems(cart().items)
  expect(line().ruleDiscounts).toEqual([])
})

// Seven pieces still include a full pack of 6 and keep the pack's price. Five do not, so the line
// falls back to the piece price and loses its pack mark.
it('sells what is left of an opened pack by the piece', () => {
  cart().addItem(product('water'), { qty: 12, priceOverride: 1, meta: { pack: 'شدة × 6' } })
  cart().updateQty(0, 7)
  expect(lines()).toEqual([['water', 7, 1]])
  cart().updateQty(0, 5)
  expect(lines()).toEqual([['water', 5, product('water').sell_price]])
  expect(line().meta).toEqual({})
})

describe('whatever takes the last line away', () => {
  const specials = new Map([['water', 1]])
  // No resolver is set here, so the special price of 1 is applied directly. The sale's id is
  // returned to be compared after the cart has ended.
  const ofHind = async () => {
    cart().addItem(product('water'))
    await cart().applyPriceList({ customerId: 'hind', listName: 'جملة', specials })
    expect(lines()).toEqual([['water', 1, 1]])
    return cart().saleId
  }

  it.each<[string, () => unknown]>([
    ['the cashier', () => cart().removeItem(0)],
    ['a quantity of nothing', () => cart().updateQty(0, 0)],
    ['somebody else’s payment', () => cart().replaceItems([])],
    ['an empty shelf', () => cart().setItems([])],
  ])('%s, the next customer has neither prices nor approvals of this one', async (_what, take) => {
    const saleId = await ofHind()
    take()
    cart().addItem(product('water'))
    expect(lines()).toEqual([['water', 1, 10]])
    expect(cart()).toMatchObject({ priceCustomerId: null, priceListName: null })
    expect(cart().saleId).not.toBe(saleId)
  })

  // The order was begun before the line went, so the sale keeps its id along with table and
  // guests; only the customer is forgotten.
  it('a table’s order goes on with all that was typed for it, and the customer is chosen anew', async () => {
    cart().patchFoodOrder({ orderType: 'dine_in', tableId: 't5', guests: 4 })
    const saleId = await ofHind()
    cart().removeItem(0)
    cart().addItem(product('rice'))
    expect(cart()).toMatchObject({ saleId, foodOrder: { tableId: 't5', guests: 4 }, priceCustomerId: null })
  })
})
