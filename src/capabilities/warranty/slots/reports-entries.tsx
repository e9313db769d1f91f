/*
 * Shows the present state of warranties in the reports: four counts and a short list of those that
 * end soon, with an export of the whole list. The card's query asks for a limited number of rows,
 * while the export makes its own request without a limit. Both use the alert days from the
 * settings, which also appear in the tile's label and the export's title.
 */
import { formatDate } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DotLine } from '#src/ui/dot-line.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { useWarrantyReport, useWarrantySettings } from '../use-warranty.ts'
import { type ExpiringWarranty, parseSerials, warrantyDuration, warrantyService } from '../warranties.ts'

/** As many as the card lists of those that end soon; all of them are exported. */
const shown = 8

/** The warranties as they stand now, whatever period the reports show. */
export default function WarrantyReportEntry() {
  const api = useApi()
  const { alertDays } = useWarrantySettings()
  // The row limit cuts the list, not the counts: with 20 warranties ending soon the tile can say
  // 20 while eight are listed below it.
  const query = useWarrantyReport(alertDays, shown)
  // A function, so rendering the card does not fetch the full list. It leaves the row count out,
  // which asks the service for all rows, and goes past the query's cache, so the file may be newer
  // than the card.
  const everything = async () =>
    expiringTable((await warrantyService.report(api, alertDays)).expiring_list, alertDays)
  // The export stays disabled until the card has data. The list is sliced again while rendering,
  // so it keeps to its length even if the answer holds more rows.
  return (
    <QueryCard
      title="الضمانات — الحال الآن"
      action={<ExportButton disabled={!query.data} payload={everything} />}
      query={query}
      failure="تعذّر تحميل تقرير الضمانات"
      className="break-inside-avoid"
    >
      {({ active, expiring, expired, claims, expiring_list }) => (
        <>
          <div className="grid grid-cols-2 gap-2 sm:grid-cols-4">
            <StatTile icon="verified_user" label="سارية" value={active} tone="success" />
            <StatTile
              icon="event_busy"
              label={`تنتهي خلال ${alertDays} يوماً`}
              value={expiring}
              tone={expiring > 0 ? 'warning' : 'muted'}
            />
            <StatTile icon="block" label="منتهية" value={expired} tone="muted" />
            <StatTile
              icon="build"
              label="مطالبات ضمان (مفتوحة)"
              value={claims.open}
              tone={claims.open > 0 ? 'danger' : 'muted'}
            />
          </div>
          {expiring_list.length > 0 && (
            <div>
              <SectionTitle>تنتهي قريباً</SectionTitle>
              <ul className="divide-y divide-border">
                {expiring_list.slice(0, shown).map((row, place) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: one invoice may hold two alike
                  <li key={place} className="flex items-center justify-between gap-3 py-1.5 text-sm">
                    <div className="min-w-0">
                      <div className="flex min-w-0 font-semibold">
                        <Name>{row.product_name}</Name>
                      </div>
                      <DotLine>
                        {row.customer_name && <Name key="customer">{row.customer_name}</Name>}
                        <span key="invoice" className="num">
                          {row.invoice_number}
                        </span>
                      </DotLine>
                    </div>
                    <span className="num shrink-0 text-secondary">{formatDate(row.warranty_end)}</span>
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

/**
 * Cells must stand in the order of the column names, seven of each. Missing customer details and
 * end dates become empty text, so later cells do not shift. Serial numbers are read from whatever
 * form they were stored in and joined by spaces: a stored ["a","b"] is exported as "a b".
 */
const expiringTable = (rows: readonly ExpiringWarranty[], days: number): ExportTable => ({
  title: `ضمانات تنتهي خلال ${days} يوماً`,
  fileBaseName: 'warranty_expiring',
  columns: ['المنتج', 'الأرقام التسلسلية', 'الفاتورة', 'العميل', 'الهاتف', 'الضمان', 'ينتهي في'],
  rows: rows.map((row) => [
    row.product_name,
    parseSerials(row.serials_json).join(' '),
    row.invoice_number,
    row.customer_name ?? '',
    row.customer_phone ?? '',
    warrantyDuration(row.warranty_months),
    row.warranty_end ? formatDate(row.warranty_end) : '',
  ]),
})
