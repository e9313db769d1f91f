/*
 * Renders the page links of a system as titled sections, in which single links stand beside groups
 * that unfold in place. Whether a group is open follows from two sources, the choice of a person
 * and the current page, joined in a hook. The parent calls that hook and passes its result down,
 * so the list and the group rows ask the same object. The current page is found by page key, not
 * by the raw path of an item.
 */
import { useState } from 'react'
import { Link } from 'react-router'
import type { MenuItem } from '#src/extensions/menu-data.ts'
import { pageKey } from '#src/extensions/menu-tree.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import type { NavGroup, SidebarSection } from './nav-model.ts'

/**
 * Other rows of the menu, such as sign-out and the systems in the drawer, use this too, so it
 * leaves out the height and the tone; each user adds them.
 */
export const navRowClass =
  'touch-target flex w-full items-center gap-2.5 rounded-lg px-2.5 text-start font-semibold text-sm transition-colors'

export const navRowTone = (current: boolean) =>
  current
    ? 'bg-surface font-bold text-primary-ink shadow-xs'
    : 'text-ink/85 hover:bg-surface/60 hover:text-primary-ink'

/**
 * Only the path of the item is turned into a key here; activeKey must be one already.
 */
export const holdsPage = ({ items }: NavGroup, activeKey: string): boolean =>
  items.some((item) => pageKey(item.path) === activeKey)

/** Which groups stand open: the one with the current page, until somebody folds it. */
export function useOpenGroups(activeKey: string) {
  // Holds only the groups somebody has pressed. A missing id means no choice yet, which ?? tells
  // apart from a stored false: a group with the current page is open at first, and once folded it
  // stays folded even when another of its pages is visited.
  const [chosen, setChosen] = useState<Readonly<Record<string, boolean>>>({})
  const isOpen = (group: NavGroup) => chosen[group.id] ?? holdsPage(group, activeKey)
  return {
    isOpen,
    // Stores the opposite of what is seen, not of what is stored, so the first press folds a group
    // that the current page had opened.
    toggle: (group: NavGroup) => setChosen({ ...chosen, [group.id]: !isOpen(group) }),
  }
}

/** Not a heading: those belong to the page. */
export const NavTitle = ({ children }: { children: string }) => (
  <p aria-hidden className="px-2.5 pb-1 font-bold text-2xs text-hint">
    {children}
  </p>
)

interface NavListProps {
  sections: readonly SidebarSection[]
  activeKey: string
  groups: ReturnType<typeof useOpenGroups>
  /** Told the page that was chosen. */
  onFollow: (key: string) => void
  /** For fingers. */
  roomy?: boolean
}

/** All pages of a system, under their titles. */
export function NavList({ sections, activeKey, groups, onFollow, roomy = false }: NavListProps) {
  const height = roomy ? 'h-11' : 'h-[34px]'
  return sections.map(({ title, nodes }) => (
    <div key={title} className={roomy ? 'not-first:mt-4' : 'not-first:mt-3'}>
      <NavTitle>{title}</NavTitle>
      <ul aria-label={title} className="flex flex-col gap-px">
        {nodes.map((node) =>
          node.kind === 'link' ? (
            <li key={node.item.path}>
              <NavLink item={node.item} {...{ activeKey, onFollow, height }} />
            </li>
          ) : (
            <li key={node.id}>
              <GroupRow group={node} {...{ activeKey, groups, height }} />
              {groups.isOpen(node) && (
                <ul
                  ref={showGroup}
                  className="my-1 ms-[18px] flex flex-col gap-px border-border-strong/30 border-s ps-2"
                >
                  {node.items.map((item) => (
                    <li key={item.path}>
                      <NavLink item={item} {...{ activeKey, onFollow, height }} nested />
                    </li>
                  ))}
                </ul>
              )}
            </li>
          ),
        )}
      </ul>
    </div>
  ))
}

/** A group at the lower edge of the menu would open out of sight. */
function showGroup(list: HTMLElement | null): void {
  // React calls this with the list when it appears and with null when it goes. As a function of
  // the module it keeps its identity, so later renders do not scroll again. The parent is the item
  // with the group's row and its pages; 'nearest' moves nothing if it is already in view.
  list?.parentElement?.scrollIntoView({ block: 'nearest' })
}

interface NavLinkProps {
  item: MenuItem
  activeKey: string
  onFollow: (key: string) => void
  height: string
  nested?: boolean
}

function NavLink({ item, activeKey, onFollow, height, nested = false }: NavLinkProps) {
  const key = pageKey(item.path)
  const current = key === activeKey
  return (
    <Link
      to={item.path}
      aria-current={current ? 'page' : undefined}
      onClick={() => onFollow(key)}
      className={classNames(navRowClass, height, navRowTone(current))}
    >
      <Icon
        name={item.icon}
        size={nested ? 16 : 18}
        className={current ? 'text-accent-ink' : 'text-secondary'}
      />
      <span title={item.label} className="min-w-0 flex-1 truncate">
        {item.label}
      </span>
    </Link>
  )
}

function GroupRow({
  group,
  activeKey,
  groups,
  height,
}: Pick<NavListProps, 'activeKey' | 'groups'> & { group: NavGroup; height: string }) {
  const open = groups.isOpen(group)
  // A folded group carries the mark for the page hidden in it; once open, the link itself carries
  // it.
  const current = !open && holdsPage(group, activeKey)
  return (
    <button
      type="button"
      aria-expanded={open}
      onClick={() => groups.toggle(group)}
      className={classNames(navRowClass, height, navRowTone(current))}
    >
      <Icon name={group.icon} size={18} className={current ? 'text-accent-ink' : 'text-secondary'} />
      <span className="min-w-0 flex-1 truncate">{group.label}</span>
      <Icon
        name="expand_more"
        size={16}
        className={classNames('text-hint transition-transform', !open && 'ltr:-rotate-90 rtl:rotate-90')}
      />
    </button>
  )
}
