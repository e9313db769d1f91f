/*
 * Decides which dashboard blocks a business sees and in what order. Lists are written as strings
 * of block names, partly shared between business types, and looked up by type first and by family
 * after that, with the shop list as the last resort. groupTightBlocks joins small blocks that are
 * neighbours in such a list, so the order of a list also decides how its blocks are grouped.
 */
import type { BusinessGroup } from '#src/access/business-types.ts'

export type BlockKind =
  | 'console'
  | 'getStarted'
  | 'capabilities'
  | 'kpi'
  | 'refunds'
  | 'trend'
  | 'activity'
  | 'topRecent'
  | 'stats'
  | 'allTime'
  | 'finance'
  | 'balances'
  | 'payOps'
  | 'lowStock'
  | 'hourly'
  | 'agingBuckets'
  | 'inactiveCustomers'
  | 'loyalty'

export type DashboardPreset = { id: string; blocks: readonly BlockKind[] }

/**
 * The cast is unchecked: a misspelt name in a list still compiles and passes for a block kind.
 * Without the trim, a space at either end would yield an empty name.
 */
const blocks = (list: string) => list.trim().split(/\s+/) as BlockKind[]

const shop = blocks(
  'console getStarted kpi refunds capabilities trend activity allTime finance balances payOps lowStock',
)
const busyShop = blocks(
  'console getStarted kpi refunds capabilities hourly trend activity allTime finance balances payOps lowStock',
)
const fashion = blocks(
  'console getStarted kpi refunds capabilities inactiveCustomers trend activity allTime finance balances payOps lowStock',
)
const trader = blocks(
  'console getStarted kpi agingBuckets balances capabilities payOps activity trend finance refunds allTime lowStock',
)
const clinic = blocks(
  'capabilities console getStarted kpi balances payOps activity trend finance refunds allTime lowStock',
)
const kitchen = blocks(
  'capabilities console getStarted kpi topRecent trend payOps refunds finance stats allTime balances lowStock',
)

/**
 * Several types share one array, so a change in place would reach the others too; the readonly
 * types prevent that.
 */
const blocksByType: Readonly<Record<string, readonly BlockKind[]>> = {
  general: shop,
  fashion_abayas: shop,
  jewelry_gifts: shop,
  cosmetics_care: shop,
  home_decor: shop,
  hookah: shop,
  accounting: shop,
  grocery: busyShop,
  supermarket: busyShop,
  stationery: busyShop,
  clothing: fashion,
  perfume: fashion,
  wholesale: trader,
  building_materials: trader,
  spare_parts: blocks(
    'console getStarted kpi capabilities lowStock activity trend payOps balances inactiveCustomers refunds finance allTime',
  ),
  electronics: blocks(
    'console getStarted kpi capabilities activity trend payOps refunds finance balances allTime lowStock',
  ),
  pharmacy: blocks(
    'capabilities console getStarted kpi lowStock activity trend payOps balances finance refunds allTime',
  ),
  hospital: clinic,
  coffee_dates: kitchen,
  restaurant: blocks(
    'capabilities console getStarted kpi topRecent hourly trend payOps refunds finance stats allTime balances lowStock',
  ),
  cafe: blocks(
    'capabilities console getStarted kpi topRecent hourly loyalty trend payOps refunds finance stats allTime balances lowStock',
  ),
  bakery: blocks(
    'capabilities console getStarted kpi hourly topRecent trend payOps refunds finance stats allTime balances lowStock',
  ),
  shisha_lounge: blocks(
    'capabilities console getStarted kpi hourly topRecent payOps trend refunds finance stats allTime balances lowStock',
  ),
}

/**
 * Also stands for the service and accounting families, so those report the id 'store', not their
 * own.
 */
const store: DashboardPreset = { id: 'store', blocks: shop }

/** For business types that are not in the catalogue. */
const familyPresets: Readonly<Record<string, DashboardPreset>> = {
  store,
  service: store,
  accounting: store,
  food: { id: 'food', blocks: kitchen },
  medical: { id: 'medical', blocks: clinic },
}

/**
 * The map key becomes the preset's id, so types that share a list can still be told apart.
 */
export const dashboardPresets = {
  byType: Object.fromEntries(
    Object.entries(blocksByType).map(([id, list]): [string, DashboardPreset] => [id, { id, blocks: list }]),
  ),
  byFamily: familyPresets,
}

/** The blocks of a kind of business, in the order in which they stand. */
export function resolveDashboardPreset(key: string, group: BusinessGroup | string): DashboardPreset {
  // The most specific match wins, and the key is tried as a family name before the group is.
  // 'bistro' in 'food' misses twice and gets the food preset by its group, while 'tailor' in
  // 'service' ends at store.
  const { byType, byFamily } = dashboardPresets
  return byType[key] ?? byFamily[key] ?? byFamily[group] ?? store
}

export const tightBlockKinds: ReadonlySet<BlockKind> = new Set([
  'console',
  'getStarted',
  'kpi',
  'refunds',
  'capabilities',
])

export type BlockGroup = { tight: boolean; kinds: BlockKind[] }

/** Small blocks that follow one another stand close together. */
export function groupTightBlocks(kinds: readonly BlockKind[]): BlockGroup[] {
  const groups: BlockGroup[] = []
  for (const kind of kinds) {
    const tight = tightBlockKinds.has(kind)
    // Just the latest group can grow, which keeps the order; on the first pass there is none, so a
    // group is started. The shop list opens with five tight blocks and goes on with seven loose
    // ones, which are not joined with each other, so it makes 8 groups.
    const last = groups.at(-1)
    if (tight && last?.tight) last.kinds.push(kind)
    else groups.push({ tight, kinds: [kind] })
  }
  return groups
}
