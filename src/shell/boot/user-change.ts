import { useLockStore } from '#src/auth/lock-store.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { queryClient } from '#src/core/query-client.ts'

const resets = new Set<() => void>()

/** For what a user leaves in memory. It is called while the user changes, so it must not wait for anything. */
export function onUserChange(reset: () => void): void {
  resets.add(reset)
}

/** Nobody finds the last user's cart, lists or tabs, neither after a sign-out nor after a direct change. */
export function watchUserChange(): () => void {
  return useAppStore.subscribe(({ session, tenant }, before) => {
    if (!before.session || before.session.user.id === session?.user.id) return
    queryClient.clear()
    for (const reset of resets) reset()
    useLockStore.getState().unlock()
    if (session) return
    const { reset, setTenant } = useAppStore.getState()
    reset()
    // The login screen keeps its store, in the store's own currency.
    setTenant(tenant)
  })
}
