/*
 * Shows up to three report cards: quotations of the period, sales by representative, and
 * customers' credit. Each card fetches its own data with useQuery and hands the query to
 * QueryCard, which calls the card's render function with the result. The first two depend on the
 * chosen range; the credit card shows the present state and takes no range. The two wholesale
 * cards can also be exported, through functions that turn the same rows into a table of text.
 */
import { useQuery } from '@tanstack/react-query'
import { useFeatures, useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { leaveUntranslated } from '#src/core/language/translate.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { PeriodContext, SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { CompactTable } from '#src/ui/summary.tsx'
import { quotationStatuses, quotationsService } from '../quotations.ts'
import { type CustomerCreditStatus, type SalesByRepRow, tradeCreditService } from '../trade-credit.ts'

type Range = PeriodContext['range']

/** What was offered in the period; for who sells to traders also who has sold it, and who still owes for it. */
export default function QuotationsReportEntry({ ctx: { range } }: SlotProps<'reports.entries'>) {
  // The wholesale cards hold their own queries, so a store without the feature never mounts them
  // and never sends their requests.
  const { wholesale } = useFeatures()
  return (
    <>
      <QuotationsReportCard range={range} />
      {wholesale && <SalesByRepCard range={range} />}
      {wholesale && <CreditTermsCard />}
    </>
  )
}

function QuotationsReportCard({ range }: { range: Range }) {
  const api = useApi()
  const money = useMoney()
  const period = rangeToRpc(range)
  // The period is part of the key as well as of the request. Left out of the key, a change of
  // range would go on showing the cached figures of the earlier one.
  const query = useQuery({
    queryKey: queryKeys.rpc('report_quotations', period),
    queryFn: () => quotationsService.report(api, period),
  })
  // Whether the card counts as empty is decided by `total` alone. The badges follow the order of
  // quotationStatuses and read each count by the status key, so the table and the report schema
  // must agree. Of the expiring quotations only the first six are listed, in the order received. A
  // quotation without a customer gets a filler that also takes the free width, which keeps the
  // date and amount at the end of the row.
  return (
    <QueryCard
      title={`عروض الأسعار — ${range.label}`}
      query={query}
      failure="تعذّر تحميل تقرير العروض"
      empty={({ total }) => total === 0 && 'لا عروض أسعار في هذه الفترة'}
      className="break-inside-avoid"
    >
      {(report) => (
        <>
          <div className="grid grid-cols-2 gap-2 md:grid-cols-5">
            <StatTile icon="request_quote" label={withEnglish('العروض', 'Quotations')} value={report.total} />
            <StatTile icon="receipt_long" label="محوّلة لفواتير" value={report.converted} tone="success" />
            <StatTile
              icon="percent"
              label="نسبة التحويل"
              value={`${formatQtyCompact(report.conversion_pct)}%`}
            />
            <StatTile icon="payments" label="قيمة المحوّل" value={money.format(report.amount_converted)} />
            <StatTile
              icon="event_busy"
              label="منتهية بلا وسم"
              value={report.lapsed}
              tone={report.lapsed > 0 ? 'danger' : 'muted'}
            />
          </div>
          <div className="flex flex-wrap gap-1.5">
            {quotationStatuses.rows.map(({ key, label, tone }) => (
              <Badge key={key} {...(tone && { tone })}>
                <span>{label}:</span> <span className="num">{report[key]}</span>
              </Badge>
            ))}
            <Badge>
              <span>معلّقة الآن:</span> <span className="num">{report.pending_now}</span>
            </Badge>
          </div>
          {report.expiring_soon.length > 0 && (
            <div>
              <h3 className="pb-1 font-bold text-secondary text-sm">
                تذكير الصلاحية — تنتهي خلال 7 أيام أو انتهت
              </h3>
              <ul className="divide-y divide-border">
                {report.expiring_soon.slice(0, 6).map((quoted) => (
                  <li key={quoted.id} className="flex items-baseline gap-3 py-1 text-sm">
                    <b className="num">{quoted.quote_number}</b>
                    {quoted.customer_name ? (
                      <NameCell>{quoted.customer_name}</NameCell>
                    ) : (
                      <span className="flex-1 text-secondary">{withEnglish('بدون عميل', 'No customer')}</span>
                    )}
                    <span className="num text-secondary text-xs">{formatDate(quoted.valid_until)}</span>
                    <span className="num font-semibold">{money.format(quoted.total)}</span>
                  </li>
                ))}
              </ul>
            </div>
          )}
        </>
      )}
    </QueryCard>
  )
}

/** At the beginning of its row, whichever way it is read. */
const NameCell = ({ children }: { children: string }) => (
  <span className="flex min-w-0 flex-1">
    <Name className="font-semibold">{children}</Name>
  </span>
)
// The children are customers' names, which are data and not wording of the interface. The call
// runs once, when the module loads, and so before any row is rendered.
leaveUntranslated(NameCell)

function SalesByRepCard({ range }: { range: Range }) {
  const api = useApi()
  const money = useMoney()
  const period = rangeToRpc(range)
  // Uses the same period arguments as the quotations card but another report name in the key, so
  // the two results are cached apart.
  const query = useQuery({
    queryKey: queryKeys.rpc('report_sales_by_rep', period),
    queryFn: () => tradeCreditService.salesByRep(api, period),
  })
  // Taken out of the query for the export button, which sits outside the render function and can
  // be on screen before there are rows. It stays disabled until then, and payload tests data again
  // because it may still be undefined.
  const { data } = query
  // A representative without a name is shown by rep_user_id, and the export does the same. The
  // commission cell holds both amount and rate, which the export splits into two columns.
  return (
    <QueryCard
      title={`المبيعات بالمندوب — ${range.label}`}
      action={
        <ExportButton disabled={!data} payload={() => data && salesByRepExport(data, range.label, money)} />
      }
      query={query}
      failure="تعذّر تحميل تقرير المندوبين"
      empty={(rows) => rows.length === 0 && 'لا فواتير بمندوب في هذه الفترة — اختر المندوب في حوار الدفع'}
      className="break-inside-avoid"
    >
      {(rows) => (
        <CompactTable
          dense
          head={['المندوب', 'الفواتير', 'المبيعات', 'الربح', 'العمولة']}
          rows={rows.map((row) => [
            <Name key="name">{row.rep_name || row.rep_user_id}</Name>,
            <span key="invoices" className="num">
              {row.invoices}
            </span>,
            <span key="total" className="num">
              {money.format(row.total)}
            </span>,
            <span key="profit" className="num">
              {money.format(row.profit)}
            </span>,
            <span key="commission">
              <span className="num">{money.format(row.commission)}</span>{' '}
              <span className="num text-secondary text-xs">({formatQtyCompact(row.commission_rate)}%)</span>
            </span>,
          ])}
        />
      )}
    </QueryCard>
  )
}

/**
 * Starts from 0, so an empty list adds up to 0. The comma in `<Row,>` is needed in a .tsx file,
 * where `<Row>` would be read as the start of an element.
 */
const sumOf = <Row,>(rows: readonly Row[], amount: (row: Row) => number) =>
  rows.reduce((sum, row) => sum + amount(row), 0)

/**
 * Cells, headings and footer match by position, six of each, so a new column must be added in all
 * three places. The blanks in the footer hold the places of profit and rate, which are not
 * totalled. Sums are formatted after adding, so rounding does not pile up: three commissions of
 * 1.004 print as 1.00 each with two decimals, but their total as 3.01.
 */
const salesByRepExport = (
  rows: readonly SalesByRepRow[],
  period: string,
  money: MoneyFormatter,
): ExportTable => ({
  title: 'المبيعات بالمندوب',
  fileBaseName: 'sales_by_rep',
  subtitle: period,
  columns: ['المندوب', 'الفواتير', 'المبيعات', 'الربح', 'نسبة العمولة', 'العمولة'],
  rows: rows.map((row) => [
    row.rep_name || row.rep_user_id,
    String(row.invoices),
    money.format(row.total),
    money.format(row.profit),
    `${formatQtyCompact(row.commission_rate)}%`,
    money.format(row.commission),
  ]),
  footerTotals: [
    'الإجمالي',
    String(sumOf(rows, (row) => row.invoices)),
    money.format(sumOf(rows, (row) => row.total)),
    '',
    '',
    money.format(sumOf(rows, (row) => row.commission)),
  ],
})

function CreditTermsCard() {
  const api = useApi()
  const money = useMoney()
  // The key has no period, so changing the range of the report does not fetch this again. For 30
  // seconds the result counts as fresh, and opening the card anew within that time reuses it.
  const query = useQuery({
    queryKey: queryKeys.list('customer_credit_status', 'all'),
    queryFn: () => tradeCreditService.creditStatuses(api),
    staleTime: 30_000,
  })
  const { data } = query
  // The screen lists the first 12 customers, in the order received, while the export takes them
  // all: with 20 rows, 12 are shown and 20 are written to the file.
  return (
    <QueryCard
      title="شروط الائتمان والمتأخّرات — الحال الآن"
      action={<ExportButton disabled={!data} payload={() => data && creditTermsExport(data, money)} />}
      query={query}
      failure="تعذّر تحميل شروط الائتمان"
      empty={(rows) => rows.length === 0 && 'لا عملاء عليهم رصيد آجل'}
      className="break-inside-avoid"
    >
      {(rows) => (
        <ul className="divide-y divide-border">
          {rows.slice(0, 12).map((row) => (
            <li key={row.customer_id} className="flex flex-wrap items-center gap-x-3 py-1 text-sm">
              <NameCell>{row.customer_name}</NameCell>
              <span className="text-secondary text-xs">{`${row.terms_days} يوماً`}</span>
              <span className="num font-semibold">{money.format(row.balance)}</span>
              <CreditState row={row} money={money} />
            </li>
          ))}
        </ul>
      )}
    </QueryCard>
  )
}

/**
 * The order of the tests matters: a customer on hold may have an overdue amount as well, and the
 * hold must win. With 60 overdue for 12 days the badge is a warning that names both; with on_hold
 * set it turns to danger and gives only the days. creditTermsExport makes the same choice in
 * words, so the two must change together.
 */
function CreditState({ row, money }: { row: CustomerCreditStatus; money: MoneyFormatter }) {
  const { on_hold, overdue_total, max_overdue_days: days } = row
  if (on_hold) return <Badge tone="danger">{`محجوز · متأخّر ${days} يوماً`}</Badge>
  // The amount decides here, not the days, which only go into the text.
  if (overdue_total > 0) {
    return <Badge tone="warning">{`متأخّر ${money.format(overdue_total)} (${days} يوماً)`}</Badge>
  }
  return <Badge tone="success">منتظم</Badge>
}

/**
 * Eight headings and eight cells, matched by position. The last cell reduces CreditState to one
 * word, since the overdue amount and days have columns of their own. There is no subtitle with a
 * period, because the rows describe the present state.
 */
const creditTermsExport = (rows: readonly CustomerCreditStatus[], money: MoneyFormatter): ExportTable => ({
  title: 'شروط الائتمان والمتأخّرات',
  fileBaseName: 'credit_terms',
  columns: [
    'العميل',
    'الشروط (يوم)',
    'سقف الدين',
    'الرصيد',
    'المفتوح',
    'المتأخّر',
    'أقدم تأخّر (يوم)',
    'الحالة',
  ],
  rows: rows.map((row) => [
    row.customer_name,
    String(row.terms_days),
    money.format(row.credit_limit),
    money.format(row.balance),
    money.format(row.open_total),
    money.format(row.overdue_total),
    String(row.max_overdue_days),
    row.on_hold ? 'محجوز' : row.overdue_total > 0 ? 'متأخّر' : 'منتظم',
  ]),
})
