import { BlockList, isIP } from 'node:net'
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
  /** Who is believed in `X-Forwarded-For` and `X-Forwarded-Proto`, this computer among them. */
  proxies: BlockList
  /** Serves the page from its sources and renews it while they change. */
  development: boolean
}

export const settingsHelp = `npm start -- [options]        the same as environment variables
  --port 3000                 PORT           where to listen; otherwise the first free port from 3000
  --host 127.0.0.1            HOST           0.0.0.0 opens the server to the network
  --data data                 DATA_FOLDER    where the server keeps its database
  --database postgres://…     DATABASE_URL   a PostgreSQL of your own, 15 or later, instead of the built-in one
  --site shop.example         SITE_DOMAIN    the domain below which each store has its address
  --portal https://…          PORTAL_URL     where people manage their account and draw a new password
  --proxies 10.0.0.0/8        PROXIES        the proxies in front, as addresses or networks, unless on this computer`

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
    databaseUrl: readDatabaseUrl(given.database ?? env.DATABASE_URL),
    siteDomain: given.site ?? (env.SITE_DOMAIN || undefined),
    portalUrl: readPortal(given.portal ?? env.PORTAL_URL),
    proxies: readProxies(given.proxies ?? env.PROXIES),
    development: given.dev ?? false,
  }
}

/** `npm run store` as it finds this server's database, which may be another than its own. */
export function storeCommand(
  { databaseUrl, dataFolder }: Pick<Settings, 'databaseUrl' | 'dataFolder'>,
  words = '',
): string {
  const hasSecret = Boolean(process.env.SERVER_SECRET)
  const usesFolder = !databaseUrl || !hasSecret
  const folder = /^[\w./-]+$/.test(dataFolder) ? dataFolder : `'${dataFolder.replaceAll("'", `'\\''`)}'`
  const place = usesFolder && dataFolder !== resolve('data') ? `DATA_FOLDER=${folder} ` : ''
  const names = [...(databaseUrl ? ['DATABASE_URL'] : []), ...(hasSecret ? ['SERVER_SECRET'] : [])]
  return `${place}npm run store${words}${names.length ? `, with this server's ${names.join(' and ')}` : ''}`
}

/** Never shown: it holds a password. */
function readDatabaseUrl(text: string | undefined): string | undefined {
  if (!text) return undefined
  // A socket has no host: postgres://vantu@/vantu?host=/run/postgresql
  const address = URL.parse(text.replace('@/', '@localhost/'))
  if (/^(postgres(ql)?|socket):$/.test(address?.protocol ?? '')) return text
  throw new StartProblem(
    'The address of the database is none: give one like postgres://vantu:password@host/vantu, with %2F for a / in the password.',
  )
}

function readPortal(text: string | undefined): string | undefined {
  if (!text) return undefined
  const address = URL.parse(text)
  if (!address || !/^https?:$/.test(address.protocol)) {
    throw new StartProblem(`"${text}" is no address of a portal: give one that begins with https://.`)
  }
  return address.href
}

/** Addresses and networks, with commas between them, and this computer. */
export function readProxies(text = ''): BlockList {
  const proxies = new BlockList()
  for (const network of ['127.0.0.0/8', '::1', ...text.split(/[\s,]+/).filter(Boolean)]) {
    const [address = '', prefix] = network.split('/')
    const family = isIP(address) === 6 ? 'ipv6' : 'ipv4'
    try {
      if (prefix) proxies.addSubnet(address, Number(prefix), family)
      else proxies.addAddress(address, family)
    } catch {
      throw new StartProblem(
        `"${network}" is no address or network of a proxy: give one such as 10.0.0.5 or 172.16.0.0/12.`,
      )
    }
  }
  return proxies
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
      proxies: text,
      dev: flag,
      help: flag,
    }
    return parseArgs({ args, options }).values
  } catch (error) {
    throw new StartProblem(`${(error as Error).message}\n\n${settingsHelp}`)
  }
}
