import type { ApiClient } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { activityRecorder } from '#src/domain/activity/activity-recorder.ts'
import { type CustomerInput, customersApi } from '#src/domain/customers/customers.ts'
import { type CustomerRecord, customerRecord } from '#src/domain/customers/records.ts'

export type InsurerInput = Pick<
  CustomerInput,
  'name' | 'phone' | 'email' | 'address' | 'vat_number' | 'notes' | 'credit_limit'
>

/** An insurer is a customer who owes parts of other people's sales. */
const rowOf = (input: InsurerInput): Omit<CustomerInput, 'attrs'> => ({
  ...input,
  customer_type: 'insurer',
  price_list_id: null,
})

/** The insurer is written by then, whatever becomes of the log. */
const record = (api: ApiClient, action: string, { id }: { id: string }, details: string) =>
  activityRecorder.record(api, { action, entity: 'customers', entityId: id, details }).catch(() => undefined)

export const insurersService = {
  async list(api: ApiClient, search = ''): Promise<CustomerRecord[]> {
    const rows = await api.select('customers', {
      filters: { customer_type: 'eq.insurer', ...searchFilter(search, ['name', 'phone', 'vat_number']) },
      order: 'name.asc',
    })
    return validateRows(customerRecord, rows)
  },

  async create(api: ApiClient, input: InsurerInput): Promise<CustomerRecord> {
    const created = await customersApi.create(api, rowOf(input))
    // untranslated: kept in the activity log
    await record(api, 'insurer_added', created, `إضافة شركة تأمين: ${created.name}`)
    return created
  },

  /** Writes what has changed since the form was opened. */
  async update(api: ApiClient, opened: CustomerRecord, input: InsurerInput): Promise<CustomerRecord> {
    const updated = await customersApi.save(api, opened, rowOf(input))
    // untranslated: kept in the activity log
    await record(api, 'insurer_updated', updated, `تعديل شركة تأمين: ${updated.name}`)
    return updated
  },

  async remove(api: ApiClient, insurer: CustomerRecord): Promise<void> {
    await customersApi.remove(api, insurer.id)
    // untranslated: kept in the activity log
    await record(api, 'insurer_deleted', insurer, `حذف شركة تأمين: ${insurer.name}`)
  },
}

/** What insurers owe together, and how many of them. */
export function insuranceReceivables(
  insurers: readonly CustomerRecord[],
  owes: (balance: number) => boolean,
) {
  return {
    insurers: insurers.length,
    balance: insurers.reduce((sum, { balance }) => sum + balance, 0),
    debtors: insurers.filter(({ balance }) => owes(balance)).length,
  }
}
