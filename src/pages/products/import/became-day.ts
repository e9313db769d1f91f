import { normalizeDigits } from '#src/core/numbers.ts'
import { normalizeArabicHeader } from './import-headers.ts'

/** As computers in Egypt and the Gulf write the months, and as those in Jordan and Iraq do. */
const months = new Set(
  ['en', 'ar-EG', 'ar-JO'].flatMap((locale) => {
    const { format } = new Intl.DateTimeFormat(locale, { month: 'short' })
    return Array.from({ length: 12 }, (_, month) => normalizeArabicHeader(format(new Date(2027, month))))
  }),
)

/** `5-Apr`, `02-يناير`, `Dec-18` or `1/2/2003`: what a spreadsheet makes of 4-5, 1/2, 12-18 and 1-2-3. */
export function becameDay(text: string): boolean {
  const plain = normalizeDigits(text)
  if (/^\d{1,2}\/\d{1,2}\/\d{4}$/.test(plain)) return true
  const [, behind, before = behind] = /^(?:\d{1,2}[- ](\D+)|(\D+)[- ]\d{2})$/.exec(plain) ?? []
  return before !== undefined && months.has(normalizeArabicHeader(before))
}
