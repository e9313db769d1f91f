import type { Filters } from './api-client.ts'

/** What is looked for: the characters that have a meaning in a filter become blanks. */
export const searchTerm = (text: string): string => text.replace(/[,()*]/g, ' ').trim()

/**
 * A filter for rows that contain the text in one of the first columns, or equal it in one of the second. A text
 * without anything to look for filters nothing.
 */
export function searchFilter(
  text: string,
  containing: readonly string[],
  equal: readonly string[] = [],
): Filters {
  const term = searchTerm(text)
  if (term === '') return {}
  const conditions = [
    ...containing.map((column) => `${column}.ilike.*${term}*`),
    ...equal.map((column) => `${column}.eq.${term}`),
  ]
  return { or: `(${conditions.join(',')})` }
}
