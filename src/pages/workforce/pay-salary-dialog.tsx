/*
 * Pays out an employee's salary for one month, in full or in part. The month's pay record is
 * looked up by period and employee; its remaining figure becomes the proposed amount and its
 * breakdown is listed above the input. Submitting hands the parsed amount and the chosen source to
 * one action, which sends them through paySalary together with figures derived from the record on
 * screen. The same action refreshes the pay queries and closes the dialog when done. The source
 * selector holds no state of its own, so other forms can use it.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { newId } from '#src/core/new-id.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { monthLabel } from '#src/domain/workforce/hr-period.ts'
import {
  type MonthPay,
  type PaymentSource,
  payQueries,
  paySalary,
  useMonthPay,
} from '#src/domain/workforce/pay.ts'
import { extras, moneyOut } from '#src/domain/workforce/pay-sums.ts'
import { SelectField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface PaySalaryDialogProps {
  /**
   * Just the two fields used here, so a caller can build this from whatever record it holds.
   */
  employee: { id: string; displayName: string }
  /** The month that is paid, as `YYYY-MM`. */
  period: string
  /** Lets people choose where the money comes from; otherwise it is cash. */
  withMethod?: boolean
  /**
   * Runs when the dialog is dismissed and also after a completed payment, so it must not assume
   * that nothing was paid.
   */
  onClose: () => void
}

/** Pays what is left of somebody's month, or a part of it. */
export function PaySalaryDialog({ employee, period, withMethod = false, onClose }: PaySalaryDialogProps) {
  const api = useApi()
  const money = useMoney()
  const month = monthLabel(period)
  const query = useMonthPay(period, employee.id)
  // Undefined while loading, but also when the answer is an empty list. Submitting is blocked only
  // in the first case, so the code below has to cope without a record.
  const pay = query.data?.[0]
  // The same payment for as long as the dialog is open: one whose answer was lost is not made twice.
  const [id] = useState(newId)
  // Until somebody types, the proposal follows the figures.
  const form = useForm({ typed: null as string | null, method: 'cash' }, ({ typed }) => ({
    typed: !((parseNumber(typed ?? proposal) ?? 0) > 0) && 'أدخل مبلغاً صحيحاً',
  }))
  // The check in useForm reads this too, so an untouched field is judged by the proposed figure.
  // With 0 or -50 remaining nothing is proposed, and an amount must be typed.
  const proposal = pay && pay.remaining > 0 ? String(money.round(pay.remaining)) : ''
  // Only null falls back to the proposal. A field that somebody has cleared holds an empty string
  // and stays empty, instead of filling itself again.
  const amount = form.values.typed ?? proposal

  const submit = useAction({
    call: (input: { amount: number; paymentMethod: PaymentSource }) =>
      paySalary(api, {
        ...input,
        id,
        employeeId: employee.id,
        period,
        periodLabel: month,
        seen: moneyOut(pay),
        seen_extras: extras(pay),
      }),
    // The amount comes from the input of this call, so the message names what was submitted and
    // not what the field holds by then.
    success: (_done, { amount }) => `تم صرف راتب ${employee.displayName} (${money.format(amount)})`,
    failure: 'تعذّر صرف الراتب',
    refresh: payQueries,
    onDone: onClose,
  })

  return (
    <FormDialog
      size="sm"
      title={<RecordTitle icon="payments" what="صرف راتب:" name={employee.displayName} />}
      submitLabel={withEnglish('صرف', 'Pay')}
      form={form}
      busy={submit.busy}
      disabled={!query.data}
      onSubmit={() =>
        submit.run({
          amount: parseNumber(amount) ?? 0,
          paymentMethod: form.values.method as PaymentSource,
        })
      }
      onClose={onClose}
    >
      <QueryBody query={query}>
        {() => (
          <>
            <PayFigures month={month} pay={pay} />
            <AmountField
              autoFocus
              label="مبلغ الراتب"
              value={amount}
              error={form.errors.typed}
              onChange={(event) => form.set({ typed: event.target.value })}
            />
            {withMethod && (
              <PaymentSourceSelect
                value={form.values.method as PaymentSource}
                onChange={(method) => form.set({ method })}
              />
            )}
            <NoticeBox>
              {pay && pay.advances > 0
                ? `يُسجَّل المبلغ في دفتر الموظف وكمصروف «رواتب» مع قيد محاسبي، وتُسوَّى سلف الفترة (${money.format(pay.advances)}) ضمن الراتب.`
                : withMethod
                  ? 'يُسجَّل المبلغ في دفتر الموظف وكمصروف «رواتب» مع قيد محاسبي.'
                  : 'سيُسجَّل المبلغ كمصروف باسم الموظف في فئة «رواتب».'}
            </NoticeBox>
          </>
        )}
      </QueryBody>
    </FormDialog>
  )
}

/** How the month's pay comes about, and what is left of it. */
function PayFigures({ month, pay }: { month: string; pay: MonthPay | undefined }) {
  const money = useMoney()
  // Amounts that lower the pay are negated, while the carried figure keeps its own sign.
  // Deductions of 50 and advances of 500 become -50 and -500, and a figure of 0 is filtered out
  // below.
  const lines = pay && [
    { label: 'عمولة المبيعات', amount: pay.commission },
    { label: 'مكافآت', amount: pay.bonuses },
    { label: 'خصومات وعجز', amount: -pay.deductions },
    { label: 'سلف', amount: -pay.advances },
    { label: 'مرحَّل من الشهر السابق', amount: pay.carried },
    { label: withEnglish('المصروف', 'Paid'), amount: -pay.paid },
  ]
  // The remaining figure is taken from the record, not added up from the rows. Without a record
  // the first and last rows show zero and nothing stands between them.
  return (
    <section className="rounded-lg bg-surface-variant px-3.5 py-2.5">
      <SummaryRow label={`راتب ${month}`} value={money.format(pay?.base_salary ?? 0)} />
      {lines
        ?.filter(({ amount }) => amount !== 0)
        .map(({ label, amount }) => (
          <SummaryRow key={label} sub label={label} value={money.format(amount)} />
        ))}
      <SummaryRow bold label="المتبقي" value={money.format(pay?.remaining ?? 0)} />
    </section>
  )
}

/**
 * The values are cast to PaymentSource on selection, so the compiler does not check them here.
 * 'cash' must stay among them, because the salary form starts with it.
 */
const sources = [
  { value: 'cash', label: 'الصندوق (نقدي)' },
  { value: 'card', label: 'البنك / الشبكة' },
]

/** Where money for staff comes from. */
export const PaymentSourceSelect = ({
  value,
  onChange,
}: {
  value: PaymentSource
  onChange: (source: PaymentSource) => void
}) => (
  <SelectField
    label="جهة الصرف"
    options={sources}
    value={value}
    onChange={(event) => onChange(event.target.value as PaymentSource)}
  />
)
