import { type RefObject, useEffect, useEffectEvent } from 'react'
import { isScannedCode } from '#src/core/numbers.ts'
import { isBetweenCodes, isScannable, isTyped, type KeyRun, keyRunOf } from './scan-watch.ts'
import { toast } from './toast.tsx'

/** Where scanned goods go, as long as no dialog is open. */
export interface ScanTaker {
  /** The code so far. */
  type: (code: string) => void
  /** The scanner has ended it with Enter. */
  submit: (code: string) => void
}

let taker: ScanTaker | null = null

/** The till takes what is scanned in front of its fields. Answers how it stops. */
export function takeScans(next: ScanTaker): () => void {
  taker = next
  return () => {
    if (taker === next) taker = null
  }
}

/** The searches that have all codes of their dialog. One dialog may stand over another. */
const dialogSearches = new Set<{ field: Element; submit: (code: string) => void }>()

/**
 * What is scanned in a dialog goes into this field of it, wherever the cursor stands; only fields that are marked with
 * `data-takes-scans` keep theirs, and this one is marked too.
 */
export function useScansOfDialog(
  field: RefObject<Element | null>,
  submit: ((code: string) => void) | null,
): void {
  const onScan = useEffectEvent((code: string) => submit?.(code))
  const takes = submit !== null
  useEffect(() => {
    if (!takes || !field.current) return
    const mine = { field: field.current, submit: (code: string) => void onScan(code) }
    dialogSearches.add(mine)
    return () => void dialogSearches.delete(mine)
  }, [field, takes])
}

/** Before any page is there, so that a scanned code is known before a field has its keys. */
export const watchForScans = (): void => window.addEventListener('keydown', onKey, true)

/** What stood in the field before the first key of a possible code, and what of it was marked; null where nothing can be. */
let held: { field: Element; text: string; from: number | null; to: number | null } | undefined
let isTold = false

function onKey(event: KeyboardEvent): void {
  if (isBetweenCodes(event.key)) keyRunOf(event)
  if (!isTyped(event) || event.repeat) return
  const run = keyRunOf(event)
  const field = event.target as Element
  if (run.isFirst || held?.field !== field) {
    const { selectionStart = null, selectionEnd: to = null } = field as Partial<HTMLInputElement>
    // What another field has got of it is there.
    const from = run.isFirst || !held?.field.matches(entries) ? selectionStart : null
    held = { field, text: textOf(field), from, to }
  }
  if (run.isFirst) isTold = false
  const { text, from, to } = held
  if (guardField(event, run, text) || event.key !== 'Enter' || !run.isScan) return

  // The computer writes Arabic, and has made Arabic letters of the scanner's.
  // A password stays as it was typed.
  if (run.text === run.written || from === null || to === null || field.matches(secrets)) return
  write(field, text.slice(0, from) + run.text + text.slice(to))
}

/**
 * A code that is scanned in front of a field of figures is no figure: the field gets back what it held. At the till the
 * same goes for every field, and the goods go into the cart; only what is marked with `data-takes-scans`, and in dialogs
 * the fields for words and codes, keep what is scanned into them. Answers whether the key is done with.
 */
function guardField(event: KeyboardEvent, run: KeyRun, before: string): boolean {
  const field = event.target as Element
  const dialog = [...document.querySelectorAll('[role="dialog"]')].at(-1)
  if (field.closest('[data-takes-scans]') || dialog?.querySelector('[data-takes-scans="dialog"]'))
    return false
  const isFigure = field.matches('[data-figure]')
  const isEntry = field.matches(entries)
  const search = [...dialogSearches].findLast((each) => dialog?.contains(each.field)) ?? null
  // In a dialog over the till, or over one that takes codes, a code must not press the button that has the focus either.
  const isBelow = taker !== null || dialogSearches.size > 0
  const isGuarded = isFigure || search !== null || (dialog ? isBelow && !isEntry : taker !== null && isEntry)
  if (!isGuarded) return false

  const isEnter = event.key === 'Enter'
  const isSlowScan = isEnter && isFigure && isSlowCode(run.text, field)
  // Quick fingers write names at nearly that pace: among words only a whole code counts.
  const isForWords = isEntry && !isFigure && field.matches(words)
  const isScan = isForWords ? isEnter && run.isScan && isWholeCode(run.text) : run.isScan || isSlowScan
  if (!isScan) return false

  event.preventDefault()
  event.stopPropagation()
  if (isEntry && textOf(field) !== before) {
    write(field, before)
    if (field instanceof HTMLInputElement) field.select()
  }
  if (search) {
    // Some scanners end a code with two Enters.
    if (isEnter && run.text) search.submit(run.text)
  } else if (taker && !dialog) {
    if (isEnter) taker.submit(run.text)
    else taker.type(run.text)
  } else if (!isTold) {
    isTold = true
    toast.warning(
      isBelow
        ? 'لم يُضف الصنف الممسوح — أغلق النافذة أولاً ثم امسحه'
        : 'هذا الحقل للأرقام — لم يُكتب فيه الرمز الممسوح',
    )
  }
  return true
}

const words = 'textarea, input:not([type="checkbox"], [type="radio"], [type="range"])'
const entries = 'input, textarea, select'
const secrets = '[type="password"], [autocomplete$="password"]'

const textOf = (field: Element): string => (field as Partial<HTMLInputElement>).value ?? ''

/** From a scanner that is as slow as fingers. */
const isSlowCode = (typed: string, field: Element): boolean =>
  isScannedCode(typed, field.getAttribute('data-figure') === 'quantity' ? 8 : 12)

const isWholeCode = (text: string): boolean => text.length >= 6 && isScannable(text) && /\d/.test(text)

/** Past React's own record of the value, so that the page hears of the change as if it had been typed. */
function write(field: Element, text: string): void {
  const own = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')
  own?.set?.call(field, text)
  field.dispatchEvent(new Event(field.matches('select') ? 'change' : 'input', { bubbles: true }))
}
