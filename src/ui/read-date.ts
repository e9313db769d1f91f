import { todayIso } from '#src/core/dates.ts'
import { normalizeDigits } from '#src/core/numbers.ts'

/**
 * The calendar day that a person typed, as `YYYY-MM-DD`; null when it is none. `2026/3/4`, `4/3/2026`, `4/3` and `4`
 * of the current year and month, `20260304`; Arabic digits too. The day always comes before the month.
 */
export function readDate(text: string, today: string = todayIso()): string | null {
  const plain = normalizeDigits(text.trim())
  const run = /^(\d{4})(\d\d)(\d\d)$/.exec(plain)
  const parts = run ? run.slice(1) : plain.split(/[\s/.\-،]+/)
  if (!parts.every((part) => /^\d{1,4}$/.test(part))) return null
  const [thisYear = '', thisMonth = ''] = today.split('-')
  const yearFirst = parts[0]?.length === 4
  const [year = thisYear, month = thisMonth, day] = yearFirst ? parts : [parts[2], parts[1], parts[0]]
  if (!day || parts.length > 3) return null
  const full = year.length === 2 ? `20${year}` : year
  const iso = `${full}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  // The 31st of April would become the 1st of May.
  const date = new Date(`${iso}T00:00:00Z`)
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(iso) ? iso : null
}
