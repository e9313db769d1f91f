/*
 * Checks the codes against published values, which time steps are accepted around a fixed moment,
 * and how secrets are spelled in base32.
 */
import { expect, it } from 'vitest'
import { base32, matchingStep, totpCode } from './totp.ts'

const secret = Buffer.from('12345678901234567890')

// The last six digits of the values that RFC 6238 gives for this secret.
it.each([
  [59, '287082'],
  [1111111109, '081804'],
  [1111111111, '050471'],
  [20000000000, '353130'],
])('at second %d the code is %s', (second, code) => {
  expect(totpCode(secret, Math.floor(second / 30))).toBe(code)
})

it('a code counts half a minute early or late, never again, and not after a later one', () => {
  // Second 30000, where step 1000 begins.
  const now = new Date(1000 * 30 * 1000)
  const of = (step: number) => totpCode(secret, step)
  // Null means no step was used yet, so only the distance from step 1000 decides.
  expect([998, 999, 1000, 1001, 1002].map((step) => matchingStep(secret, of(step), now, null))).toEqual([
    undefined,
    999,
    1000,
    1001,
    undefined,
  ])
  expect(matchingStep(secret, of(1000), now, 1000)).toBeUndefined()
  expect(matchingStep(secret, of(999), now, 1000)).toBeUndefined()
  expect(matchingStep(secret, of(1001), now, 1000)).toBe(1001)
})

it('writes secrets in base32', () => {
  expect(base32(secret)).toBe('GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ')
  // Four bytes are 32 bits: six groups of five, and two bits filled up with zeros, without "=" at
  // the end.
  expect(base32(Buffer.from('foob'))).toBe('MZXW6YQ')
})
