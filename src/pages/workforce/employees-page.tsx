/*
 * Lists the staff with search, role and date filters, sums up the whole staff in four figures, and
 * opens the dialogs that add, edit, show or pay somebody. Accounts and sales figures come from two
 * separate queries and are joined by user id while rendering. The filtered rows feed both the list
 * and the export, whereas the figures are taken from the unfiltered staff. One state value says
 * which dialog is open and for whom, so moving from the profile to editing or paying is a single
 * replacement. Turning an account on or off goes through an action with a confirmation, which
 * names the staff queries to refresh.
 */
import { useDeferredValue, useState } from 'react'
import { roleLabel, roleLabels } from '#src/access/roles.ts'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, dateRangeLabel, inDateRange } from '#src/core/date-presets.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { hrPeriodKey } from '#src/domain/workforce/hr-period.ts'
import {
  type StaffMember,
  type StaffSalesPerformance,
  staffApi,
  staffQueries,
  useStaff,
  useStaffSalesPerformance,
} from '#src/domain/workforce/staff.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { EmployeeFormDialog } from './employee-form-dialog.tsx'
import { EmployeeMark, RoleBadge } from './employee-pieces.tsx'
import { EmployeeProfileDialog } from './employee-profile-dialog.tsx'
import { PaySalaryDialog } from './pay-salary-dialog.tsx'
import { relativeTimeShort } from './relative-time.ts'
import { SupervisorPinCard } from './supervisor-pin-card.tsx'

/**
 * `all` is no role: the row filter tests for it by name and lets everybody through. The other
 * values are compared exactly with `role`, so a person whose role is not listed here is found
 * under `all` only.
 */
const staffRoleFilters = [
  { value: 'all', label: 'الكل' },
  { value: 'admin', label: roleLabels.admin },
  { value: 'manager', label: roleLabels.manager },
  { value: 'cashier', label: roleLabels.cashier },
  { value: 'warehouse', label: roleLabels.warehouse },
]

/**
 * One value for all dialogs, so two can't be open at once, and setting a new one closes the last.
 * In `form`, a null `user` means that somebody new is added. The `user` is the object from the row
 * as it was when clicked; a later refresh of the list does not replace it while the dialog stays
 * open.
 */
type OpenDialog =
  | { kind: 'form'; user: StaffMember | null }
  | { kind: 'profile'; user: StaffMember }
  | { kind: 'pay'; user: StaffMember }
  | null

/** Who works here: their accounts, what they may do, and what they earn. */
export default function EmployeesPage() {
  const api = useApi()
  const money = useMoney()
  const query = useStaff()
  // Only the data is taken, so this query neither holds back the list nor shows its own failure.
  // Until there is data, the month's total reads `…` and the cards leave out their sales lines.
  const sales = useStaffSalesPerformance().data
  // The date range filters by when an account was created, not by when something was sold. It
  // starts with all dates.
  const list = useListState({ role: 'all', date: allDatesRange })
  // The deferred text lets React draw the typed letter first and filter afterwards, so a long list
  // doesn't hold up the search field. For a moment the rows may still belong to the text before.
  const isFound = searched(useDeferredValue(list.search))
  // Null while no dialog is open. The dialogs are mounted on demand, so each opening after a close
  // begins with fresh local state.
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  const staff = query.data
  // A row has to pass search, role and date together. The result stays undefined until the staff
  // has loaded, which is different from an empty array: undefined disables the export, while an
  // empty array means that nothing matched.
  const rows = staff?.filter(
    ({ displayName, username, role, createdAt }) =>
      isFound(displayName, username) &&
      (list.filters.role === 'all' || role === list.filters.role) &&
      inDateRange(list.filters.date, createdAt),
  )
  // Taken from the whole staff, not from `rows`, so the figures don't move with the filters. With
  // 8 people of whom 6 are active, the cards read 6 and 8 - 6 = 2, and the salary total adds up
  // those 6 only. The month's sales, by contrast, add up every row of the sales query, whoever is
  // active.
  const active = staff?.filter(({ isActive }) => isActive) ?? []
  // Looked up again on each render, so an open profile gets refreshed sales figures even though
  // its `user` is the one that was clicked. Undefined for somebody without a row.
  const perfOf = (user: StaffMember) => sales?.find(({ user_id }) => user_id === user.id)

  // Shared by all cards; the row to change is passed to `run`. The wording follows the present
  // state: an active person is asked about as a disabling and marked as dangerous, an inactive one
  // as an enabling.
  const toggle = useAction({
    // Sends the wanted state and not a bare "switch": for a row with `isActive` true it asks for
    // false. Running it twice with the same row therefore asks for the same result instead of
    // undoing the first call.
    call: ({ id, isActive }: StaffMember) => staffApi.setActive(api, id, !isActive),
    // A shared account gets its own wording when it is disabled, saying that only this shop is
    // affected. Enabling it again uses the general question.
    confirm: ({ displayName, isActive, isSharedAccount }) => {
      const verb = isActive ? 'تعطيل' : 'تفعيل'
      return {
        title: `تأكيد ${verb}`,
        body:
          isActive && isSharedAccount
            ? `هل تريد تعطيل صلاحية الموظف "${displayName}" في متجرك؟ (لن يتأثر حسابه في المتاجر الأخرى).`
            : `هل تريد ${verb} الموظف "${displayName}"؟`,
        confirmLabel: verb,
        danger: isActive,
      }
    },
    failure: 'تعذّر تعديل حالة الموظف',
    refresh: staffQueries,
  })

  return (
    <Page>
      <PageHeader
        title="إدارة المستخدمين"
        actions={
          <>
            <ExportButton
              disabled={!rows}
              payload={() => ({
                title: 'الموظفون',
                fileBaseName: 'employees',
                subtitle: dateRangeLabel(list.filters.date),
                columns: ['الاسم', 'اسم المستخدم', 'الدور', 'الحالة'],
                rows: (rows ?? []).map(({ displayName, username, role, isActive }) => [
                  displayName,
                  username,
                  roleLabel(role),
                  isActive ? 'نشط' : 'معطل',
                ]),
              })}
            />
            <Button
              size="sm"
              variant="primary"
              icon="plus"
              onClick={() => setDialog({ kind: 'form', user: null })}
            >
              إضافة موظف
            </Button>
          </>
        }
      />
      {staff && (
        <Figures>
          <StatCard icon="people" tone="success" label="نشط" value={active.length} />
          <StatCard icon="close" tone="danger" label="معطل" value={staff.length - active.length} />
          <StatCard
            icon="payments"
            label="الرواتب الشهرية"
            value={money.format(active.reduce((sum, { salary }) => sum + salary, 0))}
          />
          <StatCard
            icon="chart"
            label="مبيعات الشهر (الكل)"
            value={sales ? money.format(sales.reduce((sum, row) => sum + row.month_total, 0)) : '…'}
          />
        </Figures>
      )}
      <SupervisorPinCard />
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث بالاسم أو المستخدم..."
          aria-label="بحث"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <FilterChips
          label="الدور"
          options={staffRoleFilters}
          value={list.filters.role}
          onChange={(role) => list.setFilter('role', role)}
        />
        <DateRangePicker dense value={list.filters.date} onChange={(date) => list.setFilter('date', date)} />
      </FilterBar>
      <ListBody
        query={query}
        rows={rows}
        rowKey={({ id }) => id}
        cardsClassName="xl:grid-cols-2"
        onRowClick={(user) => setDialog({ kind: 'profile', user })}
        empty={{
          icon: 'people',
          title: list.search || list.filters.role !== 'all' ? 'لا توجد نتائج' : 'لا يوجد موظفون',
        }}
        card={(user) => (
          <EmployeeCard
            user={user}
            perf={perfOf(user)}
            onEdit={() => setDialog({ kind: 'form', user })}
            onPaySalary={() => setDialog({ kind: 'pay', user })}
            onToggle={() => void toggle.run(user)}
          />
        )}
      />
      {dialog?.kind === 'form' && <EmployeeFormDialog existing={dialog.user} onClose={close} />}
      {dialog?.kind === 'pay' && (
        <PaySalaryDialog employee={dialog.user} period={hrPeriodKey(allDatesRange)} onClose={close} />
      )}
      {dialog?.kind === 'profile' && (
        <EmployeeProfileDialog
          user={dialog.user}
          perf={perfOf(dialog.user)}
          onClose={close}
          onEdit={() => setDialog({ kind: 'form', user: dialog.user })}
          onPaySalary={() => setDialog({ kind: 'pay', user: dialog.user })}
        />
      )}
    </Page>
  )
}

/**
 * The card only reports clicks; dialogs and the action stay with the page. `onToggle` serves both
 * the disable and the enable button, of which one is drawn according to `isActive`.
 */
interface EmployeeCardProps {
  user: StaffMember
  /**
   * Without it, or with a `month_count` of 0, the whole line of sales is left out. With 3 invoices
   * this month and none today the line does show, and today reads 0.
   */
  perf: StaffSalesPerformance | undefined
  onEdit: () => void
  onToggle: () => void
  onPaySalary: () => void
}

function EmployeeCard({ user, perf, onEdit, onToggle, onPaySalary }: EmployeeCardProps) {
  const money = useMoney()
  const { displayName, username, role, salary, isActive, isSharedAccount } = user
  // Only the text is faded for an inactive person. The buttons stand outside the faded part, since
  // they go on working and one of them enables the account again.
  return (
    <div className="flex items-center gap-3">
      <EmployeeMark role={role} />
      <div className={classNames('min-w-0 flex-1', !isActive && 'opacity-70')}>
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <Name className="font-bold">{displayName}</Name>
          <RoleBadge role={role} />
          {isSharedAccount && <Badge tone="primary">مرتبط بمنشأة أخرى</Badge>}
          {!isActive && <Badge tone="danger">معطل</Badge>}
        </p>
        <p className="flex flex-wrap items-center gap-x-3 text-secondary text-xs">
          <span className="num truncate">{username}</span>
          {salary > 0 && (
            <span className="flex items-center gap-1">
              <Icon name="payments" size={13} />
              {money.format(salary)}
            </span>
          )}
        </p>
        {perf && perf.month_count > 0 && (
          <p className="flex flex-wrap gap-x-3 text-secondary text-xs">
            <span>{`اليوم: ${perf.today_count} فاتورة • ${money.format(perf.today_total)}`}</span>
            <span>{`الشهر: ${perf.month_count} فاتورة • ${money.format(perf.month_total)}`}</span>
            {perf.last_sale_at && <span>آخر بيع: {relativeTimeShort(perf.last_sale_at)}</span>}
          </p>
        )}
      </div>
      <span className="flex shrink-0">
        <IconButton icon="payments" title="صرف راتب" tone="primary" onClick={onPaySalary} />
        <IconButton icon="edit" title="تعديل" onClick={onEdit} />
        {isActive ? (
          <IconButton icon="close" title="تعطيل" tone="danger" onClick={onToggle} />
        ) : (
          <IconButton icon="check" title="تفعيل" tone="success" onClick={onToggle} />
        )}
      </span>
    </div>
  )
}
