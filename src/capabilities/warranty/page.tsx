/*
 * Looks up sold devices by serial number and prints a warranty certificate for each serial found.
 * A submitted form or a changed period starts the lookup, whose answer is stored together with the
 * text that was searched. The list shown is that answer narrowed to the current period, and the
 * export uses the same narrowed list. Each result works out its own warranty state and decides
 * whether its serials can be printed.
 */
import { useState } from 'react'
import {
  allDatesRange,
  type DateRange,
  dateFilterBounds,
  dateRangeLabel,
  inDateRange,
} from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { usePrintedStore } from '#src/ui/printed-store.ts'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { EmptyState, LoadingBlock } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { toneMark, toneTint } from '#src/ui/tones.ts'
import { useAction } from '#src/ui/use-action.ts'
import { warrantyCertificateHtml } from './certificate.ts'
import { useWarrantySettings } from './use-warranty.ts'
import {
  type WarrantyLookupRow,
  warrantyDuration,
  warrantyService,
  warrantyState,
  warrantyStateLabels,
} from './warranties.ts'

/** Says of a device, by its serial number, when it was sold and whether its warranty still runs. */
export default function WarrantyLookupPage() {
  const api = useApi()
  const [text, setText] = useState('')
  const [range, setRange] = useState(allDatesRange)
  // Null means that nothing has been looked up or the last lookup failed, which shows the
  // invitation to search. An empty `rows` means a lookup without a match and has its own text. The
  // searched text is kept here because the field may be edited afterwards, and the highlighting
  // must still fit the results.
  const [found, setFound] = useState<{ rows: WarrantyLookupRow[]; text: string } | null>(null)
  const search = useAction({
    call: ({ serial, period }: { serial: string; period: DateRange }) =>
      warrantyService.lookup(api, serial, dateFilterBounds(period)),
    onDone: (rows, { serial }) => setFound({ rows, text: serial }),
    onError(failure) {
      // Drops the earlier result, so that a device from a previous search does not stand there as
      // the answer to the one that failed.
      setFound(null)
      toast.error(failure)
    },
  })
  // Takes the period as an argument because a `setRange` made just before is not visible in
  // `range` until the next render. A serial of nothing but spaces sends no request.
  const lookUp = (period: DateRange) => {
    const serial = text.trim()
    if (serial) void search.run({ serial, period })
  }
  // The server already filters by period, but `range` changes at once while `found` still holds
  // the answer for the old one. Filtering again keeps rows outside the chosen period out of the
  // list and the export. Without a result this is undefined, which disables the export.
  const rows = found?.rows.filter((row) => inDateRange(range, row.created_at))
  // Loading is tested first, so during a new search the old list is replaced by the loading block
  // and not shown beside it.
  return (
    <Page>
      <PageHeader title="الضمانات" />
      <form
        className="flex flex-wrap items-end gap-2"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          lookUp(range)
        }}
      >
        <TextField
          ltr
          autoFocus
          data-takes-scans
          autoComplete="off"
          className="min-w-60 flex-1 sm:max-w-xl"
          label="الرقم التسلسلي"
          placeholder="امسح أو اكتب الرقم التسلسلي (IMEI/SN)..."
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <Button type="submit" variant="primary" icon="search" loading={search.busy}>
          بحث
        </Button>
        <DateRangePicker
          dense
          value={range}
          onChange={(period) => {
            setRange(period)
            // Before the first answer a change of period only sets the filter. Afterwards it must
            // ask the server again: widening the period needs rows that the earlier, narrower
            // answer did not contain.
            if (found) lookUp(period)
          }}
        />
        <ExportButton size="md" disabled={!rows} payload={() => rows && lookupTable(rows, range)} />
      </form>
      {search.busy ? (
        <LoadingBlock />
      ) : !rows || !found ? (
        <Card>
          <EmptyState
            icon="verified_user"
            title="ابحث برقم الجهاز التسلسلي لعرض حالة الضمان"
            hint="وطباعة شهادة الضمان للعميل"
          />
        </Card>
      ) : rows.length === 0 ? (
        <Card>
          <EmptyState icon="search" title="لا نتائج — تأكد من الرقم التسلسلي" />
        </Card>
      ) : (
        <ul className="flex flex-col gap-3">
          {rows.map((row) => (
            <li key={`${row.invoice_number} ${row.serials.join(' ')}`}>
              <SoldDevice row={row} text={found.text} />
            </li>
          ))}
        </ul>
      )}
    </Page>
  )
}

/**
 * Has to hold a tone for each state that `warrantyState` can return.
 */
const toneOf = { active: 'success', expired: 'danger', none: 'neutral' } as const

/**
 * One sale with all its serials. The colour and badge follow the state of the warranty, while the
 * print buttons follow its length.
 */
function SoldDevice({ row, text }: { row: WarrantyLookupRow; text: string }) {
  const store = usePrintedStore()
  const { certificateText: note } = useWarrantySettings()
  const state = warrantyState(row)
  const tone = toneOf[state]
  // Tests the length of the warranty and not whether it still runs, so an expired one of 12 months
  // can still be printed. With 0 months the serials are shown as disabled buttons.
  const isCovered = row.warranty_months > 0
  // A test built once from the searched text and applied to each serial, to mark those that match
  // among several sold on one line.
  const isSearched = searched(text)
  // Nobody awaits the printing, so a failure has to be caught here to reach the user as a message.
  const print = (serial: string) =>
    void printDocumentHtml(warrantyCertificateHtml(row, serial, { store, note })).catch(toast.error)
  // Without an end date the last entry is the empty value itself, null or empty text, and not a
  // fact. The filter removes it, so a device without a warranty shows three facts and no empty
  // end.
  const facts = [
    { label: 'فاتورة:', value: row.invoice_number },
    { label: 'الشراء:', value: formatDate(row.created_at) },
    { label: 'الضمان:', value: warrantyDuration(row.warranty_months) },
    row.warranty_end && { label: 'ينتهي:', value: formatDate(row.warranty_end) },
  ].filter((fact) => fact !== null && fact !== '')
  return (
    <Card className="flex gap-3 p-4">
      <span
        className={classNames(
          'flex size-10 shrink-0 items-center justify-center rounded-lg',
          toneTint[tone],
          toneMark[tone],
        )}
      >
        <Icon name="verified_user" size={22} />
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <div className="flex min-w-0 items-center gap-2">
          <Name className="min-w-0 font-bold">{row.product_name}</Name>
          <Badge tone={tone}>{warrantyStateLabels[state]}</Badge>
        </div>
        <dl className="flex flex-wrap gap-x-5 gap-y-1 text-sm">
          {facts.map(({ label, value }) => (
            <div key={label} className="flex gap-1.5">
              <dt className="text-secondary">{label}</dt>
              <dd className="font-semibold">
                <span>{value}</span>
              </dd>
            </div>
          ))}
          {row.customer_name && (
            <div className="flex min-w-0 gap-1.5">
              <dt className="shrink-0 text-secondary">العميل:</dt>
              <dd className="flex min-w-0 gap-2 font-semibold">
                <Name className="min-w-0">{row.customer_name}</Name>
                {row.customer_phone && <span className="num">{row.customer_phone}</span>}
              </dd>
            </div>
          )}
        </dl>
        <div className="flex flex-wrap gap-2">
          {row.serials.map((serial) => (
            <Button
              key={serial}
              size="sm"
              icon={isCovered ? 'print' : 'numbers'}
              disabled={!isCovered}
              title={isCovered ? 'طباعة شهادة ضمان' : undefined}
              className={classNames(isSearched(serial) && 'border-accent-ink! bg-accent-light!')}
              onClick={() => print(serial)}
            >
              <span className="num" translate="no">
                {serial}
              </span>
            </Button>
          ))}
        </div>
        {isCovered && row.serials.length > 0 && (
          <p className="text-hint text-xs">اضغط على الرقم التسلسلي لطباعة شهادة الضمان</p>
        )}
      </div>
    </Card>
  )
}

/**
 * Receives the rows already narrowed to the period that the subtitle names. The cells follow the
 * order of `columns`, and the state is worded by the same labels as the badge on screen.
 */
const lookupTable = (rows: readonly WarrantyLookupRow[], range: DateRange): ExportTable => ({
  title: 'الضمانات',
  fileBaseName: 'warranty',
  subtitle: dateRangeLabel(range),
  columns: ['المنتج', 'رقم الفاتورة', 'تاريخ البيع', 'انتهاء الضمان', 'الحالة'],
  rows: rows.map((row) => [
    row.product_name,
    row.invoice_number,
    formatDate(row.created_at),
    formatDate(row.warranty_end),
    warrantyStateLabels[warrantyState(row)],
  ]),
})
