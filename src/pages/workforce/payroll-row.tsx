/*
 * Draws one employee's payroll card with the month's figures and a menu of pay actions. The row
 * opens no dialog itself: a chosen action goes to the parent through onAction. Unsettled drawer
 * shortages are the exception, because the strip below the figures charges them directly, after a
 * confirmation, with one call per chargeable shift. The shortage queries are then refreshed, and
 * the strip disappears once the employee's unsettled total is no longer above zero.
 */
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { EnteredType } from '#src/domain/workforce/employee-ledger.ts'
import {
  chargeShortage,
  isChargeable,
  type StaffAuditEmployee,
  shortageQueries,
} from '#src/domain/workforce/staff-audit.ts'
import { Button } from '#src/ui/button.tsx'
import { Name } from '#src/ui/name.tsx'
import { ActionsMenu } from '#src/ui/popover-menu.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { FigureCell, Initial } from './employee-pieces.tsx'

/**
 * Adds the salary payment to the entry types of the ledger. Code that handles 'pay' first is left
 * with a plain EnteredType.
 */
export type PayAction = 'pay' | EnteredType

/**
 * The menu hands back a key that is cast to PayAction, so the type on this list is what guarantees
 * that only valid actions come out. The order here is the order in the menu.
 */
const actions: readonly { key: PayAction; label: string }[] = [
  { key: 'pay', label: 'صرف راتب' },
  { key: 'bonus', label: 'إضافة مكافأة' },
  { key: 'deduction', label: 'إضافة خصم' },
  { key: 'advance', label: 'تسجيل سلفة' },
]

interface PayrollRowProps {
  employee: StaffAuditEmployee
  onAction: (action: PayAction) => void
}

/** One person's month: how their pay comes about, and what is left of it. */
export function PayrollRow({ employee, onAction }: PayrollRowProps) {
  const money = useMoney()
  const { name, net_remaining: remaining, carried } = employee
  // A rate alone is enough: somebody on 5% who has earned nothing still gets the cell, showing 0.
  // Commission that was earned also shows when the rate is now 0.
  const showsCommission = employee.commission_earned > 0 || employee.commission_rate > 0
  // Hours are mentioned only when there are attendance days, and a carried amount only when it is
  // negative. On narrow screens the figures take a full row in three columns, and order-1 moves
  // them below the name and the menu.
  return (
    <div className="flex flex-col gap-2.5">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2.5">
        <Initial name={name} />
        <div className="min-w-0 flex-1 basis-40">
          <div className="flex min-w-0 font-bold">
            <Name>{name}</Name>
          </div>
          <div className="text-secondary text-xs">
            {employee.attendance_days > 0
              ? `أساسي: ${money.format(employee.base_salary)} • دوام ${employee.attendance_hours} س`
              : `أساسي: ${money.format(employee.base_salary)}`}
          </div>
          {carried < 0 && (
            <div className="text-danger text-xs">{`مرحَّل من الشهر السابق: ${money.format(carried)}`}</div>
          )}
        </div>
        {/* The last figures stand below one another in all cards, whether there is a commission or not. */}
        <dl className="order-1 grid w-full grid-cols-3 gap-x-3 gap-y-2 md:order-none md:flex md:w-auto md:*:w-22">
          {showsCommission && <FigureCell label="عمولة" value={money.number(employee.commission_earned)} />}
          <FigureCell label="مكافآت" value={money.number(employee.bonuses)} />
          <FigureCell
            label={withEnglish('خصومات', 'Deductions')}
            tone="danger"
            value={money.number(employee.deductions)}
          />
          <FigureCell label="سلف" value={money.number(employee.advances)} />
          <FigureCell label={withEnglish('المصروف', 'Paid')} value={money.number(employee.paid_salary)} />
          <FigureCell
            bold
            label="المتبقي"
            tone={remaining > 0 ? 'danger' : undefined}
            value={money.number(remaining)}
          />
        </dl>
        <ActionsMenu title="إجراءات" actions={actions} onSelect={(key) => onAction(key as PayAction)} />
      </div>
      {employee.shortage_unsettled_total > 0 && <ShortageStrip employee={employee} />}
    </div>
  )
}

/** What was missing in the person's drawers, until somebody takes it off their pay. */
function ShortageStrip({ employee }: { employee: StaffAuditEmployee }) {
  const api = useApi()
  const money = useMoney()
  // Formatted once, so the strip, the question and the success message all name the same amount.
  const unsettled = money.format(employee.shortage_unsettled_total)
  // The amount shown is the employee's unsettled total, while this list decides what gets charged.
  // It can be empty although the total is above zero, and the button is then disabled.
  const shifts = employee.shortage_shifts.filter(isChargeable)
  // Shifts are charged one after another, and the first failure ends the loop. If the second of
  // three fails, the first is already charged and the third has not been tried.
  const charge = useAction({
    call: async () => {
      // What was charged before one of them fails stays charged, and the rest is shown.
      for (const { shift_id } of shifts) await chargeShortage(api, shift_id)
    },
    // Names the total and the number of shifts before anything is written, for instance 150 across
    // 3 shifts, since one click covers them all.
    confirm: () => ({
      title: 'تحميل عجز الصندوق كخصم على الراتب',
      body: `يوجد على الموظف «${employee.name}» عجز صندوق غير مسوّى بمبلغ ${unsettled} عبر ${shifts.length} وردية.\nهل تريد تسجيله الآن كخصم في دفتر مستحقاته قبل صرف الراتب؟`,
      confirmLabel: 'تحميل العجز الآن',
      danger: true,
    }),
    success: `تم تحميل عجز الصندوق (${unsettled}) على مستحقات ${employee.name}`,
    failure: 'تعذّر تحميل العجز',
    refresh: shortageQueries,
  })
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 rounded-lg bg-danger-light px-3 py-2 text-danger text-xs">
      <span className="min-w-0 flex-1 basis-60 font-semibold">
        {`يوجد عجز صندوق غير مسوّى على هذا الموظف بمبلغ ${unsettled} لم يُخصم بعد`}
      </span>
      <Button
        size="sm"
        variant="danger"
        loading={charge.busy}
        disabled={shifts.length === 0}
        onClick={() => void charge.run()}
      >
        تحميل العجز كخصم الآن
      </Button>
    </div>
  )
}
