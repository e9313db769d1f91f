import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { optionalText } from '#src/core/record-fields.ts'
import { insertOnce, tableCrud } from '#src/core/table-crud.ts'
import { activityRecorder } from '#src/domain/activity/activity-recorder.ts'
import { patientFace, patientSearchFilter } from '#src/domain/clinic/patients.ts'
import { settingsOf, storeSettings } from '#src/domain/settings/store-settings.ts'
import { readPatientSettings } from './settings.ts'

/** The whole file of a patient. */
const patient = patientFace.extend({
  blood_type: optionalText,
  allergies: optionalText,
  notes: optionalText,
  is_active: z.boolean().default(true),
  created_at: z.string(),
  updated_at: optionalText,
})
export type Patient = z.output<typeof patient>
export type PatientInput = Omit<
  Patient,
  'id' | 'code' | 'customer_id' | 'is_active' | 'created_at' | 'updated_at'
>

export const bloodTypes = ['A+', 'A-', 'B+', 'B-', 'AB+', 'AB-', 'O+', 'O-'] as const

const patients = tableCrud('patients', patient)
const isActive = { is_active: 'is.true' }

/** The log must not undo what is written already. A patient who is deleted stands there by themselves. */
export const recordVisit = (
  api: ApiClient,
  entry: Parameters<typeof activityRecorder.record>[1],
): Promise<void> => activityRecorder.record(api, entry).catch(() => undefined)

const record = (api: ApiClient, action: string, entityId: string, details: string) =>
  recordVisit(api, { action, entity: 'patients', entityId, details })

const counter = 'patient_code_counter'

/** The first number that nobody has. Another till may take it in the same moment: then the server refuses it. */
export async function nextPatientCode(api: ApiClient): Promise<string> {
  const { codePrefix } = readPatientSettings(useAppStore.getState().settings)
  // Counted on from what this page has read a while ago, the number would take back an owner's correction.
  const saved = settingsOf(await api.select('settings', { filters: { key: `eq.${counter}` } }))
  let number = Math.max(0, Number.parseInt(saved[counter] ?? storeSettings.get(counter) ?? '', 10) || 0)
  let code: string
  do {
    number += 1
    code = `${codePrefix}-${String(number).padStart(6, '0')}`
  } while ((await api.count(patients.table, { code: `eq.${code}` })) > 0)
  await storeSettings.set(api, counter, String(number))
  return code
}

const triesForCode = 5

export const patientsService = {
  page: (api: ApiClient, { search, ...page }: { search: string; page: number; pageSize: number }) =>
    patients.page(api, {
      ...page,
      filters: { ...isActive, ...patientSearchFilter(search) },
      order: 'name.asc',
    }),

  get: patients.get,

  /** `id` is the device's own: the same patient sent again is there once, and keeps their code. */
  async create(api: ApiClient, input: PatientInput, id: string): Promise<void> {
    if (await patients.get(api, id)) return
    for (let attempt = 1; ; attempt++) {
      const code = await nextPatientCode(api)
      try {
        await insertOnce(api, patients.table, { id, ...input, code })
        break
      } catch (failure) {
        const isTaken = failure instanceof ApiError && failure.code === '23505'
        if (!isTaken || attempt === triesForCode) throw failure
      }
    }
    // untranslated: kept in the activity log
    await record(api, 'patient_added', id, `إضافة مريض: ${input.name}`)
  },

  /** Writes what has changed since the form was opened. */
  async update(api: ApiClient, opened: Patient, input: PatientInput): Promise<void> {
    if ((await patients.save(api, opened, input)) === opened) return
    // untranslated: kept in the activity log
    await record(api, 'patient_updated', opened.id, `تعديل مريض: ${input.name}`)
  },

  remove: patients.remove,
}
