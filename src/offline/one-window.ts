import { newId } from '#src/core/new-id.ts'
import { changeKv, isOfflineDbAvailable } from './database.ts'
import { every, type Host } from './host.ts'

const leaseMs = 30_000

/**
 * Of all windows of this device, one at a time runs the work of that name; the others wait for their turn.
 * The lock goes with its window, also when that is killed in the middle of its work.
 */
export async function oneWindowAtATime<T>(host: Host, name: string, run: () => Promise<T>): Promise<T> {
  if (host.locks) return host.locks.request(`vantu_offline:${name}`, run)
  if (!isOfflineDbAvailable()) return run()
  return withLease(host, `${name}:lease`, run)
}

type Lease = { owner: string; until: number }

/**
 * Without the platform's locks, a lease in the database that its holder keeps renewing. A window that the browser
 * has put to sleep may lose it and go on working: the server knows a repeated posting by its id.
 */
async function withLease<T>(host: Host, key: string, run: () => Promise<T>): Promise<T> {
  const owner = newId()
  const take = () =>
    changeKv(key, (value): Lease => {
      const held = value as Lease | null | undefined
      const left = (held?.until ?? 0) - host.now()
      // More than a whole lease is left only where the clock has been set back.
      const free = !held || held.owner === owner || left <= 0 || left > leaseMs
      return free ? { owner, until: host.now() + leaseMs } : held
    })
  while ((await take()).owner !== owner) {
    await new Promise<void>((resolve) => host.after(500, resolve))
  }
  const stopRenewing = every(host, leaseMs / 3, () => {
    take().catch((failure) => console.warn('The lease of the offline queue was not renewed', failure))
  })
  try {
    return await run()
  } finally {
    stopRenewing()
    await changeKv(key, (value) => ((value as Lease | null)?.owner === owner ? null : value))
  }
}
