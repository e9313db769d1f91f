import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { activityRecorder } from '#src/domain/activity/activity-recorder.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { heldAudits } from '#src/offline/held-audits.ts'
import { browserHost } from '#src/offline/host.ts'

/**
 * Puts on record that the cash drawer is opened without a sale. Without a connection the line waits on the device. Never
 * fails, so that nobody need wait for it with the paper.
 */
export async function recordDrawer(api: ApiClient, details: string, saleId = ''): Promise<void> {
  const entry = { action: 'drawer_opened', entity: saleId && 'sale', entityId: saleId, details }
  try {
    await activityRecorder.record(api, entry)
  } catch (failure) {
    const tenantId = useAppStore.getState().tenant?.id
    if (!tenantId || !isConnectivityError(failure)) return
    await heldAudits(tenantId, browserHost)
      .add(entry)
      .catch((lost) => console.warn('An opened drawer could not be put on record', lost))
  }
}

/** The same for paper with which this device opens the drawer. */
export async function recordPrintedDrawer(api: ApiClient, details: string, saleId?: string): Promise<void> {
  if (useDevicePrefs.getState().openCashDrawer) await recordDrawer(api, details, saleId)
}
