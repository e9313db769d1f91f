/** Digits of the codes that are printed on goods. */
const lengths = [14, 13, 12, 8]
export const usualLength = 13
/** Digits of a quantity that somebody may have typed before. */
const longestQuantity = 4
/** Codes that stores print themselves: short, but they begin with a nought, as no quantity does. */
const ownLength = 6
const ownCode = /^\d{0,4}0\d{5}$/

/** Prices may end like a code of the store's own, quantities hardly. */
export const mayBeScan = (typed: string, isQuantity: boolean): boolean =>
  /^\d{8,}$/.test(typed) || (isQuantity && ownCode.test(typed))

/**
 * A scanner types behind whatever stands in the field: a quantity of 5 and the code 6281000000012 arrive as one
 * figure. What may have been scanned, the likeliest first.
 */
export const possibleCodes = (typed: string, isQuantity = false): string[] => [
  typed,
  ...[...lengths, ...(isQuantity && ownCode.test(typed) ? [ownLength] : [])]
    .filter((length) => length < typed.length && typed.length - length <= longestQuantity)
    .map((length) => typed.slice(-length)),
]
