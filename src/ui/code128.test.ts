/*
 * Checks the Code 128 encoder by painting its bars into a grey image and having a separate reader
 * decode them, so a wrong symbol or check value shows up as another text. Widths and refused texts
 * are checked as well.
 */
import { expect, it } from 'vitest'
import { readBarcode } from '#tests/harness/read-barcode.ts'
import { code128Encode, code128Width, fitsCode128, quietZone } from './code128.ts'

/** Another program's reader on the bars, two dots a module. */
function scan(text: string): string {
  const { bars, width } = code128Encode(text)
  const [columns, lines] = [2 * (width + 2 * quietZone), 40]
  // One byte a dot, all light: the quiet zones and spaces stay so, and only bars are set to 0.
  const dots = new Uint8ClampedArray(columns * lines).fill(255)
  for (const [start, wide] of bars) {
    const from = 2 * (start + quietZone)
    for (let line = 0; line < lines; line++) {
      dots.fill(0, line * columns + from, line * columns + from + 2 * wide)
    }
  }
  return readBarcode(dots, columns)
}

const printable = Array.from({ length: 95 }, (_, index) => String.fromCharCode(32 + index)).join('')

// For abc the width is 11 * (3 + 3) + 2 = 68. The three slices cover all 95 printable characters.
it.each([
  ['6281000123456', 178],
  ['abc', 68],
  [printable.slice(0, 32), 387],
  [printable.slice(32, 64), 387],
  [printable.slice(64), 376],
])('a reader finds %s in its bars', (text, width) => {
  expect([code128Encode(text).width, code128Width(text)]).toEqual([width, width])
  expect(scan(text)).toBe(text)
})

it.each(['منتج', '12٣', 'café', '1\n2'])('refuses %j, which would be printed as another code', (text) => {
  expect(fitsCode128(text)).toBe(false)
  expect(() => code128Encode(text)).toThrow('لا يمكن طباعتها')
})
