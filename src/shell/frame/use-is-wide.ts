import { useSyncExternalStore } from 'react'

/** From here on there is room for menus beside the page; the same width as the style sheet's `lg`. */
const wideFrom = 1024

const readWidth = () => window.innerWidth >= wideFrom

function subscribe(onChange: () => void): () => void {
  window.addEventListener('resize', onChange)
  return () => window.removeEventListener('resize', onChange)
}

export const useIsWide = (): boolean => useSyncExternalStore(subscribe, readWidth)
