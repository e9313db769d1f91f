/*
 * Checks the message for the first wrong row of the bulk table, from nothing typed at all to a
 * stock that is ignored because the row is a service.
 */
import { expect, it } from 'vitest'
import { bulkEntryProblem, newBulkEntryRows } from './bulk-rows.ts'

it.each([
  ['nothing typed', {}, false, 'أدخل بيانات صنف واحد على الأقل'],
  ['a barcode alone', { barcode: '1' }, false, 'الصف #2: اسم الصنف مطلوب'],
  ['no price', { name: ' شاي ' }, false, 'الصف #2 («شاي»): أدخل سعر بيع صحيح'],
  ['a negative cost', { name: 'شاي', sell: '5', cost: '-1' }, false, 'الصف #2 («شاي»): سعر التكلفة غير صحيح'],
  ['an unreadable stock', { name: 'شاي', sell: '5', stock: 'x' }, false, 'الصف #2 («شاي»): الكمية غير صحيحة'],
  [
    'a barcode scanned into the stock',
    { name: 'شاي', sell: '5', stock: '6281000000012' },
    false,
    'الصف #2 («شاي»): الكمية غير صحيحة',
  ],
  ['the stock of a service, which has none', { name: 'غسيل', sell: '0', stock: 'x' }, true, null],
])('answers %s with the row’s number in the table', (_case, typed, isService, problem) => {
  // The blank row in front is skipped but still counted, so the messages name row 2.
  const [blank, row] = newBulkEntryRows(2)
  if (blank && row) expect(bulkEntryProblem([blank, { ...row, ...typed }], isService)).toBe(problem)
  // The `if` above is there for the types; without this count, a missing row would let the case
  // pass unchecked.
  expect.assertions(1)
})
