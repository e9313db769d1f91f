/*
 * Draws the register of shifts: cards with sums, a bar of filters, and a list that has a table
 * form and a card form. The page owns the data and the filter state; a change made here goes
 * through `list` to the page, which hands back the shifts that remain. Rows and buttons report
 * through `onShow` and `onClose`, and the dialogs are opened by the page. The small components at
 * the end are shared by the table and the cards, so both read alike.
 */
import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { DateRange } from '#src/core/date-presets.ts'
import { formatDate, formatDateTime, formatTime } from '#src/core/dates.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import {
  isShiftOpen,
  type Shift,
  shiftDifferenceClass,
  shiftDuration,
  shiftTotals,
} from '#src/domain/shifts/shift.ts'
import type { useShiftsOf } from '#src/domain/shifts/use-shifts.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Figures, FilterBar, StatCard } from '#src/ui/card.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { DotLine } from '#src/ui/dot-line.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody, type ListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { Ltr } from './figure-lines.tsx'
import { shiftStatuses } from './shift-statuses.ts'

export type ShiftFilters = { status: 'all' | 'open' | 'closed'; range: DateRange }

/**
 * The query props take their types from the return value of `useShiftsOf`, so a change to that
 * hook shows up here in the type check.
 */
export type ShiftRegistersProps = Pick<ReturnType<typeof useShiftsOf>, 'newest' | 'older' | 'isComplete'> & {
  /** What the filters leave; absent while nothing has been loaded. */
  shifts: readonly Shift[] | undefined
  /**
   * Holds the search text and the filters. Its setters are the way this component influences which
   * `shifts` it is given next.
   */
  list: ListState<ShiftFilters>
  onShow: (shift: Shift) => void
  onClose: (shift: Shift) => void
}

/**
 * Rounds to whole numbers, with grouping and digits of the en-US locale whatever the language of
 * the page: 1234.6 becomes "1,235". It serves the cards at the top and, for some currencies, the
 * difference badge.
 */
const whole = new Intl.NumberFormat('en-US', { maximumFractionDigits: 0 })

/** The drawers: their sums, the filters and the list. */
export function ShiftRegisters(props: ShiftRegistersProps) {
  const { newest, older, shifts, isComplete, list, onShow, onClose } = props
  const { withTax } = useTaxWords()
  const money = useMoney()
  // Stays undefined until shifts have been loaded, and the cards stay away with it. An empty array
  // is truthy, so a filter that leaves nothing still goes through `shiftTotals`.
  const totals = shifts && shiftTotals(shifts)
  // Sums of a part would be taken for those of the period.
  const sum = (amount: number) => (isComplete ? whole.format(amount) : '…')

  // An open shift can be closed and any other can be looked at. The table shows either button; the
  // card shows just the one for closing, since `onRowClick` already leads to `onShow`.
  const action = (shift: Shift): ReactNode =>
    isShiftOpen(shift) ? (
      <Button size="sm" onClick={() => onClose(shift)}>
        إغلاق
      </Button>
    ) : (
      <IconButton icon="visibility" title="تفاصيل" onClick={() => onShow(shift)} />
    )

  // Makes the cell function for a money column: `amount('total_sales')` returns a function that
  // takes a shift and prints its `total_sales`. The union of keys restricts it to these numeric
  // fields, so a misspelt name fails the type check.
  const amount = (key: 'opening_balance' | 'total_sales' | 'total_refunds') => (shift: Shift) => (
    <span className="num">{money.number(shift[key])}</span>
  )

  // Built anew on each render, because the cells close over the current `money` and the handlers
  // from the props. Refunds and the period are marked to give way on a small screen.
  const columns: DataTableColumn<Shift>[] = [
    { key: 'user', header: 'المستخدم', cell: (shift) => <ShiftUser shift={shift} /> },
    { key: 'opening', header: 'الافتتاحي', align: 'figure', cell: amount('opening_balance') },
    { key: 'sales', header: 'المبيعات', align: 'figure', cell: amount('total_sales') },
    {
      key: 'refunds',
      header: 'المرتجعات',
      align: 'figure',
      hideOnMobile: true,
      cell: amount('total_refunds'),
    },
    { key: 'status', header: 'الحالة', cell: (shift) => <ShiftBadges shift={shift} /> },
    { key: 'period', header: 'الفترة', hideOnMobile: true, cell: (shift) => <ShiftPeriod shift={shift} /> },
    {
      key: 'actions',
      align: 'end',
      width: 88,
      // The negative margin takes back one pixel above and below, so that the button adds less to
      // the height of the row.
      cell: (shift) => <div className="-my-px flex justify-end">{action(shift)}</div>,
    },
  ]

  // The queries reach `ListBody` in an order that matters. With `older` present and no shifts to
  // show, `older` comes first; once there are rows, `newest` does. Without `older`, the list
  // depends on `newest` alone.
  return (
    <>
      {totals && (
        <Figures>
          <StatCard icon="clock" tone="success" label="ورديات مفتوحة" value={sum(totals.openCount)} />
          <StatCard icon="payments" label="إجمالي المبيعات" value={sum(totals.sales)} sub={withTax} />
          <StatCard
            icon="undo"
            tone="danger"
            label="إجمالي المرتجعات"
            value={sum(totals.refunds)}
            sub={withTax}
          />
          <StatCard icon="expense" tone="warning" label="إجمالي المصروفات" value={sum(totals.expenses)} />
        </Figures>
      )}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="بحث باسم المستخدم..."
          aria-label="بحث باسم المستخدم"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <FilterChips
          label="الحالة"
          options={shiftStatuses.filters()}
          value={list.filters.status}
          onChange={(status) => list.setFilter('status', status)}
        />
        <DateRangePicker
          dense
          value={list.filters.range}
          onChange={(range) => list.setFilter('range', range)}
        />
      </FilterBar>
      <ListBody
        // With nothing to show yet, it is the older ones that the list waits for.
        query={older ? (shifts?.length ? [newest, older] : [older, newest]) : newest}
        rows={shifts}
        rowKey={(shift) => shift.id}
        columns={columns}
        onRowClick={onShow}
        empty={{ icon: 'clock', title: 'لا توجد ورديات' }}
        card={(shift) => (
          <div className="flex items-center gap-3">
            <div className="min-w-0 flex-1">
              <div className="mb-1 flex items-center gap-2">
                <ShiftUser shift={shift} />
                <ShiftBadges shift={shift} />
              </div>
              <ShiftPeriod wraps shift={shift} />
            </div>
            <span className="text-end">
              <b className="num block">{money.number(shift.total_sales)}</b>
              <span className="text-2xs text-secondary">
                الافتتاحي <span className="num">{money.number(shift.opening_balance)}</span>
              </span>
            </span>
            {isShiftOpen(shift) && action(shift)}
          </div>
        )}
      />
    </>
  )
}

/**
 * A shift without a user name shows a dash, as it does in the export.
 */
const ShiftUser = ({ shift }: { shift: Shift }) => (
  <Name className="font-semibold">{shift.user_name ?? '-'}</Name>
)

/**
 * Puts up to three badges side by side: the status, a mark for a shift that is no longer open and
 * has no closing balance, and the shortage or surplus.
 */
function ShiftBadges({ shift }: { shift: Shift }) {
  // A shift that is still open, or that has no difference, is judged as 0, so null does not reach
  // `shiftDifferenceClass`.
  const difference = isShiftOpen(shift) ? 0 : (shift.difference ?? 0)
  const money = useMoney()
  // How large a difference must be to matter is decided in `shiftDifferenceClass` with the
  // currency. Testing for `difference !== 0` here instead could disagree with the detail dialog,
  // which asks the same function.
  const verdict = shiftDifferenceClass(difference, money.currency)
  // Of a currency whose small change is less than one, a whole number would often be none.
  const figure = money.currency.smallChange < 1 ? money.number : whole.format
  // The word in the badge gives the direction, so the sign is dropped: a difference of -5 that is
  // judged a shortage reads as the word for shortage and 5.
  return (
    <span className="inline-flex gap-1">
      <Badge {...shiftStatuses.badge(shift.status)} />
      {!isShiftOpen(shift) && shift.closing_balance === null && <Badge tone="warning">دون عدّ</Badge>}
      {verdict !== 'balanced' && (
        <Badge tone={verdict === 'shortage' ? 'danger' : 'success'}>
          {verdict === 'shortage' ? 'عجز' : 'فائض'} <Ltr>{figure(Math.abs(difference))}</Ltr>
        </Badge>
      )}
    </span>
  )
}

/** When it was opened, and when it was closed or how long it has been open. */
function ShiftPeriod({ shift, wraps = false }: { shift: Shift; wraps?: boolean }) {
  const { opened_at: opened, closed_at: closed } = shift
  // Compares the written dates, that is, the calendar days as the reader sees them. Opened at
  // 09:00 and closed at 17:00 on one day, the shift shows the closing time alone; closed at 01:00
  // the next day, it shows the full date again. While there is no closing time the result is not
  // used.
  const isOneDay = formatDate(opened) === formatDate(closed)
  // No timer runs here, so the duration of an open shift moves on when the component renders
  // again.
  return closed ? (
    <span className="whitespace-nowrap text-secondary text-xs">
      <Ltr>{`${formatDateTime(opened)} – ${isOneDay ? formatTime(closed) : formatDateTime(closed)}`}</Ltr>
    </span>
  ) : (
    <DotLine wraps={wraps}>
      <Ltr>{formatDateTime(opened)}</Ltr>
      {shiftDuration(opened)}
    </DotLine>
  )
}
