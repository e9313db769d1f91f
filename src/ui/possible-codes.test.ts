import { expect, it } from 'vitest'
import { possibleCodes } from './possible-codes.ts'

it.each([
  ['6281000000012', ['6281000000012', '281000000012']],
  ['56281000000012', ['56281000000012', '6281000000012', '281000000012']],
  ['1212345678', ['1212345678', '12345678']],
])('%s in a quantity may hold these codes', (typed, codes) => {
  expect(possibleCodes(typed)).toEqual(codes)
})
