/*
 * Checks how planRefund divides one sale's money over refunds that come one after another. Helpers
 * build the lines and a sale around them, then carry each plan's result into the next call. A
 * table gives the expected totals step by step, and a last test covers the choice between two
 * lines of one product.
 */
import { expect, it } from 'vitest'
import { planRefund, type SoldLine, type SoldSale } from './refund.ts'

const line = (id: string, quantity: number, unit_price: number, tax_amount = 0): SoldLine => ({
  id,
  product_id: 'tea',
  product_name: 'شاي',
  quantity,
  unit_price,
  cost_price: 0,
  total: quantity * unit_price,
  tax_amount,
  returned: 0,
})

const soldAs = (lines: readonly SoldLine[], more: Partial<SoldSale> = {}): SoldSale => {
  const subtotal = lines.reduce((sum, { total }) => sum + total, 0)
  const sale = { subtotal, discount: 0, tax: 0, extra_fee: 0, credit_party_amount: 0, decimals: 2, ...more }
  // The case's fields are spread a second time so that a total it names wins over the computed
  // one: three pieces at 10 / 3 then cost exactly 10.
  return { ...sale, total: subtotal - sale.discount + sale.tax + sale.extra_fee, ...more }
}

/** Takes the pieces back one after the other, as a customer who comes three times. */
function inTurn(sale: SoldSale, lines: readonly SoldLine[], quantities: readonly number[]) {
  let refunded = 0
  const returned = new Map<string, number>()
  return quantities.map((quantity) => {
    const known = lines.map((each) => ({ ...each, returned: returned.get(each.id) ?? 0 }))
    const plan = planRefund(sale, known, [{ product_id: 'tea', quantity }], refunded)
    // The first case runs 3.33, then 6.67 - 3.33 = 3.34, then 10 - 6.67 = 3.33; without this
    // running sum the second refund would come to 6.67.
    refunded += plan.total
    for (const part of plan.parts) {
      returned.set(part.line.id, (returned.get(part.line.id) ?? 0) + part.quantity)
    }
    return [plan.total, plan.partyShare]
  })
}

it.each([
  ['thirds add up to what was paid', [line('a', 3, 10 / 3)], { total: 10 }, [1, 1, 1], [3.33, 3.34, 3.33], 0],
  ['the discount stays with the store', [line('a', 4, 10)], { discount: 4 }, [1, 3], [9, 27], 0],
  [
    'tax that was rounded once comes back once',
    [line('a', 1, 0.83, 0.13), line('b', 1, 0.83, 0.13)],
    { tax: 0.25 },
    [2],
    [1.91],
    0,
  ],
  ['a fee is not for the goods', [line('a', 1, 10, 1.5)], { tax: 2.25, extra_fee: 5 }, [1], [11.5], 0],
  [
    'an insurer gets its share',
    [line('a', 3, 10)],
    { credit_party_amount: 20 },
    [1, 2],
    [10, 20],
    [6.67, 13.33],
  ],
  [
    'three decimals',
    [line('a', 3, 1)],
    { total: 1, subtotal: 3, discount: 2, decimals: 3 },
    [1, 2],
    [0.333, 0.667],
    0,
  ],
])('%s', (_rule, lines, more, quantities, totals, shares) => {
  const plans = inTurn(soldAs(lines, more), lines, quantities)
  expect(plans.map(([total]) => total)).toEqual(totals)
  // A plain 0 in the table stands for no party share at any step.
  expect(plans.map(([, share]) => share)).toEqual(shares || totals.map(() => 0))
})

it('of two lines with one product the one at the named price comes back', () => {
  // The cheap line comes first, so taking lines in their given order would refund 5.
  const lines = [line('cheap', 1, 5), line('dear', 1, 8)]
  const wanted = [{ product_id: 'tea', quantity: 1, unit_price: 8 }]
  expect(planRefund(soldAs(lines), lines, wanted, 0)).toMatchObject({
    total: 8,
    parts: [{ line: { id: 'dear' } }],
  })
})
