import { persistQueryClientRestore, persistQueryClientSubscribe } from '@tanstack/react-query-persist-client'
import { isSupportPreview } from '#src/auth/support-preview.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { appVersion } from '#src/core/app-version.ts'
import { queryClient } from '#src/core/query-client.ts'
import { type Session, sessionPermissions, sessionRole } from '#src/core/session.ts'
import { isOfflineDbAvailable } from '#src/offline/database.ts'
import {
  createQueryPersister,
  flushPersisterOnHide,
  purgeRestrictedQueries,
  type QueryPersister,
  queryPersistOptions,
} from '#src/offline/query-persistence.ts'
import { ownLists, queryStoreOf } from '#src/offline/query-store.ts'
import { isTillList } from '#src/offline/till-lists.ts'
import { useBootState } from './boot-state.ts'
import { onUserChange } from './user-change.ts'

type KeptQueries = { options: Parameters<typeof persistQueryClientRestore>[0]; stop(): void }

/** The lists of the till, for whoever comes. A page has one store, so it has one such copy. */
let ofTill: KeptQueries | undefined
/** All others, for the one who has read them. */
let ofPerson: KeptQueries | null = null

onUserChange(() => {
  ofPerson?.stop()
  ofPerson = null
})

/** Puts the last lists and reports back into the query cache, but for what the user's role may not see. */
export async function restoreKeptQueries(storeSlug: string | null): Promise<void> {
  useBootState.setState({ restoringQueries: true })
  const { session } = useAppStore.getState()
  const storeKey = storeSlug ?? 'default'
  try {
    ofTill ??= keepQueries(createQueryPersister(`till_lists:${storeKey}`), isTillList, {
      // Nobody can read them again without a line, so they stay in memory while no page shows them.
      hydrateOptions: { defaultOptions: { queries: { gcTime: Number.POSITIVE_INFINITY } } },
    })
    ofPerson?.stop()
    ofPerson = keepOwnQueries(session, storeKey)
    await Promise.all([ofTill, ofPerson].map((kept) => kept && persistQueryClientRestore(kept.options)))
  } catch (failure) {
    console.warn('The lists kept on this device could not be read', failure)
  } finally {
    const { session: present } = useAppStore.getState()
    purgeRestrictedQueries(
      queryClient,
      present ? { role: sessionRole(present), permissions: sessionPermissions(present) } : undefined,
    )
    void queryClient.invalidateQueries()
    useBootState.setState({ restoringQueries: false })
  }
}

function keepOwnQueries(session: Session | null, storeKey: string): KeptQueries | null {
  if (!session || isSupportPreview(session) || !isOfflineDbAvailable()) return null
  const { id } = session.user
  const persister = createQueryPersister(`${ownLists}${storeKey}:${id}`, undefined, {
    store: queryStoreOf(id),
  })
  const isHere = () => useAppStore.getState().session?.user.id === id
  const restoreClient = async () => {
    const client = await persister.restoreClient()
    return isHere() ? client : undefined
  }
  return keepQueries({ ...persister, restoreClient }, (queryKey) => !isTillList(queryKey))
}

/** From now on these lists of the cache are also kept on the device. */
function keepQueries(
  persister: QueryPersister,
  isKept: typeof isTillList,
  more: Partial<KeptQueries['options']> = {},
): KeptQueries {
  const options = { queryClient, ...queryPersistOptions(persister, appVersion, isKept), ...more }
  const ends = [flushPersisterOnHide(persister), persistQueryClientSubscribe(options)]
  return { options, stop: () => ends.forEach((end) => void end()) }
}
