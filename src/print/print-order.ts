import { serial } from '#src/core/single-flight.ts'

const afterEarlier = serial((job: () => Promise<unknown>) => job())

/**
 * Jobs reach this device's printer one after the other, in the order they came: two at once would meet on the same
 * port. Other tabs wait as well, where the browser lets tabs know of each other.
 */
export async function inPrintOrder<Result>(job: () => Promise<Result>): Promise<Result> {
  const locks = navigator.locks as LockManager | undefined
  return (await (locks ? locks.request('vantu-printer', job) : afterEarlier(job))) as Result
}
