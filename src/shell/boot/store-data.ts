import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { type BusinessProfile, parseBusinessProfile } from '#src/core/tenant.ts'
import { settingsOf } from '#src/domain/settings/store-settings.ts'
import { readBootCache, writeBootCache } from './boot-cache.ts'

export type Settings = Record<string, string>

const readSettings = async (api: ApiClient, table: string): Promise<Settings> =>
  settingsOf(await api.select(table, { select: 'key,value' }))

/** What the platform tells everybody, signed in or not. */
export const loadPublicPlatformSettings = (api: ApiClient): Promise<Settings> =>
  readSettings(api, 'public_platform_settings')

export const loadStoreSettings = (api: ApiClient): Promise<Settings> => readSettings(api, 'settings')

/** When the newest setting was written that this person has read here. The next one may begin with an older copy. */
let newest = { reader: '', writtenAt: '' }

/** What was read last is not used: it may come again. */
export function readAllSettingsNext(): void {
  newest = { reader: '', writtenAt: '' }
}

/** What others have changed. A logo may be large and every till asks once a minute, so only what is new is read. */
export async function loadChangedSettings(api: ApiClient): Promise<Settings> {
  const reader = useAppStore.getState().session?.user.id ?? ''
  const since = newest.reader === reader ? newest.writtenAt : ''
  const rows = await api.select('settings', {
    select: 'key,value,updated_at',
    order: 'updated_at.asc',
    ...(since && { filters: { updated_at: `gt.${since}` } }),
  })
  const last = rows.at(-1) as { updated_at?: unknown } | undefined
  newest = { reader, writtenAt: String(last?.updated_at ?? since) }
  const changed = settingsOf(rows)
  // What was saved in this window is no news to it, but its next start without a network needs that too.
  if (last) writeBootCache({ settings: { ...readBootCache()?.settings, ...changed } })
  const known = useAppStore.getState().settings
  return Object.fromEntries(Object.entries(changed).filter(([key, value]) => known[key] !== value))
}

export const loadBusinessProfile = async (api: ApiClient): Promise<BusinessProfile> =>
  parseBusinessProfile(await api.rpc('tenant_business_profile'))
