/*
 * Reports the claims of a chosen period, grouped by insurer and by status, and exports them as a
 * table. The card draws its figures from the totals query alone. The single claims are read when
 * an export asks for its payload, with the same search, and are then combined with the totals
 * already on screen.
 */
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import { claimStatuses } from '#src/domain/customers/claim-statuses.ts'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { PeriodContext, SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { type ClaimTotals, claimsService, type InsuranceClaimRow, patientOf } from '../claims.ts'
import { useClaimTotals } from '../use-insurance.ts'

export default function InsuranceClaimsReport({ ctx: { range } }: SlotProps<'reports.entries'>) {
  // The permission is settled before the card is mounted, so the totals aren't asked for without
  // it.
  return useHasPermission('customers') && <ClaimsCard range={range} />
}

/** What insurers took over of the period's sales, by insurer and by how far the claims have come. */
function ClaimsCard({ range }: { range: PeriodContext['range'] }) {
  const api = useApi()
  const money = useMoney()
  const { from: p_from, to: p_to } = rangeToRpc(range)
  // With a null status the search takes in claims at any stage, which the breakdown by status
  // depends on.
  const search = { p_from, p_to, p_status: null }
  const query = useClaimTotals(search)
  // Undefined until the totals have loaded. The export button is disabled for that time, and the
  // payload tests them again before reading any rows, because the table's footer can't be built
  // without them.
  const { data: totals } = query
  return (
    <QueryCard
      title={`مطالبات التأمين — ${range.label}`}
      action={
        <ExportButton
          disabled={!totals}
          payload={async () =>
            totals && reportTable(await claimsService.all(api, search), totals, range.label, money)
          }
        />
      }
      query={query}
      empty={({ claims }) => claims === 0 && 'لا مطالبات ضمن الفترة'}
      className="break-inside-avoid"
    >
      {({ by_insurer, by_status, share: all }) => (
        <>
          <div className="grid gap-x-8 gap-y-4 md:grid-cols-2">
            <div className="min-w-0">
              <h3 className="pb-1 font-bold text-secondary text-sm">حسب الشركة</h3>
              {by_insurer.map(({ insurer_id, insurer_name, claims, share }) => (
                <div key={insurer_id} className="flex items-baseline gap-3 py-0.5 text-sm">
                  <span className="flex min-w-0 flex-1">
                    <Name className="font-semibold">{insurer_name}</Name>
                  </span>
                  <span className="text-secondary text-xs">{`${claims} مطالبة`}</span>
                  <span className="num min-w-20 text-end font-semibold">{money.format(share)}</span>
                </div>
              ))}
            </div>
            <div className="min-w-0">
              <h3 className="pb-1 font-bold text-secondary text-sm">حسب الحالة</h3>
              {claimStatuses.rows.flatMap(({ key, label }) => {
                // The order and the labels come from `claimStatuses`, not from the answer. A
                // status without a group in the answer yields an empty array, which `flatMap`
                // drops. A new status has to be added to `claimStatuses` before it gets a line
                // here.
                const own = by_status.find(({ status }) => status === key)
                return own ? (
                  <div key={key} className="flex items-baseline gap-3 py-0.5 text-sm">
                    <span className="flex-1">{label}</span>
                    <span className="num text-secondary text-xs">{own.claims}</span>
                    <span className="num min-w-20 text-end font-semibold">{money.format(own.share)}</span>
                  </div>
                ) : (
                  []
                )
              })}
            </div>
          </div>
          <SummaryRow bold label="إجمالي حصص الشركات:" value={money.format(all)} />
        </>
      )}
    </QueryCard>
  )
}

/**
 * The footer takes its sums from the totals instead of adding up the rows. Headings, row cells and
 * footer cells are matched by position, six of each, and the empty strings in the footer hold the
 * places of columns without a sum. Adding or moving a column means changing all three lists. A
 * missing invoice number or insurer name becomes an empty cell, so the later cells keep their
 * place.
 */
const reportTable = (
  rows: readonly InsuranceClaimRow[],
  totals: ClaimTotals,
  period: string,
  money: MoneyFormatter,
): ExportTable => ({
  title: `مطالبات التأمين — ${period}`,
  fileBaseName: 'insurance_claims',
  columns: ['الفاتورة', 'الشركة', 'المريض', 'حصة الشركة', 'التحمّل', 'الحالة'],
  rows: rows.map((claim) => [
    claim.invoice_number ?? '',
    claim.insurer_name ?? '',
    patientOf(claim),
    money.number(claim.share),
    money.number(claim.copay),
    claimStatuses.label(claim.status),
  ]),
  footerTotals: ['الإجمالي', '', '', money.number(totals.share), money.number(totals.copay), ''],
})
