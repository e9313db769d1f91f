/** A product that the till shows as a button of its own. */
export type QuickKey = {
  product_id: string
  /** In place of the product's name. */
  label?: string
}

export const quickKeysKey = 'pos_quick_keys'
export const quickKeysEnabledKey = 'pos_quick_keys_enabled'
export const maxQuickKeys = 24

/** The store's setting; a broken one is an empty list. */
export function parseQuickKeys(setting: string | null | undefined): QuickKey[] {
  const keys: QuickKey[] = []
  for (const entry of readList(setting)) {
    const { product_id, label } = (
      typeof entry === 'object' && entry !== null
        ? entry
        : { product_id: typeof entry === 'string' ? entry : '' }
    ) as { product_id?: unknown; label?: unknown }
    const id = String(product_id ?? '')
    if (id === '' || keys.some((key) => key.product_id === id)) continue
    const named = typeof label === 'string' && label.trim() !== '' && { label: label.trim() }
    keys.push({ product_id: id, ...named })
    if (keys.length === maxQuickKeys) break
  }
  return keys
}

function readList(setting: string | null | undefined): unknown[] {
  try {
    const value: unknown = JSON.parse(setting || '[]')
    return Array.isArray(value) ? value : []
  } catch {
    return []
  }
}

export const serializeQuickKeys = (keys: readonly QuickKey[]): string =>
  JSON.stringify(
    keys.slice(0, maxQuickKeys).map(({ product_id, label }) => ({ product_id, ...(label && { label }) })),
  )

/** Trades places with the key so many steps away; without one there, nothing moves. */
export function moveQuickKey(keys: readonly QuickKey[], productId: string, step: number): QuickKey[] {
  const moved = [...keys]
  const from = moved.findIndex((key) => key.product_id === productId)
  const key = moved[from]
  const other = moved[from + step]
  if (key && other) {
    moved[from] = other
    moved[from + step] = key
  }
  return moved
}

/** The setting decides; without one, the business type. */
export const quickKeysEnabled = (usual: boolean, setting: string | null | undefined): boolean =>
  setting === '1' || (setting !== '0' && usual)
