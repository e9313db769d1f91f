import type { ReactNode } from 'react'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'

export function DialogTitle({
  icon,
  danger,
  children,
}: {
  icon: string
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
