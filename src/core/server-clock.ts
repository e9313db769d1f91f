/** So far may two clocks differ before it matters to the books; the server allows documents as much. */
const toleratedMs = 600_000

type Comparison = {
  server: number
  device: number
  /** Goes on evenly, whatever is done to the device's clock. */
  steady: number
}

let last: Comparison | null = null
let shownLag = 0
const listeners = new Set<() => void>()

/** How far this device's clock lies behind the server's, in milliseconds: below zero it is ahead, 0 while it is right. */
export const clockLag = (): number => shownLag

/** The listener runs when the lag has changed by a minute or more. */
export function onClockLag(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Each answer says what the server's clock shows. One that came late, or across a sleep of the device, tells nothing. */
export function compareClocks(shown: string | null, askedAt: number): void {
  const server = Date.parse(shown ?? '')
  const device = Date.now()
  if (Number.isNaN(server) || Math.abs(device - askedAt) > 60_000) return
  last = { server, device, steady: performance.now() }
  const lag = presentLag()
  if (Math.abs(lag - shownLag) < 60_000) return
  shownLag = lag
  for (const listener of [...listeners]) listener()
}

/**
 * The moment for what is made here and dated: a till whose clock is a day off must not sell on the wrong day. The
 * server's clock counts where they differ, also while the line is down; a clock that was set since is believed.
 */
export const presentTime = (): Date => new Date(Date.now() + presentLag())

/** By how many milliseconds `presentTime` is still behind the server's clock; null where nobody can tell. */
export const clockBehind = (): number | null =>
  last && !wasSet(last) ? Math.round(last.server - last.device - presentLag()) : null

function presentLag(): number {
  if (!last) return 0
  const lag = last.server - last.device
  return wasSet(last) || Math.abs(lag) <= toleratedMs ? 0 : lag
}

const wasSet = ({ device, steady }: Comparison) =>
  Math.abs(Date.now() - device - (performance.now() - steady)) > toleratedMs
