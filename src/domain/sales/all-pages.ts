const rowsAtOnce = 1000

/**
 * All rows of a list that is read page by page, newest first. What comes in meanwhile only pushes older rows down, so
 * that none is missed; those that come twice stand once.
 */
export async function allPages<Row extends { id: string }>(
  read: (page: number, pageSize: number) => Promise<readonly Row[]>,
): Promise<Row[]> {
  const rows = new Map<string, Row>()
  for (let page = 0; ; page++) {
    const next = await read(page, rowsAtOnce)
    for (const row of next) rows.set(row.id, row)
    if (next.length < rowsAtOnce) return [...rows.values()]
  }
}
