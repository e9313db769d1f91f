/*
 * Holds the promotion form's logic apart from its drawing: a stored promotion becomes text fields,
 * the fields are checked, and a record is built from them again. Building doesn't check anything,
 * and unreadable numbers count as 0, so promotionFaults has to find nothing before promotionOf is
 * used. Both go through the same breaksOf, so the lines that are checked are the ones that are
 * saved.
 */
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { parseNumber } from '#src/core/numbers.ts'
import type { Promotion, PromotionBreak, PromotionRules } from '#src/domain/promotions/promotion.ts'
import type { FormErrors } from '#src/ui/use-form.ts'
import type { PromotionFields } from './promotions-service.ts'

/** A product that was chosen; those of a stored promotion have no name of their own. */
export type ProductChip = {
  id: string
  name: string
  /** What its variants have in common; empty for a product without any. */
  base: string
}

/**
 * The key only tells lines apart on screen and isn't saved. The value is a unit price or a
 * percentage, depending on the mode.
 */
export type BreakLine = { key: string; qty: string; mode: 'price' | 'pct'; value: string }

/** Numbers as they were typed. */
export type PromotionForm = {
  name: string
  kind: Promotion['discount_type']
  /**
   * A percentage or an amount, depending on the kind; other kinds ignore it and are saved with 0.
   */
  value: string
  min: string
  applyTo: Promotion['apply_to']
  categoryId: string
  scopeProducts: readonly ProductChip[]
  start: string
  end: string
  active: boolean
  buyQty: string
  getQty: string
  bundleQty: string
  bundlePrice: string
  bundleProducts: readonly ProductChip[]
  breaks: readonly BreakLine[]
  /**
   * Empty for all customers. It holds one type, though a stored promotion may have several.
   */
  customerType: string
}

export const hasValue = (kind: PromotionForm['kind']) => kind === 'percentage' || kind === 'fixed'
/**
 * A bundle is defined by its own products, so it is saved with the scope 'all'.
 */
export const isScoped = (kind: PromotionForm['kind']) => kind !== 'bundle_price'

export const newBreak = (): BreakLine => ({ key: newId(), qty: '', mode: 'price', value: '' })

/**
 * Drops nulls and duplicates: a, b, null, a gives chips for a and b. That allows product_id to be
 * added to product_ids, which usually has it already.
 */
const chips = (ids: readonly (string | null)[]): ProductChip[] =>
  [...new Set(ids)].flatMap((id) => (id ? { id, name: '', base: '' } : []))

/** 0 is nothing typed. */
const text = (value: number | undefined, usual = '') => (value ? String(value) : usual)

export function openPromotionForm(existing: Promotion | undefined): PromotionForm {
  const rules = existing?.rules ?? {}
  const { product_ids: ids = [] } = rules
  const kind = existing?.discount_type ?? 'percentage'
  // Stored product_ids count for more than apply_to, so such a promotion opens in product scope
  // whatever apply_to says. In a bundle the same ids are its pieces and go to bundleProducts.
  const isForProducts = isScoped(kind) && (ids.length > 0 || existing?.apply_to === 'product')
  // A new promotion runs from today to 30 days later. The usual quantities, such as buy 2 and get
  // 1, also fill in for a stored promotion of another kind, so switching its type starts from
  // sensible figures. A break without a price opens as a percentage.
  return {
    name: existing?.name ?? '',
    kind,
    value: existing && hasValue(kind) ? String(existing.discount_value) : '',
    min: text(existing?.min_amount),
    applyTo: isForProducts ? 'product' : (existing?.apply_to ?? 'all'),
    categoryId: existing?.category_id ?? '',
    scopeProducts: isForProducts ? chips([...ids, existing?.product_id ?? null]) : [],
    start: existing ? existing.start_date : todayIso(),
    end: existing ? existing.end_date : todayIso(addDays(todayIso(), 30)),
    active: existing?.is_active ?? true,
    buyQty: text(rules.buy_qty, '2'),
    getQty: text(rules.get_qty, '1'),
    bundleQty: text(rules.bundle_qty, '3'),
    bundlePrice: text(rules.bundle_price),
    bundleProducts: isScoped(kind) ? [] : chips(ids),
    breaks: (rules.breaks ?? []).map(({ qty, price, pct }) => ({
      ...newBreak(),
      qty: String(qty),
      ...(price ? { mode: 'price', value: String(price) } : { mode: 'pct', value: text(pct ?? 0) }),
    })),
    customerType: rules.customer_types?.[0] ?? '',
  }
}

const number = (typed: string) => parseNumber(typed) ?? 0
/**
 * Empty text counts as 0 and so fails for a least of 1 or 2.
 */
const isWhole = (typed: string, least: number) => Number.isInteger(number(typed)) && number(typed) >= least

/** What is wrong, by field; one message where it is wrong about a list. */
export function promotionFaults(form: PromotionForm): FormErrors<PromotionForm> | string | null {
  const { kind, start, end, applyTo } = form
  // Both quantities share one message, shown at a single field: at buyQty if that is wrong,
  // otherwise at getQty.
  const wrongPieces =
    !(isWhole(form.buyQty, 1) && isWhole(form.getQty, 1)) &&
    'أدخل كميات صحيحة: اشترِ X واحصل على Y (أعداد صحيحة ≥ 1)'
  // A bundle with fewer than two products isn't asked for its price yet. That fault would hide the
  // message about the products, as lists are checked only when no field is at fault.
  const isPriced = kind === 'mix_match' || (kind === 'bundle_price' && form.bundleProducts.length > 1)
  // False means that a field is fine. The dates are compared as text, which works for
  // year-month-day; the same day passes, and an empty side leaves the period open.
  const faults: FormErrors<PromotionForm> = {
    name: form.name.trim() === '' && 'أدخل اسم العرض',
    end: start !== '' && end !== '' && end < start && 'تاريخ النهاية قبل البداية',
    categoryId: isScoped(kind) && applyTo === 'category' && form.categoryId === '' && 'اختر القسم',
    value: hasValue(kind) && valueFault(number(form.value), kind),
    buyQty: kind === 'bogo' && !isWhole(form.buyQty, 1) && wrongPieces,
    getQty: kind === 'bogo' && isWhole(form.buyQty, 1) && wrongPieces,
    bundleQty: kind === 'mix_match' && !isWhole(form.bundleQty, 2) && 'عدد القطع في المجموعة عدد صحيح ≥ 2',
    bundlePrice:
      isPriced &&
      number(form.bundlePrice) <= 0 &&
      (kind === 'mix_match' ? 'أدخل سعر المجموعة' : 'أدخل سعر الحزمة'),
  }
  return Object.values(faults).some(Boolean) ? faults : listFault(form)
}

function valueFault(value: number, kind: PromotionForm['kind']): string | false {
  if (value <= 0) return 'أدخل قيمة خصم صحيحة'
  return kind === 'percentage' && value > 100 && 'النسبة المئوية لا تتجاوز 100'
}

function listFault({ kind, applyTo, scopeProducts, bundleProducts, breaks }: PromotionForm): string | null {
  if (isScoped(kind) && applyTo === 'product' && scopeProducts.length === 0) return 'اختر الصنف'
  if (kind === 'bundle_price' && bundleProducts.length < 2) return 'اختر صنفَين على الأقل للحزمة'
  if (kind !== 'qty_break') return null
  // Judges only lines that would be saved: one with a quantity but no value is dropped, not
  // refused, and is missed only if no other line is left.
  const kept = breaksOf(breaks)
  if (kept.some(({ pct }) => (pct ?? 0) > 100)) return 'نسبة الشريحة لا تتجاوز 100'
  return kept.length === 0 ? 'أضف شريحة واحدة على الأقل (كمية وسعر أو نسبة)' : null
}

/** Lines that say nothing yet are left out. */
const breaksOf = (lines: readonly BreakLine[]): PromotionBreak[] =>
  lines
    .map(({ qty, mode, value }) => ({
      qty: number(qty),
      price: mode === 'price' ? number(value) : null,
      pct: mode === 'pct' ? number(value) : null,
    }))
    .filter(({ qty, price, pct }) => qty > 0 && (price ?? pct ?? 0) > 0)
    .sort((a, b) => a.qty - b.qty)

/** The record that the form stands for; only what the chosen type uses. */
export function promotionOf(form: PromotionForm, existing?: Promotion): PromotionFields {
  const { kind } = form
  // A category chosen before the switch to a bundle is still in the form; this keeps it out of the
  // record.
  const scope = isScoped(kind) ? form.applyTo : 'all'
  // The first id becomes product_id. From two products on, all of them go into product_ids too: a
  // and b give product_id a and product_ids a, b.
  const ids = form.scopeProducts.map(({ id }) => id)
  // Whom the field can't show stays, as long as nobody chooses somebody else.
  const types = existing?.rules.customer_types
  // With retail and vip stored, the field shows retail. Left alone, both stay; wholesale replaces
  // both; the empty choice removes them.
  const isSameType = form.customerType === (types?.[0] ?? '')
  const audience = isSameType ? types : form.customerType ? [form.customerType] : undefined
  // The scope's product_ids can't overwrite those of a bundle, since its scope is 'all'. An empty
  // audience leaves the key out.
  const rules: PromotionRules = {
    ...rulesOf(form),
    ...(scope === 'product' && ids.length > 1 && { product_ids: ids }),
    ...(audience?.length && { customer_types: audience }),
  }
  return {
    name: form.name.trim(),
    discount_type: kind,
    discount_value: hasValue(kind) ? number(form.value) : 0,
    min_amount: number(form.min),
    apply_to: scope,
    category_id: scope === 'category' ? form.categoryId : null,
    product_id: scope === 'product' ? (ids[0] ?? null) : null,
    start_date: form.start,
    end_date: form.end,
    is_active: form.active,
    rules,
  }
}

/**
 * Fields typed for another kind are still in the form, but only those of the current kind are read
 * into the rules.
 */
function rulesOf(form: PromotionForm): PromotionRules {
  const bundle_price = number(form.bundlePrice)
  switch (form.kind) {
    case 'bogo':
      return { buy_qty: number(form.buyQty), get_qty: number(form.getQty) }
    case 'mix_match':
      return { bundle_qty: number(form.bundleQty), bundle_price }
    case 'bundle_price':
      return { product_ids: form.bundleProducts.map(({ id }) => id), bundle_price }
    case 'qty_break':
      return { breaks: breaksOf(form.breaks) }
    default:
      return {}
  }
}
