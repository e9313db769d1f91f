/*
 * Describes a database's structure as sorted lines of text, so that two databases can be compared
 * as plain arrays. One query reads PostgreSQL's system catalogues for the schemas `platform`,
 * `store` and `app`, plus the installed extensions, and each kind of object adds its own branch to
 * the union. Owners, grants and row security policies are included, so a difference in rights
 * shows as well as one in shape.
 */
import type { Database } from '#server/database/connection.ts'

/** What the database is made of, a line each: all but the order in which columns stand. */
export async function catalogueOf(database: Database): Promise<string[]> {
  // Object ids differ between databases, so they are turned into names or definitions. `concat_ws`
  // skips nulls: a column without a default simply has a shorter line. Grants on relations,
  // columns and functions are sorted, as the order of granting means nothing. Aggregates are left
  // out because `pg_get_functiondef` raises an error on them, and functions that belong to an
  // extension are covered by its own line. Internal triggers, such as those behind foreign keys,
  // and dropped columns are skipped too. A new branch must give a single text column, with a first
  // word that tells its kind.
  const lines = await database.platform(
    (db) => db.rows<{ line: string }>`
      with ours as (select oid, nspname from pg_namespace where nspname in ('platform', 'store', 'app')),
      relations as (select c.*, nspname, nspname || '.' || relname as name from pg_class c join ours n on n.oid = relnamespace)
      select 'schema ' || nspname || ' ' || coalesce(nspacl::text, '') as line from pg_namespace where oid in (select oid from ours)
      union all
      select concat_ws(' ', 'relation', name, relkind, relowner::regrole, relrowsecurity, relforcerowsecurity, reloptions::text,
                       (select string_agg(acl::text, ',' order by acl::text) from unnest(relacl) acl))
        from relations where relkind in ('r', 'p', 'v', 'm', 'S')
      union all
      select concat_ws(' ', 'column', name, attname, format_type(atttypid, atttypmod), attcollation::regcollation, attnotnull,
                       attidentity, attgenerated, pg_get_expr(adbin, adrelid),
                       (select string_agg(acl::text, ',' order by acl::text) from unnest(attacl) acl))
        from relations r join pg_attribute on attrelid = r.oid left join pg_attrdef on adrelid = attrelid and adnum = attnum
       where relkind in ('r', 'p', 'v', 'm') and attnum > 0 and not attisdropped
      union all
      select concat_ws(' ', 'constraint', name, conname, pg_get_constraintdef(c.oid), convalidated)
        from pg_constraint c join relations r on r.oid = conrelid
      union all
      select concat_ws(' ', 'index', name, pg_get_indexdef(r.oid), indisvalid)
        from relations r join pg_index on indexrelid = r.oid
      union all
      select concat_ws(' ', 'view', name, pg_get_viewdef(oid)) from relations where relkind in ('v', 'm')
      union all
      select concat_ws(' ', 'trigger', name, pg_get_triggerdef(t.oid), tgenabled)
        from pg_trigger t join relations r on r.oid = tgrelid where not tgisinternal
      union all
      select concat_ws(' ', 'policy', name, polname, polcmd, polpermissive, polroles::regrole[]::text,
                       pg_get_expr(polqual, polrelid), pg_get_expr(polwithcheck, polrelid))
        from pg_policy join relations r on r.oid = polrelid
      union all
      select concat_ws(' ', 'function', p.oid::regprocedure, proowner::regrole, prokind, pg_get_functiondef(p.oid),
                       (select string_agg(acl::text, ',' order by acl::text) from unnest(proacl) acl))
        from pg_proc p join ours n on n.oid = pronamespace
       where prokind <> 'a' and not exists (select from pg_depend where objid = p.oid and deptype = 'e')
      union all
      select concat_ws(' ', 'type', t.oid::regtype, typtype, pg_get_expr(typdefaultbin, 0))
        from pg_type t join ours n on n.oid = typnamespace where typtype in ('d', 'e')
      union all
      select concat_ws(' ', 'extension', extname, nspname) from pg_extension join pg_namespace n on n.oid = extnamespace
      order by 1`,
  )
  // Already sorted by the query, so callers can compare the lists directly.
  return lines.map(({ line }) => line)
}
