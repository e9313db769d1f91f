import type { Filters } from './api-client.ts'

/**
 * A filter for rows that contain the text in one of the first columns, or equal it in one of the second. The
 * characters that have a meaning in a filter become blanks; a text without anything else filters nothing.
 */
export function searchFilter(
  text: string,
  containing: readonly string[],
  equal: readonly string[] = [],
): Filters {
  const term = text
    .trim()
    .replace(/[,()*]/g, ' ')
    .trim()
  if (term === '') return {}
  const conditions = [
    ...containing.map((column) => `${column}.ilike.*${term}*`),
    ...equal.map((column) => `${column}.eq.${term}`),
  ]
  return { or: `(${conditions.join(',')})` }
}
