/*
 * Keeps the status, last error and recent log of each extension in one store, written through
 * addonRuntime from anywhere and read in components through useAddonRuntime.
 */
import { create } from 'zustand'

/** How an extension is doing since it was last started. */
export type AddonRuntimeState = {
  status: 'idle' | 'starting' | 'ready' | 'error'
  error: string | null
  /** The newest 20 lines, the oldest first. */
  log: readonly string[]
}

const notStarted: AddonRuntimeState = { status: 'idle', error: null, log: [] }

export const useAddonRuntimeStore = create<{ runtime: Readonly<Record<string, AddonRuntimeState>> }>(() => ({
  runtime: {},
}))

export const addonRuntime = {
  get: (key: string): AddonRuntimeState => useAddonRuntimeStore.getState().runtime[key] ?? notStarted,

  patch(key: string, changes: Partial<AddonRuntimeState>): void {
    useAddonRuntimeStore.setState(({ runtime }) => ({
      runtime: { ...runtime, [key]: { ...(runtime[key] ?? notStarted), ...changes } },
    }))
  },

  log(key: string, text: string): void {
    const line = `${new Date().toLocaleTimeString('ar-SA')} — ${text}`
    // With 20 lines already kept, the new one makes 21 and the oldest drops out.
    addonRuntime.patch(key, { log: [...addonRuntime.get(key).log, line].slice(-20) })
  },

  reset: (): void => useAddonRuntimeStore.setState({ runtime: {} }),
}

export function useAddonRuntime(key: string): AddonRuntimeState {
  // The shared notStarted keeps the selector's result identical between calls; a fresh object here
  // would look like a change each time and make the component render again.
  return useAddonRuntimeStore(({ runtime }) => runtime[key] ?? notStarted)
}
