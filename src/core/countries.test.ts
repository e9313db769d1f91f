/*
 * Checks that the lookup gives every code a profile and that the first usable code wins.
 */
import { expect, it } from 'vitest'
import { countryProfile, resolveCountryCode } from './countries.ts'

it('lends the conventions of Sudan to a country that the table lacks', () => {
  const unknown = countryProfile(' xx ')
  expect(unknown).toMatchObject({ code: 'XX', nameAr: 'XX', currency: 'SDG', isSudan: false, isSaudi: false })
  expect(countryProfile()).toMatchObject({ code: 'SD', isSudan: true })
})

// 'ksa' has three letters, so it is passed over and ' eg ' is trimmed to 'EG'.
it.each([
  ['ksa', ' eg ', 'EG'],
  ['sa', 'eg', 'SA'],
  ['', null, 'SD'],
])('of %j and %j takes %s', (tenant, settings, code) => {
  expect(resolveCountryCode(tenant, settings)).toBe(code)
})
