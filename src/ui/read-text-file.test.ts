/*
 * Passes raw bytes through a Blob to readTextFile, which must find out the encoding by itself and
 * reject workbooks.
 */
import { expect, it } from 'vitest'
import { readTextFile } from './file-field.tsx'

// The last row shares its first two bytes with the .xlsx below, so those two alone must not reject
// a file.
it.each<[string, number[], string]>([
  ['UTF-8', [0xd8, 0xb4, 0xd8, 0xa7, 0xd9, 0x8a], 'شاي'],
  ['the old Windows code page', [0xd4, 0xc7, 0xed], 'شاي'],
  ['UTF-16', [0xff, 0xfe, 0x34, 0x06], 'ش'],
  ['a heading that begins like a workbook', [0x50, 0x4b, 0x2c, 0x31], 'PK,1'],
])('reads %s', async (_form, bytes, text) => {
  expect(await readTextFile(new Blob([new Uint8Array(bytes)]))).toBe(text)
})

it.each([
  ['.xlsx', [0x50, 0x4b, 0x03, 0x04, 0x14]],
  ['.xls', [0xd0, 0xcf, 0x11, 0xe0, 0xa1]],
])('says how to save a workbook as CSV: %s', async (_ending, bytes) => {
  await expect(readTextFile(new Blob([new Uint8Array(bytes)]))).rejects.toThrow('CSV UTF-8')
})
