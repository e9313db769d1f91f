/** Runs what nobody waits for once the page has nothing better to do, and after a second at the latest, or so many milliseconds. */
export function whenIdle(run: () => void, timeout = 1_000): void {
  if (typeof requestIdleCallback === 'function') requestIdleCallback(run, { timeout })
  else setTimeout(run, 50)
}
