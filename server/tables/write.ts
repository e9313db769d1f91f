import { randomUUID } from 'node:crypto'
import { allows } from '../access.ts'
import { largestAmount } from '../arguments.ts'
import type { Caller } from '../caller.ts'
import type { Database, Db } from '../database/connection.ts'
import { forbidden, Refusal } from '../refusal.ts'
import { type Catalogue, type Column, catalogueOf, quoted } from './catalogue.ts'
import { type After, type Row, tableHooks, type Written } from './hooks.ts'
import type { Condition, Selection, TableRequest } from './request.ts'
import { type OpenTable, openTable, StatementWriter, unknownColumn } from './statements.ts'

export interface Insertion {
  table: string
  rows: Row[]
  /** Rows that exist already take the sent columns. */
  merges: boolean
}

/** Adds the rows, all or none, and answers them as JSON texts in the order in which they were sent. */
export async function insertRows(
  database: Database,
  caller: Caller | null,
  insertion: Insertion,
  request: TableRequest,
): Promise<string[]> {
  const catalogue = await catalogueOf(database)
  const table = openTable(catalogue, insertion.table, caller, true)
  const { access } = table
  if (!caller || !access.insert || !allows(caller, access.insert)) throw forbidden()
  const mayMerge = access.merges && access.update && allows(caller, access.update)
  if (insertion.merges && !mayMerge) throw forbidden()
  if (insertion.rows.length === 0) return []

  const key = table.key ?? 'id'
  return database.as(caller, 'tables', async (db) => {
    // Made anew when the database has the work repeated, since hooks change them.
    const rows = insertion.rows.map((row) => acceptedRow(table, row, true))
    // What runs after the writing finds its rows again by their keys.
    const hook = tableHooks[table.name]?.insert
    if (hook && table.columns.get(key)?.type === 'uuid') for (const row of rows) row[key] ??= randomUUID()
    const after = await hook?.(db, rows, caller)

    const sent = sentColumns(table, rows)
    const writer = new StatementWriter(catalogue, caller)
    const given = writer.value(JSON.stringify(rows))
    const names = sent.map(({ name }) => quoted(name))
    const inserted = sent.map((column) => insertedValue(column, rows))
    const merge = insertion.merges ? ` ${mergeOf(table, sent, rows)}` : ''
    const text = `insert into ${quoted(table.name)} as w (${names.join(', ')})
      select ${inserted.join(', ')} from jsonb_array_elements(${given}::jsonb) with ordinality s (sent, position),
        jsonb_populate_record(null::${quoted(table.name)}, s.sent) g order by s.position${merge}`
    const work = { db, catalogue, caller, table, selection: request.selection }
    const written = await write(work, { writer, text, row: 'w' })
    const values = written.map((row) => row.key)
    await refuseRows(work, 'insert', [{ kind: 'in', not: false, path: { column: key, steps: [] }, values }])
    return answerAfter(work, written, after)
  })
}

/** Changes the rows that the request's filters find, and answers them as JSON texts. */
export async function updateRows(
  database: Database,
  caller: Caller | null,
  name: string,
  patch: Row,
  request: TableRequest,
): Promise<string[]> {
  if (request.where.length === 0) throw new Refusal('تحديث بلا شرط مرفوض', { code: 'no_filter' })
  const catalogue = await catalogueOf(database)
  const table = openTable(catalogue, name, caller, true)
  if (!caller) throw forbidden()

  return database.as(caller, 'tables', async (db) => {
    const accepted = acceptedRow(table, patch, false)
    assertMayUpdate(caller, table, Object.keys(accepted))
    const work = { db, catalogue, caller, table, selection: request.selection }
    await refuseRows(work, 'update', request.where)
    const after = await tableHooks[table.name]?.update?.(db, [accepted], caller)

    const writer = new StatementWriter(catalogue, caller)
    const given = writer.value(JSON.stringify(accepted))
    const key = quoted(table.key ?? 'id')
    const sent = Object.keys(accepted).length > 0 ? sentColumns(table, [accepted]) : []
    const sets = sent.map((column) => `${quoted(column.name)} = ${writtenValue(column)}`)
    const row = writer.alias()
    const text = `update ${quoted(table.name)} ${row} set ${sets.join(', ') || `${key} = ${row}.${key}`}
      from jsonb_populate_record(null::${quoted(table.name)}, ${given}::jsonb) g
      ${writer.where(table, row, request.where)} ${exceptRefused(table, 'update', row)}`
    return answerAfter(work, await write(work, { writer, text, row }), after)
  })
}

/** Deletes the rows that the request's filters find, and answers what they were. */
export async function deleteRows(
  database: Database,
  caller: Caller | null,
  name: string,
  request: TableRequest,
): Promise<string[]> {
  if (request.where.length === 0) throw new Refusal('حذف بلا شرط مرفوض', { code: 'no_filter' })
  const catalogue = await catalogueOf(database)
  const table = openTable(catalogue, name, caller, true)
  const { access } = table
  if (!caller || !access.delete || !allows(caller, access.delete)) throw forbidden()
  return database.as(caller, 'tables', async (db) => {
    const work = { db, catalogue, caller, table, selection: request.selection }
    await refuseRows(work, 'delete', request.where)
    const writer = new StatementWriter(catalogue, caller)
    const row = writer.alias()
    const text = `delete from ${quoted(table.name)} ${row}
      ${writer.where(table, row, request.where)} ${exceptRefused(table, 'delete', row)}`
    const hook = tableHooks[table.name]?.delete
    const deleted = await write(work, { writer, text, row, isWhole: hook !== undefined })
    if (hook)
      await hook(
        db,
        deleted.map((each) => each.whole),
      )
    return deleted.map(({ answer }) => answer)
  })
}

interface Work {
  db: Db
  catalogue: Catalogue
  caller: Caller
  table: OpenTable
  /** What the answer shows of each row. */
  selection: Selection
}

interface WrittenRow extends Written {
  answer: string
  /** All of its columns, where a hook asks for them. */
  whole: Row
}

/** Runs a change; `row` is the alias that its text gives to the changed table. */
async function write(
  { db, table, selection }: Work,
  { writer, text, row, isWhole }: { writer: StatementWriter; text: string; row: string; isWhole?: boolean },
): Promise<WrittenRow[]> {
  const changed = writer.alias()
  const { columns, joins } = writer.selected(table, changed, selection)
  return db.query<WrittenRow>(
    `with changed as (${text} returning ${row}.*, ${row}.xmax = 0 as "is new")
     select (select row_to_json(e.*) from (select ${columns}) e)::text as answer,
            ${changed}.${quoted(table.key ?? 'id')}::text as key, ${changed}."is new" as "isNew"
            ${isWhole ? `, to_jsonb(${changed}) as whole` : ''}
       from changed ${changed} ${joins.join(' ')}`,
    writer.values,
  )
}

/** Lets the table's hook finish its work, and answers the rows as that has left them. */
async function answerAfter(
  { db, catalogue, caller, table, selection }: Work,
  written: WrittenRow[],
  after: After | undefined,
): Promise<string[]> {
  if (!after || written.length === 0) return written.map(({ answer }) => answer)
  await after(written)
  const writer = new StatementWriter(catalogue, caller)
  const row = writer.alias()
  const { columns, joins } = writer.selected(table, row, selection)
  const key = table.key ?? 'id'
  const keys = `${writer.value(written.map((each) => each.key))}::${table.columns.get(key)?.type}[]`
  const rows = await db.query<{ answer: string }>(
    `select (select row_to_json(e.*) from (select ${columns}) e)::text as answer
       from unnest(${keys}) with ordinality w (key, position)
       join ${quoted(table.name)} ${row} on ${row}.${quoted(key)} = w.key ${joins.join(' ')}
      order by w.position`,
    writer.values,
  )
  return rows.map(({ answer }) => answer)
}

type Change = 'insert' | 'update' | 'delete'

const refusalsOf = ({ access }: OpenTable, kind: Change) =>
  (access.refuses ?? []).filter(({ on }) => on.includes(kind))

/** A row that came to be after `refuseRows` had looked is left alone. */
const exceptRefused = (table: OpenTable, kind: Change, row: string) =>
  refusalsOf(table, kind)
    .map(({ when }) => `and not coalesce((${when(row)}), false)`)
    .join(' ')

/** Stops when one of the rows is in a state that allows no such change; they stay locked until the end. */
async function refuseRows(
  { db, catalogue, caller, table }: Work,
  kind: Change,
  where: Condition[],
): Promise<void> {
  const refusals = refusalsOf(table, kind)
  if (refusals.length === 0) return
  const writer = new StatementWriter(catalogue, caller)
  const row = writer.alias()
  const tests = refusals.map(({ when }, index) => `when ${when(row)} then ${index}`)
  const found = await db.query<{ refusal: number | null }>(
    `select case ${tests.join(' ')} end as refusal from ${quoted(table.name)} ${row}
     ${writer.where(table, row, where)} for update of ${row}`,
    writer.values,
  )
  const refused = found.find(({ refusal }) => refusal !== null)
  const reason = refusals[refused?.refusal ?? -1]
  if (reason) throw new Refusal(reason.say, { status: 409 })
}

/** The row without what the server keeps; refuses values and columns that callers may not write. */
function acceptedRow(table: OpenTable, row: Row, isNew: boolean): Row {
  const { kept = [], fixed = [], accepts = {} } = table.access
  const accepted: Row = {}
  for (const [name, value] of Object.entries(row)) {
    const column = table.columns.get(name)
    if (!column) throw unknownColumn(table, name)
    if (name === 'tenant_id' || name === 'updated_at' || column.isOwn || kept.includes(name)) continue
    if (!isNew && fixed.includes(name)) {
      throw new Refusal('لا يُعدَّل هذا الحقل مباشرة', { status: 403, code: '42501', details: name })
    }
    if ((column.type === 'numeric' && !isAmount(value)) || (isMoment(column) && neverComes(value))) {
      throw new Refusal('البيانات المرسلة غير صالحة', { code: '22003', details: name })
    }
    accepted[name] = value
  }
  for (const [name, values] of Object.entries(accepts)) {
    if (isNew) accepted[name] ??= values[0]
    if (name in accepted && !values.includes(String(accepted[name]))) {
      throw new Refusal('لا تُكتب هذه القيمة مباشرة', { status: 403, code: '42501', details: name })
    }
  }
  return accepted
}

/** The database would take "NaN" and "Infinity" for numbers, and every sum with one of them is lost. */
const isAmount = (value: unknown) => value == null || Math.abs(Number(value)) <= largestAmount

const isMoment = ({ type }: Column) => /^(?:date|timestamp)/.test(type)

/** To the database "infinity" is a day, from which no report can count to another. */
const neverComes = (value: unknown) => /infinity/i.test(String(value))

function assertMayUpdate(caller: Caller, { access }: OpenTable, columns: string[]): void {
  if (access.update && allows(caller, access.update)) return
  const granted = (access.updates ?? []).filter(({ who }) => allows(caller, who))
  const open = new Set(granted.flatMap((grant) => grant.columns))
  if (open.size === 0 || columns.some((column) => !open.has(column))) throw forbidden()
}

function sentColumns(table: OpenTable, rows: Row[]): Column[] {
  const names = new Set(rows.flatMap((row) => Object.keys(row)))
  // A row without any column of its own still needs one to be written.
  if (names.size === 0 && table.key) names.add(table.key)
  return [...table.columns.values()].filter(({ name }) => names.has(name))
}

/** Nothing where a value is needed means the default. */
const writtenValue = (column: Column) =>
  column.default && !column.isNullable
    ? `coalesce(g.${quoted(column.name)}, ${column.default})`
    : `g.${quoted(column.name)}`

function insertedValue(column: Column, rows: Row[]): string {
  const value = writtenValue(column)
  if (!column.default || !column.isNullable || rows.every((row) => column.name in row)) return value
  return `case when s.sent ? '${column.name}' then ${value} else ${column.default} end`
}

/** Merges on the table's own key within the store, and only what was sent. */
function mergeOf(table: OpenTable, sent: Column[], rows: Row[]): string {
  if (!table.key) throw forbidden()
  if (rows.some((row) => sent.some(({ name }) => !(name in row)))) {
    throw new Refusal('طلب غير مفهوم', { code: 'PGRST102', details: 'All rows must have the same columns.' })
  }
  const { fixed = [], mergesWhile } = table.access
  const merged = sent.filter(({ name }) => name !== table.key && !fixed.includes(name))
  const sets = merged.map(({ name }) => {
    const column = quoted(name)
    const value = `excluded.${column}`
    return `${column} = ${mergesWhile ? `case when ${mergesWhile('w')} then ${value} else w.${column} end` : value}`
  })
  const key = quoted(table.key)
  return `on conflict (tenant_id, ${key}) do update set ${sets.join(', ') || `${key} = excluded.${key}`}`
}

export function assertRows(body: unknown): Row[] {
  const rows = Array.isArray(body) ? body : [body]
  if (rows.some((row) => typeof row !== 'object' || row === null || Array.isArray(row))) {
    throw new Refusal('البيانات المرسلة غير صالحة', { code: 'PGRST102' })
  }
  return rows as Row[]
}
