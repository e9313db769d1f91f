/*
 * Renders one employee of the ranking as a list item: a full-width button with the name, badges
 * and share bar, a grid of key figures below it, and the details panel once opened. The row keeps
 * no open state of its own; it reports a press through `onToggle` and shows whatever `isOpen` the
 * parent passes back. The cards for the kind of business are built once per render, the first
 * going into the grid and the whole list to the details, so both rest on the same figures.
 */
import { useId } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { DateRange } from '#src/core/date-presets.ts'
import { TaxNote } from '#src/domain/reports/blocks.tsx'
import { minutesText } from '#src/domain/workforce/minutes-text.ts'
import type { StaffAudit, StaffAuditEmployee } from '#src/domain/workforce/staff-audit.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { FigureCell, RoleBadge } from './employee-pieces.tsx'
import { StaffAuditDetails } from './staff-audit-details.tsx'
import { employeeVerticalKpis } from './vertical-work.ts'

export interface StaffAuditRowProps {
  employee: StaffAuditEmployee
  /** Its place in the list, from 1. */
  rank: number
  /** Of the whole team's net sales, from 0 to 1. */
  share: number
  isOpen: boolean
  onToggle: () => void
  range: DateRange
  /**
   * The row itself reads just `vertical_group` and `business_type` from it, to pick the work
   * cards; the whole object goes on to the details.
   */
  audit: StaffAudit
  /**
   * Without it the remaining-salary cell is left out. The details get the same flag.
   */
  seesPay: boolean
}

/** One person in the ranking. Opened, it shows what all figures are made of. */
export function StaffAuditRow(props: StaffAuditRowProps) {
  // `share` is a fraction: 0.256 is written as 26 percent, while the bar is drawn 25.6% wide and
  // stops at 100%.
  const { employee, rank, share, isOpen, onToggle, range, audit, seesPay } = props
  const money = useMoney()
  // Ties the button to the details it opens. `aria-controls` is set only while open, because the
  // details are not rendered before that and the id would point at nothing.
  const id = useId()
  // Looks at the unsettled part alone. With a shortage of 50 of which 20 is unsettled, the badge
  // and the drawer figure turn red, and so does the border of a closed row; an open row has the
  // accent border instead. With 50 fully settled there is just a neutral badge.
  const owes = employee.shortage_unsettled_total > 0
  const work = employeeVerticalKpis(employee, audit.vertical_group, audit.business_type, (amount) =>
    money.format(amount),
  )
  // Undefined when the list is empty, which happens for a group without cards of its own and a
  // person with no stock work; the grid then leaves this cell out.
  const [first] = work
  return (
    <li className={classNames('card min-w-0', isOpen ? 'border-accent-ink' : owes && 'border-danger/50')}>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        onClick={onToggle}
        className="flex w-full flex-col gap-2 rounded-xl p-3 text-start hover:bg-surface-variant/50"
      >
        <span className="flex w-full flex-wrap items-center gap-x-2.5 gap-y-1.5">
          <RankMark rank={rank} isSelling={employee.net_sales > 0} />
          <span className="min-w-0">
            <span className="flex min-w-0 font-bold">
              <Name>{employee.name}</Name>
            </span>
            {employee.email && (
              <span translate="no" className="block truncate text-2xs text-hint">
                {employee.email}
              </span>
            )}
          </span>
          <RoleBadge role={employee.role ?? 'cashier'} />
          {employee.is_checked_in_now && <Badge tone="success">حاضر الآن</Badge>}
          {employee.open_shifts_count > 0 && <Badge tone="warning">وردية مفتوحة</Badge>}
          <span className="ms-auto flex flex-wrap items-center gap-1.5">
            <span className="text-2xs text-secondary">{`${Math.round(share * 100)}٪ من مبيعات الفريق`}</span>
            {owes ? (
              <Badge tone="danger">{`عجز غير مسوّى: ${money.format(employee.shortage_unsettled_total)}`}</Badge>
            ) : (
              employee.shortage_total > 0 && (
                <Badge>{`عجز مسوّى (${money.format(employee.shortage_total)}) ✓`}</Badge>
              )
            )}
            {employee.bankak_rejected_count > 0 && (
              <Badge tone="danger">{`تحويل مرفوض (${employee.bankak_rejected_count})`}</Badge>
            )}
            <Badge tone={employee.net_sales < 0 ? 'danger' : 'primary'}>
              {`صافي المبيعات: ${money.format(employee.net_sales)}`}
            </Badge>
            <Icon
              name="expand_more"
              className={classNames('text-secondary transition-transform', isOpen && 'rotate-180')}
            />
          </span>
        </span>
        <span aria-hidden className="h-1 w-full overflow-hidden rounded-full bg-surface-variant">
          <span
            className="block h-full rounded-full bg-accent"
            style={{ width: `${Math.min(100, share * 100)}%` }}
          />
        </span>
      </button>
      <dl className="grid grid-cols-2 gap-x-4 gap-y-2 px-3 pb-3 sm:grid-cols-3 lg:grid-cols-6">
        <FigureCell
          label={
            <>
              المبيعات <TaxNote in="withTax" />
            </>
          }
          count={`${employee.sales_count} فاتورة`}
          value={money.format(employee.sales_total)}
        />
        <FigureCell
          label={employee.commission_rate > 0 ? `العمولة (${employee.commission_rate}٪)` : 'العمولة'}
          tone={employee.commission_earned > 0 ? undefined : 'muted'}
          value={money.format(employee.commission_earned)}
        />
        <FigureCell
          label="عجز الصندوق"
          count={employee.shortage_shifts_count > 0 ? `${employee.shortage_shifts_count} وردية` : undefined}
          tone={owes ? 'danger' : undefined}
          value={money.format(employee.shortage_total)}
        />
        <FigureCell
          label="الحضور الفعلي"
          count={`${employee.attendance_days} يوم`}
          note={minutesText(employee.attendance_minutes)}
        />
        {first && <FigureCell label={first.label} count={first.value} note={first.sub} />}
        {seesPay && (
          <FigureCell
            label="المتبقي للراتب"
            tone={employee.net_remaining > 0 ? 'danger' : undefined}
            value={money.format(employee.net_remaining)}
          />
        )}
      </dl>
      {isOpen && <StaffAuditDetails {...{ id, employee, range, audit, seesPay, work }} />}
    </li>
  )
}

/**
 * Read by `rank - 1`, so the order is first, second, third.
 */
const medals = ['🥇', '🥈', '🥉']

/**
 * A medal needs both a place among the first three and net sales above zero. Rank 2 with sales
 * gets the silver one, rank 2 without sales shows the number 2, and rank 4 reads past the end of
 * `medals`, gets undefined and shows 4.
 */
const RankMark = ({ rank, isSelling }: { rank: number; isSelling: boolean }) => {
  const medal = isSelling && medals[rank - 1]
  return (
    <span
      className={classNames(
        'num flex size-8 shrink-0 items-center justify-center rounded-full font-bold',
        medal ? 'text-xl' : 'bg-surface-variant text-secondary text-sm',
      )}
    >
      {medal || rank}
    </span>
  )
}
