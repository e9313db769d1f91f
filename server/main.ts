import { once } from 'node:events'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, type RequestListener, type Server } from 'node:http'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Database } from './database/connection.ts'
import { type ReadyDatabase, readyDatabase } from './database/ready.ts'
import { openFolder } from './database/start.ts'
import { openKnownSecret } from './identity/known-secret.ts'
import type { DemoPerson } from './seed/demo.ts'
import { readSettings, type Settings, settingsHelp, storeCommand } from './settings.ts'
import { StartProblem } from './start-problem.ts'

// A full disk, or a pipe whose reader has gone, takes the log and not the shop.
for (const log of [process.stdout, process.stderr]) log.on('error', () => undefined)

try {
  const settings = readSettings(process.argv.slice(2), process.env)
  if (settings === 'help') {
    console.log(settingsHelp)
  } else {
    const interruption = new AbortController()
    // A first start makes its database in one go, and hears of no signal meanwhile that nobody had asked for before.
    const started = Promise.resolve().then(() => start(settings, interruption.signal))
    endOnSignals(started, interruption)
    await started
  }
} catch (error) {
  giveUp(error)
}

interface Running {
  server: Server
  ready: ReadyDatabase
}

async function start(settings: Settings, signal: AbortSignal): Promise<Running> {
  // Beside a PostgreSQL of one's own it still holds the secret and what tills load of earlier pages.
  openFolder(settings.dataFolder)
  const lastPort = readLastPort(settings)
  const opening = readyDatabase(settings, {
    taken: `This copy is already running: http://localhost:${lastPort ?? settings.port}`,
    onLost: giveUp,
    signal,
  })
  // The program is read while the database starts: together they take half of a start.
  const program = import('./listener.ts')
  const ready = await opening
  try {
    await openKnownSecret(ready.database, settings)
    await clockToBeRight(ready.database, signal)
    const { requestListener } = await program
    // Filters that name some two thousand rows make addresses of 75 KB.
    const server = createServer({ maxHeaderSize: 256 * 1024 })
    // Whoever asks in the first moments waits until there is somebody to answer.
    const listener = Promise.withResolvers<RequestListener>()
    server.on('request', async (request, response) => {
      // Whoever kept this connection would go on asking a server that ends, until it cuts them off.
      if (!server.listening) response.shouldKeepAlive = false
      const answer = await listener.promise
      answer(request, response)
    })
    // Before the demonstration shop: its passwords are shown once, and nothing may come between.
    const port = await listen(server, settings, lastPort)
    const isFirst = !settings.databaseUrl && (await storesOf(ready.database)).length === 0
    if (isFirst) console.log('Making the demonstration shop …')
    const people = isFirst ? await (await import('./seed/demo.ts')).seedDemo(ready.database) : []
    listener.resolve(await requestListener(settings, ready.database, server, signal))
    if (!settings.databaseUrl) writeFileSync(portNote(settings), String(port))
    console.log(await welcome(ready.database, settings, port, people))
    if (lastPort && port !== lastPort && settings.port === undefined) {
      console.log(
        `Port ${lastPort}, the last address, was taken. Browsers keep unsent sales under the old one:`,
      )
      console.log(`free it and go back with npm start -- --port ${lastPort}`)
    }
    return { server, ready }
  } catch (error) {
    await ready.close()
    throw ready.explain(error)
  }
}

function giveUp(error: unknown): never {
  // A signal has ended the start.
  if ((error as Error)?.name === 'AbortError') process.exit()
  console.error(error instanceof StartProblem ? error.message : error)
  process.exit(1)
}

async function listen(server: Server, settings: Settings, lastPort: number | undefined): Promise<number> {
  const firstFree = Array.from({ length: 100 }, (_, index) => 3000 + index)
  const ports = settings.port === undefined ? [lastPort ?? 3000, ...firstFree] : [settings.port]
  for (const port of ports) {
    try {
      server.listen(port, settings.host)
      await once(server, 'listening')
      return port
    } catch (error) {
      const { code = '', message } = error as { code?: string; message: string }
      if (code === 'EACCES') {
        throw new StartProblem(
          `Port ${port} is for root alone: choose one from 1024 with --port, and put a proxy in front of it.`,
        )
      }
      if (/^(EADDRNOTAVAIL|ENOTFOUND|EAI_)/.test(code)) {
        throw new StartProblem(
          `"${settings.host}" is no address of this computer: --host takes one of its own, or 0.0.0.0 for all.`,
        )
      }
      if (code !== 'EADDRINUSE') throw new StartProblem(`The server can't listen: ${message}`)
    }
  }
  throw new StartProblem(`Port ${ports[0]} is taken: choose another with --port.`)
}

// Browsers keep unsent sales under the address they know, so a copy of the system goes on with its port.
function portNote(settings: Settings): string {
  return join(settings.dataFolder, 'port')
}

function readLastPort(settings: Settings): number | undefined {
  if (settings.databaseUrl || !existsSync(portNote(settings))) return undefined
  return Number(readFileSync(portNote(settings), 'utf8')) || undefined
}

/** Answers what has been asked, then ends. */
function endOnSignals(started: Promise<Running>, interruption: AbortController): void {
  const end = async () => {
    interruption.abort()
    const { server, ready } = await started
    if (!server.listening) return
    const closed = once(server, 'close')
    server.close()
    setTimeout(() => server.closeAllConnections(), 5000).unref()
    await closed
    await ready.close()
    process.exit()
  }
  // A program that started this one as its child may go without a signal.
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP', 'disconnect']
  for (const signal of signals) process.on(signal, () => void end().catch(giveUp))
}

function storesOf(database: Database): Promise<{ slug: string }[]> {
  return database.platform((db) => db.rows`select slug from stores order by created_at limit 2`)
}

async function welcome(
  database: Database,
  settings: Settings,
  port: number,
  people: DemoPerson[],
): Promise<string> {
  const stores = await storesOf(database)
  const [store] = stores
  const address = `http://${stores.length === 1 ? `${store?.slug}.` : ''}localhost:${port}`
  const signIn = people.map(({ role, email, password }) => `  ${role.padEnd(8)} ${email}   ${password}`)
  return [
    `Open ${address}`,
    ...(people.length ? ['Sign in with one of these. The passwords are shown only now:', ...signIn] : []),
    `Stores, owners and new passwords: ${storeCommand(settings)}`,
  ].join('\n')
}

/**
 * A computer whose battery is empty wakes up years ago, until the network tells it the time: what it sold meanwhile would
 * stand in books that were closed long since.
 */
async function clockToBeRight(database: Database, signal: AbortSignal): Promise<void> {
  for (let isTold = false; ; isTold = true) {
    const clock = await database.platform(
      (db) => db.row<{ shown: string; made: string; isBehind: boolean }>`
        select min(created_at) as made, least(now(), ${new Date()}) as shown,
               least(now(), ${new Date()}) < min(created_at) as "isBehind" from stores`,
    )
    if (!clock?.isBehind) return
    const [shown, made] = [clock.shown, clock.made].map((moment) => moment.slice(0, 16).replace('T', ' '))
    if (!isTold) {
      console.log(
        `The clock of this computer says ${shown} UTC, but its first store was made at ${made} UTC.`,
      )
      console.log('Set it right: the server waits for that and then begins.')
    }
    await sleep(1000, undefined, { signal })
  }
}
