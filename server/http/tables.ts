/*
 * Serves reading, adding, changing and deleting rows of one table over HTTP. The query string
 * becomes a TableRequest. A GET turns it into statements and passes their rows as bytes through
 * jsonList, so that a long answer can leave while rows still arrive; the other routes leave the
 * change to write.ts, POST and PATCH after reading a body of limited size. Rows go out through
 * answerRows, which a writer reaches only when it asked for them back.
 */
import { type Context, Hono } from 'hono'
import type { Caller } from '../caller.ts'
import type { Database, Reading } from '../database/connection.ts'
import type { RowTaker } from '../database/raw-rows.ts'
import { Refusal } from '../refusal.ts'
import { catalogueOf } from '../tables/catalogue.ts'
import { type Row, tableHooks } from '../tables/hooks.ts'
import { parseTableRequest, type TableRequest } from '../tables/request.ts'
import { openTable, StatementWriter } from '../tables/statements.ts'
import { textSearch } from '../tables/text-search.ts'
import { assertRows, deleteRows, insertRows, updateRows } from '../tables/write.ts'
import { packedJson } from './compression.ts'
import { jsonList, jsonListOf } from './json-list.ts'
import { largestBody, readJson } from './read-json.ts'

/** The tables of the caller's store, below `/rest/v1`. */
export function tableRoutes(database: Database, callerOf: (c: Context) => Caller | null): Hono {
  const routes = new Hono()

  routes.get('/:table', async (c) => {
    const caller = callerOf(c)
    const request = requestOf(c)
    // Changes the request in place, so it has to come before the statements and rangeOf read
    // offset and limit.
    takeRange(request, c.req.header('range'))
    const catalogue = await catalogueOf(database)
    const table = openTable(catalogue, c.req.param('table'), caller)
    const isCounted = asks(c, 'count=exact')
    const search = textSearch(table, request.where)
    let isFoundByText = search !== null
    let total = 0
    const read = (add: RowTaker) => {
      // A copy with the flag as it is now: the search's answer may change it during this read, and
      // a second call builds its statements anew.
      const asked = { ...request, isFoundByText }
      // Found records are read by their identifiers, whatever else is asked of them.
      const keepsPlan = isFoundByText
      const readings: Reading[] = [
        { ...new StatementWriter(catalogue, caller).select(table, asked), onRow: add, keepsPlan },
      ]
      if (isCounted) {
        const onRow: RowTaker = (row) => {
          // Rows come with a comma in front, so reading starts at byte 1: ,42 gives 42.
          total = Number(row.toString('latin1', 1))
        }
        const count = new StatementWriter(catalogue, caller).count(table, asked)
        // Ahead of the rows: jsonList may resolve once a megabyte of them has come, and
        // Content-Range needs the total by then.
        readings.unshift({ ...count, onRow, keepsPlan })
      }
      if (search && isFoundByText) {
        const onRow: RowTaker = (row) => {
          isFoundByText = row.includes('true')
        }
        readings.unshift({ ...search, onRow })
      }
      return database.read(caller, readings, c.req.raw.signal)
    }
    const rows = await jsonList(async (add) => {
      await read(add)
      // Too many rows hold the text to name them all, and so none was read.
      if (search && !isFoundByText) await read(add)
    })
    if (isCounted) c.header('Content-Range', rangeOf(request, total))
    return answerRows(c, rows)
  })

  routes.post('/:table', async (c) => {
    const caller = callerOf(c)
    const rows = await rowsOf(c, caller)
    const insertion = { table: c.req.param('table'), rows, merges: asks(c, 'resolution=merge-duplicates') }
    return answerWritten(c, await insertRows(database, caller, insertion, requestOf(c)), 201)
  })

  routes.patch('/:table', async (c) => {
    const caller = callerOf(c)
    // Only the first record is used; an empty list gives an empty patch.
    const [patch = {}] = await rowsOf(c, caller)
    return answerWritten(
      c,
      await updateRows(database, caller, c.req.param('table'), patch, requestOf(c)),
      200,
    )
  })

  routes.delete('/:table', async (c) =>
    answerWritten(c, await deleteRows(database, callerOf(c), c.req.param('table'), requestOf(c)), 200),
  )
  return routes
}

const requestOf = (c: Context): TableRequest => {
  const start = c.req.url.indexOf('?')
  return parseTableRequest(new URLSearchParams(start < 0 ? '' : c.req.url.slice(start)))
}

async function rowsOf(c: Context, caller: Caller | null): Promise<Row[]> {
  const table = c.req.param('table') ?? ''
  // The name comes from the URL: without hasOwn, one like constructor would find a member that
  // plain objects inherit.
  const isPicture = Object.hasOwn(tableHooks, table) ? tableHooks[table]?.isPicture : undefined
  const known = isPicture ? largestBody.pictures : largestBody.staff
  // Without a caller the limit is one megabyte, whichever table is named.
  return assertRows(await readJson(c, caller ? known : largestBody.stranger, isPicture))
}

const asks = (c: Context, preference: string) => (c.req.header('prefer') ?? '').includes(preference)

/** `0-24`: indexes of the first and the last row, counted from the request's own offset. */
function takeRange(request: TableRequest, range: string | undefined): void {
  if (!range) return
  // Fifteen digits stay below 2^53, so Number keeps them exact.
  const [, from, to] = range.match(/^(?:items=)?(\d{1,15})-(\d{0,15})$/) ?? []
  if (from === undefined) throw new Refusal('طلب غير مفهوم', { code: 'PGRST103', details: range })
  request.offset += Number(from)
  if (!to) return
  // From 10 to 19 makes 10 rows, and a limit of 4 in the query still wins. A range that ends
  // before it begins, such as 5-3, gives 0.
  const length = Math.max(0, Number(to) - Number(from) + 1)
  request.limit = Math.min(request.limit ?? length, length)
}

/** A page past the end has no rows, and still the total. */
function rangeOf({ offset, limit }: TableRequest, total: number): string {
  const end = Math.min(total, limit === null ? total : offset + limit)
  return end > offset ? `${offset}-${end - 1}/${total}` : `*/${total}`
}

async function answerRows(c: Context, rows: Awaited<ReturnType<typeof jsonList>>, status: 200 | 201 = 200) {
  const body = await packedJson(c, rows)
  return c.body(body, status, { 'Content-Type': 'application/json; charset=utf-8' })
}

async function answerWritten(c: Context, written: string[], status: 200 | 201) {
  // With no rows to return, an insert still answers 201, while a change or deletion turns its 200
  // into 204.
  if (!asks(c, 'return=representation')) return c.body(null, status === 201 ? 201 : 204)
  const rows = await jsonListOf(written)
  return answerRows(c, rows, status)
}
