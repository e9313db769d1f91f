/*
 * Lists quotations with search, date filter, paging and export, and carries out what is chosen on
 * a card. The page holds the filters and the open dialog; `useQuotationActions` returns one
 * function that takes an action's key and the quotation and sends it to the editor, the printer,
 * the till or the server. Changes of status and deletions name `quotationQueries` to be refreshed,
 * which is how the list catches up. Converting reads the quotation again before it loads the till.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { DocumentCard, documentActions } from '#src/domain/documents/document-card.tsx'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { confirmDialog } from '#src/ui/confirm.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { asItStands } from '#src/ui/opened-anew.tsx'
import { usePrintedStore } from '#src/ui/printed-store.ts'
import type { PickerProduct } from '#src/ui/product-picker.tsx'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { SearchInput } from '#src/ui/search-input.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { QuotationEditorDialog } from './quotation-editor.tsx'
import { quotationHtml } from './quotation-print.ts'
import {
  type Quotation,
  type QuotationStatus,
  quotationStatuses,
  quotationStatusInfo,
  quotationsService,
  quotationValidityFlag,
  sendQuotationToTill,
} from './quotations.ts'
import { quotationQueries, useQuotationSettings, useQuotationsList } from './use-quotations.ts'

/**
 * Null means that no dialog is open. Only 'edit' carries a quotation, so the editor tells a new
 * one by its absence.
 */
type OpenDialog = { kind: 'new' } | { kind: 'edit'; quoted: Quotation } | null

export default function QuotationsPage() {
  const api = useApi()
  const money = useMoney()
  const list = useListState<{ date: DateRange }>({ date: allDatesRange })
  const { date } = list.filters
  // Shared by the list and the export, so the file follows the same search and dates as the
  // screen.
  const filter = { date, search: list.search.trim() }
  const query = useQuotationsList({ ...filter, page: list.page, pageSize: list.pageSize })
  const [dialog, setDialog] = useState<OpenDialog>(null)
  // The hook knows nothing of the dialog; editing comes back to the page through this callback.
  const choose = useQuotationActions((quoted) => setDialog({ kind: 'edit', quoted }))
  // Undefined until the first answer, which keeps the badge away instead of showing a 0 that is
  // not known yet.
  const total = query.data?.total

  // The screen holds one page, so the export fetches the rows again through `allPages`, with the
  // current filter but with page numbers and sizes of its own.
  const everything = async () =>
    quotationsExport(
      await allPages(
        async (page, pageSize) => (await quotationsService.page(api, { ...filter, page, pageSize })).rows,
      ),
      date,
      money,
    )
  return (
    <Page>
      <PageHeader
        title="عروض الأسعار"
        actions={
          <>
            {typeof total === 'number' && <Badge title="المعروض">{total}</Badge>}
            <ExportButton disabled={!query.data} payload={everything} />
            <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'new' })}>
              عرض جديد
            </Button>
          </>
        }
      />
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث برقم العرض أو العميل..."
          aria-label="بحث"
          className="min-w-44 flex-1 md:max-w-96"
        />
        <DateRangePicker dense value={date} onChange={(next) => list.setFilter('date', next)} />
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        cardsClassName="xl:grid-cols-2"
        card={(quoted) => <QuotationCard quoted={quoted} onAction={(key) => void choose(key, quoted)} />}
        pager={{ ...list, total: total ?? null }}
        empty={{ icon: 'quote', title: 'لا توجد عروض أسعار' }}
      />
      {dialog && (
        <QuotationEditorDialog
          existing={dialog.kind === 'edit' ? dialog.quoted : undefined}
          onClose={() => setDialog(null)}
        />
      )}
    </Page>
  )
}

function useQuotationActions(edit: (quoted: Quotation) => void) {
  const api = useApi()
  const money = useMoney()
  const navigate = useNavigate()
  const queries = useQueryClient()
  const store = usePrintedStore()
  const { terms } = useQuotationSettings()
  const setStatus = useAction({
    call: ({ quoted, status }: { quoted: Quotation; status: QuotationStatus }) =>
      quotationsService.setStatus(api, quoted, status),
    refresh: quotationQueries,
  })
  const remove = useAction({
    call: ({ id }: Quotation) => quotationsService.remove(api, id),
    confirm: ({ quote_number }) => ({
      title: 'حذف عرض السعر',
      body: `هل تريد حذف العرض "${quote_number}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    refresh: quotationQueries,
  })

  /** Answers whether its prices still hold. */
  function toTill(quoted: Quotation): boolean {
    // Stock figures come from whatever the product picker has left in the query cache; nothing is
    // fetched for them. If the picker's products are not cached, the map is empty and the till is
    // given no stock figures.
    const known = queries.getQueryData<readonly PickerProduct[]>(['products', 'picker']) ?? []
    return sendQuotationToTill(quoted, new Map(known.map(({ id, stock_qty }) => [id, stock_qty]))).isAgreed
  }

  async function convert(shown: Quotation): Promise<void> {
    // Somebody may have sold it, or changed its prices, since this page was read.
    const quoted = await asItStands(quotationsService.get(api, shown.id), shown)
    // From here on the freshly read quotation counts, not the one on the card: its status decides
    // about the question and its lines go to the till.
    const { quote_number, status, items_json } = quoted
    // A quotation converted before can be loaded again, but only after a confirmation, and its
    // status is not written a second time.
    const isAgain = status === 'converted'
    const isMeant =
      !isAgain ||
      (await confirmDialog({
        title: 'عرض محوّل مسبقاً',
        body: `العرض ${quote_number} محوّل لفاتورة سابقاً. هل تريد تحميله في نقطة البيع مرة أخرى؟`,
        confirmLabel: 'تحميل مجدداً',
      }))
    // Stops on a refusal as well as on a quotation without lines, before the till is touched.
    if (!isMeant || items_json.length === 0) return
    // The till is filled first and the status set after it. The answer is kept for the warning
    // below, which follows the message of success.
    const isAgreed = toTill(quoted)
    if (!isAgain) await setStatus.run({ quoted, status: 'converted' })
    toast.success(`تم تحميل عرض السعر ${quote_number} في نقطة البيع`)
    if (!isAgreed) toast.warning('أسعار العرض لم تعد سارية — حُمِّلت بنوده بأسعار اليوم وبلا خصوماته')
    void navigate('/pos')
  }

  // Unlike `convert`, this neither reads the quotation again nor asks, and it does not set a
  // status.
  function loadTemplate(quoted: Quotation): void {
    if (quoted.items_json.length === 0) return
    // The copy goes out with its identifier and number blanked, so the till is not told which
    // quotation the lines came from. The answer about prices is not used here.
    toTill({ ...quoted, id: '', quote_number: '' })
    toast.success(`حُمِّلت بنود ${quoted.quote_number} في نقطة البيع كقائمة جاهزة`)
    void navigate('/pos')
  }

  // Keys that match no named action are taken for a change of status: 'status:accepted' becomes
  // 'accepted'. A new action therefore needs its own branch above the last one, or its key would
  // be sent as a status.
  return async (key: string, quoted: Quotation): Promise<void> => {
    if (key === 'edit') edit(quoted)
    else if (key === 'print') await printDocumentHtml(quotationHtml(quoted, { store, terms, money }))
    else if (key === 'convert') await convert(quoted)
    else if (key === 'template') loadTemplate(quoted)
    else if (key === 'delete') await remove.run(quoted)
    else await setStatus.run({ quoted, status: key.replace('status:', '') as QuotationStatus })
  }
}

/**
 * `as const` keeps each status as its literal and not as plain text.
 */
const moves = [
  { status: 'accepted', label: 'تحديد كمقبول' },
  { status: 'converted', label: 'تحديد كمحوّل' },
  { status: 'expired', label: 'تحديد كمنتهٍ' },
  { status: 'draft', label: 'إرجاع لمسودة' },
] as const

/**
 * These keys must match the ones compared in `useQuotationActions`.
 */
const tillActions = [
  { key: 'convert', label: 'تحويل لفاتورة (نقطة البيع)' },
  { key: 'template', label: 'تحميل كقائمة جاهزة (قالب)' },
]

/**
 * Shows one quotation and passes up only the key of the chosen action; the page adds which
 * quotation it was.
 */
function QuotationCard({ quoted, onAction }: { quoted: Quotation; onAction: (key: string) => void }) {
  const money = useMoney()
  // The status gives two things: `key` picks the badge, and `tone` is narrowed to the card's
  // three, with 'neutral' shown as 'muted' and whatever is not 'danger' shown as 'primary'.
  const { key, tone } = quotationStatusInfo(quoted.status)
  // Separate from the status: a quotation can carry its status badge and a badge for lapsed or
  // soon ending validity side by side.
  const flag = quotationValidityFlag(quoted)
  // The last day is cut to its first ten characters, so '2025-03-01T00:00:00' reads 2025-03-01. It
  // is left out on phones and where none is set.
  const { valid_until: lastDay, items_json: items } = quoted
  const { phone } = useViewport()
  return (
    <DocumentCard
      icon="request_quote"
      tone={tone === 'danger' ? 'danger' : tone === 'neutral' ? 'muted' : 'primary'}
      number={quoted.quote_number}
      badges={
        <>
          <Badge {...quotationStatuses.badge(key)} />
          {flag === 'lapsed' && <Badge tone="danger">انتهت صلاحيته</Badge>}
          {flag === 'soon' && <Badge tone="primary">ينتهي قريباً</Badge>}
        </>
      }
      end={<b className="num shrink-0">{money.format(quoted.total)}</b>}
      actions={documentActions(quoted.status, moves, tillActions)}
      onAction={onAction}
    >
      {quoted.customer_name ? (
        <Name className="font-semibold text-ink">{quoted.customer_name}</Name>
      ) : (
        withEnglish('بدون عميل', 'No customer')
      )}
      {`${items.length} صنف`}
      {lastDay && !phone && (
        <span>
          صالح حتى <span className="num">{lastDay.slice(0, 10)}</span>
        </span>
      )}
    </DocumentCard>
  )
}

/**
 * The footer adds up the rows it is given, so totals of 10 and 5.5 make 15.5, and no rows make 0.
 * Its label sits in the fourth cell to stand beside the sum in the fifth.
 */
const quotationsExport = (
  rows: readonly Quotation[],
  date: DateRange,
  money: MoneyFormatter,
): ExportTable => ({
  title: 'تقرير عروض الأسعار',
  fileBaseName: 'quotations',
  subtitle: dateRangeLabel(date),
  columns: ['رقم العرض', 'التاريخ', 'العميل', 'الحالة', 'الإجمالي'],
  rows: rows.map((quoted) => [
    quoted.quote_number,
    formatDate(quoted.created_at),
    quoted.customer_name || 'بدون عميل',
    quotationStatusInfo(quoted.status).label,
    money.format(quoted.total),
  ]),
  footerTotals: ['', '', '', 'الإجمالي', money.format(rows.reduce((sum, { total }) => sum + total, 0))],
})
