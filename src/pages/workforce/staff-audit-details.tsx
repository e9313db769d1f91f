/*
 * Breaks one employee's audit figures down into drawers, trade-specific work, sales and net pay.
 * Nearly everything is read from the employee record handed in; only the best sellers and peak
 * hours are fetched here, for the given range. The seesPay flag travels down to the single shift
 * lines, where it decides who can charge a shortage, and it also governs the net pay section.
 * Charging a shift is the one action that writes data, and it refreshes the shortage queries
 * afterwards.
 */
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import type { DateRange } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { monthLabel } from '#src/domain/workforce/hr-period.ts'
import {
  chargeShortage,
  isShortage,
  type ShortageShift,
  type StaffAudit,
  type StaffAuditEmployee,
  shortageQueries,
  useEmployeeDetails,
} from '#src/domain/workforce/staff-audit.ts'
import { Button } from '#src/ui/button.tsx'
import { KpiCard } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { employeeVerticalTitle, type VerticalKpiCard } from './vertical-work.ts'

interface StaffAuditDetailsProps {
  /**
   * Set on the outer element, so it must be unique on the page.
   */
  id: string
  employee: StaffAuditEmployee
  /**
   * Used only for the fetched best sellers and peak hours. The other figures were already totalled
   * in the employee record, so both should cover the same days.
   */
  range: DateRange
  /**
   * Supplies what is common to the whole store: the vertical group for a title, the country for
   * the sales section and the period for the pay section.
   */
  audit: StaffAudit
  /**
   * Without it the net pay section is left out, and an uncharged shortage shows a waiting badge in
   * place of the charge button.
   */
  seesPay: boolean
  /**
   * Cards prepared by the caller. An empty list removes the section together with its title.
   */
  work: readonly VerticalKpiCard[]
}

/** What the figures of one person are made of. */
export function StaffAuditDetails({ id, employee, range, audit, seesPay, work }: StaffAuditDetailsProps) {
  // The cards of the work section call their small print sub, while KpiCard expects hint, so that
  // field is taken out and passed under the other name. The key is taken out as well, because
  // React does not accept it as part of a spread.
  return (
    <div id={id} className="flex flex-col gap-5 border-border border-t p-3">
      <Drawers employee={employee} seesPay={seesPay} />
      {work.length > 0 && (
        <section>
          <SectionTitle>{employeeVerticalTitle(audit.vertical_group)}</SectionTitle>
          <Tiles>
            {work.map(({ key, sub, ...card }) => (
              <KpiCard key={key} {...card} hint={sub} />
            ))}
          </Tiles>
        </section>
      )}
      <Sales employee={employee} range={range} country={audit.country} />
      {seesPay && <NetPay employee={employee} period={audit.period} />}
    </div>
  )
}

const Tiles = ({ children }: { children: ReactNode }) => (
  <div className="grid grid-cols-2 gap-2 md:grid-cols-4">{children}</div>
)

function Drawers({ employee, seesPay }: { employee: StaffAuditEmployee; seesPay: boolean }) {
  const money = useMoney()
  // Despite its name, shortage_shifts can also hold shifts with a surplus; DifferenceLine tells
  // the two apart. The total called missing covers settled and unsettled shortages together.
  const { shortage_shifts: shifts, shortage_total: missing, surplus_shifts_count: over } = employee
  // The shortage card takes its colour from the unsettled part and its value from the whole. A
  // shortage of 100 that is fully settled still reads 100, but muted, and the hint below splits it
  // into settled and unsettled.
  return (
    <section>
      <SectionTitle
        action={
          <span className="text-secondary text-xs">
            {`${employee.shift_count} وردية (${employee.shift_hours.toFixed(1)} ساعة)`}
          </span>
        }
      >
        جرد الورديات والعهدة النقدية والعجز والفائض
      </SectionTitle>
      <Tiles>
        <KpiCard label="النقد المتوقع بالصندوق" value={money.format(employee.expected_cash_total)} />
        <KpiCard label="النقد الفعلي المسلّم" value={money.format(employee.actual_cash_total)} />
        <KpiCard
          label="إجمالي عجز الورديات"
          tone={employee.shortage_unsettled_total > 0 ? 'danger' : 'muted'}
          value={money.format(missing)}
          hint={
            missing > 0
              ? `مسوّى ${money.format(employee.shortage_settled_total)} · غير مسوّى ${money.format(employee.shortage_unsettled_total)}`
              : 'لا يوجد عجز'
          }
        />
        <KpiCard
          label="إجمالي فائض الصندوق"
          tone="muted"
          value={money.format(employee.surplus_total)}
          hint={over > 0 ? `${over} وردية` : 'متطابق'}
        />
      </Tiles>
      {shifts.length > 0 && (
        <>
          <p className="pt-3 pb-1.5 font-semibold text-secondary text-xs">
            {`تفاصيل الورديات ذات الفروقات النقدية (${shifts.length}):`}
          </p>
          <ul className="flex flex-col gap-1.5">
            {shifts.map((shift) => (
              <DifferenceLine key={shift.shift_id} shift={shift} name={employee.name} seesPay={seesPay} />
            ))}
          </ul>
        </>
      )}
    </section>
  )
}

interface DifferenceLineProps {
  shift: ShortageShift
  /**
   * Used only in the question and the success message; the charge itself is identified by the
   * shift.
   */
  name: string
  seesPay: boolean
}

/**
 * Shows one shift whose cash did not match and, for a shortage, where it stands. Each line has its
 * own action, so a busy button or a failure concerns that shift alone.
 */
function DifferenceLine({ shift, name, seesPay }: DifferenceLineProps) {
  const api = useApi()
  const money = useMoney()
  // Whatever is not a shortage is displayed as a surplus, with the shift's difference as its
  // amount.
  const isShort = isShortage(shift)
  const charge = useAction({
    call: () => chargeShortage(api, shift.shift_id),
    // The question quotes the amount known from the list, while the success message quotes the one
    // that the answer returns.
    confirm: () => ({
      title: 'تحميل عجز الصندوق على الموظف',
      body: `هل تريد تسجيل خصم بمبلغ ${money.format(shift.shortage_amount)} في دفتر مستحقات «${name}» مقابل عجز هذه الوردية؟\nسيُخصم المبلغ من صافي راتب شهر الوردية.`,
      confirmLabel: 'تأكيد تحميل العجز',
      danger: true,
    }),
    // The answer can say that the shift had been charged before. Returning null then leaves out
    // the success text, which would claim a new deduction, and onDone shows a neutral notice
    // instead.
    success: ({ amount, already_charged }) =>
      already_charged ? null : `تم تحميل عجز الوردية (${money.format(amount)}) على مستحقات ${name}`,
    failure: 'تعذّر تحميل العجز',
    refresh: shortageQueries,
    // Counterpart of the null above: exactly one of the two messages appears, whichever way
    // already_charged falls.
    onDone: ({ already_charged }) => {
      if (already_charged) toast.info('تم تحميل عجز هذه الوردية مسبقاً')
    },
  })
  // A surplus ends after the figures. A shortage shows one of three things: a check mark once
  // charged, the charge button for those who see pay, or a badge saying that it awaits management.
  // The red background follows the same rule and goes away once the shortage is charged. A shift
  // without a closing time is dated by its opening.
  return (
    <li
      className={classNames(
        'flex flex-wrap items-center gap-x-3 gap-y-1 rounded-lg border px-3 py-2 text-xs',
        isShort && !shift.is_charged ? 'border-danger/30 bg-danger-light' : 'border-border',
      )}
    >
      <span className="num">{formatDateTime(shift.closed_at ?? shift.opened_at)}</span>
      <b className={isShort ? 'text-danger' : undefined}>
        {isShort ? `عجز: ${money.format(shift.shortage_amount)}` : `فائض: ${money.format(shift.difference)}`}
      </b>
      <span className="min-w-0 flex-1 text-secondary">
        <span>
          {`المتوقع: ${money.format(shift.expected_balance)} • الفعلي: ${money.format(shift.actual_balance)}`}
        </span>
        {shift.notes && (
          <span className="ms-2">
            <span>ملاحظة:</span> <Name>{shift.notes}</Name>
          </span>
        )}
      </span>
      {isShort &&
        (shift.is_charged ? (
          <span className="inline-flex items-center gap-1 font-semibold">
            <Icon name="check" size={14} />
            محمّل على مستحقات الموظف
          </span>
        ) : seesPay ? (
          <Button size="sm" variant="danger" loading={charge.busy} onClick={() => void charge.run()}>
            تحميل العجز على الموظف
          </Button>
        ) : (
          <Badge tone="warning">بانتظار مراجعة الإدارة</Badge>
        ))}
    </li>
  )
}

interface SalesProps {
  employee: StaffAuditEmployee
  range: DateRange
  /**
   * Compared in upper case, so 'sd' and 'SD' have the same effect.
   */
  country: string
}

function Sales({ employee, range, country }: SalesProps) {
  const money = useMoney()
  // Counts all three outcomes, so 0 matched, 1 pending and 0 rejected give 1, enough to show the
  // transfer badges.
  const transfers =
    employee.bankak_matched_count + employee.bankak_pending_count + employee.bankak_rejected_count
  // The country alone is enough, even with no transfers yet. Elsewhere the badges appear as soon
  // as there is an amount or a transfer, so existing records are not hidden by the country
  // setting.
  const showsBankak = country.toUpperCase() === 'SD' || employee.bankak_total > 0 || transfers > 0
  // For counts that should ideally be zero: refunds, voided invoices and rejected transfers. A
  // single one already turns the badge red.
  const alarm = (count: number) => (count > 0 ? 'danger' : 'neutral')
  // showsBankak controls two places, the amount among the payment badges and the line with the
  // matching results, so both appear or vanish together. The last invoice is left out when there
  // is none.
  return (
    <section className="flex flex-col gap-2.5">
      <SectionTitle>تفصيل المبيعات والتحصيل وسلوك الكاشير</SectionTitle>
      <p className="flex flex-wrap gap-1.5">
        <Badge>{`نقدي: ${money.format(employee.cash_total)}`}</Badge>
        <Badge>{`شبكة/بطاقة: ${money.format(employee.card_total)}`}</Badge>
        <Badge>{`آجل: ${money.format(employee.credit_total)}`}</Badge>
        {showsBankak && <Badge>{`تحويل بنكك: ${money.format(employee.bankak_total)}`}</Badge>}
        <Badge tone={alarm(employee.refund_count)}>
          {`مرتجعات (${employee.refund_count}): ${money.format(employee.refund_total)}`}
        </Badge>
        <Badge>{`خصومات ممنوحة: ${money.format(employee.discount_total)}`}</Badge>
        <Badge tone={alarm(employee.void_count)}>{`فواتير ملغاة: ${employee.void_count}`}</Badge>
        <Badge>{`أكبر فاتورة: ${money.format(employee.biggest_sale)}`}</Badge>
        <Badge>{`مصروفات سجّلها: ${money.format(employee.expense_total)}`}</Badge>
      </p>
      {showsBankak && (
        <p className="flex flex-wrap items-center gap-1.5 text-xs">
          <span className="text-secondary">مطابقة إشعارات بنكك للكاشير:</span>
          <Badge tone="success">{`معتمدة: ${employee.bankak_matched_count}`}</Badge>
          <Badge tone="warning">
            {`معلقة: ${employee.bankak_pending_count} (${money.format(employee.bankak_pending_total)})`}
          </Badge>
          <Badge tone={alarm(employee.bankak_rejected_count)}>
            {`مرفوضة: ${employee.bankak_rejected_count} (${money.format(employee.bankak_rejected_total)})`}
          </Badge>
        </p>
      )}
      <BestSellers userId={employee.user_id} range={range} />
      {employee.last_sale_at && (
        <p className="text-secondary text-xs">{`آخر فاتورة: ${formatDateTime(employee.last_sale_at)}`}</p>
      )}
    </section>
  )
}

/**
 * Fetches its own data, so the rest of the sales section is readable while these two lists are
 * still loading.
 */
function BestSellers({ userId, range }: { userId: string; range: DateRange }) {
  const money = useMoney()
  const { data, isLoading } = useEmployeeDetails(userId, range)
  // Stands after the hooks, because React needs them to run in the same order on each render.
  if (isLoading) return <LoadingBlock />
  // Products have no id here and their name can be null, so the list key joins name, quantity and
  // amount. Hours use the hour itself as key and must therefore not repeat. An empty list is
  // replaced by a short text, so both columns keep their place.
  return (
    <div className="grid gap-x-8 gap-y-3 md:grid-cols-2">
      <div className="min-w-0">
        <h3 className="pb-1 font-semibold text-sm">أفضل الأصناف مبيعاً بواسطة الموظف</h3>
        {data?.tops.length ? (
          <ul className="divide-y divide-border text-sm">
            {data.tops.map(({ pn, qty, t }) => (
              <li key={`${pn} ${qty} ${t}`} className="flex items-baseline gap-3 py-1">
                <span className="flex min-w-0 flex-1">
                  <Name>{pn ?? '—'}</Name>
                </span>
                <span className="num text-secondary text-xs">×{formatQty(qty)}</span>
                <span className="num font-semibold">{money.format(t)}</span>
              </li>
            ))}
          </ul>
        ) : (
          <p className="text-hint text-sm">لا مبيعات مسجلة في الفترة</p>
        )}
      </div>
      <div className="min-w-0">
        <h3 className="pb-1 font-semibold text-sm">أوقات الذروة</h3>
        {data?.hours.length ? (
          <ul className="grid grid-cols-2 gap-x-6 text-sm">
            {data.hours.map(({ h, cnt }) => (
              <li key={h} className="flex justify-between gap-3 border-border border-b py-1">
                <span>{`الساعة ${h}:00`}</span>
                <span className="text-secondary">{`${cnt} فاتورة`}</span>
              </li>
            ))}
          </ul>
        ) : (
          <p className="text-hint text-sm">—</p>
        )}
      </div>
    </div>
  )
}

/**
 * Lays the month's pay out as a calculation, with the signs written in the labels. It only
 * displays: payments, advances and deductions are entered on the payroll page that the link opens.
 */
function NetPay({ employee, period }: { employee: StaffAuditEmployee; period: string }) {
  const money = useMoney()
  // The rate is used only in the label. The commission is shown as recorded and is not worked out
  // from the rate here.
  const { commission_rate: rate, commission_earned: commission, net_remaining: remaining } = employee
  // Because the labels carry the minus sign, amounts are given as positive numbers. A carried
  // figure of -200 is negated and reads as minus 200, and without a negative carry-over that card
  // is left out. The remaining amount comes from the record and is red while something is still
  // owed; at zero or below it is green.
  return (
    <section>
      <SectionTitle
        action={
          <Link to="/payroll" className="btn btn-outline btn-sm">
            صرف راتب / سلفة / خصم
          </Link>
        }
      >
        {`كشف الجرد المالي الصافي للموظف — ${monthLabel(period)}`}
      </SectionTitle>
      <Tiles>
        <KpiCard label="الراتب الأساسي" value={money.format(employee.base_salary)} />
        <KpiCard
          label={`+ عمولة (${rate}٪)`}
          tone={commission > 0 ? 'success' : 'muted'}
          value={money.format(commission)}
        />
        <KpiCard
          label="+ مكافآت"
          tone={employee.bonuses > 0 ? 'success' : 'muted'}
          value={money.format(employee.bonuses)}
        />
        <KpiCard
          label="− خصومات وعجز"
          tone={employee.deductions > 0 ? 'danger' : 'muted'}
          value={money.format(employee.deductions)}
        />
        <KpiCard label="− سلف مسحوبة" tone="muted" value={money.format(employee.advances)} />
        {employee.carried < 0 && (
          <KpiCard label="− مرحَّل من الشهر السابق" tone="danger" value={money.format(-employee.carried)} />
        )}
        <KpiCard label="المصروف فعلياً" tone="muted" value={money.format(employee.paid_salary)} />
        <KpiCard
          label="= الصافي المتبقي"
          tone={remaining > 0 ? 'danger' : 'success'}
          value={money.format(remaining)}
          hint={`إجمالي المستحق: ${money.format(employee.net_due)}`}
        />
      </Tiles>
    </section>
  )
}
