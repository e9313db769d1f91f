import { type UiMode, uiModeSetting } from '#src/access/modes.ts'
import { managerRoles, normalizeRole } from '#src/access/roles.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { sessionRole } from '#src/core/session.ts'
import { storeSettings } from './store-settings.ts'

/** What a manager chooses for a device becomes the mode of the whole store; anybody else changes theirs alone. */
export function saveUiMode(api: ApiClient, mode: UiMode): void {
  const { session, online } = useAppStore.getState()
  if (!online || !session || !managerRoles.has(normalizeRole(sessionRole(session)))) return
  storeSettings.set(api, uiModeSetting, mode).catch((failure) => {
    // The device has its mode; the store's other devices keep theirs.
    console.warn('The interface mode was not saved for the store', failure)
  })
}
