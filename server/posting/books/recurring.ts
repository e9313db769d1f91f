import { z } from 'zod'
import { recordActivity } from '../../activity.ts'
import { amount, text } from '../../arguments.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { firstOpenDay, lockParties, type PostedEntry, postEntry, settle } from './ledger.ts'
import { dueDayAfter, type Schedule } from './recurring-schedule.ts'
import { assertTypedAccounts } from './typed-accounts.ts'

const templateLines = z.array(
  z.object({
    account_code: z.string().trim().min(1),
    account_name: text,
    debit: amount.default(0),
    credit: amount.default(0),
    cost_center_id: z.guid().nullish(),
    notes: text,
    party_type: z.enum(['customer', 'supplier']).nullish(),
    party_id: z.guid().nullish(),
  }),
)

/** Lines come through their table: what nobody can read would fail each time that the template is due. */
export function assertTemplateLines(lines: unknown): void {
  if (!templateLines.safeParse(lines).success) {
    throw new Refusal('أسطر القالب غير صالحة', { code: 'wrong_lines' })
  }
}

interface Template extends Schedule {
  id: string
  name: string
  description: string
  next_run_date: string
  end_date: string | null
  is_active: boolean
  journal_type: 'general' | 'cash' | 'bank'
  lines_json: z.output<typeof templateLines>
}

/**
 * Posts a template for its oldest open due day; `on` is the day that somebody has chosen for the entry. The template's row is
 * the lock, and every run moves it to the next due day: none is posted twice, whoever asks at once.
 */
export async function runRecurring(db: Db, templateId: string, on?: string): Promise<PostedEntry> {
  const template = await db.row<Template>`
    select id, name, description, frequency, interval_count, start_date, next_run_date, end_date, is_active, journal_type,
           lines_json
      from recurring_entries where id = ${templateId} for update`
  if (!template) throw notFound('القيد المتكرر غير موجود')
  const due = template.next_run_date
  const day = on ?? due
  if (on) await assertNotRunOn(db, templateId, on)
  if (template.end_date && due > template.end_date) {
    throw new Refusal('انتهت مدة هذا القيد المتكرر', { status: 409, code: 'template_ended' })
  }
  const lines = template.lines_json.map((line) => ({
    account: line.account_code,
    debit: line.debit,
    credit: line.credit,
    costCenterId: line.cost_center_id,
    notes: line.notes,
    partyType: line.party_id ? line.party_type : null,
    partyId: line.party_id,
  }))
  await assertTypedAccounts(
    db,
    lines.map((line) => line.account),
  )
  await lockParties(
    db,
    lines.map((line) => line.partyId),
  )
  const entry = await postEntry(db, {
    sourceType: 'recurring',
    sourceId: templateId,
    date: await firstOpenDay(db, day),
    description: template.description || template.name,
    journalType: template.journal_type,
    lines,
  })
  if (!entry) throw new Refusal('القالب بلا مبالغ', { code: 'empty_entry' })
  await settle(db, entry.id)
  const next = dueDayAfter(template, due)
  await db.rows`
    with run as (
      insert into recurring_runs (template_id, due_date, run_date, entry_id) values (${templateId}, ${due}, ${day}, ${entry.id})
    )
    update recurring_entries
       set next_run_date = ${next}, runs_count = runs_count + 1, last_run_date = greatest(last_run_date, ${day}::date),
           -- Nothing is left to run: it would stand there as due for ever.
           is_active = is_active and coalesce(${next}::date <= end_date, true)
     where id = ${templateId}`
  await recordActivity(db, {
    action: 'recurring_run',
    entityType: 'recurring_entry',
    entityId: templateId,
    details: `${template.name}: ${due}`,
  })
  return entry
}

async function assertNotRunOn(db: Db, templateId: string, day: string): Promise<void> {
  const found = await db.row<{ isAhead: boolean; isDone: boolean }>`
    select ${day}::date > app.today() as "isAhead",
           exists (select from recurring_runs where template_id = ${templateId} and run_date = ${day}) as "isDone"`
  if (found?.isAhead) throw new Refusal('لا يمكن الترحيل بتاريخ لاحق لتاريخ اليوم', { code: 'future_date' })
  if (!found?.isDone) return
  throw new Refusal('رُحّل هذا القالب بهذا التاريخ من قبل', { status: 409, code: 'already_run' })
}

export interface DueTemplate {
  id: string
  name: string
}

export const dueTemplates = (
  db: Db,
  { until, onlyAutomatic }: { until: string | null; onlyAutomatic: boolean },
) =>
  db.rows<DueTemplate>`
    select id, name from recurring_entries
     where is_active and next_run_date <= least(coalesce(${until}::date, app.today()), app.today())
       and (end_date is null or next_run_date <= end_date) and (auto_post or not ${onlyAutomatic}::boolean)
     order by next_run_date, name`

/** Says whether there was one more due day, which is posted now. */
export async function runNextDue(db: Db, templateId: string, until: string | null): Promise<boolean> {
  const isDue = await db.value<boolean>`
    select is_active and next_run_date <= least(coalesce(${until}::date, app.today()), app.today())
           and (end_date is null or next_run_date <= end_date)
      from recurring_entries where id = ${templateId} for update`
  if (!isDue) return false
  await runRecurring(db, templateId)
  return true
}
