import { type KeyboardEvent, type ReactNode, useState } from 'react'
import { getLanguage } from '#src/core/language/language.ts'
import { type ChartScale, chartScale } from './chart-scale.ts'
import { classNames } from './class-names.ts'

/** Drawn with the page's own boxes, so that Arabic joins and wraps, the direction turns by itself, and paper shows it all. */

export interface ChartRow {
  key: string
  /** What people typed goes in a `Name`. */
  label: ReactNode
  value: number
  /** Further words beside the value, where a pointer rests on it. */
  note?: ReactNode
}

export interface ChartProps {
  /** What is shown: "مبيعات آخر 7 أيام". */
  label: string
  /** In the order of the page's direction: the first stands on the right in Arabic. */
  rows: readonly ChartRow[]
  /** Writes a value: `money.format`. */
  format: (value: number) => string
  /** In px. */
  height?: number
  /** The key of a row that stands out, as the peak hour. */
  highlight?: string
}

/** One column a row. Values below 0 hang under the line. */
export function BarChart(props: ChartProps) {
  const { rows, highlight } = props
  const scale = chartScale(rows.map((row) => row.value))
  const heightOf = (value: number) => (Math.abs(value) / (scale.high - scale.low)) * 100
  return (
    <ChartFrame {...props} scale={scale}>
      {(pointed) =>
        rows.map((row, index) => (
          <span key={row.key} className="relative h-full flex-1">
            <span
              className={classNames(
                'absolute inset-x-[14%] mx-auto max-w-10 transition-opacity',
                row.value < 0 ? 'rounded-b-sm' : 'rounded-t-sm',
                row.value === 0
                  ? 'bg-border-strong/50'
                  : row.value < 0
                    ? 'bg-danger'
                    : row.key === highlight
                      ? 'bg-chart-3'
                      : 'bg-chart-2',
                pointed !== null && pointed !== index && 'opacity-45',
              )}
              style={{
                height: `max(2px, ${heightOf(row.value)}%)`,
                bottom: `${heightOf(scale.low) - (row.value < 0 ? heightOf(row.value) : 0)}%`,
              }}
            />
          </span>
        ))
      }
    </ChartFrame>
  )
}

interface ChartFrameProps extends ChartProps {
  scale: ChartScale
  children: (pointed: number | null) => ReactNode
}

/** Axis, labels and the value under the pointer. */
function ChartFrame({ label, rows, format, height = 200, scale, children }: ChartFrameProps) {
  const [pointed, setPointed] = useState<number | null>(null)
  const row = pointed === null ? undefined : rows[pointed]
  const place = (tick: number) => `${((tick - scale.low) / (scale.high - scale.low)) * 100}%`
  // More labels than these run into one another on a phone.
  const every = Math.ceil(rows.length / 8)

  function walk(event: KeyboardEvent<HTMLElement>): void {
    const onwards = getComputedStyle(event.currentTarget).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight'
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return
    event.preventDefault()
    const next = pointed === null ? 0 : pointed + (event.key === onwards ? 1 : -1)
    setPointed(Math.min(rows.length - 1, Math.max(0, next)))
  }

  return (
    <figure
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrows show the values that a pointer shows
      tabIndex={0}
      onKeyDown={walk}
      onBlur={() => setPointed(null)}
      className="min-w-0 break-inside-avoid rounded-lg [print-color-adjust:exact]"
    >
      <ChartTable label={label} rows={rows} format={format} />
      <div aria-hidden className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-2 pt-6">
        <div className="relative min-w-6" style={{ height }}>
          {/* The widest tick gives the column its width; the others lie over it. */}
          <span className="invisible whitespace-nowrap text-2xs">{longest(scale.ticks.map(short))}</span>
          {scale.ticks.map((tick) => (
            <span
              key={tick}
              style={{ bottom: place(tick) }}
              dir="auto"
              className="absolute end-0 translate-y-1/2 whitespace-nowrap text-2xs text-hint leading-none"
            >
              {short(tick)}
            </span>
          ))}
        </div>
        <div className="relative" style={{ height }}>
          {scale.ticks.map((tick) => (
            <span
              key={tick}
              style={{ bottom: place(tick) }}
              className={classNames(
                'absolute inset-x-0 border-t',
                tick === 0 ? 'border-border-strong/60' : 'border-border border-dashed',
              )}
            />
          ))}
          <div className="absolute inset-0 flex">{children(pointed)}</div>
          <div className="absolute inset-0 flex" onPointerLeave={() => setPointed(null)}>
            {rows.map(({ key }, index) => (
              <span
                key={key}
                onPointerEnter={() => setPointed(index)}
                onPointerDown={() => setPointed(index)}
                className="flex-1"
              />
            ))}
          </div>
          {row && pointed !== null && (
            <p
              style={{ insetInlineStart: `${((pointed + 0.5) / rows.length) * 100}%` }}
              className={classNames(
                'pointer-events-none absolute bottom-full z-1 mb-1 whitespace-nowrap rounded-md bg-primary-dark px-2 py-0.5 text-2xs text-white shadow-md',
                // Kept inside the card at both ends.
                pointed < rows.length / 3
                  ? 'ltr:-translate-x-4 rtl:translate-x-4'
                  : pointed >= (rows.length * 2) / 3
                    ? 'ltr:-translate-x-[calc(100%-1rem)] rtl:translate-x-[calc(100%-1rem)]'
                    : 'ltr:-translate-x-1/2 rtl:translate-x-1/2',
              )}
            >
              {row.label} · <b className="num">{format(row.value)}</b>
              {row.note && <> · {row.note}</>}
            </p>
          )}
        </div>
        <div className="col-start-2 flex pt-1.5">
          {rows.map((one, index) => (
            <span
              key={one.key}
              className={classNames(
                'flex min-w-0 flex-1 justify-center text-2xs',
                pointed === index ? 'text-ink' : 'text-secondary',
              )}
            >
              {index % every === 0 && (
                <span className={every === 1 ? 'truncate px-0.5' : 'whitespace-nowrap'}>{one.label}</span>
              )}
            </span>
          ))}
        </div>
      </div>
    </figure>
  )
}

/** What a screen reader gets in place of the drawing. */
function ChartTable({ label, rows, format }: Pick<ChartProps, 'label' | 'rows' | 'format'>) {
  return (
    <table className="sr-only">
      <caption>{label}</caption>
      <tbody>
        {rows.map((row) => (
          <tr key={row.key}>
            <th scope="row">{row.label}</th>
            <td>{format(row.value)}</td>
            {row.note && <td>{row.note}</td>}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

const shortFormats = {
  ar: new Intl.NumberFormat('ar-u-nu-latn', { notation: 'compact', maximumFractionDigits: 1 }),
  en: new Intl.NumberFormat('en', { notation: 'compact', maximumFractionDigits: 1 }),
}

/** `20,000`, `1.2 مليون` */
const short = (value: number) =>
  Math.abs(value) < 100_000 ? value.toLocaleString('en') : shortFormats[getLanguage()].format(value)

const longest = (texts: readonly string[]) =>
  texts.reduce((most, text) => (text.length > most.length ? text : most), '')

const seriesColour = (index: number) => `var(--color-chart-${(index % 10) + 1})`

export interface ShareProps extends Pick<ChartProps, 'label' | 'rows' | 'format'> {
  /** Decimals of the percentages. */
  decimals?: number
}

const shareText = (value: number, whole: number, decimals = 0) =>
  `${(whole > 0 ? (value / whole) * 100 : 0).toFixed(decimals)}%`

const sumOf = (rows: readonly ChartRow[]) => rows.reduce((sum, row) => sum + Math.max(0, row.value), 0)

/** Parts of a whole as a ring with its list: up to six or so, the largest first. */
export function DonutChart({ label, rows, format, decimals }: ShareProps) {
  const whole = sumOf(rows)
  let before = 0
  return (
    <figure
      aria-label={label}
      className="flex min-w-0 break-inside-avoid flex-wrap items-center justify-center gap-x-6 gap-y-4 [print-color-adjust:exact]"
    >
      <div aria-hidden className="relative size-40 shrink-0">
        <svg viewBox="0 0 100 100" className="size-full -rotate-90 rtl:-scale-y-100">
          <title>{label}</title>
          <circle cx="50" cy="50" r="41" fill="none" stroke="var(--color-surface-variant)" strokeWidth="15" />
          {rows.map((row, index) => {
            const part = whole > 0 ? (Math.max(0, row.value) / whole) * 100 : 0
            const start = before
            before += part
            // A hair of the ground shows between neighbours, so that they are told apart on paper too.
            const drawn = part >= 100 ? 100 : Math.max(0, part - 0.8)
            return (
              <circle
                key={row.key}
                cx="50"
                cy="50"
                r="41"
                fill="none"
                pathLength="100"
                stroke={seriesColour(index)}
                strokeWidth="15"
                strokeDasharray={`${drawn} ${100 - drawn}`}
                strokeDashoffset={-start}
              />
            )
          })}
        </svg>
        <span className="absolute inset-6 flex flex-col items-center justify-center text-center">
          <span className="text-2xs text-secondary">الإجمالي</span>
          {/* Of all rows: one below 0, as what was voided of an earlier period, has no part of the ring. */}
          <b className="num max-w-full text-sm">{format(rows.reduce((sum, row) => sum + row.value, 0))}</b>
        </span>
      </div>
      <Parts {...{ rows, format, decimals }} className="min-w-60 flex-1" />
    </figure>
  )
}

/** The list that belongs to a ring or a divided bar. */
function Parts({
  rows,
  format,
  decimals,
  className,
}: Pick<ShareProps, 'rows' | 'format' | 'decimals'> & { className: string }) {
  const whole = sumOf(rows)
  return (
    <ul className={className}>
      {rows.map((row, index) => (
        <li key={row.key} className="flex items-center gap-2 py-1 text-sm">
          <span
            aria-hidden
            className="size-2.5 shrink-0 rounded-full"
            style={{ background: seriesColour(index) }}
          />
          <span className="min-w-0 flex-1 truncate">{row.label}</span>
          <span className="num text-secondary text-xs">{shareText(row.value, whole, decimals)}</span>
          <span className="num min-w-20 text-end font-semibold">{format(row.value)}</span>
        </li>
      ))}
    </ul>
  )
}

/** A whole of two or three parts as one bar: wholesale and retail. */
export function ShareBar({ label, rows, format, decimals }: ShareProps) {
  return (
    <figure aria-label={label} className="min-w-0 break-inside-avoid [print-color-adjust:exact]">
      <div aria-hidden className="flex h-3 gap-0.5 overflow-hidden rounded-full bg-surface-variant">
        {rows.map((row, index) => (
          <span key={row.key} style={{ flexGrow: Math.max(0, row.value), background: seriesColour(index) }} />
        ))}
      </div>
      <Parts {...{ rows, format, decimals }} className="pt-2" />
    </figure>
  )
}

export interface ShareListProps extends Pick<ChartProps, 'label' | 'rows' | 'format'> {
  /** Measured against the largest row, as best sellers are, in place of the sum. */
  against?: 'sum' | 'largest'
}

/** One bar under each row: ways of paying, best sellers. */
export function ShareList({ label, rows, format, against = 'sum' }: ShareListProps) {
  const whole = against === 'sum' ? sumOf(rows) : Math.max(0, ...rows.map((row) => row.value))
  return (
    <ul aria-label={label} className="flex min-w-0 flex-col gap-2.5">
      {rows.map((row) => (
        <li key={row.key} className="break-inside-avoid">
          <span className="flex items-baseline gap-2 pb-1 text-sm">
            <span className="min-w-0 flex-1 truncate">{row.label}</span>
            {row.note && <span className="text-secondary text-xs">{row.note}</span>}
            <b className="num">{format(row.value)}</b>
            {against === 'sum' && (
              <span className="num min-w-9 text-end text-secondary text-xs">
                {shareText(row.value, whole)}
              </span>
            )}
          </span>
          <ProgressBar value={whole > 0 ? row.value / whole : 0} />
        </li>
      ))}
    </ul>
  )
}

export type ProgressTone = 'primary' | 'success' | 'warning' | 'danger' | 'violet' | 'muted'

const progressFill: Record<ProgressTone, string> = {
  primary: 'bg-chart-2',
  success: 'bg-success',
  warning: 'bg-warning',
  danger: 'bg-danger',
  violet: 'bg-primary-light',
  muted: 'bg-border-strong',
}

export interface ProgressBarProps {
  /** From 0 to 1. */
  value: number
  tone?: ProgressTone
  /** In px. */
  height?: number
}

/** How much of a whole; the figure itself stands beside it. */
export function ProgressBar({ value, tone = 'primary', height = 5 }: ProgressBarProps) {
  const share = Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0
  return (
    <span
      aria-hidden
      style={{ height }}
      className="block overflow-hidden rounded-full bg-surface-variant [print-color-adjust:exact]"
    >
      <span
        className={classNames('block h-full rounded-full', progressFill[tone])}
        style={{ width: `${share * 100}%` }}
      />
    </span>
  )
}
