/** The keys that a scanner types; a name has others, and a space. */
export const scannerKeyPattern = /^[0-9A-Za-z.\-\u0660-\u0669\u06F0-\u06F9]$/

export const isScannable = (text: string): boolean =>
  text !== '' && [...text].every((key) => scannerKeyPattern.test(key))

/** Milliseconds between two keys. Fingers are slower, and scanners faster, also the ones without a cable. */
const scannerPace = 50
/** Keys in one run that fingers don't reach at that pace. */
const scannedKeys = 4
/** Milliseconds after which fingers begin something new. */
export const pause = 250
/** Milliseconds after which a key belongs to no code that was begun: a radio link may stumble in the middle of one. */
const longPause = 1_000

export type KeyRun = {
  /** Nothing was typed just before: what stands in the fields now was there before any code. */
  isFirst: boolean
  /** The key belongs to a scanned code. */
  isScan: boolean
  /** What was typed since then. */
  text: string
}

/** A key that writes something or ends it. */
export const isTyped = ({ key, altKey, ctrlKey, metaKey, isComposing }: KeyboardEvent): boolean =>
  (key === 'Enter' || key.length === 1) && !(altKey || ctrlKey || metaKey || isComposing)

export const isFunctionKey = (key: string): boolean => /^F\d/.test(key)

const watch = createScanWatch()
const heldKey: KeyRun = { isFirst: false, isScan: false, text: '' }
let latest: { event: KeyboardEvent; run: KeyRun } | undefined

/** Asked at every key: a dialog may open in the middle of a code, and must know the rest for what it is. */
export function keyRunOf(event: KeyboardEvent): KeyRun {
  // A key that is held repeats itself at a scanner's pace.
  if (event.repeat) return heldKey
  if (latest?.event !== event) latest = { event, run: watch(event.timeStamp, event.key) }
  return latest.run
}

/** The code at the end of a text: somebody may have left a few letters in the box before the next product was scanned. */
export function scannedPart(text: string): string {
  const { isScan = false, text: code = '' } = latest?.run ?? {}
  return isScan && isScannable(code) && text.endsWith(code) ? code : text
}

/** Tells a scanner from fingers by the pace of the keys. Times are in milliseconds; Enter ends a code. */
export function createScanWatch(): (at: number, key: string) => KeyRun {
  let last = Number.NEGATIVE_INFINITY
  let keys = 0
  let text = ''
  let scanned = Number.NEGATIVE_INFINITY
  return (at, key) => {
    // No scanner sends it: whoever has pressed it means the next Enter.
    if (isFunctionKey(key)) {
      scanned = Number.NEGATIVE_INFINITY
      return heldKey
    }
    const gap = at - last
    const isInCode = keys >= scannedKeys
    const isFirst = gap > (isInCode ? longPause : pause)
    const isEnter = key === 'Enter'
    // Some scanners end a code with two of them. Nobody has read yet what the first one did.
    if (isEnter && at - scanned <= pause) return { isFirst: false, isScan: true, text: '' }
    last = isEnter ? Number.NEGATIVE_INFINITY : at
    text = (isFirst ? '' : text) + (isEnter ? '' : key)
    keys = gap <= (isInCode ? longPause : scannerPace) ? keys + 1 : 1
    const isScan = keys >= scannedKeys
    scanned = isScan && isEnter ? at : Number.NEGATIVE_INFINITY
    return { isFirst, isScan, text }
  }
}
