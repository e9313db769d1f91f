/*
 * Draws one row of a list of sign-in keys: its icon and name, when it began and was last used, and
 * a button that removes it. It asks for no confirmation and keeps no state; the parent does the
 * removing and says when the button is disabled.
 */
import type { ReactNode } from 'react'
import { formatDateTime } from '#src/core/dates.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { IconButton } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'

export interface KeyRowProps {
  icon: IconName
  name: string
  /** What its first moment was: it was added, or switched on. */
  since: string
  /**
   * Handed to formatDateTime even when null, whereas a missing usedAt leaves its whole phrase out.
   */
  at: string | null | undefined
  usedAt: string | null | undefined
  children?: ReactNode
  removeLabel: string
  disabled?: boolean
  onRemove: () => void
}

/** One of the person's ways in: a passkey or an authenticator app. */
export function KeyRow({ icon, name, since, at, usedAt, children, ...removal }: KeyRowProps) {
  // Children land inside the small line of dates, so they should be inline text that brings its
  // own separator.
  return (
    <li className="flex items-center gap-3 py-2">
      <Icon name={icon} className="shrink-0 text-accent-ink" />
      <div className="min-w-0 flex-1">
        <p className="font-bold text-sm">
          <Name>{name}</Name>
        </p>
        <p className="text-secondary text-xs">
          {since} <span className="num">{formatDateTime(at)}</span>
          {usedAt && (
            <>
              {' · آخر استعمال '}
              <span className="num">{formatDateTime(usedAt)}</span>
            </>
          )}
          {children}
        </p>
      </div>
      <IconButton
        icon="trash"
        title={removal.removeLabel}
        tone="danger"
        disabled={removal.disabled}
        onClick={removal.onRemove}
      />
    </li>
  )
}
