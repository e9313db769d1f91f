import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { serial } from '#src/core/single-flight.ts'
import { getSyncEngine, type SyncEngine } from '#src/core/sync-status.ts'
import { type Finding, journal, type UnreadPosting, unlessSending } from '#src/offline/journal.ts'
import { firstOfRefund, settleRefund } from '../sales/interrupted-refunds.ts'
import { firstOfSale, settleSale } from '../sales/interrupted-sales.ts'
import { interruptedClosing } from '../shifts/interrupted-closings.ts'
import { findingOf, hide, tell } from './interrupted-store.ts'

type Kind = {
  /** At once, before anybody is asked. */
  first: (entry: never) => Finding
  settle?: (api: ApiClient, engine: SyncEngine, entry: never) => Promise<Finding>
}

const kinds: Readonly<Record<string, Kind>> = {
  sale: { first: firstOfSale, settle: settleSale },
  refund: { first: firstOfRefund, settle: settleRefund },
  shift_close: { first: interruptedClosing },
}

/**
 * Tells whoever is signed in of all that was cut off on this device, at once and before somebody does it again, and finds
 * out what became of it.
 */
export async function tellInterrupted(api: ApiClient): Promise<void> {
  const engine = getSyncEngine()
  const userId = useAppStore.getState().session?.user.id
  if (!engine || !userId) return
  const isStillHere = () => useAppStore.getState().session?.user.id === userId
  const entries = (await journal.cutOff(engine.tenantId)).filter(
    // What was refused lies in its own cashier's cart.
    (entry) => kinds[entry.kind] && (entry.refusal === undefined || entry.userId === userId),
  )
  if (!isStillHere()) return
  for (const entry of entries) {
    if (!findingOf(entry.id)) tell(entry.id, kinds[entry.kind]?.first(entry as never))
  }
  await settleAll(api, engine, entries, isStillHere)
}

const askAgainMs = 20_000
let askingAgain: ReturnType<typeof setTimeout> | undefined

const settleAll = serial(
  async (
    api: ApiClient,
    engine: SyncEngine,
    entries: readonly UnreadPosting[],
    isStillHere: () => boolean,
  ): Promise<void> => {
    clearTimeout(askingAgain)
    const unknown: UnreadPosting[] = []
    for (const one of entries) {
      const { tenantId, id, kind } = one
      const known = findingOf(id)
      // A sale that waited here when it was told may have its final number by now.
      const isSettled = known && known.state !== 'unknown' && !known.sold?.pending
      if (!isStillHere() || isSettled) continue
      const finding = await unlessSending(id, async () => {
        // Its own page may have ended it since the list was read.
        const entry = await journal.find({ tenantId, id })
        return entry ? kinds[kind]?.settle?.(api, engine, entry as never) : null
      }).catch((failure) => {
        console.warn('What became of a posting that was cut off is not known yet', failure)
        return undefined
      })
      if (finding === null) hide(id)
      else if (finding && finding.state !== 'unknown' && isStillHere()) tell(id, finding)
      else if (kinds[kind]?.settle) unknown.push(one)
    }
    // A line that comes back asks by itself; a server in trouble behind one that holds has to be asked again.
    if (unknown.length > 0 && !engine.isOffline && isStillHere()) {
      askingAgain = setTimeout(() => void settleAll(api, engine, unknown, isStillHere), askAgainMs)
    }
  },
)
