/*
 * Gives components the clock lag, and redraws them when it changes.
 */
import { useSyncExternalStore } from 'react'
import { clockLag, onClockLag } from './server-clock.ts'

export const useClockLag = (): number => useSyncExternalStore(onClockLag, clockLag)
