import { type AnySetting, intOrDefault, settingText } from '#src/core/settings/setting-kinds.ts'
import { storeSettingsTable } from '#src/core/settings/store-settings-table.ts'
import { isSaudiVatNumber, plainDigits, vatNumberFault } from '#src/domain/einvoice/unit.ts'
import { mayWriteSetting } from '../access.ts'
import { recordActivity } from '../activity.ts'
import { type Caller, can } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { forbidden, Refusal } from '../refusal.ts'
import { takeDefaultRate } from './default-tax-rate.ts'
import type { Row } from './hooks.ts'
import { keepPictures } from './pictures.ts'

/** Checks settings that are about to be written, keeps what hangs on them in step, and puts what changes on record. */
export async function acceptSettings(db: Db, rows: Row[], caller: Caller): Promise<void> {
  if (rows.some((row) => !mayWriteSetting(caller, String(row.key)))) throw forbidden()
  const prefix = rows.find((row) => row.key === 'invoice_prefix')
  // It stands in the number of every invoice, which the next sale would fail to get.
  if (String(prefix?.value ?? '').length > longestPrefix) {
    throw new Refusal(`بادئة الفاتورة أطول من المسموح — اكتبها في ${longestPrefix} حرفاً على الأكثر`)
  }
  const logos = rows.filter((row) => row.key === 'store_logo')
  await keepPictures(db, caller, logos, ['value'])

  const before = await db.rows<{ key: string; value: string | null }>`
    select key, value from settings where key = any(${rows.map((row) => String(row.key))}::text[]) order by key for update`
  const stored = Object.fromEntries(before.map(({ key, value }) => [key, value]))
  for (const row of rows) {
    const key = String(row.key)
    if (key === 'tax_rate') row.value = await takeDefaultRate(db, String(row.value ?? ''))
    if (key === 'tax_number') row.value = await takeVatNumber(db, String(row.value ?? ''), stored[key])
    const count = intOrDefault(String(row.value ?? ''), 0)
    if (key === 'invoice_counter') row.value = String(Math.max(await lastInvoice(db), count))
    if (counters.has(key)) row.value = String(acceptCount(caller, intOrDefault(stored[key] ?? '', 0), count))
  }
  await recordChanges(db, rows, stored)
}

/** Receipts and documents of a Saudi store are worth nothing with a wrong one. What stood there before may stay. */
async function takeVatNumber(db: Db, typed: string, before: string | null | undefined): Promise<string> {
  const country = await db.value<string>`select country from stores where id = app.store_id()`
  if (country !== 'SA' || typed === (before ?? '') || typed.trim() === '') return typed
  const number = plainDigits(typed)
  if (!isSaudiVatNumber(number)) throw new Refusal(vatNumberFault, { code: 'invalid_vat_number' })
  return number
}
const longestPrefix = 20

/** The last numbers given, which every device may send after a newer one has been given elsewhere. */
const counters: ReadonlySet<string> = new Set(['barcode_counter', 'patient_code_counter'])
/** More than a device ever gives, or comes late by. */
const longStep = 100_000
/** Where counting on by one still makes another number, with room to spare. */
const highestCount = 999_999_999_999_999

/** A long step is no number given but somebody's correction or mistake: it holds, so that the next one can put it right. */
function acceptCount(caller: Caller, last: number, sent: number): number {
  const count = Math.min(Math.max(sent, 0), highestCount)
  if (Math.abs(count - last) <= longStep) return Math.max(last, count)
  if (!can(caller, 'settings')) throw forbidden('تغيير العداد بأكثر من 100,000 يحتاج إلى صلاحية الإعدادات')
  return count
}

const lastInvoice = async (db: Db) =>
  Number(await db.value<string>`select coalesce(max(value), 0) from counters where kind = 'invoice'`)

async function recordChanges(
  db: Db,
  rows: readonly Row[],
  stored: Readonly<Record<string, string | null>>,
): Promise<void> {
  const table: Readonly<Record<string, AnySetting>> = storeSettingsTable
  const changes = rows.flatMap(({ key, value }) => {
    const setting = table[String(key)]
    const before = setting && settingText(setting, stored[String(key)], stored)
    if (!setting || before === value || key === 'barcode_counter') return []
    // Lists are kept as JSON, which says nothing to people.
    if (/^[[{]/.test(String(value))) return setting.label
    return `${setting.label}: ${shown(setting, before)} ← ${shown(setting, value)}`
  })
  if (changes.length === 0) return
  await recordActivity(db, {
    action: 'settings_updated',
    entityType: 'settings',
    details: changes.join('، '),
  })
}

function shown({ options }: AnySetting, value: unknown): string {
  const text = String(value ?? '')
  const name = options?.[text] ?? text
  return name.length > 60 ? `${name.slice(0, 60)}…` : name || '—'
}
