import { customersApi, fetchCustomerStats } from '#src/domain/customers/customers.ts'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'
import type { BackOfficeReads } from '#src/offline/prefetch.ts'

/** A screen that does not exist yet has nothing to find offline: its read is left out. */
const noScreenYet = () => Promise.reject(new Error('No screen reads this yet'))

export const backOfficeReads: BackOfficeReads = {
  customers: customersApi.all,
  shifts: (api, limit) => shiftsApi.list(api, limit),
  expenses: noScreenYet,
  expenseCategories: noScreenYet,
  vouchers: noScreenYet,
  customerStats: fetchCustomerStats,
  customersPage: customersApi.page,
  activeAccounts: noScreenYet,
  customerNames: noScreenYet,
  supplierNames: noScreenYet,
  accountingDashboard: noScreenYet,
}
