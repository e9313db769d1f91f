import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { getLanguage } from '#src/core/language/language.ts'
import { translateUiText } from '#src/core/language/translate.ts'
import { IconButton } from './button.tsx'
import { classNames } from './class-names.ts'
import type { SelectOption } from './fields.tsx'
import { FigureBox, type FigureInputProps, useFigureFault } from './figure-field.tsx'
import { cellAfter, cellMove, firstControl, focusCell } from './line-keys.ts'
import type { Keyed } from './use-lines.ts'
import { useTooNarrow } from './use-too-narrow.ts'

type TextKeyOf<Line> = { [Key in keyof Line]: Line[Key] extends string ? Key : never }[keyof Line] & string

/** What a control that a column draws itself needs to behave as a cell. */
export interface LineCell<Line> {
  /** Names the control, with the number of its line. */
  label: string
  error: string | undefined
  change: (patch: Partial<Line>) => void
  /** Goes on to the next cell, once a choice is made. */
  next: () => void
}

export interface LineColumn<Line> {
  key: string
  head: string
  /** Names the fields of the column where the head has a star or is short. */
  label?: string
  /** The least width in px: where the columns don't fit, each line becomes a card. */
  width?: number
  /** Share of the room that is left; 0 keeps the width. */
  grow?: number
  /** Shows what the line holds. */
  show?: (line: Keyed<Line>, index: number) => ReactNode
  /** Writes this text of the line: with `options` chosen, otherwise typed. */
  field?: TextKeyOf<Line>
  kind?: 'text' | 'code' | 'amount' | 'quantity'
  options?: (line: Keyed<Line>) => readonly SelectOption[]
  placeholder?: (line: Keyed<Line>) => string
  /** Draws a control of its own, as a `Combobox`. */
  edit?: (line: Keyed<Line>, cell: LineCell<Line>) => ReactNode
  error?: (line: Keyed<Line>, index: number) => string | null | undefined | false
  disabled?: (line: Keyed<Line>) => boolean
}

export interface LineTableProps<Line extends object> {
  /** What the table holds, for screen readers. */
  label: string
  lines: readonly Keyed<Line>[]
  /** Keep the list in a `useMemo`: only then does typing into one of hundreds of lines draw that line alone. */
  columns: readonly LineColumn<Line>[]
  onChange: (key: string, patch: Partial<Line>) => void
  onRemove?: (key: string) => void
  /** Names the button that removes a line, with the line's number: "حذف السطر 3". */
  removeLabel?: string
  /** Fewer lines than this can't be left. */
  leastLines?: number
  /** Enter in the last cell adds a line and goes on there. */
  onAdd?: () => void
  /** Under a line, over its whole width. Keep the function as well, in a `useCallback` or outside the component. */
  note?: (line: Keyed<Line>, index: number) => ReactNode
  /** Sums by column key. Under a table they stay in view while the lines scroll. */
  totals?: Readonly<Record<string, ReactNode>>
  numbered?: boolean
  empty?: ReactNode
}

/**
 * The lines of a document being written: an entry, an order, a count. Enter and the arrows go from cell to cell,
 * Ctrl+Delete removes the line, and nothing typed here ever sends the form round it. Lines come from `useLines`.
 */
export function LineTable<Line extends object>(props: LineTableProps<Line>) {
  const { label, lines, columns, onRemove, totals, numbered, leastLines = 0, empty } = props
  const rootRef = useRef<HTMLDivElement>(null)
  const { decimals } = useMoney()
  const removable = Boolean(onRemove) && lines.length > leastLines
  const cards = useTooNarrow(rootRef, leastWidth(columns, numbered, Boolean(onRemove)))

  // The lines are drawn anew only when they change, so what they call is read at the moment of the call.
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })
  const [calls] = useState<LineCalls<Line>>(() => ({
    change: (key, patch) => latest.current.onChange(key, patch),
    remove(key) {
      const { lines: all, leastLines: least = 0 } = latest.current
      if (all.length <= least) return
      // Only who was writing goes on writing: after a tap on the button, a phone would bring up its keyboard.
      const column = focusedColumn()
      wanted.current = column ? { index: all.findIndex((line) => line.key === key), column } : null
      latest.current.onRemove?.(key)
    },
    next: (id) => {
      // The control takes the focus back to itself after it has reported the choice.
      queueMicrotask(() => goOn(document.querySelector<HTMLElement>(`[data-cell-id="${id}"]`)))
    },
  }))

  /** The line that gets the focus once it is drawn. */
  const wanted = useRef<{ index: number; column?: string } | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a line came or went
  useEffect(() => {
    if (!wanted.current || !rootRef.current) return
    const { index, column } = wanted.current
    wanted.current = null
    const drawn = rootRef.current.querySelectorAll('[data-line]')
    const line = drawn[Math.min(index, drawn.length - 1)]
    const same = column && line?.querySelector<HTMLElement>(`[data-cell="${column}"] :is(input, select)`)
    focusCell(same || firstControl(line))
  }, [lines.length])

  function goOn(from: HTMLElement | null): void {
    if (!from) return
    const next = cellAfter(from, 'next')
    const { onAdd, lines: all } = latest.current
    if (next) focusCell(next)
    else if (onAdd) {
      wanted.current = { index: all.length }
      onAdd()
    }
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const from = event.target as HTMLElement
    const line = from.closest<HTMLElement>('[data-line]')
    if (!line) return
    if (event.key === 'Delete' && event.ctrlKey && onRemove) {
      event.preventDefault()
      calls.remove(line.dataset.line ?? '')
      return
    }
    if (!from.closest('[data-cell]')) return
    const move = cellMove(event.nativeEvent)
    if (!move) return
    event.preventDefault()
    if (event.key === 'Enter' && move === 'next') goOn(from)
    else focusCell(cellAfter(from, move))
  }

  const shared = { columns, calls, decimals, numbered, note: props.note, removeLabel: props.removeLabel }
  const drawn = lines.map((line, index) => (
    <LineRow key={line.key} {...shared} {...{ line, index, cards }} removable={removable} />
  ))

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the fields inside
    <div
      ref={rootRef}
      className={quietFields}
      onKeyDown={onKeyDown}
      style={{ '--line-columns': gridTracks(columns, numbered, Boolean(onRemove)) } as object}
    >
      {lines.length === 0 && empty ? (
        <p className="py-6 text-center text-hint text-sm">{empty}</p>
      ) : cards ? (
        <>
          <ol aria-label={label} className="flex flex-col gap-2">
            {drawn}
          </ol>
          {totals && (
            <dl className="card mt-2 px-3 py-2">
              {columns.slice(1).map(
                ({ key, head }) =>
                  totals[key] !== undefined && (
                    <div
                      key={key}
                      className="flex items-baseline justify-between gap-3 py-0.5 font-bold text-sm"
                    >
                      <dt className="text-secondary">{head}</dt>
                      <dd>{totals[key]}</dd>
                    </div>
                  ),
              )}
            </dl>
          )}
        </>
      ) : (
        <table aria-label={label} className="block rounded-lg border border-border bg-surface">
          <thead className="sticky top-0 z-1 block">
            <tr className={classNames(track, 'rounded-t-lg bg-surface-variant')}>
              {numbered && <th className="th px-2">#</th>}
              {columns.map((column) => (
                <th
                  key={column.key}
                  scope="col"
                  className={classNames('th truncate px-2', isFigure(column) && 'text-right')}
                >
                  {column.head}
                </th>
              ))}
              {onRemove && <td className="th" />}
            </tr>
          </thead>
          <tbody className="block">{drawn}</tbody>
          {totals && (
            <tfoot className="sticky bottom-0 z-1 block">
              <tr
                className={classNames(
                  track,
                  'rounded-b-lg bg-accent-light font-bold text-primary-ink text-sm shadow-[inset_0_1px_0_var(--color-border)]',
                )}
              >
                {numbered && <td />}
                {columns.map((column) => (
                  <td
                    key={column.key}
                    className={classNames('min-w-0 px-2 py-2.5', isFigure(column) && 'text-right')}
                  >
                    {totals[column.key]}
                  </td>
                ))}
              </tr>
            </tfoot>
          )}
        </table>
      )}
    </div>
  )
}

interface LineCalls<Line> {
  change: (key: string, patch: Partial<Line>) => void
  remove: (key: string) => void
  next: (cellId: string) => void
}

interface LineRowProps<Line extends object>
  extends Pick<LineTableProps<Line>, 'columns' | 'note' | 'numbered' | 'removeLabel'> {
  line: Keyed<Line>
  index: number
  cards: boolean
  removable: boolean
  calls: LineCalls<Line>
  /** Of the store's currency. */
  decimals: number
}

const LineRow = memo(function LineRow<Line extends object>(props: LineRowProps<Line>) {
  const {
    line,
    index,
    columns,
    calls,
    decimals,
    cards,
    removable,
    note,
    numbered,
    removeLabel = 'حذف السطر',
  } = props
  const under = note?.(line, index)
  const remove = removable && (
    <IconButton
      icon="delete"
      title={`${removeLabel} ${index + 1}`}
      aria-keyshortcuts="Control+Delete"
      tabIndex={cards ? 0 : -1}
      onClick={() => calls.remove(line.key)}
    />
  )
  if (cards) {
    const [title, ...rest] = columns
    const shown = rest.filter((column) => column.show)
    return (
      <li data-line={line.key} className="card flex flex-wrap gap-x-3 gap-y-2 p-3">
        <div className="flex min-w-0 basis-full items-center gap-2">
          <span className="num text-hint text-xs">{index + 1}</span>
          <div className="min-w-0 flex-1 font-bold" data-cell={title?.key}>
            {title && <Cell {...{ column: title, line, index, calls, decimals }} />}
          </div>
          {remove}
        </div>
        {shown.length > 0 && (
          <div className="flex min-w-0 basis-full flex-wrap gap-x-5 text-sm">
            {shown.map((column) => (
              <span key={column.key} className="flex min-w-0 items-baseline gap-1.5">
                <span className="field-label">{column.head}</span>
                {column.show?.(line, index)}
              </span>
            ))}
          </div>
        )}
        {rest.map(
          (column) =>
            !column.show && (
              <div
                key={column.key}
                data-cell={column.key}
                // Closer together than in a table, whose columns also have room for their sums.
                style={{ flexBasis: 0.8 * (column.width ?? usualWidth) }}
                className="min-w-0 grow"
              >
                <span aria-hidden className="field-label block truncate pb-0.5">
                  {column.head}
                </span>
                <Cell {...{ column, line, index, calls, decimals }} />
              </div>
            ),
        )}
        {under && <div className="basis-full text-secondary text-xs">{under}</div>}
      </li>
    )
  }
  return (
    <tr
      data-line={line.key}
      className={classNames(
        track,
        'items-start border-border border-b py-1 [contain-intrinsic-block-size:auto_49px] [content-visibility:auto] focus-within:bg-accent-light/30',
      )}
    >
      {numbered && <td className="num px-2 pt-2.5 text-center text-hint text-xs">{index + 1}</td>}
      {columns.map((column) => (
        <td
          key={column.key}
          data-cell={column.key}
          className={classNames(
            'min-w-0 px-1',
            column.show && 'px-2 pt-2.5 text-sm',
            isFigure(column) && 'text-right',
          )}
        >
          <Cell {...{ column, line, index, calls, decimals }} />
        </td>
      ))}
      {remove && <td className="flex h-10 items-center justify-center">{remove}</td>}
      {under && <td className="col-span-full px-2 pt-0.5 pb-1 text-secondary text-xs">{under}</td>}
    </tr>
  )
}) as <Line extends object>(props: LineRowProps<Line>) => ReactNode

interface CellProps<Line extends object>
  extends Pick<LineRowProps<Line>, 'line' | 'index' | 'calls' | 'decimals'> {
  column: LineColumn<Line>
}

function Cell<Line extends object>({ column, line, index, calls, decimals }: CellProps<Line>) {
  const id = useId()
  const { field, kind = 'text', show, edit, options } = column
  if (show) return show(line, index)
  const name = column.label ?? column.head
  // Put together with its number first, it would be a text that no dictionary has.
  const label = `${getLanguage() === 'en' ? translateUiText(name) : name} ${index + 1}`
  const error = column.error?.(line, index) || undefined
  const change = (patch: Partial<Line>) => calls.change(line.key, patch)
  const wiring = {
    'aria-label': label,
    'aria-invalid': error ? true : undefined,
    'aria-describedby': error ? id : undefined,
    disabled: column.disabled?.(line),
  }
  let control: ReactNode = null
  if (edit)
    control = (
      <span data-cell-id={id}>{edit(line, { label, error, change, next: () => calls.next(id) })}</span>
    )
  else if (field) {
    const value = line[field as keyof Line] as string
    const write = (text: string) => change({ [field]: text } as Partial<Line>)
    const common = { ...wiring, placeholder: column.placeholder?.(line), enterKeyHint: 'next' as const }
    if (options) {
      control = (
        <select
          {...wiring}
          value={value}
          onChange={(event) => write(event.target.value)}
          className={cellField}
        >
          {options(line).map((option) => (
            // All but the empty choice are what people typed, as cost centers.
            <option
              key={option.value}
              value={option.value}
              disabled={option.disabled}
              translate={option.value ? 'no' : undefined}
            >
              {option.label}
            </option>
          ))}
        </select>
      )
    } else if (kind === 'amount' || kind === 'quantity') {
      control = (
        <FigureCell
          {...common}
          value={value}
          kind={kind}
          decimals={kind === 'amount' ? decimals : 0}
          onChange={(event) => write(event.target.value)}
          className={classNames(cellField, 'text-right')}
        />
      )
    } else {
      control = (
        <input
          {...common}
          autoComplete="off"
          // An empty field would read left to right, and its placeholder with it.
          dir={kind === 'code' ? 'ltr' : value ? 'auto' : undefined}
          value={value}
          onChange={(event) => write(event.target.value)}
          className={classNames(cellField, kind === 'code' && 'text-left rtl:text-right')}
        />
      )
    }
  }
  return (
    <>
      {control}
      {error && !edit && <CellError id={id}>{error}</CellError>}
    </>
  )
}

/** Says under the cell what can't be read, as long as the column has nothing to say of it. */
function FigureCell(props: FigureInputProps) {
  const id = useId()
  const { error, wiring } = useFigureFault(props)
  const isOwn = error !== undefined && !props['aria-invalid']
  return (
    <>
      <FigureBox {...props} {...wiring} {...(isOwn && { 'aria-invalid': true, 'aria-describedby': id })} />
      {isOwn && <CellError id={id}>{error}</CellError>}
    </>
  )
}

const CellError = ({ id, children }: { id: string; children: string }) => (
  <span id={id} role="alert" className="block px-1 font-semibold text-2xs text-danger">
    {children}
  </span>
)

const track = 'grid [grid-template-columns:var(--line-columns)]'
const cellField = 'field px-2 text-sm'
/** Hundreds of full frames would drown the figures; the cell that is written in, and a wrong one, keep theirs. */
const quietFields = '[&_.field:not([aria-invalid=true],:focus,:hover)]:border-border'

const isFigure = ({ kind }: Pick<LineColumn<never>, 'kind'>) => kind === 'amount' || kind === 'quantity'

const usualWidth = 96
const numberWidth = 36
const removeWidth = 44

type Width = Pick<LineColumn<never>, 'width' | 'grow'>

function gridTracks(columns: readonly Width[], numbered = false, removable = false): string {
  const tracks = columns.map(({ width = usualWidth, grow = 1 }) =>
    grow ? `minmax(${width}px, ${grow}fr)` : `${width}px`,
  )
  return [numbered && `${numberWidth}px`, ...tracks, removable && `${removeWidth}px`]
    .filter(Boolean)
    .join(' ')
}

function leastWidth(columns: readonly Width[], numbered = false, removable = false): number {
  const sum = columns.reduce((total, { width = usualWidth }) => total + width, 0)
  return sum + (numbered ? numberWidth : 0) + (removable ? removeWidth : 0)
}

const focusedColumn = () => document.activeElement?.closest<HTMLElement>('[data-cell]')?.dataset.cell
