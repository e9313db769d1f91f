import type { ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { Icon } from './icon.tsx'
import { Name } from './name.tsx'

export interface RecordTitleProps {
  icon?: IconName
  /** What the dialog does with the record: it stands before the name. */
  what?: ReactNode
  /** As people typed it. */
  name: string
}

/** The title of a dialog about one customer, supplier or product; a long name loses its end. */
export const RecordTitle = ({ icon, what, name }: RecordTitleProps) => (
  <span className="flex min-w-0 items-center gap-2">
    {icon && <Icon name={icon} />}
    {what && <span className="shrink-0">{what}</span>}
    <Name>{name}</Name>
  </span>
)
