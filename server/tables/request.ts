import { Refusal } from '../refusal.ts'

/** What a table request asks for, before anybody knows whether these tables and columns exist. */
export interface TableRequest {
  selection: Selection
  where: Condition[]
  order: SortKey[]
  limit: number | null
  offset: number
  /** Nobody asks for this: the transaction has found in a text index which rows can fulfil the conditions. */
  isFoundByText?: boolean
}

export interface Selection {
  /** `*`: every column that the caller may see. */
  all: boolean
  columns: Array<{ name: string; as: string }>
  embeds: Embed[]
}

/** Related records inside a record: `from_branch:branches!from_branch_id(name)`. */
export interface Embed {
  table: string
  /** The column that makes the relation, where two tables have more than one. */
  hint: string | null
  as: string
  selection: Selection
}

export interface Path {
  column: string
  /** Steps into a JSON column; the last one may ask for plain text (`->>`). */
  steps: Array<{ key: string; asText: boolean }>
}

export type Comparison = 'eq' | 'neq' | 'gt' | 'gte' | 'lt' | 'lte' | 'like' | 'ilike'

export type Condition =
  | { kind: 'group'; joined: 'and' | 'or'; not: boolean; of: Condition[] }
  | { kind: 'compare'; not: boolean; path: Path; operator: Comparison; value: string }
  | { kind: 'in'; not: boolean; path: Path; values: string[] }
  | { kind: 'is'; not: boolean; path: Path; value: Fact }

export type Fact = 'null' | 'true' | 'false' | 'unknown'

export interface SortKey {
  path: Path
  descending: boolean
  nulls: 'first' | 'last' | null
}

export function parseTableRequest(query: Iterable<[string, string]>): TableRequest {
  const request: TableRequest = {
    selection: parseSelection('*'),
    where: [],
    order: [],
    limit: null,
    offset: 0,
  }
  for (const [key, value] of query) {
    if (key === 'select') request.selection = parseSelection(value || '*')
    else if (key === 'order') request.order = value.split(',').filter(Boolean).map(parseSortKey)
    else if (key === 'limit') request.limit = parseCount(value)
    else if (key === 'offset') request.offset = parseCount(value)
    // An upsert always merges on the table's own key, and columns are taken from the rows.
    else if (key !== 'on_conflict' && key !== 'columns') request.where.push(parseFilter(key, value))
  }
  return request
}

const unreadable = (what: string) => new Refusal('طلب غير مفهوم', { code: 'PGRST100', details: what })

function parseCount(text: string): number {
  if (!/^\d{1,15}$/.test(text)) throw unreadable(text)
  return Number(text)
}

const name = '[A-Za-z_][A-Za-z0-9_]*'
const pathPattern = `(${name})((?:->>?[\\p{L}\\p{N}_]+)*)`
const wholePath = new RegExp(`^${pathPattern}$`, 'u')
const sortPattern = new RegExp(`^${pathPattern}(\\.asc|\\.desc)?(\\.nullsfirst|\\.nullslast)?$`, 'u')

function pathOf(column: string, steps: string): Path {
  const found = steps.matchAll(/(->>?)([\p{L}\p{N}_]+)/gu)
  return { column, steps: Array.from(found, ([, arrow, key = '']) => ({ key, asText: arrow === '->>' })) }
}

function parseSortKey(text: string): SortKey {
  const [, column, steps = '', direction, nulls] = text.match(sortPattern) ?? []
  if (!column) throw unreadable(text)
  return {
    path: pathOf(column, steps),
    descending: direction === '.desc',
    nulls: nulls ? (nulls === '.nullsfirst' ? 'first' : 'last') : null,
  }
}

const selectedColumn = new RegExp(`(?:(${name}):)?(${name})(?:!(${name}))?`, 'y')

/** `*,customers(name,phone),from:branches!from_id(*)`; nesting is as deep as the brackets. */
export function parseSelection(text: string): Selection {
  const clean = text.replace(/\s+/g, '')
  let at = 0
  let columns = 0
  let embeds = 0
  const list = (depth: number): Selection => {
    const selection: Selection = { all: false, columns: [], embeds: [] }
    if (depth > deepest) throw unreadable('select')
    do {
      if (++columns > mostColumns) throw unreadable('select: too many columns')
      if (clean[at] === '*') {
        at++
        selection.all = true
        continue
      }
      selectedColumn.lastIndex = at
      const [whole = '', alias, column = '', hint] = selectedColumn.exec(clean) ?? []
      if (!whole) throw unreadable(`select: ${clean.slice(at, at + 40)}`)
      at += whole.length
      if (clean[at] === '(') {
        at++
        if (++embeds > mostEmbeds) throw unreadable('select: too many relations')
        const embed = { table: column, hint: hint ?? null, as: alias ?? column, selection: list(depth + 1) }
        if (clean[at++] !== ')') throw unreadable('select: )')
        selection.embeds.push(embed)
      } else {
        if (hint) throw unreadable(`select: ${whole}`)
        selection.columns.push({ name: column, as: alias ?? column })
      }
    } while (clean[at] === ',' && ++at)
    return selection
  }
  const selection = list(0)
  if (at < clean.length) throw unreadable(`select: ${clean.slice(at, at + 40)}`)
  return selection
}

/** Deeper than anybody writes, and shallow enough for the stack. */
const deepest = 12
/** A hundred copies of one column, or of all related records, make a small request a huge answer. */
const mostColumns = 200
const mostEmbeds = 10

function parseFilter(key: string, value: string): Condition {
  const [, not, joined] = key.match(/^(not\.)?(and|or)$/) ?? []
  if (joined) return new ConditionReader(value).whole(joined as 'and' | 'or', Boolean(not))
  const [, column, steps = ''] = key.match(wholePath) ?? []
  if (!column) throw unreadable(key)
  return new ConditionReader(value).operation(pathOf(column, steps), true)
}

const groupStart = /(not\.)?(and|or)\(/y
const pathStart = new RegExp(`${pathPattern}\\.`, 'uy')
const operatorStart = /(not\.)?(eq|neq|gte?|lte?|ilike|like|in|is)\./y
const quotedValue = /"([^"\\]*(?:\\.[^"\\]*)*)"(?=[,)])/sy
const plainValue = /[^,)]*/y

/** Reads conditions such as `(a.eq.1,or(b.is.null,c.in.("x","y")))` from left to right. */
class ConditionReader {
  private at = 0
  private readonly text: string

  constructor(text: string) {
    this.text = text
  }

  /** The value of a key `and` or `or`: one group in brackets and nothing behind it. */
  whole(joined: 'and' | 'or', not: boolean): Condition {
    if (this.text[this.at++] !== '(') throw this.problem()
    const of = this.group(1)
    if (this.at < this.text.length) throw this.problem()
    return { kind: 'group', joined, not, of }
  }

  /** What stands behind a column: `not.in.(1,2)`. As a key's own value it may hold commas and brackets. */
  operation(path: Path, isWholeValue: boolean): Condition {
    const [, not, operator] = this.take(operatorStart) ?? []
    if (!operator) throw this.problem()
    const common = { not: Boolean(not), path }
    if (operator === 'in') {
      const values = this.list()
      if (isWholeValue && this.at < this.text.length) throw this.problem()
      return { kind: 'in', ...common, values }
    }
    const value = isWholeValue ? this.text.slice(this.at) : this.value()
    if (operator !== 'is') return { kind: 'compare', ...common, operator: operator as Comparison, value }
    const fact = value.toLowerCase()
    if (!['null', 'true', 'false', 'unknown'].includes(fact)) throw this.problem()
    return { kind: 'is', ...common, value: fact as Fact }
  }

  private group(depth: number): Condition[] {
    if (depth > deepest) throw this.problem()
    const conditions: Condition[] = []
    do {
      const [, not, joined] = this.take(groupStart) ?? []
      if (joined) {
        const of = this.group(depth + 1)
        conditions.push({ kind: 'group', joined: joined as 'and' | 'or', not: Boolean(not), of })
        continue
      }
      const [, column, steps = ''] = this.take(pathStart) ?? []
      if (!column) throw this.problem()
      conditions.push(this.operation(pathOf(column, steps), false))
    } while (this.text[this.at] === ',' && ++this.at)
    if (this.text[this.at++] !== ')') throw this.problem()
    return conditions
  }

  private list(): string[] {
    if (this.text[this.at++] !== '(') throw this.problem()
    if (this.text[this.at] === ')') {
      this.at++
      return []
    }
    const values: string[] = []
    do values.push(this.value())
    while (this.text[this.at] === ',' && ++this.at)
    if (this.text[this.at++] !== ')') throw this.problem()
    return values
  }

  /** In quotes, or as it stands up to the next comma or bracket: a search may begin with a quote mark. */
  private value(): string {
    const quoted = this.take(quotedValue)
    if (quoted) return (quoted[1] ?? '').replace(/\\(.)/gs, '$1')
    return this.take(plainValue)?.[0] ?? ''
  }

  private take(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.at
    const found = pattern.exec(this.text)
    if (found) this.at += found[0].length
    return found
  }

  private problem() {
    return unreadable(this.text.slice(Math.max(0, this.at - 1), this.at + 40))
  }
}
