import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'

export type SearchRun<T> = (text: string) => readonly T[] | Promise<readonly T[]>

export interface SearchState<T> {
  text: string
  /** While `current` is false these are the hits of an earlier text, good for looking at only. */
  hits: readonly T[]
  current: boolean
}

export interface LatestSearch<T> {
  state: () => SearchState<T>
  subscribe: (listener: () => void) => () => void
  type: (text: string) => void
  /** The hits of the text as it stands now, searched at once if need be; null when the text changed meanwhile or the search failed. */
  settle: () => Promise<readonly T[] | null>
  /** Repeats a search that needs no waiting, since the list it looks through may have changed. */
  refresh: () => void
  stop: () => void
}

export interface SearchOptions<T> {
  search: SearchRun<T>
  onError?: (error: unknown) => void
  /** Rest after the last key before a search is sent. */
  delayMs?: number
  /** An empty box lists what there is, in place of nothing. */
  listAll?: boolean
}

/**
 * Hits that always belong to the text in the box. Answers of an earlier text are dropped when they come late,
 * and Enter waits for its own: a scanner types a code and Enter in a few milliseconds.
 */
export function createLatestSearch<T>(options: SearchOptions<T>): LatestSearch<T> {
  const { search, onError, delayMs = 200, listAll = false } = options
  const listeners = new Set<() => void>()
  let state: SearchState<T> = { text: '', hits: [], current: !listAll }
  let turn = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let answer: Promise<readonly T[] | null> | null = null
  let answersAtOnce = false

  const show = (next: Partial<SearchState<T>>) => {
    state = { ...state, ...next }
    for (const listener of listeners) listener()
  }

  function start(): Promise<readonly T[] | null> {
    clearTimeout(timer)
    timer = undefined
    const mine = turn
    const found = search(state.text)
    answersAtOnce = !(found instanceof Promise)
    if (!(found instanceof Promise)) {
      show({ hits: found, current: true })
      return Promise.resolve(found)
    }
    answer = found.then(
      (hits) => {
        if (mine !== turn) return null
        show({ hits, current: true })
        return hits
      },
      (error) => {
        if (mine !== turn) return null
        answer = null // Enter tries again.
        show({ hits: [] })
        onError?.(error)
        return null
      },
    )
    return answer
  }

  return {
    state: () => state,
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    type(text) {
      turn += 1
      clearTimeout(timer)
      timer = undefined
      answer = null
      if (!text.trim() && !listAll) return show({ text, hits: [], current: true })
      show({ text, current: false })
      if (answersAtOnce || !text.trim()) void start()
      else timer = setTimeout(start, delayMs)
    },
    settle: () => (state.current ? Promise.resolve(state.hits) : (answer ?? start())),
    refresh() {
      if (!answersAtOnce) return
      const found = search(state.text) as readonly T[]
      const same =
        found.length === state.hits.length && found.every((hit, index) => hit === state.hits[index])
      if (!same) show({ hits: found })
    },
    stop() {
      turn += 1
      clearTimeout(timer)
    },
  }
}

/** `createLatestSearch` for a component: it draws again with each change and stops with its owner. */
export function useLatestSearch<T>(options: SearchOptions<T>): SearchState<T> & LatestSearch<T> {
  const latest = useRef(options)
  useLayoutEffect(() => {
    latest.current = options
  })
  const [search] = useState(() =>
    createLatestSearch<T>({
      ...options,
      search: (text) => latest.current.search(text),
      onError: (error) => latest.current.onError?.(error),
    }),
  )
  const state = useSyncExternalStore(search.subscribe, search.state)
  useEffect(() => search.stop, [search])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new function may look through a newer list
  useEffect(() => search.refresh(), [search, options.search])
  return { ...search, ...state }
}
