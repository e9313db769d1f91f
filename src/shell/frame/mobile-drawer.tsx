/*
 * Lays the menu over the page on a phone: a panel with header, page links, system links and
 * sign-out, and beside it a dimmed button that closes it. The drawer has no open flag of its own;
 * it is open as long as it is mounted, and the links, the close button, the backdrop and Escape
 * all call the onClose of the caller. A hook listens to the keyboard on the window and remembers
 * what had the focus at mounting, so the caller must mount it on opening and unmount it on
 * closing.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { Link } from 'react-router'
import { effectiveUiMode } from '#src/access/modes.ts'
import { roleLabel } from '#src/access/roles.ts'
import { uiModeStore } from '#src/access/ui-mode.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { sessionDisplayName, sessionRole } from '#src/core/session.ts'
import { consoleLink, type SystemId } from '#src/extensions/menu-data.ts'
import { hiddenToolsCount } from '#src/extensions/menu-tree.ts'
import { useNavContext } from '#src/extensions/use-nav-context.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { ToolbarIconButton } from '#src/ui/toolbar-button.tsx'
import { NavList, NavTitle, navRowClass, navRowTone, useOpenGroups } from './nav-list.tsx'
import type { SidebarSection } from './nav-model.ts'
import { BrandIcon, systemColor, useBrandIcon, useSystemSwitcher } from './systems.tsx'
import { useFrameName } from './use-frame-name.ts'
import { useShellSignOut } from './use-sign-out.ts'

interface MobileDrawerProps {
  system: SystemId
  activeKey: string
  sections: readonly SidebarSection[]
  onClose: () => void
}

/** The whole menu on a phone. */
export function MobileDrawer({ system, activeKey, sections, onClose }: MobileDrawerProps) {
  // The fold state lives as long as this component: what somebody folded or opened is forgotten
  // when the drawer unmounts.
  const groups = useOpenGroups(activeKey)
  const shellSignOut = useShellSignOut()
  const panelRef = useRef<HTMLDivElement>(null)
  useDrawerKeys(panelRef, onClose)
  // The panel has tabIndex -1 so that code can focus it on opening without making it a stop for
  // Tab. The backdrop lies outside the panel and is no stop either. The width is 292 px but at
  // most 86% of the screen, which leaves a strip of backdrop to tap: on a screen of 320 px the
  // panel takes about 275 px.
  return (
    <div data-testid="mobile-day-drawer" className="fixed inset-0 z-70 flex animate-fade-in print:hidden">
      <div
        ref={panelRef}
        tabIndex={-1}
        className="relative z-10 flex w-[292px] max-w-[86%] flex-col bg-frame pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)] shadow-xl outline-none"
      >
        <DrawerHeader system={system} onClose={onClose} />
        <nav className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-3 py-3">
          <NavList sections={sections} activeKey={activeKey} groups={groups} onFollow={onClose} roomy />
          <DrawerSystems system={system} onClose={onClose} />
        </nav>
        <footer className="border-border-strong/25 border-t p-3">
          <button
            type="button"
            onClick={() => void shellSignOut()}
            className={classNames(navRowClass, 'h-11 text-danger hover:bg-danger-light')}
          >
            <Icon name="logout" size={18} />
            <span> تسجيل الخروج</span>
          </button>
        </footer>
      </div>
      <button
        type="button"
        tabIndex={-1}
        aria-label="إغلاق"
        onClick={onClose}
        className="absolute inset-0 cursor-default bg-black/40"
      />
    </div>
  )
}

/** Escape closes, Tab stays inside, and the focus goes back to where it came from. */
function useDrawerKeys(panelRef: React.RefObject<HTMLElement | null>, onClose: () => void): void {
  // An effect event sees the onClose of the latest render without being a dependency. If the
  // effect ran again for each new onClose, its cleanup and setup would move the focus while the
  // drawer is open.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const panel = panelRef.current
    // A key that another listener has already dealt with is left alone, so one Escape does not
    // close two things.
    if (event.defaultPrevented || !panel) return
    if (event.key === 'Escape') {
      event.preventDefault()
      onClose()
    }
    if (event.key !== 'Tab') return
    // Collected anew at each Tab, because unfolding a group adds links and folding it removes
    // them.
    const stops = [...panel.querySelectorAll<HTMLElement>('a[href], button')]
    // The focus leaves at one end and enters at the other. With the stops A, B, C, Tab on C goes
    // to A, and Shift+Tab on A goes to C.
    const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]]
    // Between the ends the browser moves the focus by itself. The panel counts as containing
    // itself, so the first Tab after opening is left to the browser too. A focus that has strayed
    // outside is brought back to an end.
    if (document.activeElement !== from && panel.contains(document.activeElement)) return
    event.preventDefault()
    to?.focus()
  })
  useEffect(() => {
    // Must be read before the panel takes the focus, or the panel would be remembered as its own
    // opener.
    const opener = document.activeElement
    panelRef.current?.focus()
    // An effect event has no stable identity, while removing a listener needs the very function
    // that was added; this wrapper is that function.
    const listener = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listener)
    return () => {
      window.removeEventListener('keydown', listener)
      // The opener may have left the page meanwhile, for instance when a followed link replaced
      // it.
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus()
    }
  }, [panelRef])
}

function DrawerHeader({ system, onClose }: Pick<MobileDrawerProps, 'system' | 'onClose'>) {
  const name = useFrameName()
  const icon = useBrandIcon(system)
  const session = useAppStore((state) => state.session)
  const context = useNavContext()
  // The toggle shows the mode in force now, not the one a press would bring. It appears only while
  // the context counts hidden tools.
  const isSimple = effectiveUiMode(context.mode, context.baseKind) === 'simple'
  return (
    <header className="grid grid-cols-[auto_1fr_auto] items-center gap-x-2.5 border-border-strong/25 border-b py-3 ps-4 pe-2">
      <BrandIcon icon={icon} size={40} />
      <p className="line-clamp-2 font-extrabold text-primary-ink leading-snug">
        <bdi>{name}</bdi>
      </p>
      <ToolbarIconButton icon="close" title="إغلاق القائمة" className="size-10" onClick={onClose} />
      <div className="col-span-3 mt-2 flex min-h-7 items-center gap-2 pe-2">
        {session && (
          <p className="min-w-0 flex-1 truncate text-secondary text-xs">
            <bdi>{sessionDisplayName(session)}</bdi>
            {' · '}
            <span>{roleLabel(sessionRole(session))}</span>
          </p>
        )}
        {hiddenToolsCount(context) > 0 && (
          <button
            type="button"
            data-testid="drawer-ui-mode-toggle"
            onClick={() => uiModeStore.getState().toggleUiMode()}
            className="touch-target inline-flex h-7 shrink-0 items-center gap-1 rounded-full bg-surface px-2.5 font-bold text-2xs text-primary-ink shadow-xs"
          >
            <Icon name={isSimple ? 'bolt' : 'apps'} size={14} />
            <span>{isSimple ? 'مبسّط' : 'شامل'}</span>
          </button>
        )}
      </div>
    </header>
  )
}

function DrawerSystems({ system, onClose }: Pick<MobileDrawerProps, 'system' | 'onClose'>) {
  const { systems, consoleAddress } = useSystemSwitcher(system)
  // With only the current system in the list and no console address, the section would be a title
  // with nothing to switch to. As soon as there is another choice, the current system is listed
  // too and marked.
  if (!systems.some(({ id }) => id !== system) && !consoleAddress) return null
  return (
    <section aria-label="الأنظمة" className="mt-4">
      <NavTitle>الأنظمة</NavTitle>
      <ul className="flex flex-col gap-px">
        {systems.map(({ id, label, icon, color, target }) => (
          <li key={id}>
            <Link
              to={target}
              onClick={onClose}
              aria-current={id === system ? 'true' : undefined}
              style={systemColor(color)}
              className={classNames(
                navRowClass,
                'h-11',
                id === system
                  ? 'bg-[color-mix(in_srgb,var(--system)_13%,transparent)] font-bold text-primary-ink'
                  : navRowTone(false),
              )}
            >
              <Icon name={icon} size={18} className="text-(--system)" />
              <span className="min-w-0 flex-1 truncate">{label}</span>
            </Link>
          </li>
        ))}
        {consoleAddress && (
          <li>
            <a
              href={consoleAddress}
              target="_blank"
              rel="noreferrer"
              onClick={onClose}
              aria-label={`${consoleLink.label} — يفتح في لسان جديد`}
              style={systemColor(consoleLink.color)}
              className={classNames(navRowClass, 'h-11', navRowTone(false))}
            >
              <Icon name={consoleLink.icon} size={18} className="text-(--system)" />
              <span className="min-w-0 flex-1 truncate">{consoleLink.label}</span>
              <Icon name="open_in_new" size={14} className="text-hint" />
            </a>
          </li>
        )}
      </ul>
    </section>
  )
}
