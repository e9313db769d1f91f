import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { CartLine } from '#src/domain/cart/line.ts'

interface LinesInView {
  scrollerRef: RefObject<HTMLDivElement | null>
  lines: readonly CartLine[]
  /** How many lines stand before them. */
  first: number
  /** Of the row of the first line; those below count on from it. */
  firstKey: number
  /** The room that the other lines take, in px. */
  before: number
  after: number
}

/** Up to here all lines are drawn. */
const shortCart = 40
/** Lines drawn beyond either edge: after a scan for the arrow keys, while somebody scrolls for the next stretch, too. */
const spare = { scan: 2, scroll: 5 }

/**
 * Of a long cart only the lines in view are drawn, so that it takes a scan as fast as a short one. The line that was
 * scanned or changed last is always brought into view. `lineHeight`: of a line without notes, in px.
 */
export function useLinesInView(
  items: readonly CartLine[],
  lastId: string | null,
  lineHeight: number,
): LinesInView {
  const scrollerRef = useRef<HTMLDivElement>(null)
  const [heights] = useState(() => new Map<string, number>())
  const [view, setView] = useState({ items, first: 0, firstKey: 0, count: 20, inView: 14 })
  const heightOf = (line: CartLine) => heights.get(line.lineId) ?? lineHeight
  const heightOfAll = (lines: readonly CartLine[]) => lines.reduce((sum, line) => sum + heightOf(line), 0)

  const from = (place: number, { count, inView }: Pick<typeof view, 'count' | 'inView'> = view) => {
    const first = Math.max(0, Math.min(place, items.length - count))
    return { items, first, firstKey: view.firstKey + first - view.first, count, inView }
  }

  let shown = view
  if (view.items !== items) {
    const last = items.findIndex((line) => line.lineId === lastId)
    const { first, count, inView } = view
    if (last < 0 || (last >= first && last < first + count)) shown = from(first)
    else {
      const least = { count: inView + spare.scan, inView }
      shown = from(last < first ? last - spare.scan : last + spare.scan - least.count, least)
      // After a leap the rows stay and show other lines, which is quicker than making others.
      if (Math.abs(shown.first - first) > inView / 2) shown.firstKey = view.firstKey
    }
    setView(shown)
  }

  const follow = useEffectEvent(() => {
    const scroller = scrollerRef.current
    // On a phone the cart lies behind the products at first, and nothing in it has a height.
    if (!scroller?.clientHeight) return
    for (const line of scroller.querySelectorAll<HTMLElement>('[data-line]')) {
      heights.set(line.dataset.line ?? '', line.offsetHeight)
    }
    let hidden = scroller.scrollTop
    const seen = items.findIndex((line) => {
      hidden -= heightOf(line)
      return hidden < 0
    })
    const inView = Math.ceil(scroller.clientHeight / lineHeight) + 1
    const end = shown.first + shown.count
    const isDrawn = (shown.first === 0 || shown.first < seen) && (end >= items.length || end > seen + inView)
    if (!isDrawn) setView(from(seen - spare.scroll, { count: inView + 2 * spare.scroll, inView }))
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

  const { first, firstKey, count } =
    items.length > shortCart ? shown : { first: 0, firstKey: 0, count: shortCart }
  return {
    scrollerRef,
    lines: items.slice(first, first + count),
    first,
    firstKey,
    before: heightOfAll(items.slice(0, first)),
    after: heightOfAll(items.slice(first + count)),
  }
}
