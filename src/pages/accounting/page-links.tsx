/*
 * Draws links as small buttons and leaves out those whose route the access check refuses; if none
 * is left, an empty span remains.
 */
import { Link } from 'react-router'
import { useRouteAccess } from '#src/access/use-access.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { Icon } from '#src/ui/icon.tsx'

export interface PageLink {
  /**
   * Serves as the React key too, so two links of one list must not share it.
   */
  to: string
  label: string
  icon: IconName
}

/** Leads to those of the pages that the person may open. */
export function PageLinks({ links }: { links: readonly PageLink[] }) {
  // The hook gives back a checker, which the filter can call for every link without calling a hook
  // in a loop.
  const can = useRouteAccess()
  return (
    <span className="flex flex-wrap gap-2">
      {links
        .filter(({ to }) => can(to).allowed)
        .map(({ to, label, icon }) => (
          <Link key={to} to={to} className="btn btn-outline btn-sm">
            <Icon name={icon} size={16} /> {label}
          </Link>
        ))}
    </span>
  )
}
