/*
 * Reads and writes the groups of options and their links to products. The service holds the plain
 * calls, each taking the API client, and the hooks wrap its reads in cached queries. Groups come
 * with their options nested and sorted, so screens can draw them as they are. Whole groups and
 * changes of links are written through server functions, while the active flag is a direct update.
 */
import { useQuery } from '@tanstack/react-query'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { tableCrud } from '#src/core/table-crud.ts'
import {
  type ModifierGroup,
  type ModifierOption,
  modifierGroup,
  productModifierLink,
} from '#src/domain/catalogue/modifiers.ts'

const groups = tableCrud('modifier_groups', modifierGroup)
const links = 'product_modifier_groups'

/**
 * The group and the position are left out because the call already says them: the group by its id,
 * the position by the place in the list.
 */
export type ModifierOptionInput = Omit<ModifierOption, 'group_id' | 'sort_order'>

export type ModifierGroupInput = Pick<ModifierGroup, 'name' | 'min_select' | 'max_select' | 'is_active'> & {
  /** In their order. */
  options: readonly ModifierOptionInput[]
}

export type ModifierLink = { product_id: string; group_id: string }

/**
 * The group's own columns, with the rows of its options nested in the same answer.
 */
const withOptions = '*,modifier_options(*)'

/**
 * Equal positions fall back to the name in Arabic order, since a difference of 0 lets the second
 * comparison decide. toSorted works on a copy, so the row that was read isn't changed.
 */
const ordered = (group: ModifierGroup): ModifierGroup => ({
  ...group,
  modifier_options: group.modifier_options.toSorted(
    (a, b) => a.sort_order - b.sort_order || a.name.localeCompare(b.name, 'ar'),
  ),
})

export const modifierGroupsService = {
  async groups(api: ApiClient): Promise<ModifierGroup[]> {
    // This order is for the groups alone; the options inside each are sorted afterwards by
    // ordered.
    const rows = await groups.list(api, { select: withOptions, order: 'sort_order.asc,name.asc' })
    return rows.map(ordered)
  },

  async group(api: ApiClient, id: string): Promise<ModifierGroup | null> {
    const group = await groups.get(api, id, withOptions)
    // A group that isn't found stays null and skips the sorting.
    return group && ordered(group)
  },

  /** Whole or not at all; an identifier that nobody knows yet is a new group. */
  saveGroup: (api: ApiClient, id: string, { options, ...group }: ModifierGroupInput) =>
    api.rpc('save_modifier_group', { p_id: id, p_group: group, p_options: [...options] }),

  deleteGroup: groups.remove,

  // Touches the flag of one group and leaves its options and links as they are.
  setActive: (api: ApiClient, id: string, is_active: boolean) =>
    api.update('modifier_groups', { is_active }, { id: `eq.${id}` }),

  async linksForProduct(api: ApiClient, productId: string): Promise<string[]> {
    // The order matters here: the ids come back in the sequence in which the product's groups are
    // placed.
    const rows = await api.select(links, {
      filters: { product_id: `eq.${productId}` },
      order: 'sort_order.asc',
    })
    return validateRows(productModifierLink, rows).map((link) => link.group_id)
  },

  async productsForGroup(api: ApiClient, groupId: string): Promise<string[]> {
    // No order is asked for, so callers should treat the result as a set, as the dialog of linked
    // products does.
    const rows = await api.select(links, { filters: { group_id: `eq.${groupId}` } })
    return validateRows(productModifierLink, rows).map((link) => link.product_id)
  },

  /** Only these: what others link or unlink meanwhile stays. */
  changeLinks: (
    api: ApiClient,
    { added = [], removed = [] }: { added?: ModifierLink[]; removed?: ModifierLink[] },
  ) => api.rpc('change_modifier_links', { p_added: added, p_removed: removed }),
}

/** What shows groups, their options or the products that they are offered with. */
export const modifierQueries = [['modifier_groups'], ['pos-dish-modifier-links']]

export function useModifierGroups() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('modifier_groups'),
    queryFn: () => modifierGroupsService.groups(api),
    staleTime: 60_000,
  })
}

export function useProductModifierLinks(productId: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('modifier_groups', { links: productId }),
    // The empty string just satisfies the type: while productId is null the query is disabled and
    // doesn't run by itself.
    queryFn: () => modifierGroupsService.linksForProduct(api, productId ?? ''),
    enabled: productId !== null,
  })
}

export function useGroupProductLinks(groupId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('modifier_groups', { groupProducts: groupId }),
    // With staleTime 0 the links count as old at once and are read again when the dialog opens.
    // The dialog works out its additions and removals from them, so an old list would give a wrong
    // difference.
    queryFn: () => modifierGroupsService.productsForGroup(api, groupId),
    staleTime: 0,
  })
}
