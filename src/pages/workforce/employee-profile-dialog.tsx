/*
 * Shows one employee in a modal: role and account state, sales figures, permissions, and lists of
 * recent sales, salary payments and activity. The upper part is drawn at once from the `user` and
 * `perf` that the caller already holds, while the three lists wait for a profile query of their
 * own inside `QueryBody`. Each list is first mapped to the same plain row shape and then drawn by
 * one shared component. Nothing is changed here: editing and paying are handed back to the caller
 * through callbacks.
 */
import type { ReactNode } from 'react'
import { permissionKeys, permissionLabels } from '#src/access/permissions.ts'
import { hasPermission, roleLabel } from '#src/access/roles.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { shownActivityAction } from '#src/domain/activity/activity-actions.ts'
import { activityDetails } from '#src/domain/activity/activity-details.ts'
import { monthLabel } from '#src/domain/workforce/hr-period.ts'
import {
  type StaffMember,
  type StaffSalesPerformance,
  useEmployeeProfile,
} from '#src/domain/workforce/staff.ts'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { InOrder, Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { EmployeeMark, RoleBadge } from './employee-pieces.tsx'
import { relativeTimeShort } from './relative-time.ts'

/**
 * The caller owns which dialog is open. This one has no open state of its own and is shown for as
 * long as it is mounted.
 */
export interface EmployeeProfileDialogProps {
  user: StaffMember
  /**
   * Missing when the person has no row in the sales figures, or while those are still loading.
   * Both cases read as 0 invoices and a total of zero, so a zero here is no proof that nothing was
   * sold.
   */
  perf: StaffSalesPerformance | undefined
  onClose: () => void
  /**
   * This and `onPaySalary` are gathered into `turnTo` and called without `onClose`. The caller has
   * to put the other dialog in this one's place; if it only opened a second one, both would stand
   * on the screen.
   */
  onEdit: () => void
  onPaySalary: () => void
}

/** What one person may do here, sold, was paid and did last. */
export function EmployeeProfileDialog({ user, perf, onClose, ...turnTo }: EmployeeProfileDialogProps) {
  const money = useMoney()
  // Loaded by id when the dialog is mounted. A slow or failed answer touches the three lists only;
  // badges, figures and permissions don't depend on it.
  const query = useEmployeeProfile(user.id)
  // Decides between the two forms of the permissions section: one sentence for an admin, a badge
  // for each held key for everybody else.
  const isAdmin = user.role === 'admin'
  // Filtering the full list of keys, instead of reading the user's own, gives the badges the same
  // order for everybody and leaves the decision to `hasPermission`. An admin gets an empty list
  // because the sentence replaces the badges. Somebody else who holds nothing sees the section's
  // title with no badge below it.
  const held = isAdmin ? [] : permissionKeys.filter((key) => hasPermission(user, key))
  return (
    <Modal
      open
      size="lg"
      onClose={onClose}
      title={
        <span className="flex min-w-0 items-center gap-3">
          <EmployeeMark role={user.role} />
          <span className="min-w-0">
            <span className="flex min-w-0">
              <Name>{user.displayName}</Name>
            </span>
            <span className="block truncate font-normal text-secondary text-xs">
              <span className="num">{user.username}</span> • <span>{roleLabel(user.role)}</span>
            </span>
          </span>
        </span>
      }
      footer={
        <>
          <Button icon="edit" onClick={turnTo.onEdit}>
            تعديل
          </Button>
          <Button variant="primary" icon="payments" onClick={turnTo.onPaySalary}>
            صرف راتب
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-5">
        <p className="flex flex-wrap gap-1.5">
          <RoleBadge role={user.role} />
          {user.isActive ? <Badge tone="success">نشط</Badge> : <Badge tone="danger">معطل</Badge>}
          {user.phone && (
            <Badge>
              <span className="num">{user.phone}</span>
            </Badge>
          )}
          {user.salary > 0 && <Badge tone="primary">الراتب: {money.format(user.salary)}</Badge>}
        </p>

        <Section icon="chart" title="الأداء">
          <div className="grid gap-2 sm:grid-cols-3">
            <InfoBox
              label="اليوم"
              line1={`${perf?.today_count ?? 0} فاتورة`}
              line2={money.format(perf?.today_total ?? 0)}
            />
            <InfoBox
              label="هذا الشهر"
              line1={`${perf?.month_count ?? 0} فاتورة`}
              line2={money.format(perf?.month_total ?? 0)}
            />
            <InfoBox label="آخر بيع" line1={relativeTimeShort(perf?.last_sale_at)} />
          </div>
        </Section>

        <Section icon="shield" title="الصلاحيات">
          {isAdmin ? (
            <p className="text-sm">مدير النظام — جميع الصلاحيات</p>
          ) : (
            <p className="flex flex-wrap gap-1.5">
              {held.map((key) => (
                <Badge key={key}>{permissionLabels[key]}</Badge>
              ))}
            </p>
          )}
        </Section>

        <QueryBody query={query}>
          {({ recent_sales: sales, salary_log: salaries, activity }) => (
            <>
              <Section icon="receipt" title="آخر المبيعات">
                <Lines
                  none="لا توجد مبيعات"
                  rows={sales.map((sale) => ({
                    what: <span className="num">{sale.invoice_number}</span>,
                    amount: money.format(sale.total),
                    at: sale.created_at,
                  }))}
                />
              </Section>
              <Section icon="payments" title="سجل صرف الرواتب">
                <Lines
                  none="لم يُصرف راتب بعد"
                  rows={salaries.map((salary) => ({
                    what: salary.period && monthLabel(salary.period),
                    amount: money.format(salary.amount),
                    at: salary.created_at,
                  }))}
                />
              </Section>
              <Section icon="history" title="أحدث النشاط">
                <Lines
                  none="لا يوجد نشاط مسجّل"
                  rows={activity.map(({ action, details, created_at }) => ({
                    what: (
                      <>
                        <b className="font-semibold">{shownActivityAction(action ?? '')}</b>{' '}
                        <span translate="no" className="text-secondary">
                          <InOrder>{activityDetails({ action: action ?? '', details })}</InOrder>
                        </span>
                      </>
                    ),
                    at: created_at,
                  }))}
                />
              </Section>
            </>
          )}
        </QueryBody>
      </div>
    </Modal>
  )
}

/**
 * Frame of title and icon around each part of the dialog. The lists keep theirs inside the query
 * body, so those titles appear together with their data.
 */
const Section = ({ icon, title, children }: { icon: IconName; title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-2">
    <h3 className="flex items-center gap-2 font-bold text-sm">
      <Icon name={icon} size={16} className="text-primary" />
      {title}
    </h3>
    {children}
  </section>
)

/**
 * `line2` is left out when it is falsy, as for the last sale, which has one line only. A total of
 * zero still shows, because it arrives as formatted text and not as the number 0.
 */
const InfoBox = ({ label, line1, line2 }: { label: string; line1: ReactNode; line2?: ReactNode }) => (
  <div className="rounded-lg border border-border px-3 py-2">
    <p className="text-secondary text-xs">{label}</p>
    <p className="font-bold text-sm">{line1}</p>
    {line2 && (
      <p className="font-bold text-primary-ink text-sm">
        <span className="num">{line2}</span>
      </p>
    )}
  </div>
)

/**
 * The common shape of sales, salary payments and activity. Rows are drawn in the order in which
 * they arrive, with no sorting here, so the order is up to the query.
 */
interface Line {
  /**
   * May be empty, as for a salary without a period. Its cell still takes up the free width, which
   * keeps amount and time at the end of the row.
   */
  what: ReactNode
  /**
   * Formatted money. Activity rows have none, and their amount cell is then not drawn at all.
   */
  amount?: string
  /**
   * May be null or undefined; it is passed to `formatDateTime` as it is.
   */
  at: string | null | undefined
}

/** A few things that happened, the newest first. */
const Lines = ({ rows, none }: { rows: readonly Line[]; none: string }) =>
  rows.length === 0 ? (
    <p className="text-hint text-xs">{none}</p>
  ) : (
    <ul className="divide-y divide-border text-sm">
      {rows.map(({ what, amount, at }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are drawn anew as a whole
        <li key={index} className="flex items-baseline gap-3 py-1.5">
          <span className="line-clamp-2 min-w-0 flex-1">{what}</span>
          {amount && <span className="num shrink-0 font-semibold">{amount}</span>}
          <span className="num shrink-0 text-secondary text-xs">{formatDateTime(at)}</span>
        </li>
      ))}
    </ul>
  )
