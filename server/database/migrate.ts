import { readdirSync, readFileSync } from 'node:fs'
import pg from 'pg'
import { tellIfSlow } from '../log.ts'
import { StartProblem } from '../start-problem.ts'

const schemaFolder = new URL('../schema/', import.meta.url)
const upgradesFolder = new URL('upgrades/', schemaFolder)
/** Any number will do, as long as every server asks for the same lock. */
const migrationLock = 719_204_001

/**
 * Brings the database up to date. A new one gets the schema as it stands today; one that exists gets the upgrades that it
 * lacks, each once and in a transaction of its own. Several servers may start at the same time: one does it, the others wait.
 * Answers whether it was new.
 */
export async function migrate(url: string, mayMake = true): Promise<boolean> {
  const client = new pg.Client({
    connectionString: url,
    // The work of a server that is killed ends with it, and others need not wait for nothing.
    options: '-c timezone=UTC -c client_min_messages=warning -c client_connection_check_interval=500',
    connectionTimeoutMillis: 20_000,
  })
  // A start that is broken off ends the database under it. The statement says so.
  client.on('error', () => undefined)
  await client.connect()
  try {
    const locked = client.query(`select pg_advisory_lock(${migrationLock})`)
    await tellIfSlow('Another server prepares the database: this one waits for it …', locked)
    const upgrades = sqlFiles(upgradesFolder)
    const had = await upgradesHad(client)
    if (had) {
      const later = had.filter((name) => !upgrades.includes(name))
      if (later.length > 0) throw new StartProblem(changedLater(later))
      await renewSorting(client)
      const lacking = upgrades.filter((name) => !had.includes(name))
      if (lacking.length > 0) console.log('Upgrading the data to this version …')
      for (const name of lacking) await upgrade(client, name)
    } else {
      if (!mayMake) throw new StartProblem(emptyDatabase)
      await inTransaction(client, async () => {
        await client.query(ground)
        for (const name of sqlFiles(schemaFolder)) await runFile(client, new URL(name, schemaFolder))
        for (const name of upgrades) await note(client, name)
      })
    }
    return !had
  } finally {
    await client.end()
  }
}

/** The names of the upgrades that this database has had; nothing when it is new. */
async function upgradesHad(client: pg.Client): Promise<string[] | undefined> {
  const { rows } = await client.query<{ upgrades: boolean; migrations: boolean }>(
    `select to_regclass('platform.upgrades') is not null as upgrades, to_regclass('platform.migrations') is not null as migrations`,
  )
  if (rows[0]?.migrations) throw new StartProblem(tooOld)
  if (!rows[0]?.upgrades) return undefined
  return (await client.query<{ name: string }>('select name from platform.upgrades')).rows.map(
    ({ name }) => name,
  )
}

/** Other servers may be selling meanwhile: when an upgrade and a sale wait for each other, the upgrade tries again. */
async function upgrade(client: pg.Client, name: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await inTransaction(client, async () => {
        await client.query(mayExtend)
        await client.query('set local role vantu_platform; set local search_path = store, app')
        await runFile(client, new URL(name, upgradesFolder))
        await note(client, name)
      })
    } catch (error) {
      const { code = '', message, detail, where } = error as pg.DatabaseError
      if (/^(2[123]|42(?!501))/.test(code)) {
        throw new StartProblem([failedUpgrade(name), message, detail, where].filter(Boolean).join('\n'))
      }
      if (attempt === 5 || code !== '40P01') throw error
    }
  }
}

/**
 * A newer PostgreSQL may bring other rules for sorting text. Indexes that were written by the old ones miss rows, and let
 * in a second one of what must be unique.
 */
async function renewSorting(client: pg.Client): Promise<void> {
  const { rows } = await client.query<{ name: string }>(
    `select quote_ident(datname) as name from pg_database
      where datname = current_database() and datcollversion <> pg_database_collation_actual_version(oid)`,
  )
  if (!rows[0]) return
  console.log('This PostgreSQL sorts text by newer rules: writing the indexes anew …')
  try {
    await client.query(`reindex database ${rows[0].name}`)
    await client.query(`alter database ${rows[0].name} refresh collation version`)
  } catch (error) {
    const { code, message, detail } = error as pg.DatabaseError
    if (code !== '23505') throw error
    // It came in while the rules differed. The shop sells on, and the next start tries again.
    console.error(
      `Something that must be unique is there twice. Change one of the two: ${message}. ${detail}`,
    )
  }
}

async function inTransaction(client: pg.Client, work: () => Promise<void>): Promise<void> {
  await client.query('begin')
  try {
    await work()
    await client.query('commit')
  } catch (error) {
    await client.query('rollback')
    throw error
  }
}

async function runFile(client: pg.Client, file: URL): Promise<void> {
  await client.query(readFileSync(file, 'utf8'))
  await client.query('reset role; reset search_path')
}

const note = (client: pg.Client, name: string) =>
  client.query('insert into platform.upgrades (name) values ($1)', [name])

const sqlFiles = (folder: URL): string[] =>
  readdirSync(folder)
    .filter((name) => name.endsWith('.sql'))
    .sort()

const emptyDatabase =
  "There is no store in this database yet. Is it the server's own? DATA_FOLDER or DATABASE_URL names that."

const tooOld =
  'This database was made before the first release and can\'t be taken over: move "data" aside, or name an empty database in DATABASE_URL, and start again. Nothing was changed.'

const changedLater = (names: string[]) =>
  `A later version of this system has changed this database (${names.join(', ')}). ` +
  'Start that version, or put back the copy of the data that was made before it. Nothing was changed.'

const failedUpgrade = (name: string) =>
  `The data could not be upgraded, and ${name} was undone. Start the former version again on the copy that was made before, and report this:`

/** Extensions are made by the owner of all tables. A database that was put back from a dump has lost this right. */
const mayExtend = `
do $$ begin
  execute format('grant create on database %I to vantu_platform', current_database());
end $$;`

const ground = `
do $$
declare
  role_name text;
begin
  foreach role_name in array array['vantu_platform', 'vantu_procedures', 'vantu_tables'] loop
    if not exists (select from pg_roles where rolname = role_name) then
      execute format('create role %I nologin', role_name);
    end if;
    if not pg_has_role(current_user, role_name, 'usage') or not (select rolsuper from pg_roles where rolname = current_user) then
      execute format('grant %I to current_user', role_name);
    end if;
  end loop;
end
$$;
${mayExtend}
create schema platform authorization vantu_platform;
create schema store authorization vantu_platform;
create schema app authorization vantu_platform;
-- What this database has had of server/schema/upgrades/.
create table platform.upgrades (
  name text primary key,
  applied_at timestamptz not null default now()
);
`
