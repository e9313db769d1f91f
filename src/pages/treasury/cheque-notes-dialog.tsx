/*
 * Edits the notes of one cheque in a small dialog. The exported component wraps the form with
 * openedAnew, which is given the service's getter. Saving refreshes every query whose key starts
 * with 'cheques' and then closes the dialog.
 */
import { useApi } from '#src/core/runtime.tsx'
import { TextAreaField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type Cheque, chequesService } from './cheques.ts'

export const ChequeNotesDialog = openedAnew('cheque', chequesService.get, NotesForm)

function NotesForm({ cheque, onClose }: { cheque: Cheque; onClose: () => void }) {
  const api = useApi()
  // A cheque without notes has null here, while the text field needs a string.
  const form = useForm({ notes: cheque.notes ?? '' })
  const save = useAction({
    // Takes the text as an argument and passes the whole cheque, not just its id, to the service.
    call: (notes: string) => chequesService.saveNotes(api, cheque, notes),
    success: 'تم حفظ الملاحظة',
    refresh: [['cheques']],
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title="ملاحظات الشيك"
      form={form}
      busy={save.busy}
      onSubmit={() => save.run(form.values.notes)}
      onClose={onClose}
    >
      <TextAreaField autoFocus label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}
