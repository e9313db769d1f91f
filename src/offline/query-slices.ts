/**
 * The database copies each record on the page's own thread. A list of 20,000 products would hold the screen for
 * some hundred milliseconds, so large data goes into the database in slices of which each is copied in a few.
 */
export type DataSlice = { value: unknown } | { rows: unknown[]; at?: string }

/** Values in one slice. Copying so many takes a third of a millisecond on a desktop and a few on a slow tablet. */
const sliceWeight = 5000

/** Cuts lists, and lists that are members of a record; everything else stays whole. Cutting happens as it is asked for. */
export function* sliceData(data: unknown): Generator<DataSlice, void> {
  if (typeof data !== 'object' || data === null || weigh(data, sliceWeight) < sliceWeight) {
    yield { value: data }
  } else if (Array.isArray(data)) {
    yield { value: [] }
    yield* sliceRows(data)
  } else {
    const lists = Object.entries(data).filter((entry): entry is [string, unknown[]] =>
      Array.isArray(entry[1]),
    )
    yield { value: { ...data, ...Object.fromEntries(lists.map(([key]) => [key, []])) } }
    for (const [key, list] of lists) yield* sliceRows(list, key)
  }
}

function* sliceRows(list: unknown[], at?: string): Generator<DataSlice, void> {
  const slice = (rows: unknown[]): DataSlice => (at === undefined ? { rows } : { rows, at })
  let start = 0
  let weight = 0
  for (const [index, row] of list.entries()) {
    weight += weigh(row, sliceWeight)
    if (weight < sliceWeight) continue
    yield slice(list.slice(start, index + 1))
    start = index + 1
    weight = 0
  }
  if (start < list.length) yield slice(list.slice(start))
}

/** The data again; undefined when a slice is missing. */
export function joinSlices(slices: readonly (DataSlice | undefined)[]): unknown {
  const [first, ...rest] = slices
  if (!first || !('value' in first)) return undefined
  const data = first.value as Record<string, unknown[]> & unknown[]
  for (const slice of rest) {
    if (!slice || !('rows' in slice)) return undefined
    const list: unknown[] | undefined = slice.at === undefined ? data : data[slice.at]
    if (!list) return undefined
    for (const row of slice.rows) list.push(row)
  }
  return data
}

/** One for each value inside, more for long texts; it stops counting at the limit. */
function weigh(value: unknown, limit: number): number {
  if (typeof value === 'string') return 1 + value.length / 200
  if (typeof value !== 'object' || value === null) return 1
  let weight = 1
  for (const key in value) {
    weight += weigh((value as Record<string, unknown>)[key], limit - weight)
    if (weight >= limit) break
  }
  return weight
}
