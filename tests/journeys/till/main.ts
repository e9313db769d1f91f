/*
 * Puts a `till` on the window, for journeys to drive the app through `page.evaluate`. Setup waits
 * until the sync status is ready and has a snapshot, and teardown takes the till away again.
 */
import { useSyncStatus } from '#src/core/sync-status.ts'
import { registerExtensionSource } from '#src/extensions/registry.ts'
import './insurer.tsx'
import './slots.ts'
import type { Till } from './till.ts'

declare global {
  interface Window {
    /** There once the store is open and its goods are on the device. */
    till?: Till | undefined
  }
}

registerExtensionSource({
  id: 'till-for-journeys',
  isEnabled: () => true,
  manifests: [
    {
      key: 'till-for-journeys',
      name: '',
      description: '',
      icon: 'extension',
      offline: { mode: 'partial', note: '' },
      routes: {},
      nav: [],
      slots: {},
      async setup({ api }) {
        const { tillWith } = await import('./till.ts')
        await readyToSell()
        window.till = tillWith(api)
      },
      teardown() {
        window.till = undefined
      },
    },
  ],
})

const readyToSell = () =>
  new Promise<void>((resolve) => {
    const look = () => {
      const { ready, lastSnapshotAt } = useSyncStatus.getState()
      if (!ready || !lastSnapshotAt) return
      stop()
      resolve()
    }
    const stop = useSyncStatus.subscribe(look)
    // The state may be ready already, with no change to come. It must run after `stop` is
    // assigned, because `look` calls it.
    look()
  })
