/*
 * Lists open items of customers or suppliers, with filters, a total and an export, and opens the
 * payment dialog for the row that is pressed. Both sides are read on opening, and the side filter
 * picks which result feeds the page. Dates and lateness are filtered here in the browser, and the
 * table, the heading and the export share those narrowed rows. The pressed item is held in state,
 * and the dialog is there as long as that state is set.
 */
import { useMemo, useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel, inDateRange } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import {
  type OpenItem,
  openItemAgeDays,
  openItemOverdueDays,
  residualOf,
  useOpenItems,
} from '#src/domain/accounting/payments.ts'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { toast } from '#src/ui/toast.tsx'
import { PartyPaymentDialog } from './party-payment-dialog.tsx'

/**
 * `Side` is derived from these values, so a new entry widens the type. The page compares with
 * 'receivable' alone, however, and would treat any further side as payable.
 */
const sides = [
  { value: 'receivable', label: 'مستحق من العملاء' },
  { value: 'payable', label: 'مستحق للموردين' },
] as const
type Side = (typeof sides)[number]['value']

/** Older than this, a debt is seldom paid without being asked for. */
const longOpenDays = 90

/** What customers owe and what suppliers get, item by item, with the payment of one at a press. */
export default function PaymentsPage() {
  // Without this permission the rows get no click handler, so the list can be read but no payment
  // started from it.
  const mayPay = useHasPermission('payments')
  const money = useMoney()
  // Hooks must run in the same order on every render, so both sides are asked for here and the
  // choice between them is made afterwards.
  const receivable = useOpenItems(defaultAccountCodes.receivables)
  const payable = useOpenItems(defaultAccountCodes.payables)
  const list = useListState<{ side: Side; date: DateRange; overdue: boolean }>({
    side: 'receivable',
    date: allDatesRange,
    overdue: false,
  })
  const { side, date, overdue } = list.filters
  // Holds the item as it was when pressed; a later refresh of the list does not change it. Null
  // means that no dialog is open.
  const [paying, setPaying] = useState<OpenItem | null>(null)
  const query = side === 'receivable' ? receivable : payable
  // Stays undefined until data has arrived, which is different from an empty list: the heading is
  // hidden in the first case and shows zero items in the second. The export button is disabled in
  // both. An item counts as overdue from the first day late.
  const items = useMemo(
    () =>
      query.data?.filter(
        (item) => inDateRange(date, item.entry_date) && (!overdue || openItemOverdueDays(item) > 0),
      ),
    [query.data, date, overdue],
  )
  // Counts and sums what the filters let through, so it changes with them.
  const heading = `عدد البنود: ${items?.length ?? 0} · إجمالي المتبقّي: ${money.format(residualOf(items ?? []))}`

  // The payment dialog posts for a party, so an item without one is answered with a message and
  // never reaches it.
  function pay(item: OpenItem): void {
    if (item.party_id) setPaying(item)
    else toast.error('هذا البند غير مرتبط بطرف — لا يمكن تسجيل دفعة عليه')
  }

  // The dialog's account follows the side shown. Its party items are taken from the whole result,
  // not from the filtered rows: if the dates hide three of a supplier's four items, the dialog
  // still sums all four.
  return (
    <Page>
      <PageHeader
        title="تسوية المدفوعات"
        actions={
          <ExportButton
            disabled={!items?.length}
            payload={() => items && openItemsExport(items, { side, date, overdue }, money)}
          />
        }
      />
      <FilterBar>
        <SegmentedControl
          label="نوع المستحقات"
          value={side}
          onChange={(next) => list.setFilter('side', next)}
          options={sides}
        />
        <DateRangePicker dense value={date} onChange={(next) => list.setFilter('date', next)} />
        <CheckRow label="المتأخرة فقط" checked={overdue} onChange={(on) => list.setFilter('overdue', on)} />
        {items && <span className="ms-auto font-semibold text-secondary text-sm">{heading}</span>}
      </FilterBar>
      <ListBody
        query={query}
        rows={items}
        rowKey={itemKey}
        onRowClick={mayPay ? pay : undefined}
        columns={itemColumns(money)}
        card={(item) => (
          <RowCard
            title={<Party item={item} />}
            notes={
              <>
                <span className="num">{item.entry_number}</span>
                <Age item={item} inWords />
                <Due item={item} />
              </>
            }
            end={<Residual item={item} money={money} />}
          />
        )}
        empty={{ icon: 'check_circle', title: 'لا توجد بنود مفتوحة' }}
      />
      {paying && (
        <PartyPaymentDialog
          item={paying}
          accountCode={side === 'receivable' ? defaultAccountCodes.receivables : defaultAccountCodes.payables}
          ofParty={(query.data ?? []).filter((item) => item.party_id === paying.party_id)}
          onClose={() => setPaying(null)}
        />
      )}
    </Page>
  )
}

/** One entry may hold what several owe, as the opening one. */
const itemKey = ({ entry_id, party_id }: OpenItem) => `${entry_id} ${party_id}`

/**
 * Falls back from the name to the id, and to a fixed text when there is no party at all. The
 * screen and the export both use it, so they name a party alike.
 */
const partyText = ({ party_id, party_name }: OpenItem): string =>
  party_id ? (party_name ?? party_id) : 'غير مرتبط بطرف'

/**
 * Built by a function because the figure cells need the formatter of the current currency.
 */
const itemColumns = (money: MoneyFormatter): DataTableColumn<OpenItem>[] => [
  { key: 'party', header: 'الطرف', cell: (item) => <Party item={item} /> },
  { key: 'number', header: 'رقم القيد', ltr: true, cell: (item) => item.entry_number },
  {
    key: 'what',
    header: 'البيان',
    minWidth: '10rem',
    cell: (item) => <Name written>{item.description}</Name>,
  },
  { key: 'date', header: 'التاريخ', ltr: true, cell: (item) => formatDate(item.entry_date) },
  { key: 'age', header: 'العمر', cell: (item) => <Age item={item} /> },
  { key: 'due', header: 'الاستحقاق', cell: (item) => <Due item={item} /> },
  {
    key: 'amount',
    header: 'الأصل',
    align: 'figure',
    cell: (item) => <span className="num text-secondary">{money.format(item.amount)}</span>,
  },
  {
    key: 'residual',
    header: 'المتبقي',
    align: 'figure',
    cell: (item) => <b className="num">{money.format(item.residual)}</b>,
  },
]

type ItemProps = { item: OpenItem }

/**
 * The words for both cases come from `partyText`; the branch only chooses the look, so that a
 * missing party does not read like a name.
 */
const Party = ({ item }: ItemProps) =>
  item.party_id ? (
    <Name className="font-semibold">{partyText(item)}</Name>
  ) : (
    <span className="text-secondary">{partyText(item)}</span>
  )

/** `inWords` where no heading says what the days are. */
function Age({ item, inWords = false }: ItemProps & { inWords?: boolean }) {
  // The limit itself is not yet long: 90 days stay plain and 91 turn red. This goes by age alone,
  // whether or not the item has a due date.
  const days = openItemAgeDays(item)
  return (
    <span className={days > longOpenDays ? 'text-danger' : undefined}>
      {inWords ? `عمر ${days} يوم` : `${days} يوم`}
    </span>
  )
}

function Due({ item }: ItemProps) {
  const late = openItemOverdueDays(item)
  // An item without a due date leaves the place blank. With one, the badge joins it only when the
  // item is late by at least a day.
  if (!item.due_date) return null
  return (
    <span className="inline-flex items-center gap-1.5">
      <span className="num">{formatDate(item.due_date)}</span>
      {late > 0 && <ToneBadge tone="danger">{`متأخر ${late} يوم`}</ToneBadge>}
    </span>
  )
}

/**
 * The original amount appears beneath only when it differs from what is left: 200 open of 500
 * shows both, while an untouched 500 shows one figure.
 */
const Residual = ({ item, money }: ItemProps & { money: MoneyFormatter }) => (
  <span className="flex flex-col items-end">
    <b className="num">{money.format(item.residual)}</b>
    {item.amount !== item.residual && (
      <span className="text-hint text-xs">
        {withEnglish(`من ${money.format(item.amount)}`, `of ${money.format(item.amount)}`)}
      </span>
    )}
  </span>
)

/**
 * Columns, row cells and footer cells are matched by position, eight of each, so a new column
 * needs a place in all three. The total of the original amounts is rounded after adding, since
 * binary fractions drift: 0.1 + 0.2 gives 0.30000000000000004. Amounts go out as formatted text,
 * and days late as a bare number with the unit in the heading.
 */
const openItemsExport = (
  items: readonly OpenItem[],
  { side, date, overdue }: { side: Side; date: DateRange; overdue: boolean },
  money: MoneyFormatter,
): ExportTable => ({
  title: side === 'receivable' ? 'مستحق من العملاء' : 'مستحق للموردين',
  fileBaseName: side === 'receivable' ? 'open_items_customers' : 'open_items_suppliers',
  subtitle: `الفترة: ${dateRangeLabel(date)}${overdue ? ' — المتأخرة فقط' : ''}`,
  columns: ['رقم القيد', 'الطرف', 'البيان', 'التاريخ', 'الاستحقاق', 'التأخر (يوم)', 'الأصل', 'المتبقي'],
  rows: items.map((item) => [
    item.entry_number,
    partyText(item),
    item.description,
    formatDate(item.entry_date),
    formatDate(item.due_date),
    String(openItemOverdueDays(item)),
    money.format(item.amount),
    money.format(item.residual),
  ]),
  footerTotals: [
    'الإجمالي',
    '',
    '',
    '',
    '',
    '',
    money.format(round4(items.reduce((sum, { amount }) => sum + amount, 0))),
    money.format(residualOf(items)),
  ],
})
