/*
 * Checks placePopover without a DOM: each case lays a few changes over one shared room and
 * compares only the properties it lists.
 */
import { expect, it } from 'vitest'
import { placePopover } from './place-popover.ts'

const room = {
  anchor: { top: 100, bottom: 140, left: 500, right: 600 },
  viewport: { width: 1000, height: 800 },
  content: { width: 208, height: 300 },
  align: 'end',
  direction: 'rtl',
  maxHeight: 640,
  gap: 4,
} as const

const near = (top: number) => ({ ...room.anchor, top, bottom: top + 40 })

// With near(700), 48 px are left below and 688 above, so the 300 px content goes up and `bottom`
// is 800 - 700 + 4 = 104.
it.each([
  ['below its control, at the end of the line', {}, { top: 144, left: 500, maxHeight: 640 }],
  ['above it when it does not fit below', { anchor: near(700) }, { bottom: 104, left: 500, maxHeight: 640 }],
  [
    'at least 80 px high, however little room there is',
    { anchor: near(60), viewport: { width: 1000, height: 150 } },
    { bottom: 94, maxHeight: 80 },
  ],
  ['start is the right edge in Arabic', { align: 'start' as const }, { left: 392 }],
  ['and the left one in English', { align: 'start' as const, direction: 'ltr' as const }, { left: 500 }],
  [
    '8 px away from the side of the window',
    { anchor: { ...room.anchor, left: 950, right: 990 } },
    { left: 784 },
  ],
  ['as wide as its control, within the window', { align: 'stretch' as const }, { left: 500, width: 100 }],
])('%s', (_rule, change, expected) => {
  // The spread is shallow: a case that changes `viewport` must give it whole.
  expect(placePopover({ ...room, ...change })).toMatchObject(expected)
})
