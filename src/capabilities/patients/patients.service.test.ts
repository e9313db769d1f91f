/*
 * Runs the patient service and the lookups between patients and customers against a store from the
 * test harness. Both cases send calls in parallel, because the rules they check, a code of one's
 * own and a single customer per patient, are the ones that simultaneous tills could break.
 */
import { beforeEach, expect, it } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { ensureCustomerForPatient, patientByCustomer, searchPatients } from '#src/domain/clinic/patients.ts'
import { newStore } from '#tests/harness/store.ts'
import { patientsService } from './patients.ts'

const someone = (name: string) => ({
  name,
  phone: '0551234567',
  gender: null,
  birth_date: null,
  blood_type: null,
  allergies: null,
  notes: null,
})

// The app store is shared between tests: without this, the prefix and counter of one would reach
// the next.
beforeEach(() => useAppStore.setState({ settings: {}, online: true }))

it('gives each patient a code of their own, also two at the same moment and one whose answer was lost', async () => {
  const { owner } = await newStore({ type: 'hospital' })
  useAppStore.setState({ settings: { patient_code_prefix: 'AB--', patient_code_counter: '41' } })
  const ids = ['سالم', 'هند', 'ريم'].map((name) => ({ id: newId(), name }))
  await Promise.all(ids.map(({ id, name }) => patientsService.create(owner, someone(name), id)))
  // Sends the first id again. `create` finds it and returns before it draws a code, so there are
  // three rows and 45 is not used.
  await patientsService.create(owner, someone('سالم'), ids[0]?.id ?? '')
  const { rows } = await patientsService.page(owner, { search: '', page: 0, pageSize: 25 })
  // Sorted, since it is open which of the parallel calls gets which number.
  expect(rows.map(({ code }) => code).sort()).toEqual(['AB-000042', 'AB-000043', 'AB-000044'])
  // Small letters and Arabic digits must find AB-000043, too.
  expect(await searchPatients(owner, 'ab-٠٠٠٠٤٣')).toHaveLength(1)
})

it('makes one customer for a patient whom two tills bill at once, and another when that one is deleted', async () => {
  const clinic = await newStore({ type: 'hospital' })
  const till = await clinic.as('cashier', { pos: true, customers: false })
  const id = newId()
  await patientsService.create(clinic.owner, someone('سالم'), id)
  const [customer, same] = await Promise.all([
    ensureCustomerForPatient(till, id),
    ensureCustomerForPatient(till, id),
  ])
  expect(same).toBe(customer)
  expect(await clinic.owner.select('customers', { filters: { name: 'eq.سالم' } })).toHaveLength(1)
  expect(await patientByCustomer(till, customer)).toMatchObject({ id })

  await clinic.owner.delete('customers', { id: `eq.${customer}` })
  expect(await patientByCustomer(till, customer)).toBeNull()
  expect(await patientByCustomer(till, await ensureCustomerForPatient(till, id))).toMatchObject({ id })
  await expect(ensureCustomerForPatient(till, newId())).rejects.toThrow('لم يُعثر على المريض')
})
