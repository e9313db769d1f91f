/** Digits of the codes that are printed on goods. */
const lengths = [14, 13, 12, 8]
export const usualLength = 13
/** Digits of a quantity that somebody may have typed before. */
const longestQuantity = 4

/**
 * A scanner types behind whatever stands in the field: a quantity of 5 and the code 6281000000012 arrive as one
 * figure. What may have been scanned, the likeliest first.
 */
export const possibleCodes = (typed: string): string[] => [
  typed,
  ...lengths
    .filter((length) => length < typed.length && typed.length - length <= longestQuantity)
    .map((length) => typed.slice(-length)),
]
