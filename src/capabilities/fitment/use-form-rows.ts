import { useEffect, useRef, useState } from 'react'

type Keyed<Row> = Row & { key: number }

/**
 * The rows of a form's section, with those that are not complete enough to be saved. They follow the form: what arrives later,
 * or comes with its next record, takes their place, and nothing is written before somebody changes a row.
 */
export function useFormRows<Row extends object>(stored: readonly Row[], write: (rows: Row[] | null) => void) {
  const next = useRef(0)
  const keyed = (row: Row): Keyed<Row> => ({ ...row, key: next.current++ })
  const [rows, setRows] = useState(() => stored.map(keyed))
  const known = useRef(JSON.stringify(stored))
  const present = JSON.stringify(stored)

  useEffect(() => {
    if (present === known.current) return
    known.current = present
    setRows((JSON.parse(present) as Row[]).map((row) => ({ ...row, key: next.current++ })))
  }, [present])

  function change(changed: Keyed<Row>[], isKept: (row: Row) => boolean): void {
    setRows(changed)
    const kept = changed.map(({ key: _, ...row }) => trimmed(row as unknown as Row)).filter(isKept)
    known.current = JSON.stringify(kept)
    write(kept.length > 0 ? kept : null)
  }

  return { rows, keyed, change }
}

const trimmed = <Row extends object>(row: Row): Row =>
  Object.fromEntries(Object.entries(row).map(([key, text]) => [key, String(text).trim()])) as Row
