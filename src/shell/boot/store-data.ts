import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { type BusinessProfile, parseBusinessProfile } from '#src/core/tenant.ts'
import { settingsOf } from '#src/domain/settings/store-settings.ts'

export type Settings = Record<string, string>

const readSettings = async (api: ApiClient, table: string): Promise<Settings> =>
  settingsOf(await api.select(table, { select: 'key,value' }))

/** What the platform tells everybody, signed in or not. */
export const loadPublicPlatformSettings = (api: ApiClient): Promise<Settings> =>
  readSettings(api, 'public_platform_settings')

export const loadStoreSettings = (api: ApiClient): Promise<Settings> => readSettings(api, 'settings')

/** When the newest setting that this page has read was written. */
let newest = ''

/** What others have changed. A logo may be large and every till asks once a minute, so only what is new is read. */
export async function loadChangedSettings(api: ApiClient): Promise<Settings> {
  const rows = await api.select('settings', {
    select: 'key,value,updated_at',
    order: 'updated_at.asc',
    ...(newest && { filters: { updated_at: `gt.${newest}` } }),
  })
  newest = String((rows.at(-1) as { updated_at?: unknown } | undefined)?.updated_at ?? newest)
  const known = useAppStore.getState().settings
  return Object.fromEntries(Object.entries(settingsOf(rows)).filter(([key, value]) => known[key] !== value))
}

export const loadBusinessProfile = async (api: ApiClient): Promise<BusinessProfile> =>
  parseBusinessProfile(await api.rpc('tenant_business_profile'))
