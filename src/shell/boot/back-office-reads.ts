import { readAccountingDashboard } from '#src/domain/accounting/accounting-dashboard.ts'
import { accountsApi, partiesApi } from '#src/domain/accounting/accounts.ts'
import { expensesApi } from '#src/domain/accounting/expenses.ts'
import { vouchersApi } from '#src/domain/accounting/vouchers.ts'
import { customersApi, fetchCustomerStats } from '#src/domain/customers/customers.ts'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'
import type { BackOfficeReads } from '#src/offline/prefetch.ts'

export const backOfficeReads: BackOfficeReads = {
  customers: customersApi.all,
  shifts: (api, limit) => shiftsApi.list(api, limit),
  expenses: (api, { page, pageSize, ...filter }) => expensesApi.page(api, filter, page, pageSize),
  expenseCategories: expensesApi.categories,
  vouchers: (api, { page, pageSize, ...filter }) => vouchersApi.page(api, filter, page, pageSize),
  customerStats: fetchCustomerStats,
  customersPage: customersApi.page,
  activeAccounts: (api) => accountsApi.list(api, { activeOnly: true }),
  customerNames: partiesApi.customers,
  supplierNames: partiesApi.suppliers,
  accountingDashboard: readAccountingDashboard,
}
