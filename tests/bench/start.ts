/*
 * Starts the server four times on one temporary folder, ending each run before the next, so the
 * first start creates the database and the others find it there.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runServer } from '#tests/harness/server.ts'

/** The server with a database of its own, as a shop opens it each morning. */
export async function bench() {
  const folder = mkdtempSync(join(tmpdir(), 'vantu-bench-'))
  const times: number[] = []
  for (let start = 0; start < 4; start++) {
    const began = performance.now()
    const server = await runServer({ DATA_FOLDER: folder })
    times.push(performance.now() - began)
    await server.end('SIGTERM')
  }
  rmSync(folder, { recursive: true, force: true })
  // Of the three later starts the middle one counts: 900, 700 and 800 give 800.
  const again = times.slice(1).sort((a, b) => a - b)
  return [
    { name: 'first start, with a new database', value: `${Math.round(times[0] ?? 0)} ms` },
    { name: 'second start', value: `${Math.round(again[1] ?? 0)} ms`, aim: 'under 1,500 ms' },
  ]
}
