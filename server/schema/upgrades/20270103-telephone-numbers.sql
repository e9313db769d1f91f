-- Telephone numbers are kept in Latin digits and without unseen signs: new ones by a trigger, and the old ones here.
create function app.telephone(typed text) returns text language sql immutable parallel safe
  return trim(translate(typed, U&'\0660\0661\0662\0663\0664\0665\0666\0667\0668\0669\06F0\06F1\06F2\06F3\06F4\06F5\06F6\06F7\06F8\06F9\00A0\200E\200F\202A\202B\202C\202D\202E\2066\2067\2068\2069\FEFF',
                        '01234567890123456789 '));

create function app.clean_phone() returns trigger language plpgsql as $$
begin
  return jsonb_populate_record(new, jsonb_build_object(tg_argv[0], app.telephone(to_jsonb(new) ->> tg_argv[0])));
end
$$;

create function app.keep_phones_clean(name text) returns void language plpgsql as $$
declare
  phone text;
begin
  for phone in select column_name from information_schema.columns
                where table_schema = 'store' and table_name = name and column_name in ('phone', 'customer_phone') loop
    execute format('create trigger clean_phone before insert or update of %1$I on store.%2$I for each row
                    when (new.%1$I <> app.telephone(new.%1$I)) execute function app.clean_phone(%1$L)', phone, name);
  end loop;
end
$$;

-- Has new tables keep them, too.
create or replace function app.protect(tables text[]) returns void language plpgsql as $$
declare
  name text;
begin
  foreach name in array tables loop
    execute format('alter table store.%I enable row level security', name);
    execute format('alter table store.%I force row level security', name);
    execute format('create policy own_store on store.%I using (tenant_id = app.store_id()) with check (tenant_id = app.store_id())', name);
    execute format('create policy platform on store.%I to vantu_platform using (true) with check (true)', name);
    execute format('grant select, insert, update, delete on store.%I to vantu_tables, vantu_procedures', name);
    if exists (select from information_schema.columns
               where table_schema = 'store' and table_name = name and column_name = 'updated_at') then
      execute format('create trigger touch before update on store.%I for each row execute function app.touch()', name);
    end if;
    perform app.keep_phones_clean(name);
  end loop;
end
$$;

do $$
declare
  place record;
begin
  for place in select table_name as name, column_name as phone from information_schema.columns join information_schema.tables
                using (table_schema, table_name)
                where table_schema = 'store' and table_type = 'BASE TABLE' and column_name in ('phone', 'customer_phone') loop
    perform app.keep_phones_clean(place.name);
    execute format('update store.%1$I set %2$I = app.telephone(%2$I) where %2$I <> app.telephone(%2$I)', place.name, place.phone);
  end loop;
end
$$;
