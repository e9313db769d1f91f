/*
 * Checks the path of typed lines to a posted entry: the balance, the first reason for a refusal,
 * and the lines that are sent. Amounts go in as text, as a person would type them, and the
 * rounding comes from real currencies.
 */
import { describe, expect, it } from 'vitest'
import { currencyByCode, MoneyFormatter } from '#src/core/money.ts'
import { blankEntryLine, entryBalance, entryFault, entryLines } from './entry-lines.ts'

/**
 * Two currencies, because riyals are rounded to two decimals and dinars to three.
 */
const riyals = new MoneyFormatter(currencyByCode('SAR'))
const dinars = new MoneyFormatter(currencyByCode('KWD'))
const line = (code: string, debit = '', credit = '') => ({ ...blankEntryLine, code, debit, credit })

describe('an entry that is being written', () => {
  // In the second row 39.996 becomes 40, and 60 + 40 meets the 100. In dinars 1.005 keeps its last
  // digit, so 0.005 is left over.
  it.each([
    ['Arabic digits and separators', [line('5201', '١،٢٠٠٫٥٠'), line('1101', '', '1,200.50')], riyals, 0],
    [
      'what is rounded before it is added',
      [line('5201', '100'), line('1101', '', '60'), line('1102', '', '39.996')],
      riyals,
      0,
    ],
    [
      'three decimals where the currency has them',
      [line('5201', '1.005'), line('1101', '', '1')],
      dinars,
      0.005,
    ],
    ['a coin', [line('5201', '100'), line('1101', '', '99.99')], riyals, 0.01],
  ])('is balanced but for %s', (_rule, lines, money, difference) => {
    const balance = entryBalance(lines, (amount) => money.round(amount))
    expect(balance).toMatchObject({ difference, balanced: difference === 0 })
  })

  // Marked fields are judged first, then the balance, then the number of lines. Nothing typed
  // gives 0 on both sides, which is not balanced; 5 against 5 on one line is, and fails only for
  // want of a second line.
  it.each([
    ['nothing typed', [line('5201'), line('1101')], 'القيد غير متوازن — المدين يجب أن يساوي الدائن'],
    ['an amount without an account', [line('5201', '5'), line('', '', '5')], 'صحّح الحقول المعلّمة أولاً'],
    ['negative amounts', [line('5201', '-5'), line('1101', '', '-5')], 'صحّح الحقول المعلّمة أولاً'],
    ['a text', [line('5201', '5x'), line('1101', '', '5')], 'صحّح الحقول المعلّمة أولاً'],
    ['one line on both sides', [line('5201', '5', '5')], 'القيد يحتاج سطرين على الأقل بحساب ومبلغ'],
    ['a whole entry', [line('5201', '5'), line('1101', '', '5')], null],
  ])('with %s is judged', (_rule, lines, fault) => {
    expect(entryFault(lines, (amount) => riyals.round(amount))).toBe(fault)
  })

  it('names a party only on the account that holds its debts', () => {
    const lines = [
      { ...line('1103', '7'), partyId: 'c1' },
      { ...line('3101', '', '7'), partyId: 'c1' },
      line('4101'),
    ]
    expect(entryLines(lines, (amount) => riyals.round(amount))).toMatchObject([
      { account_code: '1103', debit: 7, credit: 0, party_type: 'customer', party_id: 'c1' },
      { account_code: '3101', debit: 0, credit: 7, party_type: null, party_id: null },
    ])
  })
})
