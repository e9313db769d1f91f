/*
 * Copies the budgets of one year into another for the given cost centre, raised or lowered by a
 * percentage. The form holds both figures as text and they are parsed on submit. The service
 * answers with a count, which decides between the message that nothing new was found and the one
 * that names count and source year.
 */
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type BudgetCopyInput, budgetQueries, budgetsService } from '#src/domain/accounting/budgets.ts'
import { TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { yearOf } from './year-field.tsx'

interface CopyBudgetDialogProps {
  /** Is filled. */
  year: number
  costCenterId: string
  onClose: () => void
}

export function CopyBudgetDialog({ year, costCenterId, onClose }: CopyBudgetDialogProps) {
  const api = useApi()
  // Proposes the year before, with amounts unchanged.
  const form = useForm({ from: String(year - 1), percent: '100' })
  const copy = useAction({
    call: (input: BudgetCopyInput) => budgetsService.copyFromYear(api, input),
    success: (count, { from }) =>
      count === 0 ? 'لا توجد موازنات جديدة للنسخ' : `تم نسخ ${count} حساباً من ${from}`,
    failure: 'تعذّر نسخ الموازنات',
    refresh: budgetQueries,
    onDone: onClose,
  })
  // An unreadable source year falls back on the year before, an unreadable percentage on 100. The
  // service takes a factor: 110 typed becomes 110 / 100 = 1.1.
  return (
    <FormDialog
      size="sm"
      title="نسخ من سنة"
      submitLabel="نسخ"
      form={form}
      busy={copy.busy}
      onSubmit={() =>
        copy.run({
          from: yearOf(form.values.from) ?? year - 1,
          to: year,
          factor: (parseNumber(form.values.percent) ?? 100) / 100,
          costCenterId,
        })
      }
      onClose={onClose}
    >
      <TextField ltr autoFocus inputMode="numeric" label="السنة المصدر" {...form.field('from')} />
      <QuantityField
        unit="%"
        label="نسبة النقل %"
        hint="100 = نسخ كما هو، 110 = زيادة 10%"
        {...form.field('percent')}
      />
      <NoticeBox>الحسابات التي لها موازنة في السنة الهدف لا تُستبدل</NoticeBox>
    </FormDialog>
  )
}
