/*
 * Shows expenses in a filterable list with totals, and lets the user add, delete and export them.
 * The filter and page held by useListState go to useDocuments, which reads a page through
 * expensesApi and joins it with expenses still waiting in the queue. The figures therefore have
 * two sources that are added up here: categoryTotals over the waiting rows, and the category sums
 * that come with the server's page. The export uses the same filter but fetches its own pages, so
 * it is not bound to the page on screen.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel, dateRangePreset } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  categoryTotals,
  type Expense,
  expenseSummary,
  expensesApi,
  filterExpenses,
  queuedExpense,
  waitingExpenseNote,
} from '#src/domain/accounting/expenses.ts'
import { TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import { SourceEntriesButton } from '#src/domain/accounting/source-entries.tsx'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { firstExpenses } from '#src/offline/prefetch.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Figures, FilterBar, KpiCard, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name, shippedName } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { AddExpenseDialog } from './add-expense-dialog.tsx'
import { DocumentNotes } from './document-notes.tsx'
import { ExpenseCategoriesDialog } from './expense-categories-dialog.tsx'
import { documentQueries, useDocuments } from './use-documents.ts'
import { useExpenseCategories } from './use-expense-choices.ts'

/** What running the store costs. */
export default function ExpensesPage() {
  const api = useApi()
  const money = useMoney()
  // The word 'all' stands for no category filter. The select shows it as its empty choice and
  // turns an empty choice back into 'all', so the filter does not receive an empty category from
  // there.
  const list = useListState<{ category: string; range: DateRange }>(
    { category: 'all', range: allDatesRange },
    { pageSize: 200 },
  )
  // The page is split off because the filter alone is what the waiting rows, the export and the
  // filter bar need. The export calls the same API with page numbers of its own.
  const { page, pageSize, ...filter } = list.params
  // Two sets of waiting expenses come back: here holds those that match the filter, allHere also
  // those that don't. The list totals need the first, today's figure the second.
  const { query, rows, here, allHere, isWaiting, ...documents } = useDocuments({
    name: 'expenses',
    kind: 'expense_create',
    params: list.params,
    first: firstExpenses,
    read: () => expensesApi.page(api, filter, page, pageSize),
    queued: queuedExpense,
    // Waiting rows have not been through the server's filter, so the same filter is applied to
    // them here. Without it a waiting expense of another category would show up in a filtered
    // list.
    matching: (expenses) => filterExpenses(expenses, filter),
  })
  const categories = useExpenseCategories()
  // One value for both dialogs, so they cannot be open together.
  const [dialog, setDialog] = useState<'add' | 'categories' | null>(null)
  const close = () => setDialog(null)

  // Joins both sources before summing. With one waiting expense of 100 and a server category of
  // 400 over 3 expenses, the total is 500 and the count 4. Until the server's page is there, the
  // waiting rows are summed alone.
  const summary = expenseSummary([...categoryTotals(here), ...(documents.page?.categories ?? [])])
  // Starts from allHere and puts today's range over the one in firstExpenses, so the waiting part
  // of today's figure does not change with the filter on screen. The range has to come after the
  // spread, or it would be overwritten.
  const todayHere = filterExpenses(allHere, { ...firstExpenses, range: dateRangePreset('today') })
  // Rounded because adding binary fractions leaves a tail: 0.1 + 0.2 gives 0.30000000000000004,
  // which becomes 0.3.
  const today = round4((documents.page?.today ?? 0) + expenseSummary(categoryTotals(todayHere)).total)
  // Counts what the server holds, without the waiting rows, since this number drives the pager.
  // Categories of 150 and 51 give 201, which is over the page size of 200 and brings the pager up;
  // exactly 200 does not.
  const count = documents.page?.categories.reduce((sum, category) => sum + category.count, 0) ?? 0

  // One action serves the whole list, so while a deletion runs its busy flag disables the delete
  // button of every row. The confirmation gets the same expense as the call and can name it.
  const remove = useAction({
    call: ({ id }: Expense) => expensesApi.remove(api, id),
    confirm: ({ title }) => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف المصروف "${title}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف المصروف بنجاح',
    failure: 'حدث خطأ أثناء حذف المصروف',
    refresh: documentQueries,
  })

  // Walks through the server's pages for the current filter and puts the matching waiting rows in
  // front. A failed page rejects the promise, so no partial table is returned.
  async function everything(): Promise<ExportTable> {
    const posted = await allPages((next, size) => expensesApi.list(api, filter, next, size))
    return expensesExport([...here, ...posted], filter.range, money)
  }

  // A waiting expense gets no buttons. Both of them work by expense.id, one to look up the journal
  // entries, the other to delete on the server.
  const actions = (expense: Expense) =>
    isWaiting(expense) ? null : (
      <span className="flex justify-end gap-1">
        <SourceEntriesButton sourceId={expense.id} title="قيود المصروف" />
        <IconButton
          icon="delete"
          tone="danger"
          title="حذف"
          disabled={remove.busy}
          onClick={() => void remove.run(expense)}
        />
      </span>
    )
  // This and the next two renderers are shared by the table cells and the card, so both layouts
  // show an expense the same way.
  const title = (expense: Expense) => <Name className="font-semibold">{expense.title}</Name>
  const amount = (expense: Expense) => <b className="num text-danger">{money.format(expense.amount)}</b>
  const notes = (expense: Expense) => (
    <DocumentNotes notes={expense.notes} isWaiting={isWaiting(expense)} waitingNote={waitingExpenseNote} />
  )
  // The footer row spans these six columns as 2 + 1 + 3, which puts the total under the amount.
  // Adding or moving a column means changing those spans too.
  const columns: DataTableColumn<Expense>[] = [
    {
      key: 'title',
      header: 'البيان',
      minWidth: '12rem',
      cell: title,
    },
    { key: 'category', header: 'الفئة', cell: (expense) => <ExpenseCategory expense={expense} /> },
    { key: 'amount', header: 'المبلغ', align: 'figure', cell: amount },
    {
      key: 'notes',
      header: 'الملاحظات',
      hideOnMobile: true,
      minWidth: '12rem',
      // Null and an empty string both show as a dash here.
      cell: (expense) => (expense.notes ? notes(expense) : '-'),
    },
    {
      key: 'date',
      header: 'التاريخ',
      ltr: true,
      hideOnMobile: true,
      cell: ({ created_at }) => formatDateTime(created_at),
    },
    { key: 'actions', align: 'end', cell: actions },
  ]

  // The figures and the export button wait for rows, so no zero totals are shown while the first
  // answer is on its way.
  return (
    <Page>
      <PageHeader
        title="المصروفات"
        actions={
          <>
            <RefreshButton query={query} />
            <ExportButton disabled={!rows} payload={everything} />
            <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog('add')}>
              إضافة مصروف
            </Button>
          </>
        }
      />
      {rows && (
        <Figures>
          <KpiCard
            icon="payments"
            tone="danger"
            label="إجمالي المصروفات"
            value={money.format(summary.total)}
          />
          <KpiCard icon="receipt" tone="primary" label="عدد المصروفات" value={summary.count} />
          <KpiCard icon="calendar" tone="warning" label="مصروفات اليوم" value={money.format(today)} />
          <KpiCard
            icon="category"
            tone="muted"
            label="أعلى فئة"
            value={<Name shipped>{summary.topCategory}</Name>}
          />
        </Figures>
      )}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="بحث بالبيان أو الملاحظات"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <SelectField
          names
          aria-label="فلتر الفئة"
          placeholder="كل الفئات"
          value={filter.category === 'all' ? '' : filter.category}
          onChange={(event) => list.setFilter('category', event.target.value || 'all')}
          options={categories.map((name) => ({ value: name, label: shippedName(name) }))}
        />
        <IconButton icon="settings" title="إدارة الفئات" onClick={() => setDialog('categories')} />
        <DateRangePicker dense value={filter.range} onChange={(next) => list.setFilter('range', next)} />
      </FilterBar>
      <ListBody
        dense
        query={query}
        rows={rows}
        rowKey={({ id }) => id}
        columns={columns}
        isPending={isWaiting}
        card={(expense) => (
          <RowCard
            title={title(expense)}
            notes={
              <>
                <ExpenseCategory expense={expense} />
                <span className="num">{formatDateTime(expense.created_at)}</span>
                {expense.notes && notes(expense)}
              </>
            }
            end={amount(expense)}
            actions={actions(expense)}
          />
        )}
        footer={
          <tr>
            <TotalCell span={2}>الإجمالي</TotalCell>
            <TotalCell figure>{money.format(summary.total)}</TotalCell>
            <TotalCell span={3} />
          </tr>
        }
        {...(count > pageSize && { pager: { ...list, total: count } })}
        empty={{
          icon: 'expense',
          title: 'لا توجد مصروفات',
          hint: list.filtered ? 'لا شيء يطابق البحث والفلاتر المحددة' : 'أضف مصروف جديد من الزر أعلاه',
        }}
      />
      {dialog === 'add' && <AddExpenseDialog onClose={close} />}
      {dialog === 'categories' && <ExpenseCategoriesDialog onClose={close} />}
    </Page>
  )
}

/**
 * The dot appears when category and cost center are both there, as a separator. One alone stands
 * without it, and with neither a dash fills the cell.
 */
const ExpenseCategory = ({ expense: { category, cost_center: center } }: { expense: Expense }) =>
  category || center ? (
    <span className="flex min-w-0 items-center gap-1.5">
      {category && (
        <ToneBadge>
          <Name shipped>{category}</Name>
        </ToneBadge>
      )}
      {category && center && '•'}
      {center && <Name>{center}</Name>}
    </span>
  ) : (
    '-'
  )

/**
 * The footer is summed from the exported rows themselves and not taken from the page's summary, so
 * it agrees with the lines above it. Rows and footer each have six cells in the order of the
 * column names; the total sits in the fifth, under the amount.
 */
const expensesExport = (
  expenses: readonly Expense[],
  range: DateRange,
  money: MoneyFormatter,
): ExportTable => ({
  title: 'تقرير المصروفات',
  fileBaseName: 'expenses',
  subtitle: dateRangeLabel(range),
  columns: ['البيان', 'التاريخ', 'الفئة', 'مركز التكلفة', 'المبلغ', 'الملاحظات'],
  rows: expenses.map((expense) => [
    expense.title,
    formatDateTime(expense.created_at),
    expense.category ?? '-',
    expense.cost_center ?? '-',
    money.format(expense.amount),
    expense.notes ?? '-',
  ]),
  footerTotals: ['', '', '', 'الإجمالي', money.format(expenseSummary(categoryTotals(expenses)).total), ''],
})
