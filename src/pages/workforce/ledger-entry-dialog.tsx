/*
 * Records a bonus, a deduction or an advance on one employee's pay for one month. The dialog first
 * loads that month's pay, shows what remains of it, and keeps saving disabled until it has
 * arrived. What is typed passes through the same parsing and rounding when it is checked and when
 * it is sent. The save adds an id fixed for this opening and the paid-out state the user was
 * looking at, then refreshes the pay queries and closes.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  addLedgerEntry,
  type EnteredType,
  type LedgerEntryInput,
  shownLedgerType,
} from '#src/domain/workforce/employee-ledger.ts'
import { monthLabel } from '#src/domain/workforce/hr-period.ts'
import { type PaymentSource, payQueries, useMonthPay } from '#src/domain/workforce/pay.ts'
import { moneyOut } from '#src/domain/workforce/pay-sums.ts'
import { TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { PaymentSourceSelect } from './pay-salary-dialog.tsx'

interface LedgerEntryDialogProps {
  employee: { id: string; displayName: string }
  type: EnteredType
  /** The month, as `YYYY-MM`, whose pay it changes. */
  period: string
  onClose: () => void
}

/**
 * Keyed by every `EnteredType`, so adding a type without its message fails to compile.
 */
const failures: Readonly<Record<EnteredType, string>> = {
  bonus: 'تعذّر تسجيل المكافأة',
  deduction: 'تعذّر تسجيل الخصم',
  advance: 'تعذّر تسجيل السلفة',
}

/** A bonus, a deduction or an advance on somebody's pay of one month. */
export function LedgerEntryDialog({ employee, type, period, onClose }: LedgerEntryDialogProps) {
  const api = useApi()
  const money = useMoney()
  const query = useMonthPay(period, employee.id)
  // The query is for one employee and one month, so the first row is the one wanted. With no row
  // the remaining pay is shown as zero and saving is still possible, because only `query.data` is
  // required.
  const pay = query.data?.[0]
  // The same movement for as long as the dialog is open.
  const [id] = useState(newId)
  // Rounding comes before the test: where money has two decimals, 0.004 becomes 0 and is refused.
  // Unreadable text counts as 0 and is refused too, and the negated `> 0` also catches NaN.
  const form = useForm({ amount: '', note: '', method: 'cash' }, ({ amount }) => ({
    amount: !(money.round(parseNumber(amount) ?? 0) > 0) && 'أدخل مبلغاً صحيحاً',
  }))
  const save = useAction({
    // `id` and `seen` are left out of the input type because they are filled in here. A second try
    // after a failure carries the same `id`, while `seen` is worked out from the pay loaded at
    // that moment.
    call: (input: Omit<LedgerEntryInput, 'id' | 'seen'>) =>
      addLedgerEntry(api, { ...input, id, seen: moneyOut(pay) }),
    failure: failures[type],
    refresh: payQueries,
    onDone: onClose,
  })

  // The payment source can be chosen for an advance only. A bonus or deduction still sends
  // `paymentMethod`, with the form's initial `cash`.
  return (
    <FormDialog
      size="sm"
      title={<RecordTitle what={`${shownLedgerType(type)}:`} name={employee.displayName} />}
      submitLabel="حفظ"
      form={form}
      busy={save.busy}
      disabled={!query.data}
      onSubmit={() =>
        save.run({
          userId: employee.id,
          type,
          amount: money.round(parseNumber(form.values.amount) ?? 0),
          period,
          note: form.values.note.trim() || null,
          paymentMethod: form.values.method as PaymentSource,
        })
      }
      onClose={onClose}
    >
      <QueryBody query={query}>
        {() => (
          <>
            <section className="rounded-lg bg-surface-variant px-3.5 py-2.5">
              <SummaryRow
                bold
                label={`المتبقي من راتب ${monthLabel(period)}`}
                value={money.format(pay?.remaining ?? 0)}
              />
            </section>
            <AmountField
              autoFocus
              label="المبلغ"
              value={form.values.amount}
              error={form.errors.amount}
              onChange={(event) => form.set({ amount: event.target.value })}
            />
            <TextField
              label="السبب / ملاحظة"
              value={form.values.note}
              onChange={(event) => form.set({ note: event.target.value })}
            />
            {type === 'advance' && (
              <>
                <PaymentSourceSelect
                  value={form.values.method as PaymentSource}
                  onChange={(method) => form.set({ method })}
                />
                <NoticeBox>
                  تُخصم السلفة من راتب الفترة، وتُرحَّل قيداً: سلف وعهد الموظفين / الصندوق أو البنك.
                </NoticeBox>
              </>
            )}
          </>
        )}
      </QueryBody>
    </FormDialog>
  )
}
