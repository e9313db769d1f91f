/*
 * Runs an earlier release to fill a data folder, opens that folder with the current code, and
 * compares the result with a database made from nothing. The books of the store must balance by
 * `faultsInBooks`, and both catalogues must be equal, so a change made for new databases alone
 * fails here. The order matters: the old server has to end before its folder is opened again.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, it } from 'vitest'
import { readyDatabase } from '#server/database/ready.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { runServer } from '#tests/harness/server.ts'
import { catalogueOf } from './catalogue.ts'

const root = fileURLToPath(new URL('../..', import.meta.url))
/**
 * Names a commit or tag that `git archive` can find, so the checkout needs that part of the
 * history.
 */
const release = readFileSync(new URL('last-release', import.meta.url), 'utf8').trim()

it(`opens the data of the last release (${release.slice(0, 8)})`, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantu-upgrade-'))
  try {
    const former = join(folder, 'release')
    const dataFolder = join(folder, 'data')
    unpack(former)
    const server = await runServer({ DATA_FOLDER: dataFolder }, former)
    const tell = { cwd: former, env: { ...process.env, DATA_FOLDER: dataFolder } }
    // Runs the old release's own script, in its folder and on the same data, while its server is
    // still up.
    execFileSync('npm', ['run', 'store', '--', 'history', 'demo'], tell)
    await server.end('SIGTERM')

    const upgraded = await readyDatabase({ dataFolder, databaseUrl: undefined }, { onLost })
    const made = await readyDatabase({ dataFolder: join(folder, 'new'), databaseUrl: undefined }, { onLost })
    try {
      const stores = await upgraded.database.platform((db) => db.rows<{ id: string }>`select id from stores`)
      // Without this an empty table would skip the loop below and pass.
      expect(stores).toHaveLength(1)
      for (const { id } of stores) expect(await faultsInBooks(id, upgraded.database)).toEqual([])
      expect(await catalogueOf(upgraded.database)).toEqual(await catalogueOf(made.database))
    } finally {
      await upgraded.close()
      await made.close()
    }
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

/** The release with its own packages: those of this checkout where they are the same. */
function unpack(folder: string): void {
  mkdirSync(folder)
  // The archive comes back through memory, and Node's default limit of 1 MiB would cut it off with
  // an error.
  const files = execFileSync('git', ['archive', release], { cwd: root, maxBuffer: 1e9 })
  execFileSync('tar', ['-x', '-C', folder], { input: files })
  const packages = (of: string) => {
    // The entry under the empty key is the project itself, whose version may change while its
    // packages do not.
    const { '': _own, ...others } = JSON.parse(readFileSync(join(of, 'package-lock.json'), 'utf8')).packages
    return JSON.stringify(others)
  }
  if (packages(folder) === packages(root)) {
    symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'))
  } else
    execFileSync('npm', ['ci', '--include=dev', '--ignore-scripts=false', '--loglevel=error'], {
      cwd: folder,
    })
}

/**
 * Throws, so a lost database is not passed over in silence.
 */
function onLost(error: Error): never {
  throw error
}
