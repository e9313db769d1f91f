/**
 * Narrows saved text for paper and language to the few known values, ignoring letter case and
 * outer spaces, and falls back to a default instead of failing.
 */
export type PaperSize = '58' | '80' | 'a5' | 'a4'

/** A setting as saved; paper that nobody knows is the usual roll. */
export function normalizePaperSize(value: string | null | undefined): PaperSize {
  const size = value?.trim().toLowerCase()
  return size === '58' || size === 'a4' || size === 'a5' ? size : '80'
}

export const isThermalPaper = (size: PaperSize): boolean => size === '58' || size === '80'

export type ReceiptLanguage = 'ar' | 'en' | 'both'

export const receiptLanguageOptions: readonly { id: ReceiptLanguage; label: string }[] = [
  { id: 'ar', label: 'عربي' },
  { id: 'en', label: 'إنجليزي' },
  { id: 'both', label: 'عربي / إنجليزي' },
]

/**
 * Missing or unknown text means Arabic: ` EN ` becomes `en`, but `english` becomes `ar`.
 */
export function normalizeReceiptLanguage(value: string | null | undefined): ReceiptLanguage {
  const lang = value?.trim().toLowerCase()
  return lang === 'en' || lang === 'both' ? lang : 'ar'
}
