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
  /** What to do about a failure of the first steps, if the database is the reason. */
  explain(error: unknown): unknown
}

/** The database of these settings, our own or somebody's, running and up to date. */
export async function readyDatabase(
  { databaseUrl, dataFolder }: Pick<Settings, 'databaseUrl' | 'dataFolder'>,
  use: Use,
): Promise<ReadyDatabase> {
  const own = databaseUrl ? undefined : await startDatabase(dataFolder, use)
  const url = own?.url ?? databaseUrl ?? ''
  const explain = own ? own.explain : (error: unknown) => problemWith(url, error)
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
      explain,
    }
  } catch (error) {
    await own?.stop()
    throw explain(error)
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
  const { code = '', message, syscall } = error as { code?: string; message: string; syscall?: string }
  if (syscall === 'open')
    return new StartProblem(`DATABASE_URL names a file that can't be read.\n(${message})`)
  const { host, port, user, database } = new pg.Client(url)
  const option = url.includes('?') ? '&' : '?'
  const problems: [RegExp, string][] = [
    [
      /no encryption|SSL off|SSL connection is required|connection is insecure/,
      `The PostgreSQL at ${host} does not let "${user}" in without encryption: add ${option}sslmode=verify-full to DATABASE_URL, or an entry to its pg_hba.conf.`,
    ],
    [
      /does not support SSL/,
      `The PostgreSQL at ${host} has no encryption: set it up there, or take sslmode out of DATABASE_URL.`,
    ],
    [
      /^(ECONN|EHOST|ENET|EPIPE|ETIMEDOUT|ENOTFOUND|EAI_|connect |timeout|Connection terminated|There was an error establishing)/,
      `No PostgreSQL answers at ${host}, port ${port}: start it, or correct DATABASE_URL.`,
    ],
    [/^57P/, `The PostgreSQL at ${host} is starting or ending: start the server again when it is ready.`],
    [
      /^53300/,
      `The PostgreSQL at ${host} has no connection left. Each server takes up to 26: raise max_connections.`,
    ],
    [/^53/, `The PostgreSQL at ${host} has no room left: make some there, then start again.`],
    [/^25006/, `The PostgreSQL at ${host} can only be read: DATABASE_URL must name the one that is written.`],
    [/^3D000/, `The PostgreSQL at ${host} has no database "${database}": make it as README.md shows.`],
    [
      /ALTNAME/,
      `The certificate of the PostgreSQL at ${host} is for another name: DATABASE_URL must use a name that it holds.`,
    ],
    [
      /SELF_SIGNED|UNABLE_TO|UNTRUSTED|SIGNATURE|INVALID_CA/,
      `An unknown authority has signed the certificate of the PostgreSQL at ${host}: name the authority's own with ${option}sslrootcert=/path/to/ca.pem in DATABASE_URL.`,
    ],
    [/^CERT/, `The certificate of the PostgreSQL at ${host} is not valid: it needs another one.`],
    [
      /^(28|SASL)/,
      `The PostgreSQL at ${host} does not let "${user}" in: DATABASE_URL needs the role and its password.`,
    ],
    [
      /^42501/,
      `The role "${user}" lacks rights: it must own "${database}" and may create roles, as README.md shows.`,
    ],
  ]
  const known = problems.find(([signs]) => signs.test(code) || signs.test(message))
  return known ? new StartProblem(`${known[1]}\n(${message || code})`) : error
}
