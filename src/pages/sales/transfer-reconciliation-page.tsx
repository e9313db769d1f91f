/*
 * Runs the page on which bank transfers are checked and decided. The list state holds tab, period,
 * search and page; its params drive one query, whose answer feeds the figures, the tab counts and
 * the rows. A button in a row or card stores a decision, which mounts the dialog, and closing the
 * dialog clears it. Export takes another path and reads the matching transfers again, page by
 * page.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { Tabs } from '#src/ui/segmented.tsx'
import { TransferCard, transferColumns } from './transfer-columns.tsx'
import { TransferDecisionDialog } from './transfer-decision-dialog.tsx'
import { transfersExport } from './transfer-export.ts'
import { type Decision, type TransferSummary, type TransferTab, transfersApi } from './transfers.ts'

/** Whoever sees the bank's account says here which transfers have arrived: until then their sales count nowhere. */
export default function TransferReconciliationPage() {
  const api = useApi()
  const money = useMoney()
  const { w } = useViewport()
  const list = useListState<{ status: TransferTab; date: DateRange }>(
    { status: 'pending', date: allDatesRange },
    { pageSize: 50 },
  )
  const { params, filters } = list
  // The params are part of the key, so a change of tab, period, search or page is a query of its
  // own. The former answer stays on screen until the new one arrives, which keeps the figures from
  // dropping to zero in between.
  const query = useQuery({
    queryKey: queryKeys.list('transfer-reconciliations', params),
    queryFn: () => transfersApi.list(api, params),
    placeholderData: keepPreviousData,
  })
  // Null means that no dialog is open. The whole transfer is kept, not its id, so the dialog still
  // has its facts if the list is read again meanwhile.
  const [decision, setDecision] = useState<Decision | null>(null)
  // Without an answer the summary falls back to zeros but rows stays undefined, so a list not yet
  // read can be told from an empty one.
  const { summary = nothing, rows } = query.data ?? {}
  const tabs = tabsOf(summary)
  const tab = tabs.find(({ value }) => value === filters.status)
  // The pager needs the count behind the chosen tab, and the summary covers every state at once.
  // With 3 pending, 10 matched and 2 rejected, the matched tab gives 10 and the tab for all gives
  // 15.
  const total =
    filters.status === 'all'
      ? summary.pending_count + summary.matched_count + summary.rejected_count
      : summary[`${filters.status}_count`]

  // The rows on screen are one page of at most 50, so the export fetches its own. Its page and
  // pageSize stand after the spread and override those in params, while tab, search and period
  // stay as chosen.
  async function everything() {
    const all = await allPages(
      async (page, pageSize) => (await transfersApi.list(api, { ...params, page, pageSize })).rows,
    )
    return transfersExport(all, tab?.label ?? 'الكل', filters.date, money)
  }

  // The table gets its separate state column from a width of 1200 on. The message that nothing is
  // waiting appears only on the pending tab with no search and no period set, because otherwise
  // the filters may be what hides the rows. The pager's total is null until there is an answer, so
  // the zeros of the fallback never pass for a count.
  return (
    <Page>
      <PageHeader
        title="مطابقة التحويلات — بنكك"
        subtitle="مراجعة عمليات الدفع عبر بنكك والتأكد من وصول المبلغ فعلياً إلى الحساب قبل اعتماده في الإحصائيات والتقارير المالية"
        actions={
          <>
            <RefreshButton query={query} />
            <ExportButton disabled={!rows?.length} payload={everything} />
          </>
        }
      />
      <Figures>
        <StatCard
          icon="clock"
          tone={summary.pending_count > 0 ? 'warning' : 'muted'}
          label="بانتظار المطابقة"
          value={money.format(summary.pending_amount)}
          sub={<Hint>غير مضافة للتقارير المالية حتى تأكيد المطابقة</Hint>}
        />
        <StatCard
          icon="done_all"
          tone="success"
          label="تمت المطابقة والاعتماد"
          value={money.format(summary.matched_amount)}
          sub={<Hint>معتمدة ومضافة إلى الإحصائيات والقيود المحاسبية</Hint>}
        />
        <StatCard
          icon="block"
          tone={summary.rejected_count > 0 ? 'danger' : 'muted'}
          label="مرفوضة / ملغاة"
          value={money.format(summary.rejected_amount)}
          sub={<Hint>أُلغيت الفاتورة وأُعيدت كمياتها للمخزون</Hint>}
        />
      </Figures>
      <Tabs
        label="حالة المطابقة"
        tabs={tabs}
        value={filters.status}
        onChange={(status) => list.setFilter('status', status)}
      />
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          delay={280}
          placeholder="ابحث بآخر 4 أرقام (#XXXX) أو رقم الفاتورة أو البائع…"
          className="min-w-52 flex-1 md:max-w-md"
        />
        <DateRangePicker dense value={filters.date} onChange={(date) => list.setFilter('date', date)} />
      </FilterBar>
      <ListBody
        query={query}
        rows={rows}
        rowKey={(transfer) => transfer.id}
        columns={transferColumns(money, setDecision, w >= 1200)}
        card={(transfer) => <TransferCard transfer={transfer} money={money} onDecide={setDecision} />}
        empty={{
          icon: 'fact_check',
          title:
            filters.status === 'pending' && list.search === '' && filters.date.preset === 'all'
              ? 'لا توجد تحويلات بنكك بانتظار المطابقة حالياً'
              : 'لا توجد عمليات تحويل مطابقة للفلاتر المحددة',
          hint: 'عند إتمام عملية بيع بوسيلة «بنكك» ستظهر هنا فوراً لمراجعة رقم الإشعار واعتمادها.',
        }}
        pager={{ ...list, total: query.data ? total : null }}
      />
      {decision && <TransferDecisionDialog decision={decision} onClose={() => setDecision(null)} />}
    </Page>
  )
}

/** Left out where the figures share one line. */
const Hint = ({ children }: { children: string }) => (
  <span className="max-md:hidden [@media(height<60rem)]:hidden">{children}</span>
)

/**
 * The total is looked up by a name made of the status and _count, so these fields have to keep
 * that pattern.
 */
const nothing: TransferSummary = {
  pending_count: 0,
  pending_amount: 0,
  matched_count: 0,
  matched_amount: 0,
  rejected_count: 0,
  rejected_amount: 0,
}

/**
 * The tab for all carries no count. The page also searches this list for the chosen tab, whose
 * label becomes part of the export's subtitle.
 */
const tabsOf = (summary: TransferSummary): { value: TransferTab; label: string; count?: number }[] => [
  { value: 'pending', label: 'بانتظار المطابقة', count: summary.pending_count },
  { value: 'matched', label: 'تمت المطابقة', count: summary.matched_count },
  { value: 'rejected', label: 'مرفوضة', count: summary.rejected_count },
  { value: 'all', label: 'الكل' },
]
