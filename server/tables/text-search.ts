import { isIndexed, partExpression } from '#src/core/search-filter.ts'
import { quoted, type Table } from './catalogue.ts'
import type { Condition, Path } from './request.ts'
import { expressionOfPattern, isPattern, type Statement } from './statements.ts'

/** Where more rows than this hold the text, the first page of them is found sooner by reading along its order. */
const most = 1000

/**
 * Looks in the table's text index for the rows that can fulfil a condition such as `or=(name.ilike.*tea*,barcode.eq.tea)`;
 * null when the index is of no use for this request. Their identifiers stay with the transaction and only narrow the request
 * down: its own conditions and all rules about whose rows the caller sees still hold. The answer is whether they are few
 * enough to be named.
 */
export function textSearch(table: Table, where: readonly Condition[]): Statement | null {
  const { textIndex } = table
  if (!textIndex) return null
  for (const condition of where) {
    const parts = condition.kind === 'group' && condition.joined === 'or' ? condition.of : [condition]
    const places = parts.map((part) => placeOf(textIndex.positions, part))
    if (condition.not || !places.every((place) => place !== null) || !parts.some(isSearch)) continue
    const find = `app.${quoted(`search_${textIndex.name}`)}($1, $2, $3)`
    const text = `select (set_config('vantu.found', coalesce(${find}::text, ''), true) <> '')::text`
    const different = [...new Map(places.map((place) => [JSON.stringify(place), place])).values()]
    const positions = different.map(({ position }) => position)
    const expressions = different.map(({ expression }) => expression)
    return { text, values: [positions, expressions, most] }
  }
  return null
}

const isSearch = (part: Condition) => part.kind === 'compare' && isPattern(part.operator)

function placeOf(
  positions: Readonly<Record<string, number>>,
  part: Condition,
): { position: number; expression: string } | null {
  if (part.kind !== 'compare' || part.not || !(isPattern(part.operator) || part.operator === 'eq'))
    return null
  const position = positions[indexedAs(part.path)]
  if (!position || !isIndexed(part.value)) return null
  // Wherever it stands: the index may hold other texts before and behind it.
  const expression = part.operator === 'eq' ? partExpression(part.value) : expressionOfPattern(part.value)
  return { position, expression }
}

/** As the database writes down what its indexes hold. */
const indexedAs = ({ column, steps: [step, ...deeper] }: Path): string => {
  if (!step) return column
  return step.asText && deeper.length === 0 ? `${column} ->> '${step.key}'::text` : ''
}
