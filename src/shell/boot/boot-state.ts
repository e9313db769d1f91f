import { create } from 'zustand'

/** How far the start has come. It outlives the components, which a change of language builds anew. */
export const useBootState = create<{
  phase: 'boot' | 'ready'
  /** Why this address has no store, in words for the login screen. */
  tenantError: string | null
  /** Queries wait until those kept on the device are back in the cache. */
  restoringQueries: boolean
}>()(() => ({ phase: 'boot', tenantError: null, restoringQueries: false }))
