/*
 * Renders a supplier's name on one line, after an optional icon and an optional phrase.
 */
import type { IconName } from '#src/core/icon-names.ts'
import type { Supplier } from '#src/domain/purchasing/suppliers.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'

export interface SupplierTitleProps {
  icon?: IconName
  /** What the dialog does for him. */
  what?: string
  /**
   * Only `name` is required, so a partial record will do.
   */
  supplier: Pick<Supplier, 'name'>
}

/**
 * `shrink-0` keeps the phrase at full width when space runs short.
 */
export const SupplierTitle = ({ icon, what, supplier }: SupplierTitleProps) => (
  <span className="flex min-w-0 items-center gap-2">
    {icon && <Icon name={icon} />}
    {what && <span className="shrink-0">{what}</span>}
    <Name>{supplier.name}</Name>
  </span>
)
