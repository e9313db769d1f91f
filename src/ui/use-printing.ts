import { useSyncExternalStore } from 'react'

const printing = () => matchMedia('print')

function subscribe(onChange: () => void): () => void {
  const media = printing()
  media.addEventListener('change', onChange)
  return () => media.removeEventListener('change', onChange)
}

/** True while the page is put on paper, which must hold every row and not only those in view. */
export const usePrinting = (): boolean => useSyncExternalStore(subscribe, () => printing().matches)
