import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { SectionCard, type SectionCardProps } from '#src/ui/card.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { useAddonRuntime } from './addon-runtime.ts'

interface AddonPanelProps extends Required<Pick<SectionCardProps, 'icon' | 'title' | 'tone'>> {
  /** The add-on's key. */
  addon: string
  /** What its state is called while all is well. */
  ready: string
  /** The add-on's page, for whoever may open it. */
  page: { path: string; label: string }
  children: ReactNode
}

/** What the settings page says of an add-on: what it is for, how it is doing, and where it is. */
export function AddonPanel({ addon, ready, page, children, icon, ...card }: AddonPanelProps) {
  const { status, error } = useAddonRuntime(addon)
  const isAllowed = useCanAccess(page.path).allowed
  return (
    <SectionCard {...card} icon={icon} id={`addon-${addon}`}>
      <p className="text-sm">{children}</p>
      <div className="flex flex-wrap items-center justify-between gap-3">
        <p role="status" className="text-secondary text-sm">
          الحالة: <span className="font-bold">{status === 'error' ? `خطأ: ${error}` : ready}</span>
        </p>
        {isAllowed && (
          <Link to={page.path} className="btn btn-outline btn-sm touch-target">
            <Icon name={icon} size={16} />
            <span>{page.label}</span>
          </Link>
        )}
      </div>
    </SectionCard>
  )
}
