import type { ApiClient } from '#src/core/api-client.ts'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { scheduleVaultSave } from './recovery-vault.ts'

const prefsKey = 'vantu_pos_device_prefs'

let watching = false

/**
 * Keeps a second copy of this device's preferences with the user's account, so that a reinstalled till finds its
 * printer again. Never fails.
 */
export async function syncDevicePrefs(api: ApiClient): Promise<void> {
  try {
    const user = asMap(await api.auth('/user', undefined, { method: 'GET' }))
    const kept = asMap(user.user_metadata).pos_device_prefs
    const own = ownState()
    if (isSetUp(own)) {
      await send(api, own)
    } else if (isMap(kept)) {
      writeStoredText(prefsKey, JSON.stringify({ state: kept, version: 0 }))
      await useDevicePrefs.persist.rehydrate()
      scheduleVaultSave()
    }
  } catch {
    // The copy is a convenience: the next start tries again.
  }
  if (watching) return
  watching = true
  let seen = readStoredText(prefsKey)
  setInterval(() => {
    const now = readStoredText(prefsKey)
    if (!now || now === seen) return
    seen = now
    scheduleVaultSave()
    send(api, ownState()).catch(() => {
      // Sent again with the next change, or at the next start.
    })
  }, 8_000)
}

/**
 * Only a device that has stored none takes the account's preferences; any other gives its own. Whoever signs in may come
 * from a till with another printer.
 */
const isSetUp = (state: Record<string, unknown>) => Object.keys(state).length > 0

async function send(api: ApiClient, state: Record<string, unknown>): Promise<void> {
  await api.auth('/user', { data: { pos_device_prefs: state } }, { method: 'PUT' })
}

function ownState(): Record<string, unknown> {
  try {
    return asMap(asMap(JSON.parse(readStoredText(prefsKey) ?? '')).state)
  } catch {
    return {}
  }
}

const isMap = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const asMap = (value: unknown): Record<string, unknown> => (isMap(value) ? value : {})
