/*
 * Draws one row with an icon, texts and a switch for something that can be turned on or off. The
 * row holds no state: a click reports the opposite of `on`, and the picture changes when the
 * parent passes the new value. While `busy` is set, the switch shows a spinner and takes no
 * further clicks, which keeps a second change from starting before the first has ended.
 */
import type { ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { Spinner } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Badge, type BadgeProps } from '#src/ui/notice.tsx'

export interface FeatureToggleRowProps {
  icon: IconName
  label: string
  hint: string
  /**
   * The state as the parent knows it. With `on` true a click calls `onToggle(false)`, and the row
   * still looks switched on until this changes.
   */
  on: boolean
  /**
   * Blocks the switch like `busy` does, but without the spinner and with the normal label.
   */
  disabled?: boolean
  busy?: boolean
  /**
   * Anything falsy leaves the badge out, so a caller may pass the result of a condition.
   */
  badge?: ReactNode
  badgeTone?: BadgeProps['tone']
  /** Called with the new state. */
  onToggle: (on: boolean) => void
}

/** A feature or page that is switched on the server at once: the row waits for its answer. */
export function FeatureToggleRow({
  icon,
  label,
  hint,
  on,
  disabled = false,
  busy = false,
  badge,
  badgeTone = 'primary',
  onToggle,
}: FeatureToggleRowProps) {
  // The switch takes its accessible name from `label`, because its visible text tells the state
  // and not which feature it belongs to. `aria-busy` is left off the element entirely when the row
  // is not busy.
  return (
    <div
      className={classNames(
        'flex min-w-0 items-center gap-3 rounded-lg border px-3 py-2.5',
        on ? 'border-accent-ink/40 bg-accent-light/50' : 'border-border bg-surface',
      )}
    >
      <span
        className={classNames(
          'flex size-9 shrink-0 items-center justify-center rounded-md',
          on ? 'bg-surface text-primary' : 'bg-surface-variant text-secondary',
        )}
      >
        <Icon name={icon} size={18} />
      </span>
      <div className="min-w-0 flex-1">
        <p className="font-bold text-sm">
          {label} {badge && <Badge tone={badgeTone}>{badge}</Badge>}
        </p>
        <p className="text-secondary text-xs">{hint}</p>
      </div>
      <button
        type="button"
        role="switch"
        aria-checked={on}
        aria-label={label}
        aria-busy={busy || undefined}
        disabled={disabled || busy}
        onClick={() => onToggle(!on)}
        className={classNames(
          'btn btn-sm touch-target shrink-0 sm:min-w-22 rounded-full',
          on ? 'btn-primary' : 'btn-outline',
        )}
      >
        {busy ? <Spinner /> : <Icon name={on ? 'check_circle' : 'add_circle_outline'} size={16} />}
        <span className="btn-label max-sm:sr-only">{busy ? '...' : on ? 'مفعّل' : 'تفعيل'}</span>
      </button>
    </div>
  )
}
