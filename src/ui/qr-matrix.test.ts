/*
 * Checks qrMatrix by a round trip: its path is painted into pixels and jsQR, an independent
 * decoder, must return the same text. A null matrix falls back to an empty path, which leaves a
 * white image and fails the comparison.
 */
import jsQR from 'jsqr'
import { expect, it } from 'vitest'
import { encodeZatcaTlv } from '#src/domain/einvoice/qr-content.ts'
import { qrMatrix } from './qr-matrix.ts'

const invoice = encodeZatcaTlv({
  sellerName: 'بقالة النور',
  vatNumber: '300000000000003',
  timestamp: new Date('2022-04-25T15:30:00Z'),
  total: 1000,
  vatAmount: 150,
})

/** Draws the path as a screen does, four dots a module with a quiet zone, and lets another program read it. */
function scan(path: string, size: number): string | undefined {
  const scale = 4
  const side = (size + 8) * scale
  const pixels = new Uint8ClampedArray(side * side * 4).fill(255)
  // The pattern fits only the runs that rowPath writes, so a change of path format there must be
  // made here too.
  for (const [, x, y, width] of path.matchAll(/M(\d+) (\d+)h(\d+)v1H\d+z/g)) {
    // A run of 3 modules takes 3 × 4 × 4 = 48 dots: 12 across, 4 down.
    for (let dot = 0; dot < Number(width) * scale * scale; dot++) {
      const column = (Number(x) + 4) * scale + (dot % (Number(width) * scale))
      const row = (Number(y) + 4) * scale + Math.floor(dot / (Number(width) * scale))
      // Three of the four bytes go black; alpha stays 255.
      pixels.fill(0, (row * side + column) * 4, (row * side + column) * 4 + 3)
    }
  }
  return jsQR(pixels, side, side)?.data
}

it.each([
  ['the five fields of a till', String(invoice), 'L'],
  ['a signed invoice with its nine fields', 'A'.repeat(560), 'L'],
  ['a link with Arabic in it', 'otpauth://totp/متجر النور?secret=ABC', 'M'],
] as const)('a scanner reads %s', (_what, text, level) => {
  const matrix = qrMatrix(text, level)
  expect(scan(matrix?.path ?? '', matrix?.size ?? 0)).toBe(text)
})

it('a text that no code can hold gives none', () => {
  expect(qrMatrix('x'.repeat(3000))).toBeNull()
})
