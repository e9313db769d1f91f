/** What a print template says about receipts. */
export type ReceiptOptions = {
  showLogo: boolean
  showTaxBreakdown: boolean
  showQr: boolean
  showCustomer: boolean
  showCashier: boolean
  showBarcode: boolean
  showItemDiscounts: boolean
  headerText: string
  footerText: string
  paperWidth: '58' | '80'
  /** 0.8 to 1.4 */
  fontScale: number
  colName: boolean
  colQty: boolean
  colPrice: boolean
  colTotal: boolean
  thankYouLine: string
}

export const defaultReceiptOptions: Readonly<ReceiptOptions> = {
  showLogo: true,
  showTaxBreakdown: true,
  showQr: true,
  showCustomer: true,
  showCashier: true,
  showBarcode: false,
  showItemDiscounts: true,
  headerText: '',
  footerText: '',
  paperWidth: '80',
  fontScale: 1,
  colName: true,
  colQty: true,
  colPrice: true,
  colTotal: true,
  thankYouLine: '',
}

type Json = Record<string, unknown>

/** Options as a template row holds them, an object or its text; what it lacks takes the usual value. */
export function parseReceiptOptions(value: unknown): ReceiptOptions {
  const saved = readObject(value)
  const read = Object.entries(defaultReceiptOptions).map(([key, usual]) => [
    key,
    readField(key, saved[key], usual),
  ])
  return Object.fromEntries(read) as ReceiptOptions
}

function readField(key: string, value: unknown, usual: unknown): unknown {
  // Compared as text, so a saved 58 and '58' both give the narrow paper; anything else, a missing
  // value included, gives '80'.
  if (key === 'paperWidth') return String(value) === '58' ? '58' : '80'
  // The `|| 1` catches what is no number and also 0, which therefore becomes 1 and not 0.8. Other
  // values are clamped: 2 gives 1.4, 0.5 gives 0.8.
  if (key === 'fontScale') return Math.min(1.4, Math.max(0.8, Number(value ?? 1) || 1))
  if (typeof usual === 'boolean') return readFlag(value, usual)
  return value === null || value === undefined ? '' : String(value)
}

/**
 * Takes flags saved as booleans, numbers or words in upper or lower case. A word it doesn't know,
 * such as 'yes', falls back to the usual value of that field, so it means true for `showLogo` but
 * false for `showBarcode`.
 */
function readFlag(value: unknown, usual: boolean): boolean {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return value !== 0
  const word = typeof value === 'string' ? value.toLowerCase() : ''
  if (word === '1' || word === 'true') return true
  return word === '0' || word === 'false' ? false : usual
}

function readObject(value: unknown): Json {
  let read = value
  if (typeof value === 'string') {
    try {
      read = JSON.parse(value)
    } catch {
      return {}
    }
  }
  // Text that parses to null, a number or a list counts as nothing saved, just like broken JSON:
  // every option then takes its usual value.
  return typeof read === 'object' && read !== null && !Array.isArray(read) ? (read as Json) : {}
}
