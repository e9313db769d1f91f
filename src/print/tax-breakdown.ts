// untranslated file: receipts have a language of their own, whatever the language of the screen
import { roundMoney } from '#src/core/rounding.ts'
import type { ReceiptItem } from './receipt-model.ts'
import type { ReceiptLanguage } from './receipt-settings.ts'
import { receiptBilingual } from './receipt-texts.ts'

/** What was sold at one rate. */
export interface TaxGroup {
  /** The tax authority's category, or empty. */
  code: string
  /** Percent. */
  rate: number
  taxable: number
  tax: number
}

export function taxBreakdown(
  items: readonly Pick<ReceiptItem, 'total' | 'taxRate' | 'taxAmount' | 'zatcaCode'>[],
  byCode = true,
  decimals = 2,
): TaxGroup[] {
  const groups = new Map<string, TaxGroup>()
  for (const { total, taxRate: rate = 0, taxAmount, zatcaCode } of items) {
    const code = byCode ? (zatcaCode?.trim().toUpperCase() ?? '') : ''
    if (rate <= 0 && !code && !((taxAmount ?? 0) > 0)) continue
    const key = `${code} ${rate}`
    const group = groups.get(key) ?? { code, rate, taxable: 0, tax: 0 }
    group.taxable += total
    group.tax += taxAmount ?? (total * rate) / 100
    groups.set(key, group)
  }
  return [...groups.values()]
    .map(({ taxable, tax, ...group }) => ({
      ...group,
      taxable: roundMoney(taxable, decimals),
      tax: roundMoney(tax, decimals),
    }))
    .sort((one, other) => other.rate - one.rate || (one.code < other.code ? -1 : 1))
}

/** One rate without a category says nothing that the line of the tax doesn't say. */
export const showTaxGroups = (groups: readonly TaxGroup[]): boolean =>
  groups.length > 1 || groups.some((group) => group.code !== '')

export const zatcaCategoryNames: Readonly<Record<string, readonly [arabic: string, english: string]>> = {
  S: ['الأساسية', 'Standard'],
  Z: ['صفرية', 'Zero-rated'],
  E: ['معفاة', 'Exempt'],
  O: ['خارج النطاق', 'Out of scope'],
}

export function taxGroupLabel(
  lang: ReceiptLanguage,
  { code, rate }: Pick<TaxGroup, 'code' | 'rate'>,
): string {
  const percent = `${Number.isInteger(rate) ? rate : rate.toFixed(2)}%`
  const label = receiptBilingual(lang, `ضريبة ${percent}`, `VAT ${percent}`)
  if (!code) return label
  const [arabic, english] = zatcaCategoryNames[code] ?? [code, code]
  return `${label} — ${receiptBilingual(lang, arabic, english)} (${code})`
}
