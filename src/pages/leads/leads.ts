/*
 * Defines what a lead is, which statuses and sources it can be offered, and the calls that read
 * and change it. Ordinary reads and writes go through one table helper bound to the lead schema,
 * while counting and conversion call server functions whose answers have small schemas of their
 * own. The rules for open, converted and overdue leads are plain functions, so that pages and
 * tests can share them.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { statusTable } from '#src/ui/status-table.ts'

/**
 * An absent status is read as 'new'. The default covers a missing value only, not null.
 */
const lead = z.object({
  id: z.string(),
  name: z.string(),
  phone: optionalText,
  email: optionalText,
  company: optionalText,
  source: optionalText,
  status: z.string().default('new'),
  expected_value: numberOrZero,
  notes: optionalText,
  /** Who follows it up. */
  assigned_to: optionalText,
  next_follow_up: optionalText,
  converted_customer_id: optionalText,
  created_at: z.string(),
  updated_at: optionalText,
})
/**
 * The type after parsing, with defaults already filled in.
 */
export type Lead = z.output<typeof lead>

/**
 * What a form may write. The id, the times and the link to the customer are left out, so an
 * ordinary save cannot set that link through this type.
 */
export type LeadFields = Pick<
  Lead,
  | 'name'
  | 'phone'
  | 'email'
  | 'company'
  | 'source'
  | 'status'
  | 'expected_value'
  | 'notes'
  | 'assigned_to'
  | 'next_follow_up'
>

export const leadStatuses = statusTable([
  { key: 'new', label: 'جديد', tone: 'primary' },
  { key: 'contacted', label: 'تم التواصل', tone: 'primary' },
  { key: 'qualified', label: 'مؤهَّل', tone: 'primary' },
  { key: 'won', label: 'تم التحويل', tone: 'success' },
  { key: 'lost', label: 'مفقود', tone: 'danger' },
])

/**
 * Proposals only: the stored source is free text and may be any other word.
 */
export const leadSources = [
  'اتصال هاتفي',
  'زيارة ميدانية',
  'واتساب',
  'وسائل التواصل',
  'ترشيح عميل',
  'معرض',
] as const

/**
 * Every status other than these two counts as open. The due query below excludes the same two in
 * its own filter, so a new closing status has to be added in both places.
 */
const isOpen = ({ status }: Pick<Lead, 'status'>) => status !== 'won' && status !== 'lost'

/**
 * Judged by the link to the customer, not by the status.
 */
export const isLeadConverted = (one: Pick<Lead, 'converted_customer_id'>): boolean =>
  Boolean(one.converted_customer_id)

/**
 * A lead without a follow-up is never overdue. The null check must come before the date, because
 * new Date(null) is 1970 and would count as long past.
 */
export const isLeadOverdue = (one: Pick<Lead, 'status' | 'next_follow_up'>, now: number): boolean =>
  isOpen(one) && one.next_follow_up !== null && new Date(one.next_follow_up).getTime() < now

const crud = tableCrud('leads', lead)
const readCounts = rpcRows('lead_status_counts', z.object({ status: z.string(), c: numberOrZero }))
const convertLead = rpcObject(
  'convert_lead',
  z.object({ id: z.string(), name: z.string().default('') }),
  'تعذّر تحويل العميل المحتمل',
)

export const leadsApi = {
  // Spreading false adds nothing, so with 'all' no status condition is sent.
  list: (api: ApiClient, { status, search }: { status: string; search: string }): Promise<Lead[]> =>
    crud.list(api, {
      filters: {
        ...(status !== 'all' && { status: `eq.${status}` }),
        ...searchFilter(search, ['name', 'phone', 'company', 'email']),
      },
    }),

  // Holds only the statuses the server returned, so callers treat a missing key as 0.
  async counts(api: ApiClient): Promise<ReadonlyMap<string, number>> {
    return new Map((await readCounts(api)).map(({ status, c }) => [status, c]))
  },

  /** Whose follow-up has come, the longest waiting first. */
  due: (api: ApiClient, now = new Date()): Promise<Lead[]> =>
    crud.list(api, {
      filters: { next_follow_up: `lte.${now.toISOString()}`, status: 'not.in.(won,lost)' },
      order: 'next_follow_up.asc',
    }),

  // A caller that may have to repeat the request passes its own id, so that the repeat does not
  // make a second lead.
  create: (api: ApiClient, fields: LeadFields & { id?: string }): Promise<Lead> => crud.create(api, fields),

  get: crud.get,

  /** Writes what has changed since the form was opened. */
  save: (api: ApiClient, opened: Lead, fields: Partial<LeadFields>): Promise<Lead> =>
    crud.save(api, opened, fields),

  remove: (api: ApiClient, id: string): Promise<void> => crud.remove(api, id),

  /** Makes a customer of the lead, once. */
  convert: (api: ApiClient, leadId: string): Promise<{ id: string; name: string }> =>
    convertLead(api, { p_lead_id: leadId }),
}
