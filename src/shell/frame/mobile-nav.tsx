/*
 * Draws the two bars of the phone layout: at the top the menu button, the title and the status
 * tools, at the bottom links to a few pages and a button for the whole menu. Neither bar keeps
 * state of its own; both ask the caller to open the drawer through a callback. At the bottom the
 * open drawer counts as a place of its own, so the mark moves from the page to the menu button
 * while it is open.
 */
import { Link } from 'react-router'
import { useRouteAccess } from '#src/access/use-access.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { LanguageSwitch } from '#src/core/language/language-switch.ts'
import { useLanguage } from '#src/core/language/use-language.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { ToolbarIconButton, toolbarLanguageClass } from '#src/ui/toolbar-button.tsx'
import { ConnectionChip } from './connection-chip.tsx'
import { NotificationsBell } from './notifications-bell.tsx'
import { BrandIcon } from './systems.tsx'

interface MobileTopBarProps {
  title: string
  brandIcon: IconName
  onMenu: () => void
}

/**
 * The title alone gives way: it is cut short when long, so it does not push the tools out of the
 * bar. The padding for the safe area sits on the header, not on the row of fixed height, so the
 * row keeps its full height below a notch.
 */
export function MobileTopBar({ title, brandIcon, onMenu }: MobileTopBarProps) {
  return (
    <header
      data-testid="mobile-day-topbar"
      className="shrink-0 border-border border-b bg-surface pt-[env(safe-area-inset-top)] print:hidden"
    >
      <div
        className={`flex h-13 items-center gap-1 px-2 [--bar:var(--color-surface)] [--tool-hover:var(--color-surface-variant)] ${toolbarLanguageClass}`}
      >
        <ToolbarIconButton icon="menu" title="القائمة" size={22} className="size-10" onClick={onMenu} />
        <BrandIcon icon={brandIcon} size={32} />
        <p className="ms-1.5 min-w-0 flex-1 truncate font-extrabold text-lg text-primary-ink">{title}</p>
        <LanguageSwitch compact />
        <NotificationsBell />
        <ConnectionChip compact />
      </div>
    </header>
  )
}

/**
 * The order here is the order on the bar. Each path serves as link target, as question to the
 * access rules and as the value compared with activeKey, so it must be written just as the page
 * keys are.
 */
const bottomEntries = [
  { path: '/', label: 'الرئيسية', icon: 'dashboard' },
  { path: '/pos', label: 'الكاشير', icon: 'point_of_sale' },
  { path: '/sales', label: 'الفواتير', icon: 'receipt' },
  { path: '/products', label: 'الأصناف', icon: 'inventory' },
] as const

interface MobileBottomNavProps {
  activeKey: string
  drawerOpen: boolean
  onOpenDrawer: () => void
}

/** What a cashier needs most, under the thumb. */
export function MobileBottomNav({ activeKey, drawerOpen, onOpenDrawer }: MobileBottomNavProps) {
  const can = useRouteAccess()
  const isEnglish = useLanguage() === 'en'
  const entries = bottomEntries.filter(({ path }) => can(path).allowed)
  // When no page is allowed the whole bar goes, with its menu button; the top bar has one as well.
  if (entries.length === 0) return null
  return (
    <nav
      data-testid="pos-shell-mobile-nav"
      aria-label="التنقل السفلي للهاتف والتابلت"
      className="grid shrink-0 auto-cols-fr grid-flow-col border-border border-t bg-surface px-1 pb-[env(safe-area-inset-bottom)] print:hidden"
    >
      {entries.map(({ path, label, icon }) => {
        // With activeKey '/sales' the link to the invoices is marked until the drawer opens. A
        // page that is not among the entries, such as '/coupons', marks none of the links.
        const current = !drawerOpen && activeKey === path
        return (
          <Link
            key={path}
            to={path}
            aria-current={current ? 'page' : undefined}
            className={bottomClass(current)}
          >
            <BottomIcon icon={icon} current={current} />
            <span className="max-w-full truncate">
              {path === '/products' ? withEnglish(label, 'Products') : label}
            </span>
          </Link>
        )
      })}
      <button
        type="button"
        aria-expanded={drawerOpen}
        onClick={onOpenDrawer}
        className={bottomClass(drawerOpen)}
      >
        <BottomIcon icon="apps" current={drawerOpen} />
        {/* In English the same word would be the goods' categories. */}
        <span className="max-w-full truncate">{isEnglish ? 'Menu' : 'الأقسام'}</span>
      </button>
    </nav>
  )
}

/**
 * The negative offset draws the focus outline inside the entry instead of around it.
 */
const bottomClass = (current: boolean) =>
  classNames(
    'flex h-15 min-w-0 flex-col items-center justify-center gap-0.5 text-2xs outline-offset-[-2px]',
    current ? 'font-bold text-primary-ink' : 'font-semibold text-secondary',
  )

function BottomIcon({ icon, current }: { icon: IconName; current: boolean }) {
  return (
    <span
      className={classNames(
        'inline-flex h-7 w-14 items-center justify-center rounded-full transition-colors',
        current && 'bg-accent-light text-accent-ink',
      )}
    >
      <Icon name={icon} size={20} />
    </span>
  )
}
