import { type NumberInput, toNumber } from './numbers.ts'
import { roundMoney } from './rounding.ts'

export type Currency = {
  /** ISO 4217, upper case. */
  code: string
  symbol: string
  nameAr: string
  decimals: number
}

export const currencyTable: readonly Currency[] = [
  // U+20C1, the Saudi riyal sign: only the fonts that the application brings along can draw it.
  { code: 'SAR', symbol: '\u20C1', nameAr: 'ريال سعودي', decimals: 2 },
  { code: 'AED', symbol: 'د.إ', nameAr: 'درهم إماراتي', decimals: 2 },
  { code: 'KWD', symbol: 'د.ك', nameAr: 'دينار كويتي', decimals: 3 },
  { code: 'BHD', symbol: 'د.ب', nameAr: 'دينار بحريني', decimals: 3 },
  { code: 'QAR', symbol: 'ر.ق', nameAr: 'ريال قطري', decimals: 2 },
  { code: 'OMR', symbol: 'ر.ع', nameAr: 'ريال عماني', decimals: 3 },
  { code: 'EGP', symbol: 'ج.م', nameAr: 'جنيه مصري', decimals: 2 },
  { code: 'JOD', symbol: 'د.أ', nameAr: 'دينار أردني', decimals: 3 },
  { code: 'YER', symbol: 'ر.ي', nameAr: 'ريال يمني', decimals: 2 },
  { code: 'SDG', symbol: 'ج.س', nameAr: 'جنيه سوداني', decimals: 2 },
  { code: 'IQD', symbol: 'د.ع', nameAr: 'دينار عراقي', decimals: 3 },
  { code: 'USD', symbol: '$', nameAr: 'دولار أمريكي', decimals: 2 },
]

/** The currency of a code; one that the table lacks goes by its code, with two decimals. */
export function currencyByCode(code: string | null | undefined): Currency {
  const wanted = (code ?? 'SDG').toUpperCase()
  return (
    currencyTable.find((currency) => currency.code === wanted) ?? {
      code: wanted,
      symbol: wanted,
      nameAr: wanted,
      decimals: 2,
    }
  )
}

export class MoneyFormatter {
  readonly currency: Currency
  private readonly digits: Intl.NumberFormat

  constructor(currency: Currency) {
    this.currency = currency
    this.digits = numberFormat(currency.decimals)
  }

  get symbol(): string {
    return this.currency.symbol
  }

  get decimals(): number {
    return this.currency.decimals
  }

  /** `1,234.50 ⃁` */
  format(amount: NumberInput): string {
    return `${this.number(amount)} ${this.symbol}`
  }

  /** `1,234.50` */
  number(amount: NumberInput): string {
    return this.digits.format(toNumber(amount))
  }

  /** `⃁ 1,234.50` */
  formatLeading(amount: NumberInput): string {
    return `${this.symbol} ${this.number(amount)}`
  }

  /** To the currency's decimals, halves up. */
  round(amount: number): number {
    return roundMoney(amount, this.decimals)
  }
}

const numberFormats = new Map<number, Intl.NumberFormat>()

/** Building a format is slow and a list draws hundreds of amounts, so there is one for each number of decimals. */
function numberFormat(decimals: number): Intl.NumberFormat {
  let format = numberFormats.get(decimals)
  if (!format) {
    format = new Intl.NumberFormat('en-US', {
      minimumFractionDigits: decimals,
      maximumFractionDigits: decimals,
      signDisplay: 'negative',
    })
    numberFormats.set(decimals, format)
  }
  return format
}
