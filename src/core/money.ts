import { type NumberInput, toNumber } from './numbers.ts'
import { roundMoney } from './rounding.ts'

export type Currency = {
  /** ISO 4217, upper case. */
  code: string
  symbol: string
  nameAr: string
  decimals: number
  /**
   * About a riyal's worth in a round coin. So much may be missing from a payment for want of change, and from a drawer before
   * anybody hears of it; half of it before somebody is charged.
   */
  smallChange: number
}

export const currencyTable: readonly Currency[] = [
  // U+20C1, the Saudi riyal sign: only the fonts that the application brings along can draw it.
  { code: 'SAR', symbol: '\u20C1', nameAr: 'ريال سعودي', decimals: 2, smallChange: 1 },
  { code: 'AED', symbol: 'د.إ', nameAr: 'درهم إماراتي', decimals: 2, smallChange: 1 },
  { code: 'KWD', symbol: 'د.ك', nameAr: 'دينار كويتي', decimals: 3, smallChange: 0.1 },
  { code: 'BHD', symbol: 'د.ب', nameAr: 'دينار بحريني', decimals: 3, smallChange: 0.1 },
  { code: 'QAR', symbol: 'ر.ق', nameAr: 'ريال قطري', decimals: 2, smallChange: 1 },
  { code: 'OMR', symbol: 'ر.ع', nameAr: 'ريال عماني', decimals: 3, smallChange: 0.1 },
  { code: 'EGP', symbol: 'ج.م', nameAr: 'جنيه مصري', decimals: 2, smallChange: 10 },
  { code: 'JOD', symbol: 'د.أ', nameAr: 'دينار أردني', decimals: 3, smallChange: 0.25 },
  { code: 'YER', symbol: 'ر.ي', nameAr: 'ريال يمني', decimals: 2, smallChange: 100 },
  { code: 'SDG', symbol: 'ج.س', nameAr: 'جنيه سوداني', decimals: 2, smallChange: 500 },
  { code: 'IQD', symbol: 'د.ع', nameAr: 'دينار عراقي', decimals: 3, smallChange: 250 },
  { code: 'USD', symbol: '$', nameAr: 'دولار أمريكي', decimals: 2, smallChange: 0.25 },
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
      smallChange: 1,
    }
  )
}

/** Each of its functions can be handed over by itself. */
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
  readonly format = (amount: NumberInput): string => `${this.number(amount)} ${this.symbol}`

  /** `1,234.50` */
  readonly number = (amount: NumberInput): string => this.digits.format(toNumber(amount))

  /** `⃁ 1,234.50` */
  readonly formatLeading = (amount: NumberInput): string => `${this.symbol} ${this.number(amount)}`

  /** To the currency's decimals, halves up. */
  readonly round = (amount: number): number => roundMoney(amount, this.decimals)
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
