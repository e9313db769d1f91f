/*
 * Lists journal entries page by page, with filters, an export and dialogs to open an entry or
 * write one by hand. The type and date range live in the list state beside the search text, while
 * the source document comes from the address, so a link can open the page for one document. All of
 * them meet in filterOf, whose result drives both the visible page and the export. A click on a
 * row or on the manual entry button sets the dialog state, and closing sets it back to null.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  entryPostingDate,
  type JournalEntry,
  type JournalFilter,
  journalEntriesApi,
  journalSourceLabel,
  shownJournalSource,
} from '#src/domain/accounting/journal.ts'
import { EntryDescription, JournalEntryDialog } from '#src/domain/accounting/journal-entry-dialog.tsx'
import { ManualEntryDialog } from '#src/domain/accounting/manual-entry-dialog.tsx'
import { useJournalEntries } from '#src/domain/accounting/use-journal.ts'
import { isUuid } from '#src/domain/is-uuid.ts'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { NoticeBox, ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'

/**
 * The list state and the query both take this number. They have to agree, or the pager would count
 * pages of another length than those fetched.
 */
const pageSize = 50

const journalTypeFilters = [
  { value: 'all', label: 'الكل' },
  { value: 'sale', label: 'مبيعات' },
  { value: 'purchase', label: 'مشتريات' },
  { value: 'expense', label: 'مصروفات' },
  { value: 'customer_payment', label: 'سداد عملاء' },
  { value: 'supplier_payment', label: 'دفعات موردين' },
  { value: 'manual', label: 'يدوي' },
]

/**
 * One value for both dialogs, so they can't be open together, and an entry is at hand exactly when
 * its dialog is the one shown.
 */
type OpenDialog = { kind: 'entry'; entry: JournalEntry } | { kind: 'manual' } | null

/** The book of all postings, newest first. */
export default function JournalEntriesPage() {
  const api = useApi()
  const money = useMoney()
  // Decides only whether the button for a manual entry appears; the list, its dialog and the
  // export don't depend on it.
  const mayWrite = useHasPermission('journal_entries')
  const [address, setAddress] = useSearchParams()
  const source = address.get('source')?.trim()
  // The address can hold anything, so only a well-formed UUID narrows the list. With any other
  // text the page behaves as if no source had been given, without the notice.
  const sourceId = isUuid(source) ? source : null
  const list = useListState({ type: 'all', range: allDatesRange }, { pageSize })
  const { type, range } = list.filters
  // Built once and used twice: the list asks for one page of it, the export for all of its pages.
  // A new condition added in filterOf therefore reaches both.
  const filter = filterOf(list.search, type, range, sourceId)
  const query = useJournalEntries(filter, list.page, pageSize)
  const { rows, total } = query.data ?? {}
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // Drops only the source and keeps whatever else the address holds. Replacing the history entry
  // means that the back button doesn't lead to the narrowed list again. The page goes back to the
  // first because the number belonged to a different set of entries.
  function showAll(): void {
    address.delete('source')
    setAddress(address, { replace: true })
    list.setPage(0)
  }

  const columns: DataTableColumn<JournalEntry>[] = [
    { key: 'number', header: 'رقم القيد', cell: (entry) => <EntryNumber entry={entry} /> },
    { key: 'date', header: 'التاريخ', ltr: true, cell: (entry) => formatDate(entryPostingDate(entry)) },
    { key: 'what', header: 'الوصف', minWidth: '14rem', cell: (entry) => <EntryDescription entry={entry} /> },
    { key: 'type', header: 'النوع', cell: (entry) => shownJournalSource(entry.source_type) },
    // Both sides of an entry are equal.
    {
      key: 'amount',
      header: 'المبلغ',
      align: 'figure',
      cell: (entry) => <span className="num font-semibold">{money.format(entry.total_debit)}</span>,
    },
  ]

  return (
    <Page>
      <PageHeader
        title="القيود المحاسبية"
        actions={
          <>
            <ExportButton
              disabled={!rows}
              payload={async () => {
                // The screen holds at most 50 entries, so the export reads the matching ones
                // again, page after page. The callback turns the page number into an offset: page
                // 2 with a limit of 100 starts at 200. It runs on click and uses the filter of the
                // last render.
                const all = await allPages(
                  async (page, limit) =>
                    (await journalEntriesApi.list(api, { filter, limit, offset: page * limit })).rows,
                )
                return journalExport(all, range, money)
              }}
            />
            {mayWrite && (
              <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog({ kind: 'manual' })}>
                قيد يدوي
              </Button>
            )}
          </>
        }
      />
      {sourceId && <SourceNotice sourceId={sourceId} total={total} onShowAll={showAll} />}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث برقم القيد أو الوصف..."
          className="min-w-44 flex-1 md:max-w-72"
        />
        <SelectField
          aria-label="نوع القيد"
          value={type}
          options={journalTypeFilters}
          onChange={(event) => list.setFilter('type', event.target.value)}
        />
        <DateRangePicker dense value={range} onChange={(next) => list.setFilter('range', next)} />
      </FilterBar>
      <ListBody
        dense
        query={query}
        rows={rows}
        rowKey={({ id }) => id}
        columns={columns}
        onRowClick={(entry) => setDialog({ kind: 'entry', entry })}
        card={(entry) => (
          <RowCard
            title={<EntryDescription entry={entry} />}
            notes={
              <>
                <EntryNumber entry={entry} />
                <span className="num">{formatDate(entryPostingDate(entry))}</span>
                <span>{shownJournalSource(entry.source_type)}</span>
              </>
            }
            end={<span className="num font-semibold">{money.format(entry.total_debit)}</span>}
          />
        )}
        pager={{ ...list, total }}
        empty={
          list.filtered || sourceId
            ? { icon: 'search', title: 'لا توجد نتائج مطابقة' }
            : { icon: 'bank', title: 'لا توجد قيود محاسبية' }
        }
      />
      {dialog?.kind === 'entry' && <JournalEntryDialog entry={dialog.entry} onClose={close} />}
      {dialog?.kind === 'manual' && <ManualEntryDialog onClose={close} />}
    </Page>
  )
}

/**
 * Manual is not a source type like the others but a flag of its own. 'manual' gives isManual true
 * and sourceType null, 'sale' gives isManual null and sourceType 'sale', and 'all' leaves both
 * null so that neither narrows the list.
 */
function filterOf(search: string, type: string, range: DateRange, sourceId: string | null): JournalFilter {
  const { p_from: from, p_to: to } = dateRangeParams(range)
  const isManual = type === 'manual' ? true : null
  return { from, to, search, sourceId, isManual, sourceType: type === 'all' || isManual ? null : type }
}

/**
 * Shared by the table and the card. An entry that reverses another also carries a badge with the
 * number of the reversed one, so the pair can be found from either layout.
 */
const EntryNumber = ({ entry }: { entry: JournalEntry }) => (
  <span className="inline-flex items-center gap-2">
    <span className="num font-semibold">{entry.entry_number}</span>
    {entry.reversal_of && (
      <ToneBadge tone="danger">
        عكس <span className="num">{entry.reversed_number}</span>
      </ToneBadge>
    )}
  </span>
)

interface SourceNoticeProps {
  sourceId: string
  /**
   * Undefined until the list has answered, and the count is then left out instead of showing a
   * zero that may be wrong.
   */
  total: number | undefined
  onShowAll: () => void
}

/** The page was opened for one document. */
function SourceNotice({ sourceId, total, onShowAll }: SourceNoticeProps) {
  const api = useApi()
  // The title is asked for apart from the entries, so the list doesn't wait for it, and an
  // ellipsis stands in its place until it arrives. It counts as fresh for 300,000 milliseconds,
  // five minutes, so coming back to the same document within that time doesn't ask again.
  const { data: title } = useQuery({
    queryKey: ['journal_source_title', sourceId],
    queryFn: () => journalEntriesApi.sourceTitle(api, sourceId),
    staleTime: 300_000,
  })
  return (
    <NoticeBox icon="receipt">
      <span className="flex flex-wrap items-center justify-between gap-x-4">
        <span>
          قيود الفاتورة <b className="num">{title ?? '…'}</b>
          {total !== undefined && (
            <>
              {' · '}
              <span>{total} قيد</span>
            </>
          )}
        </span>
        <Button size="sm" variant="ghost" onClick={onShowAll}>
          كل القيود
        </Button>
      </span>
    </NoticeBox>
  )
}

function journalExport(
  entries: readonly JournalEntry[],
  range: DateRange,
  money: MoneyFormatter,
): ExportTable {
  // The raw amounts are added first and the sum is rounded once, which removes the traces of
  // floating-point addition before formatting. Debit and credit are summed separately, although
  // the screen shows only one amount per entry.
  const sum = (key: 'total_debit' | 'total_credit') =>
    money.format(round4(entries.reduce((total, entry) => total + entry[key], 0)))
  return {
    title: 'القيود المحاسبية',
    fileBaseName: 'journal_entries',
    subtitle: `الفترة: ${dateRangeLabel(range)}`,
    columns: ['رقم القيد', 'تاريخ الترحيل', 'الوصف', 'النوع', 'مدين', 'دائن'],
    rows: entries.map((entry) => [
      entry.entry_number,
      formatDate(entryPostingDate(entry)),
      entry.description,
      journalSourceLabel(entry.source_type),
      money.format(entry.total_debit),
      money.format(entry.total_credit),
    ]),
    footerTotals: ['الإجمالي', '', '', '', sum('total_debit'), sum('total_credit')],
  }
}
