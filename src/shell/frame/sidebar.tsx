/*
 * Draws the sidebar of the wide layout, either in full or folded to a column of icons. The caller
 * decides which, and passes the finished sections; the parts here only draw them and report
 * followed pages to the tab store. Unfolded, the sections go to NavList; folded, they become
 * icons, with a popover for each group. Below them stand the ways to other systems and the switch
 * of interface mode, in both widths.
 */
import { type ReactNode, useId, useRef, useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { effectiveUiMode } from '#src/access/modes.ts'
import { useBusinessType } from '#src/access/use-access.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { useApi } from '#src/core/runtime.tsx'
import { consoleLink, type SystemId } from '#src/extensions/menu-data.ts'
import { pageKey } from '#src/extensions/menu-tree.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { MenuItem, PopoverMenu } from '#src/ui/popover-menu.tsx'
import { holdsPage, NavList, NavTitle, navRowClass, navRowTone, useOpenGroups } from './nav-list.tsx'
import type { NavGroup, SidebarSection } from './nav-model.ts'
import { BrandIcon, SystemBadge, systemColor, useBrandIcon, useSystemSwitcher } from './systems.tsx'
import { shellTabsStore } from './tabs-store.ts'
import { toggleUiModeAndSave } from './ui-mode-toggle.tsx'
import { useFrameName } from './use-frame-name.ts'

interface ShellSidebarProps {
  system: SystemId
  activeKey: string
  sections: readonly SidebarSection[]
  collapsed: boolean
}

const { openTab } = shellTabsStore.getState()

export function ShellSidebar({ system, activeKey, sections, collapsed }: ShellSidebarProps) {
  // Called here and not inside NavList, which is unmounted while the sidebar is folded; the open
  // groups are thus still known when it unfolds.
  const groups = useOpenGroups(activeKey)
  return (
    <aside
      data-testid="day-sidebar"
      data-collapsed={collapsed ? '1' : '0'}
      className={classNames('flex shrink-0 flex-col print:hidden', collapsed ? 'w-[68px]' : 'w-[252px]')}
    >
      <BrandBlock system={system} collapsed={collapsed} />
      <nav className="flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-contain px-3 pt-1 pb-3">
        {collapsed ? (
          <IconList sections={sections} activeKey={activeKey} />
        ) : (
          <NavList sections={sections} activeKey={activeKey} groups={groups} onFollow={openTab} />
        )}
        <SystemsBlock system={system} collapsed={collapsed} />
      </nav>
    </aside>
  )
}

/**
 * Folding leaves just the icon, so the tooltip with the kind of business sits on the outer block
 * and works in both widths. The bdi element isolates the direction of the name, which may be
 * written in another script than the page.
 */
function BrandBlock({ system, collapsed }: { system: SystemId; collapsed: boolean }) {
  const name = useFrameName()
  const icon = useBrandIcon(system)
  const { nameAr } = useBusinessType()
  return (
    <div
      title={nameAr}
      className={classNames(
        'flex min-h-14 shrink-0 items-center gap-2.5 py-2',
        collapsed ? 'justify-center' : 'px-4',
      )}
    >
      <BrandIcon icon={icon} size={36} />
      {!collapsed && (
        <div className="min-w-0 flex-1">
          <p className="line-clamp-2 text-balance font-extrabold text-primary-ink text-sm leading-[1.35]">
            <bdi>{name}</bdi>
          </p>
          <SystemBadge system={system} className="inline-block" />
        </div>
      )}
    </div>
  )
}

const iconCellClass =
  'touch-target inline-flex size-10 shrink-0 items-center justify-center rounded-lg transition-colors'

/** The collapsed menu: an icon for each page, a small menu for each group. */
function IconList({ sections, activeKey }: Pick<ShellSidebarProps, 'sections' | 'activeKey'>) {
  // The sections lose their visible titles here: a divider before each one but the first parts
  // them for the eye, and aria-label keeps the title for screen readers. Titles serve as React
  // keys and must differ from one another.
  return sections.map(({ title, nodes }, index) => (
    <ul key={title} aria-label={title} className="flex flex-col items-center gap-0.5">
      {index > 0 && <CellDivider />}
      {nodes.map((node) => {
        // A group has no page of its own, so its icon opens a popover. Returning here also narrows
        // the type, which makes node.item available below.
        if (node.kind === 'group') {
          return (
            <li key={node.id}>
              <SidebarGroupPopover node={node} activeKey={activeKey} />
            </li>
          )
        }
        const { path, label, icon } = node.item
        // The item's path goes through pageKey before the comparison, because activeKey is in that
        // form. The tab is opened under the same key, while the link keeps the full path.
        const current = pageKey(path) === activeKey
        return (
          <li key={path}>
            <Link
              to={path}
              title={label}
              aria-label={label}
              aria-current={current ? 'page' : undefined}
              onClick={() => openTab(pageKey(path))}
              className={classNames(iconCellClass, navRowTone(current))}
            >
              <Icon name={icon} size={20} className={current ? 'text-accent-ink' : 'text-secondary'} />
            </Link>
          </li>
        )
      })}
    </ul>
  ))
}

const CellDivider = () => <li aria-hidden className="my-1.5 h-px w-6 bg-border-strong/35" />

/**
 * Keeps its own open state, so each group's popover opens and closes independently of this
 * component's other instances. The items are buttons and not links, which is why following one has
 * to be done in code.
 */
export function SidebarGroupPopover({ node, activeKey }: { node: NavGroup; activeKey: string }) {
  const [open, setOpen] = useState(false)
  const buttonRef = useRef<HTMLButtonElement>(null)
  // Joins the button to its menu for assistive technology. The button names the menu only while it
  // is open.
  const menuId = useId()
  const navigate = useNavigate()
  // The icon is highlighted while its popover is open, and also when it holds the current page,
  // which would otherwise be hidden behind a folded group.
  const current = open || holdsPage(node, activeKey)
  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        title={node.label}
        aria-label={node.label}
        aria-haspopup="menu"
        aria-expanded={open}
        aria-controls={open ? menuId : undefined}
        onClick={() => setOpen(!open)}
        className={classNames(iconCellClass, navRowTone(current))}
      >
        <Icon name={node.icon} size={20} className={current ? 'text-accent-ink' : 'text-secondary'} />
      </button>
      <PopoverMenu
        id={menuId}
        aria-label={node.label}
        anchorRef={buttonRef}
        open={open}
        onClose={() => setOpen(false)}
        align="start"
        minWidth={210}
        gap={6}
      >
        <p className="px-3.5 pt-1.5 pb-1 font-bold text-2xs text-hint">{node.label}</p>
        {node.items.map(({ path, label, icon }) => (
          <MenuItem
            key={path}
            aria-current={pageKey(path) === activeKey ? 'page' : undefined}
            onClick={() => {
              // Following an item takes three steps that a link would partly do itself: close the
              // popover, record the tab under the page's key, then go to the full path. The void
              // discards what navigate returns, which may be a promise.
              setOpen(false)
              openTab(pageKey(path))
              void navigate(path)
            }}
          >
            <Icon name={icon} size={18} className="text-secondary" />
            <span>{label}</span>
          </MenuItem>
        ))}
      </PopoverMenu>
    </>
  )
}

/** The way to the other systems; it stands at the bottom where there is room. */
function SystemsBlock({ system, collapsed }: { system: SystemId; collapsed: boolean }) {
  const api = useApi()
  const { systems, hasChoice, hiddenTools, consoleAddress, context } = useSystemSwitcher(system)
  // Either reason is enough to show the block: another system to enter, or tools that the present
  // mode hides. With hidden tools alone the switch of mode still appears.
  if (!hasChoice && hiddenTools === 0) return null
  const isSimple = effectiveUiMode(context.mode, context.baseKind) === 'simple'
  // Names what a press will bring about, not the present mode. Folded, it also becomes the
  // button's accessible name, as there is no visible label then; unfolded, it is just a tooltip.
  const title = collapsed
    ? isSimple
      ? 'إظهار الوضع الشامل'
      : 'العودة للوضع المبسّط'
    : isSimple
      ? 'إظهار نظام المحاسبة والموارد البشرية وكافة الأدوات'
      : 'العودة للوضع المبسّط السريع'
  // Folded rows take the same cell as the page icons above, so the column stays aligned. Unfolded
  // ones are rows of the menu with a fixed height.
  const row = collapsed ? iconCellClass : classNames(navRowClass, 'h-[34px]')
  // The icon is coloured by --system, so whatever wraps this needs a systemColor style. The mode
  // button belongs to no system and passes the accent colour for that reason.
  const face = (icon: IconName, label: string): ReactNode => (
    <>
      <Icon name={icon} size={collapsed ? 20 : 18} className="text-(--system)" />
      {!collapsed && <span className="min-w-0 flex-1 truncate">{label}</span>}
    </>
  )
  // The automatic top margin pushes the block to the bottom of the nav column when there is space
  // to spare. With a long menu it simply follows the last section and scrolls along.
  return (
    <section aria-label="الأنظمة" className="mt-auto pt-3">
      {!collapsed && <NavTitle>الأنظمة</NavTitle>}
      <ul className={classNames('flex flex-col gap-px', collapsed && 'items-center')}>
        {collapsed && <CellDivider />}
        {systems.map(({ id, label, icon, color, target }) => (
          <li key={id}>
            <Link
              to={target}
              title={collapsed ? label : undefined}
              aria-label={collapsed ? label : undefined}
              aria-current={id === system ? 'true' : undefined}
              style={systemColor(color)}
              className={classNames(
                row,
                id === system
                  ? 'bg-[color-mix(in_srgb,var(--system)_13%,transparent)] font-bold text-primary-ink'
                  : navRowTone(false),
              )}
            >
              {face(icon, label)}
            </Link>
          </li>
        ))}
        {consoleAddress && (
          <li>
            <a
              href={consoleAddress}
              target="_blank"
              rel="noreferrer"
              title={collapsed ? consoleLink.label : 'يفتح في لسان جديد'}
              aria-label={`${consoleLink.label} — يفتح في لسان جديد`}
              style={systemColor(consoleLink.color)}
              className={classNames(row, navRowTone(false))}
            >
              {face(consoleLink.icon, consoleLink.label)}
              {!collapsed && <Icon name="open_in_new" size={14} className="text-hint" />}
            </a>
          </li>
        )}
        {hiddenTools > 0 && (
          <li>
            <button
              type="button"
              data-testid="rail-ui-mode-toggle"
              title={title}
              aria-label={collapsed ? title : undefined}
              onClick={() => toggleUiModeAndSave(api)}
              style={systemColor('var(--color-accent-ink)')}
              className={classNames(row, navRowTone(false))}
            >
              {face(isSimple ? 'apps' : 'bolt', isSimple ? 'الشامل' : 'المبسّط')}
            </button>
          </li>
        )}
      </ul>
    </section>
  )
}
