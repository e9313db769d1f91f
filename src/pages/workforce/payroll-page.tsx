/*
 * Shows the payroll of a month: totals, one row per person and the list of pay movements. One
 * filter from a shared store drives both the staff audit and the ledger query, and the period key
 * derived from it names the month for the heading and the dialogs. A row reports only which action
 * was chosen; the page joins that with the person and keeps it as the open dialog. Salary payments
 * go to one dialog and the other kinds to the ledger entry dialog, and closing either resets the
 * same state.
 */
import { useState } from 'react'
import { Link } from 'react-router'
import { useStore } from 'zustand'
import { useCanAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { dateRangeLabel } from '#src/core/date-presets.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { EnteredType } from '#src/domain/workforce/employee-ledger.ts'
import { useHrLedger } from '#src/domain/workforce/employee-ledger.ts'
import { hrFilterStore, hrPeriodKey, monthLabel } from '#src/domain/workforce/hr-period.ts'
import { type StaffAuditEmployee, useStaffAudit } from '#src/domain/workforce/staff-audit.ts'
import { Figures, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { LedgerEntryDialog } from './ledger-entry-dialog.tsx'
import { movementsTable, PayMovements } from './pay-movements.tsx'
import { PaySalaryDialog } from './pay-salary-dialog.tsx'
import { type PayAction, PayrollRow } from './payroll-row.tsx'

/**
 * A single value holds both the kind and the person, so two dialogs cannot be open at once and
 * none can be open without an employee.
 */
type OpenDialog = { kind: PayAction; employee: { id: string; displayName: string } } | null

/**
 * The fixed 'ar' locale keeps the order of names independent of the browser's language.
 */
const byName = (a: StaffAuditEmployee, b: StaffAuditEmployee) => a.name.localeCompare(b.name, 'ar')

/** What everybody is owed for a month, and what was paid, granted and taken off. */
export default function PayrollPage() {
  const money = useMoney()
  // The range lives in a store outside the page, so it outlasts the page and is shared with
  // whatever else reads that store.
  const { filter, setFilter } = useStore(hrFilterStore)
  const period = hrPeriodKey(filter)
  const audit = useStaffAudit(filter)
  const movements = useHrLedger(filter)
  // Decides only whether the link is shown; the audit query above runs either way.
  const canSeeAudit = useCanAccess('/employee-performance').allowed
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)
  // filter returns a new array, so sort does not reorder the query's cached data. The result stays
  // undefined until the audit has loaded, which also holds back the totals.
  const staff = audit.data?.employees.filter((employee) => employee.is_on_payroll).sort(byName)

  // Each dialog is mounted only while its kind is open, so reopening the salary dialog starts with
  // a fresh form and a new payment id. The check against 'pay' narrows the kind to what the ledger
  // dialog accepts, and satisfies makes the compiler confirm it.
  return (
    <Page>
      <PageHeader
        title="الرواتب والمستحقات"
        actions={
          <>
            <DateRangePicker dense value={filter} onChange={setFilter} />
            {canSeeAudit && (
              <Link to="/employee-performance" className="btn btn-outline btn-sm">
                <Icon name="leaderboard" size={16} />
                <span className="btn-label">تقرير وجرد الموظفين</span>
              </Link>
            )}
            <ExportButton
              disabled={!movements.data}
              payload={() => movements.data && movementsTable(movements.data, dateRangeLabel(filter), money)}
            />
          </>
        }
      />
      {staff && <PayFigures staff={staff} />}
      <SectionTitle>{`رواتب ${monthLabel(period)}`}</SectionTitle>
      <ListBody
        query={audit}
        rows={staff}
        rowKey={({ user_id }) => user_id}
        empty={{ icon: 'people', title: 'لم يعمل أحد في هذا الشهر' }}
        card={(employee) => (
          <PayrollRow
            employee={employee}
            onAction={(kind) =>
              setDialog({ kind, employee: { id: employee.user_id, displayName: employee.name } })
            }
          />
        )}
      />
      <PayMovements query={movements} />
      {dialog?.kind === 'pay' && (
        <PaySalaryDialog employee={dialog.employee} period={period} withMethod onClose={close} />
      )}
      {dialog && dialog.kind !== 'pay' && (
        <LedgerEntryDialog
          employee={dialog.employee}
          type={dialog.kind satisfies EnteredType}
          period={period}
          onClose={close}
        />
      )}
    </Page>
  )
}

/**
 * Limits sum to numeric fields of the employee record, so a name or an id cannot be added up by
 * mistake.
 */
type PayFigure = keyof Pick<
  StaffAuditEmployee,
  | 'base_salary'
  | 'commission_earned'
  | 'bonuses'
  | 'deductions'
  | 'advances'
  | 'paid_salary'
  | 'net_remaining'
>

function PayFigures({ staff }: { staff: readonly StaffAuditEmployee[] }) {
  const money = useMoney()
  // Starts from 0, so an empty staff list gives zero totals and not an error.
  const sum = (figure: PayFigure) => staff.reduce((total, employee) => total + employee[figure], 0)
  // Kept in a constant because it also decides whether the card appears. The other cards show even
  // at zero.
  const commission = sum('commission_earned')
  // Negative balances count against positive ones: 1500 for one person and -300 for another give
  // 1200. The card turns red only when this net sum is above zero.
  const remaining = sum('net_remaining')
  return (
    <Figures>
      {/* First, because narrow screens show only the beginning of the line. */}
      <StatCard
        icon="clock"
        tone={remaining > 0 ? 'danger' : 'success'}
        label="المتبقي"
        value={money.number(remaining)}
      />
      <StatCard icon="payments" label="الرواتب الأساسية" value={money.number(sum('base_salary'))} />
      {commission > 0 && (
        <StatCard
          icon="trending_up"
          tone="success"
          label="عمولات المبيعات"
          value={money.number(commission)}
        />
      )}
      <StatCard icon="plus" tone="success" label="مكافآت" value={money.number(sum('bonuses'))} />
      <StatCard icon="close" tone="danger" label="خصومات وعجز" value={money.number(sum('deductions'))} />
      <StatCard icon="wallet" tone="warning" label="سلف" value={money.number(sum('advances'))} />
      <StatCard
        icon="check"
        tone="success"
        label={withEnglish('المصروف', 'Paid')}
        value={money.number(sum('paid_salary'))}
      />
    </Figures>
  )
}
