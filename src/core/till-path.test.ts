/*
 * Checks both directions of the till's address: finding its base in a path, in lower case and only
 * as a whole first segment, and building the segment from a slug.
 */
import { expect, it } from 'vitest'
import { posBasePath, tillPathSegment } from './till-path.ts'

it.each([
  ['/demopos/sales', '/demopos'],
  ['/ShopPos/pos', '/shoppos'],
  ['/al-noorpos', '/al-noorpos'],
  ['/pos/sales', ''],
  ['/demoposter/sales', ''],
  ['/', ''],
])('the till path of %s is %j', (address, base) => expect(posBasePath(address)).toBe(base))

it.each([
  ['Al-Noor Store', 'alnoorstorepos'],
  ['---', 'storepos'],
])('the till of %j is below %s', (slug, segment) => expect(tillPathSegment(slug)).toBe(segment))
