import { storeSetting, storeSettingsTable } from '#src/core/settings/store-settings-table.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import type { After } from './hooks.ts'

/**
 * The store has one default tax rate, which its setting and its default template both name. Whichever of them is
 * written takes the other along. Answers the text that the setting is kept as.
 */
export async function takeDefaultRate(db: Db, typed: string): Promise<string> {
  const fault = storeSettingsTable.tax_rate.fault(typed)
  if (fault) throw new Refusal(fault)
  const country = await db.value<string>`select country from stores where id = app.store_id()`
  const rate = storeSetting('tax_rate', { tax_rate: typed }, { country })
  const found = await db.row<{ id: string; name: string; kind: string; rate: number }>`
    select id, name, kind, rate from tax_rates where is_default limit 1 for update`
  if (!found) {
    await db.query(
      `insert into tax_rates (name, rate, is_default) values ('ضريبة القيمة المضافة', $1::numeric, true)`,
      [rate],
    )
  } else if (found.kind !== 'standard' && rate !== 0) {
    throw new Refusal(`القالب الافتراضي «${found.name}» نسبته صفر — عيّن قالباً آخر افتراضياً أولاً`)
  } else if (found.rate !== rate) {
    await db.query('update tax_rates set rate = $1::numeric where id = $2', [rate, found.id])
  }
  return String(rate)
}

/** For a change of templates: the setting follows the one that is the default afterwards. */
export const publishDefaultRate =
  (db: Db): After =>
  async () => {
    await db.query(
      `insert into settings (key, value) select 'tax_rate', trim_scale(rate)::text from tax_rates where is_default limit 1
       on conflict (tenant_id, key) do update set value = excluded.value where settings.value is distinct from excluded.value`,
      [],
    )
  }
