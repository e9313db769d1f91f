import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { addDays, type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcFigures } from '#src/core/rpc.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { withDoctorTitle } from '#src/domain/clinic/doctors.ts'
import { statusTable } from '#src/ui/status-table.ts'
import { recordVisit } from './patients.ts'

/** People may move an appointment from any of these to any other; its sale makes it `done`. */
export const appointmentStatuses = statusTable([
  { key: 'scheduled', label: 'مجدول' },
  { key: 'arrived', label: 'حضر', tone: 'primary' },
  { key: 'done', label: 'تم', tone: 'success' },
  { key: 'cancelled', label: 'ملغي', tone: 'danger' },
  { key: 'no_show', label: 'لم يحضر', tone: 'danger' },
])

/** As the till sees one. */
const tillAppointment = z.object({
  id: z.string(),
  patient_id: z.string(),
  /** As it was when the appointment was made. */
  patient_name: optionalText,
  /** With or without the title. */
  doctor: optionalText,
  doctor_id: optionalText,
  service: optionalText,
  /** What goes into the cart when the visit is billed. */
  service_product_id: optionalText,
  scheduled_at: z.string(),
  status: textOr('scheduled'),
  sale_id: optionalText,
})
export type TillAppointment = z.output<typeof tillAppointment>

const appointment = tillAppointment.extend({
  notes: optionalText,
  sales: z.object({ invoice_number: optionalText }).nullish(),
  products: z.object({ name: textOr('') }).nullish(),
  patients: z.object({ customer_id: optionalText }).nullish(),
  created_at: z.string(),
  updated_at: optionalText,
})
export type Appointment = z.output<typeof appointment>

export type AppointmentInput = Pick<
  Appointment,
  | 'patient_id'
  | 'patient_name'
  | 'doctor'
  | 'doctor_id'
  | 'service'
  | 'service_product_id'
  | 'scheduled_at'
  | 'notes'
>

export const appointmentInvoiceNumber = ({ sales }: Pick<Appointment, 'sales'>): string | null =>
  sales?.invoice_number ?? null

export const isBillableAppointment = ({ status, sale_id }: Pick<Appointment, 'status' | 'sale_id'>) =>
  (status === 'scheduled' || status === 'arrived') && sale_id === null

const appointments = tableCrud('appointments', appointment)
const select = '*,sales(invoice_number),products(name),patients(customer_id)'

const record = (api: ApiClient, action: string, entityId: string, details: string) =>
  recordVisit(api, { action, entity: 'appointments', entityId, details })

export type AppointmentFilter = { date: DateRange; patientId: string | null }

/** From one local midnight to the next. */
const dayOf = (now: Date) =>
  `(scheduled_at.gte.${addDays(now, 0).toISOString()},scheduled_at.lt.${addDays(now, 1).toISOString()})`

export const appointmentsService = {
  /** Newest first. */
  page: (
    api: ApiClient,
    { date, patientId, ...page }: AppointmentFilter & { page: number; pageSize: number },
  ) =>
    appointments.page(api, {
      ...page,
      select,
      filters: {
        ...dateRangeFilter(date, 'scheduled_at'),
        ...(patientId && { patient_id: `eq.${patientId}` }),
      },
      order: 'scheduled_at.desc',
    }),

  get: (api: ApiClient, id: string) => appointments.get(api, id, select),

  /** `id` is the device's own: the same appointment sent again is there once. */
  async create(api: ApiClient, input: AppointmentInput, id: string): Promise<void> {
    await appointments.create(api, { id, ...input, status: 'scheduled' })
    const doctor = input.doctor?.trim()
    // untranslated: kept in the activity log
    const details = `إضافة موعد: ${input.patient_name ?? ''}${doctor ? ` مع ${withDoctorTitle(doctor)}` : ''}`
    await record(api, 'appointment_added', id, details)
  },

  /** Writes what has changed since the form was opened. */
  async update(api: ApiClient, opened: Appointment, input: AppointmentInput): Promise<void> {
    if ((await appointments.save(api, opened, input)) === opened) return
    // untranslated: kept in the activity log
    await record(api, 'appointment_updated', opened.id, `تعديل موعد: ${input.patient_name ?? ''}`)
  },

  async setStatus(api: ApiClient, shown: Appointment, status: string): Promise<void> {
    await appointments.save(api, shown, { status })
  },

  remove: appointments.remove,
}

/** Today's visits that nobody has paid yet, the first of the day first. */
export async function billableAppointmentsToday(
  api: ApiClient,
  now: Date = presentTime(),
): Promise<TillAppointment[]> {
  const rows = await api.select('appointments', {
    select: Object.keys(tillAppointment.shape).join(','),
    filters: { and: dayOf(now), status: 'in.(scheduled,arrived)', sale_id: 'is.null' },
    order: 'scheduled_at.asc',
  })
  return validateRows(tillAppointment, rows)
}

/** How many there are today, and how many of them wait for their invoice. */
export async function todayAppointmentSummary(
  api: ApiClient,
  now: Date = presentTime(),
): Promise<{ total: number; remaining: number }> {
  const today = { and: dayOf(now) }
  const [total, remaining] = await Promise.all([
    api.count('appointments', today),
    api.count('appointments', { ...today, status: 'in.(scheduled,arrived)', sale_id: 'is.null' }),
  ])
  return { total, remaining }
}

const reportRow = z.object({
  status: z.string(),
  total: numberOrZero,
  /** Those that an invoice has paid, and what these came to. */
  billed: numberOrZero,
  revenue: numberOrZero,
})
export type AppointmentReportRow = z.output<typeof reportRow>

/** Takes the first and the last day. */
export const fetchAppointmentReport = rpcFigures('report_appointments', reportRow)

export function summarizeAppointmentReport(rows: readonly AppointmentReportRow[]) {
  const sumOf = (key: 'total' | 'billed' | 'revenue') => rows.reduce((sum, row) => sum + row[key], 0)
  return {
    total: sumOf('total'),
    billed: sumOf('billed'),
    revenue: sumOf('revenue'),
    /** A status that nobody knows here has no figure of its own. */
    ofStatus: (status: string) => rows.find((row) => row.status === status)?.total ?? 0,
  }
}
