// untranslated file: amounts are spelled out in Arabic on every document
import type { Currency } from '#src/core/money.ts'

/**
 * Found by position: entry n − 1 is the word for n, from 1 to 19. `tens` begins at 20 and
 * `hundreds` at 100, so their index is the digit less 2 and less 1.
 */
const ones =
  'واحد,اثنان,ثلاثة,أربعة,خمسة,ستة,سبعة,ثمانية,تسعة,عشرة,أحد عشر,اثنا عشر,ثلاثة عشر,أربعة عشر,خمسة عشر,ستة عشر,سبعة عشر,ثمانية عشر,تسعة عشر'.split(
    ',',
  )
const tens = 'عشرون,ثلاثون,أربعون,خمسون,ستون,سبعون,ثمانون,تسعون'.split(',')
const hundreds = 'مائة,مائتان,ثلاثمائة,أربعمائة,خمسمائة,ستمائة,سبعمائة,ثمانمائة,تسعمائة'.split(',')

interface Forms {
  singular: string
  dual: string
  /** For 3 to 10. */
  plural: string
  /** For 11 to 99. */
  accusative: string
}

const forms = (singular: string, dual: string, plural: string, accusative: string): Forms => ({
  singular,
  dual,
  plural,
  accusative,
})

/**
 * In rising order, a thousandfold each: a group's place less one is its index here, so the order
 * matters.
 */
const scales: readonly Forms[] = [
  forms('ألف', 'ألفان', 'آلاف', 'ألفاً'),
  forms('مليون', 'مليونان', 'ملايين', 'مليوناً'),
  forms('مليار', 'ملياران', 'مليارات', 'ملياراً'),
  forms('تريليون', 'تريليونان', 'تريليونات', 'تريليوناً'),
]

const currencyWords: Readonly<Record<string, readonly [Forms, subunit: string]>> = {
  SAR: [forms('ريال سعودي', 'ريالان سعوديان', 'ريالات سعودية', 'ريالاً سعودياً'), 'هللة'],
  AED: [forms('درهم إماراتي', 'درهمان إماراتيان', 'دراهم إماراتية', 'درهماً إماراتياً'), 'فلس'],
  KWD: [forms('دينار كويتي', 'ديناران كويتيان', 'دنانير كويتية', 'ديناراً كويتياً'), 'فلس'],
  BHD: [forms('دينار بحريني', 'ديناران بحرينيان', 'دنانير بحرينية', 'ديناراً بحرينياً'), 'فلس'],
  QAR: [forms('ريال قطري', 'ريالان قطريان', 'ريالات قطرية', 'ريالاً قطرياً'), 'درهم'],
  OMR: [forms('ريال عماني', 'ريالان عمانيان', 'ريالات عمانية', 'ريالاً عمانياً'), 'بيسة'],
  EGP: [forms('جنيه مصري', 'جنيهان مصريان', 'جنيهات مصرية', 'جنيهاً مصرياً'), 'قرش'],
  JOD: [forms('دينار أردني', 'ديناران أردنيان', 'دنانير أردنية', 'ديناراً أردنياً'), 'فلس'],
  YER: [forms('ريال يمني', 'ريالان يمنيان', 'ريالات يمنية', 'ريالاً يمنياً'), 'فلس'],
  SDG: [forms('جنيه سوداني', 'جنيهان سودانيان', 'جنيهات سودانية', 'جنيهاً سودانياً'), 'قرش'],
  IQD: [forms('دينار عراقي', 'ديناران عراقيان', 'دنانير عراقية', 'ديناراً عراقياً'), 'فلس'],
  USD: [forms('دولار أمريكي', 'دولاران أمريكيان', 'دولارات أمريكية', 'دولاراً أمريكياً'), 'سنت'],
}

/** `ألف ومائتان وخمسون ريالاً سعودياً وخمسون هللة فقط لا غير` */
export function amountInArabicWords(
  amount: number,
  { code, nameAr, decimals }: Currency,
  withSuffix = true,
): string {
  // A currency without an entry gets its own name in all four forms, so any count reads the same.
  const [unit, subunit] = currencyWords[code] ?? [forms(nameAr, nameAr, nameAr, nameAr), 'جزء']
  const scale = decimals === 3 ? 1000 : 100
  // In small units, so that 0.999 is one whole and no thousandth part is left over.
  const small = Math.round((Math.abs(amount) + Number.EPSILON) * scale)
  // 1250.5 SAR is 125050 small units: 1250 whole and 50 over. 1.5 KWD is 1500: 1 whole and 500
  // over.
  const whole = Math.floor(small / scale)
  const fraction = small % scale
  // A whole of zero is left out beside a fraction, so 0.5 names the subunit alone; a plain 0 still
  // needs its zero and currency.
  const parts = [
    ...(whole > 0 || fraction === 0 ? [`${wholeInWords(whole)} ${currencyForm(whole, unit)}`] : []),
    ...(fraction > 0 ? [`${wholeInWords(fraction)} ${subunit}`] : []),
  ]
  return `${amount < 0 ? 'سالب ' : ''}${parts.join(' و')}${withSuffix ? ' فقط لا غير' : ''}`
}

/**
 * The last two digits choose the form: 101 leaves 1 and 2000 leaves 0, both singular; 3 takes the
 * plural, and 1250, which leaves 50, the accusative.
 */
function currencyForm(count: number, { singular, dual, plural, accusative }: Forms): string {
  const rest = count % 100
  if (rest <= 1) return singular
  if (rest === 2 && count % 1000 === 2) return dual
  return rest >= 3 && rest <= 10 ? plural : accusative
}

/**
 * Cuts off three digits at a time from the right and puts each group's words in front. 2,000,015
 * gives 15, then an empty group that is skipped, then 2 at place 2, which is two million.
 */
function wholeInWords(count: number): string {
  if (count === 0) return 'صفر'
  const words: string[] = []
  for (let left = count, place = 0; left > 0; left = Math.floor(left / 1000), place += 1) {
    const group = left % 1000
    // At place 0 the index is −1, so the lowest group gets no scale word.
    if (group > 0) words.unshift(groupInWords(group, scales[place - 1]))
  }
  return words.join(' و')
}

function groupInWords(group: number, scale: Forms | undefined): string {
  if (!scale) return belowThousand(group)
  // One and two are told by the scale word itself, without a numeral; 103 leaves 3 and takes the
  // plural, 11 the accusative.
  if (group === 1) return scale.singular
  if (group === 2) return scale.dual
  const rest = group % 100
  return `${belowThousand(group)} ${rest >= 3 && rest <= 10 ? scale.plural : scale.accusative}`
}

function belowThousand(count: number): string {
  const rest = count % 100
  // Undefined below 100; the filter drops it, as it drops the `false` of an even hundred.
  const hundred = hundreds[Math.floor(count / 100) - 1]
  return [hundred, rest > 0 && belowHundred(rest)].filter(Boolean).join(' و')
}

function belowHundred(count: number): string {
  if (count < 20) return ones[count - 1] ?? ''
  const ten = tens[Math.floor(count / 10) - 2] ?? ''
  // Arabic puts the unit before the ten: 21 is "one and twenty".
  return count % 10 > 0 ? `${ones[(count % 10) - 1]} و${ten}` : ten
}
