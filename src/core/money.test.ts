/*
 * Pins down how MoneyFormatter writes and rounds amounts and how currencyByCode resolves codes.
 * Writing and rounding are tested apart because they treat negative halves differently.
 */
import { describe, expect, it } from 'vitest'
import { currencyByCode, MoneyFormatter } from './money.ts'

const money = (code: string) => new MoneyFormatter(currencyByCode(code))

describe('MoneyFormatter', () => {
  it.each([
    ['groups thousands and fills the decimals', 'KWD', 1234.5, '1,234.500 د.ك'],
    ['keeps the sign', 'KWD', -3, '-3.000 د.ك'],
    ['rounds halves away from zero', 'USD', -0.125, '-0.13 $'],
    ['shows no sign on what rounds to nothing', 'USD', -0.001, '0.00 $'],
    ['reads amounts that arrive as text', 'USD', '12.5', '12.50 $'],
    ['counts what is no number as nothing', 'USD', 'abc', '0.00 $'],
    ['counts a missing amount as nothing', 'USD', null, '0.00 $'],
  ])('%s', (_rule, code, amount, text) => {
    expect(money(code).format(amount)).toBe(text)
  })

  it('hands over each function by itself', () => {
    // Taking the functions off the object works only while they are arrow properties bound to the
    // instance; as prototype methods they would lose this.
    const { format, number, round } = money('KWD')
    expect([format(1), number(1), round(1.0005)]).toEqual(['1.000 د.ك', '1.000', 1.001])
  })

  it('can put the symbol first', () => {
    expect(money('SAR').formatLeading(0)).toBe('\u20C1 0.00')
  })

  // Halves go up here, so -2.345 gives -2.34, while format above turns -0.125 into -0.13. 1.005 is
  // stored slightly below the half, so plain multiplying and rounding would give 1.
  it.each([
    ['a half that is stored a hair lower', 'USD', 1.005, 1.01],
    ['three decimals', 'KWD', 0.0005, 0.001],
    ['a negative half goes up', 'USD', -2.345, -2.34],
    ['below the half', 'USD', 2.344, 2.34],
  ])('rounds %s', (_rule, code, amount, rounded) => {
    expect(money(code).round(amount)).toBe(rounded)
  })
})

it('finds a currency whatever the case of its code, and stands in for an unknown one', () => {
  expect(currencyByCode('sar').decimals).toBe(2)
  // A missing code becomes SDG before the lookup. 'eur' is looked up and not found, so its
  // upper-cased code serves as symbol and name too.
  expect(currencyByCode(undefined).code).toBe('SDG')
  expect(currencyByCode('eur')).toMatchObject({ code: 'EUR', symbol: 'EUR', nameAr: 'EUR', decimals: 2 })
})
