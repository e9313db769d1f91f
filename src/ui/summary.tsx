import { type ReactNode, useState } from 'react'
import { getLanguage } from '#src/core/language/language.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { IconButton } from './button.tsx'
import { classNames } from './class-names.ts'
import type { WidgetTone } from './notice.tsx'
import { inkOfFigure } from './tones.ts'

export interface SummaryRowProps {
  label: ReactNode
  value: ReactNode
  bold?: boolean
  /** A part of the row above it. */
  sub?: boolean
  tone?: WidgetTone
  className?: string
}

/** Figures one below the other in rows of their own: their decimals stand under one another, from the right too. */
export const sumFigure = 'num shrink-0 text-right rtl:min-w-26'

/** One line of a sum. */
export function SummaryRow({ label, value, bold, sub, tone, className }: SummaryRowProps) {
  return (
    <div
      className={classNames(
        'flex min-w-0 items-baseline justify-between gap-4 py-0.5',
        sub ? 'ps-4 text-secondary text-xs' : 'text-sm',
        bold && 'font-bold',
        className,
      )}
    >
      {/* The dots of a ي lie below the line: a cut that saves room at the end must leave them. */}
      <span className="-my-1 min-w-0 truncate py-1">{label}</span>
      <span className={classNames(sumFigure, tone && inkOfFigure(tone, value))}>{value}</span>
    </div>
  )
}

/** Two figures in the order of their label: "نقدي / آجل" is read from the right, while figures run from the left. */
export const FigurePair = ({ children }: { children: string }) => (
  <span className="[unicode-bidi:isolate] rtl:[direction:rtl]">{children}</span>
)

export interface DialogSumsProps {
  /** The lines that must never leave the view: the total, the change. */
  total: ReactNode
  /** How the total comes about; folded away where room is short. */
  children?: ReactNode
}

/**
 * The sums of a dialog, between its fields and its buttons, where they stay while the fields scroll. Give it to
 * `footer` of a `Modal` or to `actions` of a `FormDialog`, before the buttons.
 */
export function DialogSums({ total, children }: DialogSumsProps) {
  const { short, phone } = useViewport()
  const [open, setOpen] = useState<boolean | null>(null)
  const shown = open ?? !(short || phone)
  return (
    <>
      {children && shown && (
        <div className="max-h-[30dvh] basis-full gap-x-10 overflow-y-auto border-border border-b pb-1.5 sm:columns-2 *:break-inside-avoid">
          {children}
        </div>
      )}
      <div className="me-auto flex min-w-0 items-center gap-1 max-sm:basis-full">
        <div className="min-w-60 *:text-lg max-sm:flex-1">{total}</div>
        {children && (
          <IconButton
            icon={shown ? 'expand_more' : 'expand_less'}
            title="تفاصيل المجاميع"
            aria-expanded={shown}
            onClick={() => setOpen(!shown)}
          />
        )}
      </div>
    </>
  )
}

export interface CompactTableProps {
  head: readonly ReactNode[]
  rows: readonly (readonly ReactNode[])[]
  /** Totals; they stay in view while the rows scroll. */
  foot?: readonly ReactNode[]
  dense?: boolean
  className?: string
}

/** A few rows to read: no sorting, no choosing. Cells of figures bring their `num`. */
export function CompactTable({ head, rows, foot, dense = false, className }: CompactTableProps) {
  return (
    <div
      // The keyboard must reach what can be scrolled, and pass by what can't.
      ref={(box) => {
        if (box)
          box.tabIndex = box.scrollHeight > box.clientHeight || box.scrollWidth > box.clientWidth ? 0 : -1
      }}
      className={classNames('overflow-auto', className)}
    >
      <table className="w-full border-collapse">
        <thead>
          <tr>
            {head.map((cell, column) => (
              <th key={keyAt(column)} scope="col" className="th sticky top-0">
                {cell}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, index) => (
            <tr key={keyAt(index)}>
              {row.map((cell, column) => (
                <td key={keyAt(column)} className={classNames('td', dense && 'h-8 py-0.5')}>
                  {cell}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
        {foot && (
          <tfoot>
            <tr>
              {foot.map((cell, column) => (
                <td key={keyAt(column)} className="th sticky bottom-0 bg-accent-light text-primary-ink">
                  {cell}
                </td>
              ))}
            </tr>
          </tfoot>
        )}
      </table>
    </div>
  )
}

/** The rows are given as plain lists and drawn anew as a whole: their place is all that tells them apart. */
const keyAt = (place: number) => String(place)

export function SectionTitle({ children, action }: { children: ReactNode; action?: ReactNode }) {
  return (
    <div className="flex min-h-9 items-center justify-between gap-3">
      <h2 className="min-w-0 font-bold text-base text-primary-ink">{children}</h2>
      {action}
    </div>
  )
}

export interface ShownOfTotalProps {
  shown: number
  total: number | null | undefined
  unit?: string
}

/** How many records a list shows of how many. */
export function ShownOfTotal({ shown, total, unit = 'سجل' }: ShownOfTotalProps) {
  return (
    <p className="text-secondary text-xs">
      المعروض <b className="num">{shown}</b> {/* In English this word alone is a "From". */}
      <span translate="no">{getLanguage() === 'en' ? 'of' : 'من'}</span> <b className="num">{total ?? '…'}</b>{' '}
      <span>{unit}</span>
    </p>
  )
}
