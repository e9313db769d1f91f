/*
 * Runs migrate against a real database in a temporary folder, while a second connection edits
 * platform.upgrades by hand to imitate a database that another version has touched.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import { expect, it } from 'vitest'
import { StartProblem } from '../start-problem.ts'
import { migrate } from './migrate.ts'
import { startDatabase } from './start.ts'

it('leaves a database alone that another version has made or changed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantu-migrate-'))
  const { url, stop } = await startDatabase(folder, {
    onLost(error) {
      throw error
    },
  })
  const visitor = new pg.Client(url)
  await visitor.connect()
  try {
    // Several servers at once: one makes the database, the others find it made.
    await Promise.all([migrate(url), migrate(url), migrate(url)])
    await migrate(url)

    await visitor.query(`insert into platform.upgrades (name) values ('20991231-loyalty.sql')`)
    await expect(migrate(url)).rejects.toThrow(StartProblem)
    await expect(migrate(url)).rejects.toThrow(/later version .*20991231-loyalty\.sql/)
    await visitor.query(`delete from platform.upgrades where name like '2099%'`)
    await migrate(url)

    // The old table name is looked for before the upgrades are read, so the rename alone brings
    // the refusal.
    await visitor.query('alter table platform.upgrades rename to migrations')
    await expect(migrate(url)).rejects.toThrow(StartProblem)
    await expect(migrate(url)).rejects.toThrow(/before the first release/)
  } finally {
    // Ended before the database stops: it has no error listener, so a connection broken under it
    // would raise an uncaught error.
    await visitor.end()
    await stop()
    rmSync(folder, { recursive: true, force: true })
  }
})
