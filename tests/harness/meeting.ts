import { vi } from 'vitest'
import type { Db } from '#server/database/connection.ts'
import { database } from './store.ts'

/** How many transactions wait for this one, or behind one that does. */
export const waitingFor = async (db: Db): Promise<number> =>
  (await db.value<number>`
    with recursive waiting as materialized (
      select pid, pg_blocking_pids(pid) as ahead from pg_locks where not granted
    ), behind as (
      select pg_backend_pid() as pid union select w.pid from behind b join waiting w on b.pid = any(w.ahead)
    )
    select count(*) - 1 from behind`) ?? 0

/**
 * Lets requests meet, however busy the machine is. What `hold` locks is kept until each of them has come as far as it can:
 * there, or behind one that has. By then all have read whatever no lock of their own keeps from them. Each begins when
 * those before it stand still. Answers what became of them.
 */
export async function meeting<Answer>(
  hold: (db: Db) => Promise<unknown>,
  requests: readonly (() => Promise<Answer>)[],
): Promise<PromiseSettledResult<Answer>[]> {
  const outcomes: Promise<PromiseSettledResult<Answer>[]>[] = []
  await database().platform(async (db) => {
    await hold(db)
    let open = 0
    for (const request of requests) {
      open += 1
      outcomes.push(
        Promise.allSettled([request()]).finally(() => {
          open -= 1
        }),
      )
      await vi.waitUntil(async () => (await waitingFor(db)) >= open, { timeout: 30_000 })
    }
  })
  return (await Promise.all(outcomes)).flat()
}
