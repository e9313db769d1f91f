import { useVirtualizer } from '@tanstack/react-virtual'
import { type KeyboardEvent, type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '#src/ui/class-names.ts'
import type { CatalogEntry } from './catalog-entries.ts'

export interface EntryGridProps {
  entries: readonly CatalogEntry[]
  /** How many stand side by side, or how narrow one may become. */
  columns: number | { atLeast: number }
  /** In px, with the space to the next row. Known beforehand, so that nothing moves when it is drawn. */
  rowHeight: number
  gap?: number
  /** Of the entries, in px. */
  fontSize: number
  /** Stays in view while the entries scroll. */
  head?: ReactNode
  children: (entry: CatalogEntry) => ReactNode
  className?: string
}

/** Draws the entries in view, and a few round them. The arrow keys walk; what they walk on carries `data-entry`. */
export function EntryGrid(props: EntryGridProps) {
  const { entries, columns, rowHeight, gap = 0, fontSize, head, children, className } = props
  const scrollerRef = useRef<HTMLDivElement>(null)
  const width = useWidth(scrollerRef)
  const across =
    typeof columns === 'number' ? columns : Math.max(1, Math.floor((width + gap) / (columns.atLeast + gap)))
  const view = useVirtualizer({
    count: Math.ceil(entries.length / across),
    getScrollElement: () => scrollerRef.current,
    estimateSize: () => rowHeight,
    overscan: 3,
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: it keeps the heights that it was told until it is asked anew
  useLayoutEffect(() => view.measure(), [view, rowHeight])

  // A list that was only renewed keeps its place; another one begins at its top.
  const ends = `${entries[0]?.key} ${entries.at(-1)?.key}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: the ends say which list it is
  useLayoutEffect(() => {
    if (scrollerRef.current) scrollerRef.current.scrollTop = 0
  }, [ends])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys move the focus between the buttons inside
    <div
      ref={scrollerRef}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: one stop for thousands of entries
      tabIndex={0}
      onKeyDown={(event) => walk(event, across)}
      onMouseDown={keepFocus}
      className={classNames('min-h-0 flex-1 overflow-y-auto -outline-offset-2', className)}
    >
      {head}
      <div className="relative" style={{ height: view.getTotalSize(), fontSize }}>
        {view.getVirtualItems().map(({ key, index, start }) => (
          <div
            key={key}
            className="absolute inset-x-0 grid"
            style={{
              height: rowHeight - gap,
              gap,
              gridTemplateColumns: `repeat(${across}, minmax(0, 1fr))`,
              transform: `translateY(${start}px)`,
            }}
          >
            {entries.slice(index * across, (index + 1) * across).map(children)}
          </div>
        ))}
      </div>
    </div>
  )
}

function useWidth(ref: { readonly current: HTMLElement | null }): number {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    // With the scroll bar, which must not take a column away when it comes.
    const measure = () => setWidth(element.offsetWidth)
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [ref])
  return width
}

/** The search box keeps the focus while products are clicked, so that the next scan is typed into it. */
function keepFocus(event: MouseEvent): void {
  if ((event.target as Element).closest('button')) event.preventDefault()
}

/** Enter stays with the scanner; the space bar presses what the keys have come to. */
function walk(event: KeyboardEvent<HTMLElement>, across: number): void {
  const { key, currentTarget } = event
  const forward = getComputedStyle(currentTarget).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight'
  const sideways = key === forward ? 1 : -1
  const by = { ArrowDown: across, ArrowUp: -across, ArrowLeft: sideways, ArrowRight: sideways }[key]
  if (!by) return
  event.preventDefault()
  const stops = [...currentTarget.querySelectorAll<HTMLButtonElement>('[data-entry]')]
  const current = stops.indexOf(event.target as HTMLButtonElement)
  let next = current < 0 ? 0 : current + by
  while (stops[next]?.disabled) next += by
  stops[next]?.focus()
}
