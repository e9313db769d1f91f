/*
 * Keeps a store's unsent log entries as one array under a single `kv` key. Each edit reads,
 * filters and rewrites it in one transaction, while `record` sends from the front, one window at a
 * time.
 */
import { z } from 'zod'
import { changeKv } from './database.ts'
import { isConnectivityError } from './failures.ts'
import type { Host } from './host.ts'
import { oneWindowAtATime } from './one-window.ts'
import type { AuditEntry } from './services.ts'

const auditEntry = z.object({
  action: z.string(),
  entity: z.string().catch(''),
  entityId: z.string().catch(''),
  details: z.string(),
})

/** Entries of the activity log that wait on the device for the server, oldest first. */
export function heldAudits(tenantId: string, host: Host) {
  const change = (edit: (entries: AuditEntry[]) => AuditEntry[]) =>
    changeKv(`${tenantId}:pending_audits`, (value) => {
      // An entry without a text `action` or `details` becomes an empty list and vanishes; a
      // missing `entity` only becomes ''.
      const held = (Array.isArray(value) ? value : []).flatMap(
        (entry) => auditEntry.safeParse(entry).data ?? [],
      )
      const edited = edit(held)
      return edited.length > 0 ? edited : null
    })
  return {
    add: (entry: AuditEntry) => change((held) => [...held, entry]),

    /** Stops where the connection does; what the server refuses is dropped. */
    async record(send: (entry: AuditEntry) => Promise<unknown>): Promise<void> {
      await oneWindowAtATime(host, `${tenantId}:audits`, async () => {
        for (;;) {
          // Read anew each round, since `add` may append during a send.
          const next = (await change((held) => held))?.[0]
          if (!next) return
          try {
            await send(next)
          } catch (error) {
            if (isConnectivityError(error)) return
          }
          // Removed only after the attempt: a page that closes before this leaves the entry to be
          // sent again.
          await change((held) => held.slice(1))
        }
      })
    },
  }
}
