import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { queryClient } from '#src/core/query-client.ts'
import { listOf, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcFigures } from '#src/core/rpc.ts'
import { searched, searchFilter } from '#src/core/search-filter.ts'
import { insertOnce, tableCrud } from '#src/core/table-crud.ts'
import { readQueuedWork } from '#src/domain/shifts/queued-figures.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { statusTable } from '#src/ui/status-table.ts'

const prescriptionItem = z.object({
  product_id: z.string(),
  product_name: z.string().default(''),
  qty: z.number().default(1),
  dosage: optionalText,
  frequency: optionalText,
  duration: optionalText,
  /** As it was when the medicine was prescribed: the till asks for the present price. */
  unit_price: z.number().nullish(),
  controlled: z.boolean().nullish(),
})
export type PrescriptionItem = z.output<typeof prescriptionItem>

const prescription = z.object({
  id: z.string(),
  rx_number: optionalText,
  patient_id: optionalText,
  patient_name: optionalText,
  doctor_id: optionalText,
  doctor_name: optionalText,
  diagnosis: optionalText,
  items: listOf(prescriptionItem),
  status: textOr('draft'),
  sale_id: optionalText,
  notes: optionalText,
  created_at: z.string(),
  updated_at: optionalText,
  dispensed_at: optionalText,
  sales: z.object({ invoice_number: optionalText }).nullish(),
  patients: z.object({ customer_id: optionalText }).nullish(),
})
export type Prescription = z.output<typeof prescription>

export type PrescriptionInput = Pick<
  Prescription,
  'patient_id' | 'patient_name' | 'doctor_id' | 'doctor_name' | 'diagnosis' | 'items' | 'notes'
>

export const prescriptionStatuses = statusTable([
  { key: 'draft', label: 'مسودة', tone: 'primary' },
  { key: 'dispensed', label: 'مصروفة', tone: 'success' },
  { key: 'cancelled', label: 'ملغاة', tone: 'danger' },
])
export type PrescriptionStatus = (typeof prescriptionStatuses)['rows'][number]['key']

export const prescriptionInvoiceNumber = ({ sales }: Prescription): string | null =>
  sales?.invoice_number ?? null

/** Only what is still to be given out goes to the till. */
export const isDispensable = ({ status, items }: Pick<Prescription, 'status' | 'items'>): boolean =>
  status === 'draft' && items.length > 0

/** How a medicine is taken: how much, how often, how long. */
export const dosageText = ({
  dosage,
  frequency,
  duration,
}: Pick<PrescriptionItem, 'dosage' | 'frequency' | 'duration'>): string =>
  [dosage, frequency, duration].flatMap((part) => part?.trim() || []).join(' — ')

export function validatePrescription({ patient_id, patient_name, items }: PrescriptionInput): string | null {
  if (!patient_id && !patient_name?.trim()) return 'الرجاء اختيار المريض'
  if (items.length === 0) return 'أضف دواءً واحداً على الأقل'
  return items.every(({ qty }) => Number.isFinite(qty) && qty > 0)
    ? null
    : 'كمية كل دواء يجب أن تكون أكبر من صفر'
}

export type PrescriptionFilter = { status: PrescriptionStatus | 'all'; search: string; date: DateRange }

const select = '*,sales(invoice_number),patients(customer_id)'
const prescriptions = tableCrud('prescriptions', prescription)
const { table } = prescriptions

const filtersOf = ({ status, search, date }: PrescriptionFilter): Filters => ({
  ...(status !== 'all' && { status: `eq.${status}` }),
  ...dateRangeFilter(date),
  ...searchFilter(search, ['rx_number', 'patient_name', 'doctor_name', 'diagnosis']),
})

/** Writes to a prescription that is still in the state which the screen shows. */
async function write(api: ApiClient, { id, status }: Prescription, patch: object): Promise<void> {
  const written = await api.update(table, patch, { id: `eq.${id}`, status: `eq.${status}` })
  if (written.length === 0) throw new Error('تغيّرت حالة الوصفة من مكان آخر — لم يُحفظ شيء')
}

export const prescriptionsService = {
  page: (
    api: ApiClient,
    { page, pageSize, ...filter }: PrescriptionFilter & { page: number; pageSize: number },
  ) =>
    prescriptions.page(api, {
      page,
      pageSize,
      select,
      filters: filtersOf(filter),
      order: 'created_at.desc,id.asc',
    }),

  async byId(api: ApiClient, id: string): Promise<Prescription | null> {
    const [found] = await prescriptions.list(api, { select, filters: { id: `eq.${id}` }, limit: 1 })
    return found ?? null
  },

  /** Those that can be linked to a sale, by number or patient; without a line, those that the till keeps. */
  async drafts(api: ApiClient, search = ''): Promise<Prescription[]> {
    const gone = await dispensedHere()
    const isThere = ({ id }: Prescription) => !gone.has(id)
    try {
      const found = await prescriptions.list(api, {
        select: tillColumns,
        filters: { status: 'eq.draft', ...searchFilter(search, ['rx_number', 'patient_name']) },
        limit: draftsAtOnce,
      })
      return found.filter(isThere)
    } catch (failure) {
      if (!isConnectivityError(failure)) throw failure
      const kept = queryClient.getQueryData<Prescription[]>(draftsOnDevice.queryKey) ?? []
      const isFound = searched(search)
      return kept
        .filter(isThere)
        .filter(({ rx_number, patient_name }) => isFound(rx_number, patient_name))
        .slice(0, draftsAtOnce)
    }
  },

  /** `id` is the device's own: the same prescription sent again is there once. */
  async create(api: ApiClient, input: PrescriptionInput, id: string): Promise<Prescription> {
    const row = { id, ...input, patient_name: input.patient_name?.trim() || null, status: 'draft' }
    const [created] = validateRows(prescription, await insertOnce(api, table, row))
    if (!created) throw new Error('لم يُرجِع الخادم الوصفة المُنشأة')
    return created
  },

  /** Writes what has changed since the form was opened, as long as nobody has dispensed or cancelled it. */
  async update(api: ApiClient, opened: Prescription, input: PrescriptionInput): Promise<void> {
    await prescriptions.save(api, opened, input, ['status'])
  },

  async setStatus(api: ApiClient, opened: Prescription, status: 'draft' | 'cancelled'): Promise<void> {
    await write(api, opened, { status })
  },

  async remove(api: ApiClient, { id }: Prescription): Promise<void> {
    await prescriptions.remove(api, id)
  },
}

/** By sales that still wait on this device: the server doesn't know of them yet. */
export async function dispensedHere(): Promise<ReadonlySet<unknown>> {
  const { sales } = await readQueuedWork()
  const waiting = sales.filter(({ status }) => status !== 'synced')
  return new Set(waiting.flatMap(({ sale }) => (sale.meta as SaleMeta)?.prescription_id ?? []))
}
type SaleMeta = { prescription_id?: unknown } | null | undefined

const draftsAtOnce = 30

/** A till has to know what to give to whom, and not why. */
const tillColumns =
  'id,rx_number,patient_id,patient_name,doctor_id,doctor_name,items,status,created_at,updated_at'

/** What a till keeps for the time without a line: the newest drafts. */
export const draftsOnDevice = {
  queryKey: ['prescriptions', 'on-device'],
  // The page would forget them while nobody looks.
  gcTime: Number.POSITIVE_INFINITY,
  read: (api: ApiClient): Promise<Prescription[]> =>
    prescriptions.list(api, { select: tillColumns, filters: { status: 'eq.draft' }, limit: 500 }),
}

/** Whether a patient has to be kept from a medicine. */
export async function allergiesOf(api: ApiClient, patientId: string): Promise<string | null> {
  const rows = await api.select('patients', {
    select: 'allergies',
    filters: { id: `eq.${patientId}` },
    limit: 1,
  })
  return validateRows(z.object({ allergies: optionalText }), rows)[0]?.allergies?.trim() || null
}

const controlledDispenseRow = z.object({
  line_id: z.string(),
  sold_at: z.string(),
  sale_id: z.string(),
  invoice_number: optionalText,
  product_id: optionalText,
  product_name: textOr(''),
  /** Below zero for what came back. */
  quantity: numberOrZero,
  dosage: optionalText,
  patient_name: optionalText,
  doctor_name: optionalText,
  rx_number: optionalText,
  cashier: optionalText,
})
export type ControlledDispenseRow = z.output<typeof controlledDispenseRow>

/** Takes the first and the last day. */
export const fetchControlledDrugRegister = rpcFigures('controlled_drug_register', controlledDispenseRow)
