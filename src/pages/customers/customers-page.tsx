/*
 * Lists customers page by page with search, a debt filter and a date range, under a row of summary
 * figures and with an export. The list state feeds the page query and the export alike, so both
 * work from the same filter, while the figures follow the date range only. Adding a customer or
 * clicking a row sets one dialog state, and the matching dialog is drawn at the end of the page.
 * The export does not use the visible page: it reads all matching customers when asked, from the
 * cached full list if the device is offline and has one, otherwise from the API.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useIsOffline } from '#src/core/sync-status.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { customersApi } from '#src/domain/customers/customers.ts'
import { type CustomerFilter, type CustomerRecord, customerMatches } from '#src/domain/customers/records.ts'
import {
  useCustomerStats,
  useCustomersPage,
  useRefreshOnceSent,
} from '#src/domain/customers/use-customers.ts'
import { Button } from '#src/ui/button.tsx'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { CreditLimitMeter } from './credit-limit-meter.tsx'
import { CustomerDetailDialog } from './customer-detail-dialog.tsx'
import { CustomerFormDialog } from './customer-form-dialog.tsx'

/**
 * The values are typed by CustomerFilter, so a chip with a value that the filter type does not
 * know fails to compile.
 */
const filters: { value: CustomerFilter['filter']; label: string }[] = [
  { value: 'all', label: 'الكل' },
  { value: 'debtors', label: 'المديونون' },
  { value: 'over_limit', label: 'تجاوزوا السقف' },
  { value: 'no_debt', label: 'بدون مديونية' },
]

/**
 * At most one dialog can be open. The customer exists only on the detail kind, so checking kind is
 * what gives access to it.
 */
type OpenDialog = { kind: 'add' } | { kind: 'detail'; customer: CustomerRecord } | null

/** Who buys here, and what each of them owes. */
export default function CustomersPage() {
  const money = useMoney()
  // Only decides whether the wholesale figure is shown; the list and the export do not depend on
  // it.
  const { wholesale } = useProductFeatures()
  // The search text is left out of these filters because the list state keeps it apart, as
  // list.search with its own setter. list.params is the combined form that the query and the
  // export take.
  const list = useListState<Omit<CustomerFilter, 'search'>>({ filter: 'all', date: allDatesRange })
  const query = useCustomersPage(list.params)
  // Takes the date alone, so typing a search or picking a debt chip changes the rows but not the
  // totals above them.
  const stats = useCustomerStats(list.filters.date)
  // A hook that returns a function: the hook itself must run on each render, while the reading
  // happens only when the export button asks for its payload.
  const readMatching = useMatchingCustomers()
  useRefreshOnceSent()
  // Holds the record as it was in the clicked row, not just its id, and the detail dialog is given
  // that same object.
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // The balance and limit cells use the same components as the card below, so a change to either
  // shows in both layouts.
  const columns: DataTableColumn<CustomerRecord>[] = [
    { key: 'name', header: 'الاسم', cell: ({ name }) => <Name className="font-semibold">{name}</Name> },
    { key: 'phone', header: 'الهاتف', ltr: true, cell: ({ phone }) => phone },
    { key: 'since', header: 'تاريخ الإضافة', ltr: true, cell: (customer) => formatDate(customer.created_at) },
    { key: 'limit', header: 'سقف الدين', cell: (customer) => <UsedLimit customer={customer} /> },
    {
      key: 'balance',
      header: 'الرصيد',
      align: 'figure',
      cell: (customer) => <Balance customer={customer} />,
    },
  ]

  // The export stays disabled until the first page has data. ListBody is given both queries,
  // although its rows come from the page query alone. The empty text depends on list.filtered,
  // which separates "no results" from "no customers yet".
  return (
    <Page>
      <PageHeader
        title="العملاء"
        actions={
          <>
            <ExportButton
              disabled={!query.data}
              payload={async () => customersExport(await readMatching(list.params), list.params, money)}
            />
            <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog({ kind: 'add' })}>
              إضافة عميل
            </Button>
          </>
        }
      />
      {stats.data && (
        <Figures>
          <StatCard icon="people" label="إجمالي العملاء" value={stats.data.total} />
          <StatCard
            icon="payments"
            tone="danger"
            label="إجمالي المديونية"
            value={money.format(stats.data.totalBalance)}
          />
          <StatCard icon="pending" tone="warning" label="مديونون" value={stats.data.debtors} />
          <StatCard icon="warning" tone="danger" label="تجاوزوا السقف" value={stats.data.overLimit} />
          {wholesale && (
            <StatCard icon="store" tone="muted" label="عملاء جملة" value={stats.data.wholesale} />
          )}
        </Figures>
      )}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث بالاسم أو رقم الهاتف..."
          aria-label="ابحث بالاسم أو رقم الهاتف"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <FilterChips
          label="المديونية"
          options={filters}
          value={list.filters.filter}
          onChange={(filter) => list.setFilter('filter', filter)}
        />
        <DateRangePicker
          dense
          value={list.filters.date}
          onChange={(range) => list.setFilter('date', range)}
        />
      </FilterBar>
      <ListBody
        query={[query, stats]}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        columns={columns}
        onRowClick={(customer) => setDialog({ kind: 'detail', customer })}
        pager={{ ...list, total: query.data?.total }}
        empty={{ icon: 'people', title: list.filtered ? 'لا توجد نتائج' : 'لا يوجد عملاء' }}
        card={(customer) => (
          <div className="flex items-center gap-3">
            <div className="min-w-0 flex-1">
              <div className="flex min-w-0">
                <Name className="font-semibold">{customer.name}</Name>
              </div>
              <span className="num text-secondary text-xs">{customer.phone}</span>
            </div>
            <span className="flex flex-col items-end gap-1">
              <Balance customer={customer} />
              <UsedLimit customer={customer} />
            </span>
          </div>
        )}
      />
      {dialog?.kind === 'add' && <CustomerFormDialog onClose={close} />}
      {dialog?.kind === 'detail' && <CustomerDetailDialog customer={dialog.customer} onClose={close} />}
    </Page>
  )
}

/**
 * Only a balance above zero is money owed and gets the danger colour. Zero and negative balances
 * are formatted the same way but stay uncoloured.
 */
function Balance({ customer: { balance } }: { customer: CustomerRecord }) {
  const money = useMoney()
  return (
    <span className={`num font-semibold ${balance > 0 ? 'text-danger' : ''}`}>{money.format(balance)}</span>
  )
}

/**
 * Draws the meter only when there is both a debt and a limit to measure it against. A balance of
 * 50 with a limit of 200 gets a meter; with a limit of 0, or with a balance of 0 or less, the
 * expression is false and React draws nothing.
 */
const UsedLimit = ({ customer: { balance, credit_limit } }: { customer: CustomerRecord }) =>
  balance > 0 && credit_limit > 0 && <CreditLimitMeter compact balance={balance} limit={credit_limit} />

/** Reads all customers that a filter leaves; without a connection, those of the copy on this device. */
function useMatchingCustomers(): (filter: CustomerFilter) => Promise<CustomerRecord[]> {
  const api = useApi()
  const queries = useQueryClient()
  const offline = useIsOffline()
  return async (filter) => {
    // Looked up inside the returned function, so it sees the cache as it is at the moment of the
    // export. getQueryData never fetches: it gives undefined if the full list was not loaded under
    // this exact key.
    const copy = queries.getQueryData<CustomerRecord[]>(queryKeys.list('customers', { all: true }))
    // The copy is used only when offline, and customerMatches then applies the filter on the
    // device. An empty copy still counts, since an empty array is truthy, and yields an empty
    // export. With no copy the request goes to the API even when offline, and its failure reaches
    // the caller.
    return offline && copy ? copy.filter(customerMatches(filter)) : customersApi.matching(api, filter)
  }
}

/**
 * Each row and footerTotals must keep the order and number of the four columns; the empty strings
 * hold the places that have no total. Balances are added as raw numbers, not as formatted text,
 * and the sum passes through round4 once at the end, because binary addition leaves tails such as
 * 0.1 + 0.2 = 0.30000000000000004. With no customers the starting value of 0 makes the total 0.
 */
const customersExport = (
  customers: readonly CustomerRecord[],
  { date }: CustomerFilter,
  money: MoneyFormatter,
): ExportTable => ({
  title: 'العملاء',
  fileBaseName: 'customers',
  subtitle: dateRangeLabel(date),
  columns: ['الاسم', 'الجوال', 'الرصيد', 'تاريخ الإضافة'],
  rows: customers.map((customer) => [
    customer.name,
    customer.phone ?? '—',
    money.format(customer.balance),
    formatDate(customer.created_at),
  ]),
  footerTotals: ['', '', money.format(round4(customers.reduce((sum, { balance }) => sum + balance, 0))), ''],
})
