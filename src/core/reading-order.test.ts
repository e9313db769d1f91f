import { expect, it } from 'vitest'
import { inReadingOrder } from './reading-order.ts'

/** Anybody who may name a product writes what every till and the owner's log have to put in order. */
it.each(['½', '5½', '+½', '½ ', '1,½', '5-', ' 55', '(', '"', ' - '])(
  'a name of 45,000 letters that repeats «%s» takes no time worth noticing',
  (piece) => {
    const name = `ا${piece.repeat(45_000 / piece.length)}`
    const began = performance.now()
    for (const page of ['rtl', 'ltr'] as const) {
      expect(inReadingOrder(name, page).replace(/[\u200E\u200F\u2066-\u2069]/g, '')).toBe(name)
    }
    expect(performance.now() - began).toBeLessThan(2000)
  },
)
