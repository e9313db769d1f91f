import { useSyncExternalStore } from 'react'

/** From here on there is room for menus beside the page; the same width as the style sheet's `lg`. */
const wideFrom = 1024

/** Below it an open sidebar would take the room of the page's last columns. */
const sidebarFrom = 1200

function subscribe(onChange: () => void): () => void {
  window.addEventListener('resize', onChange)
  return () => window.removeEventListener('resize', onChange)
}

export const useIsWide = (): boolean => useSyncExternalStore(subscribe, () => window.innerWidth >= wideFrom)

export const useHasRoomForSidebar = (): boolean =>
  useSyncExternalStore(subscribe, () => window.innerWidth >= sidebarFrom)
