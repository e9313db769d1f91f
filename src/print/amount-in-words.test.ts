/*
 * Checks the Arabic wording of amounts against a table whose rows each pin down a case of grammar
 * or rounding: 1.999 rounds up to 2, 1.5 KWD is split into thousandths, and EUR, which has no word
 * forms, goes by its name.
 */
import { expect, it } from 'vitest'
import { currencyByCode } from '#src/core/money.ts'
import { amountInArabicWords } from './amount-in-words.ts'

it.each([
  [0, 'SAR', 'صفر ريال سعودي'],
  [2, 'SAR', 'اثنان ريالان سعوديان'],
  [3, 'SAR', 'ثلاثة ريالات سعودية'],
  [21, 'SAR', 'واحد وعشرون ريالاً سعودياً'],
  [101, 'SAR', 'مائة وواحد ريال سعودي'],
  [2000, 'SAR', 'ألفان ريال سعودي'],
  [11_000, 'SAR', 'أحد عشر ألفاً ريال سعودي'],
  [103_000, 'SAR', 'مائة وثلاثة آلاف ريال سعودي'],
  [2_000_015, 'SAR', 'مليونان وخمسة عشر ريالاً سعودياً'],
  [0.5, 'SAR', 'خمسون هللة'],
  [1250.5, 'SAR', 'ألف ومائتان وخمسون ريالاً سعودياً وخمسون هللة'],
  [1.999, 'SAR', 'اثنان ريالان سعوديان'],
  [1.5, 'KWD', 'واحد دينار كويتي وخمسمائة فلس'],
  [-4, 'EUR', 'سالب أربعة EUR'],
])('%s %s is %s', (amount, code, words) => {
  expect(amountInArabicWords(amount, currencyByCode(code))).toBe(`${words} فقط لا غير`)
})
