/*
 * Tries the connection layer on a running PostgreSQL server, since cancelled statements, altered
 * tables and prepared plans are the server's own doing. Each test opens a `Database` for itself
 * and closes it at the end. Where that `Database` can't show or cause the effect, a separate `pg`
 * client watches the server or alters the table.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import pg from 'pg'
import { expect, it } from 'vitest'
import { testServer } from '#tests/harness/run.ts'
import type { Caller } from '../caller.ts'
import { connectionSettings, type Database, openDatabase } from './connection.ts'

const id = '00000000-0000-0000-0000-000000000000'
const nobody: Caller = {
  storeId: id,
  userId: id,
  role: 'viewer',
  permissions: {},
  displayName: '',
  sessionId: null,
  deviceId: null,
  readOnly: true,
  address: null,
}

it.each<[string, (database: Database, sql: string, gone?: AbortSignal) => Promise<unknown>]>([
  [
    'a table request',
    (database, text, gone) => database.read(null, [{ text, values: [], onRow: () => undefined }], gone),
  ],
  [
    'a procedure that reads',
    (database, text, gone) => database.as(nobody, 'procedures', (db) => db.query(text), { gone }),
  ],
])('ends the statement of %s when its caller has gone, and goes on', async (_way, run) => {
  const { databaseUrl } = testServer()
  const database = openDatabase(databaseUrl, 1)
  const watcher = new pg.Client(connectionSettings(databaseUrl))
  await watcher.connect()
  // Matches the exact query text, so the watcher's own statement, active at that moment too, isn't
  // counted.
  const sleepers = async () => {
    const { rows } = await watcher.query<{ pid: number }>(
      `select pid from pg_stat_activity where state = 'active' and query = 'select pg_sleep(600)::text'`,
    )
    return rows.length
  }
  const gone = new AbortController()
  // Attached before the abort, so that the rejection never goes unhandled.
  const end = expect(run(database, 'select pg_sleep(600)::text', gone.signal)).rejects.toMatchObject({
    code: 'caller_gone',
  })
  // Aborting before the statement runs would leave nothing on the server to end.
  while ((await sleepers()) === 0) await sleep(10)
  gone.abort()
  await end
  // The caller may be refused before the server has stopped the statement; one that was never
  // cancelled would sleep on for 600 seconds.
  while ((await sleepers()) > 0) await sleep(10)
  await run(database, 'select 1::text')
  await watcher.end()
  await database.close()
})

it('goes on when a newer server has added a column meanwhile', async () => {
  const { databaseUrl } = testServer()
  const database = openDatabase(databaseUrl, 12)
  const owner = new pg.Client(connectionSettings(databaseUrl))
  await owner.connect()
  await owner.query('create table public.growing as select 1 as a; grant select on public.growing to public')
  // The pause of 50 ms keeps the six reads overlapping, so that they don't simply take turns on
  // one connection.
  const read = () =>
    database.platform((db) => db.row`select *, pg_sleep(0.05)::text as b from public.growing`)
  // One on each connection.
  const readAll = () => Promise.all(Array.from({ length: 6 }, read))
  try {
    // Plans must exist before the column does: PostgreSQL refuses to run a prepared `select *`
    // whose result columns have changed.
    await readAll()
    await owner.query('alter table public.growing add column c int default 3')
    expect(await readAll()).toEqual(Array(6).fill({ a: 1, b: '', c: 3 }))
  } finally {
    await owner.query('drop table public.growing')
    await owner.end()
    await database.close()
  }
})

it('keeps the plans of the last statements, and no others', async () => {
  const database = openDatabase(testServer().databaseUrl, 1)
  const read = async (text: string, values: unknown[] = [], keepsPlan = true) => {
    const rows: string[] = []
    const onRow = (row: Buffer) => void rows.push(row.toString().replace(/^, */, ''))
    await database.read(null, [{ text, values, onRow, keepsPlan }])
    return rows.join()
  }
  // Keeps no plan of its own, or counting would change the count.
  const kept = () => read('select count(*)::text from pg_prepared_statements', [], false)
  const shape = (n: number) => `select (${n} / $1::int)::text`
  for (let n = 0; n < 50; n++) {
    // The first try fails, on a connection that goes on.
    if (n % 7 === 0) await expect(read(shape(n), [0])).rejects.toThrow('division by zero')
    expect(await read(shape(n), [1])).toBe(String(n))
  }
  expect(await kept()).toBe('20')
  // The last twenty shapes are 30 to 49, so 49 and 40 are among them (49 / 7 = 7, 40 / 2 = 20),
  // while 0 is long gone and has to work afresh without raising the count.
  expect([await read(shape(49), [7]), await read(shape(40), [2]), await read(shape(0), [1])]).toEqual([
    '7',
    '20',
    '0',
  ])
  expect(await kept()).toBe('20')
  await database.close()
})
