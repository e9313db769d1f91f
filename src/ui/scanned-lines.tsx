import { type FocusEvent, type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { normalizeDigits } from '#src/core/numbers.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { classNames } from './class-names.ts'
import { cellAfter, focusCell } from './line-keys.ts'
import { LineTable, type LineTableProps } from './line-table.tsx'
import { mayBeScan, possibleCodes, usualLength } from './possible-codes.ts'
import { toast } from './toast.tsx'

export interface ScannedLinesProps<Line extends object> extends LineTableProps<Line> {
  /** The search box that adds lines, or leads to them. */
  search: ReactNode
  /** What a code stands for: calling the answer does what a scan in the search box does. */
  byCode: (code: string) => Promise<(() => void) | null>
  /** What Ctrl+Enter does. */
  submitLabel: string
}

/**
 * A delivery note entered by scanner and keyboard alone. Enter in the empty search box goes to the quantity of the
 * line that was scanned last, Enter behind the last cell goes back to it, and a product that is scanned while the
 * cursor stands in a quantity or a price is no quantity and no price. Figures are in columns named after their field,
 * the quantity in `qty`.
 */
export function ScannedLines<Line extends object>({
  search,
  byCode,
  submitLabel,
  ...table
}: ScannedLinesProps<Line>) {
  const { lines, onChange } = table
  const { phone } = useViewport()
  const rootRef = useRef<HTMLDivElement>(null)
  const touched = useRef<string | null>(null)
  /** What the cell that is written in held before. */
  const before = useRef('')

  const drawn = useRef(lines)
  useEffect(() => {
    const known = new Set(drawn.current)
    drawn.current = lines
    const [line, ...others] = lines.filter((each) => !known.has(each))
    if (!line || others.length > 0) return
    touched.current = line.key
    const row = lineOf(rootRef.current, line.key)
    if (!row?.contains(document.activeElement)) row?.scrollIntoView({ block: 'nearest' })
  }, [lines])

  const toSearch = () => rootRef.current?.querySelector<HTMLElement>('[role="combobox"]')?.focus()

  function placeOf(target: EventTarget): { line: string; field: keyof Line } | null {
    const cell = (target as HTMLElement).closest<HTMLElement>('[data-cell]')
    const line = cell?.closest<HTMLElement>('[data-line]')?.dataset.line
    return cell && line ? { line, field: cell.dataset.cell as keyof Line } : null
  }

  function onFocus({ target }: FocusEvent): void {
    const place = placeOf(target)
    const held = place && lines.find(({ key }) => key === place.line)?.[place.field]
    before.current = typeof held === 'string' ? held : ''
  }

  /** Before the table, for which Enter ends a quantity. */
  function onKeyDownCapture(event: KeyboardEvent): void {
    const field = event.target as HTMLElement
    if (event.key !== 'Enter' || !field.matches('[data-cell] input[inputmode="decimal"]')) return
    const typed = normalizeDigits((field as HTMLInputElement).value.trim())
    if (!mayBeScan(typed, placeOf(field)?.field === 'qty')) return
    event.preventDefault()
    event.stopPropagation()
    void takeScan(field, typed)
  }

  async function takeScan(field: HTMLElement, typed: string): Promise<void> {
    const place = placeOf(field)
    if (!place) return
    const write = (text: string) => onChange(place.line, { [place.field]: text } as Partial<Line>)
    try {
      for (const code of possibleCodes(typed, place.field === 'qty')) {
        const take = await byCode(code)
        if (!take) continue
        // By itself, so that the line which the scan changes is known for the last one.
        flushSync(() => write(typed.slice(0, -code.length) || before.current))
        take()
        return toSearch()
      }
    } catch (failure) {
      return toast.error(failure)
    }
    // A dear machine may cost eight digits, but nothing costs twelve.
    if (typed.length < 12) return focusCell(cellAfter(field, 'next'))
    write(typed.slice(0, -usualLength) || before.current)
    toast.warning('لا يوجد صنف بهذا الاسم أو الباركود')
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    const from = event.target as HTMLInputElement
    if (event.ctrlKey || event.metaKey) {
      event.preventDefault()
      event.currentTarget.closest('form')?.requestSubmit()
    } else if (!from.closest('[data-line]')) {
      if (!from.matches('[role="combobox"]') || from.value !== '') return
      const line = lineOf(rootRef.current, touched.current) ?? rootRef.current?.querySelector('[data-line]')
      focusCell(line?.querySelector<HTMLElement>('[data-cell="qty"] input') ?? null)
    } else if (from.matches('input, select') && !event.shiftKey && !cellAfter(from, 'next')) toSearch()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the fields inside
    <div
      ref={rootRef}
      data-takes-scans
      onFocus={onFocus}
      onKeyDown={onKeyDown}
      onKeyDownCapture={onKeyDownCapture}
      className={classNames('flex flex-col gap-2', !phone && 'fills min-h-72 px-5')}
    >
      <div className="relative">
        {search}
        <p className="absolute end-0 top-0 text-2xs text-hint max-md:hidden pointer-coarse:hidden">
          <kbd className="kbd">Enter</kbd> كمية آخر صنف <kbd className="kbd ms-3">Ctrl+Enter</kbd>{' '}
          {submitLabel}
        </p>
      </div>
      <div
        className={classNames(
          '[&_[data-line]]:scroll-my-10',
          // A line that takes no batch needs no heading for it.
          phone
            ? '[&_li>[data-cell]:not(:has(input,select,textarea))]:hidden'
            : 'min-h-0 flex-1 overflow-y-auto',
        )}
      >
        <LineTable {...table} />
      </div>
    </div>
  )
}

const lineOf = (root: Element | null, key: string | null) =>
  root?.querySelector<HTMLElement>(`[data-line="${key}"]`) ?? null
