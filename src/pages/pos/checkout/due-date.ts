import { arabicCountPhrase } from '#src/core/arabic-count.ts'
import { addDays } from '#src/core/date-presets.ts'
import { localMidnight, todayIso } from '#src/core/dates.ts'
import { customerTermsDays } from '#src/domain/customers/credit-terms.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import type { CheckoutExtraValues } from '#src/extensions/slots.ts'

/** The due date that an extension asks for; any other form than YYYY-MM-DD is none. */
export function dueDateByTerms({ due_by_terms: day }: CheckoutExtraValues): string | null {
  const isDay = typeof day === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(day)
  return isDay && !Number.isNaN(localMidnight(day).getTime()) ? day : null
}

type Terms = {
  /** As the cashier wrote it, or empty. */
  written: string
  values: CheckoutExtraValues
  customer: Pick<Customer, 'attrs'> | null
  defaultDueDays: number
}

/** The day on which a credit sale is due, YYYY-MM-DD. */
export function dueDate({ written, values, customer, defaultDueDays }: Terms, today = todayIso()): string {
  const days = customerTermsDays(customer?.attrs, defaultDueDays)
  return written || dueDateByTerms(values) || todayIso(addDays(today, days))
}

export function dueDayLabel(day: string, today = todayIso()): string {
  const days = Math.round((localMidnight(day).getTime() - localMidnight(today).getTime()) / 86_400_000)
  return days > 0 ? `(بعد ${arabicCountPhrase(days, 'يوم', 'يومين', 'أيام')})` : '(اليوم)'
}
