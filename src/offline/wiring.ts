import { sendLateSignOuts } from '#src/auth/late-sign-outs.ts'
import { useLockStore } from '#src/auth/lock-store.ts'
import { isSupportPreview } from '#src/auth/support-preview.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { clockLag, onClockLag } from '#src/core/server-clock.ts'
import { isConfirmed, type Session } from '#src/core/session.ts'
import { getSyncEngine, useSyncStatus } from '#src/core/sync-status.ts'
import { browserHost, throttled } from './host.ts'
import { tellOfLostSales } from './lost-sales.ts'
import { flushOutbox } from './outbox.ts'
import { outboxStore } from './outbox-counts.ts'
import { probeServer } from './probe.ts'
import { scheduleVaultSave } from './recovery-vault.ts'
import { offlineServices } from './services.ts'
import { offlineSnapshotApi } from './snapshot.ts'
import { asNobody, authorityFor, isWelcome, missingSession, speaksByWordAlone } from './store-session.ts'
import { type SyncEngine, startSyncEngine } from './sync-engine.ts'

/** Engines that have their listeners already. */
export const attachedSyncEngines = new WeakSet<SyncEngine>()

/** The running engine of the store, started when there is none; null without a store, a local database or the right to write. */
export async function startOfflineSync(
  api: ApiClient,
  tenantId: string | null | undefined,
): Promise<SyncEngine | null> {
  if (!tenantId || isSupportPreview(useAppStore.getState().session)) return null
  const services = offlineServices()
  const assertSession = () => {
    const refusal = missingSession(tenantId)
    if (refusal) throw refusal
  }
  const engine = await startSyncEngine({
    tenantId,
    async probe() {
      const reached = await probeServer(api.apiOrigin)
      useLockStore.setState({ renewalDue: reached && !isWelcome() })
      // Neither waits for the next cashier's password.
      if (reached && speaksByWordAlone(tenantId)) {
        void postByWord(api, tenantId)
        void sendLateSignOuts(api)
      }
      return reached && isWelcome()
    },
    isWelcome,
    async postNeeds() {
      if (!speaksByWordAlone(tenantId)) assertSession()
      return flushOutbox(api, tenantId, 'pre_sales')
    },
    async poster({ sale, items, offlineRef, userId, signed = null }) {
      const isByWord = signed !== null && speaksByWordAlone(tenantId)
      if (!isByWord) assertSession()
      const { session } = useAppStore.getState()
      const inMakersName = isByWord || authorityFor({ userId, signed }, session) === 'signature'
      const posted = await services.postSale(
        isByWord ? asNobody(api) : api,
        { ...sale, offline_ref: offlineRef, offline_synced: true },
        items,
        inMakersName ? signed : null,
      )
      // The next sale does not wait for the tax authority.
      if (posted.saleId && !isByWord) void services.signSale(api, posted.saleId)
      return posted
    },
    async fetchSnapshot() {
      assertSession()
      // The new copy replaces the old one whole, so customers made offline must be on the server by then. What the
      // server could not take at first gets its next try here: a till may stay online for weeks.
      await flushOutbox(api, tenantId)
      return offlineSnapshotApi.snapshot(api.behind)
    },
    onLostSales: tellOfLostSales,
    recordAudit: (entry) => services.recordActivity(api, entry),
  })
  if (!engine) return null
  services.attachQueuedStock(engine)
  void outboxStore.getState().refresh(tenantId)
  if (!attachedSyncEngines.has(engine)) {
    attachedSyncEngines.add(engine)
    attach(engine, api)
  }
  return engine
}

/** What waits here doesn't wait for the next cashier's password, where its makers have signed it. */
async function postByWord(api: ApiClient, tenantId: string): Promise<void> {
  const engine = getSyncEngine()
  if (engine?.tenantId !== tenantId) return
  try {
    await engine.queue.flush()
    await flushOutbox(api, tenantId)
  } catch (failure) {
    console.warn('What waits could not be read', failure)
  }
}

function attach(engine: SyncEngine, api: ApiClient): void {
  const { tenantId } = engine
  const postOutbox = () =>
    flushOutbox(api, tenantId)
      .then(() => offlineServices().afterPosting(api))
      .catch((failure) => console.warn('The outbox could not be read', failure))
  const refreshCounts = throttled(browserHost, 1_000, () => void outboxStore.getState().refresh(tenantId))

  engine.queue.subscribe(() => {
    refreshCounts()
    scheduleVaultSave()
  })
  useSyncStatus.subscribe(({ status }, before) => {
    if (status !== 'online' || before.status === 'online') return
    // Let the run that brought the connection back end its own postings first.
    setTimeout(() => {
      if (engine.state.status === 'online' && getSyncEngine() === engine) void postOutbox()
    }, 600)
  })
  useAppStore.subscribe(({ session }, before) => {
    if (session === before.session || getSyncEngine() !== engine) return
    if (!isWelcome() || (session === null && engine.isOffline)) {
      // Whether it is time to ask for the password, or the till was offline only because nobody had given it.
      void engine.checkNow()
    } else if (session === null) {
      void postByWord(api, tenantId)
    } else if (isNewcomer(session, before.session)) {
      // Whatever the last one left goes out at once, also what would wait for its next attempt.
      engine
        .syncNow()
        .then(postOutbox)
        .catch((failure) => console.warn('The sale queue could not be read', failure))
    }
  })
  const reportClock = () => {
    if (clockLag() === 0 || getSyncEngine() !== engine) return
    api.behind
      .rpc('report_device_clock', { p_shown: new Date().toISOString() })
      .catch((failure) => console.warn('Nobody was told of the wrong clock', failure))
  }
  onClockLag(reportClock)
  reportClock()
  if (engine.state.status === 'online') {
    engine
      .flush()
      .then(postOutbox)
      .catch((failure) => console.warn('The sale queue could not be read', failure))
  }
}

/** The server has just confirmed somebody: another person, or one whom only this device had recognised. */
const isNewcomer = (session: Session | null, before: Session | null) =>
  session !== null && (before === null || before.user.id !== session.user.id || !isConfirmed(before))

/** Loads the screens of sales ahead of use, for the time when the network is gone. */
export const preloadSalesPage = (): Promise<unknown> => offlineServices().loadSalesPage()
