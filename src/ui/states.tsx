/*
 * Three blocks for a screen that has no content to show: nothing there, a failure, or still
 * loading. They hold no state and draw only from their props, and an optional part that is left
 * out leaves no empty element behind.
 */
import type { ReactElement, ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { Button, Spinner } from './button.tsx'
import { Icon } from './icon.tsx'
import { Notice } from './notice.tsx'

export interface EmptyStateProps {
  /** An element, or an icon name for the usual size. */
  icon?: IconName | ReactElement
  title: ReactNode
  hint?: ReactNode
  action?: ReactNode
}

export function EmptyState({ icon, title, hint, action }: EmptyStateProps) {
  // A string is taken for an icon name and drawn at 40 px; an element is drawn as it is and brings
  // its own size.
  return (
    <div className="flex flex-col items-center gap-1 px-4 py-12 text-center">
      {icon && (
        <span className="mb-2 text-border-strong/70">
          {typeof icon === 'string' ? <Icon name={icon} size={40} /> : icon}
        </span>
      )}
      <p className="font-semibold text-hint text-sm">{title}</p>
      {hint && <p className="max-w-sm text-hint text-xs">{hint}</p>}
      {action && <div className="mt-3">{action}</div>}
    </div>
  )
}

export interface ErrorStateProps {
  error: unknown
  onRetry?: () => void
}

export function ErrorState({ error, onRetry }: ErrorStateProps) {
  // Anything thrown that is no `Error`, such as a plain string, gets the general sentence.
  // `onRetry` is called without the click event, so a function with optional parameters doesn't
  // take the event for one.
  return (
    <div className="flex flex-col items-center gap-3 px-4 py-8">
      <Notice kind="danger">{error instanceof Error ? error.message : 'حدث خطأ غير متوقع'}</Notice>
      {onRetry && (
        <Button size="sm" icon="refresh" onClick={() => onRetry()}>
          إعادة المحاولة
        </Button>
      )}
    </div>
  )
}

export function LoadingBlock({ label = 'جارٍ التحميل…' }: { label?: string }) {
  return (
    <div className="flex items-center justify-center gap-2 py-12 text-secondary text-sm">
      <Spinner /> {label}
    </div>
  )
}
