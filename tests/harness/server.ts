import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { startDatabase } from '#server/database/start.ts'
import { freePort } from '#server/free-port.ts'
import { startAiService } from './ai-service.ts'

const root = fileURLToPath(new URL('../..', import.meta.url))

export interface TestServer {
  origin: string
  databaseUrl: string
  /** Holds the secret, which further servers on the same database share. */
  dataFolder: string
  /** Plays the tax authority for this server. */
  taxAuthority: string
}

/** The real server on a new database of its own, or on the one that DATABASE_URL names. */
export async function startTestServer(): Promise<TestServer & { stop(): Promise<void> }> {
  const folder = mkdtempSync(join(tmpdir(), 'vantu-test-'))
  const { DATABASE_URL } = process.env
  // Its reader of XML is heavy, and every test loads this file.
  const { startTaxAuthority } = await import('./tax-authority.ts')
  const authority = await startTaxAuthority()
  const assistant = await startAiService()
  const server = await runServer({
    DATA_FOLDER: folder,
    EINVOICE_URL: authority.origin,
    AI_URL: `${assistant.origin}/`,
    AI_MODEL: 'stand-in',
    AI_KEY: 'key of the stand-in',
    ...(DATABASE_URL && { DATABASE_URL }),
  })
  const visit = DATABASE_URL ? undefined : await visitDatabase(folder)
  return {
    origin: server.origin,
    databaseUrl: visit?.url ?? DATABASE_URL ?? '',
    dataFolder: folder,
    taxAuthority: authority.origin,
    async stop() {
      await visit?.stop()
      await server.end('SIGTERM')
      await authority.stop()
      await assistant.stop()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** Reaches the database of a running server, to look at what stands in it. */
export const visitDatabase = (folder: string) =>
  startDatabase(folder, {
    onLost(error) {
      throw error
    },
  })

export interface RunningServer {
  origin: string
  end(signal: 'SIGTERM' | 'SIGKILL'): Promise<void>
  /** Whoever read its log goes away, and the server writes on. */
  leaveLog(): void
}

/** Starts the server's program, or that of another checkout, and waits until it answers. Without a `PORT` it finds one. */
export async function runServer(settings: Record<string, string>, checkout = root): Promise<RunningServer> {
  if (settings.PORT) return runAt(settings.PORT, settings, checkout)
  for (;;) {
    const port = String(await freePort())
    try {
      return await runAt(port, settings, checkout)
    } catch (error) {
      // Another program may take what was free a moment before.
      if (!(error as Error).message.includes(`Port ${port} is taken`)) throw error
    }
  }
}

async function runAt(
  port: string,
  settings: Record<string, string>,
  checkout: string,
): Promise<RunningServer> {
  const server = spawn(join(checkout, 'node_modules/.bin/node'), [join(checkout, 'server/main.ts')], {
    env: {
      PATH: process.env.PATH,
      NODE_COMPILE_CACHE: join(checkout, '.cache/node'),
      HOST: '127.0.0.1',
      PORT: port,
      // No test may reach the real authority.
      EINVOICE_URL: 'http://127.0.0.1:9',
      ...settings,
    },
    // The server ends when this channel does, so none stays behind when a test run is killed.
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  let said = ''
  for (const stream of [server.stdout, server.stderr]) {
    stream?.on('data', (text: Buffer) => {
      // What a test provokes is the test's to judge; the last words matter when the server dies.
      said = (said + text).slice(-20_000)
      if (process.env.SERVER_LOG) process.stderr.write(text)
    })
  }
  // By then all that it said has come.
  const ended = new Promise<void>((resolve) => server.once('close', () => resolve()))
  // Whoever else has the port would answer too.
  while (!said.includes('Open http')) {
    if (server.exitCode !== null) {
      await ended
      throw new Error(`The server did not start:\n${said}`)
    }
    await sleep(10)
  }
  return {
    origin: `http://127.0.0.1:${port}`,
    async end(signal) {
      server.kill(signal)
      await ended
    },
    leaveLog() {
      server.stdout?.destroy()
      server.stderr?.destroy()
    },
  }
}
