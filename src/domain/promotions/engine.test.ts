/*
 * Checks the promotion engine in three ways. Small carts with amounts worked out beforehand go
 * through evaluatePromotion, one promotion at a time, and computeRuleDiscounts settles several at
 * once. Then random carts are priced both by the engine and by a separate reckoning by hand, and
 * the two must agree. The last group covers how stored rules are read and on which days a
 * promotion runs.
 */
import { describe, expect, it } from 'vitest'
import { discountsByHand, randomPromotion } from '#tests/harness/promotions-by-hand.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { planRuleDiscounts } from '../cart/rule-discounts.ts'
import { computeRuleDiscounts, evaluatePromotion, type PricingLine } from './engine.ts'
import { isPromotionActiveOn, type Promotion, parsePromotionRules, promotion } from './promotion.ts'

type Row = [productId: string, quantity: number, unitPrice: number]

/**
 * The id comes from the place in the cart, so one product on two lines still gets two separate
 * discounts.
 */
const cartOf = (rows: readonly Row[]): PricingLine[] =>
  rows.map(([productId, quantity, unitPrice], place) => ({
    lineId: `line ${place}`,
    productId,
    quantity,
    unitPrice,
  }))
/**
 * Fields left out are filled in by the schema: with a discount_value alone the offer is a
 * percentage of everything.
 */
const offer = (fields: Record<string, unknown>): Promotion =>
  promotion.parse({ id: 'p', name: 'عرض', ...fields })
const worth = (lines: readonly PricingLine[]) =>
  lines.reduce((sum, line) => sum + line.quantity * line.unitPrice, 0)
/**
 * What is in more comes last and so replaces the values above it, as a case below does with the
 * subtotal.
 */
const contextOf = (lines: readonly PricingLine[], more = {}) => ({
  lines,
  subtotal: worth(lines),
  // Any id beginning with fruit is of that category, which lets several products share it.
  categoryOf: (id: string) => (id.startsWith('fruit') ? 'fruit' : null),
  customerType: null,
  ...more,
})

/** What comes off each line in turn, then off the whole invoice. */
function given(fields: Record<string, unknown>, rows: readonly Row[], more = {}): number[] {
  const lines = cartOf(rows)
  const { lines: off, invoice } = evaluatePromotion(offer(fields), contextOf(lines, more))
  // The engine leaves out lines it takes nothing off; they are shown as 0 to keep the places of
  // the cart.
  return [...lines.map(({ lineId }) => off.get(lineId) ?? 0), invoice]
}

const bogo = (buy_qty: number, get_qty: number) => ({ discount_type: 'bogo', rules: { buy_qty, get_qty } })
const mix = (bundle_qty: number, bundle_price: number) => ({
  discount_type: 'mix_match',
  rules: { bundle_qty, bundle_price },
})
const fruit = { apply_to: 'category', category_id: 'fruit' }
/**
 * Listed from the highest. The engine takes the last break that is reached and so relies on a
 * rising order, which parsePromotionRules is checked for below.
 */
const breaks = [
  { qty: 10, pct: 10 },
  { qty: 5, price: 9 },
]

// With mix(3, 20) the two pieces of a and one of b cost 28, so 8 is saved and spread by worth: 8 ×
// 20 / 28 = 5.71 and 8 × 8 / 28 = 2.29. The other b and the c make no full group. The bundle of a
// and b goes twice, as there are two of a: 36 - 30 = 6, shared as 3.33 and 2.67. In the breaks, 12
// pieces get 10 percent, 6 pieces the price of 9, and 4 reach none.
it.each<[string, Record<string, unknown>, Row[], number[]]>([
  [
    'the cheapest piece of three is free',
    bogo(2, 1),
    [
      ['a', 3, 10],
      ['b', 2, 4],
    ],
    [0, 4, 0],
  ],
  [
    'and of six the two cheapest',
    bogo(2, 1),
    [
      ['a', 4, 10],
      ['b', 2, 4],
    ],
    [0, 8, 0],
  ],
  ['only whole pieces count', bogo(1, 1), [['a', 2.5, 10]], [10, 0]],
  [
    'any three: the dearest go together',
    mix(3, 20),
    [
      ['a', 2, 10],
      ['b', 2, 8],
      ['c', 1, 5],
    ],
    [5.71, 2.29, 0, 0],
  ],
  [
    'a group that costs less than its price stays',
    mix(2, 25),
    [
      ['a', 2, 20],
      ['b', 2, 10],
    ],
    [15, 0, 0],
  ],
  [
    'as many bundles as the rarest member',
    { discount_type: 'bundle_price', rules: { product_ids: ['a', 'b'], bundle_price: 15 } },
    [
      ['a', 2, 10],
      ['b', 3, 8],
    ],
    [3.33, 2.67, 0],
  ],
  [
    'each line reaches a break by itself',
    { discount_type: 'qty_break', rules: { breaks } },
    [
      ['a', 12, 10],
      ['a', 6, 10],
      ['a', 4, 10],
    ],
    [12, 6, 0, 0],
  ],
  [
    'a percentage of everything is one discount',
    { discount_value: 10 },
    [
      ['a', 6, 10],
      ['b', 4, 10],
    ],
    [0, 0, 10],
  ],
  [
    'of a category, each line has its own',
    { discount_value: 10, ...fruit },
    [
      ['fruit', 6, 10],
      ['b', 4, 10],
    ],
    [6, 0, 0],
  ],
  ['no more than everything', { discount_value: 150, ...fruit }, [['fruit', 1, 40]], [40, 0]],
  [
    'an amount is spread by worth',
    { discount_type: 'fixed', discount_value: 30, ...fruit },
    [
      ['fruit 1', 4, 10],
      ['fruit 2', 1, 20],
    ],
    [20, 10, 0],
  ],
  ['an amount beyond the cart', { discount_type: 'fixed', discount_value: 500 }, [['a', 12, 10]], [0, 120]],
  ['a product that is gone', { discount_value: 10, apply_to: 'product' }, [['a', 1, 10]], [0, 0]],
  [
    'goods without a price',
    { discount_value: 10 },
    [
      ['a', 1, 0],
      ['b', -1, 5],
    ],
    [0, 0, 0],
  ],
])('%s', (_rule, fields, rows, expected) => {
  expect(given(fields, rows)).toEqual(expected)
})

it('goes by minimum, customer and the currency’s coins', () => {
  // These come to 100, though the machine's sum may fall a hair short; the engine allows for that,
  // but not for the 99.99 further down.
  const rows: Row[] = [
    ['a', 3, 33.3],
    ['b', 1, 0.1],
  ]
  expect(given({ discount_value: 10, min_amount: 100 }, rows)).toEqual([0, 0, 10])
  expect(given({ discount_value: 10, min_amount: 100 }, rows, { subtotal: 99.99 })).toEqual([0, 0, 0])
  const wholesale = { discount_value: 10, rules: { customer_types: ['wholesale'] } }
  // A customer without a type counts as retail, so an offer for wholesale gives nothing.
  expect(given(wholesale, rows)).toEqual([0, 0, 0])
  expect(given(wholesale, rows, { customerType: ' wholesale ' })).toEqual([0, 0, 10])
  const third = { discount_type: 'fixed', discount_value: 10, ...fruit }
  const fruits: Row[] = [
    ['fruit 1', 1, 10],
    ['fruit 2', 1, 10],
    ['fruit 3', 1, 10],
  ]
  // Each line is rounded by itself and the remainder is not handed out: three lines get 9.999 of
  // the 10 here, and 9 in a currency without decimals.
  expect(given(third, fruits, { decimals: 3 })).toEqual([3.333, 3.333, 3.333, 0])
  expect(given(third, fruits, { decimals: 0 })).toEqual([3, 3, 3, 0])
})

// Both first offers take 10 off 100. The best is replaced only by a larger total, so the earlier
// in the list wins a tie. The losers still answer with 0, which takes back what they may have
// given before.
it('of several promotions gives all, or the best alone; of two alike the older', () => {
  const offers = [
    offer({ id: 'old', discount_value: 10 }),
    offer({ id: 'new', discount_type: 'fixed', discount_value: 10 }),
    offer({ id: 'none', discount_value: 90, min_amount: 1000 }),
  ]
  const amounts = (stacking: 'all' | 'best') =>
    computeRuleDiscounts(offers, contextOf(cartOf([['a', 10, 10]]), { stacking })).map(
      ({ ruleId, amount }) => [ruleId, amount],
    )
  expect(amounts('all')).toEqual([
    ['old', 10],
    ['new', 10],
    ['none', 0],
  ])
  expect(amounts('best')).toEqual([
    ['old', 10],
    ['new', 0],
    ['none', 0],
  ])
})

/**
 * Up to four offers and seven rows from five products, so that a product often lies on several
 * lines. About a fifth of the quantities are fractions in thousandths, prices are multiples of
 * 0.25, and the currency has 0 to 3 decimals. Adding or moving a call of random changes the carts
 * that follow.
 */
function randomOffers(random: () => number) {
  const upTo = (most: number) => 1 + Math.floor(random() * most)
  const products = ['a', 'b', 'fruit 1', 'fruit 2', 'fruit 3']
  const offers = Array.from({ length: upTo(4) }, (_, place) =>
    offer({ id: `p${place}`, ...randomPromotion(random, products, ['fruit']) }),
  )
  const rows = Array.from(
    { length: upTo(7) },
    (): Row => [
      products[upTo(products.length) - 1] as string,
      random() < 0.2 ? upTo(5000) / 1000 : upTo(random() < 0.2 ? 60 : 6),
      upTo(48) * 0.25,
    ],
  )
  const customerType = random() < 0.5 ? 'wholesale' : null
  const stacking = random() < 0.3 ? 'best' : 'all'
  return { offers, rows, more: { customerType, stacking, decimals: upTo(4) - 1 } }
}

it('takes off any cart what somebody does who lays it on the counter', () => {
  // One generator serves all rounds; made anew inside the loop, it would give the same cart each
  // time.
  const random = seeded(14)
  for (let round = 0; round < 1000; round += 1) {
    const { offers, rows, more } = randomOffers(random)
    const lines = cartOf(rows)
    const context = contextOf(lines, more)
    const byHand = discountsByHand(offers, lines, context)
    // The discounts are laid on lines that carry none yet, so this also checks that
    // planRuleDiscounts puts each amount on its own line.
    const plan = planRuleDiscounts(
      { items: lines.map((line) => ({ ...line, discount: 0, ruleDiscounts: [] })), invoiceRuleDiscounts: [] },
      computeRuleDiscounts(offers, context),
    )
    // Where there is no plan or no such line the sum is 0, and the reckoning by hand must then
    // find nothing either.
    const sum = (discounts: readonly { amount: number }[] = []) =>
      discounts.reduce((total, { amount }) => total + amount, 0)
    // Printed when an amount differs, so that the failing cart can be rebuilt as a case of its
    // own.
    const shown = JSON.stringify({ offers, rows, more })
    lines.forEach(({ lineId }, place) => {
      expect(sum(plan?.items[place]?.ruleDiscounts), shown).toBeCloseTo(byHand.lines.get(lineId) ?? 0, 6)
    })
    expect(sum(plan?.invoiceRuleDiscounts), shown).toBeCloseTo(byHand.invoice, 6)
  }
})

describe('a stored promotion', () => {
  // One break with a quantity of the wrong type voids the whole list, while a break with quantity
  // 0, or with neither price nor percentage, is dropped alone. Unknown keys disappear, and the
  // side of a break that is not given becomes null.
  it.each([
    ['no text of rules', 'not json', {}],
    ['a quantity that is a text', { breaks: [{ qty: '5', pct: 3 }] }, {}],
    ['rules as a text', '{"buy_qty":2,"get_qty":1,"other":5}', { buy_qty: 2, get_qty: 1 }],
    [
      'breaks in their order, without empty ones',
      { breaks: [{ qty: 10, price: 8 }, { qty: 5, pct: 3 }, { qty: 0, price: 1 }, { qty: 3 }] },
      {
        breaks: [
          { qty: 5, price: null, pct: 3 },
          { qty: 10, price: 8, pct: null },
        ],
      },
    ],
    [
      'names without blanks',
      { product_ids: ['', ''], customer_types: [' wholesale ', ''] },
      { product_ids: [], customer_types: ['wholesale'] },
    ],
  ])('is read: %s', (_case, raw, rules) => {
    expect(parsePromotionRules(raw)).toEqual(rules)
  })

  // The end date itself still counts, a start with a time of day is taken by its date, and only a
  // clear false switches a promotion off.
  it.each([
    ['without days', {}, true],
    ['until today', { end_date: '2025-03-10' }, true],
    ['from tomorrow', { start_date: '2025-03-11T00:00:00' }, false],
    ['switched off', { is_active: false }, false],
    ['of which nobody says whether it is on', { is_active: null }, true],
  ])('runs on its days: %s', (_case, fields, runs) => {
    expect(isPromotionActiveOn(offer(fields), '2025-03-10')).toBe(runs)
  })
})
