/*
 * Shows the journal entries that one document has booked. The button holds only whether its dialog
 * is open; the dialog loads the entries by the document's id and draws a card for each. The card
 * works from the entry it is given, so it can also stand outside the dialog.
 */
import { useState } from 'react'
import { formatDate } from '#src/core/dates.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Card } from '#src/ui/card.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { ErrorState } from '#src/ui/states.tsx'
import { type EntryWithLines, entryPostingDate, shownJournalSource } from './journal.ts'
import { EntryDescription } from './journal-entry-dialog.tsx'
import { JournalLinesTable } from './journal-lines-table.tsx'
import { useSourceEntries } from './use-journal.ts'

/**
 * The reversal badge depends on `reversal_of` and not on the source, so a reversing entry carries
 * it beside its source badge.
 */
export function JournalEntryCard({ entry }: { entry: EntryWithLines }) {
  return (
    <Card className="flex flex-col gap-2 p-3">
      <p className="flex flex-wrap items-center gap-x-3 gap-y-1 text-secondary text-xs">
        <b className="num font-mono text-primary-ink text-sm">{entry.entry_number}</b>
        <span className="num">{formatDate(entryPostingDate(entry))}</span>
        <ToneBadge>{shownJournalSource(entry.source_type)}</ToneBadge>
        {entry.reversal_of && <ToneBadge tone="danger">قيد عكسي</ToneBadge>}
      </p>
      <EntryDescription entry={entry} className="text-sm" />
      <JournalLinesTable lines={entry.lines} />
    </Card>
  )
}

export interface SourceEntriesProps {
  /** The document: a sale, a voucher, a cheque. */
  sourceId: string
  /**
   * Heading of the dialog; the button keeps its own fixed title.
   */
  title?: string
}

/** What one document has booked. */
export function SourceEntriesDialog({
  sourceId,
  title = 'القيود المحاسبية للمستند',
  onClose,
}: SourceEntriesProps & { onClose: () => void }) {
  const query = useSourceEntries(sourceId)
  // The empty text needs a loaded list of length 0: while `data` is undefined, during the first
  // load or after it failed, nothing claims that there are no entries. Entries from an earlier
  // load stay listed below an error.
  return (
    <Modal open size="lg" title={title} onClose={onClose} footer={<Button onClick={onClose}>إغلاق</Button>}>
      <QueryLoadState q={query} full />
      {query.error && <ErrorState error={query.error} onRetry={() => void query.refetch()} />}
      {query.data?.length === 0 && (
        <p className="py-8 text-center text-secondary text-sm">
          لا قيود مرتبطة بهذا المستند — قد يكون سابقاً لتفعيل المحاسبة أو مستنداً غير مالي.
        </p>
      )}
      <div className="flex flex-col gap-3">
        {query.data?.map((entry) => (
          <JournalEntryCard key={entry.id} entry={entry} />
        ))}
      </div>
    </Modal>
  )
}

/** Shows a document's entries from its row in a list. */
export function SourceEntriesButton(props: SourceEntriesProps) {
  const [open, setOpen] = useState(false)
  // The dialog is mounted only while open, so a long list of rows starts no query until a button
  // is pressed.
  return (
    <>
      <IconButton icon="bank" title="القيد المحاسبي" onClick={() => setOpen(true)} />
      {open && <SourceEntriesDialog {...props} onClose={() => setOpen(false)} />}
    </>
  )
}
