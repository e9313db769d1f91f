import {
  appendFileSync,
  chmodSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { StartProblem } from '../start-problem.ts'
import { readyDatabase } from './ready.ts'
import { type OwnDatabase, startDatabase } from './start.ts'

const folder = mkdtempSync(join(tmpdir(), 'vantu-start-'))
const original = join(folder, 'original')
const onLost = (error: Error) => {
  throw error
}
let running: OwnDatabase

beforeAll(async () => {
  // A first start that was killed had begun this one, under a number that no process has.
  mkdirSync(join(original, 'postgres.unfinished-4194999'), { recursive: true })
  running = await startDatabase(original, { onLost })
})

afterAll(async () => {
  await running.stop()
  rmSync(folder, { recursive: true, force: true })
})

const processOf = (data: string) => readFileSync(join(data, 'postgres/postmaster.pid'), 'utf8').split('\n')[0]

it('a copy that was taken while its database ran is a database of its own, also without its rights and empty folders', async () => {
  expect(readdirSync(original).filter((name) => name.startsWith('postgres.'))).toEqual(['postgres.log'])
  const data = join(folder, 'copy')
  cpSync(original, data, { recursive: true, preserveTimestamps: true })
  const files = join(data, 'postgres')
  chmodSync(files, 0o755)
  const folders = readdirSync(files, { recursive: true, encoding: 'utf8' }).map((name) => join(files, name))
  const isEmpty = (path: string) => statSync(path).isDirectory() && readdirSync(path).length === 0
  for (const folder of folders.filter(isEmpty)) rmdirSync(folder)
  const copy = await startDatabase(data, { onLost })
  expect(processOf(data)).not.toBe(processOf(original))
  expect(statSync(files).mode & 0o777).toBe(0o700)
  await copy.stop()
  expect((await startDatabase(original, { onLost })).url).toBe(running.url)
})

it('gives up on files that a power cut has damaged, and says what to do', async () => {
  const data = join(folder, 'damaged')
  cpSync(original, data, { recursive: true })
  const log = join(data, 'postgres/pg_wal')
  for (const name of readdirSync(log).filter((file) => /^[0-9A-F]{24}$/.test(file))) {
    writeFileSync(join(log, name), Buffer.alloc(16 * 1024 * 1024))
  }
  const start = startDatabase(data, { onLost })
  await expect(start).rejects.toThrow(StartProblem)
  await expect(start).rejects.toThrow(/valid checkpoint record[\s\S]*put the last copy of .*damaged back/)
})

it('names a full disk, however long the statement that had no room', async () => {
  const statement = `STATEMENT:  create table a (\n${'\tb int,\n'.repeat(200)}`
  appendFileSync(
    join(original, 'postgres.log'),
    `PANIC:  could not write to file "pg_wal/xlogtemp.1": No space left on device\n${statement}`,
  )
  const problem = running.explain(new Error('Connection terminated unexpectedly')) as StartProblem
  expect(problem.message).toMatch(/PANIC[\s\S]*The disk is full/)
  expect(problem.message).not.toContain('b int')
})

it('ends a database again that it can not open', async () => {
  const data = join(folder, 'without its password')
  cpSync(original, data, { recursive: true })
  writeFileSync(join(data, 'postgres/vantu.password'), 'of another copy')
  await expect(startDatabase(data, { onLost })).rejects.toThrow(
    /password authentication[\s\S]*put the last copy/,
  )
  expect(readdirSync(join(data, 'postgres'))).not.toContain('postmaster.pid')
})

it('says what to do about a PostgreSQL of somebody else', async () => {
  const start = (databaseUrl: string) => readyDatabase({ databaseUrl, dataFolder: folder }, { onLost })
  const visitor = new pg.Client(running.url)
  await visitor.connect()
  await visitor.query('alter database vantu connection limit 0')
  try {
    await expect(start(running.url)).rejects.toThrow(/no connection left[\s\S]*raise max_connections/)
  } finally {
    await visitor.query('alter database vantu connection limit -1')
    await visitor.end()
  }
  await expect(start(running.url.replace(/\d+\/vantu$/, '9/vantu'))).rejects.toThrow(/port 9: start it/)
  await expect(start(`${running.url}?sslmode=verify-full`)).rejects.toThrow(/has no encryption/)
  await expect(start(`${running.url}?sslmode=verify-full&sslrootcert=/none/ca.pem`)).rejects.toThrow(
    /names a file that can't be read/,
  )
  await expect(start(running.url.replace(/vantu$/, 'shop'))).rejects.toThrow(/does not let "vantu" in/)
})

it.each([
  [
    'an empty folder',
    (data: string) => mkdirSync(join(data, 'postgres'), { recursive: true }),
    /is empty: put/,
  ],
  ['a file', (data: string) => appendFileSync(data, ''), /is a file/],
  ['nothing, for commands that make none', () => undefined, /no database in/],
])('says what is wrong with %s', async (what, prepare, problem) => {
  const data = join(folder, what)
  prepare(data)
  const start = startDatabase(data, { onLost, mayMake: !what.startsWith('nothing') })
  await expect(start).rejects.toThrow(StartProblem)
  await expect(start).rejects.toThrow(problem)
})
