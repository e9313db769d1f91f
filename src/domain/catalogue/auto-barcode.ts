import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { serial } from '#src/core/single-flight.ts'
import { settingsOf } from '../settings/store-settings.ts'
import { productsApi } from './products.ts'

type Settings = Readonly<Record<string, string | undefined>>

/** The next free codes of the store's own numbering; its counter is saved before they are handed out. */
export async function nextAutoBarcodes(
  api: ApiClient,
  settings: Settings,
  inUse: ReadonlySet<string>,
  count = 1,
  prefix = storeSetting('barcode_prefix', settings),
): Promise<{ codes: string[]; counter: number }> {
  const width = storeSetting('barcode_digits', settings) || 6
  let counter = storeSetting('barcode_counter', settings)
  const codes: string[] = []
  while (codes.length < count) {
    counter += 1
    const code = prefix + String(counter).padStart(width, '0')
    if (!inUse.has(code)) codes.push(code)
  }
  await api.insert('settings', { key: 'barcode_counter', value: String(counter) }, { upsert: true })
  return { codes, counter }
}

/**
 * Codes for the products of a form, which no product has, nor the form itself. One call after the other, so that two
 * never give the same.
 */
export const drawBarcodes = serial(
  async (api: ApiClient, count: number, inForm: readonly string[] = []): Promise<string[]> => {
    const [inUse, saved] = await Promise.all([
      productsApi.allBarcodes(api),
      // A colleague may have drawn codes a moment ago, for products that are still being typed.
      api.select('settings', { filters: { key: 'eq.barcode_counter' } }),
    ])
    for (const code of inForm) inUse.add(code)
    const { settings, patchSetting } = useAppStore.getState()
    const { codes, counter } = await nextAutoBarcodes(
      api,
      { ...settings, ...settingsOf(saved) },
      inUse,
      count,
    )
    patchSetting('barcode_counter', String(counter))
    return codes
  },
)
