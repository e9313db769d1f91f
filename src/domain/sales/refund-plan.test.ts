/*
 * Checks what returned goods are worth and who gets the money, on plain objects without a server.
 * Two builders make a sale. Single refunds go straight to `planRefund`, while refunds in several
 * steps go through `inTurn`, which books each plan on the sale before asking for the next, as a
 * plan depends on what went back earlier. `settleExchange` gets bare amounts, independent of how a
 * plan is made.
 */
import { describe, expect, it } from 'vitest'
import { round4 } from '#src/core/rounding.ts'
import { planRefund, type RefundableSale, type SaleItemWithRemaining, settleExchange } from './refund-plan.ts'

/**
 * Nothing has come back yet, and the product is the same throughout, so goods named by product
 * alone can spread over several lines. The rate counts only beside an extra fee; otherwise
 * `planRefund` uses `tax_amount`.
 */
const line = (
  id: string,
  quantity: number,
  unit_price: number,
  tax_amount = 0,
  serials: string[] = [],
): SaleItemWithRemaining => ({
  id,
  product_id: 'tea',
  product_name: 'شاي',
  unit_name: null,
  quantity,
  remaining_qty: quantity,
  unit_price,
  total: quantity * unit_price,
  tax_rate: 15,
  tax_amount,
  serials,
})

/**
 * `more` is spread last, so a case can overrule derived figures too, such as the total. A service
 * charge has to be contained in `extra_fee`, since it is not added to the total separately.
 */
const soldAs = (lines: SaleItemWithRemaining[], more: Partial<RefundableSale> = {}): RefundableSale => {
  const subtotal = lines.reduce((sum, { total }) => sum + total, 0)
  const { discount = 0, tax = 0, extra_fee = 0 } = more
  return {
    id: 's',
    invoice_number: 'INV-1',
    status: 'completed',
    customer_id: null,
    credit_party_id: null,
    branch_id: null,
    subtotal,
    discount,
    tax,
    extra_fee,
    service_charge: 0,
    total: subtotal - discount + tax + extra_fee,
    credit_party_amount: 0,
    has_prescription: false,
    owed: 0,
    refunded_total: 0,
    refunded_tax: 0,
    refunded_party_amount: 0,
    decimals: 2,
    lines,
    ...more,
  }
}

/** Takes the pieces back one after the other, as a customer who comes three times. */
function inTurn(sale: RefundableSale, quantities: readonly number[]) {
  let now = sale
  return quantities.map((quantity) => {
    const plan = planRefund(now, [{ product_id: 'tea', quantity }])
    expect(round4(plan.toParty + plan.offDebt + plan.cash)).toBe(plan.total)
    // `planRefund` values all that is back by now and subtracts what was refunded before, so
    // quantities and sums must move together. If only the quantities moved, the second of three
    // thirds of 10 would give 6.67 instead of 3.34.
    now = {
      ...now,
      owed: now.owed - plan.offDebt,
      refunded_total: now.refunded_total + plan.total,
      refunded_tax: now.refunded_tax + plan.tax,
      refunded_party_amount: now.refunded_party_amount + plan.toParty,
      lines: now.lines.map((each) => {
        const back = plan.parts.find((part) => part.line.id === each.id)?.quantity ?? 0
        return { ...each, remaining_qty: each.remaining_qty - back }
      }),
    }
    return plan
  })
}

describe('goods that come back bit by bit', () => {
  // For the dish, 4 of charge on 40 of goods is 0.1, and the fee's tax rate is (7.35 - 6) / 9 =
  // 0.15. One piece at 10 thus brings 11 net and 1.65 tax, 12.65 in all.
  it.each([
    ['thirds add up to what was paid', [line('a', 3, 10 / 3)], { total: 10 }, [1, 1, 1], [3.33, 3.34, 3.33]],
    ['the discount stays with the store', [line('a', 4, 10)], { discount: 4 }, [1, 3], [9, 27]],
    [
      'tax that was rounded once comes back once',
      [line('a', 1, 0.83, 0.13), line('b', 1, 0.83, 0.13)],
      { tax: 0.25 },
      [2],
      [1.91],
    ],
    [
      'a fee is not for the goods, whose tax is rounded once',
      [line('a', 1, 8.6957, 1.3), line('b', 1, 8.6957, 1.3), line('c', 1, 8.6957, 1.3)],
      { tax: 4.66, extra_fee: 5 },
      [3],
      [30],
    ],
    [
      'a dish brings back its share of the service charge, with tax, and none of the delivery',
      [line('a', 1, 10, 1.5), line('b', 3, 10, 4.5)],
      { tax: 7.35, extra_fee: 9, service_charge: 4 },
      [1, 3],
      [12.65, 37.95],
    ],
    [
      'three decimals',
      [line('a', 3, 1)],
      { total: 1, subtotal: 3, discount: 2, decimals: 3 },
      [1, 2],
      [0.333, 0.667],
    ],
  ])('%s', (_rule, lines, more, quantities, totals) => {
    expect(inTurn(soldAs(lines, more), quantities).map((plan) => plan.total)).toEqual(totals)
  })

  it('gives the tax back in whole coins, and with the last piece all that was booked', () => {
    // A third of 1.3046 is 0.4349.
    const plans = inTurn(soldAs([line('a', 3, 2.8986, 1.3046)], { tax: 1.3046, total: 10 }), [1, 1, 1])
    // Two thirds round to 0.87, less 0.43 leaves 0.44. The last piece takes the booked tax
    // unrounded: 1.3046 - 0.87 = 0.4346.
    expect(plans.map((plan) => plan.tax)).toEqual([0.43, 0.44, 0.4346])
  })

  it('says how much of the sale is back', () => {
    // The first piece is 10 of 40; the fee of 5 does not count as goods. The second return spans
    // both lines.
    const plans = inTurn(soldAs([line('a', 3, 10), line('b', 1, 10)], { extra_fee: 5 }), [1, 3])
    expect(plans.map((plan) => plan.share)).toEqual([0.25, 1])
  })
})

// In the last case the first piece is worth 10: the insurer's half is 5, and the other 5 comes off
// the debt of 8. The next 20 gives 10, then the remaining 3, and 7 in cash.
it.each([
  ['paid in full, it is all cash', {}, [10, 20], [0, 0], [0, 0]],
  ['an insurer gets its share', { credit_party_amount: 20 }, [3.33, 6.67], [6.67, 13.33], [0, 0]],
  ['a debt goes first', { owed: 14 }, [0, 16], [0, 0], [10, 4]],
  ['an insurer, then the debt', { credit_party_amount: 15, owed: 8 }, [0, 7], [5, 10], [5, 3]],
])('a refund is paid out as it should: %s', (_rule, more, cash, toParty, offDebt) => {
  const plans = inTurn(soldAs([line('a', 3, 10)], more), [1, 2])
  expect(plans.map((plan) => plan.cash)).toEqual(cash)
  expect(plans.map((plan) => plan.toParty)).toEqual(toParty)
  expect(plans.map((plan) => plan.offDebt)).toEqual(offDebt)
})

// Customer and credit party are the same, so the 30 going back to the account also settles the 30
// owed. Taking it off the debt again would leave only 55 in cash.
it('a deposit that had paid an older debt goes back onto the account, and the cash is handed over', () => {
  const party = { customer_id: 'saad', credit_party_id: 'saad', credit_party_amount: 30, owed: 30 }
  const sale = soldAs([line('a', 1, 100, 15)], { tax: 15, ...party })
  expect(planRefund(sale, [{ product_id: 'tea', quantity: 1 }])).toMatchObject({
    toParty: 30,
    offDebt: 0,
    cash: 85,
  })
})

describe('the line', () => {
  // `dear` and `phones` share a price, so a price alone picks the earlier line. A named serial
  // number outweighs the price.
  const lines = [line('cheap', 1, 5), line('dear', 1, 8), line('phones', 2, 8, 0, ['A1', 'B2'])]
  const tea = { product_id: 'tea', quantity: 1 }
  it.each([
    ['that was named comes back', { sale_item_id: 'dear', quantity: 1 }, 'dear', []],
    ['at the named price comes back', { ...tea, unit_price: 8 }, 'dear', []],
    ['with the named serial number comes back', { ...tea, serials: ['B2'] }, 'phones', ['B2']],
    [
      'comes back with all serial numbers when it is whole',
      { sale_item_id: 'phones', quantity: 2 },
      'phones',
      ['A1', 'B2'],
    ],
  ])('%s', (_rule, goods, id, serials) => {
    const plan = planRefund(soldAs(lines), [goods])
    expect(plan).toMatchObject({
      isTooMuch: false,
      wrongSerials: [],
      parts: [{ line: { id }, quantity: goods.quantity, serials }],
    })
  })

  // The plan is still returned, and the flags tell the caller to refuse. In the last case both
  // numbers belong to the line, yet two numbers for one piece make both wrong.
  it.each([
    ['more than it has left', { sale_item_id: 'dear', quantity: 2 }, true, []],
    ['a line of another sale', { sale_item_id: 'other', quantity: 1 }, true, []],
    ['a strange serial number', { sale_item_id: 'phones', quantity: 1, serials: ['C3'] }, false, ['C3']],
    [
      'more serial numbers than pieces',
      { sale_item_id: 'phones', quantity: 1, serials: ['A1', 'B2'] },
      false,
      ['A1', 'B2'],
    ],
  ])('does not give back %s', (_case, goods, isTooMuch, wrongSerials) => {
    expect(planRefund(soldAs(lines), [goods])).toMatchObject({ isTooMuch, wrongSerials })
  })
})

// The refund's cash pays for the new goods before any debt is taken up again. With 60 in cash and
// 40 of debt, goods for 80 put 20 back on account and no money moves.
it.each([
  ['cheaper goods: the customer gets the difference', { cash: 23, offDebt: 0 }, 11.5, 0, 11.5],
  ['dearer goods: the customer pays it', { cash: 23, offDebt: 0 }, 34.5, 0, -11.5],
  ['cheaper goods on account: the debt falls, no cash moves', { cash: 0, offDebt: 23 }, 11.5, 11.5, 0],
  ['dearer goods on account: the debt stays, the rest is paid', { cash: 0, offDebt: 23 }, 40, 23, -17],
  ['half paid: the difference settles the debt before cash goes out', { cash: 60, offDebt: 40 }, 30, 0, 30],
  ['half paid and dearer than the paid half', { cash: 60, offDebt: 40 }, 80, 20, 0],
])('an exchange for %s', (_rule, refund, newTotal, onAccount, toCustomer) => {
  expect(settleExchange({ ...refund, deposit: 0 }, newTotal)).toEqual({
    deposit: 0,
    onAccount,
    cash: newTotal - onAccount,
    toCustomer,
  })
})

// The deposit pays first and is never handed out: for goods of 30 it covers all, and the customer
// gets 180, not 200.
it.each([
  ['equal goods', 230, { deposit: 50, onAccount: 0, cash: 180, toCustomer: 0 }],
  ['cheaper ones than the deposit', 30, { deposit: 30, onAccount: 0, cash: 0, toCustomer: 180 }],
  ['dearer ones', 300, { deposit: 50, onAccount: 0, cash: 250, toCustomer: -70 }],
])('a deposit that comes back pays for %s', (_rule, newTotal, settled) => {
  expect(settleExchange({ deposit: 50, cash: 180, offDebt: 0 }, newTotal)).toEqual(settled)
})
