/*
 * Two dialogs for one recurring template. The first posts it on a chosen day: the day sits in a
 * form, the lock state is worked out from that day on each render, and the action sends template
 * id and day to `recurringEntriesService.run`, then refreshes `recurringQueries` and closes. The
 * second queries the entries posted from the template and opens one of them in a further dialog.
 * Neither holds an open flag of its own, so the parent shows one by mounting it and hides it by
 * unmounting it on `onClose`.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { entryPostingDate, type JournalEntry } from '#src/domain/accounting/journal.ts'
import { JournalEntryDialog } from '#src/domain/accounting/journal-entry-dialog.tsx'
import {
  linesDebitTotal,
  type RecurringEntry,
  recurringEntriesService,
} from '#src/domain/accounting/recurring.ts'
import { bookingDateFault, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { Button } from '#src/ui/button.tsx'
import { DataTable } from '#src/ui/data-table.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { recurringQueries } from './recurring-queries.ts'

export interface TemplateDialogProps {
  template: RecurringEntry
  onClose: () => void
}

/** Posts a template's next due day now, on a day of one's own choice. */
export function RunTemplateDialog({ template, onClose }: TemplateDialogProps) {
  const api = useApi()
  const money = useMoney()
  // The order of these lines matters: the day comes out of the form, and `isLocked` comes out of
  // the day. The check therefore refers to a constant declared further down, which works as long
  // as it is called after this render has passed that declaration. Calling it while `useForm`
  // itself runs would throw.
  const form = useForm({ date: todayIso() }, ({ date }) => ({ date: bookingDateFault(date, isLocked) }))
  const { date } = form.values
  const isLocked = useIsDateLocked(date)
  const run = useAction({
    // The day is an argument rather than read from the form here, so the action posts the day that
    // `onSubmit` handed over. The key is supplied by `useAction` and passed through untouched.
    call: (day: string, key) => recurringEntriesService.run(api, template.id, day, key),
    success: ({ entry_number }) => `تم ترحيل القيد ${entry_number}`,
    failure: 'تعذّر ترحيل القيد',
    refresh: recurringQueries,
    onDone: onClose,
  })
  // A locked day shows its fault as soon as it is picked, without waiting for a submit; an error
  // from the form comes first. The closing `|| undefined` turns `false` or an empty result into no
  // error at all. The due date is shown for comparison and is not what gets posted.
  return (
    <FormDialog
      size="sm"
      title="ترحيل القالب"
      submitLabel="ترحيل"
      form={form}
      busy={run.busy}
      onSubmit={() => run.run(date)}
      onClose={onClose}
    >
      <Name className="font-bold">{template.name}</Name>
      <DateField
        label="تاريخ التنفيذ"
        max={todayIso()}
        value={date}
        onChange={(day) => form.set({ date: day })}
        error={form.errors.date || (isLocked && bookingDateFault(date, isLocked)) || undefined}
      />
      <p className="text-hint text-xs">لا يُقبل ترحيل اليوم نفسه مرتين لنفس القالب</p>
      <SummaryRow label="الموعد المستحق" value={formatDate(template.next_run_date)} />
      <SummaryRow bold label="المبلغ" value={money.format(linesDebitTotal(template.lines_json))} />
    </FormDialog>
  )
}

/** The entries that a template has posted, the newest first. */
export function TemplateRunsDialog({ template, onClose }: TemplateDialogProps) {
  const api = useApi()
  const money = useMoney()
  // The template id is part of the key, so the runs of two templates are cached apart.
  const query = useQuery({
    queryKey: queryKeys.list('journal_entries', { recurring: template.id }),
    queryFn: () => recurringEntriesService.runsOf(api, template.id),
  })
  // Holds the whole row whose entry is open, or null when none is. The entry dialog is rendered
  // beside `QueryBody`, not inside it, so it does not hang on what that body shows.
  const [entry, setEntry] = useState<JournalEntry | null>(null)
  return (
    <Modal
      open
      size="md"
      title={`القيود المنفَّذة — ${template.name}`}
      onClose={onClose}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <QueryBody
        query={query}
        empty={(runs) => runs.length === 0 && { icon: 'repeat', title: 'لم يُنفَّذ هذا القالب بعد' }}
      >
        {(runs) => (
          <DataTable
            dense
            rows={runs}
            rowKey={({ id }) => id}
            columns={[
              { key: 'number', header: 'رقم القيد', ltr: true, cell: (run) => run.entry_number },
              {
                key: 'date',
                header: 'التاريخ',
                ltr: true,
                cell: (run) => formatDate(entryPostingDate(run)),
              },
              {
                key: 'amount',
                header: 'المبلغ',
                align: 'figure',
                // The debit side stands for the amount, as it does in the summary of
                // `RunTemplateDialog`.
                cell: (run) => <span className="num">{money.format(run.total_debit)}</span>,
              },
              {
                key: 'actions',
                align: 'end',
                width: 128,
                cell: (run) => (
                  <Button size="sm" onClick={() => setEntry(run)}>
                    عرض القيد
                  </Button>
                ),
              },
            ]}
          />
        )}
      </QueryBody>
      {entry && <JournalEntryDialog entry={entry} onClose={() => setEntry(null)} />}
    </Modal>
  )
}
