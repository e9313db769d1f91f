/** Runs a work as soon as there is a place for it; `whose` says for which store. */
export type FairLine = <Answer>(whose: string, work: () => Promise<Answer>) => Promise<Answer>

interface Waiting {
  running: number
  next: (() => void)[]
}

/**
 * A line in front of a few `places`, of which one store has at most `each`. The stores that wait are called in turn:
 * nobody stands behind all that another one wants.
 */
export function fairLine(places: number, each: number): FairLine {
  const stores = new Map<string, Waiting>()
  let free = places
  const call = () => {
    for (const [id, store] of stores) {
      if (free === 0) return
      const next = store.running < each && store.next.shift()
      if (!next) continue
      free -= 1
      store.running += 1
      // Whoever was called stands last, and is reached again when the others have had their turn.
      stores.delete(id)
      stores.set(id, store)
      next()
    }
  }
  return async (whose, work) => {
    const store = stores.get(whose) ?? { running: 0, next: [] }
    stores.set(whose, store)
    await new Promise<void>((resolve) => {
      store.next.push(resolve)
      call()
    })
    try {
      return await work()
    } finally {
      free += 1
      store.running -= 1
      if (store.running === 0 && store.next.length === 0) stores.delete(whose)
      call()
    }
  }
}
