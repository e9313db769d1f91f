import { normalizeDigits } from '#src/core/numbers.ts'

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
  /** What was typed since then; of a code, what its scanner has sent. */
  text: string
  /** The same as the keyboard wrote it. */
  written: string
}

// untranslated: what a key of an Arabic keyboard writes with two letters, plain and with Shift. Browsers may name no key for it.
const twoLetters: Partial<Record<string, readonly string[]>> = {
  KeyB: ['لا', 'لآ'],
  KeyG: ['', 'لأ'],
  KeyT: ['', 'لإ'],
}

/** The letters that a key writes, or its sign; nothing of one that writes none. */
export function writtenBy({ key, code, shiftKey }: KeyboardEvent): string {
  if (key.length === 1) return key
  const isUnnamed = key === 'Unidentified' || /^\p{Script=Arabic}+$/u.test(key)
  return (isUnnamed && twoLetters[code]?.[shiftKey ? 1 : 0]) || ''
}

/** Arabic keyboards have letters there as well. */
const signs: Partial<Record<string, string>> = { Period: '.', Slash: '/' }

/**
 * Scanners press the keys of an English keyboard, and the computer makes Arabic letters of them while it writes Arabic. Latin
 * letters stay as they are: French keyboards have them elsewhere, and a comma beside their N.
 */
function sentBy(event: KeyboardEvent): string {
  const written = writtenBy(event)
  const [, letter] = /^Key([A-Z])$/.exec(event.code) ?? []
  if (letter && !/^[A-Za-z,?]$/.test(written)) {
    return event.shiftKey === event.getModifierState('CapsLock') ? letter.toLowerCase() : letter
  }
  return (/^\p{Script=Arabic}$/u.test(written) && signs[event.code]) || normalizeDigits(written)
}

/** A key that writes something or ends it. */
export const isTyped = (event: KeyboardEvent): boolean =>
  (event.key === 'Enter' || writtenBy(event) !== '') &&
  !(event.altKey || event.ctrlKey || event.metaKey || event.isComposing)

export const isFunctionKey = (key: string): boolean => /^F\d/.test(key)

/** Writes nothing, and says that the next key belongs to no code before it. */
export const isBetweenCodes = (key: string): boolean => key === 'Tab' || isFunctionKey(key)

const watch = createScanWatch()
const heldKey: KeyRun = { isFirst: false, isScan: false, text: '', written: '' }
let latest: { event: KeyboardEvent; run: KeyRun } | undefined

/** Asked at every key: a dialog may open in the middle of a code, and must know the rest for what it is. */
export function keyRunOf(event: KeyboardEvent): KeyRun {
  // A key that is held repeats itself at a scanner's pace.
  if (event.repeat) return heldKey
  // One that a page hands on was heard already.
  if (latest?.event !== event && event.isTrusted !== false) {
    latest = { event, run: watch(event.timeStamp, writtenBy(event) || event.key, sentBy(event)) }
  }
  return latest?.run ?? heldKey
}

/** The code at the end of a text: somebody may have left a few letters in the box before the next product was scanned. */
export function scannedPart(text: string): string {
  const { isScan, text: code, written } = latest?.run ?? heldKey
  return isScan && isScannable(code) && (text.endsWith(code) || text.endsWith(written)) ? code : text
}

/**
 * Tells a scanner from fingers by the pace of the keys. Times are in milliseconds; Enter ends a code. What the keys would
 * have written in English counts only where each of them came at a scanner's pace, and only with a digit: what people type
 * stays Arabic.
 */
export function createScanWatch(): (at: number, key: string, sent?: string) => KeyRun {
  let last = Number.NEGATIVE_INFINITY
  let keys = 0
  let written = ''
  let code = ''
  let isEven = true
  let scanned = Number.NEGATIVE_INFINITY
  let hasLeft = false
  const runSoFar = (isFirst: boolean): KeyRun => ({
    isFirst,
    isScan: keys >= scannedKeys,
    text: isEven && /\d/.test(code) ? code : written,
    written,
  })
  return (at, key, sent = key) => {
    // Many scanners end a code with it, some with an Enter behind it. What is typed in the next field begins anew.
    if (key === 'Tab') {
      hasLeft = true
      return runSoFar(false)
    }
    // No scanner sends it: whoever has pressed it means the next Enter.
    if (isFunctionKey(key)) {
      scanned = Number.NEGATIVE_INFINITY
      return heldKey
    }
    const isEnter = key === 'Enter'
    if (hasLeft && !(isEnter && at - last <= pause)) {
      last = Number.NEGATIVE_INFINITY
      keys = 0
    }
    hasLeft = false
    const gap = at - last
    const isInCode = keys >= scannedKeys
    const isFirst = gap > (isInCode ? longPause : pause)
    // Some scanners end a code with two of them. Nobody has read yet what the first one did.
    if (isEnter && at - scanned <= pause) return { ...heldKey, isScan: true }
    last = isEnter ? Number.NEGATIVE_INFINITY : at
    written = (isFirst ? '' : written) + (isEnter ? '' : key)
    code = (isFirst ? '' : code) + (isEnter ? '' : sent)
    isEven = isFirst || (isEven && gap <= scannerPace)
    keys = gap <= (isInCode ? longPause : scannerPace) ? keys + 1 : 1
    const isScan = keys >= scannedKeys
    scanned = isScan && isEnter ? at : Number.NEGATIVE_INFINITY
    return runSoFar(isFirst)
  }
}
