import { type QueryKey, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import { useStore } from 'zustand'
import { useAppStore } from '#src/core/app-store.ts'
import { listPendingOutboxOps, outboxStore } from './outbox-counts.ts'
import type { OutboxKind, OutboxOp } from './outbox-op.ts'

/** What waits on this device, oldest first. Once the server has some of it, `refresh` is read again. */
export function useWaitingDocuments(kind: OutboxKind, refresh: readonly QueryKey[]): readonly OutboxOp[] {
  const queries = useQueryClient()
  const tenantId = useAppStore((state) => state.tenant?.id)
  // Anew after every change of the outbox.
  const counts = useStore(outboxStore, (state) => state.byKind)
  const [waiting, setWaiting] = useState<readonly OutboxOp[]>([])

  const readAgain = useEffectEvent(async (next: readonly OutboxOp[]) => {
    const ids = new Set(next.map(({ id }) => id))
    if (waiting.every(({ id }) => ids.has(id))) return
    // Until the lists hold them, they stay in sight as what they were.
    await Promise.all(refresh.map((queryKey) => queries.invalidateQueries({ queryKey })))
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the counts say when to read
  useEffect(() => {
    let isCurrent = true
    void listPendingOutboxOps(tenantId, kind).then(async (next) => {
      if (isCurrent) await readAgain(next)
      if (isCurrent) setWaiting(next)
    })
    return () => {
      isCurrent = false
    }
  }, [tenantId, kind, counts])

  return waiting
}
