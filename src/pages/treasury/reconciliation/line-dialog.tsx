/*
 * A form that adds one line to a bank statement by hand. What is typed is parsed and rounded on
 * each render, so the submit button, the zero error and the value sent work from the same figure.
 * A successful add refreshes the bank queries and closes the dialog.
 */
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type BankStatement, bankReconciliationService, type NewStatementLine } from './bank-statements.ts'
import { bankQueries } from './use-bank-statements.ts'

interface LineDialogProps {
  statement: BankStatement
  onClose: () => void
}

export function LineDialog({ statement, onClose }: LineDialogProps) {
  const api = useApi()
  const money = useMoney()
  const { from_date: from, to_date: to } = statement
  // Dates are compared as text, which gives calendar order only while they are all `YYYY-MM-DD`.
  // Both ends of the period are allowed: for 2026-04-01 to 2026-04-30, the 30th passes and
  // 2026-05-01 fails.
  const form = useForm({ date: to, description: '', reference: '', amount: '' }, ({ date }) => ({
    date: (!date && 'اختر التاريخ') || ((date < from || date > to) && 'التاريخ خارج فترة الكشف'),
  }))
  const { date, description, reference } = form.values
  const typed = parseNumber(form.values.amount)
  // Null means that no number could be read, 0 that one was typed or rounded down to nothing. Both
  // block the submit, but only 0 shows an error, so an untouched field doesn't open with one.
  const amount = typed === null ? null : money.round(typed)
  const add = useAction({
    call: (line: NewStatementLine, id) =>
      bankReconciliationService.addLine(api, statement.id, line, { id, round: (sum) => money.round(sum) }),
    success: (line) => `أُضيف سطر بمبلغ ${money.format(line.amount)}`,
    failure: 'تعذّرت إضافة السطر',
    refresh: bankQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title="إضافة سطر كشف"
      form={form}
      busy={add.busy}
      disabled={!amount}
      submitLabel="إضافة"
      onClose={onClose}
      onSubmit={() =>
        amount && add.run({ date, description: description || null, reference: reference || null, amount })
      }
    >
      <DateField
        label="تاريخ الحركة"
        min={from}
        max={to}
        value={date}
        onChange={(day) => form.set({ date: day })}
        error={form.errors.date}
      />
      <TextField label="البيان" {...form.field('description')} />
      <TextField ltr label="المرجع" data-takes-scans {...form.field('reference')} />
      <AmountField
        autoFocus
        label="المبلغ * (موجب إيداع، سالب سحب)"
        {...form.field('amount')}
        error={amount === 0 && 'المبلغ لا يكون صفراً'}
      />
    </FormDialog>
  )
}
