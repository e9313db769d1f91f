/*
 * Turns the fixed menu tree into what one person may see in the sidebar and the phone's drawer.
 * The tree is first filtered by country, rights and, depending on the system, books or interface
 * mode; the surviving menus are then arranged into titled sections of links and groups. The retail
 * arrangement is laid out by hand, and its order of calls matters because each step marks the
 * pages it has placed. Breadcrumbs search the finished sections, so a page carries the same name
 * there as in the sidebar.
 */
import { navIconFor } from '#src/access/business-types.ts'
import { effectiveUiMode, isPathVisible } from '#src/access/modes.ts'
import type { IconName } from '#src/core/icon-names.ts'
import {
  consoleLink,
  type MenuGroup,
  type MenuItem,
  type System,
  type SystemId,
  systemById,
  systemsTable,
} from '#src/extensions/menu-data.ts'
import {
  countryAllowsPath,
  isInBooks,
  menuTree,
  type NavContext,
  pageKey,
  pageTitle,
  wayInto,
} from '#src/extensions/menu-tree.ts'

export type NavGroup = {
  kind: 'group'
  id: string
  label: string
  icon: IconName
  items: readonly MenuItem[]
}
export type NavNode = { kind: 'link'; item: MenuItem } | NavGroup
export type SidebarSection = { title: string; nodes: readonly NavNode[] }

/**
 * Serves as a lookup key as well as a caption: it must equal the label in menuTree exactly. On a
 * mismatch take and restOf find nothing under it, and its pages fall to the extra groups at the
 * end.
 */
const inventoryGroup = 'المخزون والمستودعات'
// untranslated: the key under which business types keep the icon of that group
const formerInventoryKey = 'group:المخازن'

/** The menus of a system with what this person sees in them. */
export function buildMenuGroups(system: SystemId, context: NavContext): MenuGroup[] {
  const { businessType, countryCode } = context
  const mode = effectiveUiMode(context.mode, context.baseKind)
  // The books test applies to accounting alone and the interface mode to retail alone; country and
  // rights count in every system.
  const isOffered = ({ path }: MenuItem) =>
    countryAllowsPath(path, countryCode) &&
    (system !== 'accounting' || isInBooks(path, context.baseKind)) &&
    context.can(path).allowed &&
    (system !== 'retail' || isPathVisible(path, mode, context))
  // Items are copied before their icon is replaced, so the shared menuTree stays unchanged. For
  // the inventory group the icon found under the former key becomes the third argument of the
  // lookup under the present label. A group whose items were all filtered out is dropped.
  return menuTree[system]
    .map(({ label, icon, items }) => ({
      label,
      icon: navIconFor(
        businessType,
        `group:${label}`,
        label === inventoryGroup ? navIconFor(businessType, formerInventoryKey, icon) : icon,
      ),
      items: items
        .filter(isOffered)
        .map((item) => ({ ...item, icon: navIconFor(businessType, item.path, item.icon) })),
    }))
    .filter(({ items }) => items.length > 0)
}

const link = (item: MenuItem): NavNode => ({ kind: 'link', item })

/** The same menus arranged for the sidebar and the phone's drawer. */
export function buildSidebarSections(system: SystemId, context: NavContext): SidebarSection[] {
  const groups = buildMenuGroups(system, context)
  if (system === 'retail') return retailSections(groups, context.can('/').allowed)
  if (system === 'employees')
    return groups.map(({ label, items }) => ({ title: label, nodes: items.map(link) }))
  // Any system but the two above gets this layout. Its dashboard link is built here from the
  // system's own home, and needs its own rights check because it did not pass through
  // buildMenuGroups.
  const { home, homeLabel } = systemById('accounting')
  const dashboard: MenuItem = { label: homeLabel, path: home, icon: 'dashboard_customize' }
  return withNodes([
    { title: 'لوحات التحكم', nodes: context.can(home).allowed ? [link(dashboard)] : [] },
    {
      title: 'المحاسبة المالية',
      nodes: groups.map((group, index) => ({ kind: 'group', id: `acc-${index}`, ...group })),
    },
  ])
}

const withNodes = (sections: SidebarSection[]) => sections.filter(({ nodes }) => nodes.length > 0)

/** What a shop opens all day stands open, the rest in groups. Each page stands in one place. */
function retailSections(groups: readonly MenuGroup[], mayOpenHome: boolean): SidebarSection[] {
  // Paths already placed, shared by restOf and take so that no page appears twice. Home is marked
  // beforehand because its link is written out by hand below.
  const used = new Set<string>(mayOpenHome ? ['/'] : [])
  // Empties a menu: returns what is not yet placed and marks it, so a second call with the same
  // label gives an empty list. An unknown label gives one too.
  const restOf = (label: string) => {
    const items = groups.find((group) => group.label === label)?.items ?? []
    const rest = items.filter(({ path }) => !used.has(path))
    for (const { path } of rest) used.add(path)
    return rest
  }
  // Picks pages in the order of the arguments, not of the menu. A path that is not offered, or is
  // already placed, yields no node.
  const take = (label: string, ...paths: string[]): NavNode[] => {
    const items = groups.find((group) => group.label === label)?.items ?? []
    return paths.flatMap((path) => {
      const item = items.find((one) => one.path === path && !used.has(path))
      if (!item) return []
      used.add(path)
      return link(item)
    })
  }
  const grouped = (id: string, label: string, icon: IconName, items: readonly MenuItem[]): NavNode[] =>
    items.length > 0 ? [{ kind: 'group', id, label, icon, items }] : []

  // Taken before restOf empties the inventory menu, or the page would land in that group. The map
  // swaps in another label and icon, and gives nothing when the page is not offered.
  const branches = take(inventoryGroup, '/branches').map(() =>
    link({ label: 'لوحة الفرع', path: '/branches', icon: 'store_mall_directory_outlined' }),
  )
  // Shown in a later section but taken now, since the sales extras below sweep up whatever is left
  // of that menu. With /pos, /delivery-notes and one further page offered, only the further page
  // ends up in the extras.
  const deliveryNotes = take('المبيعات', '/delivery-notes')
  const sections: SidebarSection[] = [
    {
      title: 'لوحات التحكم',
      nodes: [
        ...(mayOpenHome ? [link({ label: 'الرئيسية', path: '/', icon: 'dashboard' })] : []),
        ...branches,
      ],
    },
    {
      title: 'المبيعات',
      nodes: [
        ...take('المبيعات', '/pos', '/sales', '/transfer-reconciliation', '/refunds'),
        ...take('العملاء', '/customers'),
        ...grouped('sales-extra', 'العروض والولاء', 'local_offer', [
          ...restOf('المبيعات'),
          ...restOf('العملاء'),
        ]),
      ],
    },
    { title: 'التشغيل', nodes: restOf('التشغيل').map(link) },
    { title: 'التوصيل', nodes: deliveryNotes },
    {
      title: 'المخزون والمشتريات',
      nodes: [
        ...grouped('inv', inventoryGroup, 'inventory_2', restOf(inventoryGroup)),
        ...grouped('pur', 'المشتريات', 'shopping_cart', restOf('المشتريات')),
      ],
    },
  ]
  // Set aside before restOf runs on the same menu, so that reports stands as a link of its own
  // after the two groups.
  const reports = take('الحسابات', '/reports')
  sections.push({
    title: 'الحسابات والموظفون',
    nodes: [
      ...grouped('acc', 'الحسابات', 'account_balance_wallet', restOf('الحسابات')),
      ...grouped('emp', 'الموظفون', 'badge', restOf('الموظفون')),
      ...reports,
    ],
  })
  // Brings /settings to the front: compared with any other page it gives 0 - 1 = -1. Other pairs
  // give 0 and keep their menu order, as the sort is stable. It sorts the fresh array from restOf,
  // not the menu itself.
  const settingsFirst = restOf('النظام').sort(
    (one, other) => Number(other.path === '/settings') - Number(one.path === '/settings'),
  )
  // The flatMap must come last. It catches menus that no section above names; those already
  // emptied return no items, and grouped then adds no node.
  sections.push({
    title: 'النظام',
    nodes: [
      ...grouped('sys', 'الإعدادات', 'settings', settingsFirst),
      ...groups.flatMap(({ label, icon }) => grouped(`extra-${label}`, label, icon, restOf(label))),
    ],
  })
  return withNodes(sections)
}

/** The name of a page, also of the console, which stands in no menu. */
export const frameTitle = (path: string): string =>
  pageKey(path) === consoleLink.path ? consoleLink.label : pageTitle(path)

export function menuBreadcrumb(
  path: string,
  sections: readonly SidebarSection[],
): { group: string; page: string } {
  const key = pageKey(path)
  for (const { title, nodes } of sections) {
    for (const node of nodes) {
      // A page in a group is reported under the group's label, a direct link under the section's
      // title. For the key /branches in retail that gives 'لوحات التحكم' and 'لوحة الفرع'.
      const items = node.kind === 'link' ? [node.item] : node.items
      const page = items.find((item) => item.path === key)
      if (page) return { group: node.kind === 'link' ? title : node.label, page: page.label }
    }
  }
  // Reached by pages that stand in no visible menu, such as the console; an empty title is
  // replaced by the name of the home page.
  return { group: 'القائمة', page: frameTitle(path) || 'الرئيسية' }
}

/** The systems that the person may enter, each with the page through which. */
export function switchableSystems(
  can: NavContext['can'],
  baseKind?: string,
): (System & { target: string })[] {
  // A system without a way in is left out, so each entry returned has a non-empty target to link
  // to.
  return systemsTable.flatMap((system) => {
    const target = wayInto(system.id, can, baseKind)
    return target ? { ...system, target } : []
  })
}
