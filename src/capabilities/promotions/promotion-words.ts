import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import type { Promotion, PromotionStacking, PromotionType } from '#src/domain/promotions/promotion.ts'

export const promotionTypeLabels: Record<PromotionType, string> = {
  percentage: 'نسبة %',
  fixed: 'مبلغ ثابت',
  bogo: 'اشترِ X واحصل Y',
  bundle_price: 'سعر حزمة',
  mix_match: 'أي N بسعر',
  qty_break: 'شرائح كمية',
}

/** Empty for a kind that is none of ours. */
export const promotionTypeLabel = (kind: string | null): string =>
  new Map<string | null, string>(Object.entries(promotionTypeLabels)).get(kind) ?? ''

export const promotionCustomerTypeOptions = [
  { value: '', label: 'كل العملاء' },
  { value: 'retail', label: 'عملاء التجزئة' },
  { value: 'wholesale', label: 'عملاء الجملة' },
]

export const promotionStackingOptions: { value: PromotionStacking; label: string }[] = [
  { value: 'all', label: 'تجمع كل العروض المنطبقة (الافتراضي)' },
  { value: 'best', label: 'الأقوى فقط — عرض واحد لكل فاتورة' },
]

type Summarised = Pick<Promotion, 'discount_type' | 'discount_value' | 'rules'>

/** Whether it speaks of money, and not of percents and pieces alone. */
export const namesSum = ({ discount_type: kind, min_amount, rules }: Promotion): boolean =>
  min_amount > 0 ||
  ['fixed', 'bundle_price', 'mix_match'].includes(kind) ||
  (kind === 'qty_break' && (rules.breaks ?? []).some(({ price }) => price))

/** The rule in one line, as the list and its export show it. */
export const promotionSummary = (promotion: Summarised, money: Pick<MoneyFormatter, 'format'>): string =>
  summaryParts(promotion, money).join(' · ')

/** One for each quantity from which a lower price holds; all other promotions have one. */
export function summaryParts(
  { discount_type, discount_value, rules }: Summarised,
  money: Pick<MoneyFormatter, 'format'>,
): string[] {
  const price = money.format(rules.bundle_price ?? 0)
  switch (discount_type) {
    case 'percentage':
      return [`خصم ${formatQtyCompact(discount_value)}%`]
    case 'fixed':
      return [`خصم ${money.format(discount_value)}`]
    case 'bogo':
      return [`اشترِ ${formatQtyCompact(rules.buy_qty)} واحصل على ${formatQtyCompact(rules.get_qty)} مجاناً`]
    case 'mix_match':
      return [`أي ${formatQtyCompact(rules.bundle_qty)} بـ ${price}`]
    case 'bundle_price':
      return [`حزمة ${rules.product_ids?.length ?? 0} أصناف بـ ${price}`]
    case 'qty_break':
      return (rules.breaks ?? []).map(
        ({ qty, price: unit, pct }) =>
          `من ${formatQtyCompact(qty)}: ${unit ? money.format(unit) : `${formatQtyCompact(pct)}%`}`,
      )
  }
}
