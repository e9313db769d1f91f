/*
 * Draws the strip of open pages and lets the person switch between them or close them. The list
 * comes from shellTabsStore, narrowed on each render to registered pages that the person may open,
 * with the shown page added if it is missing. Closing goes back through the store, and when the
 * shown page is the one closed, the router moves on to a remaining tab.
 */
import { Link, useNavigate } from 'react-router'
import { registeredPagePaths } from '#src/access/routes.ts'
import { useRouteAccess } from '#src/access/use-access.ts'
import { pageTitle, pathIcon } from '#src/extensions/menu-tree.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { leaveUnasked } from '#src/ui/unsaved.ts'
import { mayLeavePage } from '../routes/leave-guard.tsx'
import { shellTabsStore } from './tabs-store.ts'

/** The pages of the working day, one press away. */
export function TabStrip({ activeKey }: { activeKey: string }) {
  const openTabs = shellTabsStore((state) => state.openTabs)
  const can = useRouteAccess()
  const navigate = useNavigate()
  // Filtering hides a tab without taking it out of the store, so it returns if access does. It
  // also makes a new array, which is why the push below cannot alter the stored list.
  const tabs = openTabs.filter((key) => registeredPagePaths.has(key) && can(key).allowed)
  // A page shows before its tab is stored.
  if (registeredPagePaths.has(activeKey) && !tabs.includes(activeKey)) tabs.push(activeKey)

  async function close(key: string): Promise<void> {
    const isShown = key === activeKey
    // Only the shown page can be holding somebody's input on screen, so a background tab closes
    // without asking. A refusal here leaves both the tab and the page as they are.
    if (isShown && !(await mayLeavePage())) return
    // The tab leaves the store before the navigation, and the answer is the list without it.
    // Closing the shown '/b' of ['/', '/a', '/b'] leads to '/a'; an empty list leads to '/'. The
    // question was already put above, hence leaveUnasked.
    const remaining = shellTabsStore.getState().closeTab(key)
    if (isShown) leaveUnasked(() => void navigate(remaining.at(-1) ?? '/'))
  }

  return (
    <nav data-testid="day-tab-strip" className="flex h-10 shrink-0 items-end gap-1 px-3 print:hidden">
      {tabs.map((key) => {
        const title = pageTitle(key) || key
        const current = key === activeKey
        return (
          <div
            key={key}
            className={classNames(
              'group relative flex h-9 min-w-0 max-w-52 items-center rounded-t-lg transition-colors',
              current ? 'bg-surface' : 'hover:bg-surface/50',
            )}
          >
            <Link
              to={key}
              title={title}
              aria-current={current ? 'page' : undefined}
              onClick={(event) => current && event.preventDefault()}
              className={classNames(
                'flex h-full min-w-0 items-center gap-2 rounded-t-lg ps-3 text-sm outline-offset-[-2px]',
                tabs.length > 1 ? 'pe-1' : 'pe-3',
                current ? 'font-bold text-primary-ink' : 'font-semibold text-secondary',
              )}
            >
              <Icon name={pathIcon(key)} size={16} className={current ? 'text-accent-ink' : 'text-hint'} />
              <span className="truncate">{title}</span>
            </Link>
            {tabs.length > 1 && (
              <button
                type="button"
                aria-label={`إغلاق ${title}`}
                onClick={() => void close(key)}
                className="touch-target me-1.5 inline-flex size-6 shrink-0 items-center justify-center rounded-md text-hint outline-offset-[-2px] hover:bg-surface-variant hover:text-primary-ink"
              >
                <Icon name="close" size={14} />
              </button>
            )}
          </div>
        )
      })}
    </nav>
  )
}
