import { useAppStore } from '#src/core/app-store.ts'
import { serial } from '#src/core/single-flight.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import { isScannable, scannedPart } from '#src/ui/scan-watch.ts'
import { searchStore } from './search-store.ts'

/** Whether the text has done its work, or stays in the box: for several matches, and after a failure. */
export type ScanOutcome = 'done' | 'keep'

export type CodeEntryTill = {
  resolve: (text: string) => Promise<ScanOutcome>
  /** Whether a code of digits alone can be sold without a look at the matches. */
  isKnown: (code: string) => Promise<boolean>
  focusInput: () => void
}

export type CodeEntry = {
  /** The box's text has changed. */
  type: (text: string) => void
  /** Enter, or the camera. */
  submit: (text: string) => void
  reset: () => void
  stop: () => void
}

/** Milliseconds without a key after which a search begins. */
const typingRests = 300

/** Milliseconds. Only a scan that takes longer is shown to be on its way. */
const answersAtOnce = 150

const presentPerson = () => useAppStore.getState().session?.user.id

export function createCodeEntry({ resolve, isKnown, focusInput }: CodeEntryTill): CodeEntry {
  const { getState, setState } = searchStore
  // One after the other, so that the cart shows the goods in the order in which they passed the scanner.
  // What waits behind a question is none of the next person's.
  const inTurn = serial(async (text: string, person: string | undefined) =>
    person === presentPerson() ? resolve(text) : 'done',
  )
  let running = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  async function typingHasRested(text: string): Promise<void> {
    if (getState().text !== text) return
    setState({ term: text.trim() })
    // A scanner that ends its codes with no Enter leaves the one before, which nobody knew, in the box.
    const code = cleanCode(scannedPart(text))
    if (!/^\d{6,}$/.test(code) || !(await isKnown(code).catch(() => false))) return
    if (getState().text === text) submit(code)
  }

  function submit(text: string): void {
    const code = cleanCode(text)
    if (code === '') return
    clearTimeout(timer)
    setState({ entering: null })
    // A scanner sends its next code while this one is still looked up: that must begin in an empty box.
    const isTaken = isScannable(code)
    if (isTaken) setState({ text: '', term: '' })
    focusInput()
    running += 1
    const patience = setTimeout(() => setState({ isWaiting: true }), answersAtOnce)
    void inTurn(text.trim(), presentPerson()).then((outcome) => {
      clearTimeout(patience)
      running -= 1
      if (running === 0 && getState().isWaiting) setState({ isWaiting: false })
      const { text: now } = getState()
      if (now !== (isTaken ? '' : text)) return
      if (outcome === 'keep') setState({ text, term: text.trim() })
      else if (!isTaken) reset()
    })
  }

  function reset(): void {
    clearTimeout(timer)
    setState({ text: '', term: '' })
    focusInput()
  }

  return {
    type(text) {
      setState({ text, entering: null, isUsed: false, ...(text.trim() !== '' && { missingBarcode: null }) })
      clearTimeout(timer)
      timer = setTimeout(() => void typingHasRested(text), typingRests)
    },
    submit,
    reset,
    stop: () => clearTimeout(timer),
  }
}
