/*
 * Checks the small pure rules behind the sign-in screen: where the account pages are, when the
 * reset address names an account, and how support numbers and device names are written.
 */
import { expect, it } from 'vitest'
import { englishDeviceLabel } from '#src/core/device.ts'
import { forgotPasswordAddress, formatSupportWhatsapp, portalOrigin } from './login-rules.ts'

/**
 * A URL has the address parts that a Location has, so a row can describe any page without touching
 * the global one.
 */
const page = (address: string) => new URL(address) as unknown as Location

// Each row gives a label, the native origin, the page, the site's domain and port, and the
// expected origin. On localhost the store's subdomain is dropped and a configured port replaces
// the page's: 4000 becomes 8080.
it.each<[string, string | null, string, string, number | null, string]>([
  [
    'a native shell asks its cloud',
    'https://cloud.test',
    'https://localhost',
    'korvan.test',
    null,
    'https://cloud.test',
  ],
  ['at home', null, 'http://noor.localhost:4000', 'korvan.test', null, 'http://localhost:4000'],
  [
    'at home, with a port of its own',
    null,
    'http://127.0.0.1:4000',
    'korvan.test',
    8080,
    'http://localhost:8080',
  ],
  ['in the world', null, 'https://noor.korvan.test', 'korvan.test:444', null, 'https://korvan.test'],
  ['with a port', null, 'http://noor.korvan.test:81', 'korvan.test:81', 81, 'http://korvan.test:81'],
  ['without a domain', null, 'https://noor.korvan.test', '', null, 'https://cloud.korvan.test'],
])('finds the account pages: %s', (_place, nativeOrigin, address, siteDomain, sitePort, origin) => {
  // The same for each row, yet only the row without a site domain falls back to it.
  const cloudOrigin = 'https://cloud.korvan.test'
  expect(portalOrigin({ nativeOrigin, page: page(address), siteDomain, sitePort, cloudOrigin })).toBe(origin)
})

it('names the account only when the e-mail is whole', () => {
  // The spaces are trimmed and the plus is encoded, since a bare plus in a query is read as a
  // space.
  expect(forgotPasswordAddress('https://k.test', ' a+b@noor.test ')).toBe(
    'https://k.test/forgot?email=a%2Bb%40noor.test',
  )
  expect(forgotPasswordAddress('https://k.test', 'a@')).toBe('https://k.test/forgot')
})

it('writes numbers and device names for people', () => {
  // Text without a digit gives an empty string rather than a broken number.
  expect([formatSupportWhatsapp('+966 50-123'), formatSupportWhatsapp('لا يوجد')]).toEqual(['+96650123', ''])
  // Only the known Arabic parts are translated; the rest, such as T1, stays as it is.
  expect(englishDeviceLabel('تطبيق فانتو للتابلت · T1')).toBe('Vantu Tablet App · T1')
  expect(englishDeviceLabel('Chrome 120 · Linux · هاتف · تطبيق')).toBe('Chrome 120 · Linux · Phone · App')
})
