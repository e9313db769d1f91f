/*
 * Holds the conventions of each supported country and finds the right set for a store.
 * Hand-written rows pass once through toProfile, which adds the currency symbol, the dial code and
 * the country flags. A caller with two possible sources first lets resolveCountryCode settle on
 * one code, then hands it to countryProfile. Neither function returns null: without a code the
 * answer is Sudan, and an unlisted code borrows Sudan's row.
 */
import { currencyByCode } from './money.ts'

type CountryRow = {
  /** Two letters. */
  code: string
  nameAr: string
  currency: string
  /**
   * Digits without a plus sign; toProfile puts it in front.
   */
  phoneCode: string
  phonePlaceholderLocal: string
  phonePlaceholderIntl: string
  /** The VAT percent proposed for a new store. */
  defaultTaxRate: number
  walletExamplesAr: string
  /** The small unit of the currency, for amounts in words. */
  subunitAr: string
}

export type CountryProfile = CountryRow & {
  currencySymbol: string
  /** `+966` */
  dialCode: string
  /**
   * The flags follow the code alone, so a borrowed profile has isSudan false although its currency
   * is SDG.
   */
  isSaudi: boolean
  isYemen: boolean
  isSudan: boolean
}

/**
 * Stands outside the array because countryProfile also copies it as the base for codes that the
 * table lacks.
 */
const sudan: CountryRow = {
  code: 'SD',
  nameAr: 'السودان',
  currency: 'SDG',
  phoneCode: '249',
  phonePlaceholderLocal: '09xxxxxxxx',
  phonePlaceholderIntl: '+2499xxxxxxxx',
  defaultTaxRate: 0,
  walletExamplesAr: 'مثل: بنكك، فوري، أو أوكاش',
  subunitAr: 'قرش',
}

/**
 * Codes must be unique: the lookup takes the first match, so a second row with the same code would
 * never be found.
 */
const countryRows: readonly CountryRow[] = [
  {
    code: 'SA',
    nameAr: 'السعودية',
    currency: 'SAR',
    phoneCode: '966',
    phonePlaceholderLocal: '05xxxxxxxx',
    phonePlaceholderIntl: '+9665xxxxxxxx',
    defaultTaxRate: 15,
    walletExamplesAr: 'مثل: STC Pay، أو أي محفظة إلكترونية',
    subunitAr: 'هللات',
  },
  {
    code: 'YE',
    nameAr: 'اليمن',
    currency: 'YER',
    phoneCode: '967',
    phonePlaceholderLocal: '77xxxxxxx',
    phonePlaceholderIntl: '+9677xxxxxxxx',
    defaultTaxRate: 0,
    walletExamplesAr: 'مثل: جوالي، ون كاش، فلوسك، أو محفظة الكريمي',
    subunitAr: 'فلس',
  },
  {
    code: 'AE',
    nameAr: 'الإمارات',
    currency: 'AED',
    phoneCode: '971',
    phonePlaceholderLocal: '05xxxxxxxx',
    phonePlaceholderIntl: '+9715xxxxxxxx',
    defaultTaxRate: 5,
    walletExamplesAr: 'مثل: Apple Pay، e& money، أو أي محفظة رقمية',
    subunitAr: 'فلس',
  },
  {
    code: 'EG',
    nameAr: 'مصر',
    currency: 'EGP',
    phoneCode: '20',
    phonePlaceholderLocal: '010xxxxxxxx',
    phonePlaceholderIntl: '+2010xxxxxxxx',
    defaultTaxRate: 14,
    walletExamplesAr: 'مثل: فودافون كاش، إنستاباي، أو فوري',
    subunitAr: 'قرش',
  },
  {
    code: 'KW',
    nameAr: 'الكويت',
    currency: 'KWD',
    phoneCode: '965',
    phonePlaceholderLocal: '9xxxxxxx',
    phonePlaceholderIntl: '+9659xxxxxxx',
    defaultTaxRate: 0,
    walletExamplesAr: 'مثل: كي نت، ومض، أو أي محفظة إلكترونية',
    subunitAr: 'فلس',
  },
  {
    code: 'QA',
    nameAr: 'قطر',
    currency: 'QAR',
    phoneCode: '974',
    phonePlaceholderLocal: '3xxxxxxx',
    phonePlaceholderIntl: '+9743xxxxxxx',
    defaultTaxRate: 0,
    walletExamplesAr: 'مثل: فوري، أريدُ موني، أو أي محفظة رقمية',
    subunitAr: 'درهم',
  },
  {
    code: 'BH',
    nameAr: 'البحرين',
    currency: 'BHD',
    phoneCode: '973',
    phonePlaceholderLocal: '3xxxxxxx',
    phonePlaceholderIntl: '+9733xxxxxxx',
    defaultTaxRate: 10,
    walletExamplesAr: 'مثل: بنفت باي (BenefitPay)، أو أي محفظة رقمية',
    subunitAr: 'فلس',
  },
  {
    code: 'OM',
    nameAr: 'عُمان',
    currency: 'OMR',
    phoneCode: '968',
    phonePlaceholderLocal: '9xxxxxxx',
    phonePlaceholderIntl: '+9689xxxxxxx',
    defaultTaxRate: 5,
    walletExamplesAr: 'مثل: ثواني، أو أي محفظة إلكترونية',
    subunitAr: 'بيسة',
  },
  {
    code: 'JO',
    nameAr: 'الأردن',
    currency: 'JOD',
    phoneCode: '962',
    phonePlaceholderLocal: '079xxxxxxx',
    phonePlaceholderIntl: '+96279xxxxxxx',
    defaultTaxRate: 16,
    walletExamplesAr: 'مثل: كليك (CliQ)، زين كاش، أو أورانج موني',
    subunitAr: 'فلس',
  },
  {
    code: 'IQ',
    nameAr: 'العراق',
    currency: 'IQD',
    phoneCode: '964',
    phonePlaceholderLocal: '077xxxxxxxx',
    phonePlaceholderIntl: '+96477xxxxxxxx',
    defaultTaxRate: 0,
    walletExamplesAr: 'مثل: زين كاش، كي كارد، أو فاست باي',
    subunitAr: 'فلس',
  },
  sudan,
]

/**
 * Runs while the module loads. That works above toProfile because function declarations are
 * hoisted; as a const arrow function it would not be initialised yet.
 */
export const countryTable: readonly CountryProfile[] = countryRows.map(toProfile)

/** The profile of a country; one that the table lacks goes by its code, with Sudan's conventions. */
export function countryProfile(code?: string | null): CountryProfile {
  // `||` rather than `??`, so that blank text, which trims to '', also becomes 'SD'.
  const wanted = code?.trim().toUpperCase() || 'SD'
  // A listed code returns the shared table object, the same one on each call, so callers must not
  // change it. An unlisted code gets a new object each time.
  return (
    countryTable.find((country) => country.code === wanted) ??
    toProfile({ ...sudan, code: wanted, nameAr: wanted })
  )
}

/** The store record's country, else the one in the settings, else Sudan; only two-letter codes count. */
export function resolveCountryCode(tenantCountry?: string | null, settingsCountry?: string | null): string {
  // The order of this array is the precedence: the store record comes before the settings.
  const codes = [tenantCountry, settingsCountry].map((code) => code?.trim().toUpperCase())
  // Length is the only test, so 'xx' passes as 'XX' even though the table lacks it, and
  // countryProfile deals with it.
  return codes.find((code) => code?.length === 2) ?? 'SD'
}

function toProfile(row: CountryRow): CountryProfile {
  return {
    ...row,
    currencySymbol: currencyByCode(row.currency).symbol,
    dialCode: `+${row.phoneCode}`,
    isSaudi: row.code === 'SA',
    isYemen: row.code === 'YE',
    isSudan: row.code === 'SD',
  }
}
