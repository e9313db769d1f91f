/*
 * Shows one journal entry in a modal, given either the entry or its id. The outer component
 * settles where the entry comes from and covers loading, failure and absence; once there is an
 * entry, an inner component takes over, reads its lines and offers the reversal. A successful
 * reversal refreshes the journal queries and closes the dialog.
 */
import { useHasPermission } from '#src/access/use-access.ts'
import { formatDate } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { ErrorState } from '#src/ui/states.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { entryPostingDate, type JournalEntry, journalEntriesApi, shownJournalSource } from './journal.ts'
import { JournalLinesTable } from './journal-lines-table.tsx'
import { isReversible } from './reversible.ts'
import { journalQueries, useEntryLines, useHasReversal, useJournalEntry } from './use-journal.ts'

export interface JournalEntryDialogProps {
  /** Where the entry is at hand already, nothing is read for it. */
  entry?: JournalEntry
  entryId?: string
  onClose: () => void
}

/** One posted entry; one that no document has posted can be reversed from here. */
export function JournalEntryDialog({ entry: known, entryId, onClose }: JournalEntryDialogProps) {
  // Hooks must run on every render, so the choice is made in the argument: an entry at hand passes
  // null instead of the id.
  const query = useJournalEntry(known ? null : entryId)
  const entry = known ?? query.data
  // A component of its own, because its hooks need an entry id from their first call. The modal
  // below therefore appears only while there is no entry: during the load, after an error, or when
  // the read succeeded and found nothing.
  if (entry) return <ShownEntry entry={entry} onClose={onClose} />
  return (
    <Modal
      open
      size="lg"
      title="القيد المحاسبي"
      onClose={onClose}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <QueryLoadState q={query} full />
      {query.error && <ErrorState error={query.error} onRetry={() => void query.refetch()} />}
      {query.isSuccess && <p className="py-8 text-center text-secondary text-sm">تعذّر العثور على القيد</p>}
    </Modal>
  )
}

function ShownEntry({ entry, onClose }: { entry: JournalEntry; onClose: () => void }) {
  const api = useApi()
  // Both must hold: the user's permission for journal entries and an entry that can be reversed by
  // its nature. Whether it has been reversed already is a separate question, which disables the
  // button instead of hiding it.
  const mayReverse = useHasPermission('journal_entries') && isReversible(entry)
  // Read apart from the entry, so the heading and the footer are there while the lines still load
  // or have failed.
  const lines = useEntryLines(entry.id)
  // Until the answer arrives, or if it fails, this is false and the button stays enabled. The
  // database refuses a second reversal itself, with already_reversed.
  const isReversed = useHasReversal(entry.id).data === true
  const { entry_number: number } = entry

  // The key comes from useAction and is handed on as the idempotency key. The id is the argument
  // of reverse.run, and the description names the entry being reversed, so the new entry can be
  // traced in words as well as by reversal_of.
  const reverse = useAction({
    call: (id: string, key) => journalEntriesApi.reverse(api, { id, description: `عكس قيد ${number}` }, key),
    confirm: () => ({
      title: 'عكس القيد',
      body: `سيُرحَّل قيد عكسي مقابل ${number} — لن يُحذف القيد الأصلي، والأثر التدقيقي محفوظ. متابعة؟`,
      confirmLabel: 'عكس القيد',
      danger: true,
    }),
    // The number here is that of the new entry, taken from the reply, and not the number in the
    // dialog's title.
    success: (reversal) => `تم ترحيل القيد العكسي ${reversal.entry_number}`,
    failure: 'تعذّر عكس القيد',
    refresh: journalQueries,
    onDone: onClose,
  })

  // While the reversal runs, the same busy flag goes to the modal and to the button. The link to
  // the reversed entry appears only on an entry that is itself a reversal; the notice at the
  // bottom is for the opposite case, an entry that has been reversed.
  return (
    <Modal
      open
      size="lg"
      title={`قيد ${number}`}
      busy={reverse.busy}
      onClose={onClose}
      footer={
        <>
          {mayReverse && (
            <Button
              variant="danger"
              icon="undo"
              disabled={isReversed}
              loading={reverse.busy}
              onClick={() => void reverse.run(entry.id)}
            >
              عكس القيد
            </Button>
          )}
          <Button onClick={onClose}>إغلاق</Button>
        </>
      }
    >
      <div className="flex flex-col gap-3">
        <div className="flex flex-col gap-1">
          <EntryDescription entry={entry} className="font-semibold" />
          <p className="text-secondary text-xs">
            تاريخ الترحيل: <span className="num">{formatDate(entryPostingDate(entry))}</span> · المصدر:{' '}
            <span>{shownJournalSource(entry.source_type)}</span>
          </p>
          {entry.reversal_of && (
            <p className="font-semibold text-danger text-sm">
              قيد عكسي للقيد <span className="num">{entry.reversed_number}</span>
            </p>
          )}
        </div>
        <QueryLoadState q={lines} />
        {lines.error && <ErrorState error={lines.error} onRetry={() => void lines.refetch()} />}
        {lines.data && <JournalLinesTable lines={lines.data} />}
        {isReversed && <Notice kind="danger">هذا القيد مُعكَّس مسبقاً — لا يمكن عكسه مرة أخرى</Notice>}
      </div>
    </Modal>
  )
}

/** What people wrote stays as it is; what the system wrote of a document is read in the language of the screen. */
export const EntryDescription = ({
  entry: { description, is_manual: isManual },
  className,
}: {
  /**
   * Only these two fields are needed, so rows other than full entries can be shown with it too.
   */
  entry: Pick<JournalEntry, 'description' | 'is_manual'>
  className?: string
}) =>
  isManual ? (
    <Name className={className}>{description}</Name>
  ) : (
    <span className={className}>{description}</span>
  )
