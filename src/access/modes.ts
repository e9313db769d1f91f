/** `simple` shows the daily screens of the store's business type, `full` everything the person may open. */
export type UiMode = 'simple' | 'full'

/** What decides which pages the menus show. Seeing a page in the menu never grants access to it. */
export type VisibilityContext = {
  businessType: string
  baseKind: string
  features: Readonly<Record<string, boolean>>
  enabledPaths: ReadonlySet<string>
  hiddenPaths: ReadonlySet<string>
}

/** Store settings that carry the mode and what the store shows or hides against it. */
export const uiModeSetting = 'ui_mode'
export const enabledPathsSetting = 'ui_enabled_paths'
export const hiddenPathsSetting = 'ui_hidden_paths'

/** Keys are paths, and `sys:` with a system's id. */
const systemKey = (system: string) => `sys:${system}`

export function isUiMode(value: unknown): value is UiMode {
  return value === 'simple' || value === 'full'
}

/** An accounting office has no simple mode: it would be empty. */
export function effectiveUiMode(mode: UiMode, baseKind: string): UiMode {
  return baseKind === 'accounting' ? 'full' : mode
}

export function isPathVisible(path: string, mode: UiMode, context: VisibilityContext): boolean {
  if (context.hiddenPaths.has(path)) return false
  return context.enabledPaths.has(path) || simpleModeShowsPath(path, mode, context)
}

export function isSystemVisible(
  system: string,
  currentSystem: string,
  mode: UiMode,
  context: VisibilityContext,
): boolean {
  if (system === 'retail' || system === currentSystem) return true
  if (context.hiddenPaths.has(systemKey(system))) return false
  return context.enabledPaths.has(systemKey(system)) || effectiveUiMode(mode, context.baseKind) === 'full'
}

export function simpleModeShowsPath(
  path: string,
  mode: UiMode,
  { businessType, baseKind, features }: Pick<VisibilityContext, 'businessType' | 'baseKind' | 'features'>,
): boolean {
  if (effectiveUiMode(mode, baseKind) === 'full' || !simpleModeOptionalPaths.has(path)) return true
  switch (path) {
    case '/serial-numbers':
      return features.serials === true
    case '/batches':
      return features.expiry === true || ['pharmacy', 'hospital'].includes(businessType)
    case '/price-lists':
      return features.wholesale === true
    case '/loyalty':
      return businessType === 'cafe'
    case '/tax-aging-reports':
      return ['wholesale', 'building_materials', 'spare_parts'].includes(businessType)
    default:
      return false
  }
}

export type PathVisibilityChange = {
  key: string
  visible: boolean
  mode: UiMode
  ctx: Pick<VisibilityContext, 'businessType' | 'baseKind' | 'features'>
  enabledPaths: ReadonlySet<string>
  hiddenPaths: ReadonlySet<string>
}

/** Only what differs from the default is kept, so that a later change of mode still moves everything else. */
export function togglePathVisibility(change: PathVisibilityChange): {
  enabledPaths: Set<string>
  hiddenPaths: Set<string>
} {
  const { key, visible, mode, ctx } = change
  const enabledPaths = new Set(change.enabledPaths)
  const hiddenPaths = new Set(change.hiddenPaths)
  const shownByDefault = key.startsWith('sys:')
    ? effectiveUiMode(mode, ctx.baseKind) === 'full'
    : simpleModeShowsPath(key, mode, ctx)
  enabledPaths.delete(key)
  hiddenPaths.delete(key)
  if (visible && !shownByDefault) enabledPaths.add(key)
  if (!visible && shownByDefault) hiddenPaths.add(key)
  return { enabledPaths, hiddenPaths }
}

/** Whether the settings screen offers the page or system to this store as something to show or hide. */
export function isNavPathOffered(
  businessType: string,
  baseKind: string,
  key: string,
  features: Readonly<Record<string, boolean>>,
  enabledPaths?: ReadonlySet<string>,
): boolean {
  if (enabledPaths?.has(key)) return true
  if (baseKind === 'accounting' || businessType === 'accounting') return accountingNavPaths.has(key)
  const trades = features.wholesale === true || tradeBusinessTypes.has(businessType)
  switch (key) {
    case '/batches':
      return features.expiry === true
    case '/serial-numbers':
      return features.serials === true
    case '/price-lists':
      return trades
    case '/leads':
      return trades || features.quotations === true
    default:
      return alwaysOfferedNavPaths.has(key) || businessType === 'general'
  }
}

/** Reads a setting that holds paths: a JSON list, or texts with commas between them. */
export function parsePathSet(text: string | null | undefined): Set<string> {
  if (!text?.trim()) return new Set()
  try {
    const list: unknown = JSON.parse(text)
    if (Array.isArray(list))
      return new Set(list.filter((key): key is string => typeof key === 'string' && key.trim() !== ''))
  } catch {
    // Not JSON: the list with commas.
  }
  return new Set(cleanKeys(text.split(',')))
}

export function serializePathSet(keys: Iterable<string>): string {
  const list = [...new Set(cleanKeys(keys))].sort()
  return list.length > 0 ? JSON.stringify(list) : ''
}

const cleanKeys = (keys: Iterable<string>) => [...keys].map((key) => key.trim()).filter(Boolean)

/** The simple mode hides these unless the business type, a feature or the store itself shows them. */
export const simpleModeOptionalPaths: ReadonlySet<string> = new Set([
  '/supplier-returns',
  '/stock-ledger',
  '/batches',
  '/serial-numbers',
  '/stock-transfers',
  '/branches',
  '/coupons',
  '/price-lists',
  '/loyalty',
  '/leads',
  '/whatsapp',
  '/tax-aging-reports',
  '/activity-log',
  '/tax-rates',
  '/print-templates',
])

export const alwaysOfferedNavPaths: ReadonlySet<string> = new Set([
  'sys:accounting',
  'sys:employees',
  '/coupons',
  '/loyalty',
  '/whatsapp',
  '/branches',
  '/stock-transfers',
  '/supplier-returns',
  '/stock-ledger',
  '/tax-aging-reports',
  '/tax-rates',
  '/print-templates',
  '/activity-log',
])

const accountingNavPaths: ReadonlySet<string> = new Set([
  'sys:employees',
  '/tax-rates',
  '/print-templates',
  '/activity-log',
])

/** Types that sell to other businesses, and so are offered price lists and leads without a feature. */
export const tradeBusinessTypes: ReadonlySet<string> = new Set([
  'general',
  'wholesale',
  'building_materials',
  'spare_parts',
  'electronics',
  'home_decor',
  'jewelry_gifts',
  'stationery',
  'hospital',
  'coffee_dates',
])
