import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { newId } from '#src/core/new-id.ts'
import { numberOrZero, optionalText, textOr, wholeListOf } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { insertOnce, tableCrud } from '#src/core/table-crud.ts'
import { isUuid } from '../is-uuid.ts'
import { type JournalEntry, journalEntry, type PostedEntry, postedEntry } from './journal.ts'

const recurringLine = z.object({
  account_code: textOr(''),
  account_name: textOr(''),
  debit: numberOrZero,
  credit: numberOrZero,
  cost_center_id: optionalText,
  party_type: z.enum(['customer', 'supplier']).nullable().default(null),
  party_id: optionalText,
  notes: optionalText,
})
export type RecurringLine = z.output<typeof recurringLine>

const recurringEntry = z.object({
  id: z.string(),
  name: z.string(),
  description: textOr(''),
  frequency: textOr('monthly'),
  /** So many days, weeks, months … lie between two runs. */
  interval_count: z.number().default(1),
  start_date: z.string(),
  /** The oldest day that is still to be posted; the server moves it on with each run. */
  next_run_date: z.string(),
  last_run_date: optionalText,
  /** Nothing runs after it. */
  end_date: optionalText,
  lines_json: wholeListOf(recurringLine),
  journal_type: textOr('general'),
  /** The server posts it by itself once it is due. */
  auto_post: z.boolean().default(false),
  is_active: z.boolean().default(true),
  runs_count: numberOrZero,
  user_id: optionalText,
  notes: optionalText,
  created_at: z.string().optional(),
  updated_at: optionalText,
})
/** A template of an entry, and the days on which it is posted. */
export type RecurringEntry = z.output<typeof recurringEntry>

export type RecurringTemplateInput = {
  name: string
  description: string
  frequency: string
  interval_count: number
  start_date: string
  end_date: string | null
  lines: readonly (Pick<RecurringLine, 'account_code' | 'debit' | 'credit'> & Partial<RecurringLine>)[]
  journal_type: string
  auto_post: boolean
  is_active: boolean
  notes: string | null
}

export const recurringFrequencyLabels: Readonly<Record<string, string>> = {
  daily: 'يومي',
  weekly: 'أسبوعي',
  monthly: 'شهري',
  quarterly: 'ربع سنوي',
  yearly: 'سنوي',
}

export const recurringJournalTypes = [
  { value: 'general', label: 'عام' },
  { value: 'cash', label: 'نقدي' },
  { value: 'bank', label: 'بنكي' },
] as const

/** `شهري`, `كل 3 · ربع سنوي` */
export function recurringCadenceLabel({
  frequency,
  interval_count: interval,
}: Pick<RecurringEntry, 'frequency' | 'interval_count'>): string {
  const label = recurringFrequencyLabels[frequency] ?? frequency
  return interval <= 1 ? label : `كل ${interval} · ${label}`
}

type Amounts = readonly { debit: number; credit: number }[]
/** What a template is worth wherever it is listed. */
export const linesDebitTotal = (lines: Amounts): number =>
  round4(lines.reduce((sum, line) => sum + line.debit, 0))
export const linesCreditTotal = (lines: Amounts): number =>
  round4(lines.reduce((sum, line) => sum + line.credit, 0))

/** The first thing that is wrong with a template; nothing when it can be saved. */
export function validateRecurringTemplate(input: RecurringTemplateInput): string | null {
  if (!input.name.trim()) return 'اسم القالب مطلوب'
  if (!Object.hasOwn(recurringFrequencyLabels, input.frequency)) return 'دورة التكرار غير معروفة'
  if (!(input.interval_count >= 1)) return 'عدد الفترات يجب أن يكون 1 فأكثر'
  if (input.lines.length < 2) return 'القالب يحتاج سطرين على الأقل'
  for (const { debit, credit, account_code: code } of input.lines) {
    if (debit < 0 || credit < 0) return 'لا تُقبل مبالغ سالبة في أسطر القالب'
    if (debit > 0 && credit > 0) return 'السطر إما مدين أو دائن، لا كلاهما'
    if (debit === 0 && credit === 0) return 'كل سطر يحتاج مبلغاً مديناً أو دائناً'
    if (!code) return 'كل سطر يحتاج حساباً'
  }
  // Amounts come rounded to the currency's decimals: balanced means equal.
  if (linesDebitTotal(input.lines) !== linesCreditTotal(input.lines)) {
    return 'القالب غير متوازن — المدين يجب أن يساوي الدائن'
  }
  if (input.end_date && input.end_date < input.start_date) return 'تاريخ الانتهاء قبل تاريخ البداية'
  return null
}

/** The columns that a template's form writes; when it runs next is the server's. */
export const recurringTemplateRow = ({ lines, ...input }: RecurringTemplateInput) => ({
  ...input,
  name: input.name.trim(),
  description: input.description.trim(),
  notes: input.notes?.trim() || null,
  lines_json: lines.map((line) => ({
    account_code: line.account_code,
    account_name: line.account_name ?? '',
    debit: line.debit,
    credit: line.credit,
    cost_center_id: line.cost_center_id ?? null,
    party_type: line.party_type ?? null,
    party_id: line.party_id ?? null,
    notes: line.notes?.trim() || null,
  })),
})

export const isDueTemplate = (
  template: Pick<RecurringEntry, 'is_active' | 'next_run_date'>,
  today: string,
): boolean => template.is_active && template.next_run_date <= today

export const dueTemplateCount = (
  templates: readonly Pick<RecurringEntry, 'is_active' | 'next_run_date'>[],
  today: string,
): number => templates.filter((template) => isDueTemplate(template, today)).length

const templates = tableCrud('recurring_entries', recurringEntry)
const { table } = templates
const runTemplate = rpcObject('run_recurring_entry', postedEntry)

const duePosting = z.object({ posted: numberOrZero, errors: z.array(z.string()).catch([]) })
/** `errors` says of each template that could not be posted why. */
export type DuePostingResult = z.output<typeof duePosting>
const postAllDue = rpcObject('post_due_recurring_entries', duePosting)

function savedTemplate(rows: readonly unknown[]): RecurringEntry {
  const [saved] = validateRows(recurringEntry, rows)
  if (!saved) throw new ApiError('لم يُرجِع الخادم القالب المحفوظ', 500)
  return saved
}

function assertValid(input: RecurringTemplateInput): void {
  const fault = validateRecurringTemplate(input)
  if (fault) throw new ApiError(fault, 400, 'validation')
}

export const recurringEntriesService = {
  table,

  /** Active ones first, then by the day that is due next. */
  list: async (api: ApiClient, activeOnly = false): Promise<RecurringEntry[]> =>
    validateRows(
      recurringEntry,
      await api.select(table, {
        filters: activeOnly ? { is_active: 'is.true' } : {},
        order: 'is_active.desc,next_run_date.asc',
      }),
    ),

  /** The identifier is the dialog's own, so that a second press makes no second template. */
  async create(api: ApiClient, input: RecurringTemplateInput, id = newId()): Promise<RecurringEntry> {
    assertValid(input)
    return savedTemplate(await insertOnce(api, table, { id, ...recurringTemplateRow(input) }))
  },

  get: templates.get,

  /** Writes what has changed since the form was opened. */
  async update(
    api: ApiClient,
    existing: RecurringEntry,
    input: RecurringTemplateInput,
  ): Promise<RecurringEntry> {
    assertValid(input)
    return templates.save(api, existing, recurringTemplateRow(input))
  },

  async setActive(api: ApiClient, id: string, isActive: boolean): Promise<void> {
    await api.update(table, { is_active: isActive }, { id: `eq.${id}` })
  },

  /** The entries that it has posted stay. */
  async remove(api: ApiClient, id: string): Promise<void> {
    await api.delete(table, { id: `eq.${id}` })
  },

  /** Posts the template's oldest open day, dated as somebody has chosen. */
  run: (api: ApiClient, id: string, runDate: string, idempotencyKey?: string): Promise<PostedEntry> =>
    runTemplate(api, { p_template_id: id, p_run_date: runDate }, { idempotencyKey }),

  /** Every day that has been missed or has come, of every active template. */
  postDue: (api: ApiClient): Promise<DuePostingResult> =>
    postAllDue(api, { p_as_of: null, p_auto_post_only: false }),

  /** The latest entries that a template has posted. */
  async runsOf(api: ApiClient, id: string, limit = 50): Promise<JournalEntry[]> {
    if (!isUuid(id)) return []
    const rows = await api.select('journal_entries', {
      filters: { source_type: 'eq.recurring', source_id: `eq.${id}` },
      order: 'posting_date.desc,created_at.desc',
      limit,
    })
    return validateRows(journalEntry, rows)
  },
}
