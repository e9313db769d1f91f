import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { CartLine } from '#src/domain/cart/line.ts'

interface LinesInView {
  scrollerRef: RefObject<HTMLDivElement | null>
  lines: readonly CartLine[]
  /** How many lines stand before them. */
  first: number
  /** The room that the other lines take, in px. */
  before: number
  after: number
}

/** Up to here all lines are drawn. */
const shortCart = 40
/** Lines drawn beyond either edge, where the arrow keys and a short scroll find them. */
const spare = 3

/**
 * Of a long cart only the lines in view are drawn, so that it takes a scan as fast as a short one. The line that was scanned or
 * changed last is always brought into view. `lineHeight`: of a line without notes, in px.
 */
export function useLinesInView(
  items: readonly CartLine[],
  lastId: string | null,
  lineHeight: number,
): LinesInView {
  const scrollerRef = useRef<HTMLDivElement>(null)
  const [heights] = useState(() => new Map<string, number>())
  const [view, setView] = useState({ items, first: 0, count: 20 })
  const heightOf = (line: CartLine) => heights.get(line.lineId) ?? lineHeight
  const heightOfAll = (lines: readonly CartLine[]) => lines.reduce((sum, line) => sum + heightOf(line), 0)

  const from = (place: number, count: number) => ({
    items,
    first: Math.max(0, Math.min(place, items.length - count)),
    count,
  })

  let shown = view
  if (view.items !== items) {
    const last = items.findIndex((line) => line.lineId === lastId)
    const { first, count } = view
    if (last >= first + count) shown = from(last + 1 + spare - count, count)
    else shown = from(last >= 0 && last < first ? last - spare : first, count)
    setView(shown)
  }

  const follow = useEffectEvent(() => {
    const scroller = scrollerRef.current
    // On a phone the cart lies behind the products at first, and nothing in it has a height.
    if (!scroller?.clientHeight) return
    for (const line of scroller.querySelectorAll<HTMLElement>('[data-line]')) {
      heights.set(line.dataset.line ?? '', line.offsetHeight)
    }
    let top = 0
    const seen = items.findIndex((line) => {
      top += heightOf(line)
      return top > scroller.scrollTop
    })
    const inView = Math.ceil(scroller.clientHeight / lineHeight) + 1
    const isDrawn = shown.first <= seen && Math.min(items.length, seen + inView) <= shown.first + shown.count
    if (!isDrawn) setView(from(seen - spare, inView + 2 * spare))
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the same line may be scanned again
  useLayoutEffect(() => {
    const line = scrollerRef.current?.querySelector(`[data-line="${lastId}"]`)
    line?.scrollIntoView({ block: 'nearest' })
    follow()
  }, [items, lastId])

  useEffect(() => {
    const scroller = scrollerRef.current
    if (!scroller) return
    const onChange = () => follow()
    const sizes = new ResizeObserver(onChange)
    sizes.observe(scroller)
    scroller.addEventListener('scroll', onChange, { passive: true })
    // The arrow keys are quicker than the next frame, which tells of their scrolling.
    scroller.addEventListener('focusin', onChange)
    return () => {
      sizes.disconnect()
      scroller.removeEventListener('scroll', onChange)
      scroller.removeEventListener('focusin', onChange)
    }
  }, [])

  const { first, count } = items.length > shortCart ? shown : from(0, shortCart)
  return {
    scrollerRef,
    lines: items.slice(first, first + count),
    first,
    before: heightOfAll(items.slice(0, first)),
    after: heightOfAll(items.slice(first + count)),
  }
}
