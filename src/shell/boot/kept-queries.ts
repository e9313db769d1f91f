import { persistQueryClientRestore, persistQueryClientSubscribe } from '@tanstack/react-query-persist-client'
import { useAppStore } from '#src/core/app-store.ts'
import { appVersion } from '#src/core/app-version.ts'
import { queryClient } from '#src/core/query-client.ts'
import { sessionPermissions, sessionRole } from '#src/core/session.ts'
import {
  createQueryPersister,
  flushPersisterOnHide,
  purgeRestrictedQueries,
  queryPersistOptions,
} from '#src/offline/query-persistence.ts'
import { useBootState } from './boot-state.ts'

type KeptQueries = Parameters<typeof persistQueryClientRestore>[0]

let kept: KeptQueries | undefined

/** Puts the store's last lists and reports back into the query cache, but for what the user's role may not see. */
export async function restoreKeptQueries(storeSlug: string | null): Promise<void> {
  useBootState.setState({ restoringQueries: true })
  try {
    kept ??= keepQueries(storeSlug ?? 'default')
    await persistQueryClientRestore(kept)
  } catch (failure) {
    console.warn('The lists kept on this device could not be read', failure)
  } finally {
    const { session } = useAppStore.getState()
    purgeRestrictedQueries(
      queryClient,
      session ? { role: sessionRole(session), permissions: sessionPermissions(session) } : undefined,
    )
    void queryClient.invalidateQueries()
    useBootState.setState({ restoringQueries: false })
  }
}

/** From now on the cache is also kept on the device. A page has one store, so it has one such copy. */
function keepQueries(storeKey: string): KeptQueries {
  const persister = createQueryPersister(storeKey)
  const options = { queryClient, ...queryPersistOptions(persister, appVersion) }
  flushPersisterOnHide(persister)
  persistQueryClientSubscribe(options)
  return options
}
