/*
 * Hooks that render a component again when the language store reports a change, one for each
 * getter.
 */
import { useSyncExternalStore } from 'react'
import { getLanguage, type Language, shownLanguage, subscribe } from './language.ts'

export const useLanguage = (): Language => useSyncExternalStore(subscribe, getLanguage, getLanguage)

export const useShownLanguage = (): Language | undefined =>
  useSyncExternalStore(subscribe, shownLanguage, shownLanguage)
