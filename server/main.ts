import { once } from 'node:events'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import { join } from 'node:path'
import type { Database } from './database/connection.ts'
import { type ReadyDatabase, readyDatabase } from './database/ready.ts'
import type { DemoPerson } from './seed/demo.ts'
import { readSettings, type Settings, settingsHelp } from './settings.ts'
import { StartProblem } from './start-problem.ts'

try {
  const settings = readSettings(process.argv.slice(2), process.env)
  if (settings === 'help') {
    console.log(settingsHelp)
  } else {
    const started = start(settings)
    endOnSignals(started)
    await started
  }
} catch (error) {
  giveUp(error)
}

interface Running {
  server: Server
  ready: ReadyDatabase
}

async function start(settings: Settings): Promise<Running> {
  const lastPort = readLastPort(settings)
  const opening = readyDatabase(settings, {
    taken: `This copy is already running: http://localhost:${lastPort ?? settings.port}`,
    onLost: giveUp,
  })
  // The program is read while the database starts: together they take half of a start.
  const program = import('./listener.ts')
  const ready = await opening
  try {
    const isFirst = !settings.databaseUrl && (await storesOf(ready.database)).length === 0
    if (isFirst) console.log('Making the demonstration shop …')
    const people = isFirst ? await (await import('./seed/demo.ts')).seedDemo(ready.database) : []
    // Filters that name some two thousand rows make addresses of 75 KB.
    const server = createServer({ maxHeaderSize: 256 * 1024 })
    server.on('request', await (await program).requestListener(settings, ready.database, server))
    const port = await listen(server, settings, lastPort)
    if (!settings.databaseUrl) writeFileSync(portNote(settings), String(port))
    console.log(await welcome(ready.database, port, people))
    if (lastPort && port !== lastPort && settings.port === undefined) {
      console.log(
        `Port ${lastPort}, the last address, was taken. Browsers keep unsent sales under the old one:`,
      )
      console.log(`free it and go back with npm start -- --port ${lastPort}`)
    }
    return { server, ready }
  } catch (error) {
    await ready.close()
    throw error
  }
}

function giveUp(error: unknown): never {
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
      if ((error as { code?: string }).code !== 'EADDRINUSE') throw error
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
  return Number(readFileSync(portNote(settings), 'utf8'))
}

/** Answers what has been asked, then ends. A signal during the start waits until the server stands. */
function endOnSignals(started: Promise<Running>): void {
  const end = async () => {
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

async function welcome(database: Database, port: number, people: DemoPerson[]): Promise<string> {
  const stores = await storesOf(database)
  const [store] = stores
  const address = `http://${stores.length === 1 ? `${store?.slug}.` : ''}localhost:${port}`
  const signIn = people.map(({ role, email, password }) => `  ${role.padEnd(8)} ${email}   ${password}`)
  return [
    `Open ${address}`,
    ...(people.length ? ['Sign in with one of these. The passwords are shown only now:', ...signIn] : []),
    'Stores, owners and new passwords: npm run store',
  ].join('\n')
}
