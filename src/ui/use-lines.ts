import { useMemo, useState } from 'react'

export type Keyed<Line> = Line & { readonly key: string }

/** The two as one line, or nothing when they stay apart. */
export type MergeLines<Line> = (present: Keyed<Line>, added: Line) => Partial<Line> | undefined | false

export interface Lines<Line> {
  lines: readonly Keyed<Line>[]
  add: (line: Line) => void
  change: (key: string, patch: Partial<Line>) => void
  remove: (key: string) => void
  replaceAll: (lines: readonly Line[]) => void
}

/**
 * The lines of a document being written: numbers stay the texts that were typed, until the document is saved.
 * With `merge`, a line that is added may join one that is there, as a product scanned twice:
 *
 *     (present, added) => present.productId === added.productId && { qty: plusOne(present.qty) }
 */
export function useLines<Line extends object>(
  initial: readonly Line[] | (() => readonly Line[]) = [],
  merge?: MergeLines<Line>,
): Lines<Line> {
  const [lines, setLines] = useState(() => withKeys(typeof initial === 'function' ? initial() : initial))
  const [changes] = useState(() => ({
    change: (key: string, patch: Partial<Line>) =>
      setLines((all) => all.map((line) => (line.key === key ? { ...line, ...patch } : line))),
    remove: (key: string) => setLines((all) => all.filter((line) => line.key !== key)),
    replaceAll: (next: readonly Line[]) => setLines(withKeys(next)),
  }))
  return useMemo(
    () => ({
      lines,
      ...changes,
      add(line) {
        const added = withKey(line)
        setLines((all) => addLine(all, added, merge))
      },
    }),
    [lines, changes, merge],
  )
}

export function addLine<Line extends object>(
  lines: readonly Keyed<Line>[],
  added: Keyed<Line>,
  merge?: MergeLines<Line>,
): Keyed<Line>[] {
  for (const present of lines) {
    const patch = merge?.(present, added)
    if (patch) return lines.map((line) => (line === present ? { ...line, ...patch } : line))
  }
  return [...lines, added]
}

let lastKey = 0

const withKey = <Line extends object>(line: Line): Keyed<Line> => {
  lastKey += 1
  return { ...line, key: `line-${lastKey}` }
}
const withKeys = <Line extends object>(lines: readonly Line[]) => lines.map(withKey)
