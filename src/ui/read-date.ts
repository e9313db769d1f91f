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

const yearLast = /^(\d{1,2})([-/.])(\d{1,2})[-/.](?=\d{4}(?!\d))/

/**
 * The day at the start of a cell, as `YYYY-MM-DD`: the year first or last, and the day before the month, unless its file
 * writes it behind.
 */
export function readDateCell(text: string, monthFirst = false): string | null {
  const written = normalizeDigits(text.trim())
  const plain = monthFirst ? written.replace(yearLast, '$3$2$1$2') : written
  const found = /^(?:\d{4}[-/.]\d{1,2}[-/.]\d{1,2}|\d{1,2}[-/.]\d{1,2}[-/.]\d{4})(?!\d)/.exec(plain)
  return found && readDate(found[0])
}

/** A file writes all its days in one order: 12/31 says that 12/05 is in December too. */
export function writesMonthFirst(days: readonly string[]): boolean {
  const parts = days.flatMap((day) => {
    const found = yearLast.exec(normalizeDigits(day.trim()))
    return found ? [{ first: Number(found[1]), second: Number(found[3]) }] : []
  })
  return parts.some(({ second }) => second > 12) && parts.every(({ first }) => first <= 12)
}
