import { type CSSProperties, useMemo } from 'react'
import { isSystemVisible } from '#src/access/modes.ts'
import { useBusinessType, useRouteAccess } from '#src/access/use-access.ts'
import { useTenant } from '#src/core/app-store.ts'
import { accountPortalUrl, useBrand } from '#src/core/brand/brand.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { useConfig } from '#src/core/runtime.tsx'
import { consoleLink, type SystemId, systemById } from '#src/extensions/menu-data.ts'
import { hiddenToolsCount } from '#src/extensions/menu-tree.ts'
import { useNavContext } from '#src/extensions/use-nav-context.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { switchableSystems } from './nav-model.ts'

/** The address of the business console; null for whom it is not. */
export function useConsoleAddress(): string | null {
  const can = useRouteAccess()
  const brand = useBrand()
  const cfg = useConfig()
  const tenant = useTenant()
  return can(consoleLink.path).allowed ? accountPortalUrl(brand, cfg, tenant?.slug) : null
}

/** What the switcher between the systems offers beside `system`. */
export function useSystemSwitcher(system: SystemId) {
  const context = useNavContext()
  const consoleAddress = useConsoleAddress()
  return useMemo(() => {
    const reachable = switchableSystems(context.can, context.baseKind)
    return {
      systems: reachable.filter(({ id }) => isSystemVisible(id, system, context.mode, context)),
      // A page of the shop may be open to somebody who has nothing else there, as one's own account.
      hasChoice: reachable.some(({ id }) => id !== system) || consoleAddress !== null,
      hiddenTools: hiddenToolsCount(context),
      consoleAddress,
      context,
    }
  }, [context, consoleAddress, system])
}

/** Hands a system's colour to the classes that tint with it. */
export const systemColor = (color: string) => ({ '--system': color }) as CSSProperties

/** The icon of the store's kind of business, or of the system that is not the shop. */
export function useBrandIcon(system: SystemId): IconName {
  const { icon } = useBusinessType()
  return system === 'retail' ? icon : systemById(system).brandIcon
}

export function BrandIcon({ icon, size = 40 }: { icon: IconName; size?: 32 | 36 | 40 }) {
  return (
    <span
      aria-hidden
      style={{ width: size, height: size }}
      className="inline-flex shrink-0 items-center justify-center rounded-full bg-primary text-on-primary"
    >
      <Icon name={icon} size={size / 2} />
    </span>
  )
}

export function SystemBadge({ system, className }: { system: SystemId; className?: string }) {
  const { badge, color } = systemById(system)
  if (!badge) return null
  return (
    <span
      style={{ backgroundColor: color }}
      className={classNames('rounded-sm px-1.5 py-px font-bold text-3xs text-white', className)}
    >
      {badge}
    </span>
  )
}
