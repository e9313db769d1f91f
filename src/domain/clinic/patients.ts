import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { localMidnight } from '#src/core/dates.ts'
import { queryClient } from '#src/core/query-client.ts'
import { optionalText } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { searched, searchFilter } from '#src/core/search-filter.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { enqueueOutboxOp } from '#src/offline/outbox.ts'
import { isWaitingHere } from '#src/offline/outbox-counts.ts'

/*
 * Patients as a till and other screens know them (`PatientPicker`, `PatientFacts`): `patientFace` and no more, for the rest of
 * the file needs more than the right to sell. `ensureCustomerForPatient` answers whom their sales are made out to.
 */

/** What everybody sees of a patient who sells to them. */
export const patientFace = z.object({
  id: z.string(),
  /** As P-000042. */
  code: optionalText,
  name: z.string(),
  phone: optionalText,
  gender: optionalText,
  birth_date: optionalText,
  /** Whom sales to this patient are made out to. */
  customer_id: optionalText,
})
export type PatientFace = z.output<typeof patientFace>

/** One of whom a document has kept no more than the name, and perhaps their customer. */
export const patientCalled = (id: string, name: string, customerId: string | null = null): PatientFace =>
  patientFace.parse({ id, name, customer_id: customerId })

const table = 'patients'
const select = Object.keys(patientFace.shape).join(',')
const faces = (rows: readonly unknown[]) => validateRows(patientFace, rows)

export const patientSearchFilter = (text: string) => searchFilter(text, ['name', 'phone', 'code'])

/** What a till keeps for the time without a line: the patients that were added or changed last. */
export const patientsOnDevice = {
  queryKey: ['pos-patients'],
  // The page would forget them while nobody looks.
  gcTime: Number.POSITIVE_INFINITY,
  read: async (api: ApiClient): Promise<PatientFace[]> =>
    faces(
      await api.select(table, {
        select,
        filters: { is_active: 'is.true' },
        order: 'created_at.desc',
        limit: 5000,
      }),
    ),
}
const known = () => queryClient.getQueryData<PatientFace[]>(patientsOnDevice.queryKey) ?? []

async function orKnown<T>(ask: () => Promise<T>, find: (patients: PatientFace[]) => T): Promise<T> {
  try {
    return await ask()
  } catch (failure) {
    if (!isConnectivityError(failure)) throw failure
    return find(known())
  }
}

/** Active patients by name; all of them for an empty text, of which the first come. Also without a line. */
export function searchPatients(api: ApiClient, text: string, limit = 30): Promise<PatientFace[]> {
  const isFound = searched(text)
  return orKnown(
    async () =>
      faces(
        await api.select(table, {
          select,
          filters: { is_active: 'is.true', ...patientSearchFilter(text) },
          order: 'name.asc',
          limit,
        }),
      ),
    (patients) =>
      patients
        .filter(({ name, phone, code }) => isFound(name, phone, code))
        .sort((one, other) => one.name.localeCompare(other.name, 'ar'))
        .slice(0, limit),
  )
}

/** The patient that a customer is, the newest of several; null for anybody else. */
export const patientByCustomer = (api: ApiClient, customerId: string): Promise<PatientFace | null> =>
  orKnown(
    async () => {
      const filters = { customer_id: `eq.${customerId}` }
      return (
        faces(await api.select(table, { select, filters, order: 'created_at.desc', limit: 1 }))[0] ?? null
      )
    },
    (patients) => patients.find(({ customer_id }) => customer_id === customerId) ?? null,
  )

/**
 * Whom a patient's sales are made out to; a customer of their own is made when there is none yet. Without a line that one
 * waits on the device, also for somebody whom it knows only as the document has `named` them.
 */
export async function ensureCustomerForPatient(
  api: ApiClient,
  patientId: string,
  named: PatientFace | null = null,
): Promise<string> {
  const filters = { id: `eq.${patientId}` }
  try {
    const [patient] = faces(await api.select(table, { select, filters, limit: 1 }))
    if (!patient) throw new Error('لم يُعثر على المريض')
    const { customer_id: linked, phone } = patient
    // A customer who is deleted leaves the link empty.
    if (linked) return linked
    const customerId = await ownCustomer(api, { id: patientId, name: patient.name, phone })
    await api.update(table, { customer_id: customerId }, filters)
    return customerId
  } catch (failure) {
    if (!isConnectivityError(failure)) throw failure
    const patient = known().find(({ id }) => id === patientId) ?? named
    if (!patient) throw failure
    return patient.customer_id ?? named?.customer_id ?? keepOwnCustomer(patient)
  }
}

/** Under the patient's own identifier: two tills that bill them at the same moment make one customer. */
async function ownCustomer(
  api: ApiClient,
  patient: Pick<PatientFace, 'id' | 'name' | 'phone'>,
): Promise<string> {
  try {
    const made = await api.insert('customers', { ...patient, customer_type: 'retail', is_active: true })
    if (made.length === 0) throw new Error('تعذّر إنشاء عميل للمريض')
  } catch (failure) {
    if (!(failure instanceof ApiError && failure.code === '23505')) throw failure
  }
  return patient.id
}

async function keepOwnCustomer({ id, name, phone }: PatientFace): Promise<string> {
  if (await isWaitingHere(id)) return id
  const payload = { name, phone, customer_type: 'retail' }
  await enqueueOutboxOp({ id, kind: 'customer_create', refPrefix: 'CUS', payload })
  return id
}

export const genderLabels: Readonly<Record<string, string>> = { male: 'ذكر', female: 'أنثى' }

export const genderLabel = (gender: string | null): string | null =>
  gender && (genderLabels[gender] ?? gender)

/** In whole years; null without a date that can be read. */
export function patientAge(birthDate: string | null | undefined, day: Date = presentTime()): number | null {
  const born = localMidnight((birthDate ?? '').slice(0, 10))
  if (Number.isNaN(born.getTime())) return null
  const isBefore =
    day.getMonth() < born.getMonth() || (day.getMonth() === born.getMonth() && day.getDate() < born.getDate())
  return Math.max(0, day.getFullYear() - born.getFullYear() - (isBefore ? 1 : 0))
}
