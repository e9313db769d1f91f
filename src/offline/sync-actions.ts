import type { QueryClient } from '@tanstack/react-query'
import type { ApiClient } from '#src/core/api-client.ts'
import { flushOutbox } from './outbox.ts'
import { prefetchBackOffice } from './prefetch.ts'
import { persistRecoveryVault } from './recovery-vault.ts'
import type { SyncEngine } from './sync-engine.ts'

/** Posts all that waits. Fails with the reason when the server refused something or something is left over. */
export async function postNow(api: ApiClient, queries: QueryClient, engine: SyncEngine): Promise<void> {
  const copied = engine.state.lastSnapshotAt
  const sales = await engine.syncNow()
  const outbox = await flushOutbox(api, engine.tenantId)
  // Not awaited: what open screens read pauses with the line, for as long as that is gone.
  void queries.invalidateQueries()
  assertReached(engine)
  // Also what the server refused earlier: it is in no book yet.
  const left = [...(await engine.queue.list('failed')), ...(await engine.queue.list('pending'))]
  if (left.length > 0) throw new Error(sales.lastError ?? left[0]?.lastError ?? leftOver)
  if (outbox.lastError) throw new Error(outbox.lastError)
  assertRenewed(engine, copied)
}

/** Renews what this device needs without a network. Fails with the reason when the catalogue copy is the old one. */
export async function refreshLocalData(
  api: ApiClient,
  queries: QueryClient,
  engine: SyncEngine,
): Promise<void> {
  const copied = engine.state.lastSnapshotAt
  await engine.refreshSnapshot()
  await prefetchBackOffice(api, queries)
  await persistRecoveryVault()
  assertReached(engine)
  assertRenewed(engine, copied)
}

const leftOver = 'بقيت عمليات لم تُرحَّل — راجع الفواتير المعلّقة'

function assertReached(engine: SyncEngine): void {
  if (engine.isOffline) throw new Error('لا يزال الاتصال مقطوعاً — سيُعاد تلقائياً عند العودة')
}

function assertRenewed({ state }: SyncEngine, copiedBefore: string | null): void {
  if (state.lastSnapshotAt === copiedBefore) throw new Error(state.lastError ?? 'تعذّر تحديث البيانات المحلية')
}
