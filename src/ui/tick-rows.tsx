/*
 * Draws rows to tick or to choose from, as native inputs inside labels. The ticks live with the
 * caller: they come in as `checked` or `value`, go out through `onChange`, and show once the
 * caller renders with the new value. A list with columns watches the room in its box and stands as
 * a grid or, where that is too narrow, lets the values of a row wrap. Its head box and its rows
 * change the set through one function, and the arrow keys move the focus between boxes that aren't
 * disabled.
 */
import { type KeyboardEvent, type ReactNode, useId, useRef } from 'react'
import { classNames } from './class-names.ts'
import { Icon, type IconProps } from './icon.tsx'
import { useTooNarrow } from './use-too-narrow.ts'

interface RowTextProps {
  label: ReactNode
  hint?: ReactNode
  icon?: IconProps['name']
}

const RowText = ({ label, hint, icon }: RowTextProps) => (
  <>
    {icon && <Icon name={icon} size={20} className="text-primary" />}
    <span className="min-w-0 flex-1">
      <span className="block font-semibold text-sm">{label}</span>
      {hint && <span className="block text-secondary text-xs">{hint}</span>}
    </span>
  </>
)

const mark = 'size-5 shrink-0 cursor-[inherit] accent-primary'
const rowLook = 'flex min-h-10 items-center gap-3'
/**
 * Looks only: what stops a press is `disabled` on the input, so both must get the same condition.
 */
const reach = (disabled?: boolean) => (disabled ? 'cursor-not-allowed opacity-60' : 'cursor-pointer')

export interface CheckRowProps extends RowTextProps {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
}

/** A tick that is saved with its form; what works at once is a `ToggleSwitch`. The whole row can be pressed. */
export function CheckRow({ checked, onChange, disabled, ...text }: CheckRowProps) {
  return (
    <label className={classNames(rowLook, reach(disabled))}>
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
        className={mark}
      />
      <RowText {...text} />
    </label>
  )
}

export interface RadioRowsProps<Value extends string> {
  label: string
  value: Value | null
  onChange: (value: Value) => void
  options: readonly (RowTextProps & { value: Value; disabled?: boolean })[]
  /** Places the rows, as `sm:grid-cols-2`. */
  className?: string
}

/** One of several, each with room to say what it means. */
export function RadioRows<Value extends string>({
  label,
  value,
  onChange,
  options,
  className,
}: RadioRowsProps<Value>) {
  // The browser ties radios together by their name: one for each instance keeps two groups on a
  // page from unticking each other.
  const name = useId()
  return (
    <fieldset className="min-w-0">
      <legend className="field-label mb-1">{label}</legend>
      <div className={classNames('grid gap-2', className)}>
        {options.map((option) => (
          <label
            key={option.value}
            className={classNames(
              rowLook,
              reach(option.disabled),
              'rounded-lg border px-3 py-2 transition-colors',
              option.value === value
                ? 'border-accent-ink bg-accent-light/60'
                : 'border-border hover:border-accent-ink',
            )}
          >
            <input
              type="radio"
              name={name}
              checked={option.value === value}
              disabled={option.disabled}
              onChange={() => onChange(option.value)}
              className={mark}
            />
            <RowText label={option.label} hint={option.hint} icon={option.icon} />
          </label>
        ))}
      </div>
    </fieldset>
  )
}

export interface TickColumn<Row> {
  key: string
  head: string
  cell: (row: Row) => ReactNode
  /** Figures stand right in both languages. */
  kind?: 'text' | 'figure'
  /** The least width in px: where the columns don't fit, they stand in a row's own lines. */
  width?: number
}

export interface TickListProps<Row> {
  /** What is chosen from, for screen readers and above the list. */
  label: string
  rows: readonly Row[]
  /**
   * Must differ from row to row and stay with its row: it is the React key and what `value` holds.
   */
  rowKey: (row: Row) => string
  /** The keys of the ticked rows. */
  value: ReadonlySet<string>
  onChange: (value: ReadonlySet<string>) => void
  /** What a row says in one piece; with `columns`, what stands in them counts. */
  children?: (row: Row) => ReactNode
  /** Side by side under their heads, as the number, the day and the rest of a bill. Keep the list outside. */
  columns?: readonly TickColumn<Row>[]
  /** Rows that can't be changed: a batch that has expired. */
  locked?: (row: Row) => boolean
  empty?: ReactNode
}

/** Many to choose from, several at once: rights, products to print, bills to pay. The arrows walk, the space bar ticks. */
export function TickList<Row>({
  label,
  rows,
  rowKey,
  value,
  onChange,
  children,
  columns,
  locked,
  empty = 'لا توجد بيانات',
}: TickListProps<Row>) {
  const boxRef = useRef<HTMLFieldSetElement>(null)
  const widths = (columns ?? []).map(({ width = usualWidth }) => width)
  // Each column counts its width and 12 px more, on top of 56 px for the row itself: three columns
  // without a `width` need 56 + 3 × 108 = 380 px.
  const stacked = useTooNarrow(
    boxRef,
    widths.reduce((sum, width) => sum + width + 12, 56),
  )
  const inColumns = columns && !stacked
  // A width is both the least size and the share of the room: a column of 192 stays twice as wide
  // as one of 96. The heads and each row are grids of their own, and line up because they get the
  // same tracks.
  const tracks = { gridTemplateColumns: widths.map((width) => `minmax(${width}px, ${width}fr)`).join(' ') }
  // Locked rows are left out, so ticking or clearing all at once leaves them as they are.
  const free = rows.filter((row) => !locked?.(row)).map(rowKey)
  // Decides the head box. Of five rows, one locked and ticked and two others ticked, this is 2 of
  // 4 free ones: the box is half ticked, and a press ticks all four. The count beside it reads 3 /
  // 5, as `shown` takes in locked rows.
  const ticked = free.filter((key) => value.has(key)).length
  const shown = rows.filter((row) => value.has(rowKey(row))).length

  // Works on a copy: the given set belongs to the caller, and React sees a change only in a new
  // one. Keys that no row shows stay in it, and many keys still make one `onChange`.
  function tick(keys: readonly string[], on: boolean): void {
    const next = new Set(value)
    for (const key of keys) on ? next.add(key) : next.delete(key)
    onChange(next)
  }

  // `overflow-clip` cuts the corners without making a scroll container, so the sticky head holds
  // to whatever scrolls outside.
  return (
    <fieldset ref={boxRef} onKeyDown={walk} className="min-w-0 overflow-clip rounded-lg border border-border">
      <legend className="sr-only">{label}</legend>
      <label
        className={classNames(rowLook, reach(free.length === 0), 'sticky top-0 z-1 bg-surface-variant px-3')}
      >
        <input
          type="checkbox"
          aria-label="تحديد الكل"
          ref={(box) => {
            // HTML has no attribute for the half-ticked state, so it is set on the element. The
            // function is a new one when the counts change, so React calls it again and the mark
            // keeps up.
            if (box) box.indeterminate = ticked > 0 && ticked < free.length
          }}
          checked={free.length > 0 && ticked === free.length}
          disabled={free.length === 0}
          onChange={() => tick(free, ticked < free.length)}
          className={mark}
        />
        <span className="min-w-0 flex-1 truncate font-bold text-secondary text-xs">{label}</span>
        <span className="num text-secondary text-xs">
          {shown} / {rows.length}
        </span>
      </label>
      {inColumns && rows.length > 0 && (
        <div className="flex gap-3 border-border border-t px-3 py-1.5 font-bold text-2xs text-secondary">
          <span className="size-5 shrink-0" />
          <span aria-hidden className="grid min-w-0 flex-1 gap-x-3" style={tracks}>
            {columns.map(({ key, head, kind }) => (
              <span key={key} className={classNames('truncate', kind === 'figure' && 'text-right')}>
                {head}
              </span>
            ))}
          </span>
        </div>
      )}
      {rows.length === 0 && <p className="px-3 py-6 text-center text-hint text-sm">{empty}</p>}
      {rows.map((row) => {
        const key = rowKey(row)
        const fixed = locked?.(row)
        // The browser skips drawing rows out of view and holds 41 px for one it hasn't measured
        // yet. They remain in the document, so the arrows still find them.
        return (
          <label
            key={key}
            className={classNames(
              rowLook,
              reach(fixed),
              'border-border border-t px-3 py-1.5 text-sm [contain-intrinsic-block-size:auto_41px] [content-visibility:auto]',
              value.has(key) && 'bg-accent-light/50',
            )}
          >
            <input
              type="checkbox"
              checked={value.has(key)}
              disabled={fixed}
              onChange={(event) => tick([key], event.target.checked)}
              className={mark}
            />
            {columns ? (
              <span
                className={classNames(
                  'min-w-0 flex-1 gap-x-3',
                  inColumns ? 'grid items-center' : 'flex flex-wrap items-baseline gap-y-0.5',
                )}
                style={inColumns ? tracks : undefined}
              >
                {columns.map((column, index) => (
                  <TickCell key={column.key} {...{ column, row, inColumns }} isTitle={index === 0} />
                ))}
              </span>
            ) : (
              <span className="min-w-0 flex-1">{children?.(row)}</span>
            )}
          </label>
        )
      })}
    </fieldset>
  )
}

const usualWidth = 96

interface TickCellProps<Row> {
  column: TickColumn<Row>
  row: Row
  inColumns?: boolean
  /**
   * True for the first column, which names the row: it goes without its head, and takes a whole
   * line when the row is stacked.
   */
  isTitle: boolean
}

/** Out of its column a value brings the head along; so it does for those who only hear it. */
function TickCell<Row>({ column: { head, cell, kind }, row, inColumns, isTitle }: TickCellProps<Row>) {
  const isFigure = kind === 'figure'
  return (
    <span
      className={classNames(
        'min-w-0',
        inColumns && isFigure && 'text-right',
        isTitle && 'font-semibold',
        isTitle && !inColumns && 'basis-full',
      )}
    >
      {!isTitle && <span className={inColumns ? 'sr-only' : 'me-1 text-secondary text-xs'}>{head}</span>}
      {isFigure ? <span className="num">{cell(row)}</span> : cell(row)}
    </span>
  )
}

function walk(event: KeyboardEvent<HTMLElement>): void {
  const by = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!by) return
  // Read anew at each press, in document order, so the head box comes first. Disabled boxes can't
  // take the focus and would stop the walk.
  const boxes = [...event.currentTarget.querySelectorAll<HTMLElement>('input:not(:disabled)')]
  // Past either end there is nothing to focus and the focus stays: up from the first box asks for
  // index -1, which is undefined. The default is still prevented there, or the page would scroll.
  const next = boxes[boxes.indexOf(event.target as HTMLElement) + by]
  event.preventDefault()
  next?.focus()
}
