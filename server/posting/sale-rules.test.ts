import { expect, it } from 'vitest'
import { type SaleInput, type SaleItemInput, saleInput, saleItemInput } from './sale-input.ts'
import { type SaleFacts, saleObjections } from './sale-rules.ts'

const id = '00000000-0000-4000-8000-000000000001'
const facts: SaleFacts = {
  settings: {},
  customer: null,
  coupon: null,
  hasApproval: false,
  mayDiscount: false,
  isAdmin: false,
  daysOff: 0,
  now: new Date(),
}

function objectionsTo(
  item: Partial<SaleItemInput>,
  header: Partial<SaleInput> = {},
  known: Partial<SaleFacts> = {},
): string {
  const line = saleItemInput.parse({ id, quantity: 1, unit_price: 10, total: 10, ...item })
  const total = header.total ?? line.total
  const sale = saleInput.parse({ id, subtotal: line.total, paid: Math.max(0, total), ...header, total })
  return saleObjections(sale, [line], { ...facts, ...known }).join()
}

const saad = { name: 'سعد', balance: 90, credit_limit: 100, loyalty_points: 0 }

it.each([
  ['a plain sale', {}, {}, {}, /^$/],
  // 24 pieces for 50 are 2.083333 each, and four decimals travel.
  ['a hundred packs by the piece', { quantity: 2400, unit_price: 2.0833, total: 5000 }, {}, {}, /^$/],
  ['gold by the gram', { quantity: 1.2346, unit_price: 5000, total: 6172.8 }, {}, {}, /^$/],
  ['a line that is not its price', { quantity: 2, total: 19 }, {}, {}, /لا تتطابق/],
  ['a sale that pays the customer', { discount: 60, total: -50 }, {}, { isAdmin: true }, /لا تتطابق/],
  ['a share that nobody has taken over', {}, { credit_party_amount: 5 }, {}, /لا تتطابق/],
  ['a share above the total', {}, { credit_party_id: id, credit_party_amount: 11 }, {}, /لا تتطابق/],
  ['free pieces without the right', { free_qty: 1 }, {}, {}, /موافقة مشرف/],
  ['free pieces with the right', { free_qty: 1 }, {}, { mayDiscount: true }, /^$/],
  [
    'cash that was not paid, past the limit',
    {},
    { paid: 0, customer_id: id },
    { customer: { ...saad, balance: 95 } },
    /سقف الدين/,
  ],
  ['cash that was not paid, within it', {}, { paid: 0, customer_id: id }, { customer: saad }, /^$/],
  ['next week', {}, {}, { daysOff: -7 }, /تاريخ/],
  [
    'next week, where days may be chosen',
    {},
    {},
    { daysOff: -7, settings: { backdate_sales_enabled: '1' } },
    /^$/,
  ],
])('%s', (_case, item, header, known, objections) => {
  expect(objectionsTo(item, header, known)).toMatch(objections)
})
