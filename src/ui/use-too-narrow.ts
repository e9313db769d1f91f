import { useLayoutEffect, useState } from 'react'

/** The element's own width counts: beside an open menu a large screen has little room. */
export function useTooNarrow(ref: { current: HTMLElement | null }, least: number): boolean {
  const [width, setWidth] = useState(Infinity)
  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    const measure = () => setWidth(element.clientWidth)
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [ref])
  return width > 0 && width < least
}
