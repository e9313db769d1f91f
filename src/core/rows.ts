import type { z } from 'zod'

/**
 * The rows that fit the schema, in their parsed form. One bad row never empties a screen: it is left out, and
 * the console says which field was wrong, never what stood in it.
 */
export function validateRows<T>(schema: z.ZodType<T>, rows: readonly unknown[]): T[] {
  const valid: T[] = []
  const problems = new Map<string, number>()
  for (const row of rows) {
    const result = schema.safeParse(row)
    if (result.success) {
      valid.push(result.data)
    } else {
      const issue = result.error.issues[0]
      const problem = `${issue?.path.join('.') || '(row)'}: ${issue?.message}`
      problems.set(problem, (problems.get(problem) ?? 0) + 1)
    }
  }
  for (const [problem, count] of problems)
    console.warn(`${count} of ${rows.length} rows left out — ${problem}`)
  return valid
}

/** How many rows name each value in a column; a value that none names is missing. */
export function countBy<Column extends string>(
  rows: readonly Readonly<Record<Column, string>>[],
  column: Column,
): Map<string, number> {
  const counts = new Map<string, number>()
  for (const row of rows) counts.set(row[column], (counts.get(row[column]) ?? 0) + 1)
  return counts
}
