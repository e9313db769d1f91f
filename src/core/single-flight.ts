/** While a run is under way, every caller shares its promise (and so its arguments); the next call after it starts anew. */
export function singleFlight<Args extends unknown[], T>(
  run: (...args: Args) => Promise<T>,
): (...args: Args) => Promise<T> {
  let running: Promise<T> | null = null
  return (...args) => {
    if (running) return running
    // Called inside the chain, so that a run that throws at once is cleared like any other.
    const flight = Promise.resolve()
      .then(() => run(...args))
      .finally(() => {
        if (running === flight) running = null
      })
    running = flight
    return flight
  }
}

/** Calls run one after the other, in the order they came; a failed one does not hold up the next. */
export function serial<Args extends unknown[], T>(
  run: (...args: Args) => Promise<T>,
): (...args: Args) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve()
  return (...args) => {
    const turn = last.then(() => run(...args))
    last = turn.catch(() => undefined)
    return turn
  }
}
