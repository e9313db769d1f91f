/*
 * Reads and writes the accounting settings of a store as a flat record of texts. A save checks
 * every entry first, then the accounts that entries name, then a changed lock date, and writes
 * only after that, so a refusal leaves the settings as they were. The term for credit sales is
 * stored under another key than callers use, and both directions translate it.
 */
import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import type { Db } from '../database/connection.ts'
import { assertTypedAccounts } from '../posting/books/typed-accounts.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'

/** The store's own term for credit sales, under the name that the accounting settings have for it. */
const dueDays = { key: 'acct.default_due_days', stored: 'default_due_days' }
const methods = ['cash', 'card', 'transfer', 'wallet', 'bank']

export const acct_settings_load = procedure({
  may: ['accounting_settings', 'accounting_dashboard', 'aged_balances', 'fiscal_periods'],
  args: z.object({}),
  // A row stored under the callers' own key for the term is left out, or it would compete with the
  // translated one for the same name in the object. A store without settings gets `{}`, and a null
  // value becomes an empty text.
  run: (db) => db.value`
    select coalesce(jsonb_object_agg(case key when ${dueDays.stored} then ${dueDays.key} else key end, coalesce(value, '')), '{}')
      from settings where key like 'acct.%' and key <> ${dueDays.key} or key = ${dueDays.stored}`,
})

const isoDate = z.iso.date()
const written = z.record(z.string(), z.string().max(200))
/**
 * Checks get the trimmed value. For the due days, 0 and 365 pass, while 400 has three digits but
 * is over the limit.
 */
const accepted: Readonly<Record<string, (value: string) => boolean>> = {
  'acct.fiscal_year_start_month': (value) => /^([1-9]|1[0-2])$/.test(value),
  'acct.lock_date': (value) => value === '' || isoDate.safeParse(value).success,
  'acct.auto_post_recurring': (value) => value === '0' || value === '1',
  'acct.aging_basis': (value) => value === 'posting' || value === 'due',
  'acct.default_bank_account': () => true,
  'acct.default_due_days': (value) => /^\d{1,3}$/.test(value) && Number(value) <= 365,
}
/**
 * These keys hold account codes, which need the database to check, so their text passes here as it
 * is.
 */
const namesAccount = (key: string) =>
  key === 'acct.default_bank_account' ||
  methods.some((method) => key === `acct.method.${method}` || key === `acct.method_account.${method}`)

/** The only way that these settings are written: a new lock date waits for postings under way, and they for it. */
export const acct_settings_save = procedure({
  may: 'admin',
  books: 'closing',
  args: z.object({ p_settings: written }),
  run: async (db, { p_settings: settings }) => {
    const entries = Object.entries(settings)
    // A key such as `acct.other` has no check, so the optional call gives undefined and the whole
    // save is refused, naming that key. The stored name of the due days is refused likewise, which
    // keeps two entries from meeting in one row of the upsert.
    const wrong = entries.find(([key, value]) => !(namesAccount(key) || accepted[key]?.(value.trim())))
    if (wrong) throw new Refusal('قيمة غير صالحة في إعدادات المحاسبة', { details: wrong[0] })
    // An empty value names no account and skips the check, so it can clear a setting.
    await assertMoneyAccounts(
      db,
      entries.flatMap(([key, value]) => (namesAccount(key) && value.trim() ? value.trim() : [])),
    )
    // Read before the upsert, which would replace it. A save that leaves the lock date out
    // compares the old value with itself and records nothing.
    const before = (await db.value<string>`select app.setting('acct.lock_date', '')`) ?? ''
    const lockDate = settings['acct.lock_date']?.trim() ?? before
    if (lockDate !== before) await recordLock(db, before, lockDate)
    await db.rows`
      insert into settings (key, value)
      select case key when ${dueDays.key} then ${dueDays.stored} else key end, trim(value) from jsonb_each_text(${JSON.stringify(settings)}::jsonb)
      on conflict (tenant_id, key) do update set value = excluded.value, updated_at = app.now()`
    // Counts the entries sent, also those whose value was the same before.
    return entries.length
  },
})

async function assertMoneyAccounts(db: Db, codes: readonly string[]): Promise<void> {
  const wrong = await db.value<string>`
    select code from unnest(${codes}::text[]) as code where not app.is_money(code) limit 1`
  // Names one offending code, even if several are wrong.
  if (wrong) throw new Refusal(`الحساب ${wrong} ليس صندوقاً أو حساباً بنكياً`, { code: 'not_money' })
  await assertTypedAccounts(db, codes)
}

async function recordLock(db: Db, before: string, lockDate: string): Promise<void> {
  // The lock must lie strictly before today: yesterday passes, today is refused. An empty date
  // lifts the lock and must skip the query, since an empty text can't be cast to a date.
  const isOver = lockDate === '' || (await db.value<boolean>`select ${lockDate}::date < app.today()`)
  if (!isOver) throw new Refusal('تاريخ القفل يجب أن يسبق تاريخ اليوم', { code: 'lock_ahead' })
  await recordActivity(db, {
    action: 'fiscal_lock_changed',
    entityType: 'fiscal_period',
    details: `${before || '—'} ← ${lockDate || '—'}`,
  })
}

declare module './contract.ts' {
  interface Areas {
    accountingSettings: typeof import('./accounting-settings.ts')
  }
}
