import { isUiMode, uiModeSetting } from '#src/access/modes.ts'
import { uiModeStore } from '#src/access/ui-mode.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { bootExtensions } from '#src/extensions/boot.ts'
import { type BootCacheEntry, readBootCache, writeBootCache } from './boot-cache.ts'
import {
  loadBusinessProfile,
  loadChangedSettings,
  loadStoreSettings,
  readAllSettingsNext,
  type Settings,
} from './store-data.ts'

/** The store's settings go over the platform's, key by key. */
export function applyStoreData({ settings = {}, profile }: BootCacheEntry): void {
  const store = useAppStore.getState()
  if (Object.entries(settings).some(([key, value]) => store.settings[key] !== value)) {
    store.setSettings({ ...store.settings, ...settings })
  }
  const mode = settings[uiModeSetting]
  if (isUiMode(mode)) uiModeStore.getState().setUiMode(mode)
  if (profile && JSON.stringify(profile) !== JSON.stringify(store.profile)) store.setProfile(profile)
  if (settings.currency && settings.currency !== store.currency.code) store.setCurrency(settings.currency)
}

/** What an owner changes is everywhere within a minute, the slowest request included. */
const everyMs = 45_000

let follows = false

/** Keeps this device at what others change in the store's settings and features, for as long as the page is open. */
export function followStore(api: ApiClient): void {
  if (follows) return
  follows = true
  // An owner changes a setting in one window and goes back to the till in another.
  window.addEventListener('focus', () => void refreshStore(api, loadStoreSettings))
  setInterval(() => {
    if (document.visibilityState === 'visible') void refreshStore(api.behind, loadChangedSettings)
  }, everyMs)
}

/** Never fails: what cannot be had stays as it is until the next time. */
export async function refreshStore(
  api: ApiClient,
  loadSettings: (api: ApiClient) => Promise<Settings>,
): Promise<void> {
  const asked = useAppStore.getState()
  const { uiMode } = uiModeStore.getState()
  if (!asked.session || !asked.online) return
  const [readSettings, readProfile] = await Promise.all([
    loadSettings(api).catch((): Settings => ({})),
    loadBusinessProfile(api).catch(() => undefined),
  ])
  const before = useAppStore.getState()
  if (before.session?.user.id !== asked.session.user.id) return
  // What was changed in this window meanwhile is newer than the answer.
  const isNews = (key: string) =>
    before.settings[key] === asked.settings[key] &&
    (key !== uiModeSetting || uiModeStore.getState().uiMode === uiMode)
  const settings = Object.fromEntries(Object.entries(readSettings).filter(([key]) => isNews(key)))
  if (Object.keys(settings).length < Object.keys(readSettings).length) readAllSettingsNext()
  const profile = before.profile === asked.profile ? readProfile : undefined
  applyStoreData({ settings, profile })
  const now = useAppStore.getState()
  if (now.settings === before.settings && now.profile === before.profile) return
  // For a start without a network.
  writeBootCache({ settings: { ...readBootCache()?.settings, ...settings }, ...(profile && { profile }) })
  if (now.profile !== before.profile) await bootExtensions(api)
}
