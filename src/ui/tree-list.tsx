/*
 * Keeps which branches of a tree are open, and draws its visible rows as one flat list with
 * indents. `useTree` turns the plain items into rows through `treeRows`; `TreeList` draws them and
 * hands a press on a branch back to `toggle`, which leads to new rows. The keyboard goes the same
 * way: an arrow that opens or closes a branch clicks its button.
 */
import { type KeyboardEvent, type ReactNode, useMemo, useState } from 'react'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'
import { type TreeRow, type TreeShape, treeRows } from './tree-order.ts'

export interface Tree<Item> {
  /** What is shown, in its order: also what an export holds. */
  rows: readonly TreeRow<Item>[]
  toggle: (key: string) => void
}

/** A tree over a plain list; its roots are open at first. `matches` is given while something is searched for. */
export function useTree<Item>(
  items: readonly Item[],
  shape: TreeShape<Item>,
  matches?: (item: Item) => boolean,
): Tree<Item> {
  // Null until the first toggle: up to then the open set follows `items`, so roots that load later
  // are open too. Afterwards the set is kept as it is.
  const [chosen, setChosen] = useState<ReadonlySet<string> | null>(null)
  const { itemKey, parentKey } = shape
  // Depends on the two functions rather than on `shape`, so a shape built at each render does no
  // harm while its functions stay the same.
  const open = useMemo(
    () => chosen ?? new Set(items.filter((item) => !parentKey(item)).map(itemKey)),
    [chosen, items, itemKey, parentKey],
  )
  // With `matches` given, `treeRows` opens every branch whatever this set holds; a toggle made
  // meanwhile shows when the search ends.
  return {
    rows: treeRows(items, shape, (key) => open.has(key), matches),
    toggle(key) {
      const next = new Set(open)
      // `delete` tells whether the key was there, so one call both tests and closes: with `1` and
      // `2` open, toggling `1` leaves `2`.
      if (!next.delete(key)) next.add(key)
      setChosen(next)
    },
  }
}

export interface TreeListProps<Item> {
  tree: Tree<Item>
  label: string
  /** A row without anything below it was pressed. */
  onOpen?: (item: Item) => void
  /** What stands in the row: code, name. */
  children: (row: TreeRow<Item>) => ReactNode
  /** Figures and buttons at the row's end. */
  end?: (row: TreeRow<Item>) => ReactNode
}

/** Accounts, categories, branches: the arrows walk through the rows, and open and close them. */
export function TreeList<Item>({ tree, label, onOpen, children, end }: TreeListProps<Item>) {
  return (
    <ul aria-label={label} onKeyDown={walkTree}>
      {tree.rows.map((row) => (
        <li
          key={row.key}
          className={classNames(
            'flex min-h-11 items-center gap-2 border-border border-b pe-2 text-sm last:border-b-0',
            row.branch && row.depth === 0 ? 'bg-surface-variant/70' : 'hover:bg-surface-variant/40',
          )}
        >
          <button
            type="button"
            data-row
            aria-expanded={row.branch ? row.open : undefined}
            onClick={() => (row.branch ? tree.toggle(row.key) : onOpen?.(row.item))}
            style={{ paddingInlineStart: 12 + row.depth * 22 }}
            className={classNames(
              'flex min-h-11 min-w-0 flex-1 items-center gap-2.5 text-start -outline-offset-2',
              row.branch && 'font-bold',
            )}
          >
            {row.branch ? (
              <Icon
                name="expand_more"
                size={16}
                className={classNames(
                  'text-secondary transition-transform',
                  !row.open && 'ltr:-rotate-90 rtl:rotate-90',
                )}
              />
            ) : (
              <span className="flex size-4 shrink-0 items-center justify-center">
                <span className="size-1.5 rounded-full bg-border-strong/60" />
              </span>
            )}
            {children(row)}
          </button>
          {end?.(row)}
        </li>
      ))}
    </ul>
  )
}

function walkTree(event: KeyboardEvent<HTMLElement>): void {
  const row = event.target as HTMLElement
  // Buttons from `end` lie in the same list, and keep their keys to themselves.
  if (!row.matches('[data-row]')) return
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-row]')]
  const at = rows.indexOf(row)
  const inward = getComputedStyle(row).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight'
  // A step past either end finds no row and the focus stays. `Home` gives 0, so what follows must
  // compare with undefined, not test for truth.
  const to = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: rows.length - 1 }[event.key]
  const sideways = event.key === 'ArrowLeft' || event.key === 'ArrowRight'
  if (to === undefined && !sideways) return
  event.preventDefault()
  // Inward clicks only a closed branch, outward only an open one: in a right-to-left page
  // `ArrowLeft` opens. A row without branches has no `aria-expanded`, so neither arrow presses it
  // and `onOpen` isn't called.
  if (to !== undefined) rows[to]?.focus()
  else if (row.ariaExpanded === (event.key === inward ? 'false' : 'true')) row.click()
}
