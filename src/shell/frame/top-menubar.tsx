/*
 * Draws the bar that replaces the sidebar: brand, a home link, one dropdown for each menu group,
 * and the tools. TopMenubar builds the groups from the navigation context, and useDensity measures
 * the rendered row and answers how tightly everything must be drawn. That answer changes the
 * classes, which changes the measurement, so the two settle over a few renders before the browser
 * paints. Choosing an entry in a dropdown stores its tab and then navigates.
 */
import { type RefObject, useId, useLayoutEffect, useRef, useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { useBusinessType } from '#src/access/use-access.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { LanguageSwitch } from '#src/core/language/language-switch.ts'
import { type MenuItem as MenuEntry, type SystemId, systemById } from '#src/extensions/menu-data.ts'
import { pageKey } from '#src/extensions/menu-tree.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import { useNavContext } from '#src/extensions/use-nav-context.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { MenuItem, PopoverMenu } from '#src/ui/popover-menu.tsx'
import { ToolDivider, toolbarLanguageClass } from '#src/ui/toolbar-button.tsx'
import { AccountButtons } from './account-buttons.tsx'
import { AttendanceButton } from './attendance-button.tsx'
import { ConnectionChip } from './connection-chip.tsx'
import { buildMenuGroups } from './nav-model.ts'
import { NotificationsBell } from './notifications-bell.tsx'
import { BrandIcon, SystemBadge, useBrandIcon } from './systems.tsx'
import { shellTabsStore } from './tabs-store.ts'
import { FullscreenToggle, NavLayoutToggle, ShiftChip } from './toolbar-controls.tsx'
import { UiModeToggle } from './ui-mode-toggle.tsx'
import { useFrameName } from './use-frame-name.ts'

interface TopMenubarProps {
  system: SystemId
  activeKey: string
}

/** All menus of the system in one bar, which gives up words and then a row as it runs out of room. */
export function TopMenubar({ system, activeKey }: TopMenubarProps) {
  const context = useNavContext()
  const groups = buildMenuGroups(system, context)
  const { home, homeLabel } = systemById(system)
  const barRef = useRef<HTMLDivElement>(null)
  const menuRef = useRef<HTMLElement>(null)
  // The joined labels stand for the menus' content: other groups or other wording make the density
  // be worked out afresh, while a new array with the same labels does not.
  const { compactTools, dense, twoRows } = useDensity(
    barRef,
    menuRef,
    groups.map(({ label }) => label).join(),
  )

  // With two rows, order-last and basis-full push the menus onto a line of their own below brand
  // and tools. That needs the flex-wrap which the bar gets from the same flag.
  const menu = (
    <nav
      ref={menuRef}
      className={classNames(
        'scroll-hidden flex min-w-0 items-center overflow-x-auto',
        twoRows ? 'order-last basis-full pb-1.5' : 'flex-1',
      )}
    >
      {context.can(home).allowed && (
        <Link
          to={home}
          aria-current={activeKey === home ? 'page' : undefined}
          className={menuButtonClass(activeKey === home, dense)}
        >
          <Icon name="dashboard" size={dense ? 14 : 16} />
          <span>{homeLabel}</span>
        </Link>
      )}
      {groups.map(({ label, icon, items }) => (
        <MenubarDropdown
          key={label}
          {...{ label, icon, items, dense, activeKey }}
          active={items.some((item) => pageKey(item.path) === activeKey)}
        />
      ))}
    </nav>
  )

  return (
    <div
      ref={barRef}
      data-testid="day-menubar"
      className={classNames(
        'flex shrink-0 items-center gap-x-2 border-border border-b bg-surface px-3 [--bar:var(--color-surface)] [--tool-hover:var(--color-surface-variant)] print:hidden',
        twoRows && 'flex-wrap',
      )}
    >
      <BrandBlock system={system} />
      {menu}
      <div className={classNames('ms-auto flex h-13 shrink-0 items-center gap-0.5', toolbarLanguageClass)}>
        <LanguageSwitch compact />
        <NavLayoutToggle compact={compactTools} />
        <UiModeToggle compact={compactTools} />
        <ConnectionChip compact={compactTools} />
        <AttendanceButton compact={compactTools} />
        <span className="w-1 shrink-0" />
        <ShiftChip compact={compactTools} />
        <FullscreenToggle />
        <ExtensionSlot name="shell.toolbar" ctx={{ compact: compactTools }} />
        <NotificationsBell />
        <ToolDivider />
        <AccountButtons withName={!compactTools} />
      </div>
    </div>
  )
}

function BrandBlock({ system }: { system: SystemId }) {
  const name = useFrameName()
  const icon = useBrandIcon(system)
  const { nameAr } = useBusinessType()
  return (
    <div title={nameAr} className="flex min-w-0 shrink-0 items-center gap-2">
      <BrandIcon icon={icon} size={32} />
      <bdi className="max-w-44 truncate font-extrabold text-primary-ink text-sm">{name}</bdi>
      <SystemBadge system={system} className="whitespace-nowrap" />
      <ToolDivider />
    </div>
  )
}

/**
 * Shared by the home link and the dropdown buttons, so they keep the same height and padding at
 * either density. A dropdown also passes true while it is open, and then looks like the current
 * one.
 */
const menuButtonClass = (current: boolean, dense: boolean) =>
  classNames(
    'touch-target inline-flex shrink-0 items-center gap-1.5 whitespace-nowrap rounded-lg font-semibold outline-offset-[-2px] transition-colors',
    dense ? 'h-8 px-2 text-xs' : 'h-9 px-2.5 text-sm',
    current
      ? 'bg-accent-light text-primary-ink'
      : 'text-ink/85 hover:bg-surface-variant hover:text-primary-ink',
  )

/** The fullest level at which the menus fit into their row, found anew when the bar's width or the menus change. */
function useDensity(bar: RefObject<HTMLElement | null>, menu: RefObject<HTMLElement | null>, menus: string) {
  const [widths, setWidths] = useState({ bar: 0, menu: 0 })
  // Names the situation a level was found for. The menu row's own width is left out on purpose:
  // compacting the tools widens that row, and if this counted as new room, the level would fall
  // back to 0 and climb again without end.
  const room = `${widths.bar} ${menus}`
  const [found, setFound] = useState({ room, level: 0 })
  // A level found for other room no longer counts, so a change of width or menus starts again from
  // the fullest look in the same render, with no effect needed to reset it.
  const level = found.room === room ? found.level : 0

  // Watches both elements. A new bar width changes `room`, whereas a new menu width only causes a
  // render, after which the effect below checks the fit again. So tools that grow can raise the
  // level, but tools that shrink do not lower it until the room changes.
  useLayoutEffect(() => {
    if (!bar.current || !menu.current) return
    const measure = () =>
      setWidths({ bar: Math.round(bar.current?.offsetWidth ?? 0), menu: menu.current?.clientWidth ?? 0 })
    const sizes = new ResizeObserver(measure)
    sizes.observe(bar.current)
    // The tools beside the menus grow and shrink by themselves.
    sizes.observe(menu.current)
    return () => sizes.disconnect()
  }, [bar, menu])

  // Has no dependency list, since any render may alter the fit. Each pass goes up one level while
  // the content overflows by more than 1 px, a margin for rounding. A row 700 wide with content of
  // 900 sets level 1, is drawn again and measured again. Level 4 is the last; what still overflows
  // there scrolls.
  useLayoutEffect(() => {
    const row = menu.current
    if (row && level < 4 && row.scrollWidth - row.clientWidth > 1) setFound({ room, level: level + 1 })
  })

  // Level 0 shows everything in full, 1 makes the tools compact, 2 also makes the menus dense, 3
  // gives the menus a second row at normal size, and 4 makes that row dense.
  return { compactTools: level >= 1, dense: level === 2 || level === 4, twoRows: level >= 3 }
}

interface MenubarDropdownProps {
  label: string
  icon: IconName
  items: readonly MenuEntry[]
  active: boolean
  /**
   * A page key, not a raw path: entries go through pageKey before they are compared with it.
   */
  activeKey: string
  dense: boolean
}

export function MenubarDropdown({ label, icon, items, active, activeKey, dense }: MenubarDropdownProps) {
  const [open, setOpen] = useState(false)
  const buttonRef = useRef<HTMLButtonElement>(null)
  const menuId = useId()
  const navigate = useNavigate()
  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        aria-haspopup="menu"
        aria-expanded={open}
        aria-controls={open ? menuId : undefined}
        onClick={() => setOpen(!open)}
        onKeyDown={(event) => {
          // Arrow down opens the menu as a press does, but never closes it. Preventing the default
          // keeps the page from scrolling.
          if (event.key !== 'ArrowDown') return
          event.preventDefault()
          setOpen(true)
        }}
        className={menuButtonClass(active || open, dense)}
      >
        <Icon name={icon} size={dense ? 14 : 16} />
        <span>{label}</span>
        <Icon
          name="expand_more"
          size={14}
          className={classNames('text-hint transition-transform', open && 'rotate-180')}
        />
      </button>
      <PopoverMenu
        id={menuId}
        aria-label={label}
        anchorRef={buttonRef}
        open={open}
        onClose={() => setOpen(false)}
        align="start"
        minWidth={216}
        gap={6}
      >
        {items.map(({ path, label: page, icon: pageIcon }) => {
          const current = pageKey(path) === activeKey
          return (
            <MenuItem
              key={path}
              aria-current={current ? 'page' : undefined}
              className={current ? 'font-bold text-primary-ink' : undefined}
              onClick={() => {
                setOpen(false)
                // The tab is stored under the page key, while the navigation takes the entry's
                // full path, so whatever pageKey drops still reaches the page.
                shellTabsStore.getState().openTab(pageKey(path))
                void navigate(path)
              }}
            >
              <span className="inline-flex size-7 shrink-0 items-center justify-center rounded-md bg-surface-variant text-secondary">
                <Icon name={pageIcon} size={16} />
              </span>
              <span>{page}</span>
            </MenuItem>
          )
        })}
      </PopoverMenu>
    </>
  )
}
