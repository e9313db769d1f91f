import { useSyncExternalStore } from 'react'

export type Viewport = {
  w: number
  h: number
  /** Below 900 px wide. */
  narrow: boolean
  /** Below 720 px high. */
  short: boolean
  /** Below 768 px wide. */
  phone: boolean
}

const measure = (w: number, h: number): Viewport => ({
  w,
  h,
  narrow: w < 900,
  short: h < 720,
  phone: w < 768,
})

let current = measure(0, 0)

function readViewport(): Viewport {
  const { innerWidth: w, innerHeight: h } = window
  // The same object while the size stands, or every reader would draw again without end.
  if (w !== current.w || h !== current.h) current = measure(w, h)
  return current
}

function subscribe(onChange: () => void): () => void {
  window.addEventListener('resize', onChange)
  return () => window.removeEventListener('resize', onChange)
}

/** The size of the window, live. */
export function useViewport(): Viewport {
  return useSyncExternalStore(subscribe, readViewport)
}
