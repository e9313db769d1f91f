import { partExpression } from '#src/core/search-filter.ts'
import { isUuid } from '#src/domain/is-uuid.ts'
import { allows, type TableAccess, tableAccess } from '../access.ts'
import type { Caller } from '../caller.ts'
import { forbidden, Refusal } from '../refusal.ts'
import { type Catalogue, type Column, quoted, type Reference, type Table } from './catalogue.ts'
import type { Comparison, Condition, Embed, Path, Selection, SortKey, TableRequest } from './request.ts'

export interface Statement {
  text: string
  values: unknown[]
}

/** A table that this caller may name. */
export interface OpenTable extends Table {
  access: TableAccess
}

/**
 * Turns one table request of one caller into SQL. Names come from the database's own catalogue and only if the caller
 * may see them; every value travels as a parameter. Rows of other stores are kept away by the database itself.
 */
export class StatementWriter {
  readonly values: unknown[] = []
  private readonly catalogue: Catalogue
  private readonly caller: Caller | null
  private aliases = 0

  constructor(catalogue: Catalogue, caller: Caller | null) {
    this.catalogue = catalogue
    this.caller = caller
  }

  /** Each row of the answer is one JSON text. */
  select(table: OpenTable, request: TableRequest): Statement {
    const row = this.alias()
    const { columns, joins } = this.selected(table, row, request.selection)
    const parts = [
      `select ${columns} from ${source(table, row, request)}`,
      ...joins,
      this.where(table, row, request.where, searchedColumn(table, request)),
      this.order(table, row, request),
    ]
    if (request.limit !== null) parts.push(`limit ${this.value(request.limit)}::bigint`)
    if (request.offset > 0) parts.push(`offset ${this.value(request.offset)}::bigint`)
    return { text: `select row_to_json(r.*)::text from (${parts.join(' ')}) r`, values: this.values }
  }

  count(table: OpenTable, request: TableRequest): Statement {
    const row = this.alias()
    const from = source(table, row, request)
    const text = `select count(*)::text from ${from} ${this.where(table, row, request.where)}`
    return { text, values: this.values }
  }

  value(value: unknown): string {
    this.values.push(value)
    return `$${this.values.length}`
  }

  alias(): string {
    return `t${this.aliases++}`
  }

  /**
   * The selected columns, and the joins that related records need. A record that others refer to stands in the answer
   * once for each of them: with a list of its own, a request for all products of each product's category would answer
   * the square of the table.
   */
  selected(
    table: OpenTable,
    row: string,
    selection: Selection,
    isReferredTo = false,
  ): { columns: string; joins: string[] } {
    const columns: string[] = []
    const joins: string[] = []
    if (selection.all) {
      for (const name of table.columns.keys()) {
        if (this.sees(table, name)) columns.push(`${this.read(table, row, name)} as ${quoted(name)}`)
      }
    }
    for (const { name, as } of selection.columns) {
      columns.push(`${this.read(table, row, this.column(table, name).name)} as ${quoted(as)}`)
    }
    for (const embed of selection.embeds) {
      columns.push(this.embedded(table, row, embed, joins, isReferredTo))
    }
    if (columns.length === 0) throw new Refusal('طلب غير مفهوم', { code: 'PGRST100', details: 'select' })
    return { columns: columns.join(', '), joins }
  }

  /** `searched`: the column by a part of which the request may find one record, whoever it belongs to. */
  where(table: OpenTable, row: string, where: Condition[], searched?: string | null): string {
    const conditions = where.map((condition) => this.condition(table, row, condition))
    const named = namedColumns(table, where)
    if (searched) named.add(searched)
    const limit = this.rowLimit(table, row, named)
    if (limit) conditions.push(limit)
    return conditions.length > 0 ? `where ${conditions.join(' and ')}` : ''
  }

  private embedded(
    table: OpenTable,
    row: string,
    embed: Embed,
    joins: string[],
    isReferredTo: boolean,
  ): string {
    const target = openTable(this.catalogue, embed.table, this.caller)
    const relation = relationOf(table, target, embed.hint)
    if (isReferredTo && !relation.isSingle) {
      const details = `${table.name} → ${target.name}: ask for this list by itself`
      throw new Refusal('طلب غير مفهوم', { code: 'PGRST127', details })
    }
    const related = this.alias()
    const { columns, joins: inner } = this.selected(target, related, embed.selection, relation.isSingle)
    const record = `select row_to_json(e.*) from (select ${columns}) e`
    const on = relation.pairs.map(([mine, theirs]) => `${related}.${quoted(theirs)} = ${row}.${quoted(mine)}`)
    const named = new Set(relation.pairs.map(([, theirs]) => theirs))
    // A list that everybody reads would lead to everybody's sales.
    if (!this.isLimited(table) && !isShown(target, embed.selection)) named.clear()
    const limit = this.rowLimit(target, related, named)
    if (limit) on.push(limit)
    const as = quoted(embed.as)
    if (relation.isSingle) {
      joins.push(`left join ${quoted(target.name)} ${related} on ${on.join(' and ')}`, ...inner)
      return `case when ${related}.tenant_id is not null then (${record}) end as ${as}`
    }
    const order = naturalOrder(target).map((name) => `${related}.${quoted(name)}`)
    const from = `from ${quoted(target.name)} ${related} ${inner.join(' ')} where ${on.join(' and ')}`
    return `(select coalesce(json_agg((${record}) order by ${order.join(', ')}), '[]') ${from}) as ${as}`
  }

  private order(table: OpenTable, row: string, request: TableRequest): string {
    const keys = request.order.map((key) => this.sortKey(table, row, key))
    // Rows that sort alike would otherwise repeat or vanish between two pages.
    const last = table.columns.has('sequence') ? 'sequence' : 'id'
    const isPaged = request.limit !== null || request.offset > 0
    const isSettled = request.order.some(({ path }) => path.column === last)
    if (isPaged && keys.length > 0 && !isSettled && table.columns.has(last)) {
      keys.push(`${row}.${last}${request.order.at(-1)?.descending ? ' desc' : ''}`)
    }
    return keys.length > 0 ? `order by ${keys.join(', ')}` : ''
  }

  private sortKey(table: OpenTable, row: string, { path, descending, nulls }: SortKey): string {
    const { sql } = this.path(table, row, path)
    return `${sql}${descending ? ' desc' : ''}${nulls ? ` nulls ${nulls}` : ''}`
  }

  private condition(table: OpenTable, row: string, condition: Condition): string {
    const sql = this.plainCondition(table, row, condition)
    return condition.not ? `not ${sql}` : sql
  }

  private plainCondition(table: OpenTable, row: string, condition: Condition): string {
    if (condition.kind === 'group') {
      const parts = condition.of.map((part) => this.condition(table, row, part))
      return `(${parts.join(` ${condition.joined} `)})`
    }
    const { sql, type } = this.path(table, row, condition.path)
    if (condition.kind === 'is') {
      if (condition.value !== 'null' && type !== 'boolean') {
        throw new Refusal('طلب غير مفهوم', { code: '42804', details: condition.path.column })
      }
      return `(${sql} is ${condition.value})`
    }
    if (condition.kind === 'in') {
      // An identifier that is none names nothing.
      const values = type === 'uuid' ? condition.values.filter(isUuid) : condition.values
      return `(${sql} = any(${this.value(values)}::${type}[]))`
    }
    const { operator, value } = condition
    if (isPattern(operator)) {
      const [comparison, pattern] = comparedWith(operator, value)
      return `(${type === 'text' ? sql : `${sql}::text`} ${comparison} ${this.value(pattern)})`
    }
    if (type === 'uuid' && !isUuid(value)) return operator === 'neq' ? `(${sql} is not null)` : 'false'
    return `(${sql} ${comparisons[operator]} ${this.value(value)}::${type})`
  }

  private path(table: OpenTable, row: string, path: Path): { sql: string; type: string } {
    const column = this.column(table, path.column)
    let sql = this.read(table, row, column.name)
    let { type } = column
    for (const { key, asText } of path.steps) {
      if (type !== 'jsonb') throw unknownColumn(table, `${path.column}->${key}`)
      const isIndex = /^\d{1,9}$/.test(key)
      sql = `(${sql} ${asText ? '->>' : '->'} ${this.value(key)}::${isIndex ? 'int' : 'text'})`
      if (asText) type = 'text'
    }
    return { sql, type }
  }

  private column(table: OpenTable, name: string): Column {
    const column = table.columns.get(name)
    if (!column || name === 'tenant_id') throw unknownColumn(table, name)
    if (!this.sees(table, name)) throw forbidden()
    return column
  }

  private sees({ access: { guarded } }: OpenTable, name: string): boolean {
    if (name === 'tenant_id') return false
    if (!guarded || !Object.hasOwn(guarded, name)) return true
    return this.caller !== null && allows(this.caller, guarded[name] ?? 'admin')
  }

  /** The column as this caller sees it. */
  private read({ access: { partly } }: OpenTable, row: string, name: string): string {
    const column = `${row}.${quoted(name)}`
    const part = partly && Object.hasOwn(partly, name) ? partly[name] : undefined
    return !part || (this.caller && allows(this.caller, part.unless)) ? column : part.shown(column)
  }

  private isLimited({ access: { rows } }: OpenTable): boolean {
    return rows !== undefined && this.caller !== null && !allows(this.caller, rows.unless)
  }

  private rowLimit(table: OpenTable, row: string, named: ReadonlySet<string>): string | null {
    const { rows } = table.access
    if (!rows || !this.isLimited(table)) return null
    const isNamed = [...rows.namedBy, ...(rows.foundBy ?? [])].some((column) => named.has(column))
    return isNamed || !this.caller ? null : rows.own(row, this.caller)
  }
}

/** The table, if it is in the access list and the caller may read it or, for his own writes, write it. */
export function openTable(
  catalogue: Catalogue,
  name: string,
  caller: Caller | null,
  isWritten = false,
): OpenTable {
  const table = catalogue.get(name)
  const access = Object.hasOwn(tableAccess, name) ? tableAccess[name] : undefined
  if (!table || !access) {
    throw new Refusal('الجدول غير موجود', { status: 404, code: 'PGRST205', details: name })
  }
  if (access.read === 'anyone') return { ...table, access }
  if (!caller) throw new Refusal('انتهت الجلسة — أعد تسجيل الدخول', { status: 401, code: 'PGRST301' })
  if (!isWritten && !(access.read && allows(caller, access.read))) throw forbidden()
  return { ...table, access }
}

/**
 * The table, or the records that `textSearch` found in it; none when they were too many. They are read one by one, and the
 * order leaves the planner no index but that of the identifiers: in a store that it believes to be empty any other would do
 * as well, and be read from end to end for each record. The inner `select` keeps their number from it, so that a plan made
 * for many is as good for a few.
 */
function source({ name }: Table, row: string, { isFoundByText }: TableRequest): string {
  if (!isFoundByText) return `${quoted(name)} ${row}`
  return `unnest((select nullif(current_setting('vantu.found', true), ''))::uuid[]) found (id) cross join lateral
    (select * from ${quoted(name)} where id between found.id and found.id order by id limit 1) ${row}`
}

export const unknownColumn = (table: Table, name: string) =>
  new Refusal('العمود غير موجود', { code: '42703', details: `${table.name}.${name}` })

const comparisons = { eq: '=', neq: '<>', gt: '>', gte: '>=', lt: '<', lte: '<=' } as const

const anyPart = /^[*%]((?:[^\\*%_]|\\.)+)[*%]$/s
const unescaped = (text: string) => text.replace(/\\(.)/gs, '$1')

/** Any part of a text is found in every spelling; beginnings, ends and whole texts letter for letter. */
function comparedWith(operator: Comparison, value: string): [comparison: string, pattern: string] {
  const part = operator === 'ilike' && unescaped(anyPart.exec(value)?.[1] ?? '')
  const expression = part && partExpression(part)
  // The database remembers 32 expressions: a list of codes, which have no other spelling, would be read anew for each row.
  if (expression && expression !== part) return ['~*', expression]
  // Arabic letters and digits have no other case, and finding that out for each row takes eight times as long.
  const isCaseless = value.toLowerCase() === value.toUpperCase()
  return [isCaseless ? 'like' : operator, likePattern(value)]
}

/** What every text that fits the pattern holds. */
export const expressionOfPattern = (pattern: string): string =>
  Array.from(pattern.matchAll(/(?:[^\\*%_]|\\.)+/gs), ([text]) => partExpression(unescaped(text))).join('.*')

/** `*` stands for any text; a lone backslash at the end would escape nothing, which the database refuses. */
function likePattern(text: string): string {
  let start = text.length
  while (text[start - 1] === '\\') start--
  return ((text.length - start) % 2 === 1 ? `${text}\\` : text).replaceAll('*', '%')
}

const isShown = ({ access: { rows } }: OpenTable, { all, columns, embeds }: Selection): boolean =>
  !all && embeds.length === 0 && columns.every(({ name }) => rows?.shown?.includes(name))

/** The columns by whose whole value the request names its records. */
function namedColumns(table: Table, where: Condition[]): Set<string> {
  const named = new Set<string>()
  for (const condition of where) {
    if (condition.not || condition.kind === 'group' || condition.path.steps.length > 0) continue
    const { column } = condition.path
    // Many identifiers at once are known ones; many numbers or codes at once are guesses.
    const isKnown =
      condition.kind === 'in' && (condition.values.length === 1 || table.columns.get(column)?.type === 'uuid')
    if (isKnown || (condition.kind === 'compare' && isWholeValue(condition))) named.add(column)
  }
  return named
}

const isWholeValue = ({ operator, value }: { operator: Comparison; value: string }) =>
  operator === 'eq' || (isPattern(operator) && !/[*%_]/.test(value.replace(/\\./gs, '')))

export const isPattern = (operator: Comparison) => operator === 'like' || operator === 'ilike'

/**
 * The column in which a request looks for the newest record that holds some letters or digits. Nothing in it may lead on
 * to the record after that one, or anybody could read all of them one by one.
 */
function searchedColumn({ access }: OpenTable, request: TableRequest): string | null {
  const { where, order, limit, offset } = request
  const [search, ...others] = where.filter(
    (condition) => condition.kind === 'group' || condition.path.column !== 'status',
  )
  const isNewest = order.every(({ path, descending }) => path.column === 'created_at' && descending)
  if (limit !== 1 || offset > 0 || !isNewest || others.length > 0) return null
  if (search?.kind !== 'compare' || search.not || !isPattern(search.operator)) return null
  const { column, steps } = search.path
  const isFound = access.rows?.foundBy?.includes(column) && steps.length === 0
  return isFound && /[\p{L}\p{N}]/u.test(search.value) ? column : null
}

interface Relation {
  pairs: Reference['pairs']
  /** The related record is one, not a list. */
  isSingle: boolean
}

function relationOf(table: Table, target: Table, hint: string | null): Relation {
  const fits = (reference: Reference) => hint === null || reference.column === hint
  const up = table.references.filter((reference) => reference.target === target.name && fits(reference))
  if (up.length === 1 && up[0]) return { pairs: up[0].pairs, isSingle: true }
  const down = target.references.filter((reference) => reference.target === table.name && fits(reference))
  if (up.length === 0 && down.length === 1 && down[0]) {
    return { pairs: down[0].pairs.map(([theirs, mine]) => [mine, theirs]), isSingle: false }
  }
  const isAmbiguous = up.length + down.length > 1
  throw new Refusal('طلب غير مفهوم', {
    code: isAmbiguous ? 'PGRST201' : 'PGRST200',
    details: `${table.name} → ${target.name}${hint ? `!${hint}` : ''}`,
  })
}

/** The order in which people put or made the records that belong to one other. */
const naturalOrder = ({ columns }: Table) => {
  const names = ['sort_order', 'position', 'sequence', 'created_at', 'id'].filter((name) => columns.has(name))
  return names.length > 0 ? names : [...columns.keys()].slice(0, 1)
}
