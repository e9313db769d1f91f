import type { Filters } from './api-client.ts'

/** What is looked for: the characters that have a meaning in a filter become blanks. */
export const searchTerm = (text: string): string => text.replace(/[,()*]/g, ' ').trim()

/**
 * A filter for rows that contain the text in one of the first columns, or equal it in one of the second; of several texts,
 * any of them. The characters that have a meaning in a filter become blanks; a text without anything else filters nothing.
 */
export function searchFilter(
  text: string | readonly string[],
  containing: readonly string[],
  equal: readonly string[] = [],
): Filters {
  const conditions = [...new Set([text].flat().map(searchTerm))]
    .filter(Boolean)
    .flatMap((term) => [
      ...containing.map((column) => `${column}.ilike.*${term}*`),
      ...equal.map((column) => `${column}.eq.${term}`),
    ])
  return conditions.length > 0 ? { or: `(${conditions.join(',')})` } : {}
}
