import type { ReactNode } from 'react'
import { formatDateTime } from '#src/core/dates.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { useNow } from '#src/core/use-now.ts'
import { classNames } from './class-names.ts'
import { formatAgo } from './format-ago.ts'
import { Icon } from './icon.tsx'

export interface FilterChipProps {
  label: ReactNode
  active: boolean
  onClick: () => void
  icon?: IconName
}

export function FilterChip({ label, active, onClick, icon }: FilterChipProps) {
  return (
    <button
      type="button"
      data-chip
      aria-pressed={active}
      onClick={onClick}
      className={classNames(
        'touch-target inline-flex h-10 shrink-0 items-center gap-1.5 whitespace-nowrap rounded-full border px-3.5 font-semibold text-xs transition-colors sm:h-8 sm:px-3',
        active
          ? 'border-primary bg-primary text-on-primary'
          : 'border-border bg-surface text-secondary hover:border-accent-ink hover:text-primary',
      )}
    >
      {icon && <Icon name={icon} size={13} />}
      {label}
    </button>
  )
}

/** Chips and pills in one line that scrolls sideways when it is too wide. */
export function ScrollRow({ children }: { children: ReactNode }) {
  // The padding keeps focus rings and shadows from being cut off.
  return <div className="scroll-hidden -m-1 flex gap-2 overflow-x-auto p-1">{children}</div>
}

export interface LastUpdatedChipProps {
  /** Milliseconds; 0 or nothing when there is no data yet. */
  at: number | null | undefined
  /** The data can't be renewed now: shown however fresh it is. */
  paused?: boolean
  minAgeMs?: number
  className?: string
}

export function LastUpdatedChip({ at, paused = false, minAgeMs = 120_000, className }: LastUpdatedChipProps) {
  const now = useNow(30_000)
  if (!at || !Number.isFinite(at) || at < 0) return null
  if (!paused && now - at < minAgeMs) return null
  return (
    <span
      data-testid="last-updated"
      data-paused={paused ? 'true' : undefined}
      title={formatDateTime(at)}
      className={classNames('inline-flex items-center gap-1 whitespace-nowrap text-2xs text-hint', className)}
    >
      <Icon name="schedule" size={12} />
      آخر تحديث: {formatAgo(at, now)}
    </span>
  )
}
