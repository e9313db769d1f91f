/*
 * Checks that the type implied by a file's extension replaces the one in a `data:` address, with
 * PNG for unknown extensions.
 */
import { expect, it } from 'vitest'
import { dataUrlWithType, imageMimeFromExt } from './store-logo.ts'

it.each([
  ['JPEG', 'image/jpeg'],
  ['svg', 'image/svg+xml'],
  ['logo', 'image/png'],
])('a file that ends in %s is %s', (extension, type) => {
  const read = 'data:application/octet-stream;base64,QUJD'
  expect(dataUrlWithType(read, imageMimeFromExt(extension))).toBe(`data:${type};base64,QUJD`)
})
