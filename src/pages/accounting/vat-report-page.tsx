/*
 * Shows the VAT return for a chosen period as a table, a printable paper and a closing summary.
 * The range drives useVatReport, and the rows that come back are read by position: the first three
 * match the label list, and the last one is taken as the net. ReturnLines counts the documents per
 * line and opens VatDocuments beneath a line on demand. The page itself holds the range, the set
 * of open lines and the id of the journal entry in the dialog, so these outlive a change of rows.
 */
import { type ReactNode, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import { dateRangeLabel, dateRangeParams, dateRangePreset } from '#src/core/date-presets.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { JournalEntryDialog } from '#src/domain/accounting/journal-entry-dialog.tsx'
import { signedMoneyText } from '#src/domain/accounting/statement-lines.tsx'
import { StatementPage } from '#src/domain/accounting/statement-page.tsx'
import type { ReportPeriod, VatReport } from '#src/domain/accounting/statements.ts'
import { useVatDetail, useVatReport } from '#src/domain/accounting/use-statements.ts'
import { Card } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { VatDocuments, type VatList } from './vat-documents.tsx'

/** What the lines of the return are called, and which documents stand behind them. */
const vatReturnLineLabels: readonly { label: string; list: VatList }[] = [
  { label: 'المبيعات الخاضعة للضريبة الأساسية', list: 'sales' },
  { label: 'تعديلات المبيعات (مرتجعات وإلغاءات)', list: 'adjustments' },
  { label: 'المشتريات الخاضعة — ضريبة المدخلات', list: 'purchases' },
]

/** What the store owes the tax authority for a period, with every document that it follows from. */
export default function VatReportPage() {
  const money = useMoney()
  const { isSaudi } = useCountry()
  // Given as a function, so the preset is worked out when the page mounts and not again on each
  // render.
  const [range, setRange] = useState(() => dateRangePreset('month'))
  const { p_from: from, p_to: to } = dateRangeParams(range)
  const query = useVatReport({ from, to })
  /** The lines whose documents are shown: they stay open for the next period. */
  const [expanded, setExpanded] = useState<ReadonlySet<VatList>>(new Set())
  // Null means that no dialog is open. The id is kept here, since the click comes from deep inside
  // the table while the dialog is rendered beside the whole statement.
  const [openEntryId, setOpenEntryId] = useState<string | null>(null)

  // One wording for the net, used by the table, the paper and the summary, so the three agree.
  const netLabel = isSaudi ? 'صافي الضريبة المستحقة للهيئة' : 'صافي الضريبة المستحقة'
  // The caption follows from the position of a row, not from its own label. Places 0 to 2 take the
  // fixed labels, place 3 equals the length of that list and gets the net label, and a later place
  // would keep the label it came with. A change in the order of the rows, or a new entry in the
  // label list, therefore shifts the captions.
  const captionOf = (place: number, { label }: VatReport['rows'][number]) =>
    vatReturnLineLabels[place]?.label ?? (place === vatReturnLineLabels.length ? netLabel : label)

  // Set.delete tells whether the value was there, so one call closes an open line and also reveals
  // a closed one that must be added. The work is done on a copy because React compares state by
  // identity: changing the old set and setting it again would not cause a render.
  function toggle(list: VatList): void {
    const next = new Set(expanded)
    if (!next.delete(list)) next.add(list)
    setExpanded(next)
  }

  return (
    <>
      <StatementPage
        title="تقرير ضريبة القيمة المضافة"
        query={query}
        range={range}
        onRange={setRange}
        empty={({ rows }) => rows.length === 0 && 'لا توجد حركات ضريبية في الفترة'}
        paper={({ rows }) => {
          // Each row becomes three texts in the order of the columns named below, with the same
          // captions as on screen.
          const cells = rows.map((row, place) => [
            captionOf(place, row),
            signedMoneyText(row.base, money),
            signedMoneyText(row.tax, money),
          ])
          // The last row is the net and goes to the footer. With four rows, slice(0, -1) leaves
          // three for the body and at(-1) gives the fourth, so the net is not printed twice. With
          // no rows the footer is undefined.
          return {
            title: 'تقرير ضريبة القيمة المضافة',
            fileBaseName: 'vat_report',
            subtitle: `الفترة: ${dateRangeLabel(range)}`,
            columns: ['البند', 'الوعاء', 'الضريبة'],
            rows: cells.slice(0, -1),
            footerTotals: cells.at(-1),
          }
        }}
      >
        {({ rows }) => (
          <>
            <p className="px-1 text-secondary text-sm">
              الفترة الضريبية: <span>{dateRangeLabel(range)}</span>
            </p>
            <Card className="max-w-5xl overflow-hidden">
              <table className="w-full border-collapse text-sm">
                <thead>
                  <tr>
                    <th scope="col" className="th">
                      البند
                    </th>
                    <th scope="col" className="th text-right">
                      الوعاء
                    </th>
                    <th scope="col" className="th text-right">
                      الضريبة
                    </th>
                  </tr>
                </thead>
                <ReturnLines
                  rows={rows}
                  captionOf={captionOf}
                  period={{ from, to }}
                  expanded={expanded}
                  onToggle={toggle}
                  onEntry={setOpenEntryId}
                />
              </table>
            </Card>
            <ReturnSummary net={rows.at(-1)} label={netLabel} money={money} />
          </>
        )}
      </StatementPage>
      {openEntryId && <JournalEntryDialog entryId={openEntryId} onClose={() => setOpenEntryId(null)} />}
    </>
  )
}

/**
 * The caller supplies the captions and the open set, so this part keeps no state of its own.
 */
interface ReturnLinesProps {
  rows: VatReport['rows']
  captionOf: (place: number, row: VatReport['rows'][number]) => string
  period: ReportPeriod
  expanded: ReadonlySet<VatList>
  onToggle: (list: VatList) => void
  onEntry: (id: string) => void
}

/** The documents are counted once the return has arrived; while nobody could count them, no line offers its own. */
function ReturnLines({ rows, captionOf, period, expanded, onToggle, onEntry }: ReturnLinesProps) {
  const money = useMoney()
  // Only the counts are read here, hence a limit of 1 and no list name. The documents themselves
  // are fetched by VatDocuments once a line is opened.
  const counts = useVatDetail({ ...period, limit: 1 }).data?.counts
  return rows.map((row, place) => {
    // The net is known by being last, whatever the number of rows.
    const isNet = place === rows.length - 1
    // The net has no documents of its own, and a place beyond the label list gives undefined.
    // Neither of them gets a details button.
    const list = isNet ? undefined : vatReturnLineLabels[place]?.list
    const count = list ? (counts?.[list] ?? 0) : 0
    // An open line whose count falls to 0 in another period is shown closed, but its name stays in
    // the set. It opens again by itself when a period with documents is chosen.
    const isOpen = list !== undefined && count > 0 && expanded.has(list)
    const caption = captionOf(place, row)
    return (
      <tbody key={caption} className={classNames('border-border border-t', isNet && 'bg-info-light')}>
        <tr className="align-top">
          <th scope="row" className="px-3 py-2.5 text-start font-medium">
            <span className={classNames('block', isNet && 'font-bold')}>{caption}</span>
            {row.label !== caption && (
              <span className="block font-normal text-secondary text-xs">{row.label}</span>
            )}
            {list && count > 0 && (
              <button
                type="button"
                aria-expanded={isOpen}
                onClick={() => onToggle(list)}
                className="touch-target mt-1 inline-flex items-center gap-1 font-semibold text-accent-ink text-xs hover:underline print:hidden"
              >
                <Icon name={isOpen ? 'expand_less' : 'expand_more'} size={14} />
                <span>{`التفاصيل (${count.toLocaleString('en')} مستند)`}</span>
              </button>
            )}
          </th>
          <Figure amount={row.base} money={money} className={isNet ? 'font-bold' : ''} />
          <Figure amount={row.tax} money={money} isNet={isNet} className="font-bold" />
        </tr>
        {isOpen && (
          <tr>
            <td colSpan={3} className="bg-surface-variant/50 p-2">
              {/* Its own width is none, so that the documents never push the columns of the return apart. */}
              <div className="w-0 min-w-full">
                <VatDocuments
                  key={`${period.from}–${period.to}`}
                  list={list}
                  title={caption}
                  count={count}
                  period={period}
                  onEntry={onEntry}
                />
              </div>
            </td>
          </tr>
        )}
      </tbody>
    )
  })
}

/**
 * Leaving out isNet gives the colouring by sign. Only the tax of the net line sets it; the base of
 * that line does not.
 */
interface FigureProps {
  amount: number
  money: MoneyFormatter
  isNet?: boolean
  className?: string
}

/**
 * The sign is tested after rounding, so that a tiny negative amount which rounds to zero is not
 * shown in the danger colour. The net figure keeps one colour whatever its sign, as the summary
 * below the table says which way it goes.
 */
const Figure = ({ amount, money, isNet = false, className }: FigureProps) => (
  <td className="px-3 py-2.5 text-right">
    <span
      className={classNames(
        'num',
        isNet ? 'text-primary-ink' : money.round(amount) < 0 && 'text-danger',
        className,
      )}
    >
      {signedMoneyText(amount, money)}
    </span>
  </td>
)

/**
 * The net is undefined when the return has no rows, as at(-1) gives for an empty array.
 */
interface ReturnSummaryProps {
  net: VatReport['rows'][number] | undefined
  label: string
  money: MoneyFormatter
}

/** Says in words who owes whom. */
function ReturnSummary({ net, label, money }: ReturnSummaryProps): ReactNode {
  // Without a net row there is nothing to sum up, so no card is drawn.
  if (!net) return null
  // Rounded before the test, as in Figure, so a net that rounds to zero reads as due and not as a
  // refund. The words carry the direction and the amount is shown without its sign: a net tax of
  // -150 reads as a refund of 150.
  const isRefund = money.round(net.tax) < 0
  return (
    <Card className="flex max-w-5xl break-inside-avoid flex-col gap-1 p-4">
      <h2 className="font-bold text-base text-primary-ink">ملخص الإقرار</h2>
      <p className={classNames('font-extrabold text-lg', isRefund ? 'text-danger' : 'text-primary-ink')}>
        {isRefund ? 'رصيد ضريبي مسترد لصالح المنشأة' : label}:{' '}
        <span className="num">{money.format(Math.abs(net.tax))}</span>
      </p>
      <p className="text-secondary text-sm">
        صافي الوعاء الخاضع: <span className="num">{signedMoneyText(net.base, money)}</span>
      </p>
    </Card>
  )
}
