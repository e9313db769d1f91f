/*
 * Collects a journal entry written by hand and posts it. The description and date live in the
 * form, the lines in a state of their own, and submitting brings both together. A fault in the
 * lines ends in a toast and nothing is sent; a posted entry refreshes the journal queries and
 * closes the dialog.
 */
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { DialogSums } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'
import { blankEntryLine, type EntryLineForm, entryFault, entryLines } from './entry-lines.ts'
import { EntryDifference, EntryLinesEditor } from './entry-lines-editor.tsx'
import { journalEntriesApi, type ManualEntryInput } from './journal.ts'
import { bookingDateFault, journalQueries, useIsDateLocked } from './use-journal.ts'

/** An entry that no document posts. */
export function ManualEntryDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const lines = useLines<EntryLineForm>(() => [blankEntryLine, blankEntryLine])
  // isLocked is declared further down because it needs the form's date. The check may therefore
  // run only once that line has been reached; called earlier, it would throw.
  const form = useForm({ description: '', date: todayIso() }, ({ description, date }) => ({
    description: !description.trim() && 'يجب كتابة وصف القيد',
    date: bookingDateFault(date, isLocked),
  }))
  const isLocked = useIsDateLocked(form.values.date)
  // The same rounding serves the check and the posting, so the amounts that pass are the amounts
  // sent.
  const round = (amount: number) => money.round(amount)

  const post = useAction({
    call: (input: ManualEntryInput, key) => journalEntriesApi.createManual(api, input, key),
    success: ({ entry_number }) => `تم ترحيل القيد ${entry_number}`,
    failure: 'تعذّر ترحيل القيد',
    refresh: journalQueries,
    onDone: onClose,
  })

  function submit(): void {
    const fault = entryFault(lines.lines, round)
    if (fault) {
      // No field is at fault, hence the empty set; the lines editor takes its refused mark from
      // form.refusals.
      form.refuse({})
      return void toast.error(fault)
    }
    void post.run({
      description: form.values.description.trim(),
      postingDate: form.values.date,
      lines: entryLines(lines.lines, round),
    })
  }

  // The form knows nothing of the lines, so a written line has to count as a change here. A locked
  // date shows its fault at once, without waiting for a submit.
  return (
    <FormDialog
      size="xl"
      title="قيد يدوي"
      form={{ ...form, changed: form.changed || lines.lines.some(isWritten) }}
      busy={post.busy}
      onClose={onClose}
      onSubmit={submit}
      actions={<DialogSums total={<EntryDifference lines={lines.lines} />} />}
    >
      <div className="flex flex-wrap items-start gap-3">
        <TextField label="وصف القيد" autoFocus className="min-w-56 flex-[3]" {...form.field('description')} />
        <DateField
          label="تاريخ الترحيل"
          className="min-w-40 flex-1"
          max={todayIso()}
          value={form.values.date}
          onChange={(date) => form.set({ date })}
          error={form.errors.date || (isLocked && bookingDateFault(form.values.date, isLocked))}
        />
      </div>
      <EntryLinesEditor lines={lines} refused={form.refusals > 0} />
    </FormDialog>
  )
}

const isWritten = ({ code, debit, credit }: EntryLineForm) => Boolean(code || debit || credit)
