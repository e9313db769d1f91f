import { type ReactNode, useState } from 'react'
import { Icon, type IconProps } from './icon.tsx'

export interface FoldingSectionProps {
  title: ReactNode
  /** What is inside, for those who haven't opened it. */
  hint?: ReactNode
  icon?: IconProps['name']
  /** Open from the beginning: something inside has a value. */
  startOpen?: boolean
  children?: ReactNode
}

/** Fields that few people need. What is typed inside stays while it is closed, and the page's search finds it. */
export function FoldingSection({ title, hint, icon, startOpen = false, children }: FoldingSectionProps) {
  const [open, setOpen] = useState(startOpen)
  return (
    <details
      open={open}
      onToggle={(event) => setOpen(event.currentTarget.open)}
      className="group/fold rounded-xl border border-border bg-surface"
    >
      <summary className="flex min-h-12 list-none items-center gap-3 rounded-xl px-4 py-2 hover:bg-surface-variant/60 [&::-webkit-details-marker]:hidden">
        {icon && <Icon name={icon} className="text-primary" />}
        <span className="min-w-0 flex-1">
          <span className="block font-bold text-sm">{title}</span>
          {hint && <span className="block truncate text-secondary text-xs">{hint}</span>}
        </span>
        <Icon name="expand_more" className="text-secondary transition-transform group-open/fold:rotate-180" />
      </summary>
      <div className="flex flex-col gap-4 border-border border-t p-4">{children}</div>
    </details>
  )
}
