/**
 * Tells a screen when the contributions of a slot have done their part: each one's module has loaded, it has been
 * drawn, and it no longer says that it is loading something. A payment waits for this, with one tap or not, so that no sale
 * is posted before an insurer's share, a warranty or a reason to refuse it has arrived.
 */
export type SlotOutcome = 'ready' | 'warned' | 'failed' | 'timed out'

/** Who `warns` has done their part and says something that somebody should see before the sale. */
export type ContributionState = 'loading' | 'settled' | 'warns' | 'failed'

export type SlotReadiness = {
  /** Starts the clock and tells the outcome once; answers how to give up the wait. */
  start: (onOutcome: (outcome: SlotOutcome) => void) => () => void
  /** Whom to wait for, by key. */
  expect: (owners: readonly string[]) => void
  /** An owner may report several parts; it has settled when all of them have. Null takes a part back. */
  report: (owner: string, part: string, state: ContributionState | null) => void
  /** Told whenever `pending` has another answer. */
  subscribe: (listener: () => void) => () => void
  /** Who has yet to do their part, and who can't; the same record as long as nothing changes. */
  pending: () => PendingOwners
}

export type PendingOwners = { loading: readonly string[]; failed: readonly string[] }

/** The part by which the slot host says that a contribution is on the screen. */
export const drawnPart = 'drawn'

/** Milliseconds. Longer than a module needs on a slow line, shorter than a cashier's doubt whether the tap counted. */
export const slotPatience = 4000

type Timer = (run: () => void, milliseconds: number) => () => void

const pageTimer: Timer = (run, milliseconds) => {
  const id = setTimeout(run, milliseconds)
  return () => clearTimeout(id)
}

export function createSlotReadiness(patience = slotPatience, timer = pageTimer): SlotReadiness {
  const reports = new Map<string, Map<string, ContributionState>>()
  let expected: readonly string[] | undefined
  let finish: ((outcome: SlotOutcome) => void) | undefined
  let checking = false
  let pending: PendingOwners = { loading: [], failed: [] }
  const listeners = new Set<() => void>()

  const warns = (owners: readonly string[]) =>
    owners.some((owner) => [...(reports.get(owner)?.values() ?? [])].includes('warns'))

  // Only after all reports of one drawing have come in: a contribution may have settled while the next one, drawn
  // again because of what the first one wrote, has yet to say that it is loading.
  const check = () => {
    if (checking) return
    checking = true
    queueMicrotask(() => {
      checking = false
      if (!expected) return
      const present = pendingOf(expected, reports)
      if (JSON.stringify(present) !== JSON.stringify(pending)) {
        pending = present
        for (const listener of listeners) listener()
      }
      if (present.failed.length > 0) finish?.('failed')
      else if (present.loading.length === 0) finish?.(warns(expected) ? 'warned' : 'ready')
    })
  }

  return {
    start: (onOutcome) => {
      const stopClock = timer(() => finish?.('timed out'), patience)
      const stop = () => {
        finish = undefined
        stopClock()
      }
      finish = (outcome) => {
        stop()
        onOutcome(outcome)
      }
      check()
      return stop
    },
    expect: (owners) => {
      expected = owners
      check()
    },
    report: (owner, part, state) => {
      const parts = reports.get(owner) ?? new Map<string, ContributionState>()
      if (state) parts.set(part, state)
      else parts.delete(part)
      reports.set(owner, parts)
      check()
    },
    subscribe: (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    pending: () => pending,
  }
}

function pendingOf(
  expected: readonly string[],
  reports: ReadonlyMap<string, ReadonlyMap<string, ContributionState>>,
): PendingOwners {
  const states = (owner: string) => [...(reports.get(owner)?.values() ?? [])]
  const failed = expected.filter((owner) => states(owner).includes('failed'))
  const isLoading = (owner: string) =>
    !reports.get(owner)?.has(drawnPart) || states(owner).includes('loading')
  return { failed, loading: expected.filter((owner) => !failed.includes(owner) && isLoading(owner)) }
}
