/*
 * Checks that the longer side is found in the first bytes of each picture format, written as hex
 * with blanks between the fields.
 */
import { expect, it } from 'vitest'
import { longestSide } from './picture-size.ts'

/** The beginnings of pictures of 5000 by 13 dots. */
it.each([
  ['png', '89504e470d0a1a0a 0000000d49484452 00001388 0000000d'],
  ['jpeg behind a thumbnail', 'ffd8 ffe00008 ffc000070800 ffc2 0011 08 000d 1388'],
  [
    'gif whose frame is larger than its screen',
    '474946383961 0a00 0a00 80 0000 000000ffffff 21f904 00000000 00 2c 00000000 8813 0d00',
  ],
  ['webp', '5249464600000000574542505650 3820 00000000 000000 9d012a 8813 0d00'],
  ['webp without loss', '52494646000000005745425056 50384c 00000000 2f 8753 0300'],
  ['webp with more to it', '52494646000000005745425056 503858 0a000000 10000000 871300 0c0000'],
  ['avif', '0000001c66747970617669660000 0000001469737065 00000000 00001388 0000000d'],
])('reads the size of a %s', (kind, hex) => {
  const bytes = Buffer.from(hex.replaceAll(' ', ''), 'hex')
  // WebP without loss stores one less than the width in 14 bits: `8753` read backwards is 0x5387,
  // its lower bits give 4999, plus 1 is 5000.
  expect(longestSide(`image/${kind.split(' ')[0]}`, bytes)).toBe(5000)
  expect(longestSide(`image/${kind.split(' ')[0]}`, bytes.subarray(0, 12))).toBeLessThan(5000)
})
