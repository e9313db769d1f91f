import { createStore } from 'zustand'
import { serial } from '#src/core/single-flight.ts'
import type { QueuedSale } from '#src/core/sync-status.ts'
import { isOfflineDbAvailable, openOfflineDb } from './database.ts'
import { byTime, type OutboxKind, type OutboxOp, outboxKinds } from './outbox-op.ts'
import { readSales } from './sale-queue.ts'

/** What waits on this device under the name of one staff member. */
export type StaffPendingCounts = {
  userId: string
  actorName: string
  actorRole: string
  salesCount: number
  opsCount: number
  shiftsCount: number
}

export type OutboxCounts = {
  pending: number
  failed: number
  byKind: Record<OutboxKind, number> & Record<string, number>
  byStaff: StaffPendingCounts[]
}

const noCounts = (): OutboxCounts => ({
  pending: 0,
  failed: 0,
  byKind: Object.fromEntries(outboxKinds.map((kind) => [kind, 0])) as OutboxCounts['byKind'],
  byStaff: [],
})

export const outboxStore = createStore<OutboxCounts & { refresh(tenantId: string): Promise<void> }>()(
  (set) => {
    // One after the other, so that the last to read is the last to write.
    const readInTurn = serial(async (tenantId: string) => {
      due.delete(tenantId)
      if (!tenantId || !isOfflineDbAvailable()) {
        set(noCounts())
        return
      }
      try {
        const [ops, sales] = await Promise.all([readOps(tenantId), readWaitingSales(tenantId)])
        const counts = noCounts()
        for (const op of ops) {
          counts[op.status === 'failed' ? 'failed' : 'pending'] += 1
          counts.byKind[op.kind] = (counts.byKind[op.kind] ?? 0) + 1
        }
        set({ ...counts, byStaff: groupByStaff(sales, ops) })
      } catch (failure) {
        console.warn('The counts of the outbox could not be read', failure)
      }
    })
    /** The runs that have not begun: calls in quick succession share one. */
    const due = new Map<string, Promise<void>>()
    return {
      ...noCounts(),
      refresh(tenantId) {
        const run = due.get(tenantId) ?? readInTurn(tenantId)
        due.set(tenantId, run)
        return run
      },
    }
  },
)

export async function pendingByStaff(tenantId: string): Promise<StaffPendingCounts[]> {
  if (!tenantId || !isOfflineDbAvailable()) return []
  try {
    return groupByStaff(await readWaitingSales(tenantId), await readOps(tenantId))
  } catch {
    // A count is not worth an error on the screen.
    return []
  }
}

/** Oldest first, for lists that show queued documents above the server's; empty when they cannot be read. */
export async function listPendingOutboxOps(
  tenantId: string | null | undefined,
  kind?: OutboxKind,
): Promise<OutboxOp[]> {
  if (!tenantId || !isOfflineDbAvailable()) return []
  try {
    const ops = await readOps(tenantId)
    return ops.filter((op) => !kind || op.kind === kind).sort(byTime)
  } catch (failure) {
    console.warn('The outbox could not be read', failure)
    return []
  }
}

/** The document was made without a connection and is not on the server yet, which would refuse what refers to it. */
export async function isWaitingHere(id: string | null | undefined): Promise<boolean> {
  if (!id || !isOfflineDbAvailable()) return false
  try {
    const db = await openOfflineDb()
    return (await db.ops_queue.get(id)) !== undefined
  } catch (failure) {
    // Then it is for the server to say.
    console.warn('The outbox could not be read', failure)
    return false
  }
}

async function readOps(tenantId: string): Promise<OutboxOp[]> {
  const db = await openOfflineDb()
  const ops = await db.ops_queue.where('tenantId').equals(tenantId).toArray()
  // A recovery copy of another version may bring posted ones.
  return ops.filter((op) => (op.status as string) !== 'synced')
}

const readWaitingSales = (tenantId: string) => readSales(tenantId, ['pending', 'posting', 'failed'])

const unnamed = 'موظف'

function groupByStaff(sales: readonly QueuedSale[], ops: readonly OutboxOp[]): StaffPendingCounts[] {
  const groups = new Map<string, StaffPendingCounts>()
  const groupOf = (userId: unknown, name: unknown, role: unknown) => {
    const key = trimmed(userId) || 'unknown'
    let group = groups.get(key)
    if (!group) {
      group = {
        userId: key,
        actorName: unnamed,
        actorRole: 'cashier',
        salesCount: 0,
        opsCount: 0,
        shiftsCount: 0,
      }
      groups.set(key, group)
    }
    if (group.actorName === unnamed) group.actorName = trimmed(name) || unnamed
    group.actorRole = trimmed(role) || group.actorRole
    return group
  }
  for (const { userId, actorName, actorRole, sale } of sales) {
    const meta = sale.meta as { cashier_name?: unknown } | null | undefined
    groupOf(userId, actorName ?? meta?.cashier_name, actorRole).salesCount += 1
  }
  for (const { kind, userId, actorName, actorRole, payload } of ops) {
    const isShift = kind === 'shift_open' || kind === 'shift_close'
    groupOf(userId ?? payload.user_id, actorName, actorRole)[isShift ? 'shiftsCount' : 'opsCount'] += 1
  }
  return [...groups.values()]
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
