import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { rpcFigures } from '#src/core/rpc.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { activityRecorder } from '#src/domain/activity/activity-recorder.ts'
import { normalizeCommissionBase, normalizeCommissionScope } from './settings.ts'

const commissionRule = {
  commission_pct: numberOrZero,
  commission_base: z.unknown().transform(normalizeCommissionBase),
  commission_scope: z.unknown().transform(normalizeCommissionScope),
}

const doctor = z.object({
  id: z.string(),
  name: z.string(),
  specialty: optionalText,
  phone: optionalText,
  ...commissionRule,
  is_active: z.boolean().default(true),
  notes: optionalText,
  created_at: z.string(),
  updated_at: optionalText,
})
export type Doctor = z.output<typeof doctor>
export type DoctorInput = Omit<Doctor, 'id' | 'created_at' | 'updated_at'>

const commissionRow = z.object({
  doctor_id: z.string(),
  doctor_name: z.string(),
  specialty: optionalText,
  ...commissionRule,
  /** In the months that the period touches: one that is over keeps its own. */
  rates: z.array(z.number()).default([]),
  invoices: numberOrZero,
  gross: numberOrZero,
  net: numberOrZero,
  services: numberOrZero,
  /** What the percentage is taken of. */
  base_amount: numberOrZero,
  commission: numberOrZero,
})
export type DoctorCommissionRow = z.output<typeof commissionRow>

/** `10%`; several where the rate has changed. */
export const commissionRates = ({ rates, commission_pct }: DoctorCommissionRow): string =>
  (rates.length > 0 ? rates : [commission_pct]).map((rate) => `${rate}%`).join(' / ')

const revenueRow = z.object({
  doctor_id: z.string(),
  doctor_name: textOr(''),
  invoices: numberOrZero,
  total: numberOrZero,
})

const doctors = tableCrud('doctors', doctor)

export type DoctorFilter = { search: string; isActive: boolean }

const filtersOf = ({ search, isActive }: DoctorFilter) => ({
  ...(isActive && { is_active: 'is.true' }),
  ...searchFilter(search, ['name', 'specialty', 'phone']),
})

/** What the form has got wrong, or null. */
export function validateDoctorInput({
  name,
  commission_pct: percent,
}: Pick<DoctorInput, 'name' | 'commission_pct'>): string | null {
  if (!name.trim()) return 'اسم الطبيب مطلوب'
  return percent >= 0 && percent <= 100 ? null : 'نسبة العمولة بين 0 و100'
}

/** The doctor is written by then, whatever becomes of the log. A deletion stands there by itself. */
const record = (api: ApiClient, action: string, id: string, details: string) =>
  activityRecorder.record(api, { action, entity: 'doctors', entityId: id, details }).catch(() => undefined)

export const doctorsService = {
  page: (api: ApiClient, { page, pageSize, ...filter }: DoctorFilter & { page: number; pageSize: number }) =>
    doctors.page(api, { page, pageSize, filters: filtersOf(filter), order: 'is_active.desc,name.asc' }),

  get: doctors.get,

  /** `id` is the device's own: the same doctor sent again is there once. */
  async create(api: ApiClient, input: DoctorInput, id: string): Promise<void> {
    const { name } = await doctors.create(api, { id, ...input })
    // untranslated: kept in the activity log
    await record(api, 'doctor_added', id, `إضافة طبيب: ${name} (عمولة ${input.commission_pct}%)`)
  },

  /** Writes what has changed since the form was opened. */
  async update(api: ApiClient, opened: Doctor, input: DoctorInput): Promise<void> {
    if ((await doctors.save(api, opened, input)) === opened) return
    // untranslated: kept in the activity log
    const details = `تعديل طبيب: ${input.name} (عمولة ${input.commission_pct}%)`
    await record(api, 'doctor_updated', opened.id, details)
  },

  remove: doctors.remove,
}

/** Takes the first and the last day. */
export const fetchDoctorCommissions = rpcFigures('doctor_commissions', commissionRow)

/** The highest first. */
export const todayRevenueByDoctor = rpcFigures('doctors_today', revenueRow)
