/*
 * Lays out the bar above the page: the sidebar button, the crumb, a row of tools, and then
 * notifications and account. It holds no state; whether the sidebar is collapsed comes from the
 * parent, and a press is only reported back through onToggleSidebar. The tools look after
 * themselves and are told here merely whether to be compact.
 */
import { LanguageSwitch } from '#src/core/language/language-switch.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ToolbarIconButton, ToolDivider, toolbarLanguageClass } from '#src/ui/toolbar-button.tsx'
import { AccountButtons } from './account-buttons.tsx'
import { AttendanceButton } from './attendance-button.tsx'
import { ConnectionChip } from './connection-chip.tsx'
import { NotificationsBell } from './notifications-bell.tsx'
import { FullscreenToggle, NavLayoutToggle, ShiftChip } from './toolbar-controls.tsx'
import { UiModeToggle } from './ui-mode-toggle.tsx'

interface DesktopTopBarProps {
  /**
   * When group and page are the same text, only the page is shown, so a name is not repeated on
   * both sides of the arrow.
   */
  crumb: { group: string; page: string }
  sidebarCollapsed: boolean
  onToggleSidebar: () => void
}

/** Where the person is, and the tools that every page has. Goes with the sidebar. */
export function DesktopTopBar({ crumb, sidebarCollapsed, onToggleSidebar }: DesktopTopBarProps) {
  // Room is given up in order of importance. The group's name shrinks four times as readily as the
  // page's and vanishes below the xl width, the tools scroll sideways within their own box, and
  // the last block never shrinks.
  return (
    <header data-testid="day-topbar" className="flex h-13 shrink-0 items-center gap-2 ps-1 pe-3 print:hidden">
      <ToolbarIconButton
        icon="menu"
        title={sidebarCollapsed ? 'توسيع القائمة الجانبية' : 'طيّ القائمة الجانبية'}
        data-testid="sidebar-collapse-toggle"
        aria-expanded={!sidebarCollapsed}
        onClick={onToggleSidebar}
      />
      <p className="flex min-w-20 flex-1 items-center gap-1.5 text-sm">
        {crumb.group !== crumb.page && (
          <>
            <span className="min-w-0 shrink-[4] truncate text-secondary max-xl:hidden">{crumb.group}</span>
            <Icon name="chevron_right" size={14} className="text-hint max-xl:hidden" />
          </>
        )}
        <span className="min-w-0 truncate font-bold text-primary-ink">{crumb.page}</span>
      </p>
      <div
        className={`scroll-hidden flex min-w-0 items-center gap-0.5 overflow-x-auto py-1 ${toolbarLanguageClass}`}
      >
        <AttendanceButton compact={false} />
        <span className="w-1 shrink-0" />
        <ShiftChip compact={false} />
        <ToolDivider />
        <ConnectionChip compact />
        <LanguageSwitch compact />
        <NavLayoutToggle compact={false} />
        <UiModeToggle compact />
        <FullscreenToggle />
        <ExtensionSlot name="shell.toolbar" ctx={compactTools} />
      </div>
      {/* Beside the tools and not among them: whoever leaves must always find the way out. */}
      <div className="flex shrink-0 items-center gap-0.5">
        <NotificationsBell />
        <ToolDivider />
        <AccountButtons />
      </div>
    </header>
  )
}

/**
 * One object for all renders, so the slot gets the same ctx each time. It may stand below the
 * component because it is read only when that renders, after the module has run.
 */
const compactTools = { compact: true }
