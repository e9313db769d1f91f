import type { Caller } from '../caller.ts'
import type { Database } from '../database/connection.ts'
import type { Table } from './catalogue.ts'
import type { Condition, Path } from './request.ts'
import { isPattern, likePattern } from './statements.ts'

/** Where more rows than this hold the text, the first page of them is found sooner by reading along its order. */
const most = 1000

/**
 * The identifiers of the rows that can fulfil a condition such as `or=(name.ilike.*tea*,barcode.eq.tea)`, from the
 * table's text index; null when the index is of no use for this request. They only narrow a request down: its own
 * conditions and all rules about whose rows the caller sees still hold.
 */
export async function findByText(
  database: Database,
  caller: Caller | null,
  table: Table,
  where: readonly Condition[],
): Promise<string[] | null> {
  const { textIndex } = table
  if (!textIndex) return null
  for (const condition of where) {
    const parts = condition.kind === 'group' && condition.joined === 'or' ? condition.of : [condition]
    const places = parts.map((part) => placeOf(textIndex.positions, part))
    if (condition.not || !places.every((place) => place !== null) || !parts.some(isSearch)) continue
    let found: string[] | null = null
    const onRow = (row: Buffer) => {
      const list = row.toString('latin1')
      if (list.includes('{')) found = list.match(/[0-9a-f-]{36}/g) ?? []
    }
    const text = 'select app.find_text($1::oid, $2, $3, $4)::text'
    const positions = places.map(({ position }) => position)
    const patterns = places.map((place) => place.pattern)
    await database.read(caller, [{ text, values: [textIndex.id, positions, patterns, most], onRow }])
    return found
  }
  return null
}

const isSearch = (part: Condition) => part.kind === 'compare' && isPattern(part.operator)

function placeOf(
  positions: Readonly<Record<string, number>>,
  part: Condition,
): { position: number; pattern: string } | null {
  if (part.kind !== 'compare' || part.not || !(isPattern(part.operator) || part.operator === 'eq'))
    return null
  const position = positions[indexedAs(part.path)]
  // The index knows texts by their groups of three letters.
  if (!position || !/[\p{L}\p{N}]{3}/u.test(part.value)) return null
  const isWhole = part.operator === 'eq'
  return { position, pattern: isWhole ? part.value.replace(/[\\%_]/g, '\\$&') : likePattern(part.value) }
}

/** As the database writes down what its indexes hold. */
const indexedAs = ({ column, steps: [step, ...deeper] }: Path): string => {
  if (!step) return column
  return step.asText && deeper.length === 0 ? `(${column} ->> '${step.key}'::text)` : ''
}
