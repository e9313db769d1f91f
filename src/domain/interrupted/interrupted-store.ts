import { createStore } from 'zustand'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { type Finding, journal } from '#src/offline/journal.ts'
import type { SaleFinding } from '../sales/interrupted-sales.ts'

/** A posting whose own page was gone, or had nothing more to say, before somebody could read what became of it. */
export type Interrupted = SaleFinding & { id: string }

/** What stands on the screen, until somebody has read it. */
export const interruptedStore = createStore<{ told: readonly Interrupted[] }>(() => ({ told: [] }))

export const findingOf = (id: string) => interruptedStore.getState().told.find((one) => one.id === id)

export function tell(id: string, finding: Finding | undefined): void {
  if (!finding) return
  const next = { ...finding, id }
  interruptedStore.setState(({ told }) => ({
    told: told.some((one) => one.id === id)
      ? told.map((one) => (one.id === id ? next : one))
      : [...told, next],
  }))
}

export const hide = (id: string): void =>
  interruptedStore.setState(({ told }) => ({ told: told.filter((one) => one.id !== id) }))

/** Somebody has read them. What is not known yet is told again when it is. */
export async function readInterrupted(read: readonly Interrupted[]): Promise<void> {
  const tenantId = getSyncEngine()?.tenantId ?? ''
  for (const { id } of read) hide(id)
  for (const { id, state } of read) {
    const entry = { tenantId, id }
    if (state === 'done') await journal.read(entry)
    if (state !== 'refused') continue
    const kept = await journal.find(entry)
    // A refused cart lies in the till, and may be on its way again by now.
    if (kept && (kept.kind !== 'sale' || kept.refusal !== undefined)) await journal.drop(entry)
  }
}

/** The outcome stands on the screen of the page that made the posting. */
export function outcomeIsShown(id: string): void {
  const tenantId = getSyncEngine()?.tenantId
  hide(id)
  if (tenantId) journal.readSoon({ tenantId, id })
}
