import type { Filters } from './api-client.ts'

/**
 * A filter for rows that contain the text in one of the first columns, or equal it in one of the second; of several texts,
 * any of them. The characters that have a meaning in a filter become blanks; a text without anything else filters nothing.
 */
export function searchFilter(
  text: string | readonly string[],
  containing: readonly string[],
  equal: readonly string[] = [],
): Filters {
  const terms = [text].flat().map((each) =>
    each
      .trim()
      .replace(/[,()*]/g, ' ')
      .trim(),
  )
  const conditions = [...new Set(terms)]
    .filter(Boolean)
    .flatMap((term) => [
      ...containing.map((column) => `${column}.ilike.*${term}*`),
      ...equal.map((column) => `${column}.eq.${term}`),
    ])
  return conditions.length > 0 ? { or: `(${conditions.join(',')})` } : {}
}
