/*
 * Sends random receipts along real printing paths and compares what arrives byte for byte. One
 * test talks to an agent and printers in a child process with a network of its own, the other to a
 * private CUPS server whose queue leads to a printer inside this process. Both keep sockets,
 * settings and paper in `folder`, which is new for each test, and leave their child in `running`
 * so that the cleanup can end it. A test is skipped where the machine lacks what it needs.
 */
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { receiptPrinter } from '#tests/harness/receipt-printer.ts'
import { listSystemPrinters, sendSpoolerRaw } from './vantu-print-agent.ts'

/**
 * A missing program doesn't throw here: `spawnSync` then reports a null status, which counts as a
 * failure, and the test is skipped.
 */
const succeeds = (program: string, ...words: string[]) => spawnSync(program, words).status === 0
/**
 * Tries a real command inside a new network, because a system can have `unshare` installed and
 * still forbid its use.
 */
const hasOwnNetwork = succeeds('unshare', '--net', '--map-root-user', 'ip', 'link')
const hasCups = process.getuid?.() === 0 && succeeds('which', 'cupsd')

/** Longer than what a connection holds by itself. */
const receipt = Buffer.concat([Buffer.from([0x1b, 0x40]), randomBytes(3_000_000)])

let folder: string
let running: ChildProcess | undefined

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'printer-'))
})

afterEach(async () => {
  // The listener must be there before the kill, or the exit could be missed. `kill` returns false
  // for a process that is already gone; its exit event won't come again, so nothing waits for it.
  const ended = new Promise((resolve) => running?.once('exit', resolve))
  if (running?.kill()) await ended
  // Comes after the exit, since a living process could still write into the folder.
  rmSync(folder, { recursive: true, force: true })
  vi.unstubAllEnvs()
})

it.skipIf(!hasOwnNetwork)('prints on a network printer (needs Linux with unshare and ip)', async () => {
  const program = fileURLToPath(new URL('../tests/harness/printer-network.ts', import.meta.url))
  const words = ['--net', '--map-root-user', process.execPath, program, folder]
  // The `ipc` entry opens a message channel to the child. Its first message is the sign to go on,
  // so no request is sent before it.
  const network = spawn('unshare', words, { stdio: ['ignore', 'inherit', 'inherit', 'ipc'] })
  running = network
  await new Promise((resolve) => network.once('message', resolve))

  const target = { printerHost: '192.168.1.200', dataBase64: receipt.toString('base64') }
  // The agent is asked through a socket file, because this process can't reach the other network
  // over TCP, while a path in the file system is visible from both sides.
  expect(await post(join(folder, 'agent'), '/print', target)).toMatchObject({ ok: true, mode: 'tcp' })
  expect(readFileSync(join(folder, 'paper')).equals(receipt)).toBe(true)

  await post(join(folder, 'agent'), '/kick', { pin: 0, printerHost: '192.168.1.200' })
  // Pin 0, then 25 and 250 as 19 and fa. The receipt from before is no longer in the file, so each
  // job has to start a new paper.
  expect(readFileSync(join(folder, 'paper')).toString('hex')).toBe('1b700019fa')

  // The till goes on at once, and what the printer reports meanwhile is listened to until it has the last line.
  const long = receipt.subarray(0, 300_000)
  const slow = { ...target, printerPort: 9102, dataBase64: long.toString('base64') }
  expect(await post(join(folder, 'agent'), '/print', slow)).toMatchObject({ ok: true })
  // The agent answers one second after its last byte went to the operating system, so a slow
  // printer may still be reading. The missing file proves that the answer didn't wait for it.
  expect(existsSync(join(folder, 'slow-paper'))).toBe(false)
  await vi.waitFor(() => expect(existsSync(join(folder, 'slow-paper'))).toBe(true), 10_000)
  expect(readFileSync(join(folder, 'slow-paper')).equals(long)).toBe(true)

  // A refused connection is tried again every 200 ms for about four seconds before the error comes
  // back, so this request is slow by design.
  expect(await post(join(folder, 'agent'), '/print', { ...target, printerPort: 9101 })).toMatchObject({
    ok: false,
    error: expect.stringContaining('ECONNREFUSED'),
  })
})

it.skipIf(!hasCups)('prints through CUPS (needs root and cupsd)', async () => {
  const paper = Promise.withResolvers<Buffer>()
  const printer = receiptPrinter(paper.resolve).listen(0, '127.0.0.1')
  await once(printer, 'listening')
  const { port } = printer.address() as AddressInfo
  // Must come before the `lpadmin` calls: it sets `CUPS_SERVER`, without which they would change
  // the printers of the system.
  await startCups()
  execFileSync('lpadmin', ['-p', 'Till', '-E', '-v', `socket://127.0.0.1:${port}`, '-m', 'raw'], quiet)
  // Without `-E` the queue stays disabled, which is what the listing reports as offline.
  execFileSync('lpadmin', ['-p', 'Kitchen', '-v', 'socket://127.0.0.1:9', '-m', 'raw'], quiet)
  execFileSync('lpadmin', ['-d', 'Till'], quiet)

  const cups = { portName: 'CUPS', driverName: '' }
  expect(await listSystemPrinters()).toEqual([
    { name: 'Kitchen', isDefault: false, offline: true, ...cups },
    { name: 'Till', isDefault: true, offline: false, ...cups },
  ])
  await sendSpoolerRaw('__default__', receipt)
  // `lp` ends once the job is queued, so the bytes have to be awaited at the printer itself.
  expect((await paper.promise).equals(receipt)).toBe(true)
  printer.close()
  await expect(sendSpoolerRaw('Nobody', receipt)).rejects.toThrow('does not exist')
})

/**
 * Stands below its users, which works because the tests run only after the whole module has
 * loaded.
 */
const quiet = { stdio: 'ignore' } as const

/**
 * Resolves with the parsed body whatever the status, so a refused print arrives as `ok: false`;
 * only a broken connection or an unreadable answer rejects or fails.
 */
function post(socketPath: string, path: string, body: object): Promise<Record<string, unknown>> {
  const headers = { 'content-type': 'application/json' }
  return new Promise((resolve, reject) => {
    request({ socketPath, path, method: 'POST', headers }, async (answer) => {
      resolve(JSON.parse((await answer.toArray()).join('')))
    })
      .on('error', reject)
      .end(JSON.stringify(body))
  })
}

/** A print server of its own, which the system's knows nothing of. */
async function startCups(): Promise<void> {
  const socket = join(folder, 'socket')
  const places = ['RequestRoot', 'CacheDir', 'StateDir', 'TempDir']
  for (const place of places) mkdirSync(join(folder, place))
  const files = [...places, 'AccessLog', 'ErrorLog', 'PageLog'].map((name) => `${name} ${join(folder, name)}`)
  writeFileSync(join(folder, 'files.conf'), [`ServerRoot ${folder}`, ...files].join('\n'))
  const allowed = 'Order allow,deny\nAllow all'
  writeFileSync(
    join(folder, 'cupsd.conf'),
    `Listen ${socket}
Browsing No
DefaultAuthType None
<Location />
${allowed}
</Location>
<Policy default>
<Limit All>
${allowed}
</Limit>
</Policy>
`,
  )
  // Set in this process's environment, from which `lpadmin`, `lpstat` and `lp` inherit it; the
  // cleanup takes it back.
  vi.stubEnv('CUPS_SERVER', socket)
  // With `-f` the server stays in the foreground, so `running` is the server itself and killing it
  // is enough.
  running = spawn('cupsd', ['-f', '-c', join(folder, 'cupsd.conf'), '-s', join(folder, 'files.conf')])
  // The socket file shows that the server listens. The exit code is looked at in each round, or a
  // server that stopped over its settings would keep this loop going forever.
  while (!existsSync(socket)) {
    if (running.exitCode !== null) throw new Error('cupsd did not start')
    await sleep(20)
  }
}
