import type { ApiClient } from '#src/core/api-client.ts'
import { type BusinessProfile, parseBusinessProfile } from '#src/core/tenant.ts'

export type Settings = Record<string, string>

async function settingsOf(api: ApiClient, table: string): Promise<Settings> {
  const rows = (await api.select(table, { select: 'key,value' })) as { key?: unknown; value?: unknown }[]
  return Object.fromEntries(
    rows.filter(({ key }) => key).map(({ key, value }) => [String(key), String(value ?? '')]),
  )
}

/** What the platform tells everybody, signed in or not. */
export const loadPublicPlatformSettings = (api: ApiClient): Promise<Settings> =>
  settingsOf(api, 'public_platform_settings')

export const loadStoreSettings = (api: ApiClient): Promise<Settings> => settingsOf(api, 'settings')

export const loadBusinessProfile = async (api: ApiClient): Promise<BusinessProfile> =>
  parseBusinessProfile(await api.rpc('tenant_business_profile'))
