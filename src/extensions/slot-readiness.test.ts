/*
 * Plays through the wait for a slot's contributions with a clock worked by hand, from reports to
 * the single outcome, and then checks how extension values are merged and shared. Each wait test
 * makes its own wait, so no reports carry over between them.
 */
import { expect, it } from 'vitest'
import { changedValues, mergeExtensionValues, type SharedValues, sharedChanges } from './extension-values.ts'
import { type ContributionState, createSlotReadiness, drawnPart, type SlotOutcome } from './slot-readiness.ts'

/** A wait for two contributions, with a clock that runs out when it is told to. */
function waitForTwo() {
  const outcomes: SlotOutcome[] = []
  let runOut: (() => void) | undefined
  // Keeps the callback instead of starting a timer. Stopping the clock clears it, so `runOut` does
  // nothing once the wait has ended.
  const readiness = createSlotReadiness(100, (run) => {
    runOut = run
    return () => {
      runOut = undefined
    }
  })
  // Starting before anybody is expected is fine: the check is put off to a microtask, and by then
  // `expect` has named both owners.
  const giveUp = readiness.start((outcome) => outcomes.push(outcome))
  readiness.expect(['insurance', 'warranty'])
  return {
    outcomes,
    giveUp,
    runOut: () => runOut?.(),
    /** Everything that one drawing reports, and then what follows from it. */
    async drawing(...reports: [owner: string, part: string, state: ContributionState | null][]) {
      // The reports go in without a pause, so they share one queued check; the `await` after them
      // lets that check run before the test goes on.
      for (const report of reports) readiness.report(...report)
      await Promise.resolve()
    },
  }
}

it('is ready when all are drawn and none is loading any more', async () => {
  const wait = waitForTwo()
  await wait.drawing(['warranty', drawnPart, 'settled'])
  // Being drawn is not enough: `policy` is still loading, so `insurance` remains pending.
  await wait.drawing(['insurance', 'policy', 'loading'], ['insurance', drawnPart, 'settled'])
  expect(wait.outcomes).toEqual([])
  await wait.drawing(['insurance', 'policy', 'settled'])
  expect(wait.outcomes).toEqual(['ready'])
  wait.runOut()
  await wait.drawing(['insurance', 'policy', 'failed'])
  expect(wait.outcomes).toEqual(['ready'])
})

it('is not paid unseen while one warns, and says so only when the others are done', async () => {
  const wait = waitForTwo()
  // A warning counts as done for its owner, so only `warranty` still holds the outcome back.
  await wait.drawing(['insurance', drawnPart, 'settled'], ['insurance', 'rule', 'warns'])
  expect(wait.outcomes).toEqual([])
  await wait.drawing(['warranty', drawnPart, 'settled'])
  expect(wait.outcomes).toEqual(['warned'])
})

it('does not take the moment between two reports of one drawing for the end', async () => {
  const wait = waitForTwo()
  // After the second report everybody looks settled. The check runs only after the third and finds
  // `share` loading, so no outcome is told.
  await wait.drawing(
    ['insurance', drawnPart, 'settled'],
    ['warranty', drawnPart, 'settled'],
    ['insurance', 'share', 'loading'],
  )
  await wait.drawing(['insurance', 'share', 'settled'], ['warranty', 'lines', 'loading'])
  expect(wait.outcomes).toEqual([])
  // Null removes the part altogether, which leaves `warranty` with its settled drawn part.
  await wait.drawing(['warranty', 'lines', null])
  expect(wait.outcomes).toEqual(['ready'])
})

it('fails at once when one fails, and times out when one never answers', async () => {
  const failing = waitForTwo()
  // A failure doesn't wait for the rest: `warranty` has reported nothing yet.
  await failing.drawing(['insurance', drawnPart, 'failed'])
  expect(failing.outcomes).toEqual(['failed'])

  const slow = waitForTwo()
  await slow.drawing(['insurance', drawnPart, 'settled'])
  // The clock tells its outcome directly, without the queued check, so nothing needs to be awaited
  // here.
  slow.runOut()
  expect(slow.outcomes).toEqual(['timed out'])
  await slow.drawing(['warranty', drawnPart, 'settled'])
  expect(slow.outcomes).toEqual(['timed out'])
})

it('says nothing once the wait was given up', async () => {
  const wait = waitForTwo()
  wait.giveUp()
  await wait.drawing(['insurance', drawnPart, 'settled'], ['warranty', drawnPart, 'settled'])
  wait.runOut()
  expect(wait.outcomes).toEqual([])
})

it('merges values by key and writes only what is new', () => {
  const values = { claim: { share: 80 }, doctor_id: 'd1' }
  // An equal `claim` in a new object is no change, and neither is null for a key that isn't there.
  expect(changedValues(values, { claim: { share: 80 }, warranty: null })).toBeUndefined()
  expect(changedValues(values, { claim: { share: 90 }, doctor_id: 'd1' })).toEqual({ claim: { share: 90 } })
  expect(mergeExtensionValues(values, { claim: null, vehicle: 'v1' })).toEqual({
    doctor_id: 'd1',
    vehicle: 'v1',
  })
  // The very same object comes back when the patch changes nothing, hence `toBe`.
  expect(mergeExtensionValues(values, { doctor_id: 'd1' })).toBe(values)
})

const seen: SharedValues = { values: { doctor_id: 'd1', doctor_name: 'ريم' }, yields: true }
const nobody: SharedValues = { values: { doctor_id: null, doctor_name: null }, yields: true }
const chosen = { doctor_id: 'd2', doctor_name: 'سعد' }
const gone = { doctor_id: null, doctor_name: null }

// The columns are what is present, what is wanted, what this contribution wrote before, and the
// expected changes. `chosen` belongs to somebody else when the third column is empty, and to the
// contribution itself when it stands there too.
it.each([
  ['writes where nothing stands', {}, seen, {}, seen.values],
  ['stands back behind somebody else', chosen, seen, {}, {}],
  ['replaces what it wrote itself', chosen, seen, chosen, seen.values],
  ['leads where it does not stand back', chosen, { values: seen.values }, {}, seen.values],
  ['takes back its own', chosen, nobody, chosen, gone],
  ['takes nothing from others', chosen, { values: gone }, {}, {}],
])('a contribution that shares keys %s', (_rule, present, wanted, written, changes) => {
  expect(sharedChanges(present, [wanted], written)).toEqual(changes)
})
