/*
 * Lays out a dialog's heading as one row, an icon followed by the given content, in the danger
 * colour when `danger` is set.
 */
import type { ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'

export function DialogTitle({
  icon,
  danger,
  children,
}: {
  icon: IconName
  danger?: boolean
  children: ReactNode
}) {
  return (
    <span className={classNames('flex items-center gap-2', danger && 'text-danger')}>
      <Icon name={icon} />
      {children}
    </span>
  )
}
