/*
 * Starts a server, stops taking its log, and then sends requests that make it write log lines. The
 * server must go on answering although its output has nowhere to go.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, expect, it } from 'vitest'
import { type RunningServer, runServer } from '#tests/harness/server.ts'

const folder = mkdtempSync(join(tmpdir(), 'vantu-log-'))
let server: RunningServer

afterAll(async () => {
  await server?.end('SIGTERM')
  rmSync(folder, { recursive: true, force: true })
})

it('goes on when nobody takes its log any more', async () => {
  server = await runServer({ DATA_FOLDER: folder })
  // The key comes from the server's public configuration, so the calls need neither a store nor a
  // signed-in person.
  const { anonKey } = (await (await fetch(`${server.origin}/config.json`)).json()) as { anonKey: string }
  // Comes after the start and the first fetch, so only the requests below meet the abandoned log.
  server.leaveLog()
  // One request would not be enough: the write may fail only after its answer has gone out, and
  // then the next request shows it.
  for (const unknown of ['a', 'b', 'c', 'd']) {
    // An argument that the procedure doesn't know is a line of the log.
    const reply = await fetch(`${server.origin}/rest/v1/rpc/tenant_lookup`, {
      method: 'POST',
      headers: { authorization: `Bearer ${anonKey}`, connection: 'close' },
      body: JSON.stringify({ p_slug: 'nobody', [unknown]: 1 }),
    })
    expect(reply.status).toBe(200)
    // Gives a failed write time to take effect before the next request is sent.
    await sleep(50)
  }
})
