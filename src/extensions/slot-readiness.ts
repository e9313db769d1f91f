/**
 * Tells a screen when the contributions of a slot have done their part: each one's module has loaded, it has been
 * drawn, and it no longer says that it is loading something. A payment with one tap waits for this, so that no sale
 * is posted before an insurer's share, a warranty or a reason to refuse it has arrived.
 */
export type SlotOutcome = 'ready' | 'failed' | 'timed out'

export type ContributionState = 'loading' | 'settled' | 'failed'

export type SlotReadiness = {
  /** Starts the clock and tells the outcome once; answers how to give up the wait. */
  start: (onOutcome: (outcome: SlotOutcome) => void) => () => void
  /** Whom to wait for, by key. */
  expect: (owners: readonly string[]) => void
  /** An owner may report several parts; it has settled when all of them have. Null takes a part back. */
  report: (owner: string, part: string, state: ContributionState | null) => void
}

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

  // Only after all reports of one drawing have come in: a contribution may have settled while the next one, drawn
  // again because of what the first one wrote, has yet to say that it is loading.
  const check = () => {
    if (checking) return
    checking = true
    queueMicrotask(() => {
      checking = false
      const outcome = expected && outcomeOf(expected, reports)
      if (outcome) finish?.(outcome)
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
  }
}

function outcomeOf(
  expected: readonly string[],
  reports: ReadonlyMap<string, ReadonlyMap<string, ContributionState>>,
): 'ready' | 'failed' | undefined {
  const owners = expected.map((owner) => reports.get(owner))
  const states = owners.flatMap((parts) => [...(parts?.values() ?? [])])
  if (states.includes('failed')) return 'failed'
  return owners.every((parts) => parts?.has(drawnPart)) && !states.includes('loading') ? 'ready' : undefined
}
