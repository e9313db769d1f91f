import type { ComponentProps } from 'react'
import { Link } from 'react-router'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'

/** The one shape of everything that stands in a toolbar; its tone comes from the caller. */
export const toolbarItemClass =
  'touch-target inline-flex h-9 min-w-9 shrink-0 items-center justify-center gap-1.5 whitespace-nowrap rounded-lg px-2 font-semibold text-xs transition-colors disabled:opacity-55'

/** White bars say what shows on them in `--tool-hover`. */
export const toolHoverClass = 'hover:bg-(--tool-hover,var(--color-surface)) hover:text-primary-ink'

export const quietToolClass = `text-secondary ${toolHoverClass}`

interface ToolbarIconButtonProps extends Omit<ComponentProps<'button'>, 'title'> {
  icon: IconName
  /** Tooltip, and the name unless `aria-label` says more. */
  title: string
  size?: number
  /** Makes it a link. */
  to?: string
}

export function ToolbarIconButton({
  icon,
  title,
  size = 20,
  to,
  className,
  children,
  ...rest
}: ToolbarIconButtonProps) {
  const look = classNames(toolbarItemClass, quietToolClass, 'relative', className)
  if (to) {
    return (
      <Link to={to} title={title} aria-label={title} className={look}>
        <Icon name={icon} size={size} />
      </Link>
    )
  }
  return (
    <button type="button" aria-label={title} {...rest} title={title} className={look}>
      <Icon name={icon} size={size} />
      {children}
    </button>
  )
}

/** Between groups of tools. */
export function ToolDivider() {
  return <span aria-hidden className="mx-1 h-5 w-px shrink-0 bg-border-strong/35" />
}

/** Gives the language switch inside the same quiet look as its neighbours. */
export const toolbarLanguageClass =
  '[&_[data-testid=language-switch]]:border-transparent [&_[data-testid=language-switch]]:bg-transparent [&_[data-testid=language-switch]]:text-secondary [&_[data-testid=language-switch]]:shadow-none'
