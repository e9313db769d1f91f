/*
 * Checks that singleFlight shares one run among simultaneous callers and that serial keeps calls
 * in order, both also when a run fails.
 */
import { expect, it } from 'vitest'
import { serial, singleFlight } from './single-flight.ts'

it('shares one run, and starts anew after it, also after a failure', async () => {
  let runs = 0
  const run = singleFlight(async () => {
    runs += 1
    if (runs === 1) throw new Error('first')
    return runs
  })
  // Both calls come before the first run settles, so they share its rejection and `runs` stays 1.
  const [first, shared] = await Promise.allSettled([run(), run()])
  expect([first.status, shared.status, runs]).toEqual(['rejected', 'rejected', 1])
  expect(await Promise.all([run(), run()])).toEqual([2, 2])
})

it('runs calls one after the other, past a failed one', async () => {
  const steps: string[] = []
  // The await inside would let b start before a ends if the calls overlapped.
  const run = serial(async (name: string) => {
    steps.push(`${name} starts`)
    await Promise.resolve()
    steps.push(`${name} ends`)
    if (name === 'a') throw new Error(name)
  })
  await Promise.allSettled([run('a'), run('b')])
  expect(steps).toEqual(['a starts', 'a ends', 'b starts', 'b ends'])
})
