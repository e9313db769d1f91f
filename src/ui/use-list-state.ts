import { useMemo, useState } from 'react'

export interface ListState<Filters extends object> {
  search: string
  filters: Filters
  /** Counted from 0. */
  page: number
  pageSize: number
  /** All of the above in one record: the key of the page's query and the input of its service. */
  params: Filters & { search: string; page: number; pageSize: number }
  /** Something is searched for or filtered out, so that an empty list means "no results" and not "nothing yet". */
  filtered: boolean
  setSearch: (search: string) => void
  setFilter: <Key extends keyof Filters>(key: Key, value: Filters[Key]) => void
  /** Sets a filter, or takes it back when it is already set. */
  toggleFilter: <Key extends keyof Filters>(key: Key, value: Filters[Key]) => void
  setPage: (page: number) => void
  setPageSize: (pageSize: number) => void
  reset: () => void
}

/** What a list shows of its rows. Any change of search, filters or page size leads back to the first page. */
export function useListState<Filters extends object>(
  initial: Filters = {} as Filters,
  { pageSize = 25 }: { pageSize?: number } = {},
): ListState<Filters> {
  const [start] = useState({ search: '', filters: initial, page: 0, pageSize })
  const [state, setState] = useState(start)

  const [changes] = useState(() => {
    const change = (patch: Partial<typeof start>) => setState((now) => ({ ...now, page: 0, ...patch }))
    const setFilter = <Key extends keyof Filters>(key: Key, value: Filters[Key]) =>
      setState((now) => ({ ...now, page: 0, filters: { ...now.filters, [key]: value } }))
    return {
      setSearch: (search: string) => change({ search }),
      setFilter,
      setPage: (page: number) => change({ page }),
      setPageSize: (size: number) => change({ pageSize: size }),
      reset: () => change({ search: '', filters: start.filters }),
    }
  })

  return useMemo(
    () => ({
      ...state,
      ...changes,
      params: { ...state.filters, search: state.search, page: state.page, pageSize: state.pageSize },
      filtered: state.search !== '' || !same(state.filters, start.filters),
      toggleFilter: (key, value) =>
        changes.setFilter(key, same(state.filters[key], value) ? start.filters[key] : value),
    }),
    [state, changes, start],
  )
}

/** Filters are plain values: texts, flags, date ranges. */
const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
