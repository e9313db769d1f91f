/*
 * Draws the small parts from which employee screens are put together: a tile and a badge coloured
 * by role, a round tile with an initial, and a labelled figure for a definition list. Tile and
 * badge take their tone from one lookup, so a role changes colour in a single place. None of them
 * holds state or loads anything; what they show follows from their props alone.
 */
import type { ReactNode } from 'react'
import { roleLabel } from '#src/access/roles.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { inkOfFigure, type Tone, toneMark, toneTint } from '#src/ui/tones.ts'

const roleTone = {
  admin: 'danger',
  manager: 'primary',
  warehouse: 'warning',
  cashier: 'success',
} as const

/**
 * Own keys only, so a role string such as `toString` can't match something the object inherits. A
 * role outside the four keys gets `muted`.
 */
const toneOf = (role: string) =>
  Object.hasOwn(roleTone, role) ? roleTone[role as keyof typeof roleTone] : 'muted'

export function EmployeeMark({ role }: { role: string }) {
  const tone = toneOf(role)
  return (
    <span
      className={classNames(
        'flex size-10 shrink-0 items-center justify-center rounded-lg',
        toneTint[tone],
        toneMark[tone],
      )}
    >
      <Icon name="user" />
    </span>
  )
}

export function RoleBadge({ role }: { role: string }) {
  const tone = toneOf(role)
  // The badge shows `warning` and `muted` as neutral, so `warehouse` has a coloured tile beside a
  // plain badge, while `cashier` is `success` in both.
  return <Badge tone={tone === 'warning' || tone === 'muted' ? 'neutral' : tone}>{roleLabel(role)}</Badge>
}

/** The first letter of somebody's name, where there are many of them. */
export const Initial = ({ name }: { name: string }) => (
  <span
    aria-hidden
    translate="no"
    className="flex size-10 shrink-0 items-center justify-center rounded-full bg-accent-light font-bold text-primary-ink"
  >
    {[...name.trim()][0] ?? '؟'}
  </span>
)

/**
 * The cell is a `dt` with its `dd`, so it belongs inside a `dl`.
 */
interface FigureCellProps {
  label: ReactNode
  /** In words, before the figure: how many there were. */
  count?: ReactNode
  /**
   * Already formatted. Only `undefined` leaves the figure out; a zero written as text is still
   * drawn.
   */
  value?: string
  /** In words, after the figure. */
  note?: ReactNode
  /**
   * Has an effect only together with `value`, as the ink is worked out from both.
   */
  tone?: Tone
  bold?: boolean
}

/** One of several figures in the card of an employee: its label stands above it. */
export const FigureCell = ({ label, count, value, note, tone, bold = false }: FigureCellProps) => (
  <div className="min-w-0">
    <dt className="truncate text-2xs text-secondary">{label}</dt>
    <dd className="flex flex-wrap items-baseline gap-x-2 text-sm">
      {count !== undefined && <b>{count}</b>}
      {value !== undefined && (
        <span
          className={classNames(
            'num',
            bold ? 'font-extrabold' : 'font-semibold',
            tone && inkOfFigure(tone, value),
          )}
        >
          {value}
        </span>
      )}
      {note && <span className="text-secondary text-xs">{note}</span>}
    </dd>
  </div>
)
