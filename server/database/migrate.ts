import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import pg from 'pg'

const schemaFolder = new URL('../schema/', import.meta.url)
/** Any number will do, as long as every server asks for the same lock. */
const migrationLock = 719_204_001

/**
 * Brings the database up to date: each numbered file of `server/schema/` runs once, in its own transaction.
 * Several servers may start at the same time; one of them migrates, the others wait for it.
 */
export async function migrate(url: string): Promise<void> {
  const client = new pg.Client({
    connectionString: url,
    options: '-c timezone=UTC -c client_min_messages=warning',
  })
  await client.connect()
  try {
    await client.query(`select pg_advisory_lock(${migrationLock})`)
    const known = await appliedFiles(client)
    const files = readdirSync(schemaFolder)
      .filter((name) => /^\d+-.+\.sql$/.test(name))
      .sort()
      .map((name) => ({ name, text: readFileSync(new URL(name, schemaFolder), 'utf8') }))
    for (const { name, text } of files) {
      const checksum = createHash('sha256').update(text).digest('hex')
      const before = known.get(name)
      if (before === checksum) continue
      if (before) throw new Error(olderData(name))
      await client.query('begin')
      await client.query(text)
      await client.query('reset role')
      await client.query('insert into platform.migrations (name, checksum) values ($1, $2)', [name, checksum])
      await client.query('commit')
    }
  } finally {
    await client.end()
  }
}

async function appliedFiles(client: pg.Client): Promise<Map<string, string>> {
  await client.query(rightsAndSchemas)
  const { rows } = await client.query<{ name: string; checksum: string }>(
    'select name, checksum from platform.migrations',
  )
  return new Map(rows.map(({ name, checksum }) => [name, checksum]))
}

const olderData = (file: string) =>
  `The database was made by an older version (${file} has changed since). ` +
  'Until the first release a data folder is not converted: move "data" aside, or name an empty database in DATABASE_URL, and start again. Nothing was changed.'

const rightsAndSchemas = `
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
  execute format('grant create on database %I to vantu_platform', current_database());
end
$$;
create schema if not exists platform authorization vantu_platform;
create schema if not exists store authorization vantu_platform;
create schema if not exists app authorization vantu_platform;
create table if not exists platform.migrations (
  name text primary key,
  checksum text not null,
  applied_at timestamptz not null default now()
);
`
