-- Parts of texts are found however people spell them: `app.search_<index>` beside each `app.find_<index>`.
create or replace function app.search_by(text_index regclass) returns void language plpgsql set search_path = '' as $$
declare
  way record;
  searches text;
begin
  for way in select * from (values ('search_', '~*'), ('find_', '~~*')) ways (prefix, operator) loop
    select string_agg(format('(select id from %s where wanted.position = %s and tenant_id::text = app.store_id()::text
                               and %s operator(pg_catalog.%s) wanted.pattern limit most + 1)',
                             i.indrelid::regclass, position, pg_get_indexdef(text_index, position, true), way.operator), ' union all ')
      into searches
      from pg_index i cross join generate_series(1, i.indnkeyatts) position join pg_opclass o on o.oid = i.indclass[position - 1]
     where i.indexrelid = text_index and o.opcname = 'gin_trgm_ops';
    execute format('create or replace function app.%I(positions int[], patterns text[], most int) returns uuid[] language plpgsql stable
                    security definer set search_path = %L set enable_seqscan = off set plan_cache_mode = force_generic_plan as %L',
                   way.prefix || (select relname from pg_class where oid = text_index), '', format('
declare
  found uuid[];
begin
  select array_agg(distinct hits.id) into found from unnest(positions, patterns) wanted (position, pattern) cross join lateral (%s) hits;
  return case when coalesce(cardinality(found), 0) <= most then coalesce(found, %L) end;
end', searches, '{}'));
  end loop;
end
$$;

select app.search_by(indexrelid) from pg_index i
 where exists (select from pg_opclass o where o.oid = any(i.indclass) and o.opcname = 'gin_trgm_ops')
   and indrelid in (select oid from pg_class where relnamespace = 'store'::regnamespace);
