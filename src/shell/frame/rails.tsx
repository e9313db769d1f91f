/*
 * Draws the two narrow bars of the top layout: one for moving between systems, the other with
 * shortcuts to pages of the present system. Both build their entries from rights, so what a person
 * may not enter is absent, not disabled. The shortcuts also record the page as an open tab, while
 * the system tiles simply follow their link. The two share the styling of the bar.
 */
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { effectiveUiMode } from '#src/access/modes.ts'
import { uiModeStore } from '#src/access/ui-mode.ts'
import { useRouteAccess } from '#src/access/use-access.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { consoleLink, type SystemId } from '#src/extensions/menu-data.ts'
import { railShortcuts } from '#src/extensions/menu-tree.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { systemColor, useSystemSwitcher } from './systems.tsx'
import { shellTabsStore } from './tabs-store.ts'
import { showModeToast } from './ui-mode-toggle.tsx'

const railClass =
  'scroll-hidden flex shrink-0 flex-col items-center gap-1.5 overflow-y-auto py-2.5 print:hidden'

const tileClass =
  'flex min-h-[54px] w-16 flex-col items-center justify-center gap-0.5 rounded-xl px-0.5 py-1.5 text-center font-bold text-3xs leading-[1.3] transition-colors'

/**
 * Takes its colours from the --system custom property, so it belongs on tiles that also get a
 * systemColor style. The tile of the current system uses the full colour instead.
 */
const tintedTile =
  'bg-[color-mix(in_srgb,var(--system)_9%,var(--color-surface))] text-(--system) hover:bg-[color-mix(in_srgb,var(--system)_18%,var(--color-surface))]'

/** Goes with the top layout; nothing where there is no other system to go to. */
export function SystemsRail({ system }: { system: SystemId }) {
  const { systems, hasChoice, hiddenTools, consoleAddress, context } = useSystemSwitcher(system)
  // Without a choice of systems the whole bar goes, and the button for the interface mode at its
  // foot goes with it, whatever hiddenTools says.
  if (!hasChoice) return null
  // The button offers the opposite of the mode in force, so its icon, label and tooltip all turn
  // on this value. It is the effective mode, which also depends on the base kind, and not the
  // stored one alone.
  const isSimple = effectiveUiMode(context.mode, context.baseKind) === 'simple'
  // Gives links, the console's anchor and the mode button the same inside; only the element around
  // it differs.
  const face = (icon: IconName, label: string): ReactNode => (
    <>
      <Icon name={icon} size={20} />
      <span className="line-clamp-2 w-full">{label}</span>
    </>
  )
  return (
    <nav aria-label="الأنظمة" className={classNames(railClass, 'w-20')}>
      <p className="font-bold text-2xs text-hint">الأنظمة</p>
      <span aria-hidden className="h-px w-8 shrink-0 bg-border-strong/35" />
      {systems.map(({ id, label, icon, color, target }) => (
        <Link
          key={id}
          to={target}
          title={label}
          aria-current={id === system ? 'true' : undefined}
          style={systemColor(color)}
          className={classNames(tileClass, id === system ? 'bg-(--system) text-white' : tintedTile)}
        >
          {face(icon, label)}
        </Link>
      ))}
      {consoleAddress && (
        <a
          href={consoleAddress}
          target="_blank"
          rel="noreferrer"
          title="يفتح في لسان جديد"
          aria-label={`${consoleLink.label} — يفتح في لسان جديد`}
          style={systemColor(consoleLink.color)}
          className={classNames(tileClass, tintedTile)}
        >
          {face(consoleLink.icon, consoleLink.label)}
        </a>
      )}
      {hiddenTools > 0 && (
        <button
          type="button"
          data-testid="rail-ui-mode-toggle"
          title={
            isSimple ? 'إظهار نظام المحاسبة والموارد البشرية وكافة الأدوات' : 'العودة للوضع المبسّط السريع'
          }
          onClick={() => showModeToast(uiModeStore.getState().toggleUiMode())}
          className={classNames(tileClass, 'mt-auto text-secondary hover:bg-surface hover:text-primary-ink')}
        >
          {face(isSimple ? 'apps' : 'bolt', isSimple ? 'الشامل' : 'مبسّط')}
        </button>
      )}
    </nav>
  )
}

/**
 * activeKey must already be in the form that pageKey returns, because it is compared with the
 * paths of the shortcuts as they stand.
 */
export function ShortcutsRail({ system, activeKey }: { system: SystemId; activeKey: string }) {
  const can = useRouteAccess()
  const shortcuts = railShortcuts[system].filter(({ path }) => can(path).allowed)
  // Settings is added for retail alone, and is subject to the same rights check as the other
  // shortcuts.
  const hasSettings = system === 'retail' && can('/settings').allowed
  // The item === settings test below compares by identity, so this one object must go into the
  // list uncopied. A spread copy would lose the margin that pushes it to the bottom.
  const settings = { label: 'الإعدادات', path: '/settings', icon: 'settings' } as const
  return (
    <nav aria-label="اختصارات" className={classNames(railClass, 'w-[52px]')}>
      {[...shortcuts, ...(hasSettings ? [settings] : [])].map((item) => {
        const { label, path, icon } = item
        const current = activeKey === path
        return (
          <Link
            key={path}
            to={path}
            title={label}
            aria-label={label}
            aria-current={current ? 'page' : undefined}
            onClick={() => shellTabsStore.getState().openTab(path)}
            className={classNames(
              'touch-target inline-flex size-9 shrink-0 items-center justify-center rounded-lg transition-colors',
              current
                ? 'bg-surface text-accent-ink shadow-xs'
                : 'text-secondary hover:bg-surface/60 hover:text-primary-ink',
              item === settings && 'mt-auto',
            )}
          >
            <Icon name={icon} size={18} />
          </Link>
        )
      })}
    </nav>
  )
}
