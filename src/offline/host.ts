export type HostEvent = 'online' | 'offline' | 'focus' | 'visibilitychange'

/** What the offline engine takes from its surroundings. Tests bring their own clock, windows and network. */
export type Host = {
  now(): number
  /** In [0, 1). */
  random(): number
  /** Runs once after the delay; the answer calls it off. */
  after(ms: number, run: () => void): () => void
  on(event: HostEvent, run: () => void): () => void
  /** Hears what the other windows of this device tell under that name; the answer tells them. */
  joinWindows(name: string, heard: () => void): () => void
  /** What the platform says. True proves nothing: a router without a line also counts as a network. */
  hasNetwork(): boolean
  /** Missing on pages that were not loaded over https. */
  locks: Pick<LockManager, 'request'> | undefined
}

export const browserHost: Host = {
  now: () => Date.now(),
  random: () => Math.random(),
  after(ms, run) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  },
  on(event, run) {
    const target = event === 'visibilitychange' ? globalThis.document : globalThis.window
    target?.addEventListener(event, run)
    return () => target?.removeEventListener(event, run)
  },
  joinWindows(name, heard) {
    if (!globalThis.window || !globalThis.BroadcastChannel) return () => undefined
    const channel = new BroadcastChannel(name)
    channel.onmessage = heard
    return () => channel.postMessage(null)
  },
  hasNetwork: () => globalThis.navigator?.onLine !== false,
  get locks() {
    return globalThis.navigator?.locks
  },
}

/** Repeats until it is called off. */
export function every(host: Host, ms: number, run: () => void): () => void {
  let cancel: (() => void) | undefined
  const arm = () => {
    cancel = host.after(ms, () => {
      arm()
      run()
    })
  }
  arm()
  return () => cancel?.()
}

/** At once, then at most once in each span: a burst of calls ends in one more. */
export function throttled(host: Host, ms: number, run: () => void): () => void {
  let resting = false
  let again = false
  const call = () => {
    if (resting) {
      again = true
      return
    }
    resting = true
    host.after(ms, () => {
      resting = false
      if (!again) return
      again = false
      call()
    })
    run()
  }
  return call
}
