import pg from 'pg'
import type { Caller } from '../caller.ts'
import { type FairLine, fairLine } from '../fair-line.ts'
import { Refusal, readOnlyPreview } from '../refusal.ts'
import { planName } from './kept-plans.ts'
import { watchOutages } from './outage.ts'
import { divertRows, type RowTaker } from './raw-rows.ts'

/** What the SQL of one transaction is written against. Values in `${…}` always travel as parameters. */
export interface Db {
  rows<Row extends object = Record<string, never>>(
    sql: TemplateStringsArray,
    ...values: unknown[]
  ): Promise<Row[]>
  /** The first row, or undefined. */
  row<Row extends object = Record<string, never>>(
    sql: TemplateStringsArray,
    ...values: unknown[]
  ): Promise<Row | undefined>
  /** The first column of the first row, or undefined. */
  value<Value>(sql: TemplateStringsArray, ...values: unknown[]): Promise<Value | undefined>
  /**
   * For statements that a program composes; `text` must never hold anything from outside. One that is always the same has a
   * `name`, and is planned once for each connection.
   */
  query<Row extends object>(text: string, values?: unknown[], name?: string): Promise<Row[]>
  /**
   * Leaves `step` for the end of the transaction, for locks that everybody wants: it must send its statements without
   * waiting for any of them, and they leave in one packet with the commit.
   */
  atEnd(step: () => Promise<unknown>): void
  /** Takes what was left for the end already now. Only who keeps an answer inside the transaction needs it. */
  end(): Promise<void>
  /**
   * Lets the next one have this transaction's locks before the disk has its commit. The answer still waits for the disk,
   * and so must every later answer that says this was done: it asks for the same before it looks.
   */
  unlockEarly(): void
}

/**
 * Three rights in the database, none of them a superuser: `tables` answers table requests, `procedures`
 * posts documents, `platform` owns all objects and alone sees every store, for sign-in, store look-up,
 * provisioning and migrations.
 */
export type DatabaseRole = 'tables' | 'procedures' | 'platform'

export type Books = 'open' | 'closing'

export interface Database {
  /**
   * While the books are `closing` nobody else of the store writes anything, and what others had begun has ended: no posting
   * lands in a day that was locked while it was under way.
   *
   * Runs `work` in one transaction as this caller. As `tables` or `procedures` only the rows of the caller's
   * store are in reach; `platform` reaches all and must itself keep to that store. `gone` is for work that only reads:
   * it ends when nobody waits for the answer any more.
   */
  as<Answer>(
    caller: Caller,
    role: DatabaseRole,
    work: (db: Db) => Promise<Answer>,
    options?: { books?: Books | undefined; gone?: AbortSignal | undefined },
  ): Promise<Answer>
  /** Runs `work` in one transaction outside any store. Only sign-in, look-up and provisioning may. */
  platform<Answer>(work: (db: Db) => Promise<Answer>): Promise<Answer>
  /**
   * Runs reading statements as this caller, or as nobody, in a single trip to the database. Each answers one column
   * of text, which is handed over row by row as it arrives. `gone` ends the work when nobody waits for it any more.
   */
  read(caller: Caller | null, statements: readonly Reading[], gone?: AbortSignal): Promise<void>
  /**
   * Fails when the database does not answer within three seconds. It has a connection of its own, so that it waits for
   * nobody's work.
   */
  ping(): Promise<void>
  /** Whether a failure comes from an outage of the database, which stands in the log by itself. */
  isOut(failure: unknown): boolean
  close(): Promise<void>
}

export interface Reading {
  text: string
  values: unknown[]
  onRow: RowTaker
  /** One plan is the best for all values: it is made once and serves the store's next requests of this kind. */
  keepsPlan?: boolean
}

const databaseRoles: Record<DatabaseRole, string> = {
  tables: 'vantu_tables',
  procedures: 'vantu_procedures',
  platform: 'vantu_platform',
}

const asNumber = (text: string) => Number(text)
const isoMoment = (text: string) => text.replace(' ', 'T').replace(/([+-]\d\d)$/, '$1:00')
const parsers = new Map<number, (text: string) => unknown>([
  [pg.types.builtins.INT8, asNumber],
  [pg.types.builtins.NUMERIC, asNumber],
  [pg.types.builtins.DATE, String],
  [pg.types.builtins.TIMESTAMP, isoMoment],
  [pg.types.builtins.TIMESTAMPTZ, isoMoment],
])
const types = {
  getTypeParser: (oid: number, format?: 'text' | 'binary') =>
    (format !== 'binary' && parsers.get(oid)) || pg.types.getTypeParser(oid, format),
} as pg.CustomTypesConfig

export const connectionSettings = (url: string): pg.PoolConfig => ({
  connectionString: url,
  types,
  // Every connection counts in UTC; a store's own day is asked of the store. Compiling a statement takes longer than any
  // of ours runs.
  options: '-c timezone=UTC -c search_path=store,app -c jit=off',
})

/** A statement ends soon after its connection was closed. Milliseconds. */
const endsWhenClosed = 'set client_connection_check_interval = 500'

/**
 * Callers compose what runs as `tables`, so it must end by itself: after a time that no list or import of a real shop
 * comes near. Milliseconds.
 */
const limitsOfTables = 'set statement_timeout = 20000'

export function openDatabase(url: string, size = 10): Database {
  const pools = Object.fromEntries(
    Object.entries(databaseRoles).map(([role, name]) => {
      const pool = new pg.Pool({
        ...connectionSettings(url),
        max: role === 'platform' ? Math.ceil(size / 2) : size,
        // Statements that are known already are sent without waiting for the answers of those before.
        pipeline: true,
        // The pool hands a connection out only after this has run.
        onConnect: async (client: pg.ClientBase) => {
          await greet(client)
          const limits = role === 'tables' ? `; ${limitsOfTables}` : ''
          await client.query(`set role ${name}; ${endsWhenClosed}${limits}`)
        },
      } as pg.PoolConfig)
      // An idle connection that the database ended is simply replaced by the next request.
      pool.on('error', () => undefined)
      return [role, pool]
    }),
  ) as Record<DatabaseRole, pg.Pool>

  // One store's long lists, or all its tills at once, leave half of the connections to the others.
  const lines = Object.fromEntries(
    Object.entries(pools).map(([role, { options }]) => [
      role,
      fairLine(options.max, Math.max(1, Math.floor(options.max / 2))),
    ]),
  ) as Record<DatabaseRole, FairLine>

  const pinging = new pg.Pool({
    ...connectionSettings(url),
    max: 1,
    onConnect: greet,
  } as pg.PoolConfig)
  pinging.on('error', () => undefined)
  const ping = () => answersInTime(pinging.query('select 1'))
  const outages = watchOutages(ping)
  const watched = <Answer>(work: Promise<Answer>): Promise<Answer> =>
    work.catch((error: unknown) => {
      outages.note(error)
      throw error
    })

  return {
    as: (caller, role, work, { books = 'open', gone } = {}) => {
      // What reads, or reaches accounts and devices, lets postings go on.
      const taken = gone || (role === 'platform' && books === 'open') ? null : books
      const begin = opening(caller, taken, gone ? true : caller.readOnly)
      const worked = lines[role](caller.storeId, () => transaction(pools[role], begin, work, gone))
      return watched(caller.readOnly ? worked.catch(refuseInPreview) : worked)
    },
    platform: (work) => watched(transaction(pools.platform, 'begin', work)),
    read: (caller, statements, gone) =>
      watched(lines.tables(caller?.storeId ?? '', () => readOnce(pools.tables, caller, statements, gone))),
    ping: () => watched(ping()),
    isOut: outages.explains,
    close: async () => {
      outages.end()
      await Promise.all([pinging, ...Object.values(pools)].map((pool) => pool.end()))
    },
  }
}

/**
 * While a database moves to another machine, its address may lead to a standby for some seconds, which takes nothing down: to
 * the tills that is an outage like any other. No database becomes a standby without ending its connections.
 */
async function greet(client: pg.ClientBase): Promise<void> {
  // Without a listener a connection that breaks during a request would end the whole server. The request itself hears of it
  // from its statement.
  client.on('error', () => undefined)
  const { rows } = await client.query<{ standby: boolean }>('select pg_is_in_recovery() as standby')
  if (!rows[0]?.standby) return
  throw Object.assign(new Error('a standby answers, which can only be read'), { code: readOnly })
}

const readOnly = '25006'

function refuseInPreview(error: pg.DatabaseError): never {
  throw error.code === readOnly && error.severity ? readOnlyPreview() : error
}

async function answersInTime(work: Promise<unknown>): Promise<void> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise((_, reject) => {
    const problem = Object.assign(new Error('The database does not answer.'), { code: '57P03' })
    timer = setTimeout(() => reject(problem), 3000)
  })
  await Promise.race([work, late]).finally(() => clearTimeout(timer))
}

/** One statement text, so that opening a transaction as somebody costs a single round trip. */
function opening(caller: Caller | null, books: Books | null, isReading = caller?.readOnly): string {
  const facts = {
    'vantu.store': caller?.storeId ?? '',
    'vantu.user': caller?.userId ?? '',
    'vantu.user_name': caller?.displayName ?? '',
    'vantu.device': caller?.deviceId ?? '',
    'vantu.address': caller?.address ?? '',
    'vantu.now': caller?.at ?? '',
  }
  const steps = Object.entries(facts).map(
    ([name, value]) => `set_config('${name}', ${pg.escapeLiteral(value)}, true)`,
  )
  // A support preview has no session, and neither has who is just signing in.
  if (caller?.sessionId) {
    const claims = [caller.sessionId, caller.deviceId, caller.role, JSON.stringify(caller.permissions)]
    steps.push(`app.assert_session(${claims.map((text) => (text ? pg.escapeLiteral(text) : 'null'))})`)
  }
  // Taken before anything else: whoever waits for it holds nothing that the one before him needs.
  if (caller && books && !isReading) {
    const store = `hashtext(${pg.escapeLiteral(caller.storeId)})`
    // While it waits for a long import, the tills wait for it: it steps back and tries again.
    const closing = `set_config('lock_timeout', '2000', true), pg_advisory_xact_lock(${store}, -1), set_config('lock_timeout', '0', true)`
    steps.push(books === 'closing' ? closing : `pg_advisory_xact_lock_shared(${store}, -1)`)
  }
  return `begin${isReading ? ' read only' : ''}; select ${steps.join(', ')}`
}

/**
 * The log is written in the order of the commits: what builds on this one can't outlive it. The message is a commit of its
 * own, which waits for the disk as the database was told to, and with it for all that came before.
 */
const earlyCommit = `set local synchronous_commit = off; commit; select pg_logical_emit_message(true, 'sealed', '')`

const passing = new Set(['40001', '40P01', '55P03'])

/** A newer server has added a column to a table that this connection has planned statements for. */
const isOutdated = ({ code, routine }: pg.DatabaseError) =>
  code === '0A000' && routine === 'RevalidateCachedQuery'

async function transaction<Answer>(
  pool: pg.Pool,
  begin: string,
  work: (db: Db) => Promise<Answer>,
  gone?: AbortSignal,
): Promise<Answer> {
  for (let attempt = 1; ; attempt++) {
    const client = await pool.connect()
    if (gone?.aborted) {
      client.release()
      throw callerGone()
    }
    const stopWaiting = whenGone(gone, () => client.connection.stream.destroy())
    let broken: Error | undefined
    try {
      let commit = 'commit'
      const db = dbOf(client, () => {
        commit = earlyCommit
      })
      const [begun, worked] = await Promise.allSettled([client.query(begin), work(db)])
      // Work that was refused at the start still runs to its end: the next transaction on this connection is not its own.
      if (begun.status === 'rejected') throw begun.reason
      if (worked.status === 'rejected') throw worked.reason
      await Promise.all([db.end(), client.query(commit)])
      return worked.value
    } catch (error) {
      await client.query('rollback').catch((failure: Error) => {
        broken = failure
      })
      const failed = error as pg.DatabaseError
      if (isOutdated(failed)) {
        // Each try ends such a connection, until there is none left.
        broken = failed
        continue
      }
      // Two postings met over the same rows: the database gave one of them up, which simply runs again.
      if (attempt < 5 && passing.has(failed.code ?? '')) continue
      throw gone?.aborted ? callerGone() : error
    } finally {
      stopWaiting()
      client.release(broken)
    }
  }
}

async function readOnce(
  pool: pg.Pool,
  caller: Caller | null,
  statements: readonly Reading[],
  gone?: AbortSignal,
): Promise<void> {
  const client = await pool.connect()
  if (gone?.aborted) {
    client.release()
    throw callerGone()
  }
  const { stream } = client.connection
  const stopWaiting = whenGone(gone, () => stream.destroy())
  divertRows(stream, [null, ...statements.map(({ onRow }) => onRow), null])
  // All of it leaves in one packet.
  stream.cork()
  const isPlannedOnce = statements.some(({ keepsPlan }) => keepsPlan)
  const sent = [
    client.query(`${opening(caller, null, true)}${isPlannedOnce ? planOnce : ''}`),
    ...statements.map(({ text, values, keepsPlan }) => {
      // By store, since the planner goes by how much a store has.
      const name = keepsPlan ? planName(client, `${caller?.storeId} ${text}`) : ''
      return client.query({ text, values, name })
    }),
    client.query('commit'),
  ]
  stream.uncork()
  const ends = await Promise.allSettled(sent)
  stopWaiting()
  const failed = ends.find((end) => end.status === 'rejected')
  // A failed statement ends with its transaction; only a connection that can't even end one is lost.
  client.release(ends.at(-1)?.status === 'rejected')
  if (failed) throw gone?.aborted ? callerGone() : failed.reason
}

/**
 * Otherwise a known statement is planned anew for its first five runs, and perhaps for all. A table that is small enough to
 * be read whole will grow.
 */
const planOnce = '; set local plan_cache_mode = force_generic_plan; set local enable_seqscan = off'

/** Nobody reads this answer; it only keeps the end of such a request out of the log of failures. */
const callerGone = () => new Refusal('', { status: 499, code: 'caller_gone' })

/** Most of what a caller leaves, such as a search overtaken by the next letter, is done sooner than a new connection. */
const patience = 300

function whenGone(gone: AbortSignal | undefined, act: () => void): () => void {
  let timer: NodeJS.Timeout | undefined
  const leave = () => {
    timer = setTimeout(act, patience)
  }
  gone?.addEventListener('abort', leave, { once: true })
  return () => {
    clearTimeout(timer)
    gone?.removeEventListener('abort', leave)
  }
}

function dbOf(client: pg.ClientBase, unlockEarly: () => void): Db {
  const tagged = async <Row extends object>(sql: TemplateStringsArray, values: unknown[]) =>
    (await client.query<Row>({ ...statementOf(sql), values })).rows
  const last: (() => Promise<unknown>)[] = []
  return {
    query: async <Row extends object>(text: string, values: unknown[] = [], name = '') =>
      (await client.query<Row>({ text, values, name })).rows,
    rows: (sql, ...values) => tagged(sql, values),
    row: async <Row extends object>(sql: TemplateStringsArray, ...values: unknown[]) =>
      (await tagged<Row>(sql, values))[0],
    value: async <Value>(sql: TemplateStringsArray, ...values: unknown[]) => {
      const first = (await tagged<Record<string, Value>>(sql, values))[0]
      return first && Object.values(first)[0]
    },
    atEnd: (step) => void last.push(step),
    end: async () => {
      await Promise.all(last.splice(0).map((step) => step()))
    },
    unlockEarly,
  }
}

/** Each place in the code is one statement, which every connection plans once and then only runs. */
const statements = new WeakMap<TemplateStringsArray, { name: string; text: string }>()
let statementCount = 0

function statementOf(sql: TemplateStringsArray) {
  const known = statements.get(sql)
  if (known) return known
  statementCount += 1
  // The raw text, or a pattern's backslashes would be lost.
  const text = sql.raw.reduce((before, part, index) => `${before}$${index}${part}`)
  const statement = { name: `s${statementCount}`, text }
  statements.set(sql, statement)
  return statement
}
