import type { Db } from '../../database/connection.ts'

/** A line of a statement or of the books. Days are counted from any one day. */
export interface Movement {
  id: string
  day: number
  amount: number
}

export interface BankPair {
  lineId: string
  bookedId: string
}

/**
 * Pairs equal amounts that lie at most so many days apart, the nearest first and each line once. Of two that are as near
 * the earlier one is taken: money is mostly booked before the bank has moved it.
 */
export function nearestPairs(
  lines: readonly Movement[],
  booked: readonly Movement[],
  mostDays: number,
): BankPair[] {
  const place = (day: number, amount: number) => `${day} ${amount}`
  const free = new Map<string, string[]>()
  // The last of a place is taken first.
  for (const { id, day, amount } of booked.toReversed()) {
    const there = free.get(place(day, amount))
    if (there) there.push(id)
    else free.set(place(day, amount), [id])
  }
  const pairs: BankPair[] = []
  let open = lines
  for (let apart = 0; apart <= mostDays; apart++) {
    open = open.filter(({ id, day, amount }) => {
      const bookedId =
        free.get(place(day - apart, amount))?.pop() ?? free.get(place(day + apart, amount))?.pop()
      if (bookedId) pairs.push({ lineId: id, bookedId })
      return !bookedId
    })
  }
  return pairs
}

/** The only way in which a statement and the books come to confirm each other. */
export async function pairLines(db: Db, pairs: readonly BankPair[]): Promise<void> {
  if (pairs.length === 0) return
  await db.rows`
    with pairs as (
      select * from unnest(${pairs.map(({ lineId }) => lineId)}::uuid[], ${pairs.map(({ bookedId }) => bookedId)}::uuid[]) p (line, booked)
    ), confirmed as (
      update journal_entry_lines l set reconciled_at = app.now(), statement_line_id = pairs.line
        from pairs where l.tenant_id = app.store_id() and l.id = pairs.booked
    )
    update bank_statement_lines l set matched_line_id = pairs.booked, matched_at = app.now()
      from pairs where l.tenant_id = app.store_id() and l.id = pairs.line`
}

/** Undoes the pairs of these lines of a statement; lines without one are left alone. */
export async function unpairLines(db: Db, lineIds: readonly string[]): Promise<void> {
  await db.rows`
    with pairs as (
      select id, matched_line_id from bank_statement_lines where id = any(${lineIds}::uuid[]) and matched_line_id is not null
    ), released as (
      update journal_entry_lines l set reconciled_at = null, statement_line_id = null
        from pairs where l.tenant_id = app.store_id() and l.id = pairs.matched_line_id
    )
    update bank_statement_lines l set matched_line_id = null, matched_at = null
      from pairs where l.tenant_id = app.store_id() and l.id = pairs.id`
}
