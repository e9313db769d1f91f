/*
 * Starts the whole app against a database that cannot be reached and asks it for its configuration
 * and for the files of the page. The page tests share one temporary folder: each writes a fresh
 * build into it before creating an app, while the folder for earlier builds is carried over from
 * test to test.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, it, vi } from 'vitest'
import { openDatabase } from '../database/connection.ts'
import { createApp } from './app.ts'

const folder = mkdtempSync(join(tmpdir(), 'vantu-page-'))
const files = { page: join(folder, 'page'), earlier: join(folder, 'earlier') }
// Nobody listens there.
const database = openDatabase('postgres://nobody@127.0.0.1:1/none')

afterAll(async () => {
  await database.close()
  rmSync(folder, { recursive: true })
})

/**
 * Replaces the whole build, as an update would. The folder for earlier builds is left alone, so
 * whatever is still served from a former build must have been kept there.
 */
function build(assets: string[]): void {
  rmSync(files.page, { recursive: true, force: true })
  mkdirSync(join(files.page, 'assets'), { recursive: true })
  writeFileSync(join(files.page, 'index.html'), '<title>page</title>')
  for (const name of assets) writeFileSync(join(files.page, 'assets', name), `file ${name}`)
}

it('says that it is away while its database is, and nothing of why; the log has one line about it', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const app = await createApp({ database })
  for (const path of ['/config.json', '/api/v1/mobile-config']) {
    const reply = await app.request(path)
    const { message, details } = (await reply.json()) as { message: string; details: unknown }
    const id = reply.headers.get('x-request-id') ?? '-'
    expect([reply.status, details]).toEqual([503, null])
    expect(message).toContain(id)
    expect(message).not.toContain('127.0.0.1')
  }
  // Two requests failed but one line was logged: an outage already reported is not logged again
  // for each request. The address that the answers withheld does stand here.
  expect(log.mock.calls).toEqual([[expect.stringContaining('ECONNREFUSED 127.0.0.1:1')]])
  log.mockRestore()
})

describe('the page', () => {
  it('opens at every address that is no file', async () => {
    build(['index-AbCd_123.js', 'logo.png'])
    const app = await createApp({ database, files })
    const reply = await app.request('/store/pos?x=1')
    expect(await reply.text()).toBe('<title>page</title>')
    expect(reply.headers.get('cache-control')).toBe('no-cache')
    expect(reply.headers.get('content-security-policy')).toContain("script-src 'self';")
    // The same page answers under another address, so the tag from the first reply still matches
    // and no body is sent.
    const again = await app.request('/', { headers: { 'if-none-match': reply.headers.get('etag') ?? '' } })
    expect(again.status).toBe(304)
    const caching = async (path: string) => (await app.request(path)).headers.get('cache-control')
    // A name with a hash changes with its content and may be cached for good; logo.png keeps its
    // name and must be asked for again.
    expect(await caching('/assets/index-AbCd_123.js')).toContain('immutable')
    expect(await caching('/assets/logo.png')).toBe('no-cache')
  })

  it('keeps the parts of earlier builds for pages that are still open', async () => {
    build(['old-AbCd_123.js'])
    // Started only for its effect on the folder of earlier builds; without this start the next
    // build would wipe out the old asset.
    await createApp({ database, files })
    build(['new-AbCd_123.js'])
    const app = await createApp({ database, files })
    expect(await (await app.request('/assets/old-AbCd_123.js')).text()).toBe('file old-AbCd_123.js')
    expect((await app.request('/assets/other-AbCd_123.js')).status).toBe(404)
  })

  it('keeps them for thirty days from the update on, however long the server had run until then', async () => {
    // Lets days go by without waiting, by moving the modification time of each kept file back.
    const pass = (days: number) => {
      for (const name of readdirSync(files.earlier)) {
        const file = join(files.earlier, name)
        const then = new Date(statSync(file).mtimeMs - days * 86_400_000)
        utimesSync(file, then, then)
      }
    }
    // Asks for the first asset whichever one was built, so the status tells whether it is still
    // kept.
    const startWith = async (asset: string) => {
      build([asset])
      const app = await createApp({ database, files })
      return (await app.request('/assets/first-AbCd_123.js')).status
    }
    await startWith('first-AbCd_123.js')
    // These ninety days come before the update and do not count. The second build starts the
    // thirty days: after 29 the file is still there, after 29 + 2 = 31 it is gone.
    pass(90)
    expect(await startWith('second-AbCd_123.js')).toBe(200)
    pass(29)
    expect(await startWith('second-AbCd_123.js')).toBe(200)
    pass(2)
    expect(await startWith('second-AbCd_123.js')).toBe(404)
  })

  it.each([
    '/..%2fsecret.txt',
    '/%2e%2e%2fsecret.txt',
    '/assets/..%5c..%5csecret.txt',
    '/.env',
    '/%',
    '/a%00',
  ])('gives away nothing at %s', async (path) => {
    build([])
    // Lies one level above the served folder, where a path that climbs out would find it.
    writeFileSync(join(folder, 'secret.txt'), 'secret')
    const app = await createApp({ database, files })
    expect((await app.request(path)).status).toBe(404)
  })
})
