import { refreshNativeDeviceInfo } from '#src/core/device.ts'
import { androidPlugins, desktopBridge } from '#src/core/native-shell.ts'

/** Tells the native shell round the page that the application runs: one that hears nothing takes an update back. */
export function bindNativeShell(): void {
  void refreshNativeDeviceInfo()
  void quietly(() => desktopBridge()?.notifyAppReady?.())
  void quietly(() => androidPlugins()?.CapacitorUpdater?.notifyAppReady?.())
}

async function quietly(call: () => unknown): Promise<void> {
  try {
    await call()
  } catch (failure) {
    console.warn('The native shell did not answer', failure)
  }
}
