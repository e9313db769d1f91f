/*
 * Builds ESC/POS jobs from small drawn pictures and feeds them to a simulated printer, which
 * reports the steps it took and the dots it put down. Checking dots rather than bytes covers
 * scaling, packing and banding together.
 */
import { expect, it } from 'vitest'
import { printOnThermal } from '#tests/harness/thermal-printer.ts'
import { buildEscPosRaster, type GrayImage, packMonochrome, rgbaToEscPos, rgbaToGray } from './escpos.ts'

const image = (width: number, height: number, gray: (x: number, y: number) => number): GrayImage => ({
  width,
  height,
  data: Uint8Array.from({ length: width * height }, (_, dot) => gray(dot % width, Math.floor(dot / width))),
})

// A band holds 255 rows at most: 510 makes two full ones, 256 leaves one row for a second. A feed
// of 999 is cut down to 255, and a feed of 0 sends no command.
it.each([
  [510, {}, ['init', 'band 255', 'band 255', 'feed 3', 'cut']],
  [256, { openDrawer: true, feedLines: 0 }, ['init', 'drawer', 'band 255', 'band 1', 'cut']],
  [2, { initialize: false, cut: false, feedLines: 999 }, ['band 2', 'feed 255']],
])('%s rows with %j make the printer do %j', (height, options, steps) => {
  const job = buildEscPosRaster(
    image(576, height, () => 0),
    576,
    options,
  )
  expect(printOnThermal(job).steps).toEqual(steps)
})

it('prints every dot where it was drawn, and what is lighter than the threshold not at all', () => {
  // 149 and 150 lie on either side of the default threshold of 150, so only the first column and
  // the diagonal print.
  const drawn = image(12, 3, (x, y) => (x === 0 || x === y + 9 ? 149 : 150))
  const job = buildEscPosRaster(drawn, 12, { trimMargins: false })
  const { width, dots } = printOnThermal(job)
  expect(width).toBe(16) // Rows are filled up to whole bytes, with white.
  expect([...dots].flatMap((dot, at) => (dot ? [[at % 16, at >> 4]] : []))).toEqual([
    [0, 0],
    [9, 0],
    [0, 1],
    [10, 1],
    [0, 2],
    [11, 2],
  ])
})

it('fits a picture to the roll without its margins, and transparent parts stay white', () => {
  const rgba = new Uint8ClampedArray(40 * 20 * 4)
  // Only alpha is set: an opaque black block of 20 × 10 amid transparent black, which must not
  // print.
  for (let y = 5; y < 15; y += 1) for (let x = 10; x < 30; x += 1) rgba[(y * 40 + x) * 4 + 3] = 255
  const { width, height, dots } = printOnThermal(rgbaToEscPos(rgba, 40, 20, 58))
  expect([width, height]).toEqual([384, 224]) // 24 × 14 dots with two of margin, sixteen times as large
  expect(dots.reduce((sum, dot) => sum + dot, 0) / dots.length).toBeCloseTo((20 * 10) / (24 * 14), 1)
})

it('turns half grey into half of the dots when a picture is dithered', () => {
  const packed = packMonochrome(
    image(64, 64, () => 128),
    128,
    true,
  )
  // Counts the one bits, each a black dot, out of 64 × 64.
  const black = packed.reduce((sum, byte) => sum + byte.toString(2).replaceAll('0', '').length, 0)
  expect(black / 4096).toBeCloseTo(0.5, 1)
})

it('refuses data that is shorter than its picture', () => {
  // 2 × 2 dots need 16 bytes, one more than given.
  expect(() => rgbaToGray(new Uint8Array(15), 2, 2)).toThrow('بيانات RGBA أقصر من 2×2×4')
})
