import type { ReactNode } from 'react'

export interface RowCardProps {
  title: ReactNode
  /** Small texts in one line. */
  notes?: ReactNode
  /** The figure or state that the row is about. */
  end?: ReactNode
  actions?: ReactNode
}

/** A row of a list on a phone. */
export const RowCard = ({ title, notes, end, actions }: RowCardProps) => (
  <div className="flex items-center gap-3">
    <div className="min-w-0 flex-1">
      <div className="name-lines flex min-w-0 font-semibold">{title}</div>
      <div className="flex flex-wrap items-center gap-x-2 text-secondary text-xs">{notes}</div>
    </div>
    {end && <div className="shrink-0">{end}</div>}
    {actions}
  </div>
)
