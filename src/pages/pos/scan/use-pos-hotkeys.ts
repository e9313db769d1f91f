import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import { takeScans } from '#src/ui/scan-guard.ts'
import { isTyped, keyRunOf, scannedPart, scannerKeyPattern, writtenBy } from '#src/ui/scan-watch.ts'
import type { TillActions } from '../layout/use-till-actions.ts'
import type { CodeEntry } from './code-entry.ts'
import { searchStore } from './search-store.ts'

type Hotkeys = {
  inputRef: RefObject<HTMLInputElement | null>
  entry: CodeEntry
  actions: TillActions
}

/** The function keys, and the scanner whose keys land beside the search box. */
export function usePosHotkeys({ inputRef, entry, actions }: Hotkeys): void {
  /** The text from which the arrows went into the catalogue. */
  const entered = useRef<string | null>(null)
  const onScannerKey = useEffectEvent((event: KeyboardEvent) => {
    if (isTyped(event)) keyRunOf(event)
    if (event.ctrlKey || event.altKey || event.metaKey || event.isComposing) return
    const target = event.target as Element
    if (document.activeElement === inputRef.current || target.matches('input, textarea, select')) return
    const written = writtenBy(event)
    const isLetter = /^\p{L}/u.test(written)
    // From a match the next name goes on in the search box, whatever its letters.
    if (target.matches('[data-entry]') && isLetter) return inputRef.current?.focus()
    const { text, isUsed } = searchStore.getState()
    const isEnd = event.key === 'Enter' && text.trim() !== ''
    // On a match that the arrows have come to, Enter adds it, unless something was typed or scanned since.
    if (isEnd && text === entered.current && target.matches('[data-entry]')) return
    // Where the computer writes Arabic, a code's letters may become any sign: without them another code would be left.
    const isTaken = isLetter || scannerKeyPattern.test(written) || (written !== '' && /^Key/.test(event.code))
    if ((!isEnd && !isTaken) || isDialogOpen()) return
    // Nor may the key press the button or the line that has the focus.
    event.preventDefault()
    event.stopPropagation()
    if (isEnd) entry.submit(scannedPart(text))
    else entry.type(isUsed ? written : text + written)
  })

  const onFunctionKey = useEffectEvent((event: KeyboardEvent) => {
    const action = ownKeys[event.key]?.() ?? functionKeys[event.key]
    if (!action || isDialogOpen()) return
    event.preventDefault()
    action(actions)
  })

  /** From a text into its matches. */
  const toMatches = () => {
    const { text } = searchStore.getState()
    const term = text.trim()
    if (document.activeElement !== inputRef.current || term === '') return undefined
    return () => {
      entered.current = text
      searchStore.setState({ term, entering: term })
    }
  }
  /** From the empty search box to the line that was scanned last; Enter opens it. */
  const toLines = () => {
    const line = document.querySelector<HTMLElement>('tr[data-line][tabindex="0"]')
    const isFree = document.activeElement === inputRef.current && searchStore.getState().text === ''
    return isFree && line ? () => line.focus() : undefined
  }
  const ownKeys: Partial<Record<string, () => (() => void) | undefined>> = {
    F1: () => () => inputRef.current?.focus(),
    ArrowUp: toLines,
    ArrowDown: () => toMatches() ?? toLines(),
    Escape() {
      if (searchStore.getState().text !== '') return entry.reset
      return actions.isFullscreen() ? actions.toggleFullscreen : undefined
    },
  }

  useEffect(() => takeScans({ type: entry.type, submit: entry.submit }), [entry])
  useEffect(() => {
    const scannerKey = (event: KeyboardEvent) => onScannerKey(event)
    const functionKey = (event: KeyboardEvent) => onFunctionKey(event)
    window.addEventListener('keydown', scannerKey, true)
    window.addEventListener('keydown', functionKey)
    return () => {
      window.removeEventListener('keydown', scannerKey, true)
      window.removeEventListener('keydown', functionKey)
    }
  }, [])
}

const functionKeys: Partial<Record<string, (actions: TillActions) => void>> = {
  F2: (till) => till.openDialog('checkout'),
  F3: (till) => till.clear(),
  F4: (till) => till.openDialog('refund'),
  F5: (till) => till.refresh(),
  F6: (till) => till.hold(),
  F7: (till) => till.openDialog('recall'),
  F8: (till) => till.openDialog('enquiry'),
  F9: (till) => till.newInvoice(),
  F11: (till) => till.toggleFullscreen(),
}

const isDialogOpen = () => document.querySelector('[role="dialog"]') !== null
