import { parseNumber } from '#src/core/numbers.ts'

export interface RevalueForm {
  mode: 'percent' | 'multiplier'
  /** The percentage, or the factor itself. */
  value: string
  oldRate: string
  newRate: string
  /** Prices become multiples of it; 0 keeps the currency's decimals. */
  step: string
  /** Empty for all. */
  categoryId: string
  includeCost: boolean
  reason: string
}

/** In the order in which they are offered. */
export const priceRoundingOptions = [
  { value: '100', label: 'أقرب 100 ج.س (موصى به)' },
  { value: '500', label: 'أقرب 500 ج.س' },
  { value: '1000', label: 'أقرب 1,000 ج.س' },
  { value: '50', label: 'أقرب 50 ج.س' },
  { value: '10', label: 'أقرب 10 ج.س' },
  { value: '0', label: 'بدون تقريب' },
]

export const emptyRevalueForm = (currency: string): RevalueForm => ({
  mode: 'percent',
  value: '10',
  oldRate: '',
  newRate: '',
  // A step of a hundred suits pounds; riyals and dinars would lose their halalas and fils.
  step: currency === 'SDG' ? '100' : '0',
  categoryId: '',
  includeCost: false,
  reason: '',
})

const aboveZero = (text: string) => {
  const value = parseNumber(text)
  return value !== null && value > 0 ? value : null
}

/** What the server gets: the percentage, or the factor that the two rates make. */
function sentValue({ mode, value, oldRate, newRate }: RevalueForm): number | null {
  if (mode === 'percent') return parseNumber(value)
  const before = aboveZero(oldRate)
  const after = aboveZero(newRate)
  return before && after ? Math.round((after / before) * 1e6) / 1e6 : aboveZero(value)
}

/** By which prices are multiplied; null while nothing usable has been typed. */
export function revalueFactor(form: RevalueForm): number | null {
  const value = sentValue(form)
  if (value === null) return null
  const factor = form.mode === 'percent' ? 1 + value / 100 : value
  return factor > 0 ? factor : null
}

export function revalueProblem(form: RevalueForm): string | null {
  const value = sentValue(form)
  if (form.mode === 'percent' && value !== null && value > -100 && (value < -90 || value > 1000)) {
    return 'النسبة يجب أن تكون بين -90% و +1000%'
  }
  return revalueFactor(form) === null ? 'أدخل نسبة أو معامل سعر صرف صحيح أولاً' : null
}

export const revalueArguments = (form: RevalueForm) => ({
  p_mode: form.mode,
  p_value: sentValue(form) ?? 0,
  p_round_to: Number(form.step),
  p_category_id: form.categoryId || null,
  p_include_cost: form.includeCost,
  p_reason: form.reason.trim() || null,
})
