/*
 * Shows the staff audit for a period: summary figures, filter chips, a search and one expandable
 * row per employee, plus an export of the rows listed. The period sits in a shared store, the
 * filter in the address, and the search text and the open row in the page itself. One audit query
 * feeds it all, and the list is narrowed from its result in the browser. Whether the viewer may
 * open payroll is worked out once and handed down, and it decides which cards, chips and export
 * columns with pay figures appear.
 */
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { useStore } from 'zustand'
import { roleLabel } from '#src/access/roles.ts'
import { useCanAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { hrFilterStore, monthLabel } from '#src/domain/workforce/hr-period.ts'
import {
  type StaffAudit,
  type StaffAuditEmployee,
  setAutoDeductShortage,
  shortageQueries,
  useStaffAudit,
} from '#src/domain/workforce/staff-audit.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { FigurePair } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { StaffAuditRow } from './staff-audit-row.tsx'
import { employeeVerticalTitle } from './vertical-work.ts'

/**
 * These names are also the values of the address's filter parameter, so renaming one breaks links
 * that carry it.
 */
type AuditFilter = 'all' | 'shortage' | 'unpaid' | 'present'

/**
 * The single definition of each filter, shared by the list, the chip counts and the count of those
 * present, so that these agree. Its keys also decide which filter names from the address are
 * accepted.
 */
const passes: Readonly<Record<AuditFilter, (employee: StaffAuditEmployee) => boolean>> = {
  all: () => true,
  // Looks at the whole shortage, not just the unsettled part, so somebody whose shortage of 50 is
  // fully settled is still listed.
  shortage: ({ shortage_total }) => shortage_total > 0,
  // A remainder of exactly 0.01 counts as nothing left to pay; 0.02 is listed.
  unpaid: ({ net_remaining }) => net_remaining > 0.01,
  present: ({ is_checked_in_now }) => is_checked_in_now,
}

/**
 * An employee without a role is labelled as a cashier. Search and export both use this label, so
 * what is searched is the same text that is exported.
 */
const roleOf = ({ role }: StaffAuditEmployee) => roleLabel(role ?? 'cashier')

/** Everybody's sales, drawers, attendance, work and pay in one place, best sellers first. */
export default function EmployeePerformancePage() {
  const money = useMoney()
  // Payroll access stands for the right to see pay throughout this page.
  const seesPay = useCanAccess('/payroll').allowed
  const { filter: range, setFilter: setRange } = useStore(hrFilterStore)
  const [filter, setFilter] = useAuditFilter(seesPay)
  const [search, setSearch] = useState('')
  // Holds one user id, so opening a row closes the one open before.
  const [open, setOpen] = useState<string | null>(null)
  const query = useStaffAudit(range)
  const audit = query.data
  const isFound = searched(search)
  // Undefined until the audit has arrived, which is why later uses are guarded. Filtering keeps
  // the audit's order, and the rank shown is the place in this narrowed list: somebody third
  // overall is ranked 1 when the filter leaves nobody ahead of them.
  const listed = audit?.employees.filter(
    (employee) => passes[filter](employee) && isFound(employee.name, employee.email, roleOf(employee)),
  )

  return (
    <Page>
      <PageHeader
        title="تقرير وجرد الموظفين الشامل"
        subtitle={audit && employeeVerticalTitle(audit.vertical_group)}
        actions={
          <>
            <DateRangePicker
              dense
              value={range}
              onChange={(next) => {
                setRange(next)
                // Rows are keyed by user id, so without this the same person's row would stay open
                // across the change of period.
                setOpen(null)
              }}
            />
            <RefreshButton query={query} />
            <ExportButton
              disabled={!audit}
              payload={() => audit && listed && auditTable(audit, listed, range, seesPay, money)}
            />
          </>
        }
      />
      <QueryBody query={query}>
        {(found) => (
          <>
            {seesPay && <AutoDeductCard isOn={found.auto_deduct_shortage} />}
            <AuditFigures audit={found} seesPay={seesPay} />
            <FilterBar>
              <SearchInput
                value={search}
                onChange={setSearch}
                placeholder="بحث باسم الموظف أو الدور..."
                aria-label="بحث باسم الموظف أو الدور"
                className="min-w-44 flex-1 md:max-w-72"
              />
              <AuditChips audit={found} seesPay={seesPay} value={filter} onChange={setFilter} />
            </FilterBar>
            {listed?.length === 0 ? (
              <EmptyState icon="users" title="لا يوجد موظفون مطابقون للفلتر الحالي" />
            ) : (
              <ol className="flex flex-col gap-2">
                {listed?.map((employee, index) => (
                  <StaffAuditRow
                    key={employee.user_id}
                    employee={employee}
                    rank={index + 1}
                    share={shareOf(employee, found)}
                    isOpen={open === employee.user_id}
                    onToggle={() => setOpen(open === employee.user_id ? null : employee.user_id)}
                    range={range}
                    audit={found}
                    seesPay={seesPay}
                  />
                ))}
              </ol>
            )}
          </>
        )}
      </QueryBody>
    </Page>
  )
}

/** It stands in the address, so that a notice can lead to those who owe something. */
function useAuditFilter(seesPay: boolean): [AuditFilter, (filter: AuditFilter) => void] {
  // The address is the only store for the filter; there is no copy in state that could drift from
  // it.
  const [params, setParams] = useSearchParams()
  const asked = params.get('filter') ?? ''
  // Object.hasOwn accepts the table's own keys only, so a parameter such as "toString" is not
  // mistaken for a filter. A viewer without payroll access who follows a link to 'unpaid' gets
  // 'all', as that chip is not offered to them either.
  const isOffered = Object.hasOwn(passes, asked) && (seesPay || asked !== 'unpaid')
  const filter = isOffered ? (asked as AuditFilter) : 'all'
  const choose = (next: AuditFilter) =>
    setParams(
      (before) => {
        // Works on a copy, so other parameters in the address survive and the previous object is
        // not altered.
        const changed = new URLSearchParams(before)
        // 'all' is the default and is written as no parameter at all. The entry in the browser's
        // history is replaced, so going back leaves the page instead of stepping through earlier
        // filters.
        if (next === 'all') changed.delete('filter')
        else changed.set('filter', next)
        return changed
      },
      { replace: true },
    )
  return [filter, choose]
}

/**
 * A fraction, not a percentage: 250 out of 1000 gives 0.25. Negative sales from refunds count as
 * 0, and a total of 0 or less gives 0 for everybody, which avoids a division by zero. There is no
 * upper cap: 1200 against a total of 1000, possible when a colleague is below zero, gives 1.2.
 */
const shareOf = ({ net_sales }: StaffAuditEmployee, { totals }: StaffAudit): number =>
  totals.net_sales > 0 ? Math.max(0, net_sales) / totals.net_sales : 0

/**
 * Keeps no state of its own. The switch shows what the audit reports, so it turns only when fresh
 * audit data brings a new value, not at the moment of the click.
 */
function AutoDeductCard({ isOn }: { isOn: boolean }) {
  const api = useApi()
  // The success text follows the value that was asked for, not the current isOn, which may already
  // have changed by the time the text is chosen.
  const change = useAction({
    call: (next: boolean) => setAutoDeductShortage(api, next),
    success: (_done, next) =>
      next
        ? 'تم تفعيل التحميل التلقائي لعجز الصندوق على راتب الموظف عند إغلاق الوردية'
        : 'تم إيقاف التحميل التلقائي — ستتم مراجعة واعتماد العجز يدوياً',
    failure: 'تعذّر تحديث الإعداد',
    refresh: shortageQueries,
  })
  return (
    <section className="card flex flex-wrap items-center gap-x-4 gap-y-2 px-4 py-2.5">
      <Icon name="shield" className={isOn ? 'text-success' : 'text-hint'} />
      <div className="min-w-0 flex-1 basis-72">
        <h2 className="font-bold text-sm">خصم عجز الصندوق تلقائياً من راتب الموظف عند إغلاق الوردية</h2>
        <p className="text-secondary text-xs">
          {isOn
            ? 'مفعّل: أي عجز نقدي عند إغلاق الوردية يُقيَّد فوراً كخصم في دفتر الموظف مع إشعار فوري للإدارة.'
            : 'يدوي: يظهر عجز الوردية هنا مع تنبيه للإدارة، ويمكنك تحميله على الموظف بضغطة واحدة بعد المراجعة.'}
        </p>
      </div>
      <Button
        size="sm"
        variant={isOn ? 'primary' : 'outline'}
        aria-pressed={isOn}
        loading={change.busy}
        onClick={() => void change.run(!isOn)}
      >
        {isOn ? 'مفعّل تلقائياً ✓' : 'تفعيل الخصم التلقائي'}
      </Button>
    </section>
  )
}

/**
 * The figures describe the whole audit and do not follow the chips or the search. There are five
 * cards either way: without payroll access the last one shows the drawer surplus instead of the
 * pay still owed.
 */
function AuditFigures({ audit, seesPay }: { audit: StaffAudit; seesPay: boolean }) {
  const money = useMoney()
  const { beforeTax } = useTaxWords()
  const { totals, employees, period } = audit
  // Drives the shortage card in three cases: with 80 of 200 unsettled it is red and names the 80;
  // with 200 fully settled it is muted and says so; with no shortage it says there is none.
  const unsettled = totals.shortage_unsettled_total
  // Uses the same test as the 'present' chip, so the two numbers match.
  const present = employees.filter(passes.present).length
  return (
    <section
      aria-label="الأرقام"
      className="grid grid-cols-2 gap-2.5 md:grid-cols-3 lg:grid-cols-5 max-md:[&>:last-child:nth-child(odd)]:col-span-2"
    >
      <StatCard
        icon="trending_up"
        label="صافي مبيعات الفريق"
        value={money.format(totals.net_sales)}
        sub={
          <>
            {beforeTax && <span className="block">{beforeTax}</span>}
            {`${totals.sales_count} فاتورة • مرتجع ${money.format(totals.refund_total)}`}
          </>
        }
      />
      <StatCard
        icon="payments"
        tone={totals.commission_total > 0 ? 'success' : 'muted'}
        label={`العمولات المحتسبة — ${monthLabel(period)}`}
        value={money.format(totals.commission_total)}
        sub="مربوطة آلياً بصافي المبيعات"
      />
      <StatCard
        icon="warning"
        tone={unsettled > 0 ? 'danger' : 'muted'}
        label="عجز الصندوق بالورديات"
        value={money.format(totals.shortage_total)}
        sub={
          unsettled > 0 ? (
            <span className="text-danger">
              {`غير مسوّى: ${money.format(unsettled)} (${totals.shortage_shifts_count} وردية)`}
            </span>
          ) : totals.shortage_total > 0 ? (
            `مسوّى بالكامل (${totals.shortage_shifts_count} وردية)`
          ) : (
            'لا يوجد عجز مسجّل ✓'
          )
        }
      />
      <StatCard
        icon="clock"
        tone="muted"
        label="ساعات الدوام الفعلية"
        value={<FigurePair>{`${formatQtyCompact(totals.attendance_hours)} س`}</FigurePair>}
        sub={`${present} حاضر الآن`}
      />
      {seesPay ? (
        <StatCard
          icon="wallet"
          tone={totals.net_remaining_total > 0 ? 'danger' : 'success'}
          label={`صافي الرواتب المتبقية — ${monthLabel(period)}`}
          value={money.format(totals.net_remaining_total)}
          sub={`صُرف ${money.format(totals.paid_salary_total)} من ${money.format(totals.net_due_total)}`}
        />
      ) : (
        <StatCard
          icon="wallet"
          tone="muted"
          label="فائض الصندوق"
          value={money.format(totals.surplus_total)}
          sub="إجمالي الفروقات الموجبة"
        />
      )}
    </section>
  )
}

interface AuditChipsProps {
  audit: StaffAudit
  seesPay: boolean
  value: AuditFilter
  onChange: (filter: AuditFilter) => void
}

/**
 * The chip for unpaid salaries is left out without payroll access, in step with useAuditFilter,
 * which refuses that filter for the same viewers.
 */
function AuditChips({ audit, seesPay, value, onChange }: AuditChipsProps) {
  // Counts over all employees of the audit, ignoring the search, so a chip may say 5 while a
  // search leaves 2 rows.
  const count = (filter: AuditFilter) => audit.employees.filter(passes[filter]).length
  // The red goes away once the shortage filter is chosen. It depends on unsettled amounts, while
  // the chip's number also counts settled ones, so "(3)" without red means that those shortages
  // are settled or the filter is already on.
  const isAlarming = value !== 'shortage' && audit.totals.shortage_unsettled_total > 0
  return (
    <FilterChips
      label="تصفية الموظفين"
      value={value}
      onChange={onChange}
      options={[
        { value: 'all', label: `الكل (${count('all')})` },
        {
          value: 'shortage',
          label: (
            <span className={classNames(isAlarming && 'text-danger')}>
              {`عليهم عجز صندوق (${count('shortage')})`}
            </span>
          ),
        },
        ...(seesPay ? [{ value: 'unpaid' as const, label: `بانتظار صرف راتب (${count('unpaid')})` }] : []),
        { value: 'present', label: `حاضرون الآن (${count('present')})` },
      ]}
    />
  )
}

/**
 * Columns, rows and footer must keep the same order and length, since the cells are matched by
 * position alone: nine cells, or fifteen when the six pay columns are added. A new column
 * therefore needs a change in all three places, under the same seesPay condition if it concerns
 * pay. Rows follow the filter and search, while the footer takes the audit's own totals. The shift
 * column has no total, and its empty footer cell holds the place.
 */
function auditTable(
  { totals }: StaffAudit,
  employees: readonly StaffAuditEmployee[],
  range: DateRange,
  seesPay: boolean,
  money: MoneyFormatter,
): ExportTable {
  // Amounts leave here as formatted text, not as numbers, in the order they are passed in.
  const amounts = (values: readonly number[]) => values.map((value) => money.format(value))
  return {
    title: 'تقرير وجرد الموظفين الشامل',
    fileBaseName: 'staff_comprehensive_audit',
    subtitle: `الفترة: ${dateRangeLabel(range)}`,
    columns: [
      ...['الموظف', 'الدور', 'الفواتير', 'صافي المبيعات', 'العمولة', 'الورديات', 'عجز الصندوق'],
      ...['عجز غير مسوّى', 'ساعات الدوام'],
      ...(seesPay ? ['الأساسي', 'المكافآت', 'الخصومات', 'السلف', 'المصروف', 'المتبقي للصرف'] : []),
    ],
    rows: employees.map((employee) => [
      employee.name,
      roleOf(employee),
      String(employee.sales_count),
      ...amounts([employee.net_sales, employee.commission_earned]),
      String(employee.shift_count),
      ...amounts([employee.shortage_total, employee.shortage_unsettled_total]),
      `${employee.attendance_hours} س (${employee.attendance_days} يوم)`,
      ...(seesPay
        ? amounts([
            employee.base_salary,
            employee.bonuses,
            employee.deductions,
            employee.advances,
            employee.paid_salary,
            employee.net_remaining,
          ])
        : []),
    ]),
    footerTotals: [
      'الإجمالي',
      `${totals.staff_count} موظف`,
      String(totals.sales_count),
      ...amounts([totals.net_sales, totals.commission_total]),
      '',
      ...amounts([totals.shortage_total, totals.shortage_unsettled_total]),
      `${formatQtyCompact(totals.attendance_hours)} س`,
      ...(seesPay
        ? amounts([
            totals.base_salary_total,
            totals.bonuses_total,
            totals.deductions_total,
            totals.advances_total,
            totals.paid_salary_total,
            totals.net_remaining_total,
          ])
        : []),
    ],
  }
}
