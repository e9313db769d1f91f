import { normalizeDigits } from '#src/core/numbers.ts'

/** A product scanned while an amount is asked for ends with Enter: 6281000000001 pieces must not be sold. */
export const isScannedCode = (text: string): boolean => /^\d{12,}$/.test(normalizeDigits(text.trim()))
