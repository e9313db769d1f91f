/*
 * Edits a recurring template or makes a new one, in a single dialog. Its state lives in two
 * places: `useForm` keeps the name, schedule and options, while `useLines` keeps the entry lines
 * as text. Submitting checks the lines, turns both parts into one input and sends it to create or
 * update, depending on `existing`. Because the form knows nothing of the lines, their faults and
 * their unsaved changes are joined to it by hand.
 */
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  accountFault,
  amountFault,
  blankEntryLine,
  type EntryLineForm,
  entryLines,
} from '#src/domain/accounting/entry-lines.ts'
import { EntryDifference, EntryLinesEditor } from '#src/domain/accounting/entry-lines-editor.tsx'
import {
  type RecurringEntry,
  type RecurringLine,
  type RecurringTemplateInput,
  recurringEntriesService,
  recurringFrequencyLabels,
  recurringJournalTypes,
} from '#src/domain/accounting/recurring.ts'
import { useAccounts } from '#src/domain/accounting/use-accounts.ts'
import { Button } from '#src/ui/button.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextAreaField, TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { DialogSums } from '#src/ui/summary.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'
import { recurringQueries } from './recurring-queries.ts'

export interface RecurringTemplateEditorProps {
  /** Without one a new template is made. */
  existing?: RecurringEntry
  onClose: () => void
}

/** The lines of an entry, and the days on which it is posted. */
export const RecurringTemplateEditor = openedAnew(
  'existing',
  recurringEntriesService.get,
  RecurringTemplateForm,
)

/**
 * This has to remain a function declaration: `openedAnew` receives it above, while the module is
 * still loading, and that works because declarations are hoisted. A `const` arrow in this place
 * would not be initialised yet and would throw.
 */
function RecurringTemplateForm({ existing, onClose }: RecurringTemplateEditorProps) {
  const api = useApi()
  const money = useMoney()
  // The empty default lets `submit` build its name lookup even before the accounts have arrived.
  const { data: accounts = [] } = useAccounts(true)
  // A new template starts with two blank lines, room for a debit and a credit. One that was saved
  // with no lines gets the same, since a length of 0 counts as false here.
  const lines = useLines<EntryLineForm>(() =>
    existing?.lines_json.length ? existing.lines_json.map(formLine) : [blankEntryLine, blankEntryLine],
  )
  // The values are what the inputs hold, so the interval is text and a missing end is an empty
  // string. The end check compares ISO days as text, which sorts them by date: an end of
  // 2025-03-01 with a start of 2025-03-15 is refused, an end equal to the start passes, and an
  // empty end is not checked.
  const form = useForm(
    () => ({
      name: existing?.name ?? '',
      description: existing?.description ?? '',
      frequency: existing?.frequency ?? 'monthly',
      interval: String(existing?.interval_count ?? 1),
      journalType: existing?.journal_type ?? 'general',
      start: existing?.start_date ?? todayIso(),
      end: existing?.end_date ?? '',
      autoPost: existing?.auto_post ?? false,
      notes: existing?.notes ?? '',
    }),
    ({ name, start, end }) => ({
      name: !name.trim() && 'اسم القالب مطلوب',
      start: !start && 'اختر التاريخ',
      end: end && end < start && 'تاريخ الانتهاء قبل تاريخ البداية',
    }),
  )
  const { values, set } = form
  // False for a new template and for one whose run count is 0. It keeps the warning about past due
  // days away from templates that have already posted.
  const hasRun = Boolean(existing?.runs_count)

  const save = useAction({
    // An update is given the whole existing record along with the input; a create is given the id
    // that `useAction` supplies instead.
    call: (input: RecurringTemplateInput, id) =>
      existing
        ? recurringEntriesService.update(api, existing, input)
        : recurringEntriesService.create(api, input, id),
    success: existing ? 'تم تحديث القالب' : 'تم حفظ القالب',
    failure: 'تعذّر حفظ القالب',
    refresh: recurringQueries,
    onDone: onClose,
  })

  // Covers what the rules in `useForm` cannot see, namely the lines. One faulty line stops the
  // whole save before any input is built.
  function submit(): void {
    if (
      lines.lines.some((line) => amountFault(line.debit) || amountFault(line.credit) || accountFault(line))
    ) {
      // The lines are no fields of the form, so there is no error to name and the object is empty.
      // `EntryLinesEditor` takes its `refused` flag from `form.refusals`, which is how the lines
      // learn of the refusal.
      form.refuse({})
      return void toast.error('صحّح الحقول المعلّمة أولاً')
    }
    // The lines carry account codes alone, so the names are looked up here. A code that is not
    // among the loaded accounts gets an empty name.
    const names = new Map(accounts.map(({ code, name }) => [code, name]))
    // The interval becomes a whole number of at least 1: 2.7 is cut to 2, 0 and -3 are raised to
    // 1, and a text for which `parseNumber` gives null also ends as 1. An empty end or note is
    // sent as null. The active state is carried over, so editing a paused template does not start
    // it again; a new one begins active.
    void save.run({
      name: values.name,
      description: values.description,
      frequency: values.frequency,
      interval_count: Math.max(1, Math.trunc(parseNumber(values.interval) ?? 1)),
      start_date: values.start,
      end_date: values.end || null,
      lines: entryLines(lines.lines, (amount) => money.round(amount)).map((line) => ({
        ...line,
        account_name: names.get(line.account_code) ?? '',
      })),
      journal_type: values.journalType,
      auto_post: values.autoPost,
      is_active: existing?.is_active ?? true,
      notes: values.notes || null,
    })
  }

  // The form's own `changed` is widened with `isWritten`, as edits to the lines would otherwise go
  // unnoticed. The warning appears for an automatic template that has not run and starts before
  // today; a start of today does not raise it.
  return (
    <FormDialog
      size="xl"
      title={existing ? 'تعديل قالب متكرر' : 'قالب قيد متكرر'}
      form={{ ...form, changed: form.changed || isWritten(lines.lines, existing?.lines_json ?? []) }}
      busy={save.busy}
      onClose={onClose}
      onSubmit={submit}
      actions={<DialogSums total={<EntryDifference lines={lines.lines} />} />}
    >
      <div className="grid grid-cols-2 items-start gap-3 lg:grid-cols-4">
        <TextField
          label="اسم القالب"
          autoFocus
          className="max-sm:col-span-2 lg:col-span-2"
          {...form.field('name')}
        />
        <TextField
          label="الوصف (اختياري)"
          className="max-sm:col-span-2 lg:col-span-2"
          {...form.field('description')}
        />
        <SelectField
          label="الدورة"
          options={Object.entries(recurringFrequencyLabels).map(([value, label]) => ({ value, label }))}
          {...form.field('frequency')}
        />
        <QuantityField label="كل (فترة)" {...form.field('interval')} />
        <SelectField label="اليومية" options={recurringJournalTypes} {...form.field('journalType')} />
        <DateField
          label="تاريخ البداية"
          value={values.start}
          onChange={(start) => set({ start })}
          error={form.errors.start || undefined}
        />
        <div className="flex flex-col items-start gap-1.5 max-sm:col-span-2">
          <DateField
            label={values.end ? 'تاريخ الانتهاء' : 'تاريخ الانتهاء (بلا نهاية)'}
            className="w-full"
            min={values.start}
            value={values.end}
            onChange={(end) => set({ end })}
            error={form.errors.end || undefined}
          />
          {values.end && (
            <Button size="sm" variant="ghost" onClick={() => set({ end: '' })}>
              إلغاء تاريخ الانتهاء
            </Button>
          )}
        </div>
        <div className="max-sm:col-span-2 sm:pt-5 lg:col-span-3">
          <CheckRow
            label="ترحيل تلقائي"
            hint="يُرحَّل تلقائياً عند تشغيل التطبيق حين يحلّ موعده"
            checked={values.autoPost}
            onChange={(autoPost) => set({ autoPost })}
          />
        </div>
      </div>
      {values.autoPost && !hasRun && values.start && values.start < todayIso() && (
        <NoticeBox tone="warning">
          تاريخ البداية مضى: سيُرحَّل فور الحفظ قيد لكل موعد فات منذ ذلك اليوم.
        </NoticeBox>
      )}
      <EntryLinesEditor lines={lines} refused={form.refusals > 0} />
      <TextAreaField label="ملاحظات" rows={2} {...form.field('notes')} />
    </FormDialog>
  )
}

/**
 * Zero becomes an empty field, so a line of 250 debit and 0 credit opens with just "250" filled
 * in.
 */
const typedAmount = (amount: number) => (amount > 0 ? String(amount) : '')

const formLine = (line: RecurringLine): EntryLineForm => ({
  code: line.account_code,
  partyId: line.party_id ?? '',
  debit: typedAmount(line.debit),
  credit: typedAmount(line.credit),
  costCenterId: line.cost_center_id ?? '',
  notes: line.notes,
})

/** Whether the lines say something else than those that the form was opened on. */
function isWritten(lines: readonly EntryLineForm[], before: readonly RecurringLine[]): boolean {
  // Puts the compared fields of a line into one text, a field to a row, so that a value moved from
  // debit to credit gives a different text.
  const texts = (line: EntryLineForm) =>
    [line.code, line.partyId, line.debit, line.credit, line.costCenterId].join('\n')
  // A blank line is nothing but line breaks and drops out after `trim`. A new template with its
  // two untouched lines thus gives an empty text, equal to that of no earlier lines, and does not
  // count as changed. The earlier lines go through `formLine` first, so that a stored 0 matches
  // the empty field it was shown as.
  const written = lines.map(texts).filter((text) => text.trim())
  return written.join('\n\n') !== before.map((line) => texts(formLine(line))).join('\n\n')
}
