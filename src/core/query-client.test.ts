/*
 * Checks that a change made during a query's first fetch leads to exactly one further fetch.
 */
import { QueryObserver } from '@tanstack/react-query'
import { expect, it, vi } from 'vitest'
import { LatestQueryClient } from './query-client.ts'

it('a first reading that began before a change does not hide it', async () => {
  const queries = new LatestQueryClient({ defaultOptions: { queries: { staleTime: 30_000 } } })
  let status = 'pending'
  const slow = Promise.withResolvers<void>()
  const queryFn = vi.fn(async () => {
    // Read before the wait, so the first answer stays 'pending' although the status changes
    // meanwhile.
    const read = status
    await slow.promise
    return read
  })
  const list = new QueryObserver(queries, { queryKey: ['notes'], queryFn })
  const leave = list.subscribe(() => undefined)
  status = 'delivered'
  for (let change = 0; change < 3; change += 1) void queries.invalidateQueries({ queryKey: ['notes'] })
  slow.resolve()
  await vi.waitFor(() => expect(list.getCurrentResult().data).toBe('delivered'))
  await queries.invalidateQueries({ queryKey: ['notes'] })
  // One first reading, one repeat for the three changes together, and one for the invalidation
  // once data was there.
  expect(queryFn).toHaveBeenCalledTimes(3)
  leave()
})
