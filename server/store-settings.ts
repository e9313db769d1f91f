import type { StoredSettings, StoreRecord } from '#src/core/settings/setting-kinds.ts'
import {
  type StoreSetting,
  type StoreSettingKey,
  storeSetting,
} from '#src/core/settings/store-settings-table.ts'
import type { Db } from './database/connection.ts'

/** Answers what the caller's store goes by, as its settings page shows it: `setting('credit_limit_mode')`. */
export async function settingsInForce(
  db: Db,
): Promise<<Key extends StoreSettingKey>(key: Key) => StoreSetting<Key>> {
  const store = await db.row<StoreRecord & { stored: StoredSettings }>`
    select name, country, currency,
           (select coalesce(jsonb_object_agg(key, value), '{}') from settings where key <> 'store_logo') as stored
      from stores where id = app.store_id()`
  return (key) => storeSetting(key, store?.stored ?? {}, store ?? undefined)
}
