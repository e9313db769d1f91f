/*
 * Pins down the warranty rules: how end dates are counted, when a warranty expires, how durations
 * and serial numbers are read and written, and what reaches the receipt. The functions are called
 * directly with plain values, so no server or screen is involved.
 */
import { expect, it } from 'vitest'
import { addMonthsClamped, warrantyEndDate } from '#src/domain/warranty/warranty-terms.ts'
import warrantyReceiptLines from './receipt.ts'
import { resolveWarrantyMonths, warrantySettings } from './settings.ts'
import { parseSerials, warrantyEndIso, warrantyMonthsText, warrantyState } from './warranties.ts'

it.each([
  ['2023-01-31', 1, '2023-02-28'],
  ['2024-01-31', 1, '2024-02-29'],
  ['2024-02-29', 12, '2025-02-28'],
  ['2024-11-15', 2.5, '2025-02-15'],
  ['2024-11-15', 0.4, '2024-11-15'],
])('%s and %s months end on %s', (day, months, end) => {
  // Without a zone the text is read as local time, so the hour checked below holds wherever the
  // test runs.
  const sold = new Date(`${day}T17:45:00`)
  expect(warrantyEndDate(sold, months)).toBe(end)
  expect(addMonthsClamped(sold, months).getHours()).toBe(17)
})

it('runs to the very moment of its end', () => {
  const warranty_end = warrantyEndIso('2024-03-31T10:00:00', 1)
  const end = new Date('2024-04-30T10:00:00')
  expect(warranty_end).toBe(end.toISOString())
  const state = (warranty_months: number, now: Date) => warrantyState({ warranty_months, warranty_end }, now)
  expect(state(1, end)).toBe('active')
  // The end itself is still covered; one millisecond later is not.
  expect(state(1, new Date(end.getTime() + 1))).toBe('expired')
  expect(state(0, end)).toBe('none')
  // Months without a known sale date have no end, and count as expired, not as no warranty.
  expect(warrantyState({ warranty_months: 3, warranty_end: warrantyEndIso(null, 3) })).toBe('expired')
})

it.each([
  [-3, 'بلا ضمان'],
  [12, 'سنة'],
  [24, 'سنتان'],
  [48, '4 سنوات'],
  [13, '13 شهر'],
  [1.5, '1.5 شهر'],
])('%s months are called %s', (months, text) => expect(warrantyMonthsText(months)).toBe(text))

// The third text is not valid JSON, so it loses its brackets and quotes and is split at commas.
it.each([
  [
    ['a', '', 7],
    ['a', '7'],
  ],
  ['["a","b"]', ['a', 'b']],
  ['[a , "b",]', ['a', 'b']],
  [{ a: 1 }, []],
])('reads the serial numbers of %j', (stored, serials) => expect(parseSerials(stored)).toEqual(serials))

it.each([
  ['', 12, 12],
  [' ', 0, 0],
  ['0', 12, 0],
  ['١٫٢٦', 12, 1.3],
  ['-1', 12, null],
  ['سنة', 12, null],
])('a field with %j, where %s is usual, means %s', (text, usual, months) =>
  expect(resolveWarrantyMonths(text, usual)).toBe(months),
)

// 0.3 is above zero, so the default of 30 is not used, and rounding then makes it 0.
it('takes what is usual where the settings say nothing', () => {
  expect(warrantySettings({})).toMatchObject({ defaultMonths: 0, alertDays: 30 })
  const stored = { warranty_default_months: '٢٤', warranty_alert_days: '0.3', warranty_certificate_text: ' ' }
  expect(warrantySettings(stored)).toMatchObject({ defaultMonths: 24, alertDays: 0 })
})

it('names each product once on the receipt', () => {
  const line = (product_name: string, months: unknown) => ({ product_id: product_name, product_name, months })
  const sale = {
    createdAt: '2023-01-31T22:00:00',
    paymentMethod: 'cash',
    items: ['هاتف', 'كيبل', 'هاتف'].map((name) => ({ name, quantity: 1 })),
    meta: { warranty: [line('هاتف', 1), line('كيبل', 0), line('كيبل', '3'), null] },
  }
  const context = { currency: {} as never, fmt: String }
  expect(warrantyReceiptLines(sale, context)).toEqual([
    { place: 'afterItems', lines: ['ضمان هاتف: 1 شهر حتى 2023-02-28'] },
  ])
  expect(warrantyReceiptLines({ ...sale, meta: { warranty: 'x' } }, context)).toEqual([])
})
