/*
 * Compares the two readings of one product row, the strict one of the till and the fuller one of
 * the editors, by parsing the same minimal row with a few fields changed. It also covers what
 * happens to broken rows in a list, and the defaults of customers, tax rates and coupons.
 */
import { expect, it, vi } from 'vitest'
import { customer } from '../customers/records.ts'
import { coupon } from '../sales/coupons.ts'
import { posProduct, productRecord, readPosProducts, taxRate } from './records.ts'

/**
 * Carries `created_at` because `productRecord` requires it; the till's schema would do without.
 */
const row = { id: 'p1', name: 'أرز', created_at: '2026-01-01T00:00:00Z' }
const till = (fields: object) => posProduct.parse({ ...row, ...fields })
const editor = (fields: object) => productRecord.parse({ ...row, ...fields })

it('the till switches off what a row does not say, its editors leave it on', () => {
  expect(till({})).toMatchObject({
    is_active: false,
    is_service: false,
    unit: 'قطعة',
    attrs: {},
    price_tiers: [],
  })
  expect(editor({})).toMatchObject({ is_active: true, is_service: false, unit: 'قطعة', category_name: null })
  // The text 'true' is not the boolean, so the till reads it as off. An empty unit is kept here
  // but replaced in the editor, and a tax id of blanks becomes null.
  expect(till({ is_active: 'true', unit: '', tax_rate_id: '  ' })).toMatchObject({
    is_active: false,
    unit: '',
    tax_rate_id: null,
  })
  expect(editor({ unit: '', categories: { name: 'حبوب' } })).toMatchObject({
    unit: 'قطعة',
    category_name: 'حبوب',
  })
})

const tier = (qty: unknown, price = 1) => ({ qty, price })

it.each([
  ['the text of a list', JSON.stringify([tier(5), tier(2)]), [2, 5], [2, 5]],
  ['a list', [tier(5)], [5], [5]],
  ['one bad member', [tier(5), tier('x')], [5], []],
  ['an object', '{"qty":5}', [], []],
  ['a broken text', '[{"qty":', [], []],
  ['nothing', null, [], []],
])('price breaks from %s', (_form, price_tiers, atTill, inEditor) => {
  // With tiers 5 and 'x', the till drops the bad one and keeps 5, while the editor gives up the
  // whole list. The first case also shows the sorting: 5, 2 comes out as 2, 5.
  expect(till({ price_tiers }).price_tiers.map(({ qty }) => qty)).toEqual(atTill)
  expect(editor({ price_tiers }).price_tiers.map(({ qty }) => qty)).toEqual(inEditor)
})

it('leaves out the row that is broken and keeps the others', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // The null cost makes the first row invalid. The 0 comes from the second, which has no cost at
  // all and takes the default.
  expect(readPosProducts([{ ...row, cost_price: null }, row]).map(({ cost_price }) => cost_price)).toEqual([
    0,
  ])
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})

it('customers, tax rates and coupons take their usual values', () => {
  expect(customer.parse({ id: 'c', name: 'سعد', customer_type: null })).toMatchObject({
    customer_type: 'retail',
    is_active: true,
  })
  expect(taxRate.parse({ id: 't', name: 'ضريبة' })).toMatchObject({ is_active: true, is_default: false })
  expect(coupon.parse({ id: 'k', code: 'A' }).discount_type).toBe('percentage')
})
