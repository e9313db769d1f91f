/*
 * Draws the frame around the open page and decides which bars belong to it. The path yields the
 * page's key and system, from which the menu sections, title and breadcrumb follow; device
 * preference, screen width and the till's full screen then choose between top layout, sidebar
 * layout, phone layout and no frame. Effects keep the open tabs, the scroll position, the
 * document's title and the sidebar's width in step with the page. Tabs, drawer and sidebar state
 * live in shellTabsStore, shared with the bars.
 */
import { type ReactNode, useEffect, useMemo, useRef } from 'react'
import { Outlet, useLocation } from 'react-router'
import { registeredPagePaths } from '#src/access/routes.ts'
import { useBusinessType } from '#src/access/use-access.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { translateUiText } from '#src/core/language/translate.ts'
import { useLanguage } from '#src/core/language/use-language.ts'
import { InterruptedNotice } from '#src/domain/interrupted/interrupted-notice.tsx'
import { pageKey, systemOfPath } from '#src/extensions/menu-tree.ts'
import { useNavContext } from '#src/extensions/use-nav-context.ts'
import { classNames } from '#src/ui/class-names.ts'
import { ImpersonationBanner, OfflineBanner, PlatformNoticeBanner } from './banners.tsx'
import { BiometricEnrollBanner } from './biometric-prompt.tsx'
import { useCloudNotificationsPoll } from './cloud-notifications.ts'
import { useIdleAutoLock } from './idle-lock.ts'
import { LockScreen } from './lock-screen.tsx'
import { MobileDrawer } from './mobile-drawer.tsx'
import { MobileBottomNav, MobileTopBar } from './mobile-nav.tsx'
import { buildSidebarSections, frameTitle, menuBreadcrumb } from './nav-model.ts'
import { ShortcutsRail, SystemsRail } from './rails.tsx'
import { ShellSidebar } from './sidebar.tsx'
import { StatusBar } from './status-bar.tsx'
import { useBrandIcon } from './systems.tsx'
import { TabStrip } from './tab-strip.tsx'
import { shellTabsStore } from './tabs-store.ts'
import { DesktopTopBar } from './top-bar.tsx'
import { TopMenubar } from './top-menubar.tsx'
import { useFrameName } from './use-frame-name.ts'
import { useHasRoomForSidebar, useIsWide } from './use-is-wide.ts'
import { useShellSignOut } from './use-sign-out.ts'

/** The frame round every signed-in page, as a layout of the router. */
export function Shell() {
  return (
    <AppShell>
      <Outlet />
    </AppShell>
  )
}

/**
 * Taken once when the module loads, so these functions keep one identity and can be left out of
 * effect dependencies. The state itself is read inside AppShell, where changes cause a new render.
 */
const { setDrawerOpen, setSidebarCollapsed, openTab } = shellTabsStore.getState()

export function AppShell({ children }: { children: ReactNode }) {
  const { pathname } = useLocation()
  const activeKey = pageKey(pathname)
  const isTill = activeKey === '/pos'
  const context = useNavContext()
  const system = systemOfPath(pathname, context.baseKind)
  const title = frameTitle(pathname)
  const businessName = useFrameName()
  const brandIcon = useBrandIcon(system)
  // Both the sidebar and the phone's drawer receive these sections, and the breadcrumb searches
  // them. They are rebuilt when the system or the context object changes, not on every step
  // between pages.
  const sections = useMemo(() => buildSidebarSections(system, context), [system, context])
  const isTop = useDevicePrefs((prefs) => prefs.navLayout === 'top')
  const posFullscreen = useAppStore((state) => state.posFullscreen)
  const { drawerOpen, ...chosen } = shellTabsStore()
  const hasRoom = useHasRoomForSidebar()
  // Null or undefined means that nothing was chosen, and the available room decides. A stored
  // false is a choice and holds even where room is short, which is why this is ?? and not ||.
  const sidebarCollapsed = chosen.sidebarCollapsed ?? !hasRoom
  const shellSignOut = useShellSignOut()
  const isWide = useIsWide()

  useCloudNotificationsPoll()
  useIdleAutoLock()
  useDocumentMarks(title, businessName)
  useSidebarRoundTill(isTill)

  // An address that is not registered, or that the person may not open, gets no tab. If the right
  // arrives later, the flag turns true and the effect opens the tab then.
  const isOpenPage = registeredPagePaths.has(activeKey) && context.can(activeKey).allowed
  useEffect(() => {
    if (isOpenPage) openTab(activeKey)
  }, [isOpenPage, activeKey])

  const mainRef = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new page begins at its top
  useEffect(() => {
    // The main element does the scrolling, not the window, and it outlives a change of page.
    // Without this a new page would begin at the depth where the last one was left.
    mainRef.current?.scrollTo(0, 0)
  }, [pathname])

  // The page keeps its place in the tree whatever is drawn round it: a cart in the making survives a turned phone.
  const hasFrame = !(posFullscreen && isTill)
  // At most one of the two is true, and neither is when the till fills the screen. Bars hang on
  // one of them, so each new bar needs a decision for all three cases.
  const wide = hasFrame && isWide
  const narrow = hasFrame && !isWide
  // A bar that is not drawn leaves false in its slot, so React sees main and the page at the same
  // position and does not remount them. Wrapping the page differently per layout would lose its
  // state. LockScreen hangs on no condition, so it also covers the full-screen till.
  return (
    <div
      data-nav-layout={isTop ? 'top' : 'sidebar'}
      className="flex h-dvh flex-col bg-frame print:block print:h-auto print:bg-transparent"
    >
      {hasFrame && <ImpersonationBanner />}
      {narrow && (
        <MobileTopBar
          title={title || businessName}
          brandIcon={brandIcon}
          onMenu={() => setDrawerOpen(true)}
        />
      )}
      {wide && isTop && <TabStrip activeKey={activeKey} />}
      {wide && isTop && <TopMenubar system={system} activeKey={activeKey} />}
      <div className="flex min-h-0 flex-1 print:block">
        {wide && isTop && <SystemsRail system={system} />}
        {wide && !isTop && (
          <ShellSidebar
            system={system}
            activeKey={activeKey}
            sections={sections}
            collapsed={sidebarCollapsed}
          />
        )}
        <div className="flex min-w-0 flex-1 flex-col print:block">
          {wide && !isTop && (
            <DesktopTopBar
              crumb={menuBreadcrumb(pathname, sections)}
              sidebarCollapsed={sidebarCollapsed}
              onToggleSidebar={() => setSidebarCollapsed(!sidebarCollapsed)}
            />
          )}
          <main
            ref={mainRef}
            className={classNames(
              'relative flex min-h-0 flex-1 flex-col overflow-y-auto bg-background print:block print:overflow-visible',
              // As high as the bars that pages keep at their edges: the field with the cursor must not lie below one.
              'scroll-pt-14 scroll-pb-18 max-sm:scroll-pb-28',
              wide &&
                (isTop
                  ? 'rounded-b-xl border-border border-x border-b'
                  : 'rounded-ss-xl border-border border-s border-y'),
            )}
          >
            {hasFrame && !isTill && (
              <div className="page-width flex shrink-0 flex-col gap-2 px-3 pt-2.5 empty:hidden lg:px-5">
                <OfflineBanner />
                <InterruptedNotice />
                <PlatformNoticeBanner />
                <BiometricEnrollBanner />
              </div>
            )}
            <div
              className={isTill ? 'h-full' : 'page-frame page-width px-3 py-2.5 lg:px-5 lg:py-3 print:p-0'}
            >
              {children}
            </div>
          </main>
        </div>
        {wide && isTop && <ShortcutsRail system={system} activeKey={activeKey} />}
      </div>
      {narrow && !isTill && (
        <MobileBottomNav
          activeKey={activeKey}
          drawerOpen={drawerOpen}
          onOpenDrawer={() => setDrawerOpen(true)}
        />
      )}
      {wide && <StatusBar />}
      {narrow && drawerOpen && (
        <MobileDrawer
          system={system}
          activeKey={activeKey}
          sections={sections}
          onClose={() => setDrawerOpen(false)}
        />
      )}
      <LockScreen onSignOut={shellSignOut} />
    </div>
  )
}

/** The window's title, and the kind of business for the style sheet. */
function useDocumentMarks(title: string, businessName: string): void {
  const language = useLanguage()
  const { id, group } = useBusinessType()
  useEffect(() => {
    // Document titles are outside the rendered tree, so the English text is asked for explicitly.
    // A page without a title leaves the business name alone.
    const page = language === 'en' ? translateUiText(title) : title
    document.title = page ? `${page} — ${businessName}` : businessName
  }, [title, businessName, language])
  // Sets data-vertical and data-vertical-group on the root element, where style rules for the
  // whole document can see them. The teardown removes them when the kind of business changes or
  // the frame goes away.
  useEffect(() => {
    const { dataset } = document.documentElement
    dataset.vertical = id
    dataset.verticalGroup = group
    return () => {
      delete dataset.vertical
      delete dataset.verticalGroup
    }
  }, [id, group])
}

/** The till takes the sidebar's room, and gives it back. */
function useSidebarRoundTill(isTill: boolean): void {
  // Starts as false, so a first page other than the till changes nothing and keeps a stored
  // choice.
  const wasTill = useRef(false)
  useEffect(() => {
    // Entering the till sends true. Leaving it sends false || null, which is null: no choice, so
    // AppShell goes by the available room again. Sending false would force the sidebar open on a
    // narrow screen.
    if (isTill !== wasTill.current) setSidebarCollapsed(isTill || null)
    wasTill.current = isTill
  }, [isTill])
}
