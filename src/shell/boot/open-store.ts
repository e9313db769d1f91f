import { isSupportPreview } from '#src/auth/support-preview.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { queryClient } from '#src/core/query-client.ts'
import type { Runtime } from '#src/core/runtime.tsx'
import { sessionTenantId } from '#src/core/session.ts'
import { whenIdle } from '#src/core/when-idle.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { tellInterrupted } from '#src/domain/interrupted/interrupted.ts'
import { interruptedStore } from '#src/domain/interrupted/interrupted-store.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { leaveTillWork, resumeTillWork } from '#src/domain/sales/till-work.ts'
import { takeUpClosings } from '#src/domain/shifts/interrupted-closings.ts'
import { recallShift, restoreCurrentShift } from '#src/domain/shifts/restore-shift.ts'
import { addonRegistry } from '#src/extensions/addons.ts'
import { bootExtensions } from '#src/extensions/boot.ts'
import { syncDevicePrefs } from '#src/offline/device-prefs-sync.ts'
import { withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'
import { prefetchBackOffice } from '#src/offline/prefetch.ts'
import { persistRecoveryVault } from '#src/offline/recovery-vault.ts'
import { startOfflineSync } from '#src/offline/wiring.ts'
import { unsavedWork } from '#src/ui/unsaved.ts'
import { isReloadSafe, keepPageWhile } from '../routes/module-reload.ts'
import { loadPage } from '../routes/route-table.ts'
import { loadThroughBootCache, readBootCache } from './boot-cache.ts'
import { applyStoreData, followStore } from './follow-store.ts'
import { restoreKeptQueries } from './kept-queries.ts'
import { registerOfflineParts } from './offline-parts.ts'
import { loadBusinessProfile, loadStoreSettings } from './store-data.ts'
import { onUserChange } from './user-change.ts'

registerOfflineParts()
keepPageWhile(() => cartStore.getState().items.length > 0)
keepPageWhile(() => unsavedWork().length > 0)
onUserChange(() => {
  leaveTillWork()
  interruptedStore.setState({ told: [] })
  cartStore.getState().clear()
  heldSalesStore.getState().setHeld([])
  handoffStore.getState().clear()
})

/** Opened without a line too: where no copy of the application is on the device, they are fetched in time. */
const cashierPages = ['/pos', '/shifts', '/sales']

/** Opens the store for whoever has just signed in, or was signed in when the page started. */
export async function openStore({ api, cfg }: Runtime, prefetchAfterMs: number): Promise<void> {
  void restoreKeptQueries(cfg.tenantSlug)
  await bootstrapTenantData(api)
  const prefetch = () => {
    if (!useAppStore.getState().session) return
    void prefetchBackOffice(api.behind, queryClient)
    if (!isReloadSafe()) for (const path of cashierPages) void loadPage(path).catch(() => undefined)
  }
  // A cheap till still draws its first page by then.
  setTimeout(() => whenIdle(prefetch, 8_000), prefetchAfterMs)
}

/**
 * Loads the store's own data. A device that has it opens at once, and the server's answer replaces it; resolves when
 * the shell can be shown.
 */
export async function bootstrapTenantData(api: ApiClient): Promise<void> {
  useAppStore.getState().setAddons({ enabled: new Set(addonRegistry.map(({ key }) => key)) })
  const kept = readBootCache()
  const renewed = renewStoreData(api)
  if (kept?.settings && kept.profile) {
    applyStoreData(kept)
    await fromDevice(recallShift())
  } else {
    await renewed
  }
  await fromDevice(resumeOwnWork())
  useAppStore.getState().setBootstrapped(true)
  startBehind(api, renewed)
}

/** A browser whose database hangs must still open the till. */
const fromDevice = (reading: Promise<unknown>): Promise<unknown> =>
  withinTime(browserHost, reading, 3_000).catch((failure) =>
    console.warn('What this device knows of the till could not be read', failure),
  )

/** What the signed-in person had in this window's till. */
async function resumeOwnWork(): Promise<void> {
  const { session, tenant } = useAppStore.getState()
  const tenantId = (session && sessionTenantId(session)) || tenant?.id
  if (session && tenantId && !isSupportPreview(session))
    await resumeTillWork({ tenantId, userId: session.user.id })
}

/** Never fails: what cannot be had stays as it is. */
async function renewStoreData(api: ApiClient): Promise<void> {
  const userId = useAppStore.getState().session?.user.id
  const [settings, profile] = await Promise.all([
    loadThroughBootCache('settings', () => loadStoreSettings(api)).catch(() => undefined),
    loadThroughBootCache('profile', () => loadBusinessProfile(api)).catch(() => undefined),
  ])
  if (useAppStore.getState().session?.user.id !== userId) return
  applyStoreData({ settings, profile })
  await restoreCurrentShift(api)
}

/** At the sign-in page, after a restart: what was signed on this device doesn't wait for the next person. */
export async function sendWhatWaits(api: ApiClient, storeId: string): Promise<void> {
  await takeUpClosings(storeId)
  if (!useAppStore.getState().session) await startOfflineSync(api, storeId)
}

function startBehind(api: ApiClient, renewed: Promise<void>): void {
  // Which extensions are on stands in the profile.
  void renewed.then(() => bootExtensions(api))
  followStore(api)
  const { session, tenant } = useAppStore.getState()
  if (isSupportPreview(session)) return
  const storeId = (session && sessionTenantId(session)) || tenant?.id
  startOfflineSync(api, storeId)
    .then(() => tellInterrupted(api))
    .catch((failure) => console.warn('The offline engine did not start', failure))
  void syncDevicePrefs(api)
  void persistRecoveryVault()
}
