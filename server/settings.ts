import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { StartProblem } from './start-problem.ts'

export interface Settings {
  /** The address to listen on. */
  host: string
  /** Undefined: the one this copy had last time, or the first free one. */
  port: number | undefined
  dataFolder: string
  /** Undefined: the server starts a PostgreSQL of its own in the data folder. */
  databaseUrl: string | undefined
  /** The domain whose sub-domains are the stores; it may carry a port. */
  siteDomain: string | undefined
  /** The account portal that the page links to. */
  portalUrl: string | undefined
  /** Serves the page from its sources and renews it while they change. */
  development: boolean
}

export const settingsHelp = `npm start -- [options]        the same as environment variables
  --port 3000                 PORT           where to listen; otherwise the first free port from 3000
  --host 127.0.0.1            HOST           0.0.0.0 opens the server to the network
  --data data                 DATA_FOLDER    where the server keeps its database
  --database postgres://…     DATABASE_URL   a PostgreSQL of your own, 15 or later, instead of the built-in one
  --site shop.example         SITE_DOMAIN    the domain below which each store has its address
  --portal https://…          PORTAL_URL     where people manage their account and draw a new password`

export function readSettings(args: string[], env: NodeJS.ProcessEnv): Settings | 'help' {
  const given = readArguments(args)
  if (given.help) return 'help'
  const port = given.port ?? env.PORT
  if (port && !(Number.isInteger(Number(port)) && Number(port) < 65_536)) {
    throw new StartProblem(`"${port}" is no port: give a number up to 65535.`)
  }
  return {
    host: given.host ?? (env.HOST || '127.0.0.1'),
    port: port ? Number(port) : undefined,
    dataFolder: resolve(given.data ?? (env.DATA_FOLDER || 'data')),
    databaseUrl: given.database ?? (env.DATABASE_URL || undefined),
    siteDomain: given.site ?? (env.SITE_DOMAIN || undefined),
    portalUrl: readPortal(given.portal ?? env.PORTAL_URL),
    development: given.dev ?? false,
  }
}

function readPortal(text: string | undefined): string | undefined {
  if (!text) return undefined
  const address = URL.parse(text)
  if (!address || !/^https?:$/.test(address.protocol)) {
    throw new StartProblem(`"${text}" is no address of a portal: give one that begins with https://.`)
  }
  return address.href
}

function readArguments(args: string[]) {
  const text = { type: 'string' } as const
  const flag = { type: 'boolean' } as const
  try {
    const options = {
      port: text,
      host: text,
      data: text,
      database: text,
      site: text,
      portal: text,
      dev: flag,
      help: flag,
    }
    return parseArgs({ args, options }).values
  } catch (error) {
    throw new StartProblem(`${(error as Error).message}\n\n${settingsHelp}`)
  }
}
