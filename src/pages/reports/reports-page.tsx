/*
 * Shows the report of one chosen period and lets the same figures leave the screen as a printed
 * document or an exported table. The period in state drives the overview query, and its result
 * feeds the cards, the print action and the export payload, so all of them start from the same
 * object. Only printing asks for more: it fetches the details of the period at the moment of the
 * click. Until an overview has arrived, both ways out stay disabled and no cards are drawn.
 */
import { useState } from 'react'
import { useFeatures, useMoney } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import { dateRangeLabel, dateRangePreset } from '#src/core/date-presets.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { BlockPair, PaymentMix, WeekSales } from '#src/domain/reports/blocks.tsx'
import { periodContext } from '#src/domain/reports/period-context.ts'
import { profitBreakdown, type ReportOverview, reportsApi } from '#src/domain/reports/reports.ts'
import { useReportOverview } from '#src/domain/reports/use-reports.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { usePrintedStore } from '#src/ui/printed-store.ts'
import { QueryLastUpdated, QueryLoadState } from '#src/ui/query-state.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { ErrorState } from '#src/ui/states.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  ReportBalancesCard,
  ReportCategoryDonut,
  ReportChannelsCard,
  ReportFinanceCard,
  ReportKpiCards,
  ReportProfitLossCard,
  ReportStagnantStockCard,
  ReportTopProductsCard,
} from './report-cards.tsx'
import { buildReportsSummaryHtml, reportSummaryRows } from './reports-summary.ts'

/** What a period brought, on one page, on paper and as a table. */
export default function ReportsPage() {
  const api = useApi()
  const money = useMoney()
  // Given as a function so that the preset is worked out on the first render only; later renders
  // keep whatever range was picked.
  const [period, setPeriod] = useState(() => dateRangePreset('today'))
  const query = useReportOverview(period)
  const { data: overview, error } = query
  // Compared with true, so a feature that is absent counts as switched off and the wholesale
  // figures stay out of the cards, the print and the export alike.
  const sellsWholesale = useFeatures().wholesale === true
  const { isSudan } = useCountry()
  const { narrow } = useViewport()
  const { logo } = usePrintedStore()
  const tax = useTaxWords()
  const caption = dateRangeLabel(period)
  // Drops the promise, because the retry handler has no use for a result; the outcome shows
  // through the query itself.
  const refetch = () => void query.refetch()

  // The overview comes in as an argument, so the call needs no check for undefined and prints the
  // figures that were on screen when the button was pressed. The period, caption and tax words
  // come from the same render.
  const printing = useAction({
    call: async (shown: ReportOverview) => {
      // Awaited before the document is built: if the details cannot be fetched, the call rejects
      // here and nothing is printed from half of the data.
      const details = await reportsApi.pdfDetails(api, period)
      await printDocumentHtml(
        buildReportsSummaryHtml({
          overview: shown,
          details,
          money,
          caption,
          sellsWholesale,
          tax,
          logo,
        }),
      )
    },
    failure: 'فشل إنشاء تقرير PDF',
  })

  // Error and cards have separate conditions, so figures that the query still holds stay visible
  // below a failed refetch. Without wholesale the stagnant stock card stands alone instead of in a
  // pair, which would leave half of the row empty.
  return (
    <Page className="gap-3">
      <PageHeader
        title="التقارير"
        subtitle={<QueryLastUpdated q={query} />}
        actions={
          <>
            <RefreshButton query={query} />
            <Button
              size="sm"
              icon="print"
              disabled={!overview}
              loading={printing.busy}
              onClick={() => overview && void printing.run(overview)}
            >
              تصدير PDF
            </Button>
            <ExportButton
              disabled={!overview}
              payload={() =>
                overview && {
                  title: 'ملخص التقارير',
                  fileBaseName: 'reports_summary',
                  subtitle: `الفترة: ${caption}`,
                  columns: ['البند', 'القيمة'],
                  rows: reportSummaryRows(overview, {
                    money,
                    sellsWholesale,
                    tax,
                    cardSalesLabel: isSudan ? 'مبيعات بنكك' : 'مبيعات شبكة',
                  }),
                }
              }
            />
          </>
        }
      />
      <DateRangePicker value={period} onChange={setPeriod} />
      <QueryLoadState q={query} full />
      {error && <ErrorState error={error} onRetry={refetch} />}
      {overview && (
        <>
          <ReportKpiCards overview={overview} />
          <BlockPair ratio="3:2">
            <ReportProfitLossCard overview={overview} />
            <ReportCategoryDonut overview={overview} />
          </BlockPair>
          <BlockPair ratio="3:2">
            <WeekSales days={overview.weekData} />
            <ReportTopProductsCard overview={overview} />
          </BlockPair>
          <ReportFinanceCard overview={overview} />
          <BlockPair>
            <PaymentMix
              cash={overview.cashSales}
              card={overview.cardSales}
              credit={overview.creditSales}
              sales={profitBreakdown(overview).netSales}
              invoices={overview.invoiceCount}
            />
            <ReportBalancesCard overview={overview} />
          </BlockPair>
          {sellsWholesale ? (
            <BlockPair>
              <ReportChannelsCard overview={overview} />
              <ReportStagnantStockCard overview={overview} />
            </BlockPair>
          ) : (
            <ReportStagnantStockCard overview={overview} />
          )}
          <ExtensionSlot name="reports.entries" ctx={periodContext(period, narrow)} />
        </>
      )}
    </Page>
  )
}
