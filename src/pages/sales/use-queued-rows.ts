/*
 * Gives the sales still waiting on this device the shape of register rows, with names for customer
 * and seller. The queue supplies the sales, a second query looks up customer names in the device's
 * snapshot, and a memo joins the two. An effect compares the waiting ids with those of its last
 * run and has the posted sales read again when one is gone.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo, useRef } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { sessionDisplayName } from '#src/core/session.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import type { SalesRegisterRow } from '#src/domain/sales/sales-register.tsx'
import { queuedSaleToRow } from './queued-rows.ts'
import { useSaleQueue } from './use-sale-queue.ts'

/**
 * One map for all renders: a new one as the default each time would make the memo below rebuild
 * the rows on every render.
 */
const nobody: ReadonlyMap<string, string> = new Map()

/** What waits on this device, as rows of the register. When one of them has been posted, the register is read again. */
export function useQueuedSaleRows(): SalesRegisterRow[] {
  const queries = useQueryClient()
  const session = useAppStore((state) => state.session)
  const { data: sales } = useSaleQueue()
  const waiting = useMemo(() => sales?.filter(({ status }) => status !== 'synced'), [sales])

  // Sales without a customer give an empty text, which is dropped, and repeats fall together: c1,
  // c1 and none leave just c1.
  const customerIds = [...new Set(waiting?.map(({ sale }) => String(sale.customer_id ?? '')))].filter(Boolean)
  const { data: customers = nobody } = useQuery({
    queryKey: queryKeys.list('sale_queue', { customerIds }),
    queryFn: async () => {
      const rows = (await getSyncEngine()?.snapshot.customers()) ?? []
      const named = rows.filter(({ id }) => customerIds.includes(String(id)))
      return new Map(named.map(({ id, name }) => [String(id), String(name ?? '')]))
    },
    enabled: customerIds.length > 0,
    networkMode: 'always',
  })

  const before = useRef<string[]>([])
  useEffect(() => {
    // An unread queue must not pass for an empty one, or the ids seen before would all look
    // posted.
    if (!waiting) return
    const ids = waiting.map(({ id }) => id)
    // If a and b waited before and only b does now, a has left, and both the list and its sums are
    // out of date. New ids alone trigger nothing.
    if (before.current.some((id) => !ids.includes(id))) {
      for (const root of ['sales', 'sales-stats']) void queries.invalidateQueries({ queryKey: [root] })
    }
    before.current = ids
  }, [waiting, queries])

  return useMemo(
    () =>
      (waiting ?? []).map((queued) => {
        const isOwn = session && (queued.userId ?? queued.sale.user_id) === session.user.id
        return queuedSaleToRow(queued, {
          customerName: customers.get(String(queued.sale.customer_id ?? '')) ?? null,
          userName: isOwn ? sessionDisplayName(session) : queued.actorName,
        })
      }),
    [waiting, customers, session],
  )
}
