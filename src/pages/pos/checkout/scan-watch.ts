/** Milliseconds between two keys. Fingers are slower, and scanners faster, also the ones without a cable. */
const scannerPace = 50
/** Keys in one run that fingers don't reach at that pace. */
const scannedKeys = 4
/** Milliseconds in which a page that was busy may get the rest of a code. A longer pause begins something new. */
const pause = 250

export type KeyRun = {
  /** Nothing was typed just before: what stands in the fields now was there before any code. */
  isFirst: boolean
  /** The key belongs to a scanned code. */
  isScan: boolean
  /** The first key by which the code could be told. */
  isFound: boolean
}

/** Tells a scanner from fingers by the pace of the keys. Times are in milliseconds; Enter ends a code. */
export function createScanWatch(): (at: number, isEnter?: boolean) => KeyRun {
  let last = Number.NEGATIVE_INFINITY
  let keys = 0
  return (at, isEnter = false) => {
    const gap = at - last
    last = isEnter ? Number.NEGATIVE_INFINITY : at
    keys = gap <= (keys < scannedKeys ? scannerPace : pause) ? keys + 1 : 1
    return { isFirst: gap > pause, isScan: keys >= scannedKeys, isFound: keys === scannedKeys }
  }
}
