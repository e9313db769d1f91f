import { isPathVisible, isSystemVisible, type UiMode, type VisibilityContext } from '#src/access/modes.ts'
import type { AccessDecision } from '#src/access/routes.ts'
import { currentCountry } from '#src/core/current-country.ts'
import type { IconName } from '#src/core/icon-names.ts'
import type { NavEntry } from './manifest.ts'
import {
  coreMenu,
  coreRailShortcuts,
  fallbackPageLinks,
  type MenuGroup,
  type MenuItem,
  type SystemId,
  systemById,
  systemsTable,
} from './menu-data.ts'
import { extensionNavEntries } from './registry.ts'

/** What the menus know of the person and the store for whom they are drawn. */
export type NavContext = VisibilityContext & {
  mode: UiMode
  can: (path: string) => Pick<AccessDecision, 'allowed'>
  countryCode?: string
}

/** What extensions call a group, and what it is called in the menus. */
const navGroupRenames: Readonly<Record<string, string>> = {
  المخازن: 'المخزون والمستودعات',
  التقارير: 'القوائم والتقارير',
  الموظفون: 'الموارد البشرية',
}

const extrasGroup = { label: 'الإضافات', icon: 'extension' } as const

/** Puts the entries of extensions into a system's menu; what fits no group goes to one of its own at the end. */
export function addNavEntries(
  system: SystemId,
  groups: readonly MenuGroup[],
  entries: readonly NavEntry[],
): MenuGroup[] {
  const menu: (MenuGroup & { items: MenuItem[] })[] = groups.map((group) => ({
    ...group,
    items: [...group.items],
  }))
  const named = (label: string) => menu.find((group) => group.label === label)
  for (const { group, label, path, icon, before } of entries) {
    const keepsName = system === 'retail' && group === 'الموظفون'
    const renamed = keepsName ? group : (navGroupRenames[group] ?? group)
    let home = named(renamed) ?? named(group) ?? named(extrasGroup.label)
    if (!home) {
      home = { ...extrasGroup, items: [] }
      menu.push(home)
    }
    if (home.items.some((item) => item.path === path)) continue
    const place = home.items.findIndex((item) => item.path === before)
    home.items.splice(place < 0 ? home.items.length : place, 0, { label, path, icon })
  }
  return menu
}

function addQuickEntries(shortcuts: readonly MenuItem[], entries: readonly NavEntry[]): MenuItem[] {
  const rail = [...shortcuts]
  for (const { label, path, icon, quick } of entries) {
    if (quick && !rail.some((item) => item.path === path)) rail.push({ label, path, icon })
  }
  return rail
}

/** The menus of each system with the entries of all extensions; who sees which is for the access rules to say. */
export const menuTree: Readonly<Record<SystemId, readonly MenuGroup[]>> = {
  retail: addNavEntries('retail', coreMenu.retail, extensionNavEntries('retail')),
  accounting: addNavEntries('accounting', coreMenu.accounting, extensionNavEntries('accounting')),
  employees: addNavEntries('employees', coreMenu.employees, extensionNavEntries('employees')),
}

export const railShortcuts: Readonly<Record<SystemId, readonly MenuItem[]>> = {
  retail: addQuickEntries(coreRailShortcuts.retail, extensionNavEntries('retail')),
  accounting: addQuickEntries(coreRailShortcuts.accounting, extensionNavEntries('accounting')),
  employees: addQuickEntries(coreRailShortcuts.employees, extensionNavEntries('employees')),
}

const systemOrder: readonly SystemId[] = ['retail', 'accounting', 'employees']
const menuItems = (system: SystemId) => menuTree[system].flatMap((group) => group.items)
const allMenuItems = systemOrder.flatMap(menuItems)
const allFallbackLinks = systemOrder.flatMap((system) => fallbackPageLinks[system])

const accountingPaths = new Set(['/accounting', ...menuItems('accounting').map((item) => item.path)])
const employeesPaths = new Set(menuItems('employees').map((item) => item.path))
/** In the menus of both systems; their pages are the shop's. */
const sharedPaths = new Set(['/tax-rates', '/transfer-reconciliation'])
const partyPaths = new Set(['/customers', '/suppliers'])

/** Customers and suppliers are the shop's; an office that has none finds them among its books. */
export const isInBooks = (path: string, baseKind?: string): boolean =>
  baseKind === 'accounting' || !partyPaths.has(path)

const pathIcons = new Map(
  [...allFallbackLinks.toReversed(), ...allMenuItems].map(({ path, icon }) => [path, icon]),
)

/** The page to which a path belongs: `/products` for `/products/add`. */
export function pageKey(path: string): string {
  return `/${path.split(/[/?#]/)[1] ?? ''}`
}

export function systemOfPath(path: string, baseKind?: string): SystemId {
  const key = pageKey(path)
  if (accountingPaths.has(key) && !sharedPaths.has(key) && isInBooks(key, baseKind)) return 'accounting'
  return employeesPaths.has(key) ? 'employees' : 'retail'
}

/** One's own account is everybody's, and what stands in the books' menu too leads nobody into the shop. */
const noWayIn = new Set(['/security', ...sharedPaths])

/** The page through which somebody enters a system: its home, else the first in its menus that is open to them. */
export function wayInto(system: SystemId, can: NavContext['can'], baseKind?: string): string | undefined {
  // Its pages beside the books make no shop of an accounting office.
  if (system === 'retail' && baseKind === 'accounting') return undefined
  const pages = menuItems(system)
    .map((item) => item.path)
    .filter((path) => systemOfPath(path, baseKind) === system && !noWayIn.has(path))
  return [systemById(system).home, ...pages].find((path) => can(path).allowed)
}

/** Empty for a page that stands in no menu. */
export function pageTitle(path: string): string {
  const key = pageKey(path)
  if (key === '/') return 'الرئيسية'
  if (key === '/accounting') return 'لوحة المحاسبة'
  return [...allMenuItems, ...allFallbackLinks].find((item) => item.path === key)?.label ?? ''
}

export function pathIcon(path: string): IconName {
  return pathIcons.get(path) ?? (path === '/' ? 'dashboard' : 'grid')
}

/** Matching of bank transfers by hand is a Sudanese need. */
export function countryAllowsPath(path: string, countryCode = currentCountry().code): boolean {
  return path !== '/transfer-reconciliation' || countryCode.trim().toUpperCase() === 'SD'
}

/** The simple mode is for selling: whoever may not open the till always has the full menu. */
export const hasSimpleMode = (can: NavContext['can']): boolean => can('/pos').allowed

/** How many pages and systems the person could open that the simple mode does not show. */
export function hiddenToolsCount(context: Omit<NavContext, 'mode'>): number {
  if (context.baseKind === 'accounting' || !hasSimpleMode(context.can)) return 0
  const pages = menuItems('retail').filter(
    ({ path }) =>
      countryAllowsPath(path, context.countryCode) &&
      context.can(path).allowed &&
      !isPathVisible(path, 'simple', context),
  )
  const systems = systemsTable.filter(
    ({ id }) => wayInto(id, context.can) && !isSystemVisible(id, 'retail', 'simple', context),
  )
  return pages.length + systems.length
}
