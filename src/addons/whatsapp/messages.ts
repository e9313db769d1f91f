import { countryTable } from '#src/core/countries.ts'
import { normalizeDigits } from '#src/core/numbers.ts'

// untranslated: messages to customers, which are Arabic unless the store writes its own
export const defaultSaleWaTemplate = `مرحباً {customer}،
شكراً لتسوقكم من *{store}*.
رقم الفاتورة: {invoice}
الإجمالي: {total}{vatLine}
نسعد بخدمتكم دائماً.`

// untranslated: the same
export const defaultDebtWaTemplate = `مرحباً {customer}،
نود تذكيركم بالرصيد المستحق لدى *{store}* بمبلغ *{balance}*.
شاكرين لكم كريم تعاونكم.`

export const waCountryCodeOptions = [
  { value: '966', label: 'المملكة العربية السعودية (+966)' },
  { value: '967', label: 'الجمهورية اليمنية (+967)' },
  { value: '971', label: 'الإمارات العربية المتحدة (+971)' },
  { value: '20', label: 'جمهورية مصر العربية (+20)' },
  { value: '965', label: 'دولة الكويت (+965)' },
  { value: '974', label: 'دولة قطر (+974)' },
  { value: '973', label: 'مملكة البحرين (+973)' },
  { value: '968', label: 'سلطنة عُمان (+968)' },
  { value: '962', label: 'المملكة الأردنية الهاشمية (+962)' },
  { value: '964', label: 'جمهورية العراق (+964)' },
  { value: '249', label: 'جمهورية السودان (+249)' },
]

/** Neighbours' numbers, which are often written without a plus sign. */
const knownAbroad = /^(?:249|966|967|971|965)/

/**
 * The number as WhatsApp knows it: digits with the country's code and without a plus sign. Empty for what is no number.
 * Without a code of its own a number belongs to the default one's country.
 */
export function normalizeWaPhone(phone: string | null | undefined, defaultCode = '249'): string {
  const typed = firstNumber(normalizeDigits(phone ?? ''))
  const digits = typed.replace(/\D/g, '')
  if (digits.startsWith('00')) return digits.slice(2)
  if (/^\D*\+/.test(typed)) return digits
  const code = normalizeDigits(defaultCode).replace(/\D/g, '') || '249'
  const local = localLength(code)
  // Local numbers may begin with the same digits as a code: Kuwait has mobile numbers in 965 and in 966.
  if (digits.startsWith(code) ? digits.length > local : knownAbroad.test(digits) && digits.length !== local) {
    return digits
  }
  const national = digits.replace(/^0/, '')
  // Yemen's mobile numbers are known by their 7, and Jordan's look the same.
  if (/^0?7\d{8}$/.test(digits) && code !== '962') return `967${national}`
  return digits.startsWith('0') || digits.length >= 8 ? `${code}${national}` : ''
}

/** Without what people write behind a number: an extension, as `ext. 12` or `تحويلة 12`, or a second one. */
const firstNumber = (typed: string): string => /^(?:\D*\d){7}[\d\s().-]*/.exec(typed)?.[0] ?? typed

/** Digits of a number within the country, without the zero before it. */
function localLength(code: string): number {
  const country = countryTable.find(({ phoneCode }) => phoneCode === code)
  return country ? country.phonePlaceholderIntl.length - country.dialCode.length : 10
}

export interface SaleWaMessage {
  /** The store's own words; the usual ones when it has none. */
  template?: string | undefined
  taxNumber?: string | undefined
  customerName: string | null | undefined
  businessName: string
  invoiceNumber: string
  totalText: string
}

export function buildSaleWaMessage(sale: SaleWaMessage): string {
  const taxNumber = sale.taxNumber?.trim()
  return filledIn(sale.template?.trim() || defaultSaleWaTemplate, {
    ...partiesOf(sale),
    invoice: sale.invoiceNumber,
    total: inLetters(sale.totalText),
    // untranslated: part of the same message
    vatLine: taxNumber ? `\nالرقم الضريبي: ${taxNumber}` : '',
  })
}

export interface DebtWaMessage {
  template?: string | undefined
  customerName: string | null | undefined
  businessName: string
  balanceText: string
}

export const buildDebtWaMessage = (debt: DebtWaMessage): string =>
  filledIn(debt.template?.trim() || defaultDebtWaTemplate, {
    ...partiesOf(debt),
    balance: inLetters(debt.balanceText),
  })

const partiesOf = ({ customerName, businessName }: Pick<DebtWaMessage, 'customerName' | 'businessName'>) => ({
  // untranslated: part of the same messages
  customer: customerName?.trim() || 'عميلنا الكريم',
  // untranslated: part of the same messages
  store: businessName.trim() || 'متجرنا',
})

const filledIn = (template: string, values: Readonly<Record<string, string>>): string =>
  Object.entries(values).reduce((text, [name, value]) => text.replaceAll(`{${name}}`, () => value), template)

/** Phones have no font for the sign of the Saudi riyal and would show an empty box. */
const inLetters = (amount: string) => amount.replaceAll('\u20C1', 'ر.س') // untranslated: part of the same messages

/** Opens WhatsApp with the message filled in; without a usable number people choose there whom it goes to. */
export function waLink(phone: string | null | undefined, text: string, defaultCode?: string): string {
  // Half a character, as a name that was cut off may end in, can't be part of an address.
  const whole = text.replace(/\p{Surrogate}/gu, '\uFFFD')
  return `https://wa.me/${normalizeWaPhone(phone, defaultCode)}?text=${encodeURIComponent(whole)}`
}
