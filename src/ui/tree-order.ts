export interface TreeRow<Item> {
  item: Item
  key: string
  /** 0 for the roots. */
  depth: number
  branch: boolean
  open: boolean
}

export interface TreeShape<Item> {
  itemKey: (item: Item) => string
  /** The key of what the item stands under; nothing for a root. */
  parentKey: (item: Item) => string | null | undefined
}

/**
 * The rows of a tree in the order in which they are read, each branch in the order of `items`. While something is
 * searched for, every branch that holds a hit is open, and the ways to the hits are shown.
 */
export function treeRows<Item>(
  items: readonly Item[],
  { itemKey, parentKey }: TreeShape<Item>,
  isOpen: (key: string) => boolean,
  matches?: (item: Item) => boolean,
): TreeRow<Item>[] {
  const below = new Map<string, Item[]>()
  const roots: Item[] = []
  for (const item of items) {
    const parent = parentKey(item)
    if (!parent) roots.push(item)
    else if (below.has(parent)) below.get(parent)?.push(item)
    else below.set(parent, [item])
  }

  const rowsFrom = (siblings: readonly Item[], depth: number): TreeRow<Item>[] =>
    siblings.flatMap((item) => {
      const key = itemKey(item)
      const children = below.get(key) ?? []
      const open = children.length > 0 && (matches !== undefined || isOpen(key))
      const under = open ? rowsFrom(children, depth + 1) : []
      if (matches && under.length === 0 && !matches(item)) return []
      return [{ item, key, depth, branch: children.length > 0, open }, ...under]
    })
  return rowsFrom(roots, 0)
}
