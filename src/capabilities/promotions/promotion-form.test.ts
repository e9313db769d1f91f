/*
 * Checks the form logic without drawing anything: first which message promotionFaults gives, then
 * what promotionOf builds. The cases start from a new form that is made valid, and state only the
 * fields they change, so each is about one rule. The last test goes from a stored promotion into
 * the form and back, and expects nothing to be lost.
 */
import { describe, expect, it } from 'vitest'
import { promotion } from '#src/domain/promotions/promotion.ts'
import {
  newBreak,
  openPromotionForm,
  type PromotionForm,
  promotionFaults,
  promotionOf,
} from './promotion-form.ts'

/**
 * A new form is a percentage one without name or value; these two make it pass, as the first case
 * below confirms. What a case types is spread last and so wins.
 */
const filled = (typed: Partial<PromotionForm>): PromotionForm => ({
  ...openPromotionForm(undefined),
  name: 'عرض',
  value: '10',
  ...typed,
})
const chips = (...ids: string[]) => ids.map((id) => ({ id, name: id, base: '' }))
const lines = (...typed: [qty: string, mode: 'price' | 'pct', value: string][]) =>
  typed.map(([qty, mode, value]) => ({ ...newBreak(), qty, mode, value }))

/** The first thing that is wrong with it. */
function faultOf(typed: Partial<PromotionForm>): string | undefined {
  const faults = promotionFaults(filled(typed))
  // The faults object holds false for fields that are fine, so the search skips those and takes
  // the first message in the order of its keys. Null, for no fault at all, ends as undefined.
  return typeof faults === 'string' ? faults : Object.values(faults ?? {}).find((fault) => fault) || undefined
}

// Limits are tested from both sides: 100 % passes and 100.5 doesn't, while a fixed 500, typed in
// Arabic digits, has no such limit. Plain mix_match gets as far as the price message because its
// quantity opens as 3.
it.each<[Partial<PromotionForm>, string | undefined]>([
  [{}, undefined],
  [{ name: ' ' }, 'أدخل اسم العرض'],
  [{ value: '100' }, undefined],
  [{ value: '100.5' }, 'النسبة المئوية لا تتجاوز 100'],
  [{ kind: 'fixed', value: '٥٠٠' }, undefined],
  [{ kind: 'fixed', value: '0' }, 'أدخل قيمة خصم صحيحة'],
  [{ start: '2025-03-02', end: '2025-03-01' }, 'تاريخ النهاية قبل البداية'],
  [{ start: '2025-03-02', end: '' }, undefined],
  [{ applyTo: 'category' }, 'اختر القسم'],
  [{ applyTo: 'product' }, 'اختر الصنف'],
  [{ kind: 'bogo', buyQty: '1.5' }, 'أدخل كميات صحيحة: اشترِ X واحصل على Y (أعداد صحيحة ≥ 1)'],
  [{ kind: 'mix_match', bundleQty: '1', bundlePrice: '5' }, 'عدد القطع في المجموعة عدد صحيح ≥ 2'],
  [{ kind: 'mix_match' }, 'أدخل سعر المجموعة'],
  [{ kind: 'bundle_price', bundleProducts: chips('a') }, 'اختر صنفَين على الأقل للحزمة'],
  [{ kind: 'bundle_price', bundleProducts: chips('a', 'b') }, 'أدخل سعر الحزمة'],
  [{ kind: 'qty_break' }, 'أضف شريحة واحدة على الأقل (كمية وسعر أو نسبة)'],
  [{ kind: 'qty_break', breaks: lines(['5', 'pct', '101']) }, 'نسبة الشريحة لا تتجاوز 100'],
])('%o is refused for: %s', (typed, fault) => {
  expect(faultOf(typed)).toBe(fault)
})

describe('what is saved', () => {
  it.each<[string, Partial<PromotionForm>, object]>([
    [
      'breaks in their order, without the empty ones',
      { kind: 'qty_break', breaks: lines(['10', 'price', '8'], ['', 'price', '5'], ['5', 'pct', '3']) },
      {
        discount_value: 0,
        rules: {
          breaks: [
            { qty: 5, price: null, pct: 3 },
            { qty: 10, price: 8, pct: null },
          ],
        },
      },
    ],
    [
      'one product alone',
      { applyTo: 'product', scopeProducts: chips('a') },
      { apply_to: 'product', product_id: 'a', rules: {} },
    ],
    [
      'several, the first of them once more',
      { applyTo: 'product', scopeProducts: chips('a', 'b') },
      { product_id: 'a', rules: { product_ids: ['a', 'b'] } },
    ],
    [
      'a bundle, which has no other scope',
      {
        kind: 'bundle_price',
        applyTo: 'category',
        categoryId: 'c',
        bundleProducts: chips('a', 'b'),
        bundlePrice: '9',
      },
      { apply_to: 'all', category_id: null, rules: { product_ids: ['a', 'b'], bundle_price: 9 } },
    ],
    [
      'only what the type uses',
      { kind: 'fixed', breaks: lines(['5', 'pct', '3']) },
      { discount_value: 10, rules: {} },
    ],
  ])('is %s', (_what, typed, saved) => {
    // Only the keys that a case names are compared, but a list must match in full, so the breaks
    // case proves both the sorting and the dropped line.
    expect(promotionOf(filled(typed))).toMatchObject(saved)
  })

  // Two customer types are stored and the field shows only the first; both must survive. apply_to
  // comes back as 'product' because stored product_ids open the form in that scope.
  it('is what was there, as long as nobody touches it', () => {
    const stored = promotion.parse({
      id: 'p',
      name: 'عرض',
      discount_type: 'mix_match',
      min_amount: 0.375,
      rules: {
        bundle_qty: 3,
        bundle_price: 1.125,
        product_ids: ['a', 'b'],
        customer_types: ['retail', 'vip'],
      },
    })
    const { rules, min_amount, apply_to } = promotionOf(openPromotionForm(stored), stored)
    expect({ rules, min_amount, apply_to }).toEqual({
      rules: stored.rules,
      min_amount: 0.375,
      apply_to: 'product',
    })
  })
})
