/*
 * Asks for the name, first day and last day of a new fiscal period and creates it. The form starts
 * with the current year filled in, checks itself before submitting, and `create` sends its values
 * and closes the dialog when done.
 */
import { todayIso } from '#src/core/dates.ts'
import { inLanguage } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { fiscalPeriodsService, wrongEnd } from '#src/domain/accounting/fiscal-periods.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { fiscalPeriodQueries } from './fiscal-period-queries.ts'

/** Proposes the calendar year. */
export function NewFiscalPeriodDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  // The starting values come from a function because they depend on today's date.
  const form = useForm(
    () => {
      // The first four characters of an ISO day are its year: 2025-03-14 gives 2025, and so the
      // days 2025-01-01 and 2025-12-31.
      const year = todayIso().slice(0, 4)
      return { name: inLanguage(`السنة المالية ${year}`), start: `${year}-01-01`, end: `${year}-12-31` }
    },
    ({ name, start, end }) => ({
      name: !name.trim() && 'مطلوب',
      start: !start && 'اختر التاريخ',
      end: end ? end < start && wrongEnd : 'اختر التاريخ',
    }),
  )
  // Read out so that a wrong order of days shows as soon as it is picked, before any submit. ISO
  // days compare correctly as text: 2025-01-31 comes before 2025-02-01. Equal days pass, which
  // allows a period of one day. An empty end is excluded first, since it would sort before every
  // start.
  const { start, end } = form.values
  const create = useAction({
    call: (input: typeof form.values, key) => fiscalPeriodsService.create(api, input, key),
    success: ({ name }) => `تم إنشاء الفترة ${name}`,
    failure: 'تعذّر إنشاء الفترة',
    refresh: fiscalPeriodQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title="فترة مالية جديدة"
      form={form}
      busy={create.busy}
      onSubmit={() => create.run(form.values)}
      onClose={onClose}
    >
      <TextField label="اسم الفترة *" autoFocus {...form.field('name')} />
      <DateField
        label="من"
        value={start}
        onChange={(day) => form.set({ start: day })}
        error={form.errors.start || undefined}
      />
      <DateField
        label="إلى (يوم كامل مشمول)"
        value={end}
        onChange={(day) => form.set({ end: day })}
        error={form.errors.end || (end && end < start ? wrongEnd : undefined)}
      />
    </FormDialog>
  )
}
