import { createStore, useStore } from 'zustand'

type SearchState = {
  /** What the search box shows. No component reads it whole: a key that is typed draws nothing. */
  text: string
  /** What the catalogue is searched for; it follows the text when the typing rests. */
  term: string
  /** The cursor goes into the matches of this term as soon as they are drawn. */
  entering: string | null
  /** A match was chosen: the next name begins in an empty box. */
  isUsed: boolean
  /** The last scanned code that no product has. */
  missingBarcode: string | null
  /** A scan waits for the server's answer. */
  isWaiting: boolean
}

const nothing: SearchState = {
  text: '',
  term: '',
  entering: null,
  isUsed: false,
  missingBarcode: null,
  isWaiting: false,
}

export const searchStore = createStore<SearchState>()(() => nothing)

export const useSearch = <T>(selector: (search: SearchState) => T): T => useStore(searchStore, selector)

export const forgetSearch = (): void => searchStore.setState(nothing)
