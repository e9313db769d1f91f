import type { Database } from '../database/connection.ts'

export interface Column {
  name: string
  type: string
  isNullable: boolean
  /** SQL of the default value. */
  default: string | null
  /** The database writes it by itself: a generated column, or one that is always the caller. */
  isOwn: boolean
}

export interface Reference {
  /** The column that tells this reference from others, beside the store. */
  column: string
  target: string
  /** Own column and the one it equals, the store included. */
  pairs: Array<[own: string, theirs: string]>
}

export interface Table {
  name: string
  columns: ReadonlyMap<string, Column>
  /** The column that names a row within its store; views have none. */
  key: string | null
  references: Reference[]
  /** The index that finds parts of texts: its name, and where it holds which column or JSON member. */
  textIndex: { name: string; positions: Readonly<Record<string, number>> } | null
}

export type Catalogue = ReadonlyMap<string, Table>

const known = new WeakMap<Database, Promise<Catalogue>>()

/** The tables as the database itself describes them, read once. */
export function catalogueOf(database: Database): Promise<Catalogue> {
  let catalogue = known.get(database)
  if (!catalogue) {
    catalogue = readCatalogue(database)
    known.set(database, catalogue)
    catalogue.catch(() => known.delete(database))
  }
  return catalogue
}

async function readCatalogue(database: Database): Promise<Catalogue> {
  const rows = await database.platform(
    (db) => db.rows<Omit<Table, 'columns' | 'key'> & { columns: Column[]; key: string[] }>`
      select c.relname::text as name,
             (select json_agg(json_build_object(
                       'name', a.attname,
                       'type', format_type(a.atttypid, null),
                       'isNullable', not a.attnotnull,
                       'default', case when a.attgenerated = '' then pg_get_expr(d.adbin, d.adrelid) end,
                       'isOwn', a.attgenerated <> '' or a.attidentity = 'a'
                                or coalesce(pg_get_expr(d.adbin, d.adrelid) ~ '^(app\.)?user_id\(\)$', false)) order by a.attnum)
                from pg_attribute a left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
               where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped) as columns,
             coalesce((select json_agg(a.attname)
                from pg_constraint k join pg_attribute a on a.attrelid = c.oid and a.attnum = any(k.conkey)
               where k.conrelid = c.oid and k.contype = 'p' and a.attname <> 'tenant_id'), '[]') as key,
             coalesce((select json_agg(json_build_object(
                       'target', t.relname,
                       'pairs', (select json_agg(json_build_array(own.attname, theirs.attname))
                                   from unnest(f.conkey, f.confkey) as pair (own, theirs)
                                   join pg_attribute own on own.attrelid = f.conrelid and own.attnum = pair.own
                                   join pg_attribute theirs on theirs.attrelid = f.confrelid and theirs.attnum = pair.theirs))
                       order by f.conkey)
                from pg_constraint f join pg_class t on t.oid = f.confrelid
               where f.conrelid = c.oid and f.contype = 'f' and t.relnamespace = c.relnamespace
                 and cardinality(f.conkey) = 2), '[]') as references,
             (select json_build_object('name', x.relname, 'positions',
                       json_object_agg(pg_get_indexdef(i.indexrelid, position, true), position))
                from pg_index i join pg_class x on x.oid = i.indexrelid cross join generate_series(1, i.indnkeyatts) position
                join pg_opclass o on o.oid = i.indclass[position - 1]
               where i.indrelid = c.oid and o.opcname = 'gin_trgm_ops'
               group by x.relname limit 1) as "textIndex"
        from pg_class c
       where c.relnamespace = 'store'::regnamespace and c.relkind in ('r', 'p', 'v')`,
  )
  return new Map(
    rows.map((row) => [
      row.name,
      {
        ...row,
        columns: new Map(row.columns.map((column) => [column.name, column])),
        textIndex: row.textIndex && {
          ...row.textIndex,
          positions: positionsOfTexts(row.textIndex.positions),
        },
        key: row.key.length === 1 ? (row.key[0] ?? null) : null,
        references: row.references.map((reference) => ({
          ...reference,
          column: reference.pairs.find(([own]) => own !== 'tenant_id')?.[0] ?? '',
        })),
      },
    ]),
  )
}

/** An index may hold several texts in one place, joined by a function of them. */
const positionsOfTexts = (positions: Readonly<Record<string, number>>) =>
  Object.fromEntries(
    Object.entries(positions).flatMap(([indexed, position]) =>
      indexed
        .replace(/^\w*\(|\)$/g, '')
        .split(', ')
        .map((text) => [text, position]),
    ),
  )

export const quoted = (name: string) => `"${name.replaceAll('"', '""')}"`
