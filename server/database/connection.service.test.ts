import { setTimeout as sleep } from 'node:timers/promises'
import pg from 'pg'
import { expect, it } from 'vitest'
import { testServer } from '#tests/harness/run.ts'
import { connectionSettings, openDatabase } from './connection.ts'

it('ends a statement when its caller has gone, and goes on', async () => {
  const { databaseUrl } = testServer()
  const database = openDatabase(databaseUrl, 1)
  const watcher = new pg.Client(connectionSettings(databaseUrl))
  await watcher.connect()
  const sleepers = async () => {
    const { rows } = await watcher.query<{ pid: number }>(
      `select pid from pg_stat_activity where state = 'active' and query = 'select pg_sleep(600)::text'`,
    )
    return rows.length
  }
  const gone = new AbortController()
  const onRow = () => undefined
  const reading = database.read(
    null,
    [{ text: 'select pg_sleep(600)::text', values: [], onRow }],
    gone.signal,
  )
  const end = expect(reading).rejects.toMatchObject({ code: 'caller_gone' })
  while ((await sleepers()) === 0) await sleep(10)
  gone.abort()
  await end
  while ((await sleepers()) > 0) await sleep(10)
  await database.read(null, [{ text: 'select 1::text', values: [], onRow }])
  await watcher.end()
  await database.close()
})
