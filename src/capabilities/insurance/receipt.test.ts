/*
 * Checks the lines that an insured sale adds to a receipt, and that unusable claims add none.
 */
import { expect, it } from 'vitest'
import { currencyByCode } from '#src/core/money.ts'
import insuranceReceipt from './receipt.ts'

const linesOf = (claim: unknown) =>
  insuranceReceipt(
    { createdAt: '', paymentMethod: 'cash', items: [], meta: { claim } },
    { currency: currencyByCode('SAR'), fmt: (amount) => amount.toFixed(2) },
  ).flatMap(({ lines }) => lines)

// The share comes as text and the name has spaces around it, so both conversions are exercised.
// The second claim has no copay, which drops the patient's line.
it('says who pays which part', () => {
  const claim = {
    insurer_name: ' التعاونية ',
    policy_no: 'P-7',
    share: '125.88',
    copay: 31.47,
    copay_pct: 12.5,
  }
  expect(linesOf(claim)).toEqual([
    'شركة التأمين: التعاونية — بوليصة P-7',
    'حصة التأمين (ذمة على الشركة): 125.88',
    'حصة المريض (تحمّل 12.5%): 31.47',
  ])
  expect(linesOf({ share: 10 })).toEqual(['شركة التأمين: —', 'حصة التأمين (ذمة على الشركة): 10.00'])
})

it.each([undefined, null, 'x', {}, { share: 0 }, { share: ' ' }, { share: 'many' }])(
  '%j prints nothing',
  (claim) => {
    expect(linesOf(claim)).toEqual([])
  },
)
