import pg from 'pg'
import type { Settings } from '../settings.ts'
import { StartProblem } from '../start-problem.ts'
import { type Database, openDatabase } from './connection.ts'
import { migrate } from './migrate.ts'
import { startDatabase, type Use } from './start.ts'

export interface ReadyDatabase {
  database: Database
  /** It was made just now. */
  isNew: boolean
  close(): Promise<void>
}

/** The database of these settings, our own or somebody's, running and up to date. */
export async function readyDatabase(
  { databaseUrl, dataFolder }: Pick<Settings, 'databaseUrl' | 'dataFolder'>,
  use: Use,
): Promise<ReadyDatabase> {
  const own = databaseUrl ? undefined : await startDatabase(dataFolder, use)
  const url = own?.url ?? databaseUrl ?? ''
  try {
    const isNew = await unlessAborted(migrate(url, use.mayMake), use.signal)
    const database = openDatabase(url)
    return {
      database,
      isNew,
      async close() {
        await database.close()
        await own?.stop()
      },
    }
  } catch (error) {
    await own?.stop()
    throw databaseUrl ? problemWith(databaseUrl, error) : error
  }
}

function unlessAborted<Answer>(work: Promise<Answer>, signal: AbortSignal | undefined): Promise<Answer> {
  return new Promise((resolve, reject) => {
    signal?.addEventListener('abort', () => reject(signal.reason))
    work.then(resolve, reject)
  })
}

/** What the owner of another PostgreSQL has to mend there, if that is the reason. */
function problemWith(url: string, error: unknown): unknown {
  const { code = '', message } = error as { code?: string; message: string }
  const { host, port, user, database } = new pg.Client(url)
  const problems: [RegExp, string][] = [
    [/^E(?!RR_)/, `No PostgreSQL answers at ${host}, port ${port}: start it, or correct DATABASE_URL.`],
    [/^3D000/, `The PostgreSQL at ${host} has no database "${database}": make it as README.md shows.`],
    [
      /^28/,
      `The PostgreSQL at ${host} does not let "${user}" in: DATABASE_URL needs the role and its password.`,
    ],
    [
      /^42501/,
      `The role "${user}" lacks rights: it must own "${database}" and may create roles, as README.md shows.`,
    ],
  ]
  const known = problems.find(([codes]) => codes.test(message.startsWith('SASL') ? '28' : code || '-'))
  return known ? new StartProblem(`${known[1]}\n(${message || code})`) : error
}
